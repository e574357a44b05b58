// Habits of typing that show on a typeset page, and figures that the face can't draw.
#include "base/unicode.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/walks.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>
#include <array>

namespace folvane::check {

namespace {

using Text = std::string_view;

// Goes on one character behind each hit, so places that overlap are each put to counts_at: "---"
// offers "--" at 0 and at 1. The answer is added as 0 or 1, which leaves it to the caller to count
// a run once.
std::size_t count_places(Text text, Text mark, auto const& counts_at)
{
    std::size_t count = 0;
    for (auto at = text.find(mark); at != text.npos; at = text.find(mark, at + 1))
        count += counts_at(at);
    return count;
}

// Behind a digit they are feet and inches, behind "=" they are markup.
std::size_t straight_quotes(Text text)
{
    // In 5'10" both marks follow a digit and neither counts, while the one in "don't" does. At the
    // very beginning there is nothing before the mark to look at, so it counts.
    auto const is_quote = [&](std::size_t at) { return at == 0 || !Text("0123456789=").contains(text[at - 1]); };
    return count_places(text, "\"", is_quote) + count_places(text, "'", is_quote);
}

std::size_t runs_of_spaces(Text text)
{
    // A run counts only where it begins: in "a   b" the pair at 1 follows a letter and counts, the
    // pair at 2 follows a space and doesn't. Runs at either end of the text are left out.
    return count_places(text, "  ", [&](std::size_t at) {
        if (auto before = at; at == 0 || is_white_space(previous_character(text, before)))
            return false;
        auto behind = text.find_first_not_of(' ', at);
        return behind != text.npos && !is_white_space(next_character(text, behind));
    });
}

std::size_t tabs(Text text) { return static_cast<std::size_t>(std::ranges::count(text, '\t')); }

// Between two words, with or without a space on either side.
std::size_t double_hyphens(Text text)
{
    // Steps over one space at most on each side and wants a letter or digit beyond it. "word --
    // word" has its hyphens at 5, so the looks fall on 4 and 7. In "a---b" either pair has a
    // hyphen for a neighbour, and neither counts.
    return count_places(text, "--", [&](std::size_t at) {
        auto before = at - text.substr(0, at).ends_with(' ');
        auto behind = at + 2 + text.substr(at + 2).starts_with(' ');
        return before > 0 && behind < text.size() && is_letter_or_digit(previous_character(text, before))
            && is_letter_or_digit(next_character(text, behind));
    });
}

// One row of the table below: how to count the habit in a paragraph, and what to say of it. The
// words in "what" follow the number in the message.
struct Habit {
    std::size_t (*count_in)(Text);
    Level level;
    Text what, hint;
};
// A new habit needs only a row here, since the tallies take their number and order from this
// table.
constexpr Habit habits[] = {
    { straight_quotes, Level::Warn, "straight quote(s) or apostrophe(s) remain.",
        "Curly quotes are expected in a typeset book; Markdown input is converted on import, but text pasted from a code editor may not be." },
    { runs_of_spaces, Level::Note, "run(s) of multiple spaces between words.",
        "Double spaces after a full stop are a typewriter habit; they show as gaps in justified text." },
    { tabs, Level::Warn, "tab character(s) in the text.", "Indentation comes from the theme, not from the manuscript." },
    { double_hyphens, Level::Note, "double hyphen(s) that may want to be em dashes.", "" },
};

struct Tally {
    std::size_t count = 0;
    std::optional<std::string> first_source = {};

    void add(std::size_t more, std::optional<std::string> const& source)
    {
        count += more;
        // The source is that of the first section where the habit turned up, as there is one
        // finding for the whole book.
        if (more > 0 && !first_source)
            first_source = source;
    }
};

}

void check_typography(ir::Book const& book, Findings& found)
{
    // The tally at i belongs to the habit at i, in this loop and in the next.
    std::array<Tally, std::size(habits)> tallies;
    for (auto const& section : book.sections)
        for (auto const& text : paragraph_texts(section.blocks))
            for (std::size_t i = 0; i < tallies.size(); ++i)
                tallies[i].add(habits[i].count_in(text), section.source);

    for (std::size_t i = 0; i < tallies.size(); ++i)
        if (auto const& [count, first_source] = tallies[i]; count > 0)
            found.push_back({ habits[i].level, "typography", filled("{} {}", count, habits[i].what), std::string(habits[i].hint), first_source });
}

// Lining figures are never missing: a face without that feature draws them by itself.
void check_figure_style(Design const& design, Findings& found)
{
    using namespace render::typst_gen;
    if (theme::text(design, "type.figures") != "old-style")
        return;
    // The first family in the list that is carried along is the one asked about its figures. If
    // none is, nothing can be said and nothing is reported.
    auto const families = font_families(design, "body", "typst");
    auto const family = std::ranges::find_if(families, [](std::string const& name) { return render::carried_font(name) != nullptr; });
    // An unknown answer counts as yes, so the warning comes only when the face is known to lack
    // the feature.
    if (family == families.end() || render::carried_font_has_feature(*family, "onum").value_or(true))
        return;
    found.push_back({ Level::Warn, "typography", *family + " has no old-style figures.",
        "The style asks for them and the face cannot draw them, so the book is set in the figures it has. "
        "Choose a face that carries them, or set type.figures to \"auto\" so the book says what it does." });
}

}
