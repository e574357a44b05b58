/*
 * Gathers the texts and pictures of a book from its nested blocks. One recursive walk carries the
 * traversal: callers hand it a lambda that picks out the kinds of block they want, and results
 * come in reading order, as a block is visited before what lies in it. Pictures above openings
 * take another path, since they belong to sections: they come from the section itself or, failing
 * that, from the design, and are then sorted and stripped of duplicates.
 */
#include "folvane/release/check/walks.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

// A list item is itself a run of blocks, so it goes through the same recursion as a quotation.
// What the walk doesn't enter, a visitor has to enter by itself.
void walk(ir::Blocks const& blocks, std::function<void(ir::Block const&)> const& visit)
{
    for (auto const& block : blocks) {
        visit(block);
        if (auto const* quote = std::get_if<ir::BlockQuote>(&block.kind))
            walk(quote->blocks, visit);
        else if (auto const* list = std::get_if<ir::List>(&block.kind))
            for (auto const& item : list->items)
                walk(item, visit);
    }
}

// A picture in a line keeps its place, and so does “Figure 2”, or the spaces around them would count as a run.
std::string text_of_line(ir::Inlines const& line)
{
    // True for a picture and for a link with no words of its own, both of which would add nothing
    // to the plain text.
    auto const is_without_words = [](ir::Inline const& part) {
        auto const* link = std::get_if<ir::Link>(&part.kind);
        return std::holds_alternative<ir::InlineImage>(part.kind) || (link && link->c.empty());
    };
    if (std::ranges::none_of(line, is_without_words))
        return ir::plain_text(line);
    auto marked = line;
    // With U+FFFC in its place, "see ", a picture and " here" have one character between the two
    // spaces. Without it the spaces would touch.
    std::ranges::replace_if(marked, is_without_words, ir::Inline { ir::Str { "\ufffc" } });
    return ir::plain_text(marked);
}

void add_plate_sources(ir::Blocks const& blocks, std::set<std::string>& sources)
{
    // The walk stops at an aside, so the visitor starts a new one inside it. That also finds a
    // plate in an aside within a quotation within another aside.
    walk(blocks, [&](ir::Block const& block) {
        if (auto const* plate = std::get_if<ir::Plate>(&block.kind))
            sources.insert(plate->src);
        else if (auto const* aside = std::get_if<ir::Aside>(&block.kind))
            add_plate_sources(aside->blocks, sources);
    });
}

OpeningPicture opening_picture(ir::Section const& section, Design const& design)
{
    std::string const level(ir::opening_word(section.kind));
    if (section.image)
        return { .path = *section.image, .level = level, .source = section.source };
    // A book opening borrows the picture of parts only while the design has no value at
    // "book.image". The level stays "book" even then, but the key becomes "part.image", so that it
    // names the setting the path was read from.
    auto const takes_that_of_parts = section.kind == ir::SectionKind::Book && !theme::value_at_path(design, "book.image");
    auto const key = takes_that_of_parts ? "part.image" : level + ".image";
    return { .path = std::string(theme::text(design, key)), .level = level, .design_key = key };
}

}

std::vector<std::string> paragraph_texts(ir::Blocks const& blocks)
{
    std::vector<std::string> texts;
    walk(blocks, [&](ir::Block const& block) {
        if (auto const* para = std::get_if<ir::Para>(&block.kind))
            texts.push_back(text_of_line(para->c));
        else if (auto const* heading = std::get_if<ir::Heading>(&block.kind))
            texts.push_back(text_of_line(heading->c));
        else if (auto const* verse = std::get_if<ir::Verse>(&block.kind))
            for (auto const& line : verse->lines)
                texts.push_back(text_of_line(line));
    });
    return texts;
}

std::vector<BlockPicture> block_pictures(std::span<ir::Section const> sections)
{
    std::vector<BlockPicture> pictures;
    for (auto const& section : sections)
        walk(section.blocks, [&](ir::Block const& block) {
            if (auto const* image = std::get_if<ir::Image>(&block.kind))
                pictures.push_back({ image->src, image->alt });
            else if (auto const* plate = std::get_if<ir::Plate>(&block.kind))
                pictures.push_back({ plate->src, plate->alt });
        });
    return pictures;
}

std::set<std::string> plate_sources(std::span<ir::Section const> sections)
{
    std::set<std::string> sources;
    for (auto const& section : sections)
        add_plate_sources(section.blocks, sources);
    return sources;
}

std::vector<OpeningPicture> opening_pictures(std::span<ir::Section const> sections, Design const& design)
{
    std::vector<OpeningPicture> pictures;
    // An opening without a picture comes back with an empty path and is dropped here.
    for (auto const& section : sections)
        if (auto picture = opening_picture(section, design); !picture.path.empty())
            pictures.push_back(std::move(picture));

    auto const path_and_level = [](OpeningPicture const& picture) { return std::tie(picture.path, picture.level); };
    // Sorting brings equal pairs of path and level together, as unique only compares neighbours.
    // Because the sort is stable, the first opening in the book survives with its source or design
    // key. One path used for a part and a chapter stays twice.
    std::ranges::stable_sort(pictures, {}, path_and_level);
    pictures.erase(std::ranges::unique(pictures, {}, path_and_level).begin(), pictures.end());
    return pictures;
}

}
