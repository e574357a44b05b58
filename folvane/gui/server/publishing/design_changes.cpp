/*
 * Lists how the book's own copy of a built-in style differs from the style as shipped. Both texts
 * are parsed and compared key by key, and each difference becomes a row with the old value, the
 * new one and a label.
 */
#include "folvane/design.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/design_edits.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// The book's copy of a style against the style as it ships, each read by itself.
Result<std::vector<design::KeyChange>> design_changes(project::Project const& project, std::string_view style)
{
    // A style that is not built in, or that the book has no copy of, gives an empty list and no
    // error; a copy that cannot be read is an error.
    auto const builtin = theme::builtin_text(style);
    auto const own = builtin ? TRY(read_own_theme(project)) : std::nullopt;
    if (!own)
        return std::vector<design::KeyChange> {};
    auto shipped = TRY(parse_toml(*builtin));
    return design::key_changes({ std::move(shipped) }, *own);
}

}

Result<Json> get_design_changes(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const style = project::theme_name(project);

    auto rows = Json::array();
    auto const changes = TRY(design_changes(project, style));
    for (auto const& [key, was, now] : changes) {
        // A key that is no known setting is labelled with the key itself.
        auto const* setting = design::design_key(key);
        rows.push_back({ { "key", key }, { "label", setting ? std::string(setting->label) : key }, { "now", now }, { "was", was } });
    }
    return Json {
        { "built_in", theme::builtin_text(style).has_value() },
        { "changes", std::move(rows) },
        { "own", own_theme_file(project).has_value() },
        { "style", style },
    };
}

}
