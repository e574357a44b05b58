#include "folvane/typed_poems.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/styled_text.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <concepts>
#include <map>
#include <string>
#include <type_traits>

namespace folvane::typed_poems {

namespace {

constexpr std::size_t fewest_lines = 3; // two may be a signature
constexpr std::size_t fewest_at_opening = 4; // there a capital would be lost
constexpr std::size_t longest_line = 200; // in letters; what is longer is a paragraph of prose below its heading
constexpr std::size_t longest_short_speech = 60;
constexpr std::size_t longest_name = 40;

using Lines = std::vector<ir::Inlines>;

bool ends_lines(ir::Inlines const& inlines)
{
    return std::ranges::any_of(inlines, [](ir::Inline const& one) {
        auto const look = [](auto const& kind) {
            if constexpr (requires { kind.c; })
                return ends_lines(kind.c);
            else
                return std::same_as<std::remove_cvref_t<decltype(kind)>, ir::Break>;
        };
        return std::visit(look, one.kind);
    });
}

Lines lines_of(ir::Para const& paragraph)
{
    Lines lines;
    for (auto const& line : styled_text::lines_of(styled_text::flatten(paragraph.c)))
        lines.push_back(styled_text::inlines_of(line));
    return lines;
}

std::size_t length_of(ir::Inlines const& line) { return character_count(ir::plain_text(line)); }

// None for prose, of which most stands in long lines. A poem may have one of them.
Lines stanza_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph || !ends_lines(paragraph->c))
        return {};
    auto lines = lines_of(*paragraph);
    std::size_t letters = 0, in_long_lines = 0;
    for (auto const& line : lines) {
        auto const length = length_of(line);
        letters += length;
        in_long_lines += length > longest_line ? length : 0;
    }
    return lines.size() > 1 && 2 * in_long_lines <= letters ? lines : Lines();
}

// What somebody says in a play looks like verse unless it is long prose.
Lines short_speech(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const is_one_line = paragraph && !ends_lines(paragraph->c) && character_count(ir::plain_text(paragraph->c)) <= longest_short_speech;
    return is_one_line ? lines_of(*paragraph) : stanza_of(block);
}

// The stanzas of all blocks, each in its place. In a poem of many stanzas some have a single line.
std::vector<Lines> stanzas_of(ir::Blocks const& blocks)
{
    std::vector<Lines> stanzas;
    std::ranges::transform(blocks, std::back_inserter(stanzas), stanza_of);
    auto const names_poet = [](ir::Para const& paragraph) { return ir::plain_text(paragraph.c).starts_with("—"); };
    auto const is_line = [&](ir::Block const& block) {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        return paragraph && length_of(paragraph->c) <= longest_line && !names_poet(*paragraph);
    };
    for (std::size_t begin = 0, end = 0; begin < blocks.size(); begin = end + 1) {
        std::size_t single = 0;
        for (end = begin; end < blocks.size() && (!stanzas[end].empty() || is_line(blocks[end])); ++end)
            single += stanzas[end].empty();
        auto const* behind = end < blocks.size() ? std::get_if<ir::Para>(&blocks[end].kind) : nullptr;
        if ((behind && !names_poet(*behind)) || end == begin || stanzas[begin].empty() || 3 * single >= end - begin) // a play has as many names as speeches
            continue;
        for (auto i = begin; i < end; ++i)
            if (stanzas[i].empty())
                stanzas[i] = lines_of(std::get<ir::Para>(blocks[i].kind));
    }
    return stanzas;
}

bool is_name_in_capitals(std::string_view name)
{
    auto const length = character_count(name);
    return length > 1 && length <= longest_name && upper_case(name) == name && lower_case(name) != name;
}

// The length of “KING.” when a speech begins in the same line; else 0.
std::size_t length_of_name(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const text = paragraph ? ir::plain_text(paragraph->c) : std::string();
    auto const end = text.find(". ");
    return end != text.npos && is_name_in_capitals(lead_ins::without_direction(std::string_view(text).substr(0, end))) ? end + 1 : 0;
}

ir::Inlines with_break_at(ir::Inlines const& inlines, std::size_t place)
{
    styled_text::Pieces parted;
    for (auto const& piece : styled_text::flatten(inlines)) {
        parted.push_back(piece);
        if (place > 0 && place <= piece.text.size()) {
            parted.back().text.resize(place);
            parted.push_back({ .kind = styled_text::Piece::Kind::Break });
            parted.push_back(piece);
            parted.back().text.erase(0, place);
        }
        place -= std::min(place, piece.text.size());
    }
    styled_text::settle_white_space(parted);
    styled_text::trim(parted);
    return styled_text::inlines_of(parted);
}

