/*
 * Keeps broken paragraphs in many parts, each with its own lock, and picks the part by a hash of
 * content and width. The hash only narrows the search; a full comparison decides. Each hit stamps
 * its entry with the current count of settings, and begin_compile raises that count and drops what
 * has fallen behind.
 */
#include "typst/text/paragraph_cache.hpp"

#include <algorithm>
#include <functional>

namespace folvane::typst {

namespace {

// Words, styles, boxes and the width tell nearly all paragraphs apart; the rest is left to the comparison.
std::uint64_t hash_of(Paragraph const& paragraph, double width)
{
    std::uint64_t hash = 0;
    auto const add = [&]<typename Part>(Part const& part) { hash = (hash + std::hash<Part> {}(part)) * 0x9e3779b97f4a7c15; };
    add(width);
    add(paragraph.first_line_indent);
    add(paragraph.alignment);
    for (auto const& piece : paragraph.pieces) {
        add(piece.index());
        if (auto const* text = std::get_if<TextPiece>(&piece))
            add(*text->text), add(text->style);
        else if (auto const* inset = std::get_if<Inset>(&piece))
            add(inset->frame);
    }
    // Multiplying carries differences upwards, but the part is chosen by the lowest six bits, so
    // the upper half is folded down.
    return hash ^ hash >> 32;
}

constexpr std::uint64_t books_without_use = 8;

}

void ParagraphCache::begin_compile(std::size_t source_size)
{
    {
        std::lock_guard const guard(clock_lock_);
        longest_source_ = std::max(longest_source_, source_size);
        set_since_ += source_size;
        // After a book of 100 bytes, chapters of 40 bring the sum to 40, 80 and 120: only the
        // third counts as a setting.
        if (set_since_ < longest_source_)
            return;
        set_since_ = 0;
    }
    auto const now = ++books_;
    for (auto& part : parts_) {
        std::lock_guard const guard(part.lock);
        // An entry last used in setting 3 survives setting 11 and goes in 12.
        std::erase_if(part.entries, [&](auto const& entry) { return entry.second.last_used + books_without_use < now; });
    }
}

std::shared_ptr<BrokenParagraph const> ParagraphCache::lines(
    Paragraph const& paragraph, double width, FontBook const& book, std::function<BrokenParagraph()> const& make)
{
    auto const hash = hash_of(paragraph, width);
    auto& part = parts_[hash % parts_.size()];
    // Needs the part's lock, as it walks the entries and also writes last_used.
    auto const find = [&]() -> std::shared_ptr<BrokenParagraph const> {
        auto const [begin, end] = part.entries.equal_range(hash);
        for (auto at = begin; at != end; ++at) {
            auto& entry = at->second;
            if (entry.width != width || entry.font_book != book.number() || entry.paragraph != paragraph)
                continue;
            entry.last_used = books_;
            return entry.lines;
        }
        return nullptr;
    };

    {
        std::lock_guard const guard(part.lock);
        if (auto found = find())
            return found;
    }
    auto made = std::make_shared<BrokenParagraph const>(make());
    std::lock_guard const guard(part.lock);
    if (auto found = find())
        return found;
    part.entries.emplace(hash, Entry { paragraph, width, book.number(), made, books_ });
    return made;
}

}
