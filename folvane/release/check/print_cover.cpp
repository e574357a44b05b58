// What the book file's [cover] table says, held against the printer that the cover is made for.
#include "base/picture_head.hpp"
#include "folvane/printing/cover.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/printing/printer.hpp"
#include "folvane/project/details.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/page.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

using printer::PrinterProfile;

// Null stands for no text under this key, so every caller has to test the pointer before it reads
// it.
std::string const* text_at(TomlTable const& table, std::string_view key) { return toml_member<std::string>(table, key); }

std::string_view page_trim(Design const& design) { return theme::text(design, "page.trim"); }

void check_papers(Project const& project, Design const& design, Findings& found)
{
    auto const production = press::production_settings(project, design);
    auto const press = press::press_of(production);
    // Speaks only when the project itself chose the provider and that press lists no papers. A
    // default that nobody chose shouldn't trouble the author.
    if (!press || !(*press)->papers.empty() || !production.chose("provider"))
        return;
    auto const& name = (*press)->name;
    found.push_back({ Level::Note, "cover", name + " publishes no paper thicknesses.",
        filled("The spine is measured with Folvane's general calipers, which are Amazon's. Check it against {}'s own template "
               "before you commit the cover, or set caliper under [cover] to the figure {} publishes.",
            name, name) });
}

void check_printer(Project const& project, Design const& design, TomlTable const& cover, PrinterProfile const& profile, Findings& found)
{
    // A binding that the press can't cover takes the place of the note about a missing printer.
    // The checks below run in either case.
    auto const binding = cover::check_binding(cover, press::production_settings(project, design));
    if (!binding)
        found.push_back({ Level::Warn, "cover", binding.error().message, "The pages can be printed. Ask the press for a template of the cover, or bind the book as a paperback or in a jacket." });
    else if (!text_at(cover, "printer") && profile.id == "generic")
        found.push_back({ Level::Note, "cover", "No printer chosen for the cover.",
            filled("The spine, bleed and margins are Folvane's general formula. Set printer under [cover] — {} — "
                   "and they come from what that press asks for.",
                join(printer::profile_names(), ", ")) });
    check_papers(project, design, found);
    // The warning about colour comes from the profile and is passed on in its own words.
    if (auto const warning = printer::colour_warning(profile))
        found.push_back({ Level::Warn, "cover", *warning, "Send the file as it is only if that printer has said it will take it." });

    auto const* barcode = text_at(cover, "barcode");
    // Silent once barcode is "reserve" under [cover]; any other value counts as if nothing were
    // set. The pointer is tested before it is read, as the key may be absent.
    if (profile.barcode && profile.barcode->reserve && !(barcode && *barcode == "reserve"))
        found.push_back({ Level::Note, "cover", profile.name + " wants a barcode area left clear.",
            "Keep it clear in the artwork, or set barcode = \"reserve\" under [cover] and Folvane puts a white field there." });
}

// Sizes are compared when both can be read, so two spellings of one trim agree. Otherwise the
// texts are compared without the spaces around them, and the same unreadable text on both sides is
// no conflict here; check_trim reports the design's.
bool trims_agree(std::string_view one, std::string_view other)
{
    auto const first = trim_inches(one), second = trim_inches(other);
    return first && second ? is_same_trim(*first, *second) : trim(one) == trim(other);
}

void check_production_trim(Project const& project, Design const& design, Findings& found)
{
    auto const* production = toml_member<TomlTable>(project.config, "production");
    // No [production] table, or no trim in it, means there is nothing to contradict the style.
    auto const* written = production ? text_at(*production, "trim") : nullptr;
    if (!written || trims_agree(*written, page_trim(design)))
        return;
    found.push_back({ Level::Error, "cover", filled("[production] says {} and the pages are set at {}.", *written, page_trim(design)),
        "A cover is cut to the size of the block it wraps. Set the style's trim to the one the book is printed at, "
        "or take the trim out of [production]." });
}

// The measures that art is held against, in inches. For a 6 by 9 paperback with 0.125 of bleed,
// the front is 6.125 by 9.25 and the sheet at least 12.25 wide.
struct PrintedCover {
    Inches front; // with its bleed
    double least_sheet_width; // without a spine
    double wanted_dpi;
};

