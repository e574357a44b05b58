// Finds a document's chapters by one judgement over the whole of it.
//
// Every short line may be a title. The series that parts the text best names the chapters. Single lines then join it where a title is
// missing, and leave it where they stand inside a page. What is above the chapters are parts and the book's own title; what is below
// them are headings within a chapter.
#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/docx/title_series.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/written_names.hpp"
#include "folvane/page_names.hpp"

#include <algorithm>
#include <map>

namespace folvane::import::docx {

namespace {

using title_number::Counts;
using Kind = ir::SectionKind;

enum class Role {
    None,
    Chapter,
    Part,
    Page, // known by its name
    BookTitle,
    TitlePage, // a line of it that looks like a title
};

// These stand among the title page and others without a heading. All of them are arranged later.
bool is_opening_page(Kind const& kind)
{
    constexpr Kind::Known kinds[] = { Kind::Copyright, Kind::Dedication, Kind::Epigraph, Kind::Contents, Kind::Map, Kind::Blurbs, Kind::AlsoBy };
    return std::ranges::find(kinds, kind.known()) != std::end(kinds);
}

class Roles {
public:
    Roles(ShortLines const& document, TitleSeries const& series, Guesses const& guesses, std::set<std::size_t> const& in_contents);

    Role operator[](std::size_t line) const { return roles_[line]; }
    std::uint8_t level() const { return level_; } // of the chapters' heading style; 0 without one
    void name_pages_around(Draft& draft) const;

private:
    static constexpr double nearly_all = 0.7; // of a series: then it is their habit

    bool most(auto const& what) const
    {
        return 2 * std::ranges::count_if(series_.lines, [&](std::size_t i) { return what(lines_[i]); }) > std::ssize(series_.lines);
    }
    auto usual(auto const& what) const
    {
        std::map<decltype(what(lines_.front())), std::size_t> counts;
        for (auto const i : series_.lines)
            ++counts[what(lines_[i])];
        return std::ranges::max_element(counts, {}, [](auto const& entry) { return entry.second; })->first;
    }
    bool stands_alike(ShortLine const& line) const { return series_.on_new_pages >= nearly_all ? line.opens_page() : series_.set_off < nearly_all || line.is_set_off(); }
    bool looks_alike(ShortLine const& line) const { return (!are_prominent_ || line.is_prominent()) && (!are_centred_ || line.standing.is_centred); }
    bool is_styled_alike(ShortLine const& line) const { return line.level > 0 && (level_ == 0 ? stands_alike(line) : line.level <= level_); }

    Role role_of(std::size_t i) const;
    Role role_above(std::size_t i) const;
    bool leaves(ShortLine const& line) const;
    bool is_part(ShortLine const& line) const;
    std::size_t first_chapter() const { return numbered_.empty() ? series_.lines.front() : numbered_.front(); }
    bool is_page(std::size_t i) const;
    bool is_page_without_style(std::size_t i) const;
    bool is_within_section(std::size_t i) const;
    bool leads_to_chapters(std::size_t i) const;
    bool is_slip(ShortLine const& line) const;
    bool is_missing_number(std::size_t i) const;
    void find_first_numbers();
    bool is_missing_title(ShortLine const& line) const;
    enum class Likeness {
        None,
        Near,
        Full,
    };
    Likeness likeness_of(ShortLine const& line) const;
    void find_lines_like_titles();
    bool is_as_long_as_chapters(std::uint64_t words) const;
    std::pair<std::uint64_t, std::uint64_t> words_around(std::size_t i) const;
    bool leaves_number_out(std::size_t i) const;
    bool is_title_of_part(std::size_t i) const;
    std::size_t index_of(ShortLine const& line) const { return static_cast<std::size_t>(&line - lines_.data()); }
    void find_groups();
    bool is_group(std::size_t i) const;
    void drop_listed_parts();
    void find_title_page();
    void find_numbers_above();
    void find_names_of_pages();
    bool is_bare(std::size_t i) const;
    bool names_author_in_front(std::vector<std::size_t> const& titles) const;

