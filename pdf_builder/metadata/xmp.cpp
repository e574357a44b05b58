/*
 * Builds the XMP packet, the XML form of the metadata, as one string between a fixed head and
 * tail. Small helpers nest elements as text; xmp_packet() adds the description of the document,
 * then what the archive and accessibility standards ask for, then facts about the file itself. The
 * identifiers come in ready-made and the page count is read from the context, so the pages have to
 * be finished before. A missing date is reported to the context on the way.
 */
#include "pdf_builder/metadata/description.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::metadata {

namespace {

using configure::PdfALevel;

// Declares the prefixes that the elements below use. An element with a new prefix needs its
// namespace added here, or the packet is no longer well-formed for readers that check namespaces.
constexpr std::string_view head = R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about=""
 xmlns:dc="http://purl.org/dc/elements/1.1/"
 xmlns:pdf="http://ns.adobe.com/pdf/1.3/"
 xmlns:pdfaExtension="http://www.aiim.org/pdfa/ns/extension/"
 xmlns:pdfaProperty="http://www.aiim.org/pdfa/ns/property#"
 xmlns:pdfaSchema="http://www.aiim.org/pdfa/ns/schema#"
 xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/"
 xmlns:pdfuaid="http://www.aiim.org/pdfua/ns/id/"
 xmlns:stEvt="http://ns.adobe.com/xap/1.0/sType/ResourceEvent#"
 xmlns:xmp="http://ns.adobe.com/xap/1.0/"
 xmlns:xmpMM="http://ns.adobe.com/xap/1.0/mm/"
 xmlns:xmpTPg="http://ns.adobe.com/xap/1.0/t/pg/">
)";
// Closes what head opened, in reverse order, so the two have to change together.
constexpr std::string_view tail = R"(</rdf:Description>
</rdf:RDF>
</x:xmpmeta>
<?xpacket end="r"?>)";

// The packet stands in the file as it is. A "/" becomes a reference like the signs of XML, for print finishing takes
// a "/Encrypt" anywhere in the file at its word.
std::string escaped(std::string_view text) { return replace_all(xml_escape(text), "/", "&#47;"); }

// Content and attributes go in as they are, which is what lets elements nest. Plain text must go
// through escaped() first, and attributes must bring their own leading space.
std::string element(std::string_view name, std::string_view content, std::string_view attributes = {})
{
    std::string tag(name);
    return "<" + tag + std::string(attributes) + ">" + std::string(content) + "</" + tag + ">";
}

std::string resource(std::string_view name, std::string_view content) { return element(name, content, R"( rdf:parseType="Resource")"); }
std::string property(std::string_view name, std::string_view text) { return element(name, escaped(text)) + "\n"; }

// XMP keeps such texts as a list of alternatives by language. There is one entry here, marked
// "x-default", whatever the language of the document is.
std::string in_languages(std::string_view name, std::string_view text)
{
    return element(name, element("rdf:Alt", element("rdf:li", escaped(text), R"( xml:lang="x-default")"))) + "\n";
}

// The kind is the RDF container: "rdf:Seq" where the order matters, as with authors, and "rdf:Bag"
// where it doesn't, as with languages.
std::string list(std::string_view name, std::string_view kind, std::vector<std::string> const& texts)
{
    std::string items;
    for (auto const& text : texts)
        items += element("rdf:li", escaped(text));
    return element(name, element(kind, items)) + "\n";
}

std::string date_text(DateTime const& date)
{
    // Parts that aren't set get their lowest value: a date with just the year 2026 gives
    // "2026-01-01T00:00:00".
    auto text = zero_padded(date.year, 4) + "-" + zero_padded(date.month.value_or(1), 2) + "-" + zero_padded(date.day.value_or(1), 2) + "T"
        + zero_padded(date.hour.value_or(0), 2) + ":" + zero_padded(date.minute.value_or(0), 2) + ":" + zero_padded(date.second.value_or(0), 2);
    // Without an offset hour the time is written with no zone at all, and the offset minute is
    // ignored. utc_offset() writes "Z" for an hour that isn't set.
    if (!date.utc_offset_hour)
        return text;
    int hours = *date.utc_offset_hour;
    // The sign stands apart so that the padding sees digits only: -5 and 30 give "-05:30".
    return text + (hours < 0 ? "-" : "+") + zero_padded(static_cast<unsigned>(std::abs(hours)), 2) + ":" + zero_padded(date.utc_offset_minute, 2);
}

// Needs a creation date, for both events read it unchecked. description() returns before it gets
// here when there is none.
std::string history(Metadata const& metadata, PdfALevel level, FileIdentifiers const& identifiers)
{
    auto event = [&](std::string_view action, std::optional<std::string> const& program) {
        auto fields = element("stEvt:action", action) + element("stEvt:when", date_text(*metadata.creation_date));
        if (program)
            fields += element("stEvt:softwareAgent", escaped(*program));
        // PDF/A-1 gets its events without this field. Otherwise both events name the same
        // identifier, the file's own with "_source" behind it, so it differs from the InstanceID
        // of the packet.
        if (!configure::is_pdf_a_1(level))
            fields += element("stEvt:instanceID", escaped(identifiers.instance + "_source"));
        return resource("rdf:li", fields);
    };
    return element("xmpMM:History", element("rdf:Seq", event("saved", {}) + event("converted", metadata.creator))) + "\n";
}

struct SchemaProperty {
    std::string_view name, type, description;
};

