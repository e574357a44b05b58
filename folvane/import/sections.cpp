/*
 * Cuts a run of blocks into the sections of a book and decides what each of them is. classify
 * hands the blocks in order to a Cutter, which begins a section at each heading down to the split
 * level and first takes the kind from the heading. Only when all sections are there does finish
 * compare their lengths and places, with those of the neighbours, and turn some supposed pages
 * into chapters. Overlong contents are split after that, and ids are made unique last. heading_of
 * goes the other way and writes a heading from which section_from_heading can read the section
 * again.
 */
#include "folvane/import/sections.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/path_pattern.hpp"
#include "base/percent.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/title_notes.hpp"
#include "folvane/page_names.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace folvane::import::sections {

namespace {

using Kind = ir::SectionKind;

constexpr std::array<std::string_view, 12> number_words { "one", "two", "three", "four", "five", "six", "seven", "eight", "nine", "ten", "eleven", "twelve" };

template <typename List, typename Value> bool holds(List const& list, Value const& value) { return std::ranges::find(list, value) != std::ranges::end(list); }

bool may_be_chapter(ir::SectionKind const& kind) { return kind == Kind::Chapter || kind == Kind::Untitled; }

std::optional<std::string> filled(std::string_view text) { return text.empty() ? std::nullopt : std::optional<std::string>(text); }

// The name asked for must be in lower case, as only the written classes are lowered.
bool has_class(ir::Heading const& heading, std::string_view name)
{
    return std::ranges::any_of(heading.classes, [&](std::string const& written) { return lower_case(written) == name; });
}

// A kind that is named outright is final: close() records it as Unknown, and finish then leaves
// the section as it is.
bool names_its_kind(ir::Heading const& heading)
{
    return heading.attrs.contains("kind") || std::ranges::any_of(heading.classes, [](std::string const& name) { return ir::known_kind(lower_case(name)).has_value(); });
}

ir::Section section_from_heading(ir::Heading const& heading, std::optional<std::string> const& source)
{
    auto const words = ir::plain_text(heading.c);
    auto const title = trim(words);
    std::vector<std::string> classes;
    for (auto const& name : heading.classes)
        classes.push_back(lower_case(name));
    auto const has_class = [&](std::string_view name) { return holds(classes, name); };

    // Three sources for the kind, the later ones stronger: the title, then the first class that
    // names a known kind, then the attribute "kind", which may hold any name.
    auto kind = canonical_kind(title);
    auto const named = std::ranges::find_if(classes, [](std::string const& name) { return ir::known_kind(name).has_value(); });
    if (named != classes.end())
        kind = Kind(*named);
    if (auto const attribute = heading.attrs.find("kind"); attribute != heading.attrs.end())
        kind = Kind(attribute->second);

    auto section = ir::new_chapter_section(heading.id.empty() ? ir::slugify(title, "section") : heading.id);
    section.title = filled(title);
    // Parts and chapters are numbered unless a class forbids it, other kinds only on demand. With
    // both "numbered" and "unnumbered", "numbered" wins.
    section.numbered = has_class("numbered") || ((kind == Kind::Part || kind == Kind::Chapter) && !has_class("nonumber") && !has_class("unnumbered"));
    section.kind = std::move(kind);
    section.in_toc = !has_class("unlisted") && !has_class("notoc");
    section.show_title = !has_class("untitled");
    section.source = source;
    // "none" becomes an empty string, which is not the same as no attribute at all. heading_of
    // turns the empty string into "none" again.
    if (auto const image = heading.attrs.find("image"); image != heading.attrs.end())
        section.image = image->second == "none" ? "" : image->second;
    return section;
}

// For text that stands before the first heading. Without a title for the file the section is
// Untitled and shows none.
ir::Section opening_section(std::optional<std::string> const& source, std::optional<std::string> const& file_title)
{
    auto section = ir::new_chapter_section(ir::slugify(file_title.value_or("opening"), "opening"));
    section.kind = canonical_kind(file_title);
    section.title = file_title;
    section.show_title = file_title.has_value();
    section.source = source;
    return section;
}

// "By Anna Lee" under a heading. A sentence that happens to begin so ends with a full stop, or is longer.
std::optional<std::string> author_line(ir::Para const& para)
{
    constexpr std::size_t most_characters = 60, most_words = 6;
    auto const text = ir::plain_text(para.c);
    auto const line = trim(text);
    if (!line.starts_with("by ") && !line.starts_with("By "))
        return std::nullopt;
    // Both limits apply to the name alone, without the "By " in front of it.
    auto const name = trim(line.substr(3));
    if (name.empty() || character_count(name) > most_characters || words_of(name).size() > most_words || std::string_view(":;!,.?").find(name.back()) != std::string_view::npos)
        return std::nullopt;
    return std::string(name);
}

// An author's name is plain text: it would be lost.
bool has_note(ir::Para const& para)
{
    return std::ranges::any_of(styled_text::flatten(para.c), [](auto const& piece) { return piece.kind == styled_text::Piece::Kind::Note; });
}

// "1.1 The Storm" below the title of chapter 1 is no subtitle: "1.2" follows.
bool begins_counting(std::string_view heading, std::string_view title)
{
    constexpr std::string_view digits = "0123456789";
    auto const number = heading.substr(0, heading.find_first_not_of(digits)), behind = heading.substr(number.size());
    // For "1.1 The Storm" the number is "1" and the rest ".1 The Storm". A title "Chapter 1"
    // contains the "1", and no digit follows ".1", so the counting begins here. "1.12" fails at
    // the last test.
    return !number.empty() && title.contains(number) && behind.starts_with(".1") && behind.find_first_of(digits, 2) != 2;
}

// Wants add for each block in reading order, then finish once, which moves the sections out. The
// source and the title of the file are held by reference and must outlive it.
class Cutter {
public:
    Cutter(std::uint8_t split_level, std::optional<std::string> const& source, std::optional<std::string> const& file_title)
        : split_level_(split_level)
        , source_(source)
        , file_title_(file_title)
    {
    }

