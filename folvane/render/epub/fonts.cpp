/*
 * Gathers the fonts that a design wants embedded for body, display and mono text. For each role
 * font_for_role reads the design's value: a name leads to a font carried in the program, a table
 * of paths to the author's own files. embedded_fonts merges roles that share a family and then
 * gives the faces their final file names, so names set earlier are only proposals. Any font that
 * is missing or unfit ends the search with an error.
 */
#include "folvane/render/epub/fonts.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/epub/addresses.hpp"
#include "folvane/tomledit.hpp"

#include <set>

namespace folvane::render::epub {

namespace {

struct BundledFont {
    std::string_view name, family;
    std::string_view stem; // of its carried files …
    std::array<std::string_view, 4> endings; // … and the rest of their names
};

// The endings may stand in any order, as weight and style are read from each font's bytes and not
// from its place here.
constexpr BundledFont bundled_fonts[] = {
    { "libertinus", "Libertinus Serif", "fonts/libertinus-serif/LibertinusSerif",
        { "-Regular.otf", "-Bold.otf", "-Italic.otf", "-BoldItalic.otf" } },
    { "dejavu-mono", "DejaVu Sans Mono", "fonts/dejavu-sans-mono/DejaVuSansMono", { "-Bold.ttf", "-BoldOblique.ttf", "-Oblique.ttf", ".ttf" } },
};

std::string_view css_weight(bool is_bold) { return is_bold ? "bold" : "normal"; }
std::string_view css_style(bool is_italic) { return is_italic ? "italic" : "normal"; }

Result<EbookFont> bundled_font(std::string const& name)
{
    auto const* bundled = std::ranges::find(bundled_fonts, name, &BundledFont::name);
    if (bundled == std::end(bundled_fonts)) {
        // The message lists the names that would have worked.
        std::vector<std::string> names;
        for (auto const& font : bundled_fonts)
            names.emplace_back(font.name);
        return fail(filled("unknown bundled font {}. Available: {}. For any other font, give the paths to the files instead.",
            name, join(names, ", ")));
    }

    EbookFont font { std::string(bundled->family) };
    for (auto const ending : bundled->endings) {
        auto const bytes = carried_file(filled("{}{}", bundled->stem, ending));
        if (!bytes)
            return fail(filled("the bundled font {} is not in this build", name));
        auto const cut = font_weight_and_style(*bytes);
        auto const weight = css_weight(cut.is_bold), style = css_style(cut.is_italic);
        // The bold italic face of Libertinus Serif is proposed as
        // "LibertinusSerif-bold-italic.otf"; make_file_names_fit has the last word.
        font.faces.push_back({ std::string(*bytes), filled("{}-{}-{}.otf", replace_all(font.family, " ", ""), weight, style), weight, style });
    }
    return font;
}

// The key of each path says which face it is.
Result<EbookFont> font_of_the_author(TomlTable const& paths, files::Path const& book_folder)
{
    std::optional<std::string> family;
    std::vector<EbookFontFace> faces;
    for (auto const& [key, value] : paths) {
        // Entries that are not text are passed over without an error.
        auto const* written = std::get_if<std::string>(&value.kind);
        if (!written)
            continue;
        auto const path = book_folder / *written;
        if (!files::exists(path))
            return fail("font not found: " + path.string());
        auto bytes = TRY(in_context("reading font " + path.string(), files::read(path)));
        TRY(render::check_font_file_embeddable(bytes, path));
        // The family comes from the first file that yields one, and all faces share it. It has to
        // be read before the bytes are moved into the face below.
        if (!family)
            family = font_family_name(bytes);
        // Any other key, such as "regular", gives a face of normal weight and style.
        auto const is_both = key == "bolditalic" || key == "bold_italic";
        faces.push_back({ std::move(bytes), path.filename().string(), css_weight(is_both || key == "bold"), css_style(is_both || key == "italic") });
    }
    return EbookFont { family.value_or("Embedded"), std::move(faces) };
}

Result<EbookFont> font_for_role(Design const& design, std::string_view role, files::Path const& book_folder)
{
    auto const key = filled("fonts.{}.embed", role);
    auto const* value = theme::lookup(design, key);
    // A font without faces tells embedded_fonts that the design asks for nothing in this role.
    if (!value)
        return EbookFont {};
    if (auto const* name = std::get_if<std::string>(&value->kind))
        return bundled_font(*name);
    if (auto const* paths = std::get_if<TomlTable>(&value->kind))
        return font_of_the_author(*paths, book_folder);
    return fail(filled("{} should be a name or a table of paths, not {}", key, toml_text(*value)));
}

// Names that differ in case alone are one to many a reader's file system.
void make_file_names_fit(std::vector<EbookFont>& fonts)
{
    // Holds the case-folded names of all fonts together, so that faces of different families
    // cannot clash either. After "Serif.otf", the name "serif.otf" counts as taken and free_name
    // has to find another.
    std::set<std::string> taken;
    for (auto& font : fonts) {
        for (auto& face : font.faces) {
            files::Path const name = face.file;
            auto const stem = member_name(name.stem().string()), ending = member_name(name.extension().string());
            // A file without an extension gets "ttf", and one without a usable stem is called
            // "font".
            auto const extension = "." + (ending.empty() ? "ttf" : ending);
            auto const is_taken = [&](std::string const& other) { return taken.contains(fold_case(other + extension)); };
            face.file = free_name(stem.empty() ? "font" : stem, is_taken) + extension;
            taken.insert(fold_case(face.file));
        }
    }
}

}

Result<std::vector<EbookFont>> embedded_fonts(Design const& design, files::Path const& book_folder)
{
    std::vector<EbookFont> fonts;
    for (std::string_view const role : { "body", "display", "mono" }) {
        auto font = TRY(font_for_role(design, role, book_folder));
        if (font.faces.empty())
            continue;
        // If body and display both ask for "libertinus", the font is kept once with both roles.
        // The faces of the first font of a family stay; those of a later one are dropped.
        auto const known = std::ranges::find(fonts, font.family, &EbookFont::family);
        (known == fonts.end() ? fonts.emplace_back(std::move(font)) : *known).roles.push_back(role);
    }
    // This comes after the merging, so dropped faces use up no names.
    make_file_names_fit(fonts);
    return fonts;
}

}
