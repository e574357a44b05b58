#include "folvane/render/pdf/shared_fonts.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/internal_fault.hpp"
#include "folvane/render/carried_fonts.hpp"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <string_view>
#include <tuple>

namespace folvane::render::pdf {

namespace {

constexpr struct {
    std::string_view family, file; // the family as designs name it
} default_faces[] = {
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-Regular.otf" },
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-Bold.otf" },
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-Italic.otf" },
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-BoldItalic.otf" },
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-Semibold.otf" },
    { "Libertinus Serif", "libertinus-serif/LibertinusSerif-SemiboldItalic.otf" },
    { "New Computer Modern Math", "new-computer-modern/NewCMMath-Book.otf" },
    { "New Computer Modern Math", "new-computer-modern/NewCMMath-Regular.otf" },
    { "New Computer Modern", "new-computer-modern/NewCM10-Regular.otf" },
    { "New Computer Modern", "new-computer-modern/NewCM10-Bold.otf" },
    { "New Computer Modern", "new-computer-modern/NewCM10-Italic.otf" },
    { "New Computer Modern", "new-computer-modern/NewCM10-BoldItalic.otf" },
    { "DejaVu Sans Mono", "dejavu-sans-mono/DejaVuSansMono-Bold.ttf" },
    { "DejaVu Sans Mono", "dejavu-sans-mono/DejaVuSansMono-BoldOblique.ttf" },
    { "DejaVu Sans Mono", "dejavu-sans-mono/DejaVuSansMono-Oblique.ttf" },
    { "DejaVu Sans Mono", "dejavu-sans-mono/DejaVuSansMono.ttf" },
};

struct Found { // one face and what the font book says of it
    std::unique_ptr<FaceSlot const> slot;
    typst::FontInfo info;
};

// Some files call themselves otherwise than designs do ("Jost" for "Jost*"), so the name comes from our tables.
void add_carried(std::string_view family, std::string_view bytes, std::vector<Found>& found)
{
    auto info = typst::read_font_info(bytes, 0);
    if (!info)
        throw InternalFault("A carried face of " + std::string(family) + " can't be read.");
    info->family = family;
    found.push_back({ std::make_unique<FaceSlot const>(bytes), *std::move(info) });
}

std::vector<std::pair<char32_t, char32_t>> coverage_of(FcCharSet const* characters)
{
    std::vector<std::pair<char32_t, char32_t>> runs;
    FcChar32 map[FC_CHARSET_MAP_SIZE], next = 0;
    for (auto page = FcCharSetFirstPage(characters, map, &next); page != FC_CHARSET_DONE; page = FcCharSetNextPage(characters, map, &next)) {
        for (FcChar32 i = 0; i < FC_CHARSET_MAP_SIZE * 32; ++i) {
            if (!(map[i / 32] >> (i % 32) & 1))
                continue;
            char32_t const character = page + i;
            if (!runs.empty() && runs.back().second + 1 == character)
                ++runs.back().second;
            else
                runs.emplace_back(character, character);
        }
    }
    return runs;
}

// Fontconfig remembers family, style and coverage of each file, so none is opened here.
void add_installed(std::vector<Found>& found)
{
    std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfigAndFonts(), &FcConfigDestroy);
    std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> everything(FcPatternCreate(), &FcPatternDestroy);
    std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> wanted(
        FcObjectSetBuild(FC_FILE, FC_INDEX, FC_FAMILY, FC_SLANT, FC_WEIGHT, FC_WIDTH, FC_CHARSET, FC_FONTFORMAT, FC_VARIABLE, FC_SPACING, nullptr), &FcObjectSetDestroy);
    if (!config || !everything || !wanted)
        return;
    std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> list(FcFontList(config.get(), everything.get(), wanted.get()), &FcFontSetDestroy);
    if (!list)
        return;

