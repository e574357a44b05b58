// The ebook beside the text, and the book as one page.
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { Files } from "./book_files.js"
import { openBook } from "./book_page.js"
import { until } from "./program.js"

const story = (name: string): string =>
  `# ${name}\n\n${Array.from({ length: 60 }, (_, i) => `On day ${i} of the ${name} the wind went round, and nobody on the island said a word about it.`).join("\n\n")}\n`

const ring = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><circle cx="20" cy="20" r="19"/></svg>'
const stories: Files = {
  "manuscript/01-storm.md": story("Storm"),
  "manuscript/02-calm.md": story("Calm"),
  "manuscript/03-frost.md": `${story("Frost")}\nYes,[^a] the ice held until the spring.\n\n![](<a ring.svg>)\n\n[^a]: Just.\n`,
  "a ring.svg": ring,
}

const preview = (page: Page) => page.frameLocator("#preview")

// How far below the device's upper edge these words stand; null when they can't be seen. The frame may be replaced meanwhile.
const heightOf = (page: Page, words: string): Promise<number | null> =>
  page.evaluate(words => {
    const shown = document.querySelector<HTMLIFrameElement>("#preview")?.contentDocument ?? document
    const device = shown.getElementById("vp-device")
    const found = [...shown.querySelectorAll(".vp-section :is(p, h1)")].find(element => element.textContent?.includes(words))
    const height = device && found ? found.getBoundingClientRect().top - device.getBoundingClientRect().top : -1
    return device && height >= 0 && height < device.clientHeight ? Math.round(height) : null
  }, words)
const shows = (page: Page, words: string): Promise<unknown> => until(`“${words}” in the ebook`, async () => (await heightOf(page, words)) !== null)

test("the ebook opens at the chapter, follows the cursor, and a pressed paragraph is selected in the text", async t => {
  const { page } = await openBook(t, { files: stories })
  assert.match((await page.textContent("#preview-where")) ?? "", /ebook, typical width$/)
  await page.click('#tab-outline .fv-item:has-text("Frost")')
  await shows(page, "day 1 of the Frost")

  await page.click("#editor >> text=day 59 of the Frost")
  await shows(page, "the ice held")
  assert.equal(await preview(page).locator("img").evaluate(picture => (picture as HTMLImageElement).naturalWidth), 40)
  await until("the paragraph in the editor", async () => {
    await preview(page).locator("text=the ice held").click()
    return page.evaluate(() => document.getSelection()?.anchorNode?.parentElement?.closest("p")?.textContent?.includes("the ice held"))
  })
})

test("a heading and the second of two equal lines lead to themselves", async t => {
  const { page } = await openBook(t, { files: { "manuscript/01-storm.md": "# The Storm\n\nNobody came to the harbour.\n\nYes.\n\nIt rained.\n\n## The harbour\n\nYes.\n" } })
  const line = (): Promise<number> => page.evaluate(() => [...document.querySelectorAll("#editor .ProseMirror > *")].findIndex(line => line.contains(getSelection()!.anchorNode)))
  for (const [pressed, nth, at] of [["The harbour", 0, 4], ["Yes.", 1, 5], ["Yes.", 0, 2], ["The Storm", 0, 0]] as const)
    await until(pressed, async () => {
      await preview(page).locator(`.vp-section :is(p, h1, h2):text-is("${pressed}")`).nth(nth).click()
      return (await line()) === at
    })
})

test("a save brings the new words, and leaves the ebook where it was scrolled to", async t => {
  const { page } = await openBook(t, { files: stories })
  await page.click('#tab-outline .fv-item:has-text("Calm")')
  await shows(page, "day 1 of the Calm")
  await page.click("#editor >> text=day 30 of the Calm")
  await shows(page, "day 30 of the Calm")
  await preview(page).locator("#vp-device").evaluate(device => (device.scrollTop += 2000))
  const seen = await preview(page).locator("#vp-device").evaluate(device => {
    const edge = device.getBoundingClientRect().top
    return [...device.querySelectorAll("p")].find(paragraph => paragraph.getBoundingClientRect().top > edge + 100)!.textContent!
  })
  const before = await heightOf(page, seen)

  await page.keyboard.type("x")
  await preview(page).locator("p", { hasText: "x" }).filter({ hasText: "Calm" }).waitFor({ state: "attached" })
  assert.equal(await heightOf(page, seen), before)
  assert.equal(await preview(page).locator(".vp-at").count(), 0)

  await preview(page).locator("#vp-device").evaluate(device => {
    const next = [...device.querySelectorAll("h1")].find(title => title.textContent === "Frost")!
    device.scrollTop += next.getBoundingClientRect().top - device.getBoundingClientRect().top - 200
  })
  const end = await heightOf(page, "day 59 of the Calm")
  assert.ok(end)
  await page.keyboard.type(" and more".repeat(20)) // further up in the chapter
  await preview(page).locator("p", { hasText: "and more" }).waitFor({ state: "attached" })
  assert.ok(Math.abs((await heightOf(page, "day 59 of the Calm"))! - end) <= 1, "the next chapter can be seen, too")
})

test("a book that can't be read shows the reason, and comes back", async t => {
  const { page, folder } = await openBook(t, { files: stories })
  await shows(page, "day 1 of the Storm")
  const bookFile = join(folder, "book.toml")
  const text = readFileSync(bookFile)
  writeFileSync(bookFile, "[book\n")
  await page.click("[data-device=tablet]")
  await page.waitForSelector("#preview-setting:has-text('is not valid TOML')")
  writeFileSync(bookFile, text)
  await page.click("#editor >> text=day 2 of the Storm")
  await page.keyboard.type("x")
  await page.waitForSelector("#preview-setting", { state: "hidden" })
  await page.waitForFunction(() => document.querySelectorAll("iframe").length === 1) // the old pages go a moment later
})