// Where names stand in the first line of verse, they get a line of their own, also above prose.
ir::Blocks with_names_in_lines(ir::Blocks blocks)
{
    auto const is_speech_in_verse = [](ir::Block const& block) { return length_of_name(block) > 0 && !stanza_of(block).empty(); };
    if (std::ranges::count_if(blocks, is_speech_in_verse) < 2)
        return blocks;
    for (auto& block : blocks)
        if (auto const length = length_of_name(block))
            std::get<ir::Para>(block.kind).c = with_break_at(std::get<ir::Para>(block.kind).c, length);
    return blocks;
}

// “KING.” in capitals above the other lines of its paragraph.
std::string name_above_speech(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph || !ends_lines(paragraph->c))
        return {};
    auto const lines = lines_of(*paragraph);
    auto const text = lines.size() > 1 ? ir::plain_text(lines.front()) : std::string();
    auto const name = lead_ins::without_direction(trim(text));
    return is_name_in_capitals(name) ? std::string(name) : std::string();
}

// Many plays are typed with each name as the first line of its speech. There it becomes a paragraph, as in all other plays.
ir::Blocks with_names_apart(ir::Blocks const& typed)
{
    auto const blocks = with_names_in_lines(typed);
    std::map<std::string, int> times;
    for (auto const& block : blocks)
        if (auto name = name_above_speech(block); !name.empty())
            ++times[std::move(name)];
    auto const speaks_again = [](auto const& name) { return name.second > 1; };
    if (times.size() < 2 || std::ranges::none_of(times, speaks_again)) // a sign on a door is in capitals too
        return typed;
    ir::Blocks apart;
    for (auto const& block : blocks) {
        if (name_above_speech(block).empty()) {
            apart.push_back(block);
            continue;
        }
        auto const& paragraph = std::get<ir::Para>(block.kind);
        auto const lines = lines_of(paragraph);
        apart.push_back({ ir::Para { paragraph.role, lines.front() } });
        ir::Para speech;
        for (auto line = lines.begin() + 1; line != lines.end(); ++line) {
            if (!speech.c.empty())
                speech.c.push_back({ ir::Break {} });
            speech.c.insert(speech.c.end(), line->begin(), line->end());
        }
        auto verse = short_speech({ speech });
        apart.push_back(verse.empty() ? ir::Block { std::move(speech) } : ir::Block { ir::Verse { std::move(verse) } });
    }
    return apart;
}

constexpr std::u32string_view quotation_marks = U"\"'“”„‟‘’‚‛«»‹›「『」』";

// “Who is there?” she asked. Or she asked, “Who is there?”
bool is_said(std::string_view line)
{
    constexpr std::u32string_view dashes = U"-–—";
    auto const text = characters_of(line);
    auto const opening = text.find_first_of(quotation_marks);
    auto const ends_with_speech = opening != text.npos && opening + 1 < text.size() && quotation_marks.contains(text.back());
    return lead_ins::ends_sentence(line) && (opening == 0 || dashes.contains(text.front()) || ends_with_speech);
}

bool is_in_quotation_marks(std::string_view line)
{
    auto const text = characters_of(line);
    return quotation_marks.contains(text.front()) && quotation_marks.contains(text.back());
}

// None when the last one runs on. A poet asks and calls out within a line, but seldom comes to a full stop there.
std::size_t sentences_in(std::string_view line)
{
    if (!lead_ins::ends_sentence(line))
        return 0;
    auto words = split(line, " "); // “Mr.” is tied to the name
    words.pop_back();
    auto const comes_to_full_stop = [](std::string_view word) { return lead_ins::ends_sentence(word) && word.find_first_of("!?") == word.npos; };
    return 1 + static_cast<std::size_t>(std::ranges::count_if(words, comes_to_full_stop));
}

// Whether a text of that width was cut behind the first of these lines: the next word would have found no room, and the sentence runs on.
bool is_cut(std::string_view line, std::string_view next, std::size_t width)
{
    auto const word = next.substr(0, next.find(' '));
    std::size_t behind_first = 0;
    return character_count(line) + 1 + character_count(word) > width && is_lower_case(next_character(word, behind_first));
}

// Lines that were ended by hand are verse, unless most of them are speeches, or they hold more sentences than lines, or most end where
// a column did. Prose that is taken for verse is only ragged, but a poem that is taken for prose has lost its lines. Where it is the
// whole text, it may hold nothing but short speeches, as “Pussy cat, pussy cat” does.
bool reads_as_verse(Lines const& lines, bool is_whole_text)
{
    constexpr std::size_t narrowest_prose = 55; // in letters
    std::vector<std::string> texts;
    std::size_t width = 0, said = 0, sentences = 0, cut = 0;
    for (auto const& line : lines) {
        auto const text = ir::plain_text(line);
        width = std::max(width, character_count(trim(text)));
        if (!trim(text).empty())
            texts.emplace_back(trim(text));
    }
    for (std::size_t i = 0; i < texts.size(); ++i) {
        said += is_said(texts[i]);
        sentences += sentences_in(texts[i]);
        cut += i + 1 < texts.size() && is_cut(texts[i], texts[i + 1], width);
    }
    auto const is_prose = sentences > texts.size() || 2 * cut > texts.size();
    auto const has_lines = texts.size() > 1; // beside a picture
    auto const is_narrow = width < narrowest_prose;
    auto const is_talk = 2 * said > texts.size() && !(is_whole_text && is_narrow && std::ranges::all_of(texts, is_in_quotation_marks));
    return has_lines && !is_talk && (is_narrow || !is_prose);
}