    void add(ir::Block block)
    {
        auto* heading = std::get_if<ir::Heading>(&block.kind);
        if (heading && heading->level <= split_level_) {
            // The old section must be closed first: close() still reads the two flags and the
            // notes that belong to it, and the lines below replace them.
            close();
            current_ = section_from_heading(*heading, source_);
            is_known_by_title_ = !names_its_kind(*heading);
            is_numbered_as_chapter_ = has_class(*heading, "numbered") || (!has_class(*heading, "nonumber") && !has_class(*heading, "unnumbered"));
            take_notes(block);
            // The title is kept as plain text, so pictures in the heading become the first blocks.
            // The section is then no longer empty, and belongs_to_title takes no subtitle or
            // author after them.
            current_->blocks = pictures_in(block);
            return;
        }
        if (!current_) {
            current_ = opening_section(source_, file_title_);
            is_known_by_title_ = is_numbered_as_chapter_ = true;
        }
        // A block that goes to the title is not kept as a block. Its words are in the subtitle or
        // author by now, and take_notes saves its notes.
        if (belongs_to_title(block))
            take_notes(block);
        else
            current_->blocks.push_back(std::move(block));
    }

    std::vector<ir::Section> finish(Neighbours const& neighbours)
    {
        close();
        // The neighbours in front, the sections cut here and the neighbours behind form one row,
        // so the section at index "at" stands at neighbours.before.size() + at.
        auto all = neighbours.before;
        std::ranges::transform(finished_, std::back_inserter(all), as_neighbour);
        all.insert(all.end(), neighbours.behind.begin(), neighbours.behind.end());
        for (std::size_t at = 0; at < finished_.size(); ++at)
            if (known_by_title_[at] != Numbering::Unknown) {
                auto const place = neighbours.before.size() + at;
                settle_kind(at, story_around(all, place));
                // Written back at once, so that the sections after this one are judged by its
                // settled kind. Those before it were judged by the kind that its title gave.
                all[place].kind = finished_[at].kind;
            }
        return std::move(finished_);
    }

private:
    // How a section would count as a chapter, when only its title says that it is a page of the front or back matter.
    enum class Numbering {
        // Not to be judged by its place: it is no such page, or its heading names the kind
        // outright.
        Unknown,
        AsChapter,
        None,
    };

