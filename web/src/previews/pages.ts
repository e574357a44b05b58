// Runs in the preview of printed pages. It scrolls to the page that the author is on, and tells the book page which
// page was pressed. The server puts the number of that page in the place of {page}.

const wanted = "p{page}"

// The box around the pages that scrolls, if it isn't the window itself. The browser's own scrolling into view would
// move everything around this frame too.
function scrollingBox(element: Element): Element | null {
  for (let box = element.parentElement; box && box !== document.body; box = box.parentElement) {
    const overflow = getComputedStyle(box).overflowY
    if ((overflow === "auto" || overflow === "scroll") && box.scrollHeight > box.clientHeight) return box
  }
  return null
}

function vnGoTo(): void {
  const page = document.getElementById(wanted)
  if (!page) return
  const top = page.getBoundingClientRect().top
  const box = scrollingBox(page)
  if (box) box.scrollTop += top - box.getBoundingClientRect().top
  else window.scrollTo(0, Math.max(0, top + (window.pageYOffset || 0)))
}

// A page has its height only once the browser has worked it out from its proportions.
vnGoTo()
window.addEventListener("load", vnGoTo)
requestAnimationFrame(vnGoTo)

document.addEventListener("click", event => {
  const page = event.target instanceof Element ? event.target.closest<HTMLElement>(".page") : null
  const opens = page?.dataset["opens"]
  if (opens && window.parent !== window) window.parent.postMessage({ folvane: "preview", at: opens, kind: page.dataset["kind"] }, "/")
})
