// Versions and lines of work on the real page. git looks at what came of them.
import assert from "node:assert/strict"
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { test, type TestContext } from "node:test"
import type { Page } from "playwright-core"
import type { Files } from "./book_files.js"
import { openBook, type BookPage } from "./book_page.js"
import { run } from "./git_home.js"
import { chapter, goToEndOf, morning, onDisk, press, storm, textOf, toastSays, twoChapters, waitForState } from "./storm_book.js"

const texts = async (page: Page, selector: string): Promise<string[]> => {
  await page.locator(selector).first().waitFor({ state: "attached" })
  return page.locator(selector).allTextContents()
}
const openVersions = (page: Page): Promise<unknown> => page.evaluate(`folvaneMenu("versions")`)

// The book as the commands leave it, with the first version before them.
async function withHistory(t: TestContext, commands: string, files: Files = twoChapters): Promise<BookPage> {
  const book = await openBook(t, { files })
  await book.page.goto("about:blank")
  run(book, `record() { git add -A; git commit -q --allow-empty -m "$1"; }; git init -q; record First; ${commands}`)
  await book.page.goto(book.address)
  await waitForState(book.page, "saved")
  return book
}

test("History is turned on, and a version holds the word typed a moment ago", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  await openVersions(page)
  await press(page, "Turn on version history")
  await page.getByText("Nothing has changed since the last version.").waitFor()
  await page.keyboard.press("Escape")
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  await openVersions(page)
  await page.getByText("1 change(s) since the last version, +1 word — see what changed").waitFor()

  const create = async (name: string, said: string | RegExp): Promise<void> => {
    await page.fill("#version-name", name)
    await press(page, "Create version")
    await toastSays(page, said)
  }
  writeFileSync(join(book.folder, ".git/refs/heads/main.lock"), "")
  await create("Louder", "main.lock")
  assert.equal(await page.inputValue("#version-name"), "Louder", "a refusal keeps what was typed")
  await page.locator(".fv-history .fv-failure", { hasText: "main.lock" }).waitFor()
  run(book, "rm .git/refs/heads/main.lock")
  await create("Louder", /^Saved \w{7}$/)
  await page.locator(".fv-history .fv-failure").waitFor({ state: "detached" })
  await create("Again", "Nothing has changed.")
  assert.equal(run(book, `git show HEAD:${storm}; git status --short; git fsck --no-dangling`), chapter("It was late. Thunder"))

  writeFileSync(join(book.folder, "notes.txt"), "a note")
  run(book, "truncate -s 600M film.mov")
  await openVersions(page)
  await page.getByText("Something has changed since the last version that a comparison does not show.").waitFor()
  await page.getByText("film.mov is larger than 500 MB. Versions leave it out, so keep a copy elsewhere.").waitFor()
})

test("A history outside of the book is used only when the author says so", async t => {
  const book = await openBook(t, { files: twoChapters })
  const { page } = book
  run(book, "git init -q --separate-git-dir hidden")
  await openVersions(page)
  await page.getByText("This book’s versions are kept outside of its folder.").waitFor()
  await press(page, "Keep this book’s versions there")
  await page.getByRole("heading", { name: "Create a version" }).waitFor()
})

test("A version is compared and read, and a chapter has a history of its own", async t => {
  const files = {
    [storm]: chapter("It was late at night.", "The road was very long.", "Nobody came that way.", "This one stays."),
    [morning]: "# Morning\n\nThe sun rose.\n",
    "manuscript/03-noon.md": "# Noon\n\nIt was hot.\n",
    "manuscript/04-dusk.md": "# Dusk\n\nIt grew dark.\n",
    "manuscript/05-cut.md": "# Dream\n\nAll of it untrue.\n",
  }
  const { page } = await withHistory(t, `
    sed -i 's/^author/subtitle = "A Tale"\\nauthor/' book.toml; cd manuscript
    sed -i 's/late/cold/; s/long/wide/; s/came/went/' 01-storm.md; sed -i 's/# Morning/# Dawn/' 02-morning.md
    mv 04-dusk.md 01a-dusk.md; rm 05-cut.md; printf '# Night\\n\\nStars came out.\\n' > 06-night.md; cd ..
    record Reworked; echo note > notes.txt; record Notes`, files)
  await openVersions(page)
  await page.getByRole("button", { name: "Reworked" }).press("Enter")
  assert.deepEqual(await texts(page, ".fv-changes li"), ["subtitle: (none) → A Tale", "Cut: Dream (4 words)", "Added: Night (3 words)", "Retitled: Morning → Dawn", "Moved: Dusk"])
  assert.deepEqual(await texts(page, ".fv-edited :is(del, ins)"), ["late", "cold", "long.", "wide.", "came", "went"])
  await page.locator(".fv-pickers select").last().selectOption({ index: 3 })
  await page.getByText("These two are identical.").waitFor()
  await page.keyboard.press("Escape")
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), "Reworked")

  await page.getByText("read it", { exact: true }).last().click()
  assert.ok((await texts(page, ".fv-reading h3")).includes("Dream"))
  await press(page, "Close")
  await page.getByText("read it", { exact: true }).nth(1).click()
  await press(page, "Show what it changed (3)")
  assert.deepEqual(await texts(page, ".fv-brought"), ["It was cold at night.", "The road was very wide.", "Nobody went that way."])
  assert.equal(await page.locator(".fv-review-screen").count(), 1, "the row's comparison did not open with it")
  await page.keyboard.press("Escape")
  await page.keyboard.press("Escape")

  await page.locator("#editor p").first().click({ clickCount: 3 })
  await page.locator("#comment-here").waitFor()
  await press(page, "history")
  assert.deepEqual(await texts(page, ".fv-full-page .fv-version-name"), ["Reworked", "First"])
  assert.equal(await page.isVisible("#comment-here"), false)
  await press(page, "what changed here")
  await page.getByText("In manuscript/01-storm.md only.").waitFor()
  await page.keyboard.press("Escape")
  assert.deepEqual(await texts(page, ".fv-full-notes"), ["2 versions changed it."])
})

