// The five facts that a press checks and prices, and why it may refuse them.
#include "folvane/printing/press.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/printing/press/lists.hpp"

namespace folvane::press {

namespace {

// Builds the spec that a press is asked about, and decides whether the press takes it. print_spec
// copies the production's settings and settles the paper; check_print_spec compares them with the
// products and gives either the product, as a pointer into the span, or one Refusal, which
// describe_refusal puts into words. Products and rules name inks by the press's own words, but
// print_spec leaves the ink as the production says it, so it has to go through resolve_ink before
// the check, as estimate does.
std::string paper_for(Production const& production, std::string_view ink)
{
    // A paper that the book chose itself is not swapped, so the press isn't even loaded for it.
    auto const press = production.chose("paper") ? nullptr : press_of(production).value_or(nullptr);
    auto const* product = press ? find_product(press->products, production.binding) : nullptr;
    if (!product)
        return production.paper;
    auto const allowed = papers_for_ink(*product, resolve_ink(press->products, product->id, ink));
    // An assumed paper that the rules forbid with this ink gives way to the first one allowed.
    // When none is allowed it stays, and the refusal is left to check_print_spec.
    return allowed.empty() || holds(allowed, production.paper) ? production.paper : allowed.front();
}

// A rule that names no ink, or no paper, applies whatever the spec says there.
bool applies(ProductRule const& rule, PrintSpec const& spec)
{
    return (!rule.ink || rule.ink == spec.ink) && (!rule.paper || rule.paper == spec.paper);
}

std::string listed(NotOffered const& refusal) { return join(refusal.offered, ", "); }

}

PrintSpec print_spec(Production const& production, std::uint64_t pages, bool colour)
{
    auto const ink = colour ? production.ink : "black";
    return { .binding = production.binding, .trim = production.trim, .paper = paper_for(production, ink), .ink = ink, .pages = pages };
}

// A word that the product lists is kept, even "black" or "colour"; the defaults serve only when it
// is missing from the list. Without a product or a default the word comes back unchanged.
std::string resolve_ink(std::span<Product const> products, std::string_view product_id, std::string_view ink)
{
    std::string const word(ink);
    auto const* product = find_product(products, product_id);
    if (!product || holds(product->inks, word))
        return word;
    if (word == "colour" || word == "color")
        return product->colour_default.value_or(word);
    return word == "black" ? product->black_default.value_or(word) : word;
}

std::vector<std::string> papers_for_ink(Product const& product, std::string_view ink)
{
    auto papers = product.papers;
    for (auto const& rule : product.rules)
        if (rule.refuses && rule.ink == ink && rule.paper)
            std::erase(papers, *rule.paper);
    return papers;
}

// The first mismatch ends the check, so the order of the tests decides which refusal is told when
// several would fit.
std::expected<Product const*, Refusal> check_print_spec(std::span<Product const> products, PrintSpec const& spec)
{
    auto const refuse = [](Refusal refusal) { return std::unexpected(std::move(refusal)); };

    auto const* product = find_product(products, spec.binding);
    if (!product)
        return refuse(NotMade { { spec.binding, each_of(products, &Product::id) } });
    auto const* trim = find_trim(*product, spec.trim);
    if (!trim && !product->custom_trim)
        return refuse(NotStocked { { spec.trim, trims_on_offer(*product) } });
    if (!holds(product->papers, spec.paper))
        return refuse(NoPaper { { spec.paper, product->papers } });
    if (!holds(product->inks, spec.ink))
        return refuse(NoInk { { spec.ink, product->inks } });

    // Limits start from the trim's own, or else from PageRange's defaults, and a rule can only
    // narrow them: 24 to 800 under a rule of 72 to 900 becomes 72 to 800.
    auto allowed = trim && trim->pages ? *trim->pages : PageRange {};
    for (auto const& rule : product->rules) {
        if (!applies(rule, spec))
            continue;
        if (rule.refuses)
            return refuse(ByRule { *rule.refuses });
        if (rule.pages)
            allowed = { std::max(allowed.min, rule.pages->min), std::min(allowed.max, rule.pages->max) };
    }
    // Both limits are themselves accepted.
    if (spec.pages < allowed.min)
        return refuse(UnderMinimum { spec.pages, allowed.min });
    if (spec.pages > allowed.max)
        return refuse(OverMaximum { spec.pages, allowed.max });
    return product;
}

std::string describe_refusal(Refusal const& refusal)
{
    using std::to_string;
    // std::visit needs a branch for each kind of Refusal, so a new kind must get its sentence here
    // before this compiles.
    auto const sentence = Match {
        [](NotMade const& binding) { return "it does not make a " + binding.asked + ". It makes " + listed(binding); },
        [](NotStocked const& trim) { return "it does not stock " + trim.asked + ". It stocks " + listed(trim); },
        [](NoPaper const& paper) { return "it has no " + paper.asked + " paper. It has " + listed(paper); },
        [](NoInk const& ink) { return "it does not print " + ink.asked + " ink. It prints " + listed(ink); },
        [](UnderMinimum const& book) { return to_string(book.pages) + " pages is under its " + to_string(book.minimum) + "-page minimum"; },
        [](OverMaximum const& book) { return to_string(book.pages) + " pages is over its " + to_string(book.maximum) + "-page maximum"; },
        [](ByRule const& rule) { return rule.sentence; },
        [](NotSold const& market) -> std::string {
            // With nothing to list, the sentence below would break off after "It sells in".
            if (market.offered.empty())
                return "it publishes no printing prices";
            return "it does not sell in " + market.asked + ". It sells in " + listed(market);
        },
    };
    return std::visit(sentence, refusal);
}

}
