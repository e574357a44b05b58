/*
 * Gives a finding the way to where it is mended, and puts into a sentence what a press says of a
 * production. A fix is a string of kind, colon and key: finding_setting_name takes the finding's
 * own or has fix_by_words read one from the message, and fix_label turns it into the label shown.
 * The two lines about a production look up the press, settle the ink and name the product in the
 * same way.
 */
#include "folvane/gui/server/findings.hpp"

#include "base/fill.hpp"
#include "base/unicode.hpp"
#include "folvane/design.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

struct Clue {
    std::string_view words, key;
};

// The first that a message holds counts.
constexpr Clue design_clues[] = {
    { "trim", "page.trim" },
    { "gutter", "page.margin_inner" },
    { "inner margin", "page.margin_inner" },
    { "margin", "page.margin_top" },
    { "bleed", "page.bleed" },
    { "colour", "page.ink" },
    { "color", "page.ink" },
    { "ink", "page.ink" },
    { "type size", "type.size" },
    { "pages", "type.size" },
};
constexpr std::string_view detail_keys[] = { "title", "author", "isbn", "language", "description", "publisher", "price" };

std::string fix_label(std::string_view fix)
{
    auto const kind = fix.substr(0, fix.find(':'));
    // Without a colon the kind is the whole string, and the min keeps substr from starting past
    // the end, which would throw. "design:page.trim" gives "design" and "page.trim".
    auto const key = fix.substr(std::min(kind.size() + 1, fix.size()));
    if (kind == "book")
        return key.empty() ? "Book details" : filled("Book details · {}", key);
    if (kind == "design") {
        auto const* row = design::design_key(key);
        return row ? filled("Design · {}", row->label) : "Design";
    }
    if (kind == "cover")
        return "Cover";
    if (kind == "picture")
        return "Choose a picture";
    if (kind == "wrap")
        return "Print Cover…";
    if (kind == "remove")
        return "Take it out";
    return kind == "publish" ? "Publish" : "";
}

std::string product_in_ink(press::Press const& press, press::Production const& production, std::string_view ink)
{
    return filled("{} {}, {} ink", press.name, production.binding, ink);
}

std::string extent_text(press::Press const& press, press::Production const& production, std::string const& ink)
{
    auto const* product = press::find_product(press.products, production.binding);
    auto const* trim = product ? press::find_trim(*product, production.trim) : nullptr;
    if (!trim || !trim->pages)
        return "an extent it publishes";
    auto pages = *trim->pages;
    // Every rule for this ink narrows the range further: 24 to 828 pages under a rule of 30 to 600
    // become 30 to 600.
    for (auto const& rule : product->rules)
        if (rule.ink == ink && rule.pages)
            pages = { std::max(pages.min, rule.pages->min), std::min(pages.max, rule.pages->max) };
    return filled("between {} and {} pages", pages.min, pages.max);
}

}

Json finding_setting_name(check::Finding const& finding)
{
    auto written = finding.serialize();
    // A fix that is present but empty still counts as the finding's own: the words are then not
    // used, and neither member is written.
    if (auto const fix = finding.fix.value_or(fix_by_words(finding.where, finding.message)); !fix.empty()) {
        written["fix"] = fix;
        written["fix_label"] = fix_label(fix);
    }
    return written;
}

std::string fix_by_words(std::string_view where, std::string_view words)
{
    constexpr std::string_view not_found = "Image not found: ";
    // Lowered once, at capture. The clues are searched for as they stand and so must be in lower
    // case.
    auto const is_said = [said = lower_case(words)](std::string_view clue) { return said.contains(clue); };
    if (where == "figures")
        return words.starts_with(not_found) ? filled("picture:{}", words.substr(not_found.size())) : "";
    if (where == "ink" || where == "delivery")
        return "publish:";
    if (where == "print" || where == "theme") {
        // The first clue in the table wins, so "Inner margin too narrow" gives page.margin_inner
        // because that entry stands before plain "margin". With no clue the key stays empty.
        auto const* clue = std::ranges::find_if(design_clues, is_said, &Clue::words);
        return filled("design:{}", clue == std::end(design_clues) ? "" : clue->key);
    }
    if (where == "metadata") {
        auto const* key = std::ranges::find_if(detail_keys, is_said);
        return filled("book:{}", key == std::end(detail_keys) ? "" : *key);
    }
    return where == "cover" ? "cover:" : "";
}

std::optional<std::string> production_line(press::Production const& production, std::uint64_t pages, bool has_colour)
{
    auto const press = press::press_of(production).value_or(nullptr);
    if (!press)
        return std::nullopt;
    auto spec = press::print_spec(production, pages, has_colour);
    // Settled before the check, so that a refusal names the ink that was in fact checked.
    spec.ink = press::resolve_ink(press->products, spec.binding, spec.ink);
    auto const product = press::check_print_spec(press->products, spec);
    if (product)
        return std::nullopt;
    auto const refusal = press::describe_refusal(product.error());
    return filled("{}: {}{}", product_in_ink(*press, production, spec.ink), refusal, refusal.ends_with('.') ? "" : ".");
}

std::string print_cost_line(press::Production const& production, bool has_colour)
{
    auto const press = press::press_of(production).value_or(nullptr);
    if (!press)
        return "";
    // Without colour, black is asked for whatever ink the production names.
    auto const ink = press::resolve_ink(press->products, production.binding, has_colour ? production.ink : "black");
    return filled("{}: {}", product_in_ink(*press, production, ink), extent_text(*press, production, ink));
}

}
