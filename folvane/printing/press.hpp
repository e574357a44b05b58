// A press is a print-on-demand service: what it makes, on which papers, and what it charges in each of its markets. This
// module reads their catalogues, finds out how a book wants to be printed, and prices a copy. Every figure is the
// press's own: one that its catalogue does not state is absent, and a sentence stands where the price would.
#pragma once

#include "base/result.hpp"
#include "folvane/theme.hpp"

#include <array>
#include <cstdint>
#include <expected>
#include <filesystem>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::project {
struct Project;
}

namespace folvane::press {

// ---- Catalogues ----

struct PageRange { // both ends count
    std::uint64_t min = 1, max = std::numeric_limits<std::uint64_t>::max();
};

struct ProductTrim {
    std::string size; // "5.5x8.5in"
    std::optional<std::string> up_to; // then it stands for every size from the one to the other
    std::optional<PageRange> pages;
    std::string trim_class; // "regular" or "large": price lines select on it
};

// With a sentence it refuses an ink on a paper; without one it narrows their pages. What it doesn't name, it holds for.
struct ProductRule {
    std::optional<std::string> ink, paper;
    std::optional<PageRange> pages;
    std::optional<std::string> refuses;
};

struct Product {
    std::string id, name; // the id is what a book calls its binding: "hardcover"
    std::string binding; // the method, on which price lines select: "case-wrap"
    std::vector<ProductTrim> trims;
    std::vector<std::string> papers, inks, finishes;
    std::vector<ProductRule> rules;
    std::optional<std::string> colour_default, black_default; // the inks that a book's plain "colour" and "black" mean
    std::optional<std::string> cover, inside; // the printer profiles that its cover and its pages are made to; one may do for both
    bool custom_trim; // it also takes trims that it doesn't list
    std::optional<std::uint64_t> spine_text_minimum_pages;
};

struct Paper {
    std::string id, name;
    std::optional<double> caliper; // inches a page
    std::map<std::string, double, std::less<>> caliper_for; // an ink that has a paper of its own under this name
};

struct PriceBand { // a copy costs fixed + pages × per_page
    PageRange pages;
    double fixed, per_page;
};

struct PriceLine {
    std::string ink;
    std::string trim_class; // or "any"
    std::optional<std::string> binding, paper; // none: any
    std::vector<PriceBand> bands; // never empty
};

struct Market {
    std::string id, name;
    std::vector<std::string> aliases; // other words that a book may use for it: "us"
    std::string currency;
    std::vector<PriceLine> printing;
};

struct Terms { // rates are shares of the list price: 0.6
    std::optional<double> royalty, wholesale_discount;
    std::optional<std::string> returns; // who carries them
    std::optional<double> setup_fee, revision_fee;
    std::optional<double> delivery_per_mb, ebook_high, ebook_low;
};

struct Press {
    std::string id, name;
    bool prints, distributes;
    std::optional<std::string> source, read_on; // where and when the figures were read
    bool certain;
    std::vector<Product> products;
    std::vector<Paper> papers;
    std::vector<Market> markets;
    Terms terms;
    std::vector<std::string> notes;
};
using SharedPress = std::shared_ptr<Press const>; // a carried catalogue is read once, a file at every call

inline constexpr std::array<std::string_view, 3> BUILT_IN_PRESSES { "kdp", "ingramspark", "lulu" };

Result<SharedPress> parse_press(std::string_view name); // a carried id, or the absolute path of a catalogue
Result<SharedPress> load_press(std::filesystem::path const& book_folder, std::string_view provider); // paths count from the folder

// The catalogue of the author's that a provider names. None for a carried id, and where there is no plain file.
std::optional<std::filesystem::path> catalogue_file(std::filesystem::path const& book_folder, std::string_view provider);

// Null when there is none.
Product const* find_product(std::span<Product const> products, std::string_view id);
ProductTrim const* find_trim(Product const& product, std::string_view size); // a listed one before a range
std::vector<std::string> trims_on_offer(Product const& product); // in words: "5x8in", "4x6in to 8.5x11.69in"
Market const* find_market(Press const& press, std::string_view id_or_alias);

// ---- How a book is printed ----

struct Production {
    std::string provider = "kdp";
    std::string market = "us"; // an id or an alias, as the book wrote it
    std::string binding = "paperback"; // the id of a product
    std::string paper = "cream";
    std::string trim;
    std::filesystem::path folder = {}; // of the book
    std::vector<std::string> chosen = {}; // of trim, provider, ink, paper, binding, market: what the book chose. The rest is assumed
    std::string ink = "colour"; // or "black"; never a press's own word

