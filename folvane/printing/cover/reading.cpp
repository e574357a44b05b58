// The [cover] table of the book file.
#include "base/fill.hpp"
#include "base/language.hpp"
#include "base/text.hpp"
#include "folvane/printing/cover.hpp"
#include "folvane/printing/ink.hpp"

#include <algorithm>

namespace folvane::cover {

namespace {

constexpr std::pair<std::string_view, CoverFit> fits[] = { { "spine", CoverFit::Spine }, { "stretch", CoverFit::Stretch }, { "exact", CoverFit::Exact } };

// A key of another type counts as absent.
struct CoverTable {
    // Both are references, so the table and the folder have to outlive this view of them.
    TomlTable const& table;
    Path const& book_folder;

    std::optional<std::string> text(std::string_view key) const
    {
        auto const* value = toml_member<std::string>(table, key);
        return value ? std::optional(*value) : std::nullopt;
    }
    // An absolute path in the book file replaces the folder, as the operator of std::filesystem
    // has it.
    std::optional<Path> path(std::string_view key) const { return text(key) ? std::optional(book_folder / *text(key)) : std::nullopt; }
    // None stands both for an absent length and for one that can't be read. The readers below
    // can't tell these apart, which is why check_lengths runs before them.
    std::optional<double> length(std::string_view key) const { return text(key) ? read_inches(*text(key)) : std::nullopt; }
    double number(std::string_view key) const
    {
        // TOML keeps 1 and 1.0 as different types, so both are asked for. An absent key, or one of
        // another type, gives 0.
        auto const* whole = toml_member<std::int64_t>(table, key);
        auto const* real = toml_member<double>(table, key);
        return real ? *real : static_cast<double>(whole ? *whole : 0);
    }
};

// The flap is tested as text and then taken as a length without a further test. That holds only
// after check_lengths has passed; an unreadable flap would otherwise be an empty optional that is
// read. A missing hinge counts as 0 here.
Result<std::optional<Jacket>> read_jacket(CoverTable const& cover)
{
    if (!cover.text("jacket"))
        return std::nullopt;
    if (cover.text("wrap"))
        return fail("[cover] declares both jacket and wrap. Each is one picture of a whole sheet; a book has one cover.");
    if (!cover.text("flap"))
        return fail("[cover] needs flap = \"…\" for a jacket: how far each flap folds in. A jacket's flaps are the press's number, not one "
                    "Folvane can guess: it stands in the press's jacket template.");
    return Jacket { *cover.length("flap"), cover.length("hinge").value_or(0) };
}

// Square and board come together or not at all, and ask for a jacket and a hinge as well.
// read_jacket lets a hinge be absent, so a jacket round boards is held to more than one without
// them.
Result<std::optional<Case>> read_case(CoverTable const& cover)
{
    auto const square = cover.length("square"), board = cover.length("board");
    if (!square && !board)
        return std::nullopt;
    if (!cover.text("jacket"))
        return fail("[cover] says square or board, which are the case a jacket wraps, and declares no jacket. A cover printed straight onto a "
                    "case is not something Folvane sets yet.");
    if (!board)
        return fail("[cover] needs board = \"…\" beside square: one board's thickness, which the spine has to clear twice over.");
    if (!square)
        return fail("[cover] needs square = \"…\" beside board: how far the boards stand proud of the pages at head, tail and fore-edge. An "
                    "eighth of an inch is common and is still the binder's number, not one Folvane can guess.");
    if (!cover.text("hinge"))
        return fail("[cover] needs hinge = \"…\" for a jacket round boards: the strip either side of the spine that the jacket turns on, which "
                    "type stays out of because it folds.");
    return Case { *square, *board };
}

Result<CoverArt> read_art(CoverTable const& cover)
{
    // A jacket is taken before a wrap. Both at once never get this far, since read_jacket has
    // refused them by then.
    auto const whole = cover.path(cover.text("jacket") ? "jacket" : "wrap"), front = cover.path("front");
    if (!whole && !front)
        return fail(R"([cover] needs a front = "...", or a wrap = "..." for one picture of the whole cover — or a jacket = "..." for one with )"
                    "flaps — to assemble anything");
    // Without a whole sheet there must be a front, by the test above. The back may be missing.
    if (!whole)
        return Panels { *front, cover.path("back") };
    // The fit is read for a whole sheet alone, so a wrong word beside two panels goes unnoticed.
    // The search goes by the names in `fits`, and "spine" stands in for an absent key.
    auto const name = cover.text("fit").value_or("spine");
    auto const* fit = std::ranges::find(fits, name, &std::pair<std::string_view, CoverFit>::first);
    if (fit == std::end(fits))
        return fail("unknown cover fit " + name + " — try spine, stretch, exact");
    return WholeSheet { *whole, front, fit->second };
}

// Paper and ink are looked up together. The press may be null: then the message offers three
// general names in place of that press's own papers.
Result<press::PaperCaliper> known_paper(press::Press const* press, std::string const& id, std::string const& ink)
{
    if (auto paper = press::paper_caliper(press, id, ink))
        return *std::move(paper);
    std::vector<std::string> ids;
    if (press)
        std::ranges::transform(press->papers, std::back_inserter(ids), &press::Paper::id);
    return fail("unknown paper " + id + " — try " + (ids.empty() ? "white, cream or colour" : join(ids, ", ")));
}

// The spine is measured on the paper that the book is priced and printed on.
Result<press::PaperCaliper> read_paper(CoverTable const& cover, press::Production const& production, press::PrintSpec const& printed)
{
    // A press that can't be determined counts as none, and the ink then stays as the print spec
    // has it.
    auto const press = press::press_of(production).value_or(nullptr);
    auto const ink = press ? press::resolve_ink(press->products, printed.binding, printed.ink) : printed.ink;
    // A paper named under [cover] is only looked up here, so that an unknown one fails. The
    // thickness comes from the paper of the print spec below.
    if (auto const named = cover.text("paper"))
        TRY(known_paper(press.get(), *named, ink));
    auto paper = TRY(known_paper(press.get(), printed.paper, ink));
    // A caliper above zero in the book file replaces the one looked up. The name of the paper
    // stays, so the record beside the cover still shows it.
    if (cover.number("caliper") > 0)
        paper.caliper = cover.number("caliper");
    return paper;
}

}

bool is_declared(TomlTable const& cover)
{
    return toml_member<std::string>(cover, "front") || toml_member<std::string>(cover, "wrap") || toml_member<std::string>(cover, "jacket");
}

// Passes when no press or no product is found for the binding, when the binding is "perfect", and
// for any binding once a jacket is declared.
Result<void> check_binding(TomlTable const& cover, press::Production const& production)
{
    auto const press = press::press_of(production).value_or(nullptr);
    auto const* product = press ? press::find_product(press->products, production.binding) : nullptr;
    if (!product || product->binding == "perfect" || toml_member<std::string>(cover, "jacket"))
        return {};
    return fail("A cover printed straight onto a case is not something Folvane sets yet.");
}

Result<void> check_lengths(TomlTable const& cover)
{
    // The order here decides which of several bad lengths is named. A value that isn't text is
    // passed over, as CoverTable passes over it too.
    for (auto const key : { "flap", "hinge", "square", "board", "bleed" }) {
        auto const* written = toml_member<std::string>(cover, key);
        if (written && !read_inches(*written))
            return fail(filled("[cover] says {} = {}, which is no length. Write it like \"3.5in\" or \"90mm\".", key, quoted(*written)));
    }
    return {};
}

press::PrintSpec print_spec_of(project::Project const& project, ir::Book const& book, Design const& design)
{
    return press::print_spec(press::production_settings(project, design), 0, ink::book_has_colour(book, project.root));
}

Result<CoverSheet> read_cover_sheet(project::Project const& project, ir::Book const& book, Design const& design, std::uint64_t pages)
{
    auto const* table = toml_member<TomlTable>(project.config, "cover");
    if (!table)
        return fail("This book declares no cover.");
    // These two come first: read_jacket relies on lengths that can be read, and a binding that
    // can't be wrapped is refused before any picture or paper is looked at.
    TRY(check_lengths(*table));
    TRY(check_binding(*table, press::production_settings(project, design)));
    CoverTable const cover { *table, project.root };

    CoverSheet sheet { .pages = pages };
    sheet.jacket = TRY(read_jacket(cover));
    sheet.book_case = TRY(read_case(cover));
    sheet.art = TRY(read_art(cover));
    auto const paper = TRY(read_paper(cover, press::production_settings(project, design), print_spec_of(project, book, design)));
    sheet.paper = paper.name;
    sheet.caliper = paper.caliper;
    auto const trim = TRY(printer::page_trim(design));
    sheet.trim_width = trim.width.inches();
    sheet.trim_height = trim.height.inches();
    sheet.profile = TRY(printer::load_profile_from(project.root, printer::profile_name_for_book(project)));
    // The book file's own bleed goes before that of the printer's profile. Everything that is
    // measured from the sheet later uses this one figure.
    sheet.bleed = cover.length("bleed").value_or(sheet.profile.geometry.bleed);
    sheet.reserve_barcode = cover.text("barcode") == "reserve";
    sheet.background = cover.text("background").value_or("#1d1b18");
    sheet.ink = cover.text("ink").value_or("#ffffff");
    auto const* spine_text = toml_member<bool>(*table, "spine_text");
    // Unless the book file says otherwise, type is set on the spine between two panels, but not
    // over a whole sheet, whose picture covers the spine already.
    sheet.spine_text = spine_text ? *spine_text : std::holds_alternative<Panels>(sheet.art);
    sheet.right_to_left = is_right_to_left(book.meta.language);
    return sheet;
}

}
