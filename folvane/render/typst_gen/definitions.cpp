/*
 * Writes the Typst functions and states that the rest of the source calls. The C++ fills in
 * numbers, lengths, label names and the list of gaps; the work itself is done by Typst during
 * layout. Typst binds names where a function is defined, so body-font, display-font, ornament-font
 * and accent must be set before the definitions that use them. define_marks sets up two states and
 * gather_marks fills them, so gather_marks has to come later.
 */
#include "folvane/render/typst_gen/definitions.hpp"
#include "folvane/render/page_marks.hpp"

#include "base/number.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

// From one baseline to the next, before the book's grid is known to the source.
static std::string line_distance(Design const& design)
{
    // Written as a product that Typst works out: a leading of 1.35 and a size of 11pt stand
    // 14.85pt apart.
    auto const leading = fixed_decimals(theme::number(design, "type.leading"), 4);
    return leading + " * " + design_code(theme::text(design, "type.size"));
}

void define_drop_capitals(TypstContext const& context, std::string& out)
{
    // vn-short-cap divides the measured height by the line distance. At 15pt a line, words 25pt
    // high give 1.67 - 0.01, rounded up to 2, so a capital meant for 3 lines is made for 2. The
    // 0.01 keeps a rounding error from adding a line.
    fill(out, R"typst(
// >>> folvane: the rhythm under a drop cap
#let vn-cap-line = {}
// The lines beside the capital are a block of their own. Its space is measured to the top of the next line box, so a
// line less a line box puts the next baseline where it would stand without a capital.
#let vn-cap(body) = context {
  set block(below: vn-cap-line - measure[x].height)
  body
}
// A capital that no further text can stand beside is as high as its own paragraph, and none at all above a single line.
#let vn-short-cap(most, capital, words) = layout(room => {
  let lines = calc.ceil(measure(words, width: room.width).height / vn-cap-line.to-absolute() - 0.01)
  if lines == 1 { par(first-line-indent: 0pt, words) } else { vn-cap(capital(if lines < most { lines } else { most })) }
})
// <<< folvane: the rhythm under a drop cap)typst",
        line_distance(context.design));
}

void define_raised_capitals(TypstContext const& context, std::string& out)
{
    // Both faces are measured at 1em, so the quotient is a size in em. With n = 3, lines of 15pt
    // and capitals of 7pt and 7.4pt, 37pt / 7.4pt gives 5em. In 10pt type the room is 15 - 8.5 =
    // 6.5pt; a tail of 2pt would grow to 10pt, so the letter shrinks to 3.25em. A tail too long
    // even at 1em leaves the size alone.
    fill(out, R"typst(
// >>> folvane: a raised capital
// It stands on the first baseline and reaches as high as the capitals n - 1 lines above would. How large that is depends
// on both faces, so their ink is measured, always on an H: all chapters then open at one height. Held to the baseline at
// both edges, a large letter doesn't push its line off the rhythm. One with a tail is only so large that this clears the
// second line.
#let vn-raise-line = {}
#let vn-raise(n, letter) = context {
  let cap-of(face) = measure(text(font: face, size: 1em,
    top-edge: "bounds", bottom-edge: "baseline")[H]).height
  let mine = cap-of(body-font)
  let theirs = cap-of(display-font)
  let want = (n - 1) * vn-raise-line + mine
  let size = want / theirs
  let tail = measure(text(font: display-font, top-edge: "baseline", bottom-edge: "bounds", letter)).height
  let room = vn-raise-line - 0.85em.to-absolute()
  if size * tail > room and room > tail { size = room / tail }
  text(font: display-font, size: size * 1em, fill: accent,
    top-edge: "baseline", bottom-edge: "baseline", letter)
}
// <<< folvane: a raised capital)typst",
        line_distance(context.design));
}

void define_breaks(std::string& out)
{
    // A weak break does nothing on a page that is still empty, so it can follow the weak break
    // that ended the page before without adding a second one.
    out += R"typst(

// Which side a page falls on is left to the layout: a page put in after asking would change the answer.
#let vn-recto-break() = pagebreak(to: "odd", weak: true)
#let vn-verso-break() = pagebreak(to: "even", weak: true)
)typst";
}

void define_paragraph_gaps(LayoutFixes const& fixes, std::string& out)
{
    // Without gaps the rule that counts paragraphs is left out too.
    if (fixes.fills.empty())
        return;
    auto const gaps = [&](std::string& out) {
        Pieces joined(out, ", ");
        for (auto const& [paragraph, points] : fixes.fills)
            joined.add(filled("\"{}\": {}", paragraph, fixed_decimals(points, 2)));
    };
    // The counter steps before it is read, so the first paragraph is 1, and the keys of fills must
    // count the same way. One paragraph more at the front shifts all gaps behind it.
    fill(out, R"typst(
#let vn-fill = ({})
#let vn-par-n = counter("vn-par")
#show par: it => {
  vn-par-n.step()
  context {
    let k = str(vn-par-n.get().first())
    // The gap takes the place of the paragraph spacing, so it holds that too.
    if k in vn-fill { block(width: 100%, height: vn-fill.at(k) * 1pt, spacing: 0pt) }
  }
  it
})typst",
        gaps);
}

