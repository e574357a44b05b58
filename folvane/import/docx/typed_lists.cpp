// Lists that the author typed by hand, and speech that Word took for a list.
#include "folvane/import/docx/guesses.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"

#include <algorithm>
#include <set>

namespace folvane::import::docx {

namespace {

struct Marker {
    std::size_t length; // in bytes of the plain text, with the white space before it
    bool ordered = false;
    std::optional<std::int64_t> number = {}; // none when it is too large
};

bool begins_with_white_space(std::string_view text) { return trim_start(text).size() != text.size(); }

// "1 cup of flour", "1 1/2 cups", "2 ½ cups"
bool begins_with_quantity(std::string_view behind_digits)
{
    auto const rest = trim_start(behind_digits);
    std::size_t at = 0;
    auto const first = rest.empty() ? U' ' : next_character(rest, at);
    return is_lower_case(first) || !is_letter_or_digit(first) || (first >= U'0' && first <= U'9') || std::u32string_view(U"¼½¾⅓⅔⅛⅜⅝⅞").contains(first);
}

std::optional<Marker> marker_of(std::string_view text)
{
    auto const line = trim_start(text);
    auto const indent = text.size() - line.size();
    for (std::string_view const bullet : { "•", "⁃", "▪", "◦" })
        if (line.starts_with(bullet) && begins_with_white_space(line.substr(bullet.size())))
            return Marker { indent + bullet.size() };

    auto const digits = line.substr(0, line.find_first_not_of("0123456789"));
    auto rest = line.substr(digits.size());
    auto const has_sign = rest.starts_with('.') || rest.starts_with(')');
    rest.remove_prefix(has_sign);
    auto const is_set_off = has_sign ? rest.starts_with(' ') || rest.starts_with('\t') || rest.starts_with("\u00A0") : begins_with_white_space(rest);
    if (digits.empty() || !is_set_off || (!has_sign && begins_with_quantity(rest)))
        return std::nullopt;
    return Marker { text.size() - rest.size(), true, read_integer(digits) };
}

// A marker with nothing behind it makes no item.
std::optional<Marker> item_marker(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const text = paragraph ? ir::plain_text(paragraph->c) : "";
    auto const marker = marker_of(text);
    return marker && !trim(std::string_view(text).substr(marker->length)).empty() ? marker : std::nullopt;
}

void drop_leading_text(ir::Inlines& inlines, std::size_t& bytes)
{
    for (auto& run : inlines) {
        if (auto* content = content_of(run))
            drop_leading_text(*content, bytes);
        else if (auto* text = std::get_if<ir::Str>(&run.kind)) {
            auto const dropped = std::min(bytes, text->v.size());
            text->v.erase(0, dropped);
            bytes -= dropped;
        } else if (bytes > 0 && std::holds_alternative<ir::Break>(run.kind))
            --bytes;
    }
}

// Tells whether it has met something else.
bool drop_leading_white_space(ir::Inlines& inlines)
{
    return std::ranges::any_of(inlines, [](ir::Inline& run) {
        if (auto* content = content_of(run))
            return drop_leading_white_space(*content);
        auto* text = std::get_if<ir::Str>(&run.kind);
        if (text)
            text->v = std::string(trim_start(text->v));
        return !text || !text->v.empty();
    });
}

ir::Blocks typed_list_item(ir::Block paragraph, Marker marker)
{
    auto& inlines = std::get<ir::Para>(paragraph.kind).c;
    drop_leading_text(inlines, marker.length);
    drop_leading_white_space(inlines);
    drop_empty_inlines(inlines);
    ir::Blocks item;
    item.push_back(std::move(paragraph));
    return item;
}

// Of the items of one kind that the blocks begin with.
std::vector<Marker> leading_markers(std::span<ir::Block const> blocks)
{
    std::vector<Marker> markers;
    for (auto const& block : blocks) {
        auto const marker = item_marker(block);
        if (!marker || (!markers.empty() && marker->ordered != markers.front().ordered))
            break;
        markers.push_back(*marker);
    }
    return markers;
}

bool are_a_list(std::span<Marker const> markers)
{
    for (std::size_t i = 0; i < markers.size(); ++i)
        if (markers[i].number && *markers[i].number - static_cast<std::int64_t>(i) != markers.front().number.value_or(1))
            return false;
    return markers.size() >= 2;
}

}

std::uint64_t guess_typed_lists(ir::Blocks& blocks)
{
    std::uint64_t made = 0;
    ir::Blocks rebuilt;
    rebuilt.reserve(blocks.size());
    for (std::span rest = blocks; !rest.empty();) {
        auto const markers = leading_markers(rest);
        auto const taken = rest.first(std::max<std::size_t>(markers.size(), 1));
        rest = rest.subspan(taken.size());
        if (!are_a_list(markers)) {
            std::ranges::move(taken, std::back_inserter(rebuilt));
            continue;
        }
        ir::List list { markers.front().ordered, markers.front().number.value_or(1) };
        for (std::size_t i = 0; i < taken.size(); ++i)
            list.items.push_back(typed_list_item(std::move(taken[i]), markers[i]));
        rebuilt.push_back({ std::move(list) });
        ++made;
    }
    blocks = std::move(rebuilt);
    return made;
}

// Who types "- " at the beginning of a line gets a list from Word. What people say ends like a sentence, and some of it asks or
// exclaims, but not all: advice hardly does, and a questionnaire does nothing else.
void part_speech_from_lists(Draft& draft)
{
    constexpr std::string_view dashes[] = { "-", "–", "—" };
    std::set<std::size_t> spoken;
    std::ptrdiff_t lines = 0, exclaimed = 0;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const* list = std::get_if<ir::List>(&draft.blocks[i].kind);
        if (!list || std::ranges::find(dashes, draft.standings[i].list_sign) == std::end(dashes))
            continue;
        auto const count_ends = [&](std::u32string_view ends) {
            return std::ranges::count_if(list->items, [&](ir::Blocks const& item) { return ends_with_any(paragraph_text(item.front()).value_or(""), ends); });
        };
        if (2 * count_ends(U".?!…,:»”\"") <= std::ssize(list->items))
            continue;
        spoken.insert(i);
        lines += std::ssize(list->items);
        exclaimed += count_ends(U"?!…");
    }
    if (spoken.empty() || 10 * exclaimed < lines || 5 * exclaimed > 4 * lines)
        return;

    Draft parted({}, {});
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto& standing = draft.standings[i];
        if (!spoken.contains(i)) {
            parted.add(std::move(draft.blocks[i]), std::move(standing));
            continue;
        }
        for (auto& item : std::get<ir::List>(draft.blocks[i].kind).items) {
            auto& inlines = std::get<ir::Para>(item.front().kind).c;
            inlines.insert(inlines.begin(), { ir::Str { standing.list_sign + " " } });
            parted.add(std::move(item.front()), {});
        }
    }
    draft = std::move(parted);
}

}
