#include "folvane/typed_poems.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/styled_text.hpp"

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

bool is_short(ir::Inlines const& line) { return character_count(ir::plain_text(line)) <= longest_line; }

// None for a paragraph of prose.
Lines stanza_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph || !ends_lines(paragraph->c))
        return {};
    auto lines = lines_of(*paragraph);
    return lines.size() > 1 && std::ranges::all_of(lines, is_short) ? lines : Lines();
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
        return paragraph && is_short(paragraph->c) && !names_poet(*paragraph);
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

// Talk and prose may have line ends typed by hand as well. But in a poem that is a whole text people may talk.
bool reads_as_verse(Lines const& lines, bool is_whole_text)
{
    constexpr std::size_t longest = 90, usual = 70; // in letters
    constexpr std::size_t narrowest_column = 55; // to which somebody would cut a text
    constexpr std::u32string_view quotation_marks = U"\"“”„«»";
    std::size_t count = 0, letters = 0, most = 0, said = 0;
    std::vector<std::u32string> texts;
    for (auto const& line : lines) {
        auto text = characters_of(trim(ir::plain_text(line)));
        if (text.empty())
            continue;
        ++count;
        letters += text.size();
        most = std::max(most, text.size());
        auto const opening = text.find_first_of(quotation_marks); // a quoted verse has its marks in the first line and the last
        said += std::u32string_view(U"–—").contains(text.front()) || (opening != text.npos && text.find_first_of(quotation_marks, opening + 1) != text.npos);
        texts.push_back(std::move(text));
    }
    // In a column the next word would have found no room.
    auto fills_column = most >= narrowest_column;
    for (std::size_t i = 0; i + 1 < texts.size() && fills_column; ++i)
        fills_column = texts[i].size() + 1 + std::min(texts[i + 1].find(U' '), texts[i + 1].size()) > most;
    return most <= longest && letters <= usual * count && (is_whole_text || 4 * said < count) && !fills_column;
}

bool is_heading(ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); }

bool opens_chapter(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return paragraph && paragraph->role == "first";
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
        auto const fewest = has_own_title ? std::size_t { 2 } : opens_chapter(blocks[begin]) ? fewest_at_opening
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