    struct Story { // around a section
        // Whether enough chapters stand on that side, which can take more than one.
        bool is_before, is_behind;
        std::uint64_t usual_words; // of a chapter
    };

    static Story story_around(std::span<Neighbour const> all, std::size_t place)
    {
        std::uint64_t chapters = 0, words = 0;
        for (auto const& [kind, length] : all)
            if (may_be_chapter(kind))
                ++chapters, words += length;
        // The mean of all chapters in the row. Lengths of 3000, 2000 and 100 words give 1700, and
        // is_of_story then wants a quarter of it, 425 words, so the section of 100 words doesn't
        // count.
        auto const usual_words = chapters > 0 ? words / chapters : 0;
        // "Picture Credits" and "Dear Reader" have no names that are known, but chapters are longer.
        auto const is_of_story = [&](Neighbour const& other) { return may_be_chapter(other.kind) && 4 * other.words >= usual_words; };
        auto const will_be_of_story = [&](Neighbour const& other) { return is_of_story(other) || (may_be_chapter(other.kind) && other.words == 0); }; // yet to be written

        // Another book begins there, or the teaser of one. The last pages of a part stand before the next.
        auto const before = all.first(place), behind = all.subspan(place + 1);
        auto const is_back_matter = ir::is_back_matter(all[place].kind);
        // Looks past the other back matter to what follows it. If that is a part or a book, the
        // chapters behind it are counted as none, so that the last pages of a part don't seem to
        // stand within the story.
        auto const next = is_back_matter ? std::ranges::find_if_not(behind, [](Neighbour const& other) { return ir::is_back_matter(other.kind); }) : behind.begin();
        auto const ends_a_part = is_back_matter && next != behind.end() && ir::is_part_or_book(next->kind);
        // The search runs backwards to the nearest Book, and base() gives the place right after
        // it, or the beginning if there is none. Chapters of an earlier book are thus left out.
        auto const start = std::ranges::find(before.rbegin(), before.rend(), Kind(Kind::Book), &Neighbour::kind).base();
        auto const end = std::ranges::find_if(behind, [](Neighbour const& other) { return other.kind == Kind::Book || other.kind == Kind::Excerpt; });

        // "Dear Reader" may be as long as a chapter. Where more pages than such sections stand at an end of the book, they tell what it is.
        auto const is_beside = [is_back_matter](Neighbour const& other) { return is_back_matter ? ir::is_back_matter(other.kind) : ir::is_front_matter_kind(other.kind); };
        // The length of the unbroken run of such pages around this one, itself included. With two
        // front pages side by side it is 2, and a single long section before them is not enough to
        // put them within the story.
        auto const pages = std::ranges::find_if_not(before.rbegin(), before.rend(), is_beside) - before.rbegin() + (std::ranges::find_if_not(behind, is_beside) - behind.begin()) + 1;
        // A poem may be called "Dedication", too, and any chapter as a page that the book has already; and the one before it isn't written yet.
        auto const& here = all[place];
        auto const may_be_chapter_here = (here.kind == Kind::Dedication || std::ranges::find(start, before.end(), here.kind, &Neighbour::kind) != before.end()) && here.words > 0 && 4 * here.words >= usual_words;
        // An empty chapter fails is_of_story as soon as usual_words is above zero, so a planned
        // one right before this section is added by hand. Behind the section will_be_of_story
        // counts the empty ones itself.
        auto const follows_planned = may_be_chapter_here && !before.empty() && before.back() == Neighbour { Kind::Chapter, 0 };
        auto const chapters_before = std::count_if(start, before.end(), is_of_story) + follows_planned, chapters_behind = ends_a_part ? 0 : std::count_if(behind.begin(), end, will_be_of_story);
        // The far side asks for as many chapters as the run has pages, the near side for one. Back
        // matter has the story before it, so there the two change places.
        return { chapters_before >= (is_back_matter ? 1 : pages), chapters_behind >= (is_back_matter ? pages : 1), usual_words };
    }

