// What goes wrong while titles are typed: a heading style slips onto a scene break or a paragraph, one title is cut in two, and a
// chapter's number stands on the line with its text.
#include "folvane/import/docx/guesses.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/scene_breaks.hpp"

#include <algorithm>
#include <map>
#include <ranges>

namespace folvane::import::docx {

namespace {

ir::Heading* heading_at(Draft& draft, std::size_t position) { return std::get_if<ir::Heading>(&draft.blocks[position].kind); }
std::string text_of(ir::Heading const& heading) { return std::string(trim(ir::plain_text(heading.c))); }

bool goes_on(std::string_view title)
{
    auto const words = characters_of(title);
    auto const is_listed = words.size() > 1 && (words[1] == U'.' || words[1] == U')'); // "a. The Storm"
    return is_lower_case(words.front()) && !is_listed && !title.starts_with("by ");
}

void join_cut_titles(Draft& draft)
{
    for (std::size_t i = 1; i < draft.blocks.size(); ++i) {
        auto *above = heading_at(draft, i - 1), *heading = heading_at(draft, i);
        auto const text = heading ? text_of(*heading) : "";
        if (text.empty() || !above || above->level != heading->level || !goes_on(text))
            continue;
        above->c.push_back({ ir::Str { " " } });
        std::ranges::move(heading->c, std::back_inserter(above->c));
        above->id = ir::slugify(ir::plain_text(above->c), "section");
        draft.take_out(i, i + 1);
        --i;
    }
}

// Off the beginning of a text, if it stands there.
bool take_number(ir::Block& block, std::string const& number)
{
    auto* paragraph = std::get_if<ir::Para>(&block.kind);
    auto* text = paragraph && !paragraph->c.empty() ? std::get_if<ir::Str>(&paragraph->c.front().kind) : nullptr;
    auto const behind = text && text->v.starts_with(number) ? std::string_view(text->v).substr(number.size()) : std::string_view();
    auto words = std::string(trim_start(behind));
    if (words.empty() || words.size() == behind.size() || is_lower_case(characters_of(words).front()))
        return false;
    text->v = std::move(words);
    return true;
}

// Where 11 and 13 stand alone, "12  Finding that nobody came" begins a chapter too.
void part_number_from_text(Draft& draft)
{
    std::optional<std::size_t> above;
    std::uint64_t number_above = 0;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const number = read_unsigned(without_number_ending(paragraph_text(draft.blocks[i]).value_or("")));
        if (!number)
            continue;
        for (auto between = above.value_or(i) + 1; between < i && *number == number_above + 2; ++between) {
            auto const missing = std::to_string(number_above + 1);
            if (!take_number(draft.blocks[between], missing))
                continue;
            draft.insert(between, { ir::Para { .c = { { ir::Str { missing } } } } });
            draft.standings[between] = draft.standings[*above];
            ++i;
            break;
        }
        above = i;
        number_above = *number;
    }
}

// Who makes a style while the cursor stands in a title bases it on that heading. Its paragraphs are as long as text.
void free_text_of_heading(Draft& draft)
{
    constexpr std::uint64_t running_text = 25;
    std::map<std::string, std::vector<std::size_t>> styles;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i)
        if (heading_at(draft, i) && !draft.standings[i].own_heading_style.empty())
            styles[draft.standings[i].own_heading_style].push_back(i);
    for (auto const& paragraphs : styles | std::views::values) {
        std::uint64_t words = 0;
        for (auto const i : paragraphs)
            words += ir::count_words(draft.blocks[i]);
        if (words >= running_text * paragraphs.size())
            for (auto const i : paragraphs)
                make_paragraph(draft.blocks[i]);
    }
}

// Word can leave a level in its outline on any line, unseen by the author. On a sentence that looks like the text it says nothing, unless
// all titles are so.
void free_text_with_a_level(Draft& draft)
{
    auto const text_size = draft.size_of_text();
    std::vector<std::size_t> sentences;
    std::size_t headings = 0;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const* heading = heading_at(draft, i);
        auto const& line = draft.standings[i];
        headings += heading != nullptr;
        auto const looks_like_text = !line.opens_page && !line.is_bold && !line.is_centred && line.size <= text_size;
        if (heading && line.has_only_level && looks_like_text && ends_with_any(text_of(*heading), U".!?…"))
            sentences.push_back(i);
    }
    if (sentences.size() < headings)
        for (auto const i : sentences)
            make_paragraph(draft.blocks[i]);
}

}

void correct_titles(Draft& draft)
{
    constexpr std::size_t longest_title = 25;
    free_text_of_heading(draft);
    free_text_with_a_level(draft);
    join_cut_titles(draft);
    part_number_from_text(draft);
    std::size_t headings = 0;
    std::uint64_t words = 0; // of the text
    std::vector<std::size_t> paragraphs;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto* heading = heading_at(draft, i);
        auto const text = heading ? text_of(*heading) : "";
        if (text.empty()) {
            words += ir::count_words(draft.blocks[i]);
            continue;
        }
        ++headings;
        if (names_author(i, words, text))
            make_paragraph(draft.blocks[i]);
        else if (is_scene_break(text) && !is_verse(draft.blocks, i + 1)) // a poem may have no other title
            draft.blocks[i].kind = ir::SceneBreak { std::string(scene_break_style(text)) };
        else if (!has_at_most_words(text, longest_title))
            paragraphs.push_back(i);
    }
    if (5 * paragraphs.size() < headings) // else they are the titles of an old book
        for (auto const i : paragraphs)
            make_paragraph(draft.blocks[i]);
}

}