void define_marks(TypstContext const& context, std::string& out)
{
    if (context.foot_notes)
        fill(out, "\n#show footnote.entry: it => [#metadata(none)<{}>#it]", page_marks::foot);
    // Pages are kept as dictionary keys, so vn-on is one lookup, and it asks for the final state
    // because a head may come before the marks it depends on. vn-one-line drops a word at a time:
    // "A Long Way Home" is next tried as "A Long Way …". The last word stays even if it is too
    // wide.
    fill(out, R"typst(
// Head and folio ask what kind of page they stand on. Pages with words hold a paragraph or a vn-ink mark; all others
// are blank. vn-blind pages are counted but show neither head nor folio, vn-opener pages show a folio alone. The pages
// are gathered once: asked page by page, a long book would take far too long.
#let vn-page-set(what) = {
  let pages = (:)
  for m in query(what) { pages.insert(str(m.location().page()), true) }
  pages
}
#let vn-marked = state("vn-marked", (ink: (:), blind: (:), opener: (:)))
#let vn-on(kind, p) = str(p) in vn-marked.final().at(kind)
#let vn-blank-page(p) = not vn-on("ink", p)
// A long title would fill the head with lines, up to the edge of the paper. So it loses words at its end.
#let vn-one-line(words, shown) = layout(room => {
  let line = words
  let kept = words.split(" ")
  if kept.len() > 60 { kept = kept.slice(0, 60) } // more never fit, and each try takes time
  while kept.len() > 1 and measure(shown(line)).width > room.width {
    kept = kept.slice(0, kept.len() - 1)
    line = kept.join(" ") + " …"
  }
  shown(line)
})

// The page on which each section begins, as it is called there: front matter and body count in different figures. The
// contents and the marks that typesetting reads take their words from the same place, so they agree.
#let vn-folios = state("vn-folios", (:))
#let vn-folio(id) = context vn-folios.final().at(id, default: "")
#let vn-folio-said(at) = {
  let pattern = at.page-numbering()
  if pattern == none { "" } else { numbering(pattern, ..counter(page).at(at)) }
}
#let vn-folio-mark() = context [#metadata(vn-folio-said(here())) <{}>])typst",
        page_marks::folio);
}

void define_end_notes(std::string& out)
{
    // The number is read after the step, so the first note is 1, as in the lists at the back.
    out += R"typst(
// A raised number stands where the note was and takes its words along; the back of the book asks for all of them.
#let vn-note-count = counter("vn-note")
#let vn-endnote(body) = {
  vn-note-count.step()
  context super(str(vn-note-count.get().first()))
  [#metadata(body)<vn-note>]
})typst";
}

void define_grid(TypstContext const& context, std::string& out)
{
    auto const inches = [&](std::string_view key) { return theme::length(context.design, key).inches(); };
    auto const bleed = inches("page.bleed");
    // Both edges are measured from the top of the paper, which lies one bleed above the trimmed
    // page. A page 9in high with a bleed of 0.125in and margins of 0.75in and 0.8in has its text
    // between 0.875in and 8.325in.
    auto const top = inches("page.margin_top") + bleed;
    auto const bottom = theme::trim(context.design).height.inches() + bleed - inches("page.margin_bottom");
    // This is 0 when type.grid is off, and vn-em divides by it, so the grid may be defined only
    // for a design that has one.
    auto const leading = fixed_decimals(context.grid_leading, 4);

    // With lines of 15pt and an em of 10pt, a block 52pt high has 42pt beyond the em, or 2.8
    // lines, so vn-snap makes it 3 * 15 + 10 = 55pt. A block lower than an em still gets a full
    // em.
    fill(out, R"typst(
// Every page holds a whole number of lines, so facing pages end together. A block that is no running text is brought up
// to whole lines and one em: the next baseline then stands on the rhythm again.
#let vn-line = {} * {}
#let vn-em = vn-line / {}
#let vn-fit(body, keep, gap, width) = context {
  let h = measure(body, width: width).height
  let n = calc.max(0, calc.ceil((h - keep) / vn-line - 0.01))
  block(above: gap, below: gap, height: n * vn-line + keep, body)
}
#let vn-snap(body, gap) = layout(s => vn-fit(body, vn-em, gap, s.width))
#let vn-open(body) = vn-snap(body, 0pt)
#let vn-text-top = {}in
#let vn-text-bottom = {}in
// White space says nothing at the head or foot of a page, so a scene break shows a mark there. The mark is placed out of
// the flow: with and without it the page is laid out alike.
#let vn-edge-scene(gap, mark, size) = context {
  let y = here().position().y
  let g = gap.to-absolute()
  let near = vn-line.to-absolute() * 1.2
  if y - vn-text-top < near or vn-text-bottom - y < near + g {
    place(center, dy: gap * 0.2,
      text(font: ornament-font, size: size, fill: accent, tracking: 0.3em, mark))
  }
  v(gap)
})typst",
        leading, design_code(theme::text(context.design, "type.size")), leading, fixed_decimals(top, 4), fixed_decimals(bottom, 4));
}

void define_scene_ornament(std::string& out)
{
    // Unlike the mark of vn-edge-scene, this one shows wherever it falls and takes up room in the
    // flow.
    out += R"typst(

#let vn-scene(mark, gap, size) = block(
  width: 100%, above: gap, below: gap,
  align(center, text(font: ornament-font, size: size, fill: accent,
    tracking: 0.3em, mark))))typst";
}

void gather_marks(std::string& out)
{
    // A mark at the start of a section has the section's id as its value, which becomes the key. A
    // start on a page without numbering is left out, and vn-folio then answers with its empty
    // default.
    fill(out, R"typst(

// One pass over the marks for each layout. It shows nothing, so it starts no page of its own.
#context vn-marked.update((
  ink: vn-page-set(selector(par).or(<{}>)),
  blind: vn-page-set(<vn-blind>),
  opener: vn-page-set(<{}>),
))
#context vn-folios.update({
  let found = (:)
  for m in query(<{}>) {
    let at = m.location()
    let said = vn-folio-said(at)
    if said != "" {
      found.insert(str(m.value), said)
    }
  }
  found
}))typst",
        page_marks::ink, page_marks::opener, page_marks::starts);
}

}
