// What comes into a chapter from other programs, and what they get from it.
import assert from "node:assert/strict"
import { join } from "node:path"
import { test } from "node:test"
import type { Page } from "playwright-core"
import type { Block } from "../../web/src/api/blocks.js"
import { writeBook } from "./book_files.js"
import { openEditor, savedChapter } from "./mounted_editor.js"
import { Desktop, Program, until } from "./program.js"
import { storm } from "./storm_book.js"

async function pasted(page: Page, kind: string, text: string): Promise<string> {
  await open(page, [])
  return paste(page, kind, text)
}

const open = (page: Page, blocks: Block[]): Promise<void> =>
  page.evaluate(blocks => {
    document.body.replaceChildren()
    window.chapter = FolvaneEditor.mount(document.body, blocks)
    window.chapter.focus()
  }, blocks)

async function paste(page: Page, kind: string, text: string): Promise<string> {
  await page.evaluate(
    ([kind, text]) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData(kind, text)
      window.chapter.view.dom.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }))
    },
    [kind, text] as const,
  )
  return savedChapter(page)
}

// As these programs write it, without the styles that say nothing.
const wordNote = (number: number, words: string): string =>
  `<div style='mso-element:footnote' id=ftn${number}><p class=MsoFootnoteText><a style='mso-footnote-id:ftn${number}' href="#_ftnref${number}" name="_ftn${number}" title=""><span class=MsoFootnoteReference><span style='mso-special-character:footnote'><![if !supportFootnotes]>[${number}]<![endif]></span></span></a> ${words}</p></div>`
const wordSign = (number: number): string =>
  `<a style='mso-footnote-id:ftn${number}' href="#_ftn${number}" name="_ftnref${number}" title=""><span class=MsoFootnoteReference><span style='mso-special-character:footnote'><![if !supportFootnotes]>[${number}]<![endif]></span></span></a>`
const wordItem = (sign: string, level: number, words: string): string =>
  `<p class=MsoListParagraphCxSpMiddle style='margin-left:${36 * level}.0pt;mso-add-space:auto;text-indent:-18.0pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span style='font-family:Symbol'><span style='mso-list:Ignore'>${sign}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;&nbsp; </span></span></span><![endif]>${words}<o:p></o:p></p>`
const word = (body: string): string => `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><meta name=Generator content="Word"></head><body lang=EN-GB><!--StartFragment-->${body}<!--EndFragment--></body></html>`

