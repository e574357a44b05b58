/*
 * Lists the decisions an author makes first and turns a chosen option into values for a theme. An
 * option holds keys with inputs that read_setting_input understands, so a step such as “+1” is
 * worked out for the style in use. option_values does this for storing and describe_option for
 * showing. current_option goes the other way: it works out the options and looks which one the
 * design already matches.
 */
#include "folvane/design.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::design {

namespace {

using Setting = std::pair<std::string_view, std::string_view>;

// Steps start from what the style has, not from what the book has now. Choosing Smaller twice in a
// style of 11pt gives 10.25pt both times, and “=” leads back to 11pt.
constexpr Setting smaller[] = { { "type.size", "-0.75" } };
constexpr Setting standard_size[] = { { "type.size", "=" } };
constexpr Setting larger[] = { { "type.size", "+1" } };
// Stated outright, so large print is 16pt in a style of 10pt and in one of 12pt alike.
constexpr Setting large_print[] = { { "type.size", "16pt" }, { "type.leading", "1.6" } };
constexpr EssentialOption body_sizes[] = { { "smaller", "Smaller", smaller }, { "standard", "Standard", standard_size },
    { "larger", "Larger", larger }, { "large_print", "Large print", large_print } };

constexpr Setting compact[] = { { "type.leading", "-0.1" } };
constexpr Setting standard_spacing[] = { { "type.leading", "=" } };
constexpr Setting open_spacing[] = { { "type.leading", "+0.12" } };
constexpr EssentialOption spacings[] = { { "compact", "Compact", compact }, { "standard", "Standard", standard_spacing }, { "open", "Open", open_spacing } };

// Two settings move together, the first a fraction of the page and the second in em. A style with
// 0.25 and 1.6em gets 0.15 and 1.25em here, and 0.39 and 2.15em when dramatic.
constexpr Setting reserved[] = { { "chapter.sink", "-0.1" }, { "chapter.title_size", "-0.35" } };
constexpr Setting standard_opening[] = { { "chapter.sink", "=" }, { "chapter.title_size", "=" } };
constexpr Setting dramatic[] = { { "chapter.sink", "+0.14" }, { "chapter.title_size", "+0.55" } };
constexpr EssentialOption openings[] = { { "reserved", "Reserved", reserved }, { "standard", "Standard", standard_opening }, { "dramatic", "Dramatic", dramatic } };

constexpr Setting drop_cap[] = { { "chapter.opener", "drop" } };
constexpr Setting raised[] = { { "chapter.opener", "raised" } };
constexpr Setting plain[] = { { "chapter.opener", "plain" } };
constexpr EssentialOption first_paragraphs[] = { { "drop_cap", "Drop cap", drop_cap }, { "raised", "Raised capital", raised }, { "plain", "Plain", plain } };

// A row has either options or, at its end, the key that it stands for; the other stays empty. For
// a row with a key, find_option refuses whatever id it is given.
constexpr DesignEssential essentials[] = {
    { "body_size", "Body size", "How big the words are, and with them how long the book is.", body_sizes, "" },
    { "line_spacing", "Line spacing", "How open the page reads. Compact fits more; open is easier on the eye.", spacings, "" },
    { "chapter_opening", "Chapter opening", "How much of the page a chapter takes before the words start.", openings, "" },
    { "chapter_number", "Chapter number", "How a chapter is numbered: 1, One, I, or not at all.", {}, "chapter.number_style" },
    { "chapter_numbering", "Chapter numbering", "Whether chapters count on through the book, or start again at each part.", {}, "chapter.number_restart" },
    { "chapter_ornament", "Under the chapter title", "The device between a chapter's title and its first words.", {}, "chapter.rule" },
    { "first_paragraph", "First paragraph", "How the first words of a chapter are set.", first_paragraphs, "" },
    { "scene_break", "Scene break", "What a reader sees between two scenes in a chapter.", {}, "scene_break.style" },
    { "trim", "Trim", "The finished size of the printed book.", {}, "page.trim" },
    { "running_head", "Running head", "What sits at the top of every page.", {}, "page.running_head" },
    { "typeface", "Typeface", "The face the book is read in.", {}, "fonts.body" },
};

}

constinit std::span<DesignEssential const> const ESSENTIALS = essentials;

Result<DesignEssential const*> find_essential(std::string_view id)
{
    auto const* found = std::ranges::find(essentials, id, &DesignEssential::id);
    if (found == std::end(essentials))
        return fail(std::string(id) + " is not one of the Essentials");
    return found;
}

Result<EssentialOption const*> find_option(DesignEssential const& essential, std::string_view id)
{
    auto found = std::ranges::find(essential.options, id, &EssentialOption::id);
    if (found == essential.options.end())
        return fail(quoted(id) + " is not one of the " + std::string(essential.label) + " arrangements");
    return &*found;
}

Result<KeyValues> option_values(std::string_view style, EssentialOption const& option)
{
    KeyValues values;
    for (auto const& [key, input] : option.settings) {
        // The first refusal ends the whole, so a caller never gets half an option.
        auto value = TRY(read_setting_input(style, key, input));
        values.emplace_back(key, std::move(value));
    }
    return values;
}

std::vector<std::string> describe_option(std::string_view style, EssentialOption const& option)
{
    std::vector<std::string> lines;
    for (auto const& [key, input] : option.settings) {
        auto const* row = design_key(key);
        auto value = read_setting_input(style, key, input);
        // A setting that the style can't answer is shown by its input, as in “size: +1”, so each
        // setting still has its line.
        lines.push_back(lower_case(row ? row->label : key) + ": " + (value ? value_text(&*value) : std::string(input)));
    }
    return lines;
}

EssentialOption const* current_option(DesignEssential const& essential, std::string_view style, Design const& design)
{
    auto is_current = [&](EssentialOption const& option) {
        // An option that the style refuses isn't current, and otherwise all its settings must
        // match. Where a step meets a bound, two options can agree: in a style of 24pt both
        // Standard and Larger come to 24pt, and Standard is taken because it stands first in the
        // table.
        auto values = option_values(style, option);
        return values && std::ranges::all_of(*values, [&](auto const& setting) {
            auto const* now = theme::lookup(design, setting.first);
            return now && *now == setting.second;
        });
    };
    auto found = std::ranges::find_if(essential.options, is_current);
    return found == essential.options.end() ? nullptr : &*found;
}

}
