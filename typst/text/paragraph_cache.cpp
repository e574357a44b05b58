#include "typst/text/paragraph_cache.hpp"

#include <functional>

namespace folvane::typst {

namespace {

// The words and the width tell nearly all paragraphs apart; the rest is left to the comparison.
std::uint64_t hash_of(Paragraph const& paragraph, double width)
{
    std::uint64_t hash = std::hash<double> {}(width);
    for (auto const& piece : paragraph.pieces)
        if (auto const* text = std::get_if<TextPiece>(&piece))
            hash = hash * 0x9e3779b97f4a7c15 + std::hash<std::string> {}(*text->text);
    return hash ^ hash >> 32;
}

constexpr std::uint64_t compiles_without_use = 8;

}

void ParagraphCache::begin_compile()
{
    auto const now = ++compiles_;
    for (auto& part : parts_) {
        std::lock_guard const guard(part.lock);
        std::erase_if(part.entries, [&](auto const& entry) { return entry.second.last_used + compiles_without_use < now; });
    }
}

std::shared_ptr<TextLines const> ParagraphCache::lines(Paragraph const& paragraph, double width, FontBook const& book, std::function<TextLines()> const& make)
{
    auto const hash = hash_of(paragraph, width);
    auto& part = parts_[hash % parts_.size()];
    auto const find = [&]() -> std::shared_ptr<TextLines const> {
        auto const [begin, end] = part.entries.equal_range(hash);
        for (auto at = begin; at != end; ++at) {
            auto& entry = at->second;
            if (entry.width != width || entry.font_book != book.number() || entry.paragraph != paragraph)
                continue;
            entry.last_used = compiles_;
            return entry.lines;
        }
        return nullptr;
    };

    {
        std::lock_guard const guard(part.lock);
        if (auto found = find())
            return found;
    }
    auto made = std::make_shared<TextLines const>(make());
    std::lock_guard const guard(part.lock);
    if (auto found = find())
        return found;
    part.entries.emplace(hash, Entry { paragraph, width, book.number(), made, compiles_ });
    return made;
}

}