const cases: [why: string, html: string, chapter: string][] = [
  ["a gap between two scenes", word("<p class=MsoNormal>End of scene.<o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p><p class=MsoNormal>New scene.<o:p></o:p></p>"), `paragraph("End of scene."), paragraph, paragraph("New scene.")`],
  ["the same from a mail", "<div>End of scene.</div><div><br></div><div>New scene.</div>", `paragraph("End of scene."), paragraph, paragraph("New scene.")`],
  ["and from one on the web", `<b style="font-weight:normal"><p>End of scene.</p><br><p>New scene.</p></b><br class="Apple-interchange-newline">`, `paragraph("End of scene."), paragraph, paragraph("New scene.")`],
  [
    "notes of a word processor",
    word(`<p class=MsoNormal>He left${wordSign(1)} early${wordSign(2)}.</p><div style='mso-element:footnote-list'><![if !supportFootnotes]><br clear=all><hr align=left size=1 width="33%"><![endif]>${wordNote(1, "In <i>1904</i>.")}${wordNote(2, "Or not.")}</div>`),
    `paragraph("He left", footnote(paragraph("In ", em("1904"), ".")), " early", footnote(paragraph("Or not.")), ".")`,
  ],
  [
    "notes of another",
    `<p>ging<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>. He <strike>left</strike></p><div id="sdfootnote1"><p class="sdfootnote"><a class="sdfootnotesym" name="sdfootnote1sym" href="#sdfootnote1anc">1</a>In\n\t<i>1904</i>.</p></div>`,
    `paragraph("ging", footnote(paragraph("In ", em("1904"), ".")), ". He ", strike("left"))`,
  ],
  [
    "notes of one on the web",
    `<p>He left<sup><a href="#ftnt1" id="ftnt_ref1">[1]</a></sup>.</p><hr><div><p><a href="#ftnt_ref1" id="ftnt1">[1]</a><span>&nbsp;In 1904.</span></p></div><div><p><a href="#cmnt_ref1" id="cmnt1">[a]</a><span>Sure?</span></p></div>`,
    `paragraph("He left", footnote(paragraph("\u00a0In 1904.")), ".")`,
  ],
  ["a note whose words were not copied", `<p>ging<a class="sdfootnoteanc" name="sdfootnote1anc" href="#sdfootnote1sym"><sup>1</sup></a>.</p>`, `paragraph("ging.")`],
  [
    "comments",
    word(
      `<p class=MsoNormal>He <a style='mso-comment-reference:JS_1;mso-comment-date:20260101T1200'>left</a><span class=MsoCommentReference><span style='font-size:8.0pt'><![if !supportAnnotations]><a class=msocomanchor id="_anchor_1" href="#_msocom_1" name="_msoanchor_1">[JS1]</a><![endif]></span></span> early.</p><div style='mso-element:comment-list'><![if !supportAnnotations]><hr class=msocomoff align=left size=1 width="33%"><![endif]><div style='mso-element:comment'><div id="_com_1" class=msocomtxt><p class=MsoCommentText><span class=MsoCommentReference>&nbsp;<a href="#_msoanchor_1" class=msocomoff>[JS1]</a></span>Did he?</p></div></div></div>`,
    ),
    `paragraph("He left early.")`,
  ],
  [
    "typed lists",
    word(`${wordItem("·", 1, "bread")}${wordItem("o", 2, "rye")}${wordItem("·", 1, "milk")}<p class=MsoNormal>And</p>${wordItem("1.", 1, "one")}`),
    `bullet_list(list_item(paragraph("bread"), bullet_list(list_item(paragraph("rye")))), list_item(paragraph("milk"))), paragraph("And"), ordered_list(list_item(paragraph("one")))`,
  ],
  [
    "the same in paragraphs of another style",
    word(`${wordItem("·", 1, "bread")}${wordItem("o", 2, "rye")}<p class=MsoNormal>And</p>${wordItem("a)", 1, "one")}`.replaceAll("MsoListParagraphCxSpMiddle", "MsoBodyText")),
    `bullet_list(list_item(paragraph("bread"), bullet_list(list_item(paragraph("rye"))))), paragraph("And"), ordered_list(list_item(paragraph("one")))`,
  ],
  [
    "words before a tab",
    word(["ANNA", "From:", "Q:", "1914", "A."].map(name => `<p class=MsoNormal><b><span lang=EN-GB>${name}<span style='mso-tab-count:1'>&nbsp;&nbsp;&nbsp; </span></span></b><span lang=EN-GB>Where?</span></p>`).join("")),
    ["ANNA", "From:", "Q:", "1914", "A."].map(name => `paragraph(strong("${name}\u00a0\u00a0\u00a0 "), "Where?")`).join(", "),
  ],
  [
    "a table's first row is its head",
    "<table><tr><td><p>Miles</p></td><td>Cost</td></tr><tr><td>12</td><td>3</td></tr></table>",
    `table(table_row(table_cell(paragraph("Miles")), table_cell(paragraph("Cost"))), table_row(table_cell(paragraph("12")), table_cell(paragraph("3"))))`,
  ],
  [
    "merged cells keep the columns of the others",
    `<table><tr><td rowspan="2">Miles</td><td colspan="2">Cost</td></tr><tr><td>12</td><td>3</td></tr></table>`,
    `table(table_row(table_cell(paragraph("Miles")), table_cell(paragraph("Cost")), table_cell(paragraph)), table_row(table_cell(paragraph), table_cell(paragraph("12")), table_cell(paragraph("3"))))`,
  ],
  ["words that were taken out", word(`<p class=MsoNormal>He <span class=msoDel><del cite="mailto:Anna" datetime="2026-01-01T12:00">never</del></span><span class=msoIns><ins cite="mailto:Anna" datetime="2026-01-01T12:00">soon</ins></span> left.<o:p></o:p></p>`), `paragraph("He soon left.")`],
  [
    "a word processor in the browser",
    `<div><p class="Paragraph"><span class="TextRun">End of scene.</span><span class="EOP">&nbsp;</span></p></div><div><p class="Paragraph"><span class="EOP">&nbsp;</span></p></div><div class="ListContainerWrapper"><ol start="1"><li><p>one<span class="EOP">&nbsp;</span></p></li></ol></div><div class="ListContainerWrapper"><ol start="2"><li><p>two</p></li></ol></div>`,
    `paragraph("End of scene."), paragraph, ordered_list(list_item(paragraph("one")), list_item(paragraph("two")))`,
  ],
  ["a mail whose lines end in pairs", "<p>One.<br>\n<br>\nTwo.<br><br><br>New scene.</p>", `paragraph("One."), paragraph("Two."), paragraph, paragraph("New scene.")`],
  ["one with an address", "<div>One.<br><br>Ann Ott<br>Fen Road</div>", `paragraph("One."), paragraph, paragraph("Ann Ott", hard_break, "Fen Road")`],
  ["a text file in the browser", `<pre style="white-space: pre-wrap">One.\nTwo.\n\nNew scene.</pre>`, `paragraph("One."), paragraph("Two."), paragraph, paragraph("New scene.")`],
  ["a program's text", "<pre><code>if\n  so</code></pre>", `code_block("if\\n  so")`],
  ["struck words", `<p>He <span style="text-decoration:line-through">left</span> <span style="text-decoration:underline line-through">late</span></p>`, `paragraph("He ", strike("left"), " ", strike("late"))`],
]