// Describes one namespace and its properties in the form that PDF/A prescribes for extension
// schemas. The strings are not escaped, so they must be free of "&" and "<"; the callers here pass
// constants.
std::string schema(std::string_view description, std::string_view address, std::string_view prefix, std::vector<SchemaProperty> const& properties)
{
    std::string items;
    for (auto const& [name, type, text] : properties)
        items += resource("rdf:li", element("pdfaProperty:name", name) + element("pdfaProperty:valueType", type) + element("pdfaProperty:category", "internal") + element("pdfaProperty:description", text));
    return resource("rdf:li", element("pdfaSchema:schema", description) + element("pdfaSchema:namespaceURI", address) + element("pdfaSchema:prefix", prefix) + element("pdfaSchema:property", element("rdf:Seq", items)));
}

// The archive standards up to part 3 want every property explained that they don't know.
std::string extension_schemas(bool pdf_ua)
{
    auto schemas = schema("XMP Media Management Schema", "http://ns.adobe.com/xap/1.0/mm/", "xmpMM",
        { { "InstanceID", "Text", "UUID based identifier for specific incarnation of a document" } });
    schemas += schema("Adobe PDF Schema", "http://ns.adobe.com/pdf/1.3/", "pdf",
        {
            { "Keywords", "Text", "Keywords associated with the document" },
            { "PDFVersion", "Text", "Version of the PDF specification to which the document conforms" },
            { "Producer", "Text", "Name of the application that created the PDF document" },
            { "Trapped", "Text", "Whether the document has been trapped" },
        });
    // Explained only when xmp_packet() also writes pdfuaid:part.
    if (pdf_ua)
        schemas += schema("PDF/UA identification schema", "http://www.aiim.org/pdfua/ns/id/", "pdfuaid",
            { { "part", "Integer", "Part Number of ISO 14289 (PDF/UA)" } });
    return element("pdfaExtension:schemas", element("rdf:Bag", schemas)) + "\n";
}

std::string identification(PdfALevel level)
{
    struct Identification {
        std::string_view part, conformance;
    };
    // The numeric value of the level is the index, so the rows must keep the order of PdfALevel,
    // and a new level needs its row at the same position. Value 4, for example, gives part "2"
    // with conformance "U".
    constexpr Identification identifications[] = { { "1", "A" }, { "1", "B" }, { "2", "A" }, { "2", "B" }, { "2", "U" }, { "3", "A" }, { "3", "B" }, { "3", "U" }, { "4", "" }, { "4", "F" }, { "4", "E" } };
    auto const& [part, conformance] = identifications[static_cast<std::size_t>(level)];
    auto text = property("pdfaid:part", part);
    if (part == "4")
        text += property("pdfaid:rev", "2020");
    // The row { "4", "" } stands for a part without a conformance letter: it yields the part and
    // the revision only.
    if (!conformance.empty())
        text += property("pdfaid:conformance", conformance);
    return text;
}

std::string description(serialize::SerializeContext& context, Metadata const& metadata, FileIdentifiers const& identifiers)
{
    std::string text;
    if (metadata.title)
        text += in_languages("dc:title", *metadata.title);
    if (metadata.subject)
        text += in_languages("dc:description", *metadata.subject);
    if (metadata.keywords)
        text += property("pdf:Keywords", join(*metadata.keywords, ", "));
    if (metadata.authors) {
        // Before PDF 2.0 the authors become a single entry, joined just as document_info() joins
        // them for "Author", so that both places say the same. { "Ada", "Ben" } gives one item
        // "Ada, Ben" there, and two items from 2.0 on.
        auto one = std::vector { join(*metadata.authors, ", ") };
        text += list("dc:creator", "rdf:Seq", context.is_before(configure::PdfVersion::Pdf20) ? one : *metadata.authors);
    }
    if (metadata.creator)
        text += property("xmp:CreatorTool", *metadata.creator);
    if (metadata.producer)
        text += property("pdf:Producer", *metadata.producer);
    if (metadata.language)
        text += list("dc:language", "rdf:Bag", { *metadata.language });
    // The dates and the history both need a creation date, so without one the description ends
    // here, after the problem is noted.
    if (!metadata.creation_date) {
        context.register_validation_error({ configure::Problem::NoDate });
        return text;
    }
    text += property("xmp:ModifyDate", date_text(*metadata.creation_date));
    text += property("xmp:CreateDate", date_text(*metadata.creation_date));
    // The history is written for archive files only. Its "converted" event names the creator, if
    // there is one.
    if (auto level = context.settings().pdf_a)
        text += history(metadata, *level, identifiers);
    return text;
}

}

std::string xmp_packet(serialize::SerializeContext& context, FileIdentifiers const& identifiers)
{
    auto const& settings = context.settings();
    std::string text(head);
    if (context.metadata)
        text += description(context, *context.metadata, identifiers);
    if (settings.pdf_a) {
        // The schemas are for levels below A4; the identification follows for every level.
        if (*settings.pdf_a < PdfALevel::A4)
            text += extension_schemas(settings.pdf_ua);
        text += identification(*settings.pdf_a);
    }
    if (settings.pdf_ua)
        text += property("pdfuaid:part", "1");
    // Page::finish() adds to this list, so a page finished later would be missing from the count.
    text += property("xmpTPg:NPages", std::to_string(context.pages.size()));
    text += element("dc:format", "application/pdf") + "\n";
    text += property("xmpMM:InstanceID", identifiers.instance);
    text += property("xmpMM:DocumentID", identifiers.document);
    text += property("xmpMM:RenditionClass", "proof");
    text += property("pdf:PDFVersion", configure::digits(settings.pdf_version));
    return text + std::string(tail);
}

}
