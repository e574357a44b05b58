/*
 * Reads and changes what the book has settled about its printing: the choices in [production] and
 * the price in [book]. set_production loads what it needs before it writes, then either changes
 * the one setting that was named or writes down the values that had only been assumed. Afterwards
 * it reads the production again, so the line in its answer describes the state after the write.
 */
#include "folvane/gui/server/publishing/production.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/printing/ink.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::gui::server {

namespace {

// Opens the project anew on each call, so it can be called again after a write to get the new
// state.
Result<press::Production> current_production(BookContext const& context)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    return press::production_settings(project, design);
}

bool is_offered(std::vector<press::Choice> const& choices, std::string_view value)
{
    return std::ranges::find(choices, value, &press::Choice::value) != choices.end();
}

std::optional<double> read_price(std::string_view text)
{
    while (text.starts_with('$'))
        text.remove_prefix(1);
    text = trim(text);
    // One plus sign is dropped: "$ +4.50" loses the dollar, the blank and the plus, and is read as
    // 4.5. "+-" is left whole, because "+-0" would otherwise turn into "-0" and pass as 0.
    auto const price = read_decimal(text.starts_with('+') && !text.starts_with("+-") ? text.substr(1) : text);
    // An empty optional compares as less than 0, so text that is no number fails the same test as
    // a negative price.
    return price >= 0 ? std::optional(std::abs(*price)) : std::nullopt; // "-0" is 0
}

Result<void> set_price(BookContext& context, std::string const& text)
{
    auto const price = read_price(text);
    // Empty text is a request to take the price out. Any other text that gives no price is refused
    // before the book file is touched.
    if (!price && !text.empty())
        return fail(text + " is not a price");
    TRY(edit_book_toml(context, "book", { { "price", price ? std::optional(TomlValue { *price }) : std::nullopt } }));
    return {};
}

Result<void> set_choice(BookContext& context, std::string const& key, std::string const& value)
{
    if (std::ranges::find(press::KEYS_WITH_CHOICES, key) == press::KEYS_WITH_CHOICES.end())
        return fail(key + " is not set here");
    auto const production = TRY(current_production(context));
    // The choices are asked of the production as it stands now, so whether a value is accepted can
    // depend on the other settings.
    if (!is_offered(press::production_choices(production, key), value))
        return fail(key + " cannot be " + value);
    TRY(edit_book_toml(context, "production", { { key, TomlValue { value } } }));
    return {};
}

// Never trim or ink: the design decides them, and a copy here would go on winning after the design has changed.
Result<void> settle_assumed(BookContext& context, bool has_colour)
{
    auto const production = TRY(current_production(context));
    TomlEdits edits;
    for (auto const& [key, value, choices, assumed] : production_values(production, has_colour))
        if (assumed && is_offered(choices, value))
            edits.emplace(key, TomlValue { value });
    TRY(edit_book_toml(context, "production", edits));
    return {};
}

}

std::vector<ProductionValue> production_values(press::Production const& production, bool has_colour)
{
    // The paper comes from print_spec, which is told whether the book has colour, and not straight
    // from the production.
    std::pair<std::string, std::string> const priced_with[] = {
        { "provider", production.provider },
        { "market", press::market_name(production) },
        { "binding", production.binding },
        { "paper", press::print_spec(production, 0, has_colour).paper },
    };
    std::vector<ProductionValue> values;
    for (auto const& [key, value] : priced_with)
        if (auto choices = press::production_choices(production, key); !choices.empty())
            values.push_back({ key, value, std::move(choices), !production.chose(key) });
    return values;
}

Result<Json> set_production_value(BookContext& context, std::string_view key, std::string_view value)
{
    std::string const trimmed(trim(value));
    // Trimmed first, so a price of blanks alone counts as empty and takes the price out.
    TRY(key == "price" ? set_price(context, trimmed) : set_choice(context, std::string(key), trimmed));
    return Json { { "settled", true } };
}

Result<Json> set_production(BookContext& context, Json const& body)
{
    // Comes before every check, so a request that is refused also drops the print result.
    context.print_result->forget();

    // Read as empty, a price sent as a number would take the price out.
    auto const what = optional_text_field(body, "what"), value = optional_text_field(body, "value");
    // Both fields or neither. With neither, the request settles the assumed values, so half a
    // request must not slip through to that.
    if ((body.contains("what") || body.contains("value")) && !(what && value))
        return fail("Say which setting to change, and to what.");

    // All that can refuse the answer comes before the write.
    auto const project = TRY(open_project(context));
    // Loaded only to fail early. Setting a price does not need the design, but the answer after
    // the write does.
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));
    auto const has_colour = ink::book_has_colour(*book, project.root);

    if (what)
        TRY(set_production_value(context, *what, *value));
    else
        TRY(settle_assumed(context, has_colour));

    auto const production = TRY(current_production(context));
    return Json { { "line", press::production_line(production, has_colour) }, { "market", press::market_name(production) } };
}

}
