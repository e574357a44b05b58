/*
 * Turns a laid-out document into the bytes of a PDF. The options become one set of builder
 * settings, shared by the pictures and the PDF itself, and one context goes through the drawing of
 * the pages in order. Outline, metadata, destinations, attachments and tags follow once the pages
 * are drawn. A failure on the way ends the export, and what the builder reports at the end is put
 * into words with the help of the same context.
 */
#include "pdf_export/convert.hpp"

#include "base/language.hpp"
#include "pdf_builder/document.hpp"
#include "pdf_export/attach.hpp"
#include "pdf_export/items.hpp"
#include "pdf_export/messages.hpp"
#include "pdf_export/outline.hpp"
#include "pdf_export/page_label.hpp"

namespace folvane::pdf_export::convert {

namespace {

namespace document = pdf_builder::document;
namespace metadata = pdf_builder::metadata;

constexpr auto program = "Folvane " FOLVANE_VERSION;

pdf_builder::configure::SerializeSettings settings_for(PdfExportOptions const& options)
{
    // PDF/A outweighs the choice of colours: even with InksOnly, a PDF/A level keeps device
    // colours out and leaves greys as they are.
    auto const avoid_device_color = options.pdf_a || options.colours != Colours::InksOnly;
    return {
        .svg_glyph_renderer = svg_glyph_renderer(avoid_device_color),
        .pdf_ua = options.pdf_ua,
        .pdf_a = options.pdf_a,
        .pdf_version = options.pdf_version,
        .readable_content = !options.compress,
        .compress_streams = options.compress,
        .avoid_device_color = avoid_device_color,
        .greys_in_black_ink = !options.pdf_a && options.colours != Colours::Managed,
        .type_alone_in_black_ink = options.type_alone_in_black_ink,
        .hex_encode_binary = !options.compress,
        .tagging = options.tagged || pdf_builder::configure::needs_tags(options.pdf_ua, options.pdf_a),
    };
}

metadata::DateTime date_time(std::chrono::sys_seconds time)
{
    // Rounds down, not towards zero, so that the time of day isn't negative before 1970: one
    // second before the epoch is 23:59:59 on 31 December 1969.
    auto const day = std::chrono::floor<std::chrono::days>(time);
    std::chrono::year_month_day const date(day);
    std::chrono::hh_mm_ss const clock(time - day);
    return {
        .year = static_cast<std::uint16_t>(static_cast<int>(date.year())),
        .month = static_cast<std::uint8_t>(static_cast<unsigned>(date.month())),
        .day = static_cast<std::uint8_t>(static_cast<unsigned>(date.day())),
        .hour = static_cast<std::uint8_t>(clock.hours().count()),
        .minute = static_cast<std::uint8_t>(clock.minutes().count()),
        .second = static_cast<std::uint8_t>(clock.seconds().count()),
        .utc_offset_hour = 0,
    };
}

metadata::Metadata information(typst::DocumentInfo const& info, PdfExportOptions const& options)
{
    metadata::Metadata data;
    data.with_authors(info.authors).with_keywords(info.keywords).with_creator(options.creator.value_or(program));
    data.with_title(info.title).with_subject(info.description);
    if (!info.language.empty())
        data.with_language(info.language);
    if (options.identifier)
        data.with_document_id(*options.identifier);
    // The document's own date wins over that of the options. With neither, the creation date stays
    // unset.
    if (auto const date = info.date ? info.date : options.date)
        data.creation_date = date_time(*date);
    data.text_direction = is_right_to_left(info.language) ? metadata::TextDirection::RightToLeft : metadata::TextDirection::LeftToRight;
    return data;
}

Drawn draw_page(document::Document& pdf, std::size_t index, ExportContext& context)
{
    auto const& page = context.places.pages[index];
    auto settings = pdf_builder::page::PageSettings::of_size(page.frame->size);
    settings.label = page_label(page.numbering, page.number);
    auto target = pdf.start_page_with(std::move(settings));
    // The page is the first container, so that paint relative to its parent has a size outside of
    // groups too.
    FrameContext frame_context { target.surface(), { { .container_size = page.frame->size } }, &target, index };
    context.tags.resume_artifact(frame_context);
    // Drawn before the frame, so that the paper lies beneath everything else.
    if (page.fill) {
        typst::ShapeItem const paper { .shape = typst::Rect { page.frame->size }, .fill = page.fill };
        TRY(draw_shape(frame_context, paper, context, tags::ArtifactType::Background));
    }
    TRY(draw_frame(frame_context, *page.frame, context));
    // Marked content has to end on the page where it began, so this comes before the page is
    // finished.
    context.tags.suspend_artifact(frame_context);
    target.finish();
    return {};
}

std::unexpected<Diagnostics> refuse(std::string message) { return std::unexpected(Diagnostics { { {}, std::move(message) } }); }

}

Outcome<std::string> export_document(typst::Document const& document, PdfExportOptions const& options)
{
    auto const settings = settings_for(options);
    // Asks the settings, not `options.tagged`, since a standard can switch tagging on by itself.
    if (settings.tagging && options.page_ranges)
        return refuse("cannot enable tagged PDF and export a page range");
    // Keeps a reference to the options, which must outlive it.
    ExportContext context { options, find_places(document, options.page_ranges), Pictures(settings) };
    if (options.page_ranges && context.places.pages.empty())
        return refuse("These page ranges hold no page of the document.");
    // Without tagging the default tagger stays in place, because the drawing calls it either way.
    if (settings.tagging)
        context.tags = tags::Tagger(document, options);
    context.pictures.prepare_drawings(context.places.pages);

    document::Document pdf(settings);
    for (std::size_t index = 0; index < context.places.pages.size(); ++index)
        TRY(draw_page(pdf, index, context));
    pdf.set_outline(bookmarks(context.places.headings));
    // Kept for the attachments, which get the same date as the document.
    auto const about = information(document.info, options);
    pdf.set_metadata(about);
    for (auto const& name : named_destinations(context.places.headings))
        pdf.add_named_destination(name);
    TRY(attach_files(pdf, document.attachments, about.creation_date));
    // Waits for the last page, since drawing the pages is what feeds the tagger.
    if (settings.tagging)
        pdf.set_tag_tree(TRY(context.tags.finish()));

    auto bytes = std::move(pdf).finish();
    if (!bytes)
        return std::unexpected(diagnostics_of(bytes.error(), context));
    return *std::move(bytes);
}

}