    ShortLines const& document_;
    std::vector<ShortLine> const& lines_;
    TitleSeries const& series_;
    Guesses const& guesses_;
    std::set<std::size_t> const& in_contents_;
    std::vector<std::size_t> numbered_ = {}; // chapters that say their number
    std::uint8_t level_;
    std::uint32_t size_, blank_lines_;
    bool are_prominent_, are_bold_, are_centred_;
    std::vector<std::size_t> like_titles_ = {}; // beside the series
    std::vector<Role> roles_;
};

Roles::Roles(ShortLines const& document, TitleSeries const& series, Guesses const& guesses, std::set<std::size_t> const& in_contents)
    : document_(document)
    , lines_(document.lines())
    , series_(series)
    , guesses_(guesses)
    , in_contents_(in_contents)
    , level_(usual([](ShortLine const& line) { return line.level; }))
    , size_(usual([](ShortLine const& line) { return line.standing.size; }))
    , blank_lines_(usual([](ShortLine const& line) { return line.standing.blank_lines; }))
    , are_prominent_(most([](ShortLine const& line) { return line.is_prominent(); }))
    , are_bold_(most([](ShortLine const& line) { return line.standing.is_bold; }))
    , are_centred_(most([](ShortLine const& line) { return line.standing.is_centred; }))
    , roles_(lines_.size())
{
    std::ranges::copy_if(series.lines, std::back_inserter(numbered_), [&](std::size_t i) { return lines_[i].number.has_value(); });
    find_first_numbers();
    find_lines_like_titles();
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        roles_[i] = is_title_of_part(i) ? Role::Chapter : role_of(i);
        if (auto const place = std::ranges::lower_bound(numbered_, i); roles_[i] == Role::Chapter && lines_[i].number && (place == numbered_.end() || *place != i))
            numbered_.insert(place, i); // the next may count on from here
    }
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (roles_[i] == Role::None && lines_[i].level > 0 && (lines_[i].level < level_ || (level_ == 0 && lines_[i].level == 1 && i < series.lines.front())))
            if (auto const role = role_above(i); level_ > 0 || role == Role::BookTitle)
                roles_[i] = role;
    find_groups();
    drop_listed_parts();
    find_title_page();
    find_numbers_above();
    find_names_of_pages();
}

// Nothing is below it but, perhaps, a name. A chapter may be a photograph.
bool Roles::is_bare(std::size_t i) const
{
    constexpr std::uint64_t longest_name = 8;
    auto const next = std::find_if(roles_.begin() + static_cast<std::ptrdiff_t>(i) + 1, roles_.end(), [](Role role) { return role != Role::None; });
    auto const first = lines_[i].position + 1, end = next == roles_.end() ? document_.blocks() : lines_[static_cast<std::size_t>(next - roles_.begin())].position;
    return !document_.has_pictures(first, end) && !document_.has_sentences(first, end) && document_.all_words_between(first, end) <= longest_name;
}

// An introduction may say what each part is about. These hold no chapters.
void Roles::drop_listed_parts()
{
    constexpr std::size_t fewest = 3;
    std::vector<std::size_t> listed;
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        auto const is_part = roles_[i] == Role::Part && lines_[i].names_part() && lines_[i].level == 0;
        if (is_part)
            listed.push_back(i);
        if (roles_[i] == Role::None || is_part)
            continue;
        if (listed.size() >= fewest)
            for (auto const line : listed)
                roles_[line] = Role::None;
        listed.clear();
    }
}

// What stands in front of the first text is no chapter, though it may look like one: only parts stand so, and chapters that count.
void Roles::find_title_page()
{
    if (!guesses_.lone_title || !guesses_.headings) // the headings of a Markdown document say what they are
        return;
    constexpr std::uint64_t running_text = 25;
    std::vector<std::size_t> in_front, behind;
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (roles_[i] == Role::Chapter && !lines_[i].number && is_bare(i))
            (document_.words_between(0, lines_[i].position) < running_text ? in_front : behind).push_back(i);
    if (names_author_in_front(in_front) && 2 * in_front.size() <= series_.lines.size() && 2 * behind.size() < in_front.size()) // else chapters aren't written yet, or have titles on two lines
        for (auto const i : in_front)
            roles_[i] = Role::TitlePage;
}

