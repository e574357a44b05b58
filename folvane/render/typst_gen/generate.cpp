/*
 * Builds the Typst source of a book, or of one piece of it. A TypstContext is made first and works
 * out what the sections share; generate then writes the preamble, the front pages, the switch to
 * the body's page numbers, the other sections and the notes at the back. Sections are made in
 * parallel from the same context and joined in book order. A piece also has its counters set to
 * where the earlier pieces stopped, so figures, tables and end notes keep counting.
 */
#include "base/language.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/page_marks.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/notes.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/preamble.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"
#include "folvane/render/typst_gen/references.hpp"
#include "folvane/render/typst_gen/sections.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>

namespace folvane::render::typst_gen {

TypstContext::TypstContext(ir::Book const& book, Design const& design, std::filesystem::path book_folder, std::filesystem::path root_folder,
    DropCapitals allowed)
    : book(book)
    , design(design)
    , book_folder(std::move(book_folder))
    , root_folder(std::move(root_folder))
    , reference_sections(typst_gen::reference_sections(book.sections))
    , anchor_targets(typst_gen::anchor_targets(book.sections))
    , grid_leading(theme::flag(design, "type.grid") ? theme::number(design, "type.leading") : 0)
    , left_to_right(!is_right_to_left(book.meta.language))
    , drop_capitals(allowed == DropCapitals::AsDesigned && theme::text(design, "chapter.opener") == "drop")
    , foot_notes(!notes_at_end(design) && has_notes(book.sections))
{
    // This can't move into the initialisers: printed_sections and picture_path read the context
    // itself. Sections that don't print their blocks are dropped first, so the texts for
    // references are made from the others alone.
    auto shown = printed_sections(*this, Extent::Book);
    std::erase_if(shown, [](auto const* section) { return !prints_its_blocks(*section); });
    reference_texts = typst_gen::reference_texts(book, design, shown, [this](std::string_view picture) { return picture_path(*this, picture).has_value(); });
}

static std::string_view numbering_pattern(std::string_view style)
{
    // The result is Typst code, so a pattern carries its own quotes while none is the bare
    // keyword. An unknown style falls through to plain figures.
    if (style == "none")
        return "none";
    if (style == "roman")
        return R"("I")";
    if (style == "roman-lower")
        return R"("i")";
    if (style == "letter")
        return R"("a")";
    return R"("1")";
}

static std::string section_source(TypstContext const& context, ir::Section const& section)
{
    auto mark = filled("#metadata({}) <{}>\n#vn-folio-mark()\n", typst_string(section.id), page_marks::starts);
    if (context.foot_notes) // at the back they count through the book
        mark += "#counter(footnote).update(0)\n";
    if (context.anchor_targets.contains(section.id) && target_in_document(context, section.id))
        fill(mark, "#metadata(none){}\n", label_markup(section.id));

    std::string source;
    section_typst(context, section, source);

    // The mark must land on the page that the section begins on, so it stands behind the break before that page.
    auto const begins_with_break = source.starts_with("#vn-recto-break()") || source.starts_with("#vn-verso-break()") || source.starts_with("#pagebreak(");
    // The mark goes behind the first line feed: after "#vn-recto-break()", 17 characters long,
    // that is position 18. This needs the break to have the first line to itself. A source without
    // a break gets the mark at its very start.
    source.insert(begins_with_break ? source.find('\n') + 1 : 0, mark);
    return source;
}

// Side by side: a novel may have hundreds.
static std::vector<std::string> section_sources(TypstContext const& context, SectionList const& sections)
{
    std::vector<std::string> sources(sections.size());
    // While it waits for the loop, a TBB thread may take up unrelated outer tasks; isolate keeps
    // it to this loop's own.
    tbb::this_task_arena::isolate([&] {
        // Each task writes only its own slot, so no lock is needed and the order stays. All of
        // them read one context, so nothing called from here may change it.
        tbb::parallel_for(std::size_t { 0 }, sections.size(), [&](std::size_t i) { sources[i] = section_source(context, *sections[i]); });
    });
    return sources;
}

// A later piece of a book counts on where the earlier ones stopped.
static void carry_on_counters(TypstContext const& context, std::string& out)
{
    auto earlier = printed_sections(context, Extent::Book);
    auto in_piece = [&](auto const* section) { return context.piece.contains(section->id); };
    // Keeps the sections before the first one of this piece.
    earlier.erase(std::ranges::find_if(earlier, in_piece), earlier.end());

    auto const notes = notes_in_text(context, earlier);
    auto const [figures, tables] = printed_captions(context, earlier);
    // After 12 pictures the counter is set to 12, and the next figure steps it to 13. A count of 0
    // needs no update, as Typst counters begin there.
    auto update = [&](std::string_view counter, std::uint64_t count) {
        if (count > 0)
            fill(out, "\n#{}.update({})", counter, count);
    };
    // Notes at the foot need nothing here, since they begin again with each section.
    if (notes_at_end(context.design))
        update("vn-note-count", notes.size());
    update("counter(figure.where(kind: image))", figures);
    update("counter(figure.where(kind: table))", tables);
}

static void begin_body(TypstContext const& context, std::string& out)
{
    auto const pattern = numbering_pattern(theme::text(context.design, "page.folio_style"));
    auto const starts_again = theme::text(context.design, "page.numbering_starts") == "body";
    // The start of the body goes to an odd page, and the counter is set behind the break so that
    // the new number belongs to the new page.
    if (context.first_page <= 1) {
        fill(out, "\n#pagebreak(to: \"odd\", weak: true)\n{}#set page(numbering: {})\n", starts_again ? "#counter(page).update(1)\n" : "", pattern);
        return;
    }
    // With first_page 41 and 8 front pages, the piece begins at 41 if the body counts from 1, and
    // at 49 if the count runs on from the front. An even first page is put on an even side by the
    // break.
    auto const number = context.first_page + (starts_again ? 0 : context.front_pages);
    fill(out, "\n{}#counter(page).update({})\n#set page(numbering: {})\n", context.first_page % 2 == 0 ? "#vn-verso-break()\n" : "", number, pattern);
}

// The heading of the notes at the back, as code.
static std::string notes_opening(TypstContext const& context)
{
    auto const heading = typst_string(locale_words(context.book.meta.language).notes);
    // The text goes inside a code block of its callers, so the calls have no number sign before
    // them.
    return filled(R"typst(
    vn-recto-break()
    [#metadata(none) <{}>]
    chapter-head.update({})
    {}
    align(center, text(font: display-font, size: 1.6em, {}))
    v(1.4em)
    set par(first-line-indent: 0pt))typst",
        page_marks::opener, heading, sink_space(context, theme::number(context.design, "chapter.sink")), heading);
}

// The notes of a whole book are found while it is laid out, so list and numbers can't disagree.
static void query_end_notes(TypstContext const& context, std::string& out)
{
    // The first brace before the slot is Typst's own and opens the branch; the pair after it is
    // the slot for the heading. Without notes neither heading nor page break is made. enumerate
    // counts from 0, hence n + 1.
    fill(out, R"typst(
#context {
  let notes = query(<vn-note>)
  if notes.len() > 0 {{}
    for (n, note) in notes.enumerate() {
      block(above: 0.8em, below: 0.8em)[
        #super(str(n + 1))#h(0.4em)#note.value
      ]
    }
  }
})typst",
        notes_opening(context));
}

