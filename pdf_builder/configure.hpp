// What a PDF file shall be: its version, the standards it keeps, and how it is written. The standards forbid things
// that a drawing may still ask for; each such thing is a problem, and the file is refused with the list of them.
#pragma once

#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/text/font.hpp"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace folvane::pdf_builder::surface {
class Surface;
}

namespace folvane::pdf_builder::configure {

enum class PdfVersion : std::uint8_t {
    Pdf14,
    Pdf15,
    Pdf16,
    Pdf17,
    Pdf20
};
std::string_view display_name(PdfVersion version); // "PDF 1.4"
std::string_view digits(PdfVersion version); // "1.4"

enum class PdfALevel : std::uint8_t {
    A1a,
    A1b,
    A2a,
    A2b,
    A2u,
    A3a,
    A3b,
    A3u,
    A4,
    A4f,
    A4e
};

inline bool is_pdf_a_1(std::optional<PdfALevel> level) { return level && *level <= PdfALevel::A1b; }

struct PdfUa1 {
    bool operator==(PdfUa1 const&) const = default;
};
using Validator = std::variant<PdfALevel, PdfUa1>; // a standard that forbids something
std::string_view display_name(Validator validator); // "PDF/A-2b"

enum class Problem : std::uint8_t {
    StringTooLong,
    NameTooLong,
    ArrayTooLong,
    DictionaryTooLarge,
    RealTooLarge,
    TooManyObjects,
    NestingTooDeep,
    PostScriptFunction,
    NoCmykProfile,
    SpotColorConflict,
    UndisplayableText,
    NoCodepoint,
    DisallowedCodepoint,
    PrivateUseCodepoint,
    RestrictedFontLicense,
    NoLanguage,
    NoTitle,
    NoAltText,
    NoHeadingTitle,
    NoOutline,
    NoAnnotationAltText,
    NoDate,
    TransparencyUsed,
    SmoothImage,
    AttachedFile,
    NoTags,
    EmbeddedPdf,
    VersionTooLow
};

enum class AttachedFileProblem : std::uint8_t {
    Present,
    NoDate,
    NoDescription,
    NoMediaType
};
enum class VersionFeature : std::uint8_t {
    Annotations,
    HeaderFooter,
    TableHeaderScope
};

struct FontProblem {
    text::Font font;
    std::uint32_t glyph = 0;
    std::string text = {}; // what can't be shown, or the one character that is not allowed
    bool operator==(FontProblem const&) const = default;
};

struct ValidationError {
    Problem problem = {};
    std::uint64_t location = 0; // where in the source; 0 for nowhere
    std::variant<std::monostate, graphics::color::Colorant, AttachedFileProblem, VersionFeature, FontProblem> detail = {};
    bool operator==(ValidationError const&) const = default;
};

// The standard that forbids the problem. When both do, it is PDF/UA.
std::optional<Validator> prohibits(bool pdf_ua, std::optional<PdfALevel> pdf_a, ValidationError const& error);

struct SvgGlyph { // a glyph of a colour font that is an SVG document of its own
    std::string_view svg; // the glyph is the element "glyph" with its number behind it
    std::uint32_t id = 0;
    double units_per_em = 1000;
    graphics::color::Rgb text_color = {};
};
// Draws a glyph on a surface whose units are those of the face: (0, 0) is the start of its baseline, y runs downwards.
// Where it draws nothing, the plain outline shows.
using SvgGlyphRenderer = std::function<void(SvgGlyph const& glyph, surface::Surface& surface)>;

// The standards that promise a structure which can be read aloud.
bool needs_tags(bool pdf_ua, std::optional<PdfALevel> pdf_a);

struct SerializeSettings {
    std::shared_ptr<graphics::color::IccProfile const> cmyk_icc_profile = {}; // for CMYK where device colour is avoided
    SvgGlyphRenderer svg_glyph_renderer = {}; // none: such glyphs are drawn as their plain outlines
    bool pdf_ua = false;
    std::optional<PdfALevel> pdf_a = {};
    PdfVersion pdf_version = PdfVersion::Pdf14;
    bool readable_content = false; // indented objects, for people
    bool compress_streams = true;
    bool avoid_device_color = false; // managed colour instead
    bool greys_in_black_ink = false; // for a press, which would mix a managed grey from all its inks
    bool type_alone_in_black_ink = false; // then: surfaces stay as they are, for they lie beside photographs
    bool hex_encode_binary = false; // a file of ASCII alone
    bool write_xmp = true;
    bool tagging = false;
};

}