    // Within the story a name that a chapter may bear is a chapter's. So is that of a page in front, which would be printed there. An
    // author's note stands in front or behind, and its place says which.
    void settle_kind(std::size_t at, Story const& story)
    {
        using page_names::Sure;
        auto& section = finished_[at];
        auto const is_note = section.kind == Kind::Preface || section.kind == Kind::Afterword;
        // With chapters on both sides or on neither the place tells nothing, and the kind from the
        // title stays.
        if (is_note && story.is_before != story.is_behind)
            section.kind = story.is_behind ? Kind::Preface : Kind::Afterword;

        auto const name = page_names::read(section.title.value_or(""));
        auto const is_page = name ? name->is_page : Sure::Always;
        auto const words = ir::count_words(section.blocks);
        auto const is_within = story.is_before && story.is_behind, is_long = 2 * words >= story.usual_words;
        // Between chapters any such page but an excerpt qualifies at any length. At an edge of the
        // story only a name that is sure just when short does, and only with half the usual words:
        // 850 where chapters have 1700. An excerpt needs both the place and the length.
        auto const is_chapter = section.kind == Kind::Excerpt ? is_within && is_long // what follows one may be of the next book
                                                              : is_within || (is_page == Sure::WhenShort && is_long && (story.is_before || story.is_behind));
        constexpr std::uint64_t most_words_of_notice = 200; // where chapters are short
        auto const may_be_story = section.kind == Kind::Copyright ? words > most_words_of_notice && 4 * words >= 3 * story.usual_words
                                                                  : words == 0 || 4 * words >= story.usual_words; // one that is only planned may become as long as any
        auto const is_misplaced = ir::is_front_matter_kind(section.kind) && may_be_story;
        // A name that is always a page's gives way only for front matter that is long enough or
        // still empty. Back matter with such a name stays what it is, even between chapters.
        if (!is_chapter || (is_page == Sure::Always && !is_misplaced))
            return;
        // close() has taken a dedication out of the contents and may have hidden its title. A
        // chapter needs both again.
        if (section.kind == Kind::Dedication)
            section.show_title = section.in_toc = true;
        section.kind = Kind::Chapter;
        // While the section was held for a page, its heading gave it no number unless asked to.
        // The wish of the heading was kept apart for this case.
        section.numbered = known_by_title_[at] == Numbering::AsChapter;
        // close() did this under the old kind, which may have no first paragraph to mark, so it is
        // done again for a chapter.
        mark_first_paragraph(section);
    }

    // Subtitle and author stand right under the heading, before any other block. Where no title is shown, they wouldn't be either.
    bool belongs_to_title(ir::Block const& block)
    {
        if (!current_->blocks.empty() || !current_->show_title || current_->kind == Kind::Dedication || current_->kind == Kind::Copyright)
            return false;
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        // Subtitle and author are plain text, so a block with a picture has to stay among the
        // blocks.
        if (!pictures_in(block).empty())
            return false;
        // Only the level right below the split level gives a subtitle, and only once: with a split
        // level of 1 a second "##" is a heading in the text.
        if (heading && heading->level == split_level_ + 1 && !current_->subtitle) {
            auto words = ir::plain_text(heading->c);
            if (begins_counting(words, current_->title.value_or("")))
                return false;
            current_->subtitle = std::move(words);
            return true;
        }
        auto const* para = std::get_if<ir::Para>(&block.kind);
        if (!para || current_->author)
            return false;
        if (auto name = author_line(*para); name && !has_note(*para))
            current_->author = std::move(name);
        // An author found earlier has led to a return above, so a value here was set by this very
        // block.
        return current_->author.has_value();
    }

