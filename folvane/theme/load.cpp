/*
 * Builds a design by laying tables over one another, the program's defaults at the bottom. load
 * follows the chain of "extends" up to a style without a parent, starts from the defaults there,
 * and lays each style over the result on the way back, then the overlay. These layers pass through
 * in_its_kind before merge, so a setting that can't be read leaves the lower one standing.
 */
#include "folvane/theme.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/internal_fault.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <cstdlib>

namespace folvane::theme {

namespace {

constexpr std::string_view builtins[] = { "accessible", "athenaeum", "chapbook", "folio", "lantern", "large-print",
    "noir", "quarto", "signal", "stanza", "treatise", "verso" };
// builtin_text finds names by binary search, which would miss some in an unsorted list.
static_assert(std::ranges::is_sorted(builtins));

// Names come from the list above or are "defaults", so a missing text is the program's fault and
// throws instead of returning an error to the author.
std::string_view carried_theme(std::string_view name)
{
    auto text = carried_file("themes/" + std::string(name) + ".toml");
    if (!text)
        throw InternalFault("The program carries no theme " + std::string(name) + ".");
    return *text;
}

// What only files state; the text that authors see mentions some of them in comments.
constexpr std::string_view unlisted_defaults = R"(
type = { fill_rounds = 4, last_page_lines = 5, lift_notes = true }
part = { image = "", image_width = "2.2em", number_case = "normal", number_size = "1em" }
scene_break = { edge_mark = "· · ·" }
page = { notes = "foot" }
)";

void lay_over(Design& design, TomlValue const& layer)
{
    auto const readable = in_its_kind("", layer);
    if (!readable)
        return;
    merge(design, *readable);
    // Looks in the raw layer, as readable has already lost a trim that can't be read. A trim of
    // "big" is noted as "big"; a readable one in a higher layer clears the note, and a layer
    // without a trim leaves it.
    if (auto const* trim = value_at_path(layer, "page.trim"))
        set_at_path(design, "page.unreadable_trim", { in_its_kind("page.trim", *trim) ? "" : typed_text(*trim).value_or("a list") });
}

constexpr std::size_t most_generations = 50;

struct ThemeSource {
    std::string identity; // a file's path or a built-in name, which a file of that name never equals
    std::string text;
};

Result<ThemeSource> find_theme(std::string_view name, std::filesystem::path const& book_folder)
{
    // An absolute name replaces the book folder here. A parent's relative path also counts from
    // the book folder, not from the file that extends it.
    auto path = book_folder / std::filesystem::path(name);
    if (path.extension() == ".toml" && files::exists(path)) {
        auto text = TRY(in_context("reading " + std::string(name), files::read_to_string(path)));
        // Two spellings of one path must give one identity, or a circle of themes would go
        // unnoticed until the limit on generations.
        auto real_path = files::canonicalize(path);
        return ThemeSource { "file " + (real_path ? *real_path : path).string(), std::move(text) };
    }
    if (auto text = builtin_text(name))
        return ThemeSource { "built-in " + std::string(name), std::string(*text) };
    return fail("unknown theme " + std::string(name) + ". Available: " + join(builtin_names(), ", "));
}

Result<Design> load_with_parents(std::string_view name, std::filesystem::path const& book_folder, std::vector<std::string>& children)
{
    auto source = TRY(find_theme(name, book_folder));
    if (std::ranges::find(children, source.identity) != children.end())
        return fail("theme " + std::string(name) + " extends itself");
    // Fifty themes in a row still load; the fifty-first finds 50 children and fails.
    if (children.size() >= most_generations)
        return fail("theme " + std::string(name) + " is extended by more than " + std::to_string(most_generations) + " themes in a row");
    children.push_back(std::move(source.identity));

    auto own = TRY(in_context("theme " + std::string(name) + " is not valid TOML", parse_toml(source.text)));
    // Taken out of the table, so that it isn't merged as a setting. parent_name points into this
    // node, which has to live until the parent is loaded.
    auto parent = own.extract("extends");
    auto const* parent_name = parent ? std::get_if<std::string>(&parent.mapped().kind) : nullptr;

    auto design = parent_name ? TRY(load_with_parents(*parent_name, book_folder, children)) : defaults();
    lay_over(design, TomlValue { std::move(own) });
    return design;
}

}

Result<Design> load(std::string_view name, TomlValue const* overlay, std::filesystem::path const& book_folder)
{
    std::vector<std::string> children;
    auto design = TRY(load_with_parents(name, book_folder, children));
    if (overlay)
        lay_over(design, *overlay);
    return design;
}

Design defaults(TomlValue const* overlay)
{
    Design design { parse_toml(defaults_text()).value() };
    // Merged key by key, so "type" and "part" gain these entries and keep those from the defaults
    // text.
    merge(design, { parse_toml(unlisted_defaults).value() });
    if (overlay)
        lay_over(design, *overlay);
    return design;
}

void merge(TomlValue& base, TomlValue const& upper)
{
    auto* base_table = std::get_if<TomlTable>(&base.kind);
    auto const* upper_table = std::get_if<TomlTable>(&upper.kind);
    if (!base_table || !upper_table) {
        base = upper;
        return;
    }
    for (auto const& [key, value] : *upper_table) {
        // A new key is copied in whole. For one that exists try_emplace changes nothing, and the
        // two values are merged in turn.
        auto [place, is_new] = base_table->try_emplace(key, value);
        if (!is_new)
            merge(place->second, value);
    }
}

std::vector<std::string> builtin_names() { return { std::begin(builtins), std::end(builtins) }; }

std::optional<std::string_view> builtin_text(std::string_view name)
{
    // "defaults" isn't in the list, so it can't be chosen as a style by name.
    if (!std::ranges::binary_search(builtins, name))
        return std::nullopt;
    return carried_theme(name);
}

std::string_view defaults_text() { return carried_theme("defaults"); }

std::optional<std::filesystem::path> designs_dir()
{
    // Names a folder without looking whether it exists. HOME is asked before USERPROFILE.
    if (auto const* folder = std::getenv("FOLVANE_DESIGNS"))
        return folder;
    for (auto const* variable : { "HOME", "USERPROFILE" })
        if (auto const* home = std::getenv(variable))
            return std::filesystem::path(home) / ".config" / "folvane" / "designs";
    return std::nullopt;
}

}
