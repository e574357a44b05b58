/*
 * Converts an exported PDF to the standard that the options name, and picks the date that the
 * export carries. finish_pdfx works out the page boxes in points from the design and leaves the
 * conversion to render::pdfx. date_of_file reads the book's metadata and falls back on the files
 * in its folder.
 */
#include "folvane/printing/print/finish.hpp"

#include "base/language.hpp"
#include "base/number.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::print {

namespace {

std::optional<std::chrono::sys_days> read_day(std::string_view text)
{
    auto parts = split(text, "-");
    // A missing month or day becomes an empty part, so the indexing below holds. A month or day
    // that can't be read as a number counts as 1.
    parts.resize(3);
    auto const year = read_unsigned(parts[0]);
    if (!year || *year > 9999)
        return std::nullopt;
    auto const from_one_to = [](std::uint64_t last, std::string_view part) {
        return static_cast<int>(std::clamp<std::uint64_t>(read_unsigned(part).value_or(1), 1, last));
    };
    // Clamping turns 2023-14-31 into 2023-12-31. It lets 2023-02-30 through, but that day doesn't
    // exist, so ok() is false and the date is dropped.
    auto const day = std::chrono::year(static_cast<int>(*year)) / from_one_to(12, parts[1]) / from_one_to(31, parts[2]);
    return day.ok() ? std::optional<std::chrono::sys_days>(day) : std::nullopt;
}

}

std::chrono::sys_seconds date_of_file(ir::Metadata const& book, Path const& book_folder)
{
    auto const published = read_day(book.published.value_or(""));
    return published ? *published : newest_modification(book_folder);
}

Result<std::string> finish_pdfx(std::string pdf, Design const& design, ir::Metadata const& about, PrintOptions const& options)
{
    if (options.standard == render::PdfxStandard::None)
        return pdf;
    auto const trim = TRY(printer::page_trim(design));
    auto const width = trim.width.points(), height = trim.height.points();
    auto const bleed = theme::length(design, "page.bleed").points();
    // With a width of 400, a bleed of 9 and none at the spine, the bleed box is 409 wide. A recto
    // is then trimmed from 0 to 400 and a verso from 9 to 409.
    auto const at_the_spine = theme::text(design, "page.bleed_edges") == "all" ? bleed : 0;
    render::pdfx::PdfxOptions marks {
        .bleed = bleed > 0,
        .bleed_box = { 0, 0, width + bleed + at_the_spine, height + 2 * bleed },
        .intent = options.intent,
        .title = about.title,
        .trim_recto = { at_the_spine, bleed, width + at_the_spine, height + bleed },
        .trim_verso = { bleed, bleed, width + bleed, height + bleed },
        .standard = options.standard,
    };
    if (is_right_to_left(about.language)) // its spine is on the other side
        std::swap(marks.trim_recto, marks.trim_verso);
    return render::pdfx::convert_to_pdfx(pdf, marks);
}

}