    void take_notes(ir::Block const& block)
    {
        ir::visit_inlines(ir::Blocks { block }, [&](ir::Inline const& run) {
            if (auto const* note = std::get_if<ir::Note>(&run.kind); note && !note->blocks.empty())
                notes_of_title_.push_back(run);
        });
    }

    void close()
    {
        // The exchange leaves the list empty, so that no note reaches the next section.
        if (current_)
            title_notes::hang(std::exchange(notes_of_title_, {}), current_->blocks);
        // A section without blocks, title, subtitle and author is dropped, as after a heading with
        // no words.
        if (current_ && (!current_->blocks.empty() || current_->title || current_->subtitle || current_->author)) {
            mark_first_paragraph(*current_);
            if (current_->kind == Kind::Dedication) { // the same as one that the program writes, unless its title is more than a name
                current_->in_toc = false;
                current_->show_title = current_->show_title && canonical_kind(current_->title) != Kind::Dedication;
            }
            auto const is_page = ir::is_front_matter_kind(current_->kind) || ir::is_back_matter(current_->kind);
            // Grows together with finished_, since finish uses one index for both.
            known_by_title_.push_back(!is_page || !is_known_by_title_ ? Numbering::Unknown : is_numbered_as_chapter_ ? Numbering::AsChapter
                                                                                                                     : Numbering::None);
            finished_.push_back(*std::move(current_));
        }
        current_.reset();
    }

    int split_level_;
    std::optional<std::string> const& source_;
    std::optional<std::string> const& file_title_;
    std::optional<ir::Section> current_;
    ir::Inlines notes_of_title_;
    bool is_known_by_title_ = false, is_numbered_as_chapter_ = false; // the current one
    std::vector<ir::Section> finished_;
    std::vector<Numbering> known_by_title_; // of each
};

// Where the text begins in what calls itself the contents: at a paragraph long enough, or a run of them.
std::size_t text_begins_at(ir::Blocks const& blocks)
{
    constexpr std::size_t long_paragraph = 21, long_run = 101;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        // This pass goes through all blocks first, so a single long paragraph wins over a run of
        // short ones that begins before it.
        if (paragraph_words(blocks[i]).value_or(0) >= long_paragraph)
            return i;
    }
    // A run that is long enough from its first paragraph on; a later start within it is never longer.
    for (std::size_t start = 0; start < blocks.size(); ++start) {
        std::size_t words = 0, end = start;
        // Anything but a paragraph ends the run. Seven paragraphs of 15 words make 105 and are
        // enough, while six make 90 and are not.
        for (auto more = paragraph_words(blocks[start]); more && words < long_run; more = ++end < blocks.size() ? paragraph_words(blocks[end]) : std::nullopt)
            words += *more;
        if (words >= long_run)
            return start;
        // Goes on behind the block that ended the run. If paragraphs 0 to 4 were too short
        // together and block 5 is a heading, the next start is 6.
        start = std::max(start, end);
    }
    // With no such place all blocks go to the text, and the contents keep none.
    return 0;
}

// Some manuscripts have no heading after their contents, so a whole book can stand in that section.
void split_contents(std::vector<ir::Section>& sections)
{
    constexpr std::uint64_t most_words = 2000;
    for (std::size_t i = 0; i < sections.size(); ++i) {
        auto& contents = sections[i];
        if (contents.kind != Kind::Contents || ir::count_words(contents.blocks) <= most_words)
            continue;
        auto text = ir::new_chapter_section(contents.id + "-text");
        text.source = contents.source;
        auto const begin = contents.blocks.begin() + static_cast<std::ptrdiff_t>(text_begins_at(contents.blocks));
        text.blocks.assign(std::make_move_iterator(begin), std::make_move_iterator(contents.blocks.end()));
        contents.blocks.erase(begin, contents.blocks.end());
        // The insertion may move the sections in memory, so "contents" must not be used after it.
        // Raising i here makes the loop pass over the new section.
        sections.insert(sections.begin() + static_cast<std::ptrdiff_t>(++i), std::move(text));
    }
}

}

