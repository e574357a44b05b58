// Every screen. Each has a folder here.
import type { Screen, ScreenName } from "../ui/screens.js"
import { changes } from "./changes/changes.js"
import { built } from "./built/built.js"
import { check } from "./check/check.js"
import { borrowed } from "./borrowed/borrowed.js"
import { cost } from "./cost/cost.js"
import { design } from "./design/design.js"
import { details } from "./details/details.js"
import { gallery } from "./gallery/gallery.js"
import { history } from "./history/history.js"
import { publish } from "./publish/publish.js"
import { review } from "./review/review.js"
import { search } from "./search/search.js"
import { words } from "./words/words.js"
import { wrap } from "./wrap/wrap.js"

export const screens: Record<ScreenName, Screen> = {
  details,
  search,
  words,
  cost,
  design,
  gallery,
  changes,
  history,
  review,
  borrowed,
  check,
  publish,
  built,
  wrap,
}