// Below the title, as a paragraph or as one more heading. Else the first chapters aren't written yet.
bool Roles::names_author_in_front(std::vector<std::size_t> const& titles) const
{
    constexpr std::size_t lines_of_title = 2;
    auto const is_name = [&](std::size_t i) { return written_names::is_written_like_name(lines_[i].text); };
    auto const stands_above_name = [&](std::size_t title) {
        auto next = title + 1;
        if (next < lines_.size() && lower_case(lines_[next].text) == "by")
            return true;
        while (next < lines_.size() && roles_[next] == Role::None && is_name(next))
            ++next;
        auto const end = next < lines_.size() ? lines_[next].position : document_.blocks();
        return (next == lines_.size() || roles_[next] != Role::None) && document_.all_words_between(lines_[title].position + 1, end) > 0;
    };
    if (titles.empty() || (titles.size() == 1 && lines_[titles.front()].level > 0)) // a manuscript that is kept as it is has no other title there
        return false;
    return std::ranges::any_of(titles, stands_above_name) || (titles.size() > lines_of_title && std::any_of(titles.begin() + lines_of_title, titles.end(), is_name));
}

// Titles that stand above others name groups of them; but if many do, these are not written yet. The first group may have been
// taken for a line of the title page.
void Roles::find_groups()
{
    std::vector<std::size_t> groups;
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (is_group(i))
            groups.push_back(i);
    if (groups.empty() || 3 * groups.size() > series_.lines.size())
        return;
    auto const last_page_in_front = std::find_if(lines_.rend() - static_cast<std::ptrdiff_t>(series_.lines.front()), lines_.rend(), [](ShortLine const& line) { return line.opens_page(); });
    if (last_page_in_front != lines_.rend()) {
        auto const &line = *last_page_in_front, &group = lines_[groups.front()];
        if (line.level == group.level && line.standing.is_bold == group.standing.is_bold && line.standing.size >= group.standing.size)
            groups.push_back(index_of(line));
    }
    for (auto const i : groups)
        roles_[i] = Role::Part;
}

Role Roles::role_of(std::size_t i) const
{
    auto const& line = lines_[i];
    auto const is_in_series = std::ranges::binary_search(series_.lines, i);
    if (line.names_part() && !is_in_series && is_part(line))
        return Role::Part;
    if (line.names_page && is_page(i))
        return Role::Page;
    if (is_in_series)
        return leaves(line) ? Role::None : Role::Chapter;
    if (is_styled_alike(line))
        return line.level == level_ ? Role::Chapter : Role::None;
    if (line.is_speech)
        return Role::None;
    if (std::ranges::binary_search(numbered_, i) || (i > series_.lines.front() && is_missing_number(i)))
        return Role::Chapter;
    if (std::ranges::binary_search(like_titles_, i))
        return Role::Chapter;
    if (i < series_.lines.front())
        return Role::None;
    auto const is_heading_within = level_ > 0 && line.level > level_ && !is_slip(line);
    return !is_heading_within && is_missing_title(line) ? Role::Chapter : Role::None;
}

// A sign or a heading within a chapter may look like the titles, but it stands elsewhere.
bool Roles::leaves(ShortLine const& line) const
{
    auto const is_sure = line.level > 0 || in_contents_.contains(line.position) || (line.is_larger && line.standing.size == size_) || (series_.counted >= nearly_all && line.number);
    return !is_sure && !stands_alike(line);
}

bool Roles::is_part(ShortLine const& line) const
{
    auto const is_part_above = [&](ShortLine const& other) { return other.names_part() && other.level > 0 && other.level < level_; };
    if (line.level == level_ && level_ > 0 && std::ranges::any_of(lines_, is_part_above))
        return false; // a chapter called "Act Two"
    auto const is_within = !line.opens_page() && line.level == 0 && line.standing.size < size_; // an act within a story
    return !is_within && line.reads_like_title() && (is_styled_alike(line) || (line.level == 0 && line.is_set_off()) || (stands_alike(line) && looks_alike(line)));
}

// A single title with a lower heading style than the others, no heading within a chapter.
bool Roles::is_slip(ShortLine const& line) const
{
    auto const alike = std::ranges::count(lines_, line.level, &ShortLine::level);
    return alike == 1 || 4 * alike <= std::ssize(series_.lines);
}

