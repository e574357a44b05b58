// All that the design screen shows. The page knows no setting: it draws what is described here.
#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/design.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/design_edits.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::gui::server {

namespace {

// ---- The styles ----

Json theme_view(project::Project const& project, std::string const& style, Design const& design)
{
    auto const file = own_theme_file(project);
    Json view {
        { "built_in", theme::builtin_text(style).has_value() },
        { "display", theme::text(design, "name") },
        { "name", style },
        { "own", file.has_value() },
    };
    // "file" is sent only when the style has a file of its own, so whoever reads the view must
    // look at "own" first. generic_string writes the path with forward slashes on every platform.
    if (file)
        view["file"] = file->generic_string();
    return view;
}

Json styles_view(project::Project const& project, std::string_view style)
{
    auto cards = Json::array();
    // Cards are only appended, so they reach the page in the order in which theme_summary gives
    // them.
    for (auto const& card : design::theme_summary(project, style, design::theme_names(project.root))) {
        cards.push_back({
            { "category", card.category },
            { "category_label", card.category_label },
            { "current", card.current },
            { "description", card.description },
            { "display", card.display },
            { "name", card.name },
            { "whose", card.whose },
        });
    }
    return cards;
}

// ---- The settings ----

Json offers_view(design::Offers offers)
{
    auto view = Json::array();
    // An array of small objects keeps the offers in their given order, which an object keyed by
    // value would not promise.
    for (auto const& [value, label] : offers)
        view.push_back({ { "label", label }, { "value", value } });
    return view;
}

// Describes a control in two steps: "family" is the broad sort, and "kind" is an object with the
// exact word and the control's own limits. A Length comes out as family "numeric" with a kind that
// holds "kind": "length" beside max, min, step and units.
Json control_view(design::Control const& control)
{
    // `data` is taken by value because the word is added to it before it is moved into the result.
    // The default is an empty object, so a control without limits, such as YesNo, still gives an
    // object for "kind".
    auto const view = [](std::string_view family, std::string_view word, Json data = Json::object()) {
        data["kind"] = word;
        return Json { { "family", family }, { "kind", std::move(data) } };
    };
    auto const describe = Match {
        [&](design::Choice const& it) { return view("enumerated", "choice", { { "of", offers_view(it.of) } }); },
        [&](design::YesNo) { return view("enumerated", "toggle"); },
        [&](design::Length const& it) { return view("numeric", "length", { { "max", it.max }, { "min", it.min }, { "step", it.step }, { "units", it.units } }); },
        [&](design::Number const& it) { return view("numeric", "number", { { "decimals", it.decimals }, { "max", it.max }, { "min", it.min }, { "step", it.step } }); },
        [&](design::WholeNumber const& it) { return view("numeric", "count", { { "max", it.max }, { "min", it.min } }); },
        [&](design::Colour) { return view("special", "color"); },
        [&](design::Face) { return view("special", "font"); },
        [&](design::Character const& it) { return view("special", "ornament", { { "of", offers_view(it.of) } }); },
        [&](design::Format const& it) { return view("special", "pattern", { { "of", offers_view(it.of) } }); },
        [&](design::File const& it) { return view("special", "file", { { "accepts", it.accepts } }); },
        [&](design::Trim const& it) { return view("standard", "preset", { { "custom", it.custom }, { "of", offers_view(it.of) } }); },
    };
    // std::visit needs an answer for every alternative of the control, so a new sort of control
    // does not compile until it has a line above.
    return std::visit(describe, control);
}

std::string_view edition_word(design::Affects affects)
{
    if (affects == design::Affects::Both)
        return "both";
    return affects == design::Affects::Print ? "print" : "ebook";
}

Json groups_view()
{
    auto groups = Json::array();
    for (auto const& group : design::GROUPS) {
        auto settings = Json::array();
        for (auto const& row : group.keys) {
            Json setting { { "affects", edition_word(row.affects) }, { "hint", row.hint }, { "key", row.key }, { "label", row.label } };
            // update lays "family" and "kind" beside the four fields above, at the same level. It
            // overwrites a field of the same name, so control_view must not give back "affects",
            // "hint", "key" or "label".
            setting.update(control_view(row.control));
            settings.push_back(std::move(setting));
        }
        groups.push_back({ { "blurb", group.blurb }, { "settings", std::move(settings) }, { "title", group.title } });
    }
    return groups;
}

// ---- Their values ----

Json face_view(TomlValue const& role)
{
    // A stack may be written as a list of names or as one string. The list ["A", "B"] becomes "A,
    // B", a string stays as it is, and a missing stack or one of another type becomes the empty
    // string.
    auto const* stack = theme::value_at_path(role, "stack");
    auto const* list = stack ? std::get_if<TomlArray>(&stack->kind) : nullptr;
    auto const* name = stack ? std::get_if<std::string>(&stack->kind) : nullptr;
    auto const text = list ? join(string_list(*list), ", ") : name ? *name
                                                                   : "";
    return { { "stack", text }, { "typst", design::typst_families(role) } };
}

Json value_view(design::DesignKey const& row, TomlValue const* value)
{
    // A face goes out as an object with "stack" and "typst" even when the design has no value for
    // it: an empty table takes its place.
    if (std::holds_alternative<design::Face>(row.control))
        return face_view(value ? *value : TomlValue { TomlTable {} });
    // Going through JSON text lets a number or a yes/no keep its type. A missing value and one
    // whose text does not parse both come out as the empty string.
    return value ? parse_json(ir::toml_to_json(*value)).value_or("") : "";
}

// For each setting the value comes from the loaded design, while "changed" comes from the two
// places where the book keeps its edits. The result is keyed by setting, so the page can look up a
// row of groups_view by its "key".
Result<Json> values_view(project::Project const& project, std::string_view style, Design const& design)
{
    auto const own = TRY(read_own_theme(project));
    // A book without a theme file of its own has changed nothing there, which is no error. A file
    // that can't be read has already ended the function one line earlier.
    auto const changed = own ? design::changed_keys(*own, style) : std::vector<std::string> {};
    TomlValue const book_file { project.config };
    auto values = Json::object();
    for (auto const& group : design::GROUPS) {
        for (auto const& row : group.keys) {
            // One of the two places is enough. A key that only [theme] sets still counts as
            // changed, though it is not in the list from the theme file.
            auto const is_changed = std::ranges::find(changed, row.key) != changed.end() || book_file_sets(book_file, row.key);
            values[std::string(row.key)] = { { "changed", is_changed }, { "value", value_view(row, theme::lookup(design, row.key)) } };
        }
    }
    return values;
}

// ---- The essentials ----

std::vector<std::string_view> keys_touched(design::DesignEssential const& essential)
{
    // Without options the essential stands for its single key. Otherwise the result is the keys of
    // all its options, each once, in the order they first turn up: options that set a, b and b, c
    // give a, b, c. These are views and not copies, so they must not outlive the essential's text.
    if (essential.options.empty())
        return { essential.key };
    std::vector<std::string_view> keys;
    for (auto const& option : essential.options) {
        for (auto const& [key, input] : option.settings) {
            if (std::ranges::find(keys, key) == keys.end())
                keys.push_back(key);
        }
    }
    return keys;
}

Json decision_view(design::DesignEssential const& essential, std::string_view style, Design const& design)
{
    auto options = Json::array();
    for (auto const& option : essential.options)
        options.push_back({ { "label", option.label }, { "says", design::describe_option(style, option) }, { "value", option.id } });
    // This is a pointer that may be null. "now" is then JSON null, which can't be taken for the id
    // of an option.
    auto const* now = design::current_option(essential, style, design);
    Json view {
        { "hint", essential.help },
        { "id", essential.id },
        { "label", essential.label },
        { "now", now ? Json(now->id) : Json(nullptr) },
        { "of", std::move(options) },
        { "touches", keys_touched(essential) },
    };
    // An essential may have options and a key as well, or options alone. "falls_to" is left out
    // when there is no key.
    if (!essential.key.empty())
        view["falls_to"] = essential.key;
    return view;
}

Json families_view(render::pdf::Families const& some, render::pdf::Families const& others = {})
{
    // The set drops doubles, so a family that is in both lists is named once. Its own order is
    // plain byte order, and sort_family_names decides the final one.
    std::set<std::string> each_once(some.begin(), some.end());
    each_once.insert(others.begin(), others.end());
    // The round brackets matter: with braces this would deduce a vector of two iterators, not of
    // the names between them.
    std::vector names(each_once.begin(), each_once.end());
    design::sort_family_names(names);
    return names;
}

}

Result<Json> get_design(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const style = project::theme_name(project);
    auto const design = TRY(project::load_design(project));
    // This can fail, so it runs before the answer is put together. The caller gets the whole view
    // or an error, not a part of it.
    auto values = TRY(values_view(project, style, design));
    auto decisions = Json::array();
    for (auto const& essential : design::ESSENTIALS)
        decisions.push_back(decision_view(essential, style, design));
    // A font file that the book can't use must not keep its author from the design. The preview names that file.
    auto const carried = render::pdf::families_in_book(project.root).value_or(render::pdf::Families {});

    // A family that the book carries appears under both "carried" and "faces", because "faces"
    // joins the book's own fonts with the shared ones.
    return Json {
        { "bundled", families_view(render::pdf::bundled_families()) },
        { "carried", families_view(carried) },
        { "decisions", std::move(decisions) },
        { "defaults", theme::defaults_text() },
        { "faces", families_view(carried, render::pdf::shared_families()) },
        { "groups", groups_view() },
        { "styles", styles_view(project, style) },
        { "theme", theme_view(project, style, design) },
        { "values", std::move(values) },
    };
}

}
