/*
 * Settles which of a drawing's alternative forms stay, and erases the others from the tree in
 * place. Chooser walks from the leaves up: choose settles each switch, choose_language the
 * labelled siblings elsewhere, and both rank by fitness. Words that only browsers set are compared
 * with those of the best other form, and where that one lacks them the result is true.
 */
#include "base/svg/alternatives.hpp"

#include "base/svg/html.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::svg {

namespace {

// Without any white space, as the same words are cut into lines in another way.
void collect_words(Node const& node, std::string& words)
{
    for (auto const part : words_of(node.text))
        words += part;
    if (node.name != "title" && node.name != "style")
        std::ranges::for_each(node.children, [&](Node const& child) { collect_words(child, words); });
}

std::string words_in(Node const& node)
{
    std::string words;
    collect_words(node, words);
    return words;
}

bool has_words(Node const& node) { return !words_in(node).empty(); }

std::string_view without_region(std::string_view language) { return trim(language.substr(0, language.find_first_of("-_"))); }

// How well this form suits a book in that language. The first that suits best is shown.
int fitness(Node const& form, std::string_view language)
{
    auto const languages = split(form.attribute("systemLanguage"), ",");
    // 3 is the very language, 2 the same but for the region, 1 a form without condition and 0
    // another language. For a book in de-AT, "en, de-CH" gives 2 and so goes before a form without
    // condition.
    if (trim(form.attribute("systemLanguage")).empty())
        return 1;
    if (std::ranges::any_of(languages, [&](auto one) { return equals_ignoring_ascii_case(trim(one), language); }))
        return 3;
    return std::ranges::any_of(languages, [&](auto one) { return equals_ignoring_ascii_case(without_region(one), without_region(language)); }) ? 2 : 0;
}

bool is_html(Node const& node) { return node.name == "foreignObject"; }

// Words as lines, or a picture of them.
bool is_a_picture(Node const& node) { return words_in(node).empty() && (!node.children.empty() || node.name == "image" || node.name == "path" || node.name == "use"); }

void forget_conditions(Node& form)
{
    std::erase_if(form.attributes, [](auto const& attribute) { return attribute.first.starts_with("required") || attribute.first == "systemLanguage"; });
}

class Chooser {
public:
    explicit Chooser(std::string_view language)
        : language_(language)
    {
    }

    void go_through(Node& node)
    {
        // Children first, so that inner choices are made before has_words and words_in look at
        // them from outside.
        std::ranges::for_each(node.children, [&](Node& child) { go_through(child); });
        if (node.name == "switch")
            choose(node);
        else {
            loses_words |= std::ranges::any_of(node.children, [](Node const& child) { return is_set_by_browsers_alone(child) && has_words(child); });
            choose_language(node.children);
        }
        // Only a foreignObject with words may stay; a flowRoot goes even when it has some.
        std::erase_if(node.children, [](Node const& child) { return is_set_by_browsers_alone(child) && !(is_html(child) && has_words(child)); });
    }

    bool loses_words = false;

private:
    void choose(Node& alternatives)
    {
        auto& forms = alternatives.children;
        // Loose text between the forms is no form, and one that demands extensions can't be
        // counted on, unless browsers alone set it anyway.
        std::erase_if(forms, [](Node const& form) { return form.name.empty() || (!is_set_by_browsers_alone(form) && !form.attribute("requiredExtensions").empty()); });
        // Browser forms go to the front. The order within each group must last, as the first of
        // equally fit forms wins.
        auto const other = std::ranges::stable_partition(forms, is_set_by_browsers_alone).begin();
        auto const for_browsers = std::ranges::find_if(forms.begin(), other, has_words);
        auto const for_all = std::ranges::max_element(other, forms.end(), {}, [&](Node const& form) { return fitness(form, language_); });
        // Words are lacking when there is no other form, or the best one is neither a picture nor
        // holds the browsers' words. "Hello world" cut into two lines still matches, "Hello" alone
        // doesn't.
        auto const lacks_words = for_browsers != other
            && (for_all == forms.end() || !(is_a_picture(*for_all) || words_in(*for_all).contains(words_in(*for_browsers))));
        loses_words |= lacks_words;

        std::vector<Node> chosen;
        if (lacks_words && is_html(*for_browsers)) // else all see the same words, also readers of ebooks that are no browsers
            chosen.push_back(std::move(*for_browsers));
        if (for_all != forms.end())
            chosen.push_back(std::move(*for_all));
        std::ranges::for_each(chosen, forget_conditions);
        // With two left the switch remains, the browsers' form first; with one or none there is
        // nothing to choose, and a plain group does.
        alternatives.name = chosen.size() > 1 ? "switch" : "g";
        forms = std::move(chosen);
    }

    // Labels may also lie over one another, each for its readers alone.
    void choose_language(std::vector<Node>& nodes) const
    {
        auto const is_for_some = [](Node const& node) { return !trim(node.attribute("systemLanguage")).empty(); };
        // Nodes without a label rank below even an unfit one, so in a French book with the labels
        // en and de the first of them wins.
        auto const best = std::ranges::max_element(nodes, {}, [&](Node const& node) { return is_for_some(node) ? fitness(node, language_) : -1; });
        if (best == nodes.end() || !is_for_some(*best))
            return;
        // A copy, since erase_if moves the nodes that a view would point into.
        auto const chosen = std::string(best->attribute("systemLanguage"));
        // Siblings with the chosen label all stay, as do those without one.
        std::erase_if(nodes, [&](Node const& node) { return is_for_some(node) && node.attribute("systemLanguage") != chosen; });
        std::ranges::for_each(nodes, forget_conditions);
    }

    std::string_view language_;
};

}

bool choose_alternatives(Node& root, std::string_view language)
{
    Chooser chooser(language);
    chooser.go_through(root);
    return chooser.loses_words;
}

bool has_languages(std::string_view drawing) { return drawing.contains("systemLanguage"); }

bool may_lose_words(std::string_view drawing) { return drawing.contains("foreignObject") || drawing.contains("flowRoot"); }

}