bool Roles::is_page(std::size_t i) const
{
    auto const& line = lines_[i];
    if ((line.level == 0 || line.level > level_) && is_within_section(i))
        return false;
    if (is_styled_alike(line))
        return true;
    auto const kind = sections::canonical_kind(line.text);
    auto const is_behind_first = i > series_.lines.front(), is_for_someone = kind == Kind::Dedication || kind == Kind::Epigraph;
    if (!guesses_.named_sections || !line.reads_like_title() || (is_opening_page(kind) && (is_behind_first ? !ir::is_back_matter(kind) : !is_for_someone || !leads_to_chapters(i))))
        return false;
    auto const is_in_front = i < first_chapter();
    if (level_ > 0 && ((is_in_front && line.level > 0) || is_page_without_style(i)))
        return true;
    if (level_ > 0)
        return line.opens_page() && (line.level < level_ || is_slip(line)); // not "Discussion Questions" below each chapter
    return stands_alike(line) || (line.is_prominent() && (is_in_front || series_.on_new_pages < nearly_all));
}

// In front of all chapters or behind them, in bold where they have a heading style. "Notes" may belong to the last chapter, if other
// headings within the chapters look the same.
bool Roles::is_page_without_style(std::size_t i) const
{
    constexpr std::size_t fewest_chapters = 3;
    constexpr std::uint64_t running_text = 25;
    auto const& line = lines_[i];
    auto const names_page = [](ShortLine const& other) { return other.names_page && !is_opening_page(sections::canonical_kind(other.text)); };
    auto const begins_section = [&](ShortLine const& other) { return other.level > 0 && (names_page(other) || document_.words_between(other.position, line.position) >= running_text); }; // not the book's title
    auto const is_in_front = i < first_chapter() && std::none_of(lines_.begin(), lines_.begin() + static_cast<std::ptrdiff_t>(i), begins_section); // else it belongs to that one
    auto const is_behind = i > series_.lines.back() && ir::is_back_matter(sections::canonical_kind(line.text)); // no prologue of a play
    if (line.level > 0 || !line.is_prominent() || !(is_in_front || is_behind) || series_.lines.size() < fewest_chapters || std::ranges::count(lines_, line.text, &ShortLine::text) > 1)
        return false;
    auto const is_heading_within = [&](ShortLine const& other) { return other.level == 0 && other.look() == line.look() && !other.names_page && !other.number; };
    return is_in_front || page_names::read(line.text)->is_page == page_names::Sure::Always || std::none_of(lines_.begin() + static_cast<std::ptrdiff_t>(first_chapter()), lines_.end(), is_heading_within);
}

// "How to Use This Book" below "Introduction": with a lower heading style, or among others that look alike and name no page.
bool Roles::is_within_section(std::size_t i) const
{
    auto const& line = lines_[i];
    auto const found = std::find_if(roles_.rend() - static_cast<std::ptrdiff_t>(i), roles_.rend(), [](Role role) { return role != Role::None; });
    auto const is_set_like_titles = line.opens_page() || (level_ == 0 && series_.set_off >= nearly_all && line.is_set_off());
    if (found == roles_.rend() || is_set_like_titles)
        return false;
    auto const above = static_cast<std::size_t>(roles_.rend() - found) - 1;
    if (line.level > 0)
        return lines_[above].level < line.level;
    auto const is_heading_within = [&](ShortLine const& other) { return other.look() == line.look() && other.is_prominent() && other.level == 0 && !other.names_page && !other.number; };
    return roles_[above] == Role::Page && std::any_of(lines_.begin() + static_cast<std::ptrdiff_t>(above), lines_.begin() + static_cast<std::ptrdiff_t>(std::max(above, first_chapter())), is_heading_within);
}

// Every page from here to the first chapter has a name.
bool Roles::leads_to_chapters(std::size_t i) const
{
    return std::all_of(lines_.begin() + static_cast<std::ptrdiff_t>(i), lines_.begin() + static_cast<std::ptrdiff_t>(series_.lines.front()),
        [](ShortLine const& line) { return !line.opens_page() || line.names_page || line.names_part(); });
}