    struct Installed {
        std::string file;
        int face;
        FcPattern* pattern;
    };
    std::vector<Installed> faces;
    for (auto* pattern : std::span(list->fonts, static_cast<std::size_t>(list->nfont))) {
        FcChar8* file = nullptr;
        FcChar8* format = nullptr;
        int face = 0;
        FcBool variable = FcFalse;
        FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable);
        if (FcPatternGetString(pattern, FC_FILE, 0, &file) != FcResultMatch || FcPatternGetInteger(pattern, FC_INDEX, 0, &face) != FcResultMatch
            || FcPatternGetString(pattern, FC_FONTFORMAT, 0, &format) != FcResultMatch)
            continue;
        std::string_view const kind = reinterpret_cast<char const*>(format);
        auto const is_instance = face >> 16 != 0; // of a variable face
        if (!is_instance && !variable && (kind == "TrueType" || kind == "CFF"))
            faces.push_back({ reinterpret_cast<char const*>(file), face, pattern });
    }
    // Fontconfig promises no order, and the order decides between equal faces.
    std::ranges::sort(faces, [](auto const& left, auto const& right) { return std::tie(left.file, left.face) < std::tie(right.file, right.face); });

    for (auto const& [file, face, pattern] : faces) {
        FcChar8* family = nullptr;
        FcCharSet* characters = nullptr;
        int slant = FC_SLANT_ROMAN, weight = FC_WEIGHT_REGULAR, width = FC_WIDTH_NORMAL, spacing = FC_PROPORTIONAL;
        FcPatternGetInteger(pattern, FC_SLANT, 0, &slant);
        FcPatternGetInteger(pattern, FC_WEIGHT, 0, &weight);
        FcPatternGetInteger(pattern, FC_WIDTH, 0, &width);
        FcPatternGetInteger(pattern, FC_SPACING, 0, &spacing);
        if (FcPatternGetString(pattern, FC_FAMILY, 0, &family) != FcResultMatch || FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters) != FcResultMatch)
            continue;
        typst::FontInfo info {
            .family = reinterpret_cast<char const*>(family),
            .style = { slant != FC_SLANT_ROMAN, FcWeightToOpenType(weight), width / 100.0 },
            .coverage = coverage_of(characters),
            .monospaced = spacing >= FC_MONO,
        };
        found.push_back({ std::make_unique<FaceSlot const>(file, static_cast<std::uint32_t>(face)), std::move(info) });
    }
}

// One face after the other: a thread that waits for parallel work could take up a task that needs these faces itself.
SharedFonts find_shared_fonts()
{
    std::vector<Found> found;
    for (auto const& family : render::carried_families()) {
        for (auto const& bytes : family.files)
            add_carried(family.family, bytes, found);
    }
    for (auto const& [family, file] : default_faces) {
        auto const bytes = carried_file("fonts/" + std::string(file));
        if (!bytes)
            throw InternalFault("The face " + std::string(file) + " is not among the carried files.");
        add_carried(family, *bytes, found);
    }
    add_installed(found);

    std::vector<std::unique_ptr<FaceSlot const>> slots;
    std::vector<typst::FontInfo> infos;
    for (auto& [slot, info] : found) {
        slots.push_back(std::move(slot));
        infos.push_back(std::move(info));
    }
    return { std::move(slots), typst::FontBook(std::move(infos)) };
}

}

std::shared_ptr<typst::Font const> FaceSlot::font() const
{
    std::call_once(loading_, [this] {
        if (auto bytes = file_.empty() ? std::string(carried_) : files::read(file_))
            font_ = typst::read_font(std::make_shared<std::string const>(*std::move(bytes)), face_);
    });
    return font_;
}

SharedFonts const& shared_fonts()
{
    static SharedFonts const fonts = find_shared_fonts();
    return fonts;
}

std::vector<std::shared_ptr<typst::Font const>> faces_of(std::shared_ptr<std::string const> const& file)
{
    std::uint32_t count = 1;
    if (file->size() >= 12 && file->starts_with("ttcf")) {
        count = 0;
        for (auto byte : file->substr(8, 4))
            count = count << 8 | static_cast<unsigned char>(byte);
    }
    // No face takes less room than its entry in the collection's table.
    count = std::min<std::uint32_t>(count, static_cast<std::uint32_t>(file->size() / 4));

    std::vector<std::shared_ptr<typst::Font const>> faces;
    for (std::uint32_t face = 0; face < count; ++face) {
        if (auto font = typst::read_font(file, face))
            faces.push_back(std::move(font));
    }
    return faces;
}

}