// Gives each inline picture of a block as a block of its own, in reading order, for lines of which
// only the words are kept.
ir::Blocks pictures_in(ir::Block const& line)
{
    ir::Blocks pictures;
    ir::visit_inlines(ir::Blocks { line }, [&](ir::Inline const& run) {
        if (auto const* picture = std::get_if<ir::InlineImage>(&run.kind))
            pictures.push_back({ ir::Image { picture->src, picture->alt } });
    });
    return pictures;
}

Neighbour as_neighbour(ir::Section const& section) { return { section.kind, ir::count_words(section.blocks) }; }

std::vector<ir::Section> classify(ir::Blocks blocks, std::uint8_t split_level, std::optional<std::string> const& source, std::optional<std::string> const& file_title,
    Neighbours const& neighbours)
{
    Cutter cutter(split_level, source, file_title);
    for (auto& block : blocks)
        cutter.add(std::move(block));
    // The order matters: the text split from the contents takes no part in judging the other
    // sections, and its new id must exist before the ids are made unique.
    auto sections = cutter.finish(neighbours);
    split_contents(sections);
    ir::make_section_ids_unique(sections);
    return sections;
}

ir::Heading heading_of(ir::Section const& section)
{
    auto const title = section.title.value_or("");
    ir::Heading heading { .level = 1, .c = { { ir::Str { title } } } };
    // The class that hides a title is also the name of a kind, so the kind comes before it.
    if (section.kind != canonical_kind(title) || (!section.show_title && section.kind != Kind::Untitled)) {
        // A kind outside the known ones would be passed over as a class when the heading is read,
        // so it goes into the attribute.
        if (section.kind.known() == Kind::Other)
            heading.attrs["kind"] = section.kind.name();
        else
            heading.classes.emplace_back(section.kind.name());
    }
    // Reads back the heading as it is so far, and what follows is written only where the result
    // would differ. The kind has to be in it by now, as the numbering depends on it.
    auto const plain = section_from_heading(heading, {});
    // Of two with one title the second gets its number again when the book is read.
    auto const is_counted = section.id.starts_with(plain.id + "-") && section.id.find_first_not_of("0123456789", plain.id.size() + 1) == std::string::npos;
    if (section.id != plain.id && !is_counted)
        heading.id = section.id;
    if (section.numbered != plain.numbered)
        heading.classes.emplace_back(section.numbered ? "numbered" : "unnumbered");
    if (!section.in_toc)
        heading.classes.emplace_back("unlisted");
    if (!section.show_title && !holds(heading.classes, "untitled"))
        heading.classes.emplace_back("untitled");
    if (section.image)
        heading.attrs["image"] = section.image->empty() ? "none" : *section.image;
    return heading;
}

ir::SectionKind canonical_kind(std::optional<std::string_view> heading)
{
    if (!heading)
        return Kind::Untitled;
    // The names of pages are asked before parts, so a title known there is not tried as a part.
    if (auto const page = page_names::read(*heading))
        return page->kind;
    return is_part_heading(lower_case(trim(*heading))) ? Kind::Part : Kind::Chapter;
}

// Wants the heading trimmed and in lower case, as canonical_kind passes it.
bool is_part_heading(std::string_view heading)
{
    auto const words = words_of(heading);
    if (!heading.starts_with("part ") || words.size() < 2)
        return false;
    // Only letters and digits of the second word count: "part ii: the sea" gives "ii", while "part
    // of me" gives "of", which is no number.
    std::string number;
    for (std::size_t at = 0; at < words[1].size();) {
        if (auto const character = next_character(words[1], at); is_letter_or_digit(character))
            append_character(number, character);
    }
    auto const consists_of = [&](std::string_view characters) { return number.find_first_not_of(characters) == number.npos; };
    return !number.empty() && (consists_of("0123456789") || consists_of("ivxlc") || holds(number_words, number));
}

