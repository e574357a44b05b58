// A production as the author reads it, and what they may choose instead. Without a press, the book's own words stand.
#include "folvane/printing/press.hpp"

#include "base/text.hpp"
#include "folvane/printing/press/lists.hpp"

namespace folvane::press {

namespace {

// Puts a production into words and lists what could be chosen in its place. The production's press
// comes through press_or_null, and when that is null the production's own words or a fixed list
// take over. For inks, ink_word picks black or the production's ink, and ink_name turns it into
// the press's word. rates_line and production_line share the opening that line_start builds.
SharedPress press_or_null(Production const& production) { return press_of(production).value_or(nullptr); }

// The market lies inside the press, so the caller must hold the SharedPress for as long as it uses
// the pointer.
Market const* market_of(SharedPress const& press, Production const& production)
{
    return press ? find_market(*press, production.market) : nullptr;
}

std::string ink_word(Production const& production, bool colour) { return colour ? production.ink : "black"; }

std::string ink_name(SharedPress const& press, Production const& production, std::string const& word)
{
    // The binding serves as the product's id, because default inks belong to a product and not to
    // the whole press.
    return press ? resolve_ink(press->products, production.binding, word) : word;
}

// "Amazon KDP paperback · amazon.com · "
std::string line_start(std::string const& press_name, Production const& production, Market const* market)
{
    return press_name + " " + production.binding + " · " + (market ? market->name : production.market) + " · ";
}

std::vector<Choice> choices_of(auto const& records)
{
    std::vector<Choice> choices;
    for (auto const& record : records)
        choices.push_back({ record.id, record.name });
    return choices;
}

std::vector<Choice> provider_choices()
{
    std::vector<Choice> choices;
    for (auto const id : BUILT_IN_PRESSES) {
        auto const press = parse_press(id);
        // A built-in press whose catalogue can't be read is still offered, under its id.
        choices.push_back({ std::string(id), press ? (*press)->name : std::string(id) });
    }
    return choices;
}

std::vector<Choice> paper_choices(SharedPress const& press, Production const& production)
{
    if (!press || press->papers.empty())
        return { { "white", "White" }, { "cream", "Cream" }, { "colour", "Colour" } };

    auto choices = choices_of(press->papers);
    // Only papers that the product takes remain. When the binding is unknown, or its product lists
    // no papers, all of the press's papers stay.
    if (auto const* product = find_product(press->products, production.binding); product && !product->papers.empty())
        std::erase_if(choices, [&](Choice const& paper) { return !holds(product->papers, paper.value); });
    // The paper in use is put back if it was removed or never listed, with its id as its name, so
    // that the present setting has an entry among the choices.
    if (!first_with(choices, &Choice::value, production.paper))
        choices.push_back({ production.paper, production.paper });
    return choices;
}

}

Rates rates_line(Production const& production, bool colour)
{
    auto const press = press_or_null(production);
    auto const* market = market_of(press, production);
    // Without a press the line starts with an empty name, and without a market the currency is
    // empty.
    return {
        .line = line_start(press ? press->name : "", production, market) + ink_name(press, production, ink_word(production, colour)) + " ink",
        .currency = market ? market->currency : "",
    };
}

// Gives the market's id, so an alias in the production comes back as the id it stands for, and an
// unknown market as it was written.
std::string market_name(Production const& production)
{
    auto const press = press_or_null(production);
    auto const* market = market_of(press, production);
    return market ? market->id : production.market;
}

std::string ink_label(Production const& production, bool colour)
{
    auto const word = ink_word(production, colour);
    // The test is made on the word before it is resolved, so black reads the same whatever the
    // press calls it. Other inks are resolved and lose their hyphens, as "premium-colour" would
    // become "premium colour".
    return word == "black" ? "black and white" : replace_all(ink_name(press_or_null(production), production, word), "-", " ");
}

std::string production_line(Production const& production, bool colour)
{
    auto const press = press_or_null(production);
    // Here the provider's own word stands in for a press that can't be loaded, where rates_line
    // leaves the name empty.
    return line_start(press ? press->name : production.provider, production, market_of(press, production))
        + ink_label(production, colour) + " · " + production.paper + " paper";
}

std::vector<Choice> production_choices(Production const& production, std::string_view key)
{
    // Answered before the press is loaded, since the list of providers doesn't depend on the
    // present one.
    if (key == "provider")
        return provider_choices();
    auto const press = press_or_null(production);
    if (key == "paper")
        return paper_choices(press, production);
    if (press && key == "market")
        return choices_of(press->markets);
    if (press && key == "binding")
        return choices_of(press->products);
    // Reached for an unknown key, and for market or binding when there is no press.
    return {};
}

std::vector<std::string> cover_papers(project::Project const& project, Design const& design)
{
    // The settings are worked out first, so the papers are those of the provider that was
    // accepted. The binding isn't considered, so papers that its product doesn't take are listed
    // too.
    auto const press = press_or_null(production_settings(project, design));
    if (!press || press->papers.empty())
        return { "cream", "white", "colour" };
    return each_of(press->papers, &Paper::id);
}

}