// “II” above a stanza is one too, however it was typed.
bool is_heading(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const text = paragraph && length_of(paragraph->c) <= longest_name ? ir::plain_text(paragraph->c) : std::string();
    auto const number = title_number::read(text);
    return std::holds_alternative<ir::Heading>(block.kind) || (number && number->title.empty());
}

bool opens_chapter(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return paragraph && paragraph->role == "first";
}

// Below a poem that is a whole chapter stands a place or a year at most.
bool is_end_of_chapter(ir::Blocks const& blocks, std::size_t place)
{
    auto const* paragraph = place + 1 == blocks.size() ? std::get_if<ir::Para>(&blocks[place].kind) : nullptr;
    return place == blocks.size() || (paragraph && length_of(paragraph->c) <= longest_name);
}

// Who speaks in a play: a name stands above a long speech, or again and again by itself.
class Speakers {
public:
    explicit Speakers(ir::Blocks const& blocks)
        : lead_ins_(blocks)
    {
        answer_one_another_ = lead_ins_.is_play() || lead_ins::answer_one_another(blocks, name_in);
        for (auto const& block : blocks)
            if (auto name = name_in(block); !name.empty())
                ++times_[std::move(name)];
    }

    bool answer_one_another() const { return answer_one_another_; }
    bool holds(ir::Block const& block) const
    {
        auto const found = times_.find(name_in(block));
        return lead_ins_.of(block) == lead_ins::LeadIn::Name || (found != times_.end() && found->second > 1);
    }

private:
    static std::string name_in(ir::Block const& block)
    {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        auto const text = std::string(lead_ins::without_direction(paragraph ? ir::plain_text(paragraph->c) : std::string()));
        auto const is_name = character_count(text) <= longest_name && !text.empty() && is_letter(characters_of(text).back());
        return is_name ? text : std::string();
    }

    lead_ins::LeadIns lead_ins_;
    std::map<std::string, int> times_ = {};
    bool answer_one_another_ = false;
};

// In a play of such speeches the short ones look like the long ones.
void find_short_speeches(ir::Blocks& blocks)
{
    Speakers const speakers(blocks);
    if (!speakers.answer_one_another())
        return;
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        if (!speakers.holds(blocks[i - 1]) || speakers.holds(blocks[i]))
            continue;
        if (auto lines = short_speech(blocks[i]); !lines.empty())
            blocks[i].kind = ir::Verse { std::move(lines) };
    }
}

}

std::optional<ir::Blocks> with_verse(ir::Blocks const& typed)
{
    if (std::ranges::all_of(typed, [](ir::Block const& block) { return stanza_of(block).empty(); }))
        return std::nullopt;
    auto const blocks = with_names_apart(typed);
    auto stanzas = stanzas_of(blocks);
    ir::Blocks found;
    auto any_found = blocks.size() > typed.size();
    for (std::size_t begin = 0, end = 0; begin < blocks.size(); begin = end) {
        ir::Verse poem;
        for (end = begin; end < blocks.size() && !stanzas[end].empty(); ++end) {
            if (end != begin)
                poem.lines.emplace_back(); // between two stanzas
            std::ranges::move(stanzas[end], std::back_inserter(poem.lines));
        }
        auto const ends_text = end == blocks.size() || is_heading(blocks[end]);
        auto const has_own_title = begin > 0 && is_heading(blocks[begin - 1]) && ends_text;
        auto const opens_story = opens_chapter(blocks[begin]) && !is_end_of_chapter(blocks, end);
        auto const fewest = has_own_title ? std::size_t { 2 } : opens_story ? fewest_at_opening
                                                                            : fewest_lines;
        auto const is_poem = poem.lines.size() >= fewest && reads_as_verse(poem.lines, has_own_title || (begin == 0 && ends_text));
        any_found |= is_poem;
        end = std::max(end, begin + 1);
        if (is_poem)
            found.push_back({ std::move(poem) });
        else
            found.insert(found.end(), blocks.begin() + static_cast<std::ptrdiff_t>(begin), blocks.begin() + static_cast<std::ptrdiff_t>(end));
    }
    if (!any_found)
        return std::nullopt;
    find_short_speeches(found);
    return found;
}

}