test("After a move nothing of the old line is left in the editor", async t => {
  const book = await withHistory(t, `git rm -q ${storm}; record Calm; git branch calm; git reset -q --hard HEAD~`)
  const { page } = book
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  await openVersions(page)
  await page.getByText("branch from here…").click()
  await page.keyboard.type("review")
  assert.match((await texts(page, ".fv-fork-row"))[0]!, /“Before starting review”/)
  await page.keyboard.press("Enter")
  await toastSays(page, "A line of work cannot be called review.")
  assert.equal(await page.inputValue(".fv-fork-row input"), "review")
  await page.fill(".fv-fork-row input", "Fin de l’été")
  await press(page, "Start")
  await toastSays(page, "Recorded what was here. You are now on Fin-de-l-été.")
  assert.match(run(book, `git show main:${storm}`), /Thunder/)
  assert.doesNotMatch(await page.locator("#editor").textContent() ?? "", /Thunder/)

  await page.locator(".fv-lines li", { hasText: "calm" }).getByRole("button").click()
  await toastSays(page, "You are now on calm.")
  await page.keyboard.press("Escape")
  await goToEndOf(page, "The sun rose.")
  await page.keyboard.press("Control+z")
  assert.doesNotMatch(await textOf(page), /late/)
  await page.keyboard.type(" Warm")
  await waitForState(page, "saved")
  assert.equal(onDisk(book, morning), "# Morning\n\nThe sun rose. Warm\n")
  assert.equal(await page.locator(".fv-asked").count(), 0)
  assert.equal(await page.textContent("#toast"), "You are now on calm.")
})

test("Nothing moves while words are unsaved, also when they were left behind", async t => {
  const book = await withHistory(t, "git branch other")
  const { page } = book
  await page.route("**/api/blocks", route => route.fulfill({ status: 400, json: { error: "The disk is full." } }))
  await goToEndOf(page, "It was late.")
  await page.keyboard.type(" Thunder")
  await openVersions(page)
  await press(page, "go there")
  await toastSays(page, "Could not save: The disk is full.")
  await page.getByRole("button", { name: "go there" }).waitFor()
  await page.keyboard.press("Escape")

  await page.locator("#tab-outline .fv-item", { hasText: "Morning" }).click()
  await press(page, "Open it without saving")
  await page.locator("#filename", { hasText: "morning" }).waitFor()
  await page.unroute("**/api/blocks")
  await openVersions(page)
  await press(page, "go there")
  await press(page, "Bring them back")
  await page.locator("#editor", { hasText: "Thunder" }).waitFor()
  await waitForState(page, "saved")
  assert.equal(run(book, "git branch --show-current") + onDisk(book), `main\n${chapter("It was late. Thunder")}`)
})

test("All versions are listed newest first, and their names are only ever text", async t => {
  const name = "<img src=x onerror=alert(1)>"
  const { page } = await withHistory(t, `
    at() { GIT_COMMITTER_DATE="$((2000000000 + $1)) +0000" git commit-tree -m "$2" $3 "HEAD^{tree}"; }
    main=HEAD; for i in $(seq 1 96); do main=$(at $i v$i "-p $main"); done
    side=$(at 98 v98 "-p $(at 97 v97 "-p HEAD")"); git update-ref HEAD $(at 99 '${name}' "-p $main -p $side")`)
  await openVersions(page)
  assert.deepEqual(await texts(page, ".fv-version-name"), [name, ...Array.from({ length: 98 }, (_, at) => `v${98 - at}`), "First"])
  await page.getByText("read it", { exact: true }).first().click()
  assert.ok((await texts(page, ".fv-full-notes"))[0]!.includes(name))
  await page.keyboard.press("Escape")
  await press(page, "Compare any two versions")
  assert.ok((await texts(page, ".fv-pickers option"))[0]!.endsWith(name))
  assert.equal(await page.locator("img[src=x]").count(), 0)
})

test("A long history is listed as far back as the author asks", async t => {
  const { page } = await withHistory(t, `
    { for i in $(seq 1 404); do printf 'commit refs/heads/long\\ncommitter Ann <a@b> %s +0000\\ndata <<END\\nv%s\\nEND\\n' $((2000000000 + i)) $i
      [ $i = 1 ] && printf 'from %s\\n' $(git rev-parse HEAD); done; } | git fast-import --quiet; git update-ref HEAD long`)
  await openVersions(page)
  await page.getByText("These are the newest 400 versions.").waitFor()
  assert.equal((await texts(page, ".fv-version-name")).at(-1), "v5")
  await press(page, "Show earlier versions")
  await page.getByText("v1", { exact: true }).waitFor()
  assert.deepEqual((await texts(page, ".fv-version-name")).slice(-2), ["v1", "First"])
  assert.equal(await page.getByText("Show earlier versions").count(), 0)
  await page.getByText("read it", { exact: true }).nth(403).click()
  assert.ok((await texts(page, ".fv-full-notes"))[0]!.includes("v1"))
})
