// The book page's start: first what is fixed on it, then the book.
import { openFile, saveFile, watchTheWindow } from "./chapter/chapter.js"
import { current } from "./chapter/current.js"
import { keepTheKeyboardInTheText } from "./chapter/keyboard.js"
import { pasteWhatIsMarked } from "./chapter/marked-words.js"
import { goBackTo, thePlaceMarked } from "./chapter/place.js"
import { untilTheBookLoads, watchTheManuscript } from "./chapter/watch.js"
import { startMargin } from "./margin/margin.js"
import { startChapterHistory } from "./screens/history/chapter-history.js"
import { watchForPasses } from "./screens/pass/copies.js"
import { catchDroppedDocuments } from "./screens/pass/dropping.js"
import { showTheReadingOnce } from "./screens/check/import.js"
import { screens } from "./screens/table.js"
import { inTheApp } from "./shell/bridge.js"
import { folvaneDrag, type Drag } from "./shell/drags.js"
import { count } from "./text/numbers.js"
import { byId, h } from "./ui/elements.js"
import { listenForEscape } from "./ui/escape.js"
import { when } from "./ui/events.js"
import { nameWhatIsAdded, sayWhatTheyDo } from "./ui/labels.js"
import { addScreens, closeScreen, measureBar, openScreen } from "./ui/screens.js"
import { toast } from "./ui/toast.js"
import { folvaneMenu } from "./workspace/actions.js"
import { book, load } from "./workspace/book.js"
import { startContents } from "./workspace/contents.js"
import { refreshBuilt, startExport } from "./workspace/export.js"
import { startInspector } from "./workspace/inspector/inspector.js"
import { bookMenu, insertMenu, viewMenu } from "./workspace/menus.js"
import { drawModes, keepTheDevice } from "./workspace/modes.js"
import { applyPaneWidths, applySpellcheck, drawPanes, followTheLanguage, tellTheMenuBar, wireResizing } from "./workspace/panes.js"
import { watchThePictures } from "./workspace/pictures.js"
import { startFollowing } from "./workspace/following.js"
import { fitPreview } from "./workspace/preview-frames.js"
import { chooseDevice, currentDevice, startPreview } from "./workspace/preview.js"
import { startToolbar } from "./workspace/toolbar.js"

declare global {
  interface Window {
    folvaneMenu: (id: string) => Promise<unknown>
    folvaneDrag: (drag: Drag) => void
  }
}

// The Command key on a Mac, Control elsewhere.
function listenForKeys(): void {
  const keys: Record<string, () => void> = {
    s: () => void saveFile(),
    f: () => openScreen("search"), // the web view would search this chapter only
    "alt k": () => openScreen("publish"),
    "alt d": () => openScreen("design"),
  }
  document.addEventListener("keydown", event => {
    if ((!event.ctrlKey && !event.metaKey) || event.shiftKey) return
    const run = keys[`${event.altKey ? "alt " : ""}${event.key.toLowerCase()}`]
    if (!run) return
    event.preventDefault()
    run()
  })
}

function drawTitle(): void {
  const state = book()
  if (!state) return
  const title = state.meta.title ?? ""
  byId("booktitle").replaceChildren(h("bdi", {}, title), ` · ${count(state.chapters, "chapter")} · ${count(state.words, "word")}`)
  document.title = `${title} — Folvane`
}

function wire(): void {
  addScreens(screens)
  listenForEscape()
  listenForKeys()
  keepTheKeyboardInTheText()
  pasteWhatIsMarked()
  startToolbar()
  startContents()
  startInspector()
  startPreview()
  startFollowing()
  startExport()
  startChapterHistory()
  startMargin()
  catchDroppedDocuments()
  watchTheWindow()
  watchThePictures()
  wireResizing()
  nameWhatIsAdded()

  byId("book-menu").addEventListener("click", bookMenu)
  byId("view-menu").addEventListener("click", viewMenu)
  byId("insert-menu").addEventListener("click", insertMenu)
  byId("screen-close").addEventListener("click", closeScreen)
  byId("devices").addEventListener("click", keepTheDevice)
  window.addEventListener("resize", () => {
    fitPreview()
    measureBar()
  })
  when("book changed", drawTitle)
  when("book changed", followTheLanguage)
  when("screen changed", drawModes)
  when("chapter opened", applySpellcheck)

  if (inTheApp()) {
    document.querySelector<HTMLElement>(".fv-menubar")!.hidden = true
    window.addEventListener("focus", tellTheMenuBar)
  }
  window.folvaneMenu = folvaneMenu
  window.folvaneDrag = folvaneDrag
}

async function start(): Promise<void> {
  wire()
  applyPaneWidths()
  drawPanes()
  tellTheMenuBar()
  measureBar()

  const answer = await load()
  if ("error" in answer) {
    toast(`Could not load project: ${answer.error}`, 9000)
    window.addEventListener("focus", () => location.reload(), { once: true }) // the author was away to mend the book file
    await untilTheBookLoads() // its files may still be arriving from another machine
    location.reload()
    return
  }
  drawModes()
  const place = thePlaceMarked()
  const first = place?.file ?? answer.value.files[0]
  if (first && (await openFile(first))) {
    if (place?.cursor) current.editor?.writeAt({ ...place, cursor: place.cursor })
    if (inTheApp() && document.activeElement === document.body) current.editor?.focus() // who opens a book writes in it
    goBackTo(place?.at ?? 0)
  }
  chooseDevice(currentDevice())
  sayWhatTheyDo()
  void showTheReadingOnce()
  void refreshBuilt()
  watchForPasses()
  void watchTheManuscript()
}

void start()