// The titles before or behind it leave this number out.
bool Roles::is_missing_number(std::size_t i) const
{
    constexpr std::uint64_t running_text = 15;
    auto const& line = lines_[i];
    if (!line.number || line.names_part() || line.is_sentence || numbered_.size() < 2 || !(line.says_chapter() || stands_alike(line) || looks_alike(line)))
        return false;
    auto const next = std::ranges::upper_bound(numbered_, i);
    if (line.number->value == 1 && i > 0 && roles_[i - 1] == Role::Part)
        return true;
    auto const is_at = [&](auto place, int step) {
        auto const& number = *lines_[*place].number;
        return number.counts == line.number->counts && static_cast<std::int64_t>(number.value) == static_cast<std::int64_t>(line.number->value) + step;
    };
    auto const has_before = next != numbered_.begin(), has_behind = next != numbered_.end();
    if ((has_before && is_at(next - 1, 0)) || (has_behind && is_at(next, 0)))
        return false;
    // "4. Let it dry" goes on behind step 3, and not behind chapter 3.
    auto const is_in_list = [&] {
        auto const first = lines_.begin() + static_cast<std::ptrdiff_t>(*(next - 1)) + 1, here = lines_.begin() + static_cast<std::ptrdiff_t>(i);
        return std::any_of(first, here, [&](ShortLine const& other) { return other.number && other.number->counts == Counts::Unsaid; });
    };
    if (!line.says_chapter() && has_before && !has_behind && is_in_list())
        return false;
    auto const is_between = [&] { // in a draft, which has no chapters 4 to 6 yet
        auto const value = line.number->value;
        return line.says_chapter() && looks_alike(line) && has_before && lines_[*(next - 1)].says_chapter() && lines_[*(next - 1)].number->value < value && (!has_behind || value < lines_[*next].number->value);
    };
    return ((has_before && is_at(next - 1, -1)) || (has_behind && is_at(next, 1)) || is_between()) && document_.words_below(i) >= running_text;
}

// The first chapters may be marked otherwise than those written later.
void Roles::find_first_numbers()
{
    for (auto i = series_.lines.front(); i-- > 0;)
        if (is_missing_number(i))
            numbered_.insert(numbered_.begin(), i);
}

// "Chapter 2" on a line of its own, and below it "The Mill", which looks like the other titles. Both open the chapter.
void Roles::find_numbers_above()
{
    if (!guesses_.chapter_numbers || !guesses_.numbers_alone)
        return;
    std::vector<std::size_t> numbers;
    std::ptrdiff_t titles = 0;
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        if (roles_[i] != Role::Chapter || lines_[i].number)
            continue;
        ++titles;
        auto const* above = i > 0 && roles_[i - 1] == Role::None && lines_[i - 1].position + 1 == lines_[i].position ? &lines_[i - 1] : nullptr;
        if (above && above->number && !above->number->has_title && !above->names_part())
            numbers.push_back(i - 1);
    }
    auto const say_chapter = std::ranges::all_of(numbers, [&](std::size_t i) { return lines_[i].says_chapter(); });
    auto const counts_on = [&](std::size_t first, std::size_t second) {
        auto const before = lines_[first].number->value, value = lines_[second].number->value;
        return value == 1 || (say_chapter ? value > before : value == before + 1);
    };
    // "5" may be the page that ends there. The number of a chapter stands above each of them, from 1 on.
    auto const have_one = say_chapter ? 2 * std::ssize(numbers) >= titles : titles > 1 && std::ssize(numbers) == titles && lines_[numbers.front()].number->value == 1;
    auto const are_of_chapters = have_one && std::ranges::adjacent_find(numbers, std::not_fn(counts_on)) == numbers.end();
    for (auto const i : numbers)
        if (are_of_chapters)
            roles_[i] = Role::Chapter;
}

// "Prologue", and below it "The Black Gate": where the chapters open with two lines, too. Else the prologue isn't written yet.
void Roles::find_names_of_pages()
{
    if (!guesses_.headings) // those of a Markdown document say what they are
        return;
    auto const stands_below = [&](std::size_t i, auto const& is_it) { return i > 0 && lines_[i].position == lines_[i - 1].position + 1 && is_it(i - 1); };
    auto const is_number = [&](std::size_t i) { return roles_[i] == Role::Chapter && lines_[i].says_chapter() && !lines_[i].number->has_title; };
    auto const is_page = [&](std::size_t i) { return roles_[i] == Role::Page && !is_opening_page(sections::canonical_kind(lines_[i].text)); };
    std::vector<std::size_t> names;
    std::size_t openings = 0, below_numbers = 0;
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        if (roles_[i] == Role::Chapter && !lines_[i].number && !lines_[i].opens_page() && stands_below(i, is_page))
            names.push_back(i);
        else if (roles_[i] == Role::Chapter && !lines_[i].number && stands_below(i, is_number))
            ++below_numbers;
        else
            openings += roles_[i] == Role::Chapter || roles_[i] == Role::Page;
    }
    if (3 * below_numbers >= openings)
        for (auto const i : names)
            roles_[i] = Role::None;
}

