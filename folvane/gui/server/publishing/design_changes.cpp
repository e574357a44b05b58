#include "base/files.hpp"
#include "folvane/design.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/design_edits.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// The book's copy of a style against the style as it ships, each read by itself.
Result<std::vector<design::KeyChange>> design_changes(std::filesystem::path const& own_copy, std::string_view style)
{
    auto const builtin = theme::builtin_text(style);
    if (!builtin || !files::exists(own_copy))
        return std::vector<design::KeyChange> {};
    auto const text = TRY(in_context("reading " + own_copy.string(), files::read_to_string(own_copy)));
    auto own = TRY(in_context(own_copy.string() + " is not valid TOML", parse_toml(text)));
    auto shipped = TRY(parse_toml(*builtin));
    return design::key_changes({ std::move(shipped) }, { std::move(own) });
}

}

Result<Json> get_design_changes(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const style = project::theme_name(project);
    auto const own_copy = project.root / "themes" / (style + ".toml");

    auto rows = Json::array();
    auto const changes = TRY(design_changes(own_copy, style));
    for (auto const& [key, was, now] : changes) {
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