test("what other programs copied becomes what they meant", async () => {
  const page = await openEditor()
  for (const [why, html, chapter] of cases) assert.equal(await pasted(page, "text/html", html), chapter, why)
  const heads = await pasted(page, "text/html", cases.find(([why]) => why.includes("first row"))![1]).then(() => page.evaluate(() => (window.chapter.blocks()[0] as { header: unknown[] }).header.length))
  assert.equal(heads, 2)
  const links = `<p><a href="http://book.test/preview?key=secret#sea">the sea</a>, <a href="http://book.test/?key=secret">here</a>, <a href="https://a.org/">there</a></p>`
  assert.equal(await pasted(page, "text/html", links), `paragraph(link("the sea"), ", here, ", link("there"))`, "links of the window itself")
  assert.ok(!JSON.stringify(await page.evaluate(() => window.chapter.blocks())).includes("secret"))
})

// An empty line with a § stays as a gap. Others only part paragraphs.
const boats = ["The boats go out,\nbefore the day.", "The gulls go after,\nand away.", "The nets lie drying\non the quay."]
const rain = ["It rained all the way to the harbour, and nobody came.", "He waited until the lamps were lit.", "So he went home, and it rained again.", "The next day was as wet as the last one."]
const texts: [why: string, text: string][] = [
  ["paragraphs", rain.join("\n\n")],
  ["paragraphs with two empty lines between them, below their title", `The Quay\n\n${[...rain, ...rain].join("\n\n\n")}`],
  ["scenes", `He left.\nShe stayed.\n§\n${rain[0]}`],
  ["scenes of paragraphs with an empty line between them", `${rain.join("\n\n")}\n\n§\n${rain.join("\n\n")}`],
  ["two stanzas", boats.slice(1).join("\n§\n")],
  ["three", boats.join("\n§\n")],
  ["eight, without full stops", [...boats, ...boats, ...boats.slice(1)].join("\n§\n").replaceAll(".", "")],
  ["a poem with its title, its poet and a motto", ["The Quay", "Ann Ott", "For Bo", ...boats].join("\n§\n")],
  ["a song with a refrain", boats.flatMap(stanza => [stanza, "Oh, the sea."]).join("\n§\n")],
  ["a diary", ["Monday\nIt rained.", "Tuesday\nIt rained.", "Wednesday\nNobody came."].join("\n§\n")],
  ["an address among paragraphs", [...rain, "Ann Ott\nFen Road 3\nWhitby", ...rain].join("\n\n")],
  ["a list among paragraphs", [...rain, "bread\nmilk\nrye\nsalt\nflour\neggs", ...rain].join("\n\n")],
  ["a letter", ["Dear Anna,", ...rain, "Yours,\nBo\nFen Road 3\nWhitby"].join("\n\n")],
  ["a poem among paragraphs", [...rain, boats.join("\n§\n"), ...rain].join("\n\n")],
  ["a mail with lines of one length", ["It rained all the way to\nthe harbour, and nobody\ncame.", "He waited.", "So he went home, and it\nrained again."].join("\n§\n")],
]
test("a pasted text keeps the gaps between its scenes and stanzas, and gets no others", async () => {
  const page = await openEditor()
  const paragraphs = (blocks: string[], lineEnd: string): string => blocks.filter(Boolean).map(words => (words === "§" ? "paragraph" : `paragraph("${words.replaceAll("\n", lineEnd)}")`)).join(", ")
  for (const [why, text] of texts) {
    const copy = text.replaceAll("§", "")
    assert.equal(await pasted(page, "text/plain", copy), paragraphs(text.split("\n"), ""), why)
    assert.equal(await pasted(page, "text/html", `<div>${copy.replaceAll("\n", "<br>")}</div>`), paragraphs(text.split(/\n\n+|\n?(§)\n/), `", hard_break, "`), `${why}, on the web`)
  }
})

