/*
 * Puts the sections of an edited copy back into the order and the chapters in which they went out.
 * Sections of both sides are collected and paired by heading and shared text; then one misplaced
 * section at a time is cut from its row of places and inserted where its counterpart stood. Only
 * the rows change: the parts of the copy stay as they are, so a place means the same before and
 * after. Each section that was put back is reported with what preceded it in the copy.
 */
#include "folvane/versions/proposals/sections.hpp"

#include "base/hash.hpp"
#include "folvane/render/markdown.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <span>

namespace folvane::proposals {

namespace {

// A chapter's own heading is a Title and gives null here, so that only subheadings open sections.
ir::Heading const* heading_in(Part const& part)
{
    return part.kind == Part::Kind::Other ? std::get_if<ir::Heading>(&part.block->kind) : nullptr;
}

// From its heading to the next one that is no smaller.
std::span<std::size_t const> section_at(Parts const& parts, Places const& row, std::size_t first)
{
    // The place at `first` must hold a subheading, or this reads through null. A lower level is a
    // greater heading: in a row with levels 2, text, 3, text, 2, the section at 0 takes four
    // places and the one at 2 takes two. The result is a view into the row and ends with any
    // change to it.
    auto const level = heading_in(parts[row[first]])->level;
    auto const ends = [&](std::size_t place) {
        auto const* heading = heading_in(parts[place]);
        return parts[place].kind == Part::Kind::Title || (heading && heading->level <= level);
    };
    auto end = first + 1;
    while (end < row.size() && !ends(row[end]))
        ++end;
    return std::span(row).subspan(first, end - first);
}

struct Section {
    std::size_t row, heading; // its place
    std::set<std::uint64_t> says = {}; // but for the heading
};

// Sections nest: what stands below a smaller heading counts for that section and for the greater
// one around it.
std::vector<Section> sections_of(Side const& side, std::vector<Places> const& rows)
{
    std::vector<Section> sections;
    for (std::size_t row = 0; row < rows.size(); ++row) {
        for (std::size_t at = 0; at < rows[row].size(); ++at) {
            if (!heading_in(side.parts[rows[row][at]]))
                continue;
            auto& section = sections.emplace_back(row, rows[row][at]);
            for (auto const place : section_at(side.parts, rows[row], at).subspan(1))
                section.says.insert(side.forms[place]);
        }
    }
    return sections;
}

// Refers into the two lists of sections, which must outlive the pairs and not grow meanwhile.
struct Pair {
    Section const &sent, &copy;
    std::uint8_t level;
};

// Those with one heading that have most of their text in common. Every recipe has its “Ingredients”.
std::vector<Pair> paired(Side const& sent, std::vector<Section> const& earlier, Side const& copy, std::vector<Section> const& later,
    std::vector<Places> const& now)
{
    std::multimap<std::uint64_t, Section const*> by_heading;
    for (auto const& section : later)
        by_heading.emplace(copy.forms[section.heading], &section);
    std::vector<Pair> pairs;
    std::set<Section const*> taken;
    for (auto const& section : earlier) {
        if (now[section.row].empty()) // a chapter that is cut whole, but for this
            continue;
        Section const* best = nullptr;
        std::ptrdiff_t most = 0;
        auto const [first, end] = by_heading.equal_range(sent.forms[section.heading]);
        for (auto other = first; other != end; ++other) {
            auto const shared = std::ranges::count_if(section.says, [&](std::uint64_t form) { return other->second->says.contains(form); });
            // At least half of the earlier section's distinct forms must be found again: of five,
            // three will do and two won't (2 * 2 < 5). As `most` starts at 0, a heading with
            // nothing below it is never paired. Among equals the first in the copy wins, and no
            // section of the copy is given twice.
            if (shared <= most || shared * 2 < std::ssize(section.says) || taken.contains(other->second))
                continue;
            most = shared;
            best = other->second;
        }
        if (!best)
            continue;
        taken.insert(best);
        pairs.push_back({ section, *best, heading_in(sent.parts[section.heading])->level });
    }
    return pairs;
}

// Steps back over parts without words. If it reaches the start of the list without finding any,
// there are none.
std::optional<std::size_t> words_before(Parts const& parts, std::size_t place)
{
    while (place > 0 && parts[--place].kind == Part::Kind::Other) { }
    return parts[place].kind == Part::Kind::Other ? std::nullopt : std::optional(place);
}

}

Side::Side(Parts of, import::typography::Typography typography)
    : parts(std::move(of))
{
    std::ranges::transform(parts, std::back_inserter(keys), &Part::key);
    // The key of an Other is its kind alone, which would make all subheadings equal; hashing its
    // Markdown tells them apart.
    std::ranges::transform(parts, std::back_inserter(forms), [](Part const& part) {
        return part.kind == Part::Kind::Other ? fnv1a_64(render::markdown::blocks_to_markdown({ *part.block })) : part.key;
    });
    // Hashed without the "# " of a title, so that it equals the key of a paragraph with the same
    // words.
    std::ranges::transform(parts, std::back_inserter(headings), [&](Part const& part) {
        return heading_in(part) ? std::optional(fnv1a_64(text_of(*part.block, typography))) : std::nullopt;
    });
}

std::vector<MovedSection> keep_sections_in_place(Side const& sent, std::vector<Places> const& was, Side const& copy, std::vector<Places>& now)
{
    auto const earlier = sections_of(sent, was), later = sections_of(copy, now);
    auto const pairs = paired(sent, earlier, copy, later, now);
    std::vector<MovedSection> moved;
    // One section is moved in each turn, and there are no more turns than pairs, so the loop ends
    // in any case.
    for (auto turns = pairs.size(); turns-- > 0;) {
        // Worked out anew in each turn, since the last move has shifted places within the rows.
        std::vector<std::pair<std::size_t, std::size_t>> found(copy.parts.size()); // the row of each place, and where it is in that
        std::vector<std::size_t> order(copy.parts.size());
        std::size_t count = 0;
        for (std::size_t row = 0; row < now.size(); ++row) {
            for (std::size_t at = 0; at < now[row].size(); ++at) {
                found[now[row][at]] = { row, at };
                order[now[row][at]] = count++;
            }
        }
        std::vector<diff::SectionPair> places;
        for (std::size_t pair = 0; pair < pairs.size(); ++pair)
            places.push_back({ pair, order[pairs[pair].copy.heading] });
        auto const elsewhere = diff::moved_among(places);
        if (elsewhere.empty())
            break;
        // The greatest heading first: what stands below it goes along.
        auto const next = std::ranges::min_element(elsewhere, {}, [&](diff::SectionPair const& one) { return pairs[one.before].level; })->before;
        auto const& [section, in_copy, level] = pairs[next];
        // The pairs are in the order of the book that went out, so this is the next section there
        // that is no smaller and stands in the right chapter already. If B went out between A and
        // C, and B is to be moved, it goes before the heading of C. Without such a section it goes
        // to the end of the row.
        auto const behind = std::find_if(pairs.begin() + std::ptrdiff_t(next) + 1, pairs.end(), [&](Pair const& other) {
            return other.sent.row == section.row && other.level <= level && found[other.copy.heading].first == section.row;
        });
        auto const [from, first] = found[in_copy.heading];
        auto const span = section_at(copy.parts, now[from], first);
        // Copied before the erase, which would leave the span pointing at other places.
        Places const own(span.begin(), span.end());
        auto const before = behind == pairs.end() ? std::nullopt : std::optional(behind->copy.heading);
        now[from].erase(now[from].begin() + std::ptrdiff_t(first), now[from].begin() + std::ptrdiff_t(first + own.size()));
        auto& row = now[section.row];
        // Looked up only after the erase, since both may concern the same row. The heading can't
        // have been cut along with the section, because one that is no smaller ends it.
        row.insert(before ? std::ranges::find(row, *before) : row.end(), own.begin(), own.end());
        moved.push_back({ in_copy.heading, words_before(copy.parts, in_copy.heading) });
    }
    return moved;
}

}
