// Runs in the preview of printed pages. It scrolls to the page that the author is on, and tells the book page which
// page was pressed. The server puts the number of that page in the place of {page}.

import { bringHere } from "./scrolling.js"

const wanted = "p{page}"

function vnGoTo(): void {
  const page = document.getElementById(wanted)
  if (page) bringHere(page, false)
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
