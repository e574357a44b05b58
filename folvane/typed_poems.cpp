#include "folvane/typed_poems.hpp"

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

// None for a paragraph of prose.
Lines stanza_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (!paragraph || !ends_lines(paragraph->c))
        return {};
    auto lines = lines_of(*paragraph);
    auto const is_short = [](ir::Inlines const& line) { return character_count(ir::plain_text(line)) <= longest_line; };
    return lines.size() > 1 && std::ranges::all_of(lines, is_short) ? lines : Lines();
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
        for (auto const& block : blocks)
            if (auto name = name_in(block); !name.empty())
                ++times_[std::move(name)];
    }

    bool holds(ir::Block const& block) const
    {
        auto const found = times_.find(name_in(block));
        return lead_ins_.of(block) == lead_ins::LeadIn::Name || (found != times_.end() && found->second > 1);
    }

private:
    static std::string name_in(ir::Block const& block)
    {
        constexpr std::size_t longest_name = 40;
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        auto const text = std::string(lead_ins::without_direction(paragraph ? ir::plain_text(paragraph->c) : std::string()));
        auto const is_name = character_count(text) <= longest_name && !text.empty() && is_letter(characters_of(text).back());
        return is_name ? text : std::string();
    }

    lead_ins::LeadIns lead_ins_;
    std::map<std::string, int> times_ = {};
};

// In a play of such speeches the short ones look like the long ones.
void find_short_speeches(ir::Blocks& blocks)
{
    Speakers const speakers(blocks);
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        auto const* paragraph = std::get_if<ir::Para>(&blocks[i].kind);
        if (!paragraph || !speakers.holds(blocks[i - 1]) || speakers.holds(blocks[i]))
            continue;
        auto lines = stanza_of(blocks[i]);
        if (lines.empty() && character_count(ir::plain_text(paragraph->c)) <= longest_short_speech)
            lines = lines_of(*paragraph);
        if (!lines.empty())
            blocks[i].kind = ir::Verse { std::move(lines) };
    }
}

}

std::optional<ir::Blocks> with_verse(ir::Blocks const& blocks)
{
    if (std::ranges::all_of(blocks, [](ir::Block const& block) { return stanza_of(block).empty(); }))
        return std::nullopt;
    ir::Blocks found;
    auto any_poem = false;
    for (auto block = blocks.begin(); block != blocks.end();) {
        ir::Verse poem;
        auto end = block;
        for (; end != blocks.end(); ++end) {
            auto stanza = stanza_of(*end);
            if (stanza.empty())
                break;
            if (end != block)
                poem.lines.emplace_back(); // between two stanzas
            std::ranges::move(stanza, std::back_inserter(poem.lines));
        }
        auto const has_own_title = block != blocks.begin() && is_heading(*std::prev(block)) && (end == blocks.end() || is_heading(*end));
        auto const fewest = has_own_title ? std::size_t { 2 } : opens_chapter(*block) ? fewest_at_opening
                                                                                      : fewest_lines;
        auto const is_poem = poem.lines.size() >= fewest;
        any_poem |= is_poem;
        if (end == block)
            ++end;
        if (is_poem)
            found.push_back({ std::move(poem) });
        else
            found.insert(found.end(), block, end);
        block = end;
    }
    if (!any_poem)
        return std::nullopt;
    find_short_speeches(found);
    return found;
}

}