test("a text that takes the place of a whole chapter has its own title, or none", async () => {
  const page = await openEditor()
  const cases: [keys: string[], html: string, chapter: string][] = [
    [["Control+a", "Delete"], "<p>One came.</p><p>Two came.</p>", `paragraph("One came."), paragraph("Two came.")`],
    [["Control+a"], "<p>One came.</p>", `paragraph("One came.")`],
    [["Control+a", "Delete"], "<h1>The Gale</h1><p>One came.</p>", `heading("The Gale"), paragraph("One came.")`],
  ]
  for (const [keys, html, chapter] of cases) {
    await open(page, [{ t: "Heading", level: 1, c: [{ t: "Str", v: "The Storm" }], id: "storm", classes: [], attrs: {} }, { t: "Para", role: "body", c: [{ t: "Str", v: "It was late." }] }])
    for (const key of keys) await page.keyboard.press(key)
    assert.equal(await paste(page, "text/html", html), chapter, `${keys.join()} ${html}`)
  }
})

// The window's web view gives the page less of a copy than other browsers do.
test("and in the program's own window", async t => {
  const desktop = await Desktop.open(t)
  const program = await Program.start(desktop, [writeBook(join(desktop.home, "book"), { [storm]: "# The Storm\n" })])
  await program.clickInto("#editor p", ".ProseMirror")
  const openEmpty = "document.body.innerHTML = '<div id=editor></div>'; window.chapter = FolvaneEditor.mount(document.getElementById('editor'), []); chapter.focus()"
  const read = "return chapter.view.state.doc.textContent && FolvaneEditor.irToDoc(chapter.blocks()).toString().slice(4, -1)"
  for (const [why, html, chapter] of cases) {
    await desktop.copy(html)
    await program.run(openEmpty)
    program.press("ctrl+v")
    assert.equal(await until(why, () => program.run<string>(read), 20), chapter, why)
  }

  await desktop.copy("Copied long ago.")
  for (const [why, html, chapter] of cases) {
    await desktop.copy(html, "text/html", "primary")
    await program.run(openEmpty)
    await program.click("#editor p", "2")
    assert.equal(await until(why, () => program.run<string>(read), 20), chapter, `${why}, marked`)
  }
})

test("another program gets the notes at the end and the speakers before their words, and the chapter gets all back", async () => {
  const page = await openEditor()
  const copied = await page.evaluate(() => {
    const words = (v: string) => [{ t: "Str" as const, v }]
    const note = (v: string) => ({ t: "Note" as const, blocks: [{ t: "Para" as const, role: "body", c: words(v) }] })
    document.body.replaceChildren()
    const chapter = FolvaneEditor.mount(document.body, [
      { t: "Para", role: "body", c: [...words("He left"), note("In 1904."), ...words(" early"), note("Or not.")] },
      { t: "Messages", items: [{ from: "Anna", c: words("Where?") }, { from: "", c: words("Here.") }] },
    ])
    const { dom, text } = chapter.view.serializeForClipboard(chapter.view.state.doc.slice(0, chapter.view.state.doc.content.size))
    const shown = document.body.appendChild(document.createElement("div"))
    shown.innerHTML = dom.innerHTML
    return { html: dom.innerHTML, seen: shown.innerText, text, chapter: chapter.view.state.doc.toString().slice(4, -1) }
  })
  assert.equal(copied.text, "He left[1] early[2]\n\nAnna: Where?\nHere.\n\n[1] In 1904.\n\n[2] Or not.")
  assert.equal(copied.seen.replace(/\n+/g, "\n"), "He left1 early2\nAnna: Where?\nHere.\n1 In 1904.\n2 Or not.")
  assert.equal(await pasted(page, "text/html", copied.html), copied.chapter)
})
