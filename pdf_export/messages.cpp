/*
 * Puts the errors of the PDF builder into words for the person who writes the document.
 * Diagnostics_of chooses by the kind of error, and a list of conformance problems yields one
 * diagnostic per problem. For those, a table gives the sentence and details_of the words that fill
 * its gaps. Places come from the builder's location numbers, or for a failed image from the
 * pictures in the export context; errors without a place get an empty span.
 */
#include "pdf_export/messages.hpp"

#include "base/match.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::pdf_export {

namespace {

namespace configure = pdf_builder::configure;
namespace document = pdf_builder::document;
namespace embed = pdf_builder::interchange::embed;
using configure::Problem;
using typst::Diagnostic;

// The gaps are filled in order from details_of. A sentence may use fewer details than there are,
// as the one on font licences does with the font's name alone, but not more.
struct Wording {
    Problem problem;
    std::string_view sentence; // "{}" stands for the details
    std::string_view hint = {};
};
// Looked up by problem, so the order is free. But a problem without a row here would make
// conformance_diagnostic read past the end of the table.
constexpr Wording wordings[] = {
    { Problem::StringTooLong, "a text is longer than 32,767 bytes; shorten the title, the description or the alt text" },
    { Problem::NameTooLong, "a name is longer than 127 bytes; shorten the name of the ink or the media type" },
    { Problem::ArrayTooLong, "a list in the file has more than 8,191 entries; split the document, or choose PDF/A-2" },
    { Problem::DictionaryTooLarge, "a page uses more than 4,095 pictures or paints; use fewer, or choose PDF/A-2" },
    { Problem::RealTooLarge, "a number is larger than 32,767; make the page or the drawing smaller" },
    { Problem::TooManyObjects, "the file has too many objects; split the document" },
    { Problem::NestingTooDeep, "more than 28 clips lie inside each other; use fewer" },
    { Problem::PostScriptFunction, "conic gradients are not allowed; use a linear or a radial one" },
    { Problem::NoCmykProfile, "CMYK colours have no colour profile here; use RGB or grey instead" },
    { Problem::SpotColorConflict, "the ink {} has two different fallback colours; give it the same one everywhere" },
    { Problem::UndisplayableText, "the font {} has no glyph for {}; choose a font that has one" },
    { Problem::NoCodepoint, "a glyph of the font {} stands for no text; choose another font, or switch off the feature that brings it" },
    { Problem::DisallowedCodepoint, "text in the font {} holds the character {}, which is not allowed; remove it" },
    { Problem::PrivateUseCodepoint, "text in the font {} holds the character {}, which is for private use; replace it with a standard one" },
    { Problem::RestrictedFontLicense, "the licence of the font {} does not allow it to be embedded; choose another font" },
    { Problem::NoLanguage, "the document has no language; set one" },
    { Problem::NoTitle, "the document has no title; set one" },
    { Problem::NoAltText, "this picture or formula has no alt text; describe it in words" },
    { Problem::NoHeadingTitle, "a heading has no title; give it some text" },
    { Problem::NoOutline, "the document has no bookmarks; add a heading" },
    { Problem::NoAnnotationAltText, "this link has no alt text; say in words where it leads" },
    { Problem::NoDate, "the document has no date; set one" },
    { Problem::TransparencyUsed, "the {}; make it opaque, or choose PDF/A-2" },
    { Problem::SmoothImage, "pictures may not be scaled smoothly; choose another scaling" },
    { Problem::AttachedFile, "{}" },
    { Problem::NoTags, "the document has no tags; export it tagged" },
    { Problem::EmbeddedPdf, "embedding PDFs is currently not supported in this export mode", "try converting the PDF to an SVG before embedding it" },
    { Problem::VersionTooLow, "{}; raise the version" },
};
// Indexed by the value of AttachedFileProblem, so the order must follow that enum. The sentence of
// the problem is nothing but a gap, which makes these the whole message.
constexpr std::string_view attached_file_wordings[] = {
    "files may not be attached; remove this one, or choose PDF/A-3",
    "an attached file needs a date; give the document one",
    "this attached file has no description; add one",
    "this attached file has no media type; add one",
};
// Indexed by the value of VersionFeature in the same way. The first one becomes “links in a tagged
// document need PDF 1.5; raise the version”.
constexpr std::string_view version_wordings[] = {
    "links in a tagged document need PDF 1.5",
    "running heads and feet in a tagged document need PDF 1.7",
    "headers of table rows need PDF 1.5",
};

std::vector<std::string> details_of(configure::ValidationError const& error, ExportContext const& context)
{
    using Details = std::vector<std::string>;
    using pdf_builder::graphics::color::Colorant;
    // Decided before the detail is looked at, because the difference lies in the place: if a
    // picture was recorded under the same location number, the picture is to blame, else a fill or
    // stroke.
    if (error.problem == Problem::TransparencyUsed)
        return { context.picture_spans.contains(error.location) ? "image contains transparency" : "used fill or stroke has transparency" };
    // The order of the details is that of the gaps: for a font problem, first the font's name,
    // then the text. An ink that isn't a named one reads “the ink without a name has two different
    // fallback colours”.
    auto const details = Match {
        [](std::monostate) { return Details(); },
        [](Colorant const& ink) { return Details { ink.kind == Colorant::Kind::Named ? "“" + ink.name + "”" : "without a name" }; },
        [](configure::AttachedFileProblem kind) { return Details(1, std::string(attached_file_wordings[static_cast<std::size_t>(kind)])); },
        [](configure::VersionFeature feature) { return Details(1, std::string(version_wordings[static_cast<std::size_t>(feature)])); },
        [](configure::FontProblem const& text) {
            return Details { "“" + text.font.name() + "”", quoted(text.text) };
        },
    };
    return std::visit(details, error.detail);
}

// The message starts with the name of the standard that forbids the thing, so that it is clear
// which export option brought the error.
Diagnostic conformance_diagnostic(document::ConformanceProblem const& found, ExportContext const& context)
{
    auto const& wording = *std::ranges::find(wordings, found.error.problem, &Wording::problem);
    auto const details = details_of(found.error, context);
    Diagnostic diagnostic { source_span(found.error.location), std::string(configure::display_name(found.forbidden_by)) + " error: " };
    // Cutting at the gaps leaves one piece more than there are gaps. For an ink, “the ink ” comes
    // first, then detail 0, then “ has two different fallback colours” and the rest.
    for (std::size_t i = 0; auto const piece : split(wording.sentence, "{}")) {
        // Before piece i goes detail i - 1, and the first piece has none before it. A sentence
        // with too many gaps throws here instead of giving a wrong message.
        if (i > 0)
            diagnostic.message += details.at(i - 1);
        diagnostic.message += piece;
        ++i;
    }
    if (!wording.hint.empty())
        diagnostic.hints.emplace_back(wording.hint);
    return diagnostic;
}

Diagnostic embedded_pdf_diagnostic(document::EmbeddedPdfFailure const& failure, configure::PdfVersion target)
{
    // Unpacks what builder_location packed: begin 5 and end 9 travel as 5 · 2^32 + 9 and come back
    // as 5 and 9.
    auto const span = source_span(failure.location);
    auto const say = Match {
        [&](embed::InvalidPage const&) { return Diagnostic { span, "invalid page number for PDF file" }; },
        [&](embed::VersionTooHigh const& too_high) {
            // Made into strings because the hints below are joined with +. Both versions are
            // named, since either can change: the target can go up or the embedded PDF down.
            std::string const version(configure::display_name(too_high.version)), own(configure::display_name(target));
            return Diagnostic { span, "the version of the PDF is too high",
                { "the current export target is " + own + ", while the PDF has version " + version,
                    "raise the export target to " + version + " or higher", "or preprocess the PDF to convert it to a lower version" } };
        },
        [&](embed::UnreadablePage const& unreadable) { return Diagnostic { span, "failed to process image (" + unreadable.reason + ")" }; },
    };
    return std::visit(say, failure.error);
}

// Wraps a single message as the list that diagnostics_of has to return in every case. An empty
// span means that the error has no place in the source.
Diagnostics one(typst::Span span, std::string message, std::vector<std::string> hints = {})
{
    return { { span, std::move(message), std::move(hints) } };
}

}

