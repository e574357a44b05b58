// How a book wants to be printed: what it chose itself, and what is assumed for the rest.
#include "folvane/printing/press.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/printing/press/lists.hpp"
#include "folvane/printing/press/values.hpp"
#include "folvane/project.hpp"

namespace folvane::press {

namespace {

// Works out how a book is to be printed. production_settings starts from default_production with
// the design's trim, lays the book's stated settings over it, and notes each accepted key in
// chosen, so that a choice can be told from an assumption. The provider is settled first, because
// paper, binding and market are checked against its press. A value that isn't recognised is passed
// over without an error and the assumed one stays. paper_caliper asks the press first and the
// general table of GeneralPaper last.
struct GeneralPaper {
    std::string_view word, name;
    double caliper;
};
// Words are searched in lower case, and both spellings of colour lead to one name and caliper.
constexpr GeneralPaper general_papers[] = {
    { "white", "white", 0.002252 },
    { "cream", "cream", 0.0025 },
    { "colour", "colour", 0.002347 },
    { "color", "colour", 0.002347 },
};

// A book with a design of its own has chosen that design's trim.
bool has_own_design(project::Project const& project) { return files::exists(project.root / "themes") || project.config.contains("theme"); }

// Every design says "colour" unless it is told otherwise, so there only "black" is a choice.
std::optional<std::string> chosen_ink(TomlTable const& stated, Design const& design)
{
    auto const word = text(stated, "ink");
    if (word == "colour" || word == "color")
        return "colour";
    // The design is asked only when the book states no ink. A stated word that is neither colour
    // nor black gives nothing, even over a design that says black.
    if (word.value_or(std::string(theme::text(design, "page.ink"))) == "black")
        return "black";
    return std::nullopt;
}

// The production table goes before the cover table, and "color" is turned into "colour" so that
// one spelling is stored.
std::optional<std::string> stated_paper(project::Project const& project)
{
    auto word = text(table_at(project.config, "production"), "paper");
    if (!word)
        word = text(table_at(project.config, "cover"), "paper");
    return word == "color" ? "colour" : word;
}

}

bool Production::chose(std::string_view key) const { return holds(chosen, key); }

Production default_production(std::string_view trim) { return { .trim = std::string(trim) }; }

Production production_settings(project::Project const& project, Design const& design)
{
    auto const& stated = table_at(project.config, "production");
    auto production = default_production(theme::text(design, "page.trim"));
    // Must be set before the provider is looked up, since a relative catalogue path counts from
    // this folder.
    production.folder = project.root;
    auto const choose = [&](std::string key, std::string& setting, std::string value) {
        setting = std::move(value);
        production.chosen.push_back(std::move(key));
    };

    // When the book has its own design but states no trim, the value stays the same and only the
    // key is added to chosen.
    if (auto const trim = text(stated, "trim"); trim || has_own_design(project))
        choose("trim", production.trim, trim.value_or(production.trim));

    // A catalogue with a slip in it stays the provider. Otherwise the author would be shown another press's prices.
    if (auto const word = text(stated, "provider"); word && (holds(BUILT_IN_PRESSES, *word) || catalogue_file(project.root, *word)))
        choose("provider", production.provider, *word);
    // Null when the catalogue can't be read. Binding and market are then passed over, while a
    // paper can still be accepted through the general table.
    auto const press = press_of(production).value_or(nullptr);

    if (auto const ink = chosen_ink(stated, design))
        choose("ink", production.ink, *ink);
    if (auto const paper = stated_paper(project); paper && paper_caliper(press.get(), *paper))
        choose("paper", production.paper, *paper);
    if (auto const binding = text(stated, "binding"); binding && press && find_product(press->products, *binding))
        choose("binding", production.binding, *binding);
    if (auto const market = text(stated, "market"); market && press && find_market(*press, *market))
        choose("market", production.market, *market);
    return production;
}

Result<SharedPress> press_of(Production const& production)
{
    auto press = load_press(production.folder, production.provider);
    return press ? press : fail(press.error().message);
}

std::optional<PaperCaliper> general_caliper(std::string_view word)
{
    // The word is trimmed and lowered here, so "Cream" finds cream, whereas paper_caliper compares
    // with the press's ids exactly.
    auto const* paper = first_with(std::span(general_papers), &GeneralPaper::word, lower_case(trim(word)));
    if (!paper)
        return std::nullopt;
    return PaperCaliper { std::string(paper->name), paper->caliper };
}

// Goes from the most exact source to the least: the press's caliper for this ink, its caliper for
// the paper, then the general table. A general caliper still carries the press's name for the
// paper if it has one. The result is empty when no source knows the word.
std::optional<PaperCaliper> paper_caliper(Press const* press, std::string_view word, std::string_view ink)
{
    auto const* own = press ? first_with(press->papers, &Paper::id, word) : nullptr;
    if (own && own->caliper_for.contains(ink))
        return PaperCaliper { own->name, own->caliper_for.find(ink)->second };
    if (own && own->caliper)
        return PaperCaliper { own->name, *own->caliper };
    auto general = general_caliper(word);
    if (own && general)
        general->name = own->name;
    return general;
}

}
