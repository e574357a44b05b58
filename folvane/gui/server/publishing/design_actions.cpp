// What is done to a design as a whole: it is put back, duplicated, renamed, or kept for all books.
#include "base/files.hpp"
#include "folvane/design.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/design_edits.hpp"
#include "folvane/gui/server/requests.hpp"

namespace folvane::gui::server {

namespace {

// Falls back to the style's own name, so a design that does not load can still be named in a
// message.
std::string display_name(Result<Design> const& design, std::string const& style)
{
    return design ? std::string(theme::text(*design, "name")) : style;
}

// Removes the book's copy of a built-in style and then its settings in the book file, as either
// would still override the style. A design without a built-in namesake is refused before anything
// is removed, since its file is the only source this could go back to.
Result<Json> reset(BookContext& context, project::Project const& project, FileChanges& changes)
{
    auto const style = project::theme_name(project);
    if (!theme::builtin_text(style))
        return fail(display_name(project::load_design(project), style) + " is a design of your own, so there is no built-in style to go back to.");
    if (auto const file = own_theme_file(project))
        TRY(changes.remove(*file));

    // Every key of the design is listed, set or not; free_from_book_file passes over those that
    // the book file does not set.
    std::vector<std::string> keys;
    for (auto const& group : design::GROUPS) {
        for (auto const& row : group.keys)
            keys.emplace_back(row.key);
    }
    TRY(free_from_book_file(context, keys));
    return Json { { "reset", display_name(theme::load(style), style) } };
}

// What the book's design is read from.
Result<std::string> design_text(project::Project const& project)
{
    auto const read = [](Path const& file) { return in_context("reading " + file.string(), files::read_to_string(file)); };
    if (auto const own = own_theme_file(project)) {
        auto const file = TRY(files::inside(project.root, *own));
        return read(file);
    }
    // The first match wins: the book's themes folder, the author's designs folder, a path ending
    // in .toml, then the built-in text. So "plain" finds themes/plain.toml before a built-in of
    // that name, while "house/plain.toml" skips the designs folder, having a folder of its own,
    // and is read from the project's root.
    auto const style = project::theme_name(project);
    auto const designs = theme::designs_dir();
    if (designs && !Path(style).has_parent_path() && files::exists(*designs / (style + ".toml")))
        return read(*designs / (style + ".toml"));
    if (style.ends_with(".toml"))
        return read(project.root / style);
    if (auto const text = theme::builtin_text(style))
        return std::string(*text);
    return fail("Folvane has no style called " + style + ".");
}

struct NamedDesign {
    std::string name, text;
    std::string file_name() const { return name + ".toml"; }
};

// The slug is made first, so a name that cannot be used fails before any file is read. The same
// slug names the file and is given to the saved text.
Result<NamedDesign> design_called(project::Project const& project, std::string_view typed_name)
{
    auto const name = TRY(design::style_slug(typed_name));
    auto const text = TRY(design_text(project));
    return NamedDesign { name, design::save_theme_as(text, name) };
}

std::unexpected<Error> name_is_taken(NamedDesign const& design)
{
    return fail("There is already a design called " + design.name + ". Give this one another name.");
}

// The book is set in the new file afterwards; the old one, if one is named, is gone.
Result<Json> copy_into_book(BookContext& context, FileChanges& changes, NamedDesign const& design, std::optional<Path> const& old_file = {})
{
    auto const file = Path("themes") / design.file_name();
    Json const answer { { "file", file.generic_string() }, { "name", design.name } };
    // Renaming a design to the name it has changes nothing and succeeds; without this, its own
    // file would make the name look taken. A duplicate brings no old file, so there the same name
    // is refused.
    if (old_file == file)
        return answer;
    if (files::exists(context.folder / file))
        return name_is_taken(design);
    // The copy is made before the old file goes, and the book is pointed at it last, when it is
    // there to be used.
    TRY(changes.create(file, design.text));
    if (old_file)
        TRY(changes.remove(*old_file));
    TRY(use_theme(context, design.name));
    return answer;
}

enum class Earlier { // a design of the author's own that has this name
    Stays,
    IsReplaced
};

// Books that are set in a design of the author's own follow it, so the author is asked before it is replaced.
Result<Json> save_to_mine(NamedDesign const& design, Earlier earlier)
{
    auto const folder = theme::designs_dir();
    if (!folder || folder->empty())
        return fail("Folvane does not know where to keep your designs. Set FOLVANE_DESIGNS to a folder.");
    auto const file = *folder / design.file_name();
    if (!files::exists(file)) {
        TRY(in_context("making " + folder->string(), files::create_dir_all(*folder)));
        // An equal file is left alone and counts as saved. One that cannot be read counts as
        // different, so it is not replaced unasked.
        TRY(in_context("writing " + file.string(), files::create(file, design.text)));
    } else if (files::read(file) != design.text) {
        if (earlier == Earlier::Stays)
            return Json { { "taken", design.name } };
        TRY(in_context("writing " + file.string(), files::write(file, design.text)));
    }
    return Json { { "file", file.string() } };
}

}

Result<Json> design_action(BookContext& context, Json const& body)
{
    auto const action = text_field(body, "do");
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const project = TRY(open_project(context));
        if (action == "reset")
            return reset(context, project, changes);
        if (action != "duplicate" && action != "rename" && action != "save_to_mine")
            return fail(action + " is not something a design can do");
        // An unknown action is refused before the name is looked at, so the message is about the
        // action.
        auto const own_file = own_theme_file(project);
        if (action == "rename" && !own_file)
            return fail("Only a design that lives in this book can be renamed. Duplicate it first.");

        auto const design = TRY(design_called(project, text_field(body, "name")));
        if (action == "save_to_mine")
            return save_to_mine(design, flag_field(body, "replace", false) ? Earlier::IsReplaced : Earlier::Stays);
        return copy_into_book(context, changes, design, action == "rename" ? own_file : std::nullopt);
    });
}

}