test("a design from somebody else runs nothing", async t => {
  const attack = "</style></svg><script>parent.ran = true</script>"
  const design = `name = "*/${attack}"\ncolors.accent = '"/>${attack}'\nfonts.body.stack = "${attack}"\npage.margin_top = '"${attack}'\n`
  const { page, address } = await openBook(t, {
    files: { "manuscript/01.md": "# Storm\n\nIt was late.\n\n* * *\n\nAnd cold.\n", "themes/athenaeum.toml": design },
  })
  await shows(page, "And cold")
  assert.equal(await preview(page).locator("script").count(), 1)

  const asked = new URL((await page.getAttribute("#preview", "src")) ?? "", address)
  asked.searchParams.set("device", `";parent.ran = true;"`)
  await page.goto(asked.href)
  await shows(page, "And cold")
  assert.equal(await page.evaluate("window.ran"), undefined)
})

test("the page as a file shows its pictures, leads to its sections and remembers its device", async t => {
  const blocks = "::: center\n\nNo Entry\n\n:::\n\n| Sum |\n|--:|\n| 7 |\n\n::: aside\n\nApart.\n\n:::\n\n1. הוא כתב.\n"
  const { page, folder } = await openBook(t, { files: { ...stories, "manuscript/04-signs.md": `# Signs\n\n${blocks}`, "book.toml": '[book]\ntitle = "Tides"\n' } })
  const file = join(folder, "tides.html")
  execFileSync(join(process.env["FOLVANE_BUILD"]!, "tools/render_book"), [folder, "--style", "treatise", "--html", file])
  await page.goto(`file://${file}`)
  const style = (selector: string, name: string): Promise<string> =>
    page.locator(selector).first().evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), name)

  assert.equal(await page.locator("img").evaluate(picture => (picture as HTMLImageElement).naturalWidth), 40)
  assert.doesNotMatch(await style("section.chapter p", "font-family"), /system-ui/)
  assert.notEqual(await style("p:has-text('day 5 of')", "margin-top"), "0px")
  assert.equal(await style(".aligned p", "text-align"), "center")
  assert.equal(await style("td p", "text-align"), "right")
  assert.equal(await style("li p[dir=rtl]", "text-align"), "left") // at its number
  assert.equal(await style(".aside", "border-left-width"), "2px")

  await page.click(".contents >> text=Frost")
  await shows(page, "day 1 of the Frost")
  await page.selectOption("#vp-jump", { label: "Calm" })
  await shows(page, "day 1 of the Calm")
  for (const [device, width] of [["phone", "375px"], ["print", /px$/], ["kindle", "500px"], ["tablet", "640px"]] as const) {
    await page.click(`[data-device=${device}]`)
    assert.match(await style("#vp-device", "width"), new RegExp(width))
  }
  await page.reload()
  assert.equal(await style("#vp-device", "width"), "640px")
})

test("on a phone the ebook's words are all on the page, its ornaments in the middle, and its cover is seen", async t => {
  const entries = "Lee, Ann. *Tides*. https://example.org/reports/from_the_outer_islands/2019/may/1[^a]\n\nלוי, חנה. *גאות*.\n\n***\n\n- Ek, Bo. *Boats*.\n\n[^a]: Out of print.\n"
  const { page, folder } = await openBook(t, {
    files: {
      "cover.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="600"><rect width="400" height="600"/></svg>',
      "manuscript/01.md": `# Donaudampfschifffahrtsgesellschaftskapitäne\n\n${entries}`,
      "manuscript/02.md": `# Bibliography {.bibliography}\n\n${entries}`,
      "manuscript/03.md": `# Copyright {.copyright}\n\n${entries}`,
    },
  })
  for (const language of ["de", "he"]) {
    writeFileSync(join(folder, "book.toml"), `[book]\ntitle = "Tides"\nlanguage = "${language}"\ncover = "cover.svg"\n`)
    const book = join(folder, language)
    execFileSync(join(process.env["FOLVANE_BUILD"]!, "tools/render_book"), [folder, "--style", "athenaeum", "--epub", `${book}.epub`])
    execFileSync("unzip", ["-q", `${book}.epub`, "-d", book])

    const texts = join(book, "OEBPS/text")
    await page.setViewportSize({ width: 360, height: 640 })
    for (const name of readdirSync(texts)) {
      await page.goto(`file://${join(texts, name)}`)
      const misplaced = await page.evaluate(() => {
        const lines = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
        const found: string[] = []
        for (const range = new Range(); lines.nextNode(); ) {
          range.selectNodeContents(lines.currentNode)
          if ([...range.getClientRects()].some(({ left, right }) => left < -1 || right > innerWidth + 1)) found.push(range.toString())
        }
        for (const ornament of document.querySelectorAll(".drawn img")) {
          const { left, right } = ornament.getBoundingClientRect()
          if (Math.abs(left + right - innerWidth) > 2) found.push(ornament.parentElement!.className)
        }
        return found
      })
      assert.deepEqual(misplaced, [], `${language} ${name}`)
    }

    await page.goto(`file://${join(texts, "000-cover.xhtml")}`)
    const heightOfCover = async (height: number): Promise<number> => {
      await page.setViewportSize({ width: 360, height })
      return page.locator("img").evaluate(picture => picture.getBoundingClientRect().height)
    }
    assert.equal(await heightOfCover(300), 300)
    assert.ok((await heightOfCover(1)) > 300, "a frame that is yet to grow")
  }
})