std::optional<std::string> title_from_file_name(std::filesystem::path const& path)
{
    auto const stem = composed_name(valid_utf8(path.stem().string()));
    std::string const day = matches_pattern(stem, "[12][0-9][0-9][0-9]-[0-9][0-9]-[0-9][0-9]*") ? stem.substr(0, 10) : ""; // of a diary
    auto name = std::string_view(stem).substr(day.size());
    // If the name consists of such characters alone, find_first_not_of gives npos, and the minimum
    // turns that into the whole length, which leaves an empty name.
    auto const drop = [&](std::string_view characters) { name.remove_prefix(std::min(name.find_first_not_of(characters), name.size())); };
    auto const digits = std::min(name.find_first_not_of("0123456789"), name.size());
    auto const letters = name.substr(digits, name.find_first_of(" -._", digits) - digits);
    // The letters that touch the digits decide. "10th Floor" has "th" and keeps its number; "12
    // Storms" has none there and becomes "Storms"; "02-the_storm" loses its number for the zero
    // and becomes "The storm".
    auto const may_belong = letters.size() == 1 || (letters.size() == 2 && !is_upper_case(characters_of(letters).front()));
    if (!may_belong || name.starts_with('0')) // "10th Floor" and "1920s" have a number in their titles, "2In the Woods" and "02a" only say their place
        drop("0123456789");
    drop(" -._");
    // Only the rest of the name gets spaces, so the hyphens within the day remain.
    auto const spaced = day + " " + replace_all(replace_all(name, "-", " "), "_", " ");
    auto const title = trim(spaced);
    if (title.empty())
        return std::nullopt;
    std::size_t first = 0;
    // Finds the end of the first character, which may take several bytes, so that it is put in
    // upper case as a whole.
    next_character(title, first);
    return upper_case(title.substr(0, first)) + std::string(title.substr(first));
}

void mark_first_paragraph(ir::Section& section)
{
    if (ir::row_of(section.kind).opener != ir::Opener::OfChapter)
        return;
    // Breaks at the beginning are skipped. If the first other block is no paragraph, such as a
    // picture, nothing is marked, even with paragraphs after it.
    auto const first = std::ranges::find_if(section.blocks, [](ir::Block const& block) {
        return !std::holds_alternative<ir::SceneBreak>(block.kind) && !std::holds_alternative<ir::PageBreak>(block.kind);
    });
    if (auto* para = first == section.blocks.end() ? nullptr : std::get_if<ir::Para>(&first->kind))
        para->role = "first";
}

// An empty paragraph gives 0 and any other block nullopt: in text_begins_at the first lets a run
// go on, and the second ends it.
std::optional<std::size_t> paragraph_words(ir::Block const& block)
{
    auto const* para = std::get_if<ir::Para>(&block.kind);
    return para ? std::optional(static_cast<std::size_t>(ir::count_words_in_text(para->c))) : std::nullopt;
}

void resolve_picture_sources(std::vector<ir::Section>& sections, std::filesystem::path const& folder)
{
    auto const resolve = [&](std::string& source) {
        if (!ir::names_a_file(source) || source.starts_with('/'))
            return;
        // The name as written comes first, so a file that really has "%20" in its name is found.
        // If neither exists, the source stays as it was.
        for (auto const& name : { source, percent_decoded(source) }) // other programs write "my%20map.png"
            if (auto const file = files::canonicalize(folder / name)) {
                source = file->string();
                return;
            }
    };
    for (auto& section : sections)
        ir::visit_pictures(section.blocks, resolve);
}

}
