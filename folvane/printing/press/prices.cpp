// What a printed copy costs, and what an ebook earns.
#include "folvane/printing/press.hpp"

#include "folvane/printing/press/lists.hpp"
#include "folvane/printing/press/values.hpp"
#include "folvane/project.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::press {

namespace {

// Prices a printed copy and works out what an ebook earns. estimate settles the ink, checks the
// spec against the press and finds the market; price_in then picks the price line that names most
// of binding, paper and trim class, and in it the band that holds the page count. A step that
// finds nothing ends in a failure that says why. ebook_earnings stands apart and takes its terms
// from the kdp catalogue.
std::ptrdiff_t specificity(PriceLine const& line)
{
    auto const says = { line.binding.has_value(), line.paper.has_value(), line.trim_class != "any" };
    return std::ranges::count(says, true);
}

// The line that says most about the copy; among equals the later one.
PriceLine const* price_line(Market const& market, PrintSpec const& spec, std::string_view trim_class, Product const& product)
{
    PriceLine const* best = nullptr;
    for (auto const& line : market.printing)
        if (price_line_matches(spec, trim_class, product, line) && (!best || specificity(line) >= specificity(*best)))
            best = &line;
    return best;
}

Estimate price_in(Press const& press, Market const& market, Product const& product, PrintSpec const& spec)
{
    auto const* trim = find_trim(product, spec.trim);
    // check_print_spec lets an unlisted trim through when the product takes custom ones, so null
    // is possible here, and such a trim is priced as regular.
    auto const trim_class = trim ? trim->trim_class : "regular";
    auto const* line = price_line(market, spec, trim_class, product);
    if (!line)
        return fail(press.name + " publishes no price for " + spec.ink + " ink on " + spec.paper + " paper, " + product.binding
            + " bound, on a " + trim_class + " trim in " + market.name);

    // An odd count is rounded up, so 151 pages are priced as 152. The bands are tested against the
    // rounded count, while check_print_spec has tested the raw one.
    auto const pages = spec.pages + spec.pages % 2; // a leaf has two
    for (auto const& band : line->bands)
        if (band.pages.min <= pages && pages <= band.pages.max)
            return Price { market.currency, band.fixed + band.per_page * static_cast<double>(pages) };
    return fail(press.name + " publishes no price for a " + std::to_string(pages) + "-page book in " + market.name);
}

}

// A line without a binding or paper fits them all, as does the trim class "any". Ink has no such
// wildcard, so it must already be the press's own word.
bool price_line_matches(PrintSpec const& spec, std::string_view trim_class, Product const& product, PriceLine const& line)
{
    return line.ink == spec.ink
        && (line.trim_class == trim_class || line.trim_class == "any")
        && (!line.binding || line.binding == product.binding)
        && (!line.paper || line.paper == spec.paper);
}

Estimate estimate(Production const& production, std::uint64_t pages, bool colour)
{
    auto const press = TRY(press_of(production));
    auto spec = print_spec(production, pages, colour);
    // Must come before the check, which compares inks by their exact text and would refuse a
    // general "colour" where a product lists only inks of its own.
    spec.ink = resolve_ink(press->products, spec.binding, spec.ink);
    auto const product = check_print_spec(press->products, spec);
    if (!product)
        return fail(describe_refusal(product.error()));
    auto const* market = find_market(*press, production.market);
    // An unknown market and a press without markets both end here; describe_refusal tells them
    // apart by the empty list.
    if (!market)
        return fail(describe_refusal(NotSold { { production.market, each_of(press->markets, &Market::id) } }));
    return price_in(*press, *market, **product, spec);
}

std::optional<double> list_price(project::Project const& project) { return number(table_at(project.config, "book"), "price"); }

EbookEarnings ebook_earnings(double price, std::uint64_t bytes)
{
    auto const kdp = parse_press("kdp");
    // If the catalogue can't be read, empty terms let the fallback rates below apply.
    auto const terms = kdp ? (*kdp)->terms : Terms {};
    auto const megabytes = static_cast<double>(bytes) / (1024 * 1024);
    // A file of 2.31 megabytes counts as 2.4, which at 0.15 comes to 0.36.
    auto const delivery = std::ceil(megabytes * 10) / 10 * terms.delivery_per_mb.value_or(0.15); // every tenth that is begun counts
    // Delivery is taken off the higher rate only, and that result stops at zero: a price of 0.99
    // with 1.00 for delivery would give 0.693 less 1.00, so 0.
    return {
        .price = price,
        .megabytes = megabytes,
        .delivery = delivery,
        .at_seventy = std::fmax(terms.ebook_high.value_or(0.70) * price - delivery, 0),
        .at_thirty_five = terms.ebook_low.value_or(0.35) * price,
    };
}

}