// It opens a page, as the titles do, and as hardly anything else does; and it has a text.
bool Roles::is_missing_title(ShortLine const& line) const
{
    constexpr double most_pages = 0.6;
    auto const next = std::ranges::upper_bound(series_.lines, index_of(line));
    if (next != series_.lines.end() && document_.all_words_between(line.position + 1, lines_[*next].position) == 0)
        return false;
    if (series_.on_new_pages < nearly_all || !line.opens_page() || !(line.reads_like_title() || line.asks))
        return false;
    return line.level > 0 || series_.pages_opened > most_pages;
}

// In type of the same size, as bold, in the middle of the line, and on a new page or behind a gap as wide. Where the titles are larger,
// and all of these, one may be missing.
Roles::Likeness Roles::likeness_of(ShortLine const& line) const
{
    auto const open_pages = series_.on_new_pages >= nearly_all, follow_gaps = series_.set_off >= nearly_all;
    auto const is_apart = open_pages ? line.opens_page() : !follow_gaps || line.opens_page() || (line.is_set_off() && line.standing.blank_lines >= blank_lines_);
    auto const marks = line.is_larger + are_bold_ + are_centred_ + (open_pages || follow_gaps);
    auto const differences = (line.standing.is_bold != are_bold_) + (line.standing.is_centred != are_centred_) + !is_apart;
    if (line.standing.size != size_ || marks < 2 || differences > (marks == 4))
        return Likeness::None;
    return differences == 0 ? Likeness::Full : Likeness::Near;
}

// Among "Chapter One" and "Chapter Two" stands "The Letter", or "Who?" among other titles. What hardly another line looks like is a title,
// whatever it says; what many do are headings within chapters, or signs.
void Roles::find_lines_like_titles()
{
    if (level_ > 0)
        return;
    auto const is_like_titles = [&](std::size_t i) {
        auto const names_page = [&](std::size_t other) { return lines_[other].names_page || lines_[other].names_part(); };
        auto const is_below_name = i > 0 && names_page(i - 1) && lines_[i - 1].position + 1 == lines_[i].position; // "Prologue", and below it "The Gate"
        return likeness_of(lines_[i]) != Likeness::None && !names_page(i) && !is_below_name && !std::ranges::binary_search(series_.lines, i);
    };
    std::size_t alike = 0;
    for (auto i = series_.lines.front() + 1; i < lines_.size(); ++i) {
        if (!is_like_titles(i))
            continue;
        ++alike;
        auto const [above, below] = words_around(i);
        auto const is_no_number = numbered_.size() < 2 && likeness_of(lines_[i]) == Likeness::Full;
        if (std::min(above, below) > 0 && (leaves_number_out(i) || is_no_number))
            like_titles_.push_back(i);
    }
    if (4 * alike > series_.lines.size())
        like_titles_.clear();
    // "The Night Before", in front of "Chapter One". The book's title may look so, too, but it is the first line, or has no such text below it.
    for (auto i = series_.lines.front(); i-- > 0;)
        if (is_like_titles(i)) {
            if (document_.all_words_between(0, lines_[i].position) > 0 && is_as_long_as_chapters(words_around(i).second))
                like_titles_.insert(like_titles_.begin(), i);
            break;
        }
}

bool Roles::is_as_long_as_chapters(std::uint64_t words) const
{
    constexpr double least = 0.6; // of the usual length
    std::vector<std::uint64_t> lengths;
    for (auto const title : series_.lines)
        lengths.push_back(words_around(title).second);
    std::ranges::sort(lengths);
    return static_cast<double>(words) >= least * static_cast<double>(lengths[lengths.size() / 2]);
}

// Up to the next titles
std::pair<std::uint64_t, std::uint64_t> Roles::words_around(std::size_t i) const
{
    auto const above = std::ranges::lower_bound(series_.lines, i), below = std::ranges::upper_bound(series_.lines, i);
    auto const first = above == series_.lines.begin() ? 0 : lines_[*(above - 1)].position + 1, end = below == series_.lines.end() ? document_.blocks() : lines_[*below].position;
    return { document_.all_words_between(first, lines_[i].position), document_.all_words_between(lines_[i].position + 1, end) };
}

