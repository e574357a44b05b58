/*
 * Uses qpdf to measure the pages of a PDF, to cut its first page down to a box, and to write a
 * document out. The two public functions that take a file give the parsing to apart::run, together
 * with a static function that does the work there. Pages come back from it as the raw bytes of
 * PdfPage and are copied into a vector again, while a cropped file comes back as text.
 */
#include "base/pdf_pages.hpp"

#include "base/apart.hpp"
#include "base/number.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <qpdf/QPDFWriter.hh>

namespace folvane {

namespace {

// A page without any box counts as A4, as it does to viewers.
constexpr float a4_width = 595.2756F, a4_height = 841.8898F;

// Only for numbers: box_of asks isRectangle first. A real is taken as its text and read by
// pdf_number, past qpdf's own conversion.
double number_of(QPDFObjectHandle value) { return value.isReal() ? pdf_number(value.getRealValue()) : static_cast<double>(value.getIntValue()); }

PdfBox box_of(QPDFObjectHandle value, PdfBox const& otherwise)
{
    if (!value.isRectangle())
        return otherwise;
    // A box may name any two opposite corners, so [612 792 0 0] becomes 0, 0, 612, 792.
    auto [x0, x1] = std::minmax({ number_of(value.getArrayItem(0)), number_of(value.getArrayItem(2)) });
    auto [y0, y1] = std::minmax({ number_of(value.getArrayItem(1)), number_of(value.getArrayItem(3)) });
    return { x0, y0, x1, y1 };
}

int rotation_of(QPDFObjectHandle value)
{
    auto degrees = value.isInteger() ? value.getIntValueAsInt() : 0;
    // The remainder of a negative number is negative in C++, hence the 4 that is added: -90 gives
    // -1, then 3, then 270. 450 gives 5, then 1, then 90.
    return (degrees / 90 % 4 + 4) % 4 * 90;
}

PdfPage page_of(QPDFPageObjectHelper page)
{
    auto media_box = box_of(page.getAttribute("/MediaBox", false), { 0, 0, a4_width, a4_height });
    auto crop_box = box_of(page.getAttribute("/CropBox", false), media_box);
    // What shows is the part that both boxes share. Where they don't meet, the difference is
    // negative and counts as 0.
    auto x = std::max(crop_box[0], media_box[0]), y = std::max(crop_box[1], media_box[1]);
    auto width = static_cast<float>(std::max(std::min(crop_box[2], media_box[2]) - x, 0.0));
    auto height = static_cast<float>(std::max(std::min(crop_box[3], media_box[3]) - y, 0.0));

    constexpr float nothing = 1.0F / 4096;
    // A page without area gets the size of A4, but one that is merely thin is widened to one unit:
    // a width of 0.5 becomes 1.
    if (width <= nothing || height <= nothing)
        width = a4_width, height = a4_height;
    width = std::max(width, 1.0F), height = std::max(height, 1.0F);

    auto const bleed_box = box_of(page.getAttribute("/BleedBox", false), crop_box), trim_box = box_of(page.getAttribute("/TrimBox", false), crop_box);
    auto const shown = [&](Size size, Transform const& display) { return PdfPage { crop_box, media_box, bleed_box, trim_box, size, display }; };
    Size upright { width, height }, turned { height, width };
    // Each case takes another corner of the part to (0, 0): at 90 the lower right, at 180 the
    // upper right, at 270 the upper left. At 90, for example, the point (x + width, y) gives y - y
    // = 0 and -(x + width) + x + width = 0.
    switch (rotation_of(page.getAttribute("/Rotate", false))) {
    case 90:
        return shown(turned, { .sx = 0, .kx = 1, .ky = -1, .sy = 0, .tx = -y, .ty = x + width });
    case 180:
        return shown(upright, { .sx = -1, .sy = -1, .tx = x + width, .ty = y + height });
    case 270:
        return shown(turned, { .sx = 0, .kx = -1, .ky = 1, .sy = 0, .tx = y + height, .ty = -x });
    default:
        return shown(upright, { .tx = -x, .ty = -y });
    }
}

}

double pdf_number(std::string_view text)
{
    double number = 0;
    // from_chars refuses a plus, which PDF allows. A text that can't be read leaves the number at
    // 0.
    if (text.starts_with('+'))
        text.remove_prefix(1);
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::string write_pdf(QPDF& pdf)
{
    QPDFWriter writer(pdf);
    writer.setOutputMemory();
    writer.setPreserveEncryption(false); // its key would be another one each time
    writer.setDeterministicID(true);
    writer.write();
    auto const written = writer.getBufferSharedPointer();
    return { reinterpret_cast<char const*>(written->getBuffer()), written->getSize() };
}

static Result<PdfPages> look_at_pages(std::string_view file)
{
    try {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processMemoryFile("picture", file.data(), file.size());

        PdfPages result { .version = pdf.getPDFVersion(), .pages = {} };
        // The catalog may name a version that replaces the one in the file's first line. It is a
        // name, "/1.7", so the slash goes.
        if (auto version = pdf.getRoot().getKey("/Version"); version.isName())
            result.version = version.getName().substr(1);
        for (auto const& page : QPDFPageDocumentHelper(pdf).getAllPages())
            result.pages.push_back(page_of(page));
        pdf.getAllObjects(); // reads them too: the program itself copies from this file afterwards
        return result;
    } catch (std::exception const& failure) {
        return fail(failure.what());
    }
}

// Beside the program: a small file can unpack to more than any memory holds.
static Result<apart::Found> found_pages(apart::Given const& given)
{
    auto const [version, pages] = TRY(look_at_pages(given.front()));
    // PdfPage travels as plain memory, and read_pdf_pages finds the number of pages by dividing by
    // its size. It must therefore hold no pointers, strings or vectors.
    auto const* bytes = reinterpret_cast<std::uint8_t const*>(pages.data());
    return apart::Found { version, { bytes, bytes + pages.size() * sizeof(PdfPage) } };
}

Result<PdfPages> read_pdf_pages(std::string_view file)
{
    auto const found = TRY(apart::run(found_pages, { file }));
    PdfPages pages { found.text, std::vector<PdfPage>(found.samples.size() / sizeof(PdfPage)) };
    std::memcpy(pages.pages.data(), found.samples.data(), found.samples.size());
    return pages;
}

static Result<apart::Found> cropped(apart::Given const& given)
{
    try {
        QPDF pdf;
        pdf.setSuppressWarnings(true);
        pdf.processMemoryFile("picture", given[0].data(), given[0].size());
        auto box = QPDFObjectHandle::newArray();
        // PDF knows no exponents in numbers, and shortest_decimal writes none.
        for (auto const side : apart::value_of<PdfBox>(given[1]))
            box.appendItem(QPDFObjectHandle::newReal(shortest_decimal(side)));
        // For a file without pages at() throws, which ends as a failure below.
        auto page = QPDFPageDocumentHelper(pdf).getAllPages().at(0).getObjectHandle();
        // Set on the page itself, these go before boxes inherited from the page tree. Both are
        // needed, as an old crop box could still show another part.
        page.replaceKey("/MediaBox", box);
        page.replaceKey("/CropBox", box);
        return apart::Found { write_pdf(pdf) };
    } catch (std::exception const& failure) {
        return fail(failure.what());
    }
}

Result<std::string> crop_pdf(std::string_view file, PdfBox const& part) { return TRY(apart::run(cropped, { file, apart::bytes_of(part) })).text; }

}
