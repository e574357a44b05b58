#include "base/drawing/faces.hpp"

#include "base/carried.hpp"
#include "base/hash.hpp"

#include <map>
#include <pango/pangocairo.h>
#include <pango/pangofc-fontmap.h>
#include <string_view>
#include <sys/mman.h>
#include <unistd.h>

namespace folvane::drawing {

namespace {

// Fontconfig opens faces by their names, so the bytes become a file that lies in memory.
std::string file_in_memory(std::string_view bytes)
{
    int file = memfd_create("face", MFD_CLOEXEC);
    for (std::size_t written = 0; file >= 0 && written < bytes.size();) {
        auto count = ::write(file, bytes.data() + written, bytes.size() - written);
        if (count <= 0)
            break;
        written += static_cast<std::size_t>(count);
    }
    return "/proc/self/fd/" + std::to_string(file);
}

// These files stay open as long as the program runs. cairo remembers faces by their names, so a name that came to stand
// for another file would bring one book's letters into the next.
std::string lasting_file(std::string const& bytes)
{
    static std::mutex mutex; // of `names`
    static std::map<Hash128, std::string> names;
    std::scoped_lock lock(mutex);
    auto [name, is_new] = names.try_emplace(siphash_128(bytes));
    if (is_new)
        name->second = file_in_memory(bytes);
    return name->second;
}

void add_face(FcConfig* config, std::string const& file)
{
    FcConfigAppFontAddFile(config, reinterpret_cast<FcChar8 const*>(file.c_str()));
}

// What fontconfig found out about the carried faces. That takes a while, so it is asked once.
FcFontSet const& carried_faces()
{
    static auto const config = [] {
        std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> made(FcConfigCreate(), FcConfigDestroy);
        for (auto const& [name, bytes] : carried_folder("fonts/"))
            if (name.ends_with(".ttf") || name.ends_with(".otf"))
                add_face(made.get(), file_in_memory(bytes));
        return made;
    }();
    return *FcConfigGetFonts(config.get(), FcSetApplication);
}

void add_named_face(FcFontSet& faces, NamedFace const& face)
{
    int count = 0;
    auto* const pattern = FcFreeTypeQuery(reinterpret_cast<FcChar8 const*>(lasting_file(*face.file).c_str()), 0, nullptr, &count);
    if (!pattern)
        return;
    for (auto const* name : { FC_FAMILY, FC_FAMILYLANG, FC_FULLNAME, FC_FULLNAMELANG })
        FcPatternDel(pattern, name);
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<FcChar8 const*>(face.family.c_str()));
    FcFontSetAdd(&faces, pattern);
}

// Names that every drawing program writes, whatever is installed.
constexpr char const* usual_names = R"(<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd"><fontconfig>
<alias><family>serif</family><prefer><family>EB Garamond</family></prefer></alias>
<alias><family>sans-serif</family><prefer><family>Source Sans 3</family></prefer></alias>
<alias><family>monospace</family><prefer><family>DejaVu Sans Mono</family></prefer></alias>
</fontconfig>)";

void add_installed(FcConfig* config)
{
    // The rules and the caches of the system, but not yet its faces: ours come first.
    FcConfigParseAndLoad(config, nullptr, FcTrue);
    auto* folders = FcConfigGetFontDirs(config);
    while (auto const* folder = FcStrListNext(folders))
        FcConfigAppFontAddDir(config, folder);
    FcStrListDone(folders);
}

}

Faces::Faces(std::vector<std::shared_ptr<std::string const>> own, Installed installed, std::vector<NamedFace> named)
    : own_(std::move(own))
    , installed_(installed)
    , named_(std::move(named))
{
}

Faces::~Faces()
{
    if (config_)
        FcConfigDestroy(config_);
}

FcConfig* Faces::config() const
{
    std::call_once(made_, [this] {
        config_ = FcConfigCreate();
        FcConfigParseAndLoadFromMemory(config_, reinterpret_cast<FcChar8 const*>(usual_names), FcTrue);
        for (auto const& file : own_)
            add_face(config_, lasting_file(*file));

        // One face is added by its name, which makes the list for the others.
        auto const& carried = carried_faces();
        FcChar8* name = nullptr;
        FcPatternGetString(carried.fonts[0], FC_FILE, 0, &name);
        FcConfigAppFontAddFile(config_, name);
        auto* faces = FcConfigGetFonts(config_, FcSetApplication);
        for (int i = 1; i < carried.nfont; ++i)
            FcFontSetAdd(faces, FcPatternDuplicate(carried.fonts[i]));
        for (auto const& face : named_)
            add_named_face(*faces, face);
        if (installed_ == Installed::Too)
            add_installed(config_);
    });
    return config_;
}

// Pango before 1.54 forgets to let go of the faces. Newer versions would write to memory that they gave back by then.
static void forget_faces(void*, GObject* map) { pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), nullptr); }

FacesInUse::FacesInUse(Faces const& faces)
    : map_(pango_cairo_font_map_new_for_font_type(CAIRO_FONT_TYPE_FT))
{
    pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map_), faces.config());
    if (pango_version() < PANGO_VERSION_ENCODE(1, 54, 0))
        g_object_weak_ref(G_OBJECT(map_), forget_faces, nullptr);
    pango_cairo_font_map_set_default(PANGO_CAIRO_FONT_MAP(map_)); // of this thread
}

// Pango looks for faces in threads of its own, and one may still be at it. The last to let go of the map takes it down.
FacesInUse::~FacesInUse()
{
    pango_cairo_font_map_set_default(nullptr);
    g_object_unref(map_);
}

std::shared_ptr<Faces const> faces(std::vector<std::shared_ptr<std::string const>> own, Installed installed)
{
    return std::make_shared<Faces>(std::move(own), installed);
}

}