// "Chatper Five" stands between chapters 4 and 6.
bool Roles::leaves_number_out(std::size_t i) const
{
    auto const next = std::ranges::upper_bound(numbered_, i);
    return next != numbered_.begin() && next != numbered_.end() && lines_[*next].number->value == lines_[*(next - 1)].number->value + 2;
}

// "PART ONE", and below it "THE MILL".
bool Roles::is_title_of_part(std::size_t i) const
{
    if (i == 0 || roles_[i - 1] != Role::Part || role_of(i) != Role::None)
        return false;
    auto const &part = lines_[i - 1], &line = lines_[i];
    return line.position == part.position + 1 && line.level == part.level && line.reads_like_title() && line.standing.is_centred && part.standing.is_centred
        && line.standing.size == part.standing.size && line.standing.is_bold == part.standing.is_bold;
}

// "Short Stories": alone on its page, and the first of them follows.
bool Roles::is_group(std::size_t i) const
{
    constexpr std::uint64_t hardly_a_word = 15;
    constexpr std::size_t most_blocks = 4; // of its page: a subtitle, or a motto
    auto const& line = lines_[i];
    auto const next = std::find_if(roles_.begin() + static_cast<std::ptrdiff_t>(i) + 1, roles_.end(), [](Role role) { return role != Role::None; });
    auto const is_number = [&](std::size_t other) { return roles_[other] == Role::Part || (lines_[other].says_chapter() && !lines_[other].number->has_title); };
    auto const is_below_number = i > 0 && is_number(i - 1) && lines_[i - 1].position + 1 == line.position; // whose title it is
    if (roles_[i] != Role::Chapter || line.number || is_below_number || next == roles_.end() || *next != Role::Chapter)
        return false;
    auto const& below = lines_[static_cast<std::size_t>(next - roles_.begin())];
    auto const behind = std::find_if(next + 1, roles_.end(), [](Role role) { return role != Role::None; });
    auto const end = behind == roles_.end() ? document_.blocks() : lines_[static_cast<std::size_t>(behind - roles_.begin())].position;
    auto const has_lines = document_.lines_between(line.position + 1, below.position) > 1; // a motto may be one
    std::uint64_t paragraphs_below = 0; // and no gaps between them
    for (auto i = below.position + 1; i < end; ++i)
        paragraphs_below += document_.all_words_between(i, i + 1) > 0;
    auto const are_stanzas_below = document_.lines_between(below.position + 1, end) >= 2 * paragraphs_below; // each a paragraph of its own
    auto const is_in_verse = !document_.has_sentences(line.position + 1, are_stanzas_below ? below.position : end);
    if (!is_bare(i) && has_lines && line.standing.size <= below.standing.size && is_in_verse)
        return false; // a short poem among others
    auto const is_above = line.level == below.level || (line.level == 0 && line.standing.size > below.standing.size);
    return is_above && below.position <= line.position + most_blocks && document_.words_between(line.position + 1, below.position) < hardly_a_word && below.opens_page()
        && line.standing.size >= below.standing.size;
}

// Above the chapters: the book's title, a part, or a chapter of its own.
Role Roles::role_above(std::size_t i) const
{
    constexpr std::uint64_t words_of_a_motto = 60;
    auto const& line = lines_[i];
    auto const here = roles_.begin() + static_cast<std::ptrdiff_t>(i);
    auto const is_alone = std::ranges::count_if(lines_, [&](ShortLine const& other) { return other.level == line.level && !other.names_page; }) == 1;
    if (is_alone && std::find(roles_.begin(), here, Role::Chapter) == here && guesses_.lone_title)
        return Role::BookTitle;
    auto const next = std::find(here, roles_.end(), Role::Chapter);
    auto const is_bare = next != roles_.end() && document_.words_between(line.position + 1, lines_[static_cast<std::size_t>(next - roles_.begin())].position) < words_of_a_motto;
    return is_bare ? Role::Part : Role::Chapter;
}

