/*
 * Turns the TOML text of a press's catalogue into a Press. The parsers are nested like the tables:
 * the catalogue reads products, markets and papers, a product its trims and rules, a market its
 * price lines and their bands. A missing mandatory key fails the whole catalogue with a sentence
 * that names it, while most other keys fall back on a default or stay absent. Page ranges are read
 * in two ways, depending on whether one end alone has a meaning.
 */
#include "folvane/printing/press/catalogue.hpp"

#include "folvane/printing/press/values.hpp"

namespace folvane::press {

namespace {

std::vector<std::string> texts(TomlTable const& table, std::string_view key) { return string_list(array_at(table, key)); }

// An element that isn't a table reads as an empty one. Where a key is mandatory, the missing key
// then reports it.
TomlTable const& as_table(TomlValue const& element) { return or_empty(std::get_if<TomlTable>(&element.kind)); }

// The owner begins the sentence: "a trim with no size".
Result<std::string> mandatory(TomlTable const& table, std::string const& key, std::string const& owner)
{
    auto value = text(table, key);
    if (!value)
        return fail(owner + " with no " + key);
    return *std::move(value);
}

// Keeps the order of the catalogue and stops at the first element that fails, so no partial list
// comes back.
template <typename Record> Result<std::vector<Record>> parse_each(TomlArray const& elements, Result<Record> (*parse)(TomlTable const&))
{
    std::vector<Record> records;
    for (auto const& element : elements) {
        auto record = TRY(parse(as_table(element)));
        records.push_back(std::move(record));
    }
    return records;
}

// ---- Page counts ----

std::uint64_t at_least_zero(std::int64_t count) { return static_cast<std::uint64_t>(std::max<std::int64_t>(count, 0)); }

// Null both when the list is too short and when the item isn't an integer; 24.0 doesn't count as
// one.
std::int64_t const* whole_number_at(TomlArray const& items, std::size_t index)
{
    return index < items.size() ? std::get_if<std::int64_t>(&items[index].kind) : nullptr;
}

// A trim may leave out either end.
std::optional<PageRange> open_range(TomlTable const& table)
{
    auto const* ends = toml_member<TomlArray>(table, "pages");
    if (!ends)
        return std::nullopt;
    // Starts with the widest range and narrows the ends that are given: [24] means 24 pages or
    // more.
    PageRange range;
    if (auto const* min = whole_number_at(*ends, 0))
        range.min = at_least_zero(*min);
    if (auto const* max = whole_number_at(*ends, 1))
        range.max = at_least_zero(*max);
    return range;
}

// A rule or a band names both ends. A negative one is no limit.
std::optional<PageRange> closed_range(TomlTable const& table)
{
    auto const* from = whole_number_at(array_at(table, "pages"), 0);
    auto const* to = whole_number_at(array_at(table, "pages"), 1);
    // With one end missing there is no range at all. [24, -1] runs from 24 to the largest count,
    // and [-5, 100] from 0 to 100.
    if (!from || !to)
        return std::nullopt;
    return PageRange { at_least_zero(*from), *to < 0 ? PageRange {}.max : at_least_zero(*to) };
}

// ---- Products ----

Result<ProductTrim> parse_trim(TomlTable const& trim)
{
    auto size = TRY(mandatory(trim, "size", "a trim"));
    return ProductTrim { std::move(size), text(trim, "up_to"), open_range(trim), text(trim, "class").value_or("regular") };
}

// Nothing here is mandatory, so it can't fail. It returns a Result to fit parse_each.
Result<ProductRule> parse_rule(TomlTable const& rule)
{
    return ProductRule { text(rule, "ink"), text(rule, "paper"), closed_range(rule), text(rule, "refuses") };
}

Result<Product> parse_product(TomlTable const& product)
{
    // The id is copied into the product and not moved, because it also stands in for a missing
    // name right after.
    auto const id = TRY(mandatory(product, "id", "a product"));
    auto trims = TRY(parse_each(array_at(product, "trim"), parse_trim));
    auto rules = TRY(parse_each(array_at(product, "rule"), parse_rule));
    return Product {
        .id = id,
        .name = text(product, "name").value_or(id),
        .binding = text(product, "binding").value_or("perfect"),
        .trims = std::move(trims),
        .papers = texts(product, "papers"),
        .inks = texts(product, "inks"),
        .finishes = texts(product, "finishes"),
        .rules = std::move(rules),
        .colour_default = text(product, "colour_default"),
        .black_default = text(product, "black_default"),
        .cover = text(product, "cover"),
        .inside = text(product, "inside"),
        .custom_trim = member<bool>(product, "custom_trim").value_or(false),
        .spine_text_minimum_pages = member<std::int64_t>(product, "spine_text_minimum_pages").transform(at_least_zero),
    };
}

Result<Paper> parse_paper(TomlTable const& paper)
{
    auto const id = TRY(mandatory(paper, "id", "a paper"));
    auto caliper = number(paper, "caliper");
    // A stated caliper wins. Otherwise 400 pages to the inch make 1 / 400 = 0.0025 inches a page.
    // The comparison is false for an absent number and for 0, so nothing is divided by either.
    if (auto const pages_per_inch = number(paper, "pages_per_inch"); !caliper && pages_per_inch > 0)
        caliper = 1 / *pages_per_inch;
    Paper parsed { id, text(paper, "name").value_or(id), caliper, {} };
    for (auto const& [ink, value] : table_at(paper, "caliper_for"))
        if (auto const thickness = number(table_at(paper, "caliper_for"), ink))
            parsed.caliper_for[ink] = *thickness;
    return parsed;
}

// ---- Markets ----

std::optional<PriceBand> parse_band(TomlTable const& band)
{
    auto const pages = closed_range(band);
    // A band without both ends is dropped, and its line fails only when no band is left.
    if (!pages)
        return std::nullopt;
    // A part of the price that isn't stated counts as 0: with only 0.02 a page, 100 pages cost 0 +
    // 100 × 0.02 = 2.
    return PriceBand { *pages, number(band, "fixed").value_or(0), number(band, "per_page").value_or(0) };
}

Result<PriceLine> parse_price_line(TomlTable const& line)
{
    auto const ink = TRY(mandatory(line, "ink", "a price list line"));
    std::vector<PriceBand> bands;
    for (auto const& entry : array_at(line, "band"))
        if (auto const band = parse_band(as_table(entry)))
            bands.push_back(*band);
    // Keeps the rule that a price line has at least one band.
    if (bands.empty())
        return fail("the price list for " + ink + " ink has no page bands");
    // A line without a class holds for any trim, whereas a trim without one is "regular".
    return PriceLine { ink, text(line, "class").value_or("any"), text(line, "binding"), text(line, "paper"), std::move(bands) };
}

// One price line that fails makes the market fail, and with it the catalogue.
Result<Market> parse_market(TomlTable const& market)
{
    auto const id = TRY(mandatory(market, "id", "a market"));
    auto printing = TRY(parse_each(array_at(market, "printing"), parse_price_line));
    return Market {
        .id = id,
        .name = text(market, "name").value_or(id),
        .aliases = texts(market, "aliases"),
        .currency = text(market, "currency").value_or("USD"),
        .printing = std::move(printing),
    };
}

// A missing rate or fee stays absent and doesn't become 0, so that "not stated" can be told from
// "free".
Terms parse_terms(TomlTable const& terms)
{
    return {
        .royalty = number(terms, "royalty"),
        .wholesale_discount = number(terms, "wholesale_discount"),
        .returns = text(terms, "returns"),
        .setup_fee = number(terms, "setup_fee"),
        .revision_fee = number(terms, "revision_fee"),
        .delivery_per_mb = number(terms, "delivery_per_mb"),
        .ebook_high = number(terms, "ebook_high"),
        .ebook_low = number(terms, "ebook_low"),
    };
}

}

// The name stands in for a missing id or name, and the messages about the catalogue as a whole use
// it.
Result<Press> read_catalogue(std::string const& name, std::string_view catalogue)
{
    auto const press = TRY(in_context("press " + name + " is not TOML", parse_toml(catalogue)));
    auto products = TRY(parse_each(array_at(press, "product"), parse_product));
    auto markets = TRY(parse_each(array_at(press, "market"), parse_market));
    // Either one is enough: a press may list products without markets, or markets without
    // products.
    if (products.empty() && markets.empty())
        return fail("press " + name + " makes nothing and sells nowhere");
    auto papers = TRY(parse_each(array_at(press, "paper"), parse_paper));
    // The fields are set in the order written here. Whether it prints and distributes is worked
    // out from the two lists, so those fields must come before the lists are moved away. A stated
    // value goes before what the lists suggest, and a catalogue that doesn't say otherwise counts
    // as certain.
    return Press {
        .id = text(press, "id").value_or(name),
        .name = text(press, "name").value_or(name),
        .prints = member<bool>(press, "prints").value_or(!products.empty()),
        .distributes = member<bool>(press, "distributes").value_or(!markets.empty()),
        .source = text(press, "source"),
        .read_on = text(press, "read_on"),
        .certain = member<bool>(press, "certain").value_or(true),
        .products = std::move(products),
        .papers = std::move(papers),
        .markets = std::move(markets),
        .terms = parse_terms(table_at(press, "terms")),
        .notes = texts(press, "notes"),
    };
}

}
