// The part of the content builder that writes marked content.
#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/interchange/tagging/content_tag.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder {

namespace {

using configure::PdfVersion;
using interchange::tagging::Artifact;
using interchange::tagging::ArtifactType;
using interchange::tagging::SpanTag;
using object::Dictionary;
using object::Name;

// A null name means that its entry is left out.
struct ArtifactNames {
    char const *attached, *subtype, *type;
    PdfVersion since = PdfVersion::Pdf14;
    ArtifactType before = ArtifactType::Pagination; // what stands for it in older versions
};
// Indexed by ArtifactType, so the rows must keep the order of its enumerators.
constexpr ArtifactNames artifact_names[] = {
    { "Top", "Header", "Pagination", PdfVersion::Pdf17 },
    { "Bottom", "Footer", "Pagination", PdfVersion::Pdf17 },
    { nullptr, "Watermark", "Pagination", PdfVersion::Pdf17 },
    { nullptr, "PageNum", "Pagination", PdfVersion::Pdf20 },
    { nullptr, "LineNum", "Pagination", PdfVersion::Pdf20 },
    { nullptr, "Redaction", "Pagination", PdfVersion::Pdf20 },
    { nullptr, "Bates", "Pagination", PdfVersion::Pdf20 },
    { nullptr, nullptr, "Pagination" },
    { nullptr, nullptr, "Layout" },
    { nullptr, nullptr, "Page" },
    { nullptr, nullptr, "Background", PdfVersion::Pdf17, ArtifactType::OtherArtifact },
    { nullptr, nullptr, nullptr },
};

ArtifactNames const& names_of(ArtifactType type, PdfVersion version)
{
    auto const& names = artifact_names[static_cast<std::size_t>(type)];
    return version < names.since ? names_of(names.before, version) : names;
}

void describe(Dictionary& properties, serialize::SerializeContext& context, Artifact const& artifact, double page_height)
{
    auto version = context.settings().pdf_version;
    // Relies on Header and Footer being the first two enumerators. The error is registered and the
    // artifact still written, as Pagination.
    if (artifact.type <= ArtifactType::Footer && version < PdfVersion::Pdf17)
        context.register_validation_error({ configure::Problem::VersionTooLow, context.location, configure::VersionFeature::HeaderFooter });
    // Holds for 1.7 alone: before it a background loses its type, and a 2.0 file passes without
    // the box.
    if (artifact.type == ArtifactType::Background && version == PdfVersion::Pdf17 && !artifact.bbox)
        throw InternalFault("A background in a PDF 1.7 file has no box.");

    if (artifact.bbox) {
        auto box = geom::mapped(*artifact.bbox, geom::flip(page_height));
        properties.add("BBox", object::Array { box.left, box.top, box.right, box.bottom });
    }
    auto const& names = names_of(artifact.type, version);
    if (names.attached)
        properties.add("Attached", object::Array { Name { names.attached } });
    if (names.subtype)
        properties.add("Subtype", Name { names.subtype });
    if (names.type)
        properties.add("Type", Name { names.type });
}

void describe(Dictionary& properties, SpanTag const& span)
{
    auto add = [&](char const* key, std::optional<std::string> const& text) {
        // A text that is set but empty is still written.
        if (text)
            properties.add(key, object::TextString { *text });
    };
    add("Lang", span.lang);
    add("Alt", span.alt_text);
    add("E", span.expansion);
    add("ActualText", span.actual_text);
}

}

void content::ContentBuilder::start_marked_content(interchange::tagging::ContentTag const& tag, std::optional<int> mcid)
{
    // Sets the flag and sees its old value in one step, since pieces can't nest here;
    // end_marked_content clears it the same way.
    if (std::exchange(active_marked_content_, true))
        throw InternalFault("Marked content was begun inside marked content.");
    Dictionary properties;
    if (mcid)
        properties.add("MCID", *mcid);
    // The comma fills in the properties first and then yields the name, so the visit must come
    // before the test for emptiness below.
    auto named = Match {
        [&](Artifact const& artifact) { return describe(properties, context_, artifact, root_.ty), Name { "Artifact" }; },
        [&](SpanTag const& span) { return describe(properties, span), Name { "Span" }; },
        [](interchange::tagging::OtherContent) { return Name { "P" }; },
    };
    object::Value name = std::visit(named, tag.kind);
    // BMC takes a name alone, BDC a name and properties. Other content with mcid 3 gives P with
    // MCID 3 through BDC; an OtherArtifact with neither box nor mcid goes through BMC.
    if (properties.entries().empty())
        operators_.write("BMC", name);
    else
        operators_.write("BDC", name, object::Value(std::move(properties)));
}

void content::ContentBuilder::end_marked_content()
{
    // An end without a start would leave an unmatched EMC among the page's operators.
    if (!std::exchange(active_marked_content_, false))
        throw InternalFault("Marked content was ended that was never begun.");
    operators_.write("EMC");
}

}