PrintedCover printed_cover(TomlTable const& cover, Design const& design, Result<PrinterProfile> const& profile)
{
    // A key that is absent gives the usual value; one that is there but can't be read gives 0.
    // check_print_cover reports unreadable lengths before it gets here.
    auto const length = [&](std::string_view key, double usual) { return text_at(cover, key) ? read_inches(*text_at(cover, key)).value_or(0) : usual; };
    // Square, flap and hinge belong to a jacket. Without a jacket entry they count as 0, even if
    // they are written down.
    auto const of_jacket = [&](std::string_view key) { return cover.contains("jacket") ? length(key, 0) : 0; };
    auto const page = theme::trim(design).inches();
    // Added once to the width, because the front's other side meets the spine, and twice to the
    // height, for top and bottom. Without a profile, 0.125in of bleed and 300 dpi stand in.
    auto const beyond_the_page = of_jacket("square") + length("bleed", profile ? profile->geometry.bleed : 0.125);
    Inches const front { page.width + beyond_the_page, page.height + 2 * beyond_the_page };
    // The sheet has two panels, each with its flap and hinge. The spine comes on top of that,
    // which is why the width is only the least.
    return { front, 2 * (front.width + of_jacket("flap") + of_jacket("hinge")), profile ? profile->file.resolution : 300 };
}

// A whole sheet is judged by its height alone: its width depends on the spine.
void check_art(Path const& picture, std::optional<project::CoverKind> const& sheet, PrintedCover const& printed, Findings& found)
{
    auto const size = upright_size(picture);
    auto const [width, height] = printed.front;
    // Art whose size can't be told is passed over, and a front without extent would lead to a
    // division by zero.
    if (!size || width <= 0 || height <= 0)
        return;
    // The poorer direction decides for a front. On 6.125 by 9.25in, art of 1600x2560 pixels has
    // about 261 dpi across and 277 down, so 261 is held against the wanted 300 and a note follows.
    auto const dpi = sheet ? size->height / height : std::min(size->width / width, size->height / height);
    if (dpi >= printed.wanted_dpi)
        return;

    auto const pixels = [&](double inches) { return next_whole(inches * printed.wanted_dpi); };
    // For a sheet the width is given as "and up" and only the pixels down are asked for, as the
    // spine is not known here. For a front both directions are given.
    auto const extent = sheet
        ? filled("The {} is {}in and up by {}in with the bleed, which wants about {} pixels down", sheet->kind,
            fixed_decimals(printed.least_sheet_width, 2), fixed_decimals(height, 2), pixels(height))
        : filled("The front of this book is {}in by {}in with the bleed, which is about {}x{} pixels", fixed_decimals(width, 2),
            fixed_decimals(height, 2), pixels(width), pixels(height));
    found.push_back({ Level::Note, "cover",
        filled("Cover art is {}x{}px, about {} dpi where it is printed.", size->width, size->height, nearest_whole(dpi)),
        filled("Print wants about {}. {}. It is ample for the ebook regardless.", nearest_whole(printed.wanted_dpi), extent) });
}

void check_spine(Project const& project, ir::Book const& book, Design const& design, std::uint64_t pages, Findings& found)
{
    // The page count goes in because the spine's width depends on it. When the sheet can't be
    // read, this check says nothing.
    auto const sheet = cover::read_cover_sheet(project, book, design, pages);
    if (auto const bare = sheet ? cover::bare_spine(*sheet) : std::nullopt)
        found.push_back({
            .level = Level::Note,
            .where = "cover",
            .message = *bare,
            .hint = "Nothing is missing for the printer. Thicker paper or more pages would make the spine wider.",
            .fix = "wrap:",
        });
}

}

void check_print_cover(Project const& project, ir::Book const& book, Design const& design, std::uint64_t pages, Findings& found)
{
    // Without a [cover] table there is no print cover to check, so even the trim under
    // [production] is left alone.
    auto const* cover = toml_member<TomlTable>(project.config, "cover");
    if (!cover)
        return;
    // A profile that doesn't load only skips check_printer. The other checks go on, and
    // printed_cover falls back on its usual bleed and resolution.
    auto const profile = printer::load_profile_from(project.root, printer::profile_name_for_book(project));
    if (profile)
        check_printer(project, design, *cover, *profile, found);
    check_production_trim(project, design, found);
    if (auto const lengths = cover::check_lengths(*cover); !lengths)
        found.push_back({ Level::Error, "cover", lengths.error().message, "The cover is not made until it can be read." });

    // Set when [cover] describes a whole sheet rather than a front alone. The ebook needs a front
    // cut from that sheet, and the note appears until there is one.
    auto const sheet = project::cover_kind(*cover);
    if (sheet && !project::cover_front(project))
        found.push_back({ Level::Note, "cover", filled("The ebook's cover has not been cut from the {} yet.", sheet->kind),
            "Assemble the print cover, under Publish, and the front panel is cut out of it for the ebook to use." });
    // The sheet's own picture is judged if there is a sheet, otherwise the one under "front". With
    // neither, there is no art to measure.
    if (auto const* art = sheet ? &sheet->path : text_at(*cover, "front"))
        check_art(project.root / *art, sheet, printed_cover(*cover, design, profile), found);
    check_spine(project, book, design, pages, found);
}

}