// Needs the context as it stands after drawing, since the spans of pictures and the chosen PDF
// version are read from it.
Diagnostics diagnostics_of(document::DocumentError const& error, ExportContext const& context)
{
    // There is no catch-all, so a new kind of error in the builder doesn't compile until it has
    // its words here.
    auto const say = Match {
        [](document::FontFailure const& failure) {
            return one({}, "The font “" + failure.font.name() + "” cannot be put into the PDF: " + failure.reason);
        },
        [&](std::vector<document::ConformanceProblem> const& problems) {
            // Keeps the order in which the builder found the problems and reports them together,
            // so that they can be mended in one go.
            Diagnostics all;
            for (auto const& problem : problems)
                all.push_back(conformance_diagnostic(problem, context));
            return all;
        },
        [](document::Pdf14Limit) {
            // This error carries no location, so the message names both limits instead of a place.
            return one({}, "Something in this book is too large for a PDF 1.4 file: a number above 32,767, or a list of more than 8,191 entries.");
        },
        [](document::DuplicateNamedDestination const& place) { return one({}, "Two places in this book are called “" + place.name + "”."); },
        [](document::DuplicateTagId const& tag) { return one(source_span(tag.location), "duplicate tag id"); },
        [](document::UnknownTagId const& tag) { return one(source_span(tag.location), "unknown tag id"); },
        [&](document::EmbeddedPdfFailure const& failure) { return Diagnostics { embedded_pdf_diagnostic(failure, context.options.pdf_version) }; },
        [&](document::ImageFailure const& failure) {
            // The failure names the image, not a place. Of the places that show it, the first gets
            // the message.
            return one(context.pictures.first_span(failure.image), "failed to process image (" + failure.message + ")");
        },
        [](document::SixteenBitImage const& deep) {
            return one(source_span(deep.location), "16 bit images are not supported in this export mode", { "convert the image to 8 bit instead" });
        },
    };
    return std::visit(say, error);
}

}
