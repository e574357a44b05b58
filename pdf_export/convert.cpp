#include "pdf_export/convert.hpp"

#include "base/language.hpp"
#include "base/match.hpp"
#include "pdf_builder/document.hpp"
#include "pdf_export/context.hpp"
#include "pdf_export/page_label.hpp"
#include "pdf_export/paint.hpp"

namespace folvane::pdf_export::convert {

namespace {

namespace document = pdf_builder::document;
namespace embed = pdf_builder::interchange::embed;
namespace metadata = pdf_builder::metadata;

constexpr auto program = "Folvane " FOLVANE_VERSION;

pdf_builder::configure::SerializeSettings settings_for(PdfExportOptions const& options)
{
    return {
        .readable_content = !options.compress,
        .compress_streams = options.compress,
        .avoid_device_color = !options.device_colour,
        .hex_encode_binary = !options.compress,
    };
}

metadata::DateTime date_time(std::chrono::sys_seconds time)
{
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
    data.with_authors(info.authors).with_keywords(info.keywords).with_language(info.language).with_creator(options.creator.value_or(program));
    data.with_title(info.title).with_subject(info.description);
    if (auto const date = info.date ? info.date : options.date)
        data.creation_date = date_time(*date);
    data.text_direction = is_right_to_left(info.language) ? metadata::TextDirection::RightToLeft : metadata::TextDirection::LeftToRight;
    return data;
}

Drawn draw_page(document::Document& pdf, typst::Page const& page, ExportContext& context)
{
    auto settings = pdf_builder::page::PageSettings::of_size(page.frame->size);
    settings.label = page_label(page.numbering, page.number);
    auto target = pdf.start_page_with(std::move(settings));
    FrameContext frame_context { target };
    if (page.fill)
        draw_frame(frame_context, { page.frame->size, { { {}, typst::ShapeItem { .shape = typst::Rect { page.frame->size }, .fill = page.fill } } } }, context).value();
    auto drawn = draw_frame(frame_context, *page.frame, context);
    if (drawn)
        target.finish();
    return drawn;
}

typst::Diagnostic embedded_pdf_diagnostic(document::EmbeddedPdfFailure const& failure)
{
    auto const say = Match {
        [](embed::InvalidPage const&) { return typst::Diagnostic { {}, "invalid page number for PDF file" }; },
        [](embed::VersionTooHigh const& too_high) {
            auto const version = std::string(pdf_builder::configure::display_name(too_high.version));
            return typst::Diagnostic { {}, "the version of the PDF is too high",
                { "the current export target is PDF 1.4, while the PDF has version " + version, "raise the export target to " + version + " or higher",
                    "or preprocess the PDF to convert it to a lower version" } };
        },
        [](embed::UnreadablePage const& unreadable) { return typst::Diagnostic { {}, "failed to process image (" + unreadable.reason + ")" }; },
    };
    auto diagnostic = std::visit(say, failure.error);
    diagnostic.span = source_span(failure.location);
    return diagnostic;
}

Diagnostics diagnostics_of(document::DocumentError const& error, ExportContext const& context)
{
    auto const say = Match {
        [](document::FontFailure const& failure) { return typst::Diagnostic { {}, "The font “" + failure.font.name() + "” cannot be put into the PDF: " + failure.reason }; },
        [](std::vector<document::ConformanceProblem> const& problems) {
            return typst::Diagnostic { {}, std::to_string(problems.size()) + " things in this book are forbidden by the standard that was asked for." };
        },
        [](document::Pdf14Limit) {
            return typst::Diagnostic { {}, "Something in this book is too large for a PDF 1.4 file: a number above 32,767, or a list of more than 8,191 entries." };
        },
        [](document::DuplicateNamedDestination const& place) { return typst::Diagnostic { {}, "Two places in this book are called “" + place.name + "”." }; },
        [](document::EmbeddedPdfFailure const& failure) { return embedded_pdf_diagnostic(failure); },
        [&](document::ImageFailure const& failure) {
            return typst::Diagnostic { context.pictures.first_span(failure.image), "failed to process image (" + failure.message + ")" };
        },
        [](document::OtherFailure const& failure) { return typst::Diagnostic { {}, failure.message }; },
    };
    return { std::visit(say, error) };
}

}

std::expected<std::string, Diagnostics> export_document(typst::Document const& pages, PdfExportOptions const& options)
{
    ExportContext context;
    for (auto const& [mark, page, at] : typst::find_marks(pages.pages))
        context.places.try_emplace(mark->location, Place { page - 1, at });
    context.pictures.prepare_drawings(pages.pages);

    document::Document pdf(settings_for(options));
    for (auto const& page : pages.pages) {
        if (auto const drawn = draw_page(pdf, page, context); !drawn)
            return std::unexpected(drawn.error());
    }
    pdf.set_metadata(information(pages.info, options));
    auto bytes = std::move(pdf).finish();
    if (!bytes)
        return std::unexpected(diagnostics_of(bytes.error(), context));
    return *std::move(bytes);
}

}
