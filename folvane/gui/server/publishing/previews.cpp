/*
 * Answers a request for a preview, as printed pages for the device "print" and as a reading page
 * otherwise. For print, a typeset is looked up in the kept ones by a fingerprint of the book, the
 * style and the design. If the whole book is not there, a job is started to set it, and meanwhile
 * the author's chapter is set and shown. preview_ready tells whether the whole book has arrived;
 * it must build its fingerprint from the same things as printed_pages, or it would look for
 * something else than the job was given.
 */
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/pages_preview.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

constexpr std::uint64_t words_of_a_sample = 1201; // enough to judge a style by, and set at once

// A file can begin with the page of a part. Its chapter shows more.
std::optional<std::string> chapter_for_source(std::span<ir::Section const> sections, std::string_view source)
{
    auto const id = section_id_for_source(sections, source);
    auto const section = id ? std::ranges::find(sections, *id, &ir::Section::id) : sections.end();
    auto const is_part_page = section != sections.end() && section->kind == ir::SectionKind::Part && section->blocks.empty();
    // The end is checked before section[1] is read. A part page that has text, that comes last, or
    // that is followed by another file's section keeps its own id.
    return is_part_page && section + 1 != sections.end() && section[1].source == section->source ? section[1].id : id;
}

Result<std::string> printed_pages(BookContext& context, PreviewQuestion const& question)
{
    // Taken before anything can fail or return, so a request that is answered from the kept
    // typesets uses up a turn too.
    auto const turn = context.pending->next_turn();
    auto const project = TRY(open_project(context));
    auto const whole = TRY(current_book(context, project));
    auto const design = TRY(project::load_design(project, question.theme));
    auto const theme_name = question.theme.value_or(project::theme_name(project));

    PrintedPageOptions options { .source = question.source, .at = question.at, .fit = question.fit };
    auto const fingerprint = typeset_fingerprint(project.root, *whole, theme_name, design);
    // A question with `alone` wants only a sample, so it neither looks for the whole book nor
    // starts a job for it.
    auto const kept_whole = question.alone ? nullptr : context.kept->find(fingerprint);
    if (kept_whole)
        return write_pages(*kept_whole, *whole, options);
    if (!question.alone)
        spawn_render_job({
            .book = whole,
            .root = project.root,
            .theme_name = theme_name,
            .design = design,
            .fingerprint = fingerprint,
            .turn = turn,
            .pending = context.pending,
            .kept = context.kept,
        });

    // Until the whole book is set, the author sees the chapter.
    auto const id = question.source ? chapter_for_source(whole->sections, *question.source) : std::nullopt;
    auto const section = id ? std::ranges::find(whole->sections, *id, &ir::Section::id) : whole->sections.end();
    auto book = *whole;
    // A section without a source file is not cut out. The book then stays whole and is set here
    // and now, and its fingerprint matches the one above.
    if (section != whole->sections.end() && section->source) {
        keep_only_section(book.sections, *id);
        if (question.alone)
            keep_opening(book.sections.front(), words_of_a_sample);
    }
    // Made from the book as it was cut, so a chapter and the whole book are kept side by side
    // without one being taken for the other.
    auto const own_fingerprint = typeset_fingerprint(project.root, book, theme_name, design);
    auto const extent = own_fingerprint == fingerprint ? Extent::WholeBook : Extent::OneChapter; // a book may be a single chapter
    // A sample asked for with `alone` is not provisional, because no job was started that could
    // replace it.
    options.provisional = extent == Extent::OneChapter && !question.alone;

    // An earlier request may have set this same chapter already. Only a miss pays for the
    // typesetting.
    auto kept = context.kept->find(own_fingerprint);
    if (!kept) {
        auto typeset = TRY(typeset_for_screen(book, design, project.root));
        kept = context.kept->keep(std::make_shared<KeptTypeset const>(std::move(typeset), own_fingerprint, extent));
    }
    // The cut book goes along, not `whole`, since its sections have to match the typeset.
    return write_pages(*kept, book, options);
}

Result<std::string> reading_page(BookContext& context, PreviewQuestion const& question)
{
    auto const project = TRY(open_project(context));
    auto const whole = TRY(current_book(context, project));
    auto const design = TRY(project::load_design(project, question.theme));
    render::epub::PageOptions const options {
        .bar = render::epub::Bar::Hidden,
        .device = question.device.value_or("kindle"),
        .source = question.alone ? std::nullopt : question.source,
        .at = question.alone ? std::nullopt : question.at,
        .picture_base = "/api/media?t=" + context.window_token + (question.round ? "&round=" + *question.round : "") + "&path=",
    };
    // With `alone` the book itself is cut to the chapter, which is why source and place are left
    // out of the options. Without a source there is nothing to cut to, and the whole book is
    // written.
    auto const id = question.alone && question.source ? chapter_for_source(whole->sections, *question.source) : std::nullopt;
    if (!id)
        return render::epub::write_book_html(*whole, design, project.root, options);
    auto book = *whole;
    keep_only_section(book.sections, *id);
    return render::epub::write_book_html(book, design, project.root, options);
}

bool is_ready(BookContext& context, std::optional<std::string> const& theme_name)
{
    // Each step runs only if the one before it worked, and an empty failure is handed down
    // otherwise. A project, book or design that can't be loaded therefore reads as "not ready" and
    // not as an error.
    auto const project = open_project(context);
    auto const book = project ? current_book(context, *project) : fail("");
    auto const design = book ? project::load_design(*project, theme_name) : fail("");
    return design && context.kept->find(typeset_fingerprint(project->root, **book, theme_name.value_or(project::theme_name(*project)), *design));
}

}

Result<std::string> get_preview(BookContext& context, PreviewQuestion const& question)
{
    // A question that names no device gets the reading page, because an empty optional is not
    // equal to "print".
    return question.device == "print" ? printed_pages(context, question) : reading_page(context, question);
}

Result<Json> preview_ready(BookContext& context, std::optional<std::string> const& theme) { return Json { { "ready", is_ready(context, theme) } }; }

}
