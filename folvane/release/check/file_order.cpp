// Files are read in the order of their names, where "Chapter 10" comes before "Chapter 2".
#include "base/number.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>

namespace folvane::check {

namespace {

using Sections = std::span<ir::Section const>;

// The source given is where the finding points. Both checks pass the file of the chapter or file
// named first in the message, the one that stands too early, or too late for a prologue.
Finding out_of_order(std::string const& one, std::string_view stands, std::string const& other, std::optional<std::string> const& source)
{
    return { Level::Warn, "structure", filled("{} stands {} {}.", one, stands, other),
        "Files are read in the order of their names. Drag the chapters into their order in the contents, or name the files 01, 02 and so on.", source };
}

// ---- Chapters that say their number ----

bool is_chapter(ir::Section const& section) { return section.kind == ir::SectionKind::Chapter; }

// What its title says, or else the name of its file: "Chapter 10.docx"
std::optional<std::uint32_t> chapter_number_said(ir::Section const& section)
{
    auto const file = Path(section.source.value_or("")).stem().string();
    // The title is asked first. A number that counts something other than chapters doesn't end the
    // search, so the file's name still gets its turn. A section without a source brings an empty
    // name here.
    for (auto const& text : { section.title.value_or(""), file })
        if (auto const said = title_number::read(text); said && said->counts == title_number::Counts::Chapters)
            return said->number;
    return std::nullopt;
}

// Walks the sections in reading order and returns the first misplacement it meets. With "Chapter
// 1", "Chapter 10" and "Chapter 2" from three files, the 2 finds the 10 among those before it, and
// the finding says that "Chapter 10" stands before "Chapter 2".
std::optional<Finding> chapter_out_of_order(Sections sections)
{
    auto const say = [&](ir::Section const& section, std::string_view stands, ir::Section const& other) {
        return out_of_order(quoted(section.title.value_or("")), stands, quoted(other.title.value_or("")), section.source);
    };
    struct Highest {
        std::uint32_t number;
        ir::Section const* chapter;
    };
    std::vector<Highest> rising; // of this part, each the first with its number
    ir::Section const* first_chapter = nullptr;
    for (auto const& section : sections) {
        // Numbers may begin again in each part. Without this reset, Chapter 1 of a second part
        // would be held against the last chapter of the first.
        if (ir::is_part_or_book(section.kind)) {
            rising.clear();
            first_chapter = nullptr;
        }
        // Sections of one file stand as that file has them, so only a prologue from another file
        // than the first chapter's is reported. The same holds for the numbers below.
        if (section.kind == ir::SectionKind::Prologue && first_chapter && first_chapter->source != section.source)
            return say(section, "behind", *first_chapter);
        auto const number = is_chapter(section) ? chapter_number_said(section) : std::nullopt;
        // Set for chapters without a number as well, so that a prologue behind them is still
        // noticed.
        if (is_chapter(section) && !first_chapter)
            first_chapter = &section;
        if (!number)
            continue;
        auto const greater = std::ranges::find_if(rising, [&](Highest const& before) { return before.number > *number; });
        if (greater != rising.end() && greater->chapter->source != section.source)
            return say(*greater->chapter, "before", section);
        rising.push_back({ *number, &section });
    }
    return std::nullopt;
}

// ---- Files that count ----

struct Counted {
    std::uint64_t number;
    Path file;
};
using Series = std::map<std::string, std::vector<Counted>>; // by what stands before the number: "manuscript/Chapter (" of "manuscript/Chapter (10).md"

// A number in letters ("IX", "Ten") counts where the file has none in digits. Folders count, too.
void add_numbers(Path const& file, Series& series)
{
    constexpr std::string_view digits = "0123456789";
    // The extension is left out, so its digits never count, and "Chapter 1.md" and "Chapter
    // 2.docx" fall into one series. Folder and stem have to be declared before name, which is
    // joined from them.
    auto const folder = file.parent_path().string() + "/", stem = file.stem().string(), name = folder + stem;
    // Each run of digits gives one entry, under all the text before it. "Part 1/Chapter 10" is
    // entered as 1 under "Part " and as 10 under "Part 1/Chapter ".
    for (auto at = name.find_first_of(digits); at != name.npos;) {
        // When the digits reach the end of the name, the search gives npos. The smaller value is
        // then the name's size, which keeps the length right and lets the next search end the
        // loop.
        auto const end = std::min(name.find_first_not_of(digits, at), name.size());
        if (auto const number = read_unsigned(std::string_view(name).substr(at, end - at)))
            series[name.substr(0, at)].push_back({ *number, file });
        at = name.find_first_of(digits, end);
    }
    // Only digits in the stem prevent this; those of a folder don't. Such files share the bare
    // folder as their key, so "One", "Two" and "Three" in one folder make one series.
    if (stem.find_first_of(digits) == stem.npos)
        if (auto const said = title_number::read(stem))
            series[folder].push_back({ said->number, file });
}

// Titles may begin with a number, too: "7 Brides", "12 May".
bool count_on(std::vector<Counted> const& files)
{
    constexpr std::size_t fewest = 3;
    // A set, because two files with the same number say no more about a count than one does.
    std::set<std::uint64_t> numbers;
    for (auto const& file : files)
        numbers.insert(file.number);
    // More than half of the numbers between the lowest and the highest must be there. 1, 2 and 4
    // pass, as 6 is more than 4; 2, 7 and 12 fail, as 6 is not more than 11. The test for the
    // fewest comes first, since an empty set has no first or last number to read.
    return numbers.size() >= fewest && 2 * numbers.size() > *numbers.rbegin() - *numbers.begin() + 1;
}

// Markdown files, then Word documents: a book may have a pattern for each.
bool stand_by_format(std::vector<Path> const& files)
{
    // Holds one entry for each unbroken run of an extension. Runs of md and docx give two entries
    // and two distinct ones, so the files stand by format. With md, docx and md again there are
    // three entries but two distinct ones, and they don't.
    std::vector<Path> formats;
    for (auto const& file : files)
        if (formats.empty() || formats.back() != file.extension())
            formats.push_back(file.extension());
    return std::set(formats.begin(), formats.end()).size() == formats.size();
}

std::optional<Finding> file_out_of_order(Sections sections)
{
    // Neighbouring sections of one file count as one file here, and sections without a source are
    // passed over.
    std::vector<Path> files;
    for (auto const& section : sections)
        if (section.source && (files.empty() || files.back() != *section.source))
            files.emplace_back(*section.source);
    Series series;
    for (auto const& file : files)
        add_numbers(file, series);

    // Where neither name nor format brought them there, the author did.
    auto const by_format = stand_by_format(files);
    // True when sorting explains why the first file precedes the second: its path is smaller, as
    // "Chapter 10.md" is smaller than "Chapter 2.md", or the files stand in blocks by format and
    // these two differ in it.
    auto const came_by_name = [&](Path const& first, Path const& second) { return first < second || (by_format && first.extension() != second.extension()); };
    for (auto const& counted : series | std::views::values | std::views::filter(count_on))
        for (auto late = counted.begin(); late != counted.end(); ++late) {
            // Each series keeps the reading order, so everything before late has been read before
            // it. In the order 1, 10, 2 to 9, the 2 finds the 10. The search stops at late, so
            // getting late back means that nothing was found.
            auto const early = std::find_if(counted.begin(), late, [&](Counted const& before) { return before.number > late->number && came_by_name(before.file, late->file); });
            if (early != late)
                return out_of_order(early->file.string(), "before", late->file.string(), early->file.string());
        }
    return std::nullopt;
}

}

void check_order(ir::Book const& book, Findings& found)
{
    // Not used by name below, but it lives to the end of the function, across both checks that
    // call title_number::read. A nameless temporary would be gone after this line.
    title_number::InTextOf const text(book.meta.language);
    // At most one finding is reported for a book. File names are looked at only when the chapters'
    // own numbers show nothing wrong.
    auto finding = chapter_out_of_order(book.sections);
    auto const begins_book = [](ir::Section const& section) { return section.kind == ir::SectionKind::Book; };
    for (Sections rest(book.sections); !finding && !rest.empty();) { // each book of a set has its own files
        // The search begins one behind the start, because a stretch may itself open with a Book
        // section. Finding that one would give an empty stretch, and the loop would never move on.
        // The loop's condition makes sure that there is a first element to step over.
        auto const end = std::find_if(rest.begin() + 1, rest.end(), begins_book);
        finding = file_out_of_order({ rest.begin(), end });
        rest = { end, rest.end() };
    }
    if (finding)
        found.push_back(*std::move(finding));
}

}
