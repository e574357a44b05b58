// Pictures that are not there, and pictures without words for a reader who can't see them.
#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/walks.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

bool is_missing(Path const& folder, std::string const& source)
{
    // Web addresses and pictures written into the text name no file and are not missing in this
    // sense; find_missing reports them separately. An absolute source replaces the folder when the
    // two are joined.
    return ir::names_a_file(source) && !files::is_file(folder / source);
}

// The path stays as the chapter has it: the fix looks for that text.
void find_missing(ir::Book const& book, Design const& design, Path const& folder, Findings& found)
{
    // The binary search below needs these in the order of their paths. In any other order it could
    // overlook one and give the hint for an ordinary figure.
    auto const openings = opening_pictures(book.sections, design);
    auto const say = [&](std::string const& path, std::optional<std::string> const& source, std::optional<std::string> const& fix) {
        // The hint tells what the book will look like without the picture. The logo is tested
        // first, then the chapter openings, and whatever is left is a figure in the text.
        auto const* hint = path == book.meta.imprint_logo ? "The title page is set without it, silently."
            : std::ranges::binary_search(openings, path, {}, &OpeningPicture::path)
            ? "The chapter opening is set without it, silently, on every chapter that asks for it."
            : "The figure and its caption are dropped from the book, silently.";
        found.push_back({ .level = Level::Error, .where = "figures", .message = "Image not found: " + path, .hint = hint, .source = source, .fix = fix });
    };

    for (auto const& section : book.sections) {
        std::vector<std::string> paths;
        ir::collect_picture_sources(section.blocks, paths);
        // A path falls into one of three cases: a file that is missing, a file that is there, or
        // no file at all. An empty path is passed over. A picture written into the chapter can be
        // very long, so the message is cut to 60 characters, counted as characters so that none is
        // split.
        for (auto const& path : paths)
            if (is_missing(folder, path))
                say(path, section.source, std::nullopt);
            else if (!ir::names_a_file(path) && !path.empty())
                found.push_back({
                    .level = Level::Error,
                    .where = "figures",
                    .message = "Image without a file: " + text_of(characters_of(path).substr(0, 60)),
                    .hint = "It lies on the web, or is written into the chapter, and is in neither book. Save it beside the chapter, and put it in from there.",
                    .source = section.source,
                    .fix = "",
                });
    }
    // Openings don't have to stand in any chapter's blocks, so they are checked on their own. One
    // that the design names carries the design's key as its fix.
    for (auto const& opening : openings)
        if (is_missing(folder, opening.path))
            say(opening.path, opening.source, opening.design_key ? "design:" + *opening.design_key : "");
}

void find_faulty(ir::Book const& book, Design const& design, Path const& folder, Findings& found)
{
    using picture_faults::Edition;
    // Both editions are examined, and a fault that the screen edition shares with print is listed
    // once. The print faults come first.
    auto faults = picture_faults::find(book, design, folder, Edition::Print);
    for (auto& fault : picture_faults::find(book, design, folder, Edition::Screen)) {
        if (std::ranges::count(faults, fault) == 0)
            faults.push_back(std::move(fault));
    }
    // The names are bound by position, so they must follow the order of the fault's members. They
    // are references, which lets the texts be moved out of the local list.
    for (auto& [message, hint, source, is_refused] : faults)
        found.push_back({ .level = is_refused ? Level::Error : Level::Warn, .where = "figures", .message = std::move(message), .hint = std::move(hint), .source = std::move(source), .fix = "" });
}

void find_wordless(ir::Book const& book, Findings& found)
{
    auto const pictures = block_pictures(book.sections);
    // Alt text of nothing but spaces counts as none, since a screen reader has nothing to say for
    // it. All such pictures share one warning with their number.
    auto const wordless = std::ranges::count_if(pictures, [](BlockPicture const& picture) { return trim(picture.alt).empty(); });
    if (wordless > 0)
        found.push_back({ Level::Warn, "figures", filled("{} of {} image(s) have no alt text.", wordless, pictures.size()),
            "A reader using a screen reader is told nothing about them, and some stores check." });
}

}

// The three checks don't depend on each other, and a fault in one doesn't stop the next. Their
// order is only that of the findings.
void check_pictures(ir::Book const& book, Design const& design, Path const& folder, Findings& found)
{
    find_missing(book, design, folder, found);
    find_faulty(book, design, folder, found);
    find_wordless(book, found);
}

}