// A piece sees only its own notes, so the piece that ends the book lists those of all pieces.
static void list_end_notes(TypstContext const& context, std::string& out)
{
    auto const printed = printed_sections(context, Extent::Book);
    auto const notes = with_inner_notes(context, notes_in_text(context, printed));
    // Notes come from printed sections, so once there is a note printed isn't empty and back() has
    // something to return. The order of the two tests matters.
    if (notes.empty() || !context.piece.contains(printed.back()->id))
        return;
    auto const list = [&](std::string& out) {
        // Counts from 1 through the whole book, to agree with the raised numbers that
        // carry_on_counters continues from piece to piece.
        auto number = 0;
        for (auto const* note : notes)
            fill(out, "\n    block(above: 0.8em, below: 0.8em)[\n      #super(\"{}\")#h(0.4em){}\n    ]", ++number, markup_of(context, note->blocks));
    };
    fill(out, "\n#{{}{}\n}", notes_opening(context), list);
}

std::string generate(TypstContext const& context)
{
    std::string out;
    preamble(context, out);
    if (!context.piece.empty())
        carry_on_counters(context, out);

    auto const printed = printed_sections(context, Extent::Piece);
    auto const sources = section_sources(context, printed);
    // Counts the sections at the front up to the first that doesn't open the book. sources has the
    // same order as printed, so the number divides both.
    auto const front = std::ranges::find_if_not(printed, [&](auto const* section) { return opens_the_book(context.book, *section); }) - printed.begin();
    auto size = out.size() + 1'000;
    for (auto const& source : sources)
        size += source.size() + 1;
    out.reserve(size);
    auto const emit = [&](std::string const& source) { (out += '\n') += source; };
    if (front > 0) {
        auto const numbering = theme::text(context.design, "page.front_numbering");
        fill(out, "\n#set page(numbering: {})\n#counter(page).update(1)\n", numbering_pattern(numbering));
    }
    // begin_body has to stand between the two loops: the numbering it sets holds for all that
    // follows.
    std::for_each(sources.begin(), sources.begin() + front, emit);
    begin_body(context, out);
    std::for_each(sources.begin() + front, sources.end(), emit);

    // Typst can find all notes by itself only when the whole book is one document. For a piece the
    // list is written out instead.
    if (notes_at_end(context.design))
        context.piece.empty() ? query_end_notes(context, out) : list_end_notes(context, out);
    return out;
}

}