// Where the chapters say their numbers, what says none is a page in front, between or behind them.
void Roles::name_pages_around(Draft& draft) const
{
    auto const count_on = numbered_.size() > 1 && 2 * numbered_.size() > series_.lines.size() && (lines_[numbered_.front()].says_chapter() || lines_[numbered_.front()].number->value == 1);
    if (!count_on)
        return;
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        auto* heading = std::get_if<ir::Heading>(&draft.blocks[lines_[i].position].kind);
        if (!heading || roles_[i] != Role::Chapter || lines_[i].number || sections::canonical_kind(lines_[i].text) != Kind::Chapter)
            continue;
        auto const next = std::ranges::upper_bound(numbered_, i);
        auto const is_in_front = next == numbered_.begin(), is_behind = next == numbered_.end();
        if (!leaves_number_out(i))
            heading->classes.emplace_back(is_in_front ? "preface" : is_behind ? "afterword"
                                                                              : "interlude");
    }
}

// The switch that a title found without a heading style belongs to.
bool Guesses::*guess_of(ShortLine const& line, bool is_in_contents)
{
    if (line.names_page)
        return &Guesses::named_sections;
    if (line.number && line.number->counts != Counts::Unsaid)
        return &Guesses::chapter_numbers;
    if (line.is_bare_number())
        return &Guesses::numbers_alone;
    if (line.is_prominent())
        return &Guesses::headings;
    return is_in_contents ? &Guesses::titles_in_contents : &Guesses::lines_alone;
}

void note(ShortLine const& line, bool Guesses::*guess, ImportReport& report)
{
    constexpr std::pair<bool Guesses::*, std::vector<std::string> ImportReport::*> lists[] = {
        { &Guesses::named_sections, &ImportReport::named_sections },
        { &Guesses::chapter_numbers, &ImportReport::chapter_numbers },
        { &Guesses::numbers_alone, &ImportReport::numbers_alone },
        { &Guesses::titles_in_contents, &ImportReport::titles_in_contents },
    };
    for (auto const& [switched, texts] : lists)
        if (switched == guess)
            return (report.*texts).push_back(line.text);
    ++(guess == &Guesses::headings ? report.headings : report.lines_alone);
}

// "~ The Storm ~" is "The Storm".
void drop_decoration(ir::Inlines& title)
{
    constexpr std::string_view decoration = "+-=*~#_ \t";
    auto *first = std::get_if<ir::Str>(&title.front().kind), *last = std::get_if<ir::Str>(&title.back().kind);
    if (!first || !last || !decoration.contains(first->v.front()) || !decoration.contains(last->v.back()))
        return;
    first->v.erase(0, first->v.find_first_not_of(decoration));
    last->v.erase(last->v.find_last_not_of(decoration) + 1);
}

}

void guess_chapter_titles(Draft& draft, Guesses const& guesses, Holds holds, std::vector<std::size_t> const& titles_in_contents, ImportReport& report)
{
    std::set<std::size_t> const in_contents(titles_in_contents.begin(), titles_in_contents.end());
    ShortLines const document(draft);
    auto const& lines = document.lines();
    report.has_prominent_lines = report.has_styled_headings || std::ranges::any_of(lines, &ShortLine::is_prominent);
    auto const series = find_title_series(document, guesses, holds, in_contents);
    if (!series)
        return;
    Roles const roles(document, *series, guesses, in_contents);
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const& line = lines[i];
        auto& block = draft.blocks[line.position];
        auto const guess = guess_of(line, in_contents.contains(line.position));
        if (line.level == 0 && (roles[i] == Role::None || roles[i] == Role::TitlePage || !(guesses.*guess)))
            continue;
        if (line.level == 0) {
            if (auto const* item = lone_item(block))
                block = ir::Block(*item);
            make_heading(block, ir::slugify(line.text, "section"));
            drop_decoration(std::get<ir::Heading>(block.kind).c);
            note(line, guess, report);
        }
        auto& heading = std::get<ir::Heading>(block.kind);
        auto const is_marked = !heading.classes.empty(); // "# To the North {.part}"
        if (roles[i] == Role::BookTitle && !is_marked)
            report.lone_title = line.text;
        if ((roles[i] == Role::BookTitle || roles[i] == Role::TitlePage) && !is_marked) {
            make_paragraph(block);
            continue;
        }
        heading.level = roles[i] == Role::None ? static_cast<std::uint8_t>(std::max(2, line.level - std::max<int>(roles.level(), 1) + 1)) : 1;
        if (roles[i] == Role::Part && sections::canonical_kind(line.text) == Kind::Chapter)
            heading.classes.emplace_back("part");
    }
    roles.name_pages_around(draft);
}

}
