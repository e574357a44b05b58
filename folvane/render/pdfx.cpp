#include "folvane/render/pdfx.hpp"

#include "base/number.hpp"
#include "folvane/render/conforms.hpp"
#include "folvane/render/pdf_reader.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/stream.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::pdfx {

using namespace pdf_reader;

namespace {

std::string reference(ObjectNumber number) { return std::to_string(number) + " 0 R"; }

// Without the space, the end of a hexadecimal string and that of its dictionary would read as ">>" one byte too early.
std::string pdf_string(std::string const& text)
{
    auto const written = pdf_builder::object::written(pdf_builder::object::TextString { text });
    return written.ends_with('>') ? written + ' ' : written;
}

// Objects at the end of a file, new ones and such that take the place of older ones, with a table and a trailer of their own.
class Update {
public:
    explicit Update(PdfTail const& old)
        : old_(old)
        , bytes_(old.bytes)
        , next_(old.size)
    {
        if (!bytes_.ends_with('\n'))
            bytes_ += '\n';
    }

    void write_object(ObjectNumber number, std::string const& body)
    {
        offsets_[number] = bytes_.size();
        bytes_ += std::to_string(number) + " 0 obj\n" + body + "\nendobj\n";
    }

    ObjectNumber add_object(std::string const& body)
    {
        write_object(next_, body);
        return next_++;
    }

    std::string finish(ObjectNumber catalog, ObjectNumber info) &&
    {
        auto const table_at = bytes_.size();
        write_table();
        bytes_ += "trailer\n<</Size " + std::to_string(next_) + "/Root " + reference(catalog) + "/Info " + reference(info);
        bytes_ += "/Prev " + std::to_string(old_.startxref);
        if (old_.id)
            bytes_ += "/ID[" + std::string(*old_.id) + "]";
        bytes_ += ">>\nstartxref\n" + std::to_string(table_at) + "\n%%EOF\n";
        return std::move(bytes_);
    }

private:
    void write_table()
    {
        constexpr std::size_t digits = 10;
        bytes_ += "xref\n";
        for (auto const& [number, offset] : offsets_) {
            if (!offsets_.contains(number - 1))
                bytes_ += std::to_string(number) + " " + std::to_string(length_of_run(number)) + "\n";
            bytes_ += zero_padded(offset, digits) + " 00000 n \n";
        }
    }

    ObjectNumber length_of_run(ObjectNumber first) const
    {
        ObjectNumber length = 1;
        while (offsets_.contains(first + length))
            ++length;
        return length;
    }

    PdfTail const& old_;
    std::string bytes_;
    ObjectNumber next_;
    std::map<ObjectNumber, std::size_t> offsets_;
};

std::string profile_object(std::string_view profile)
{
    auto const packed = pdf_builder::stream::deflate(profile);
    return "<</N 4/Filter/FlateDecode/Length " + std::to_string(packed.size()) + ">>\nstream\n" + packed + "\nendstream";
}

ObjectNumber add_output_intent(OutputIntent const& intent, Update& update)
{
    auto body = "<</Type/OutputIntent/S/GTS_PDFX/OutputConditionIdentifier" + pdf_string(intent.identifier);
    if (!intent.registry.empty())
        body += "/RegistryName" + pdf_string(intent.registry);
    if (!intent.condition.empty())
        body += "/OutputCondition" + pdf_string(intent.condition);
    if (intent.profile)
        body += "/DestOutputProfile " + reference(update.add_object(profile_object(*intent.profile)));
    return update.add_object(body + ">>");
}

Box clipped(Box const& box, std::optional<Box> const& limit)
{
    if (!limit)
        return box;
    auto const [left, bottom, right, top] = *limit;
    return { std::fmax(box[0], left), std::fmax(box[1], bottom), std::fmin(box[2], right), std::fmin(box[3], top) };
}

std::string box_text(Box const& box)
{
    return "[" + fixed_decimals(box[0], 4) + " " + fixed_decimals(box[1], 4) + " " + fixed_decimals(box[2], 4) + " " + fixed_decimals(box[3], 4) + "]";
}

std::string marked_page(std::string_view page, Box const& trim, PdfxOptions const& options)
{
    auto const body = "<<" + strip_keys(page, { "/TrimBox", "/BleedBox", "/Annots" });
    auto const media = key_box(page, "/MediaBox");
    if (!options.bleed)
        return body + "/TrimBox" + box_text(clipped(trim, media)) + ">>";
    auto const bleed = clipped(options.bleed_box, media);
    return body + "/TrimBox" + box_text(clipped(trim, bleed)) + "/BleedBox" + box_text(bleed) + ">>";
}

std::string document_information(std::string_view old, PdfxStandard standard, std::optional<std::string> const& title)
{
    auto const claim = "(" + std::string(standard_name(standard)) + ")";
    auto body = "<<" + strip_keys(old, { "/GTS_PDFXVersion", "/GTS_PDFXConformance", "/Trapped" }) + "/GTS_PDFXVersion" + claim;
    if (standard == PdfxStandard::X1a)
        body += "/GTS_PDFXConformance" + claim;
    if (title && !find_key(old, "/Title"))
        body += "/Title" + pdf_string(*title);
    return body + "/Trapped/False>>";
}

Result<std::string> checked(std::string pdf, PdfxStandard standard)
{
    constexpr std::size_t most_shown = 5;
    auto const findings = conforms::check_pdfx(pdf, standard);
    if (findings.empty())
        return pdf;
    auto refusal = "this file does not conform to " + std::string(standard_name(standard)) + " and a press would refuse it:";
    for (std::size_t i = 0; i < std::min(findings.size(), most_shown); ++i)
        refusal += "\n  " + findings[i].message;
    if (findings.size() > most_shown)
        refusal += "\n  ...and " + std::to_string(findings.size() - most_shown) + " more";
    return fail(std::move(refusal));
}

}

Result<std::string> convert_to_pdfx(std::string_view pdf, PdfxOptions const& options)
{
    auto const standard = options.standard == PdfxStandard::X3 ? PdfxStandard::X3 : PdfxStandard::X1a;
    auto const tail = TRY(read_pdf_tail(pdf));
    Update update(tail);
    auto const intent = add_output_intent(options.intent, update);
    for (std::size_t i = 0; i < tail.pages.size(); ++i) {
        auto const page = TRY(object_dictionary(tail, tail.pages[i]));
        update.write_object(tail.pages[i], marked_page(page, i % 2 == 0 ? options.trim_recto : options.trim_verso, options));
    }

    auto const old_catalog = TRY(object_dictionary(tail, tail.root));
    auto const catalog = update.add_object("<<" + strip_keys(old_catalog, { "/OutputIntents" }) + "/OutputIntents[" + reference(intent) + "]>>");
    auto const old_info = TRY(tail.info ? object_dictionary(tail, *tail.info) : "");
    auto const info = update.add_object(document_information(old_info, standard, options.title));
    return checked(std::move(update).finish(catalog, info), standard);
}

}