    bool chose(std::string_view key) const;
};

Production default_production(std::string_view trim);

// The book file's [production] over the design. A choice that the press doesn't know leaves the default.
Production production_settings(project::Project const& project, Design const& design);

Result<SharedPress> press_of(Production const& production); // a refusal is one sentence, without causes

struct PaperCaliper {
    std::string name;
    double caliper; // inches a page
};
std::optional<PaperCaliper> general_caliper(std::string_view word); // of "white", "cream" and "colour", whoever prints them
// The press's own figure first; it may be null. The ink is the product's own word for it.
std::optional<PaperCaliper> paper_caliper(Press const* press, std::string_view word, std::string_view ink = {});

// ---- Whether a press takes it ----

struct PrintSpec {
    std::string binding, trim, paper, ink;
    std::uint64_t pages;
};

// Its ink is "colour" or "black". A paper that the book didn't choose gives way to one that takes that ink.
PrintSpec print_spec(Production const& production, std::uint64_t pages, bool colour);

// The product's own word for an ink: "colour" may be "premium-colour".
std::string resolve_ink(std::span<Product const> products, std::string_view product_id, std::string_view ink);
std::vector<std::string> papers_for_ink(Product const& product, std::string_view ink);

struct NotOffered {
    std::string asked;
    std::vector<std::string> offered;
};
struct NotMade : NotOffered { };
struct NotStocked : NotOffered { };
struct NoPaper : NotOffered { };
struct NoInk : NotOffered { };
struct UnderMinimum {
    std::uint64_t pages, minimum;
};
struct OverMaximum {
    std::uint64_t pages, maximum;
};
struct ByRule {
    std::string sentence;
};
struct NotSold : NotOffered { };
using Refusal = std::variant<NotMade, NotStocked, NoPaper, NoInk, UnderMinimum, OverMaximum, ByRule, NotSold>;

// The ink must be the product's own word for it: see resolve_ink.
std::expected<Product const*, Refusal> check_print_spec(std::span<Product const> products, PrintSpec const& spec);
std::string describe_refusal(Refusal const& refusal); // "it does not stock 5x8in. It stocks …"

// ---- What a copy costs, and earns ----

struct Price {
    std::string currency;
    double cost;
};
using Estimate = Result<Price>; // or the one sentence that says why there is none

Estimate estimate(Production const& production, std::uint64_t pages, bool colour); // an odd count is priced one page higher
bool price_line_matches(PrintSpec const& spec, std::string_view trim_class, Product const& product, PriceLine const& line);

std::optional<double> list_price(project::Project const& project);

struct EbookEarnings {
    double price, megabytes, delivery;
    double at_seventy; // less delivery, and never below 0
    double at_thirty_five;
};
EbookEarnings ebook_earnings(double price, std::uint64_t bytes); // on KDP's terms, whoever prints the book

// ---- In words ----

struct Rates {
    std::string line; // "Amazon KDP paperback · amazon.com · black ink"
    std::string currency; // empty without a market
};
Rates rates_line(Production const& production, bool colour);

std::string market_name(Production const& production); // the market's id, also where the book wrote an alias
std::string ink_label(Production const& production, bool colour); // "black and white", "premium colour"
std::string production_line(Production const& production, bool colour);

struct Choice {
    std::string value, label;
    bool operator==(Choice const&) const = default;
};
inline constexpr std::array<std::string_view, 4> KEYS_WITH_CHOICES { "provider", "market", "binding", "paper" };
std::vector<Choice> production_choices(Production const& production, std::string_view key); // none for any other key

std::vector<std::string> cover_papers(project::Project const& project, Design const& design); // their ids

}
