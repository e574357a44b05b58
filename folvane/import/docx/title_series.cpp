#include "folvane/import/docx/title_series.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace folvane::import::docx {

namespace {

using Lines = std::vector<std::size_t>; // in order

enum class Evidence {
    Style,
    Look,
    Number,
    Contents,
    Place, // on new pages, behind gaps, or alone in the text
};

struct Candidate {
    TitleSeries series;
    Evidence evidence;
};

// What speaks for a series, as shares of its lines.
struct Shares {
    double counted = 0, styled = 0, listed = 0, on_new_pages = 0, prominent = 0, set_off = 0, centred = 0, sentences = 0, nearly_empty = 0;
};
constexpr std::pair<double Shares::*, double> worth[] = {
    { &Shares::counted, 3 },
    { &Shares::styled, 3 },
    { &Shares::listed, 3 },
    { &Shares::on_new_pages, 2 },
    { &Shares::prominent, 1 },
    { &Shares::set_off, 0.5 },
    { &Shares::centred, 0.5 },
    { &Shares::sentences, -3 },
    { &Shares::nearly_empty, -2.5 },
};

constexpr std::uint8_t deepest_level = 6;
constexpr std::uint64_t most_words_of_chapter = 25'000;
constexpr std::uint64_t words_of_teller = 100; // speakers, questions and refrains have fewer below them
constexpr double words_of_verse = 4.5; // in a line
constexpr double nearly_all = 0.92; // of the words: then nothing is parted

class Finder {
public:
    Finder(ShortLines const& document, Guesses const& guesses, Holds holds, std::set<std::size_t> const& in_contents)
        : document_(document)
        , lines_(document.lines())
        , guesses_(guesses)
        , holds_(document.words() < most_words_of_chapter ? holds : Holds::WholeBook)
        , in_contents_(in_contents)
    {
    }

    std::optional<TitleSeries> find();

private:
    std::optional<TitleSeries> styled_titles() const;
    std::optional<TitleSeries> titles_above(TitleSeries const& styled);
    bool encloses(TitleSeries const& upper, TitleSeries const& styled) const;
    void add_other_levels(Lines& titles) const;
    void gather();
    void drop_questions_of_text(Lines& titles) const;
    void add_lines_alone();
    std::optional<TitleSeries> best_series();
    void gather_looks(bool has_styled_titles);
    void gather_numbers();
    void weigh_looks();
    std::optional<TitleSeries> only(auto const& belongs) const;
    std::optional<TitleSeries> only_title() const;

    Lines lines_that(auto const& belong) const
    {
        Lines found;
        for (std::size_t i = 0; i < lines_.size(); ++i)
            if (belong(lines_[i]))
                found.push_back(i);
        return found;
    }
    void add_by_place(Lines lines);
    void add(Lines lines, Evidence evidence)
    {
        if (auto series = weigh(std::move(lines), evidence))
            candidates_.push_back({ *std::move(series), evidence });
    }

    std::optional<TitleSeries> weigh(Lines lines, Evidence evidence) const;
    void drop_headings_within(Lines& alike) const;
    Lines counting_on(auto const& belong) const;
    bool name_parts(Lines const& upper, TitleSeries const& lower) const;
    double share_of_pages(Lines const& lines) const;
    enum class Repetition {
        None,
        OfSome,
        OfOne,
        OfOneOnPages, // the book's title above each chapter, if they have others
    };
    Repetition repetition_of(Lines const& lines) const;
    std::uint64_t hardly_a_word(Lines const& lines) const;
    std::uint64_t usual_length(Lines const& lines) const;
    std::uint64_t words_on_page(std::size_t line) const; // below it
    bool are_poems(Lines const& lines) const;
    bool is_verse(std::size_t first_block, std::size_t end) const;
    bool is_alone_in_text(ShortLine const& line) const;
    bool read_like_verse(Lines const& lines, double fewest_words) const;
    bool begins_stanza(std::size_t line) const;
    bool signs_letter(ShortLine const& line) const;
    std::size_t index_of(ShortLine const& line) const { return static_cast<std::size_t>(&line - lines_.data()); }

    ShortLines const& document_;
    std::vector<ShortLine> const& lines_;
    Guesses const& guesses_;
    Holds holds_;
    std::set<std::size_t> const& in_contents_;
    std::vector<Candidate> candidates_;
    bool has_styled_titles_ = false;
};

// In the order of what outranks what: styles, then what is weighed, then what only stands alone.
std::optional<TitleSeries> Finder::find()
{
    if (auto styled = styled_titles()) {
        auto above = titles_above(*styled);
        return above ? above : styled;
    }
    gather();
    weigh_looks();
    if (auto series = best_series())
        return series;
    add_lines_alone();
    if (auto series = best_series())
        return series;
    if (auto parts = only([&](ShortLine const& line) { return guesses_.chapter_numbers && line.names_part(); }))
        return parts;
    auto pages = only([&](ShortLine const& line) { return guesses_.named_sections && line.names_page; });
    return pages ? pages : only_title();
}

std::optional<TitleSeries> Finder::best_series()
{
    constexpr double fewest_points = 0.5;
    if (holds_ == Holds::OneChapter)
        std::erase_if(candidates_, [&](Candidate const& candidate) {
            auto const says_chapter = std::ranges::all_of(candidate.series.lines, [&](std::size_t i) { return lines_[i].says_chapter(); });
            return candidate.series.on_new_pages < 0.7 && !says_chapter;
        });
    auto const best = std::ranges::max_element(candidates_, {}, [](Candidate const& candidate) { return candidate.series.points; });
    return best != candidates_.end() && best->series.points >= fewest_points ? std::optional(std::move(best->series)) : std::nullopt;
}

// ---- Heading styles ----

// They are no accident, as a look may be: where an author used them throughout, nothing else begins a chapter. The chapters have
// the highest level that repeats. Above it stand the book's title and parts, below it headings within a chapter.
std::optional<TitleSeries> Finder::styled_titles() const
{
    for (std::uint8_t level = 1; level <= deepest_level; ++level) {
        auto titles = lines_that([&](ShortLine const& line) { return line.level == level && !line.names_part() && !line.names_page; });
        auto const say_chapter = std::ranges::any_of(titles, [&](std::size_t i) { return lines_[i].says_chapter(); });
        if (titles.size() == 1 && say_chapter && std::ranges::count_if(lines_, &ShortLine::says_chapter) == 1)
            return TitleSeries { .lines = titles, .on_new_pages = 1, .set_off = 1, .counted = 1 };
        if (titles.size() == 1 && holds_ == Holds::OneChapter)
            return TitleSeries { .lines = titles, .on_new_pages = 1, .set_off = 1 };
        if (titles.size() < 2)
            continue;
        if (say_chapter)
            add_other_levels(titles);
        auto series = document_.words() > 0 ? weigh(titles, Evidence::Style) : TitleSeries { .lines = titles }; // nothing is written yet
        if (say_chapter)
            return series;
        auto const lower = weigh(lines_that([&](ShortLine const& line) { return line.level == level + 1 && !line.names_page; }), Evidence::Style);
        if (!lower || !name_parts(titles, *lower))
            return series;
    }
    return std::nullopt;
}

// But an author may have used them for nothing except the headings within chapters, whose titles are bold.
std::optional<TitleSeries> Finder::titles_above(TitleSeries const& styled)
{
    if (guesses_.headings)
        gather_looks(false);
    gather_numbers();
    std::erase_if(candidates_, [&](Candidate const& candidate) { return !encloses(candidate.series, styled); });
    return best_series();
}

// Above the highest heading style stands only what has a mark as sure (Word's "Title", "Chapter 1", or a new page and type as large), or
// begins the book in larger type, with a text of its own ("Lisbon", and then "Monday"), unless those headings come back in each chapter: else
// a sign in a novel, typed larger, would take the place of its chapters.
//
// The first title has no styled heading above it. Below most stand the same ones, as in each recipe; or they stand behind the
// beginning of a text, whose title is larger or set off and theirs are not. A part may have some words in front of its chapters.
bool Finder::encloses(TitleSeries const& upper, TitleSeries const& styled) const
{
    constexpr std::uint64_t running_text = 25;
    auto const come_back = repetition_of(styled.lines) != Repetition::None;
    auto const has_highest_level = std::ranges::any_of(styled.lines, [&](std::size_t line) { return lines_[line].level == 1; });
    auto const size = lines_[upper.lines.front()].standing.size, size_of_headings = lines_[styled.lines.front()].standing.size;
    auto const are_marked = std::ranges::all_of(upper.lines, [&](std::size_t line) { return lines_[line].standing.has_title_style || (size >= size_of_headings && lines_[line].opens_page()) || lines_[line].says_chapter(); });
    auto const& first = lines_[upper.lines.front()];
    auto const& heading = *std::ranges::find_if(lines_, [](ShortLine const& line) { return line.level > 0; });
    auto const words_above = document_.all_words_between(0, first.position); // of the title page
    auto const begin_book = size > size_of_headings && words_above > 0 && words_above < running_text && first.position < heading.position
        && document_.words_between(first.position + 1, heading.position) >= running_text;
    if (has_highest_level && !come_back && !are_marked && !begin_book)
        return false;
    auto const look = lines_[upper.lines.front()].look();
    auto const first_page = std::ranges::find_if(lines_, [&](ShortLine const& line) { return line.names_page && line.level == 0 && line.look() == look; }); // "Introduction"
    auto const is_styled = [&](std::size_t line) { return lines_[line].level > 0; };
    if (std::min(upper.lines.front(), index_of(*first_page)) > styled.lines.front() || std::ranges::any_of(upper.lines, is_styled) || name_parts(upper.lines, styled))
        return false;
    std::ptrdiff_t openings = 0, with_heading = 0, behind_text = 0;
    for (std::size_t i = 0; i < upper.lines.size(); ++i) {
        auto const title = lines_[upper.lines[i]].position + 1, end = i + 1 < upper.lines.size() ? lines_[upper.lines[i + 1]].position : document_.blocks();
        auto const heading = std::ranges::upper_bound(styled.lines, upper.lines[i]);
        auto const has_heading = heading != styled.lines.end() && lines_[*heading].position < end;
        openings += has_heading || document_.words_between(title, end) > 0; // else two lines open one chapter
        with_heading += has_heading;
        if (!has_heading)
            continue;
        auto const next = heading + 1 != styled.lines.end() ? std::min(lines_[*(heading + 1)].position, end) : end;
        auto const above = document_.words_between(title, lines_[*heading].position), below = document_.words_between(lines_[*heading].position + 1, next);
        behind_text += above >= running_text && 10 * above >= below;
    }
    if (come_back)
        return 4 * with_heading >= 3 * openings && upper.set_off >= styled.set_off;
    return styled.on_new_pages < 0.5 && 2 * behind_text > with_heading && upper.set_off + upper.counted >= styled.set_off + styled.counted + (size > size_of_headings ? 0 : 0.5);
}

// Half of the titles may have got another level: "Chapter 5" and all behind it.
void Finder::add_other_levels(Lines& titles) const
{
    std::set<std::uint32_t> numbers;
    for (auto const i : titles)
        if (lines_[i].says_chapter())
            numbers.insert(lines_[i].number->value);
    for (auto const i : lines_that([](ShortLine const& line) { return line.level > 0 && line.says_chapter(); }))
        if (numbers.insert(lines_[i].number->value).second)
            titles.push_back(i);
    std::ranges::sort(titles);
}

// Whether most upper titles stand right above a lower one, with a motto between at most, and the lower ones open chapters.
bool Finder::name_parts(Lines const& upper, TitleSeries const& lower) const
{
    constexpr std::uint64_t words_of_a_motto = 60;
    auto const is_bare = [&](std::size_t line) {
        auto const below = std::ranges::upper_bound(lower.lines, line);
        auto const stands_between = [](ShortLine const& other) { return other.level == 0 && other.is_prominent(); }; // "Bread & Dough" groups what is in the chapter
        return below != lower.lines.end() && std::none_of(lines_.begin() + static_cast<std::ptrdiff_t>(line) + 1, lines_.begin() + static_cast<std::ptrdiff_t>(*below), stands_between)
            && document_.words_between(lines_[line].position + 1, lines_[*below].position) < words_of_a_motto;
    };
    auto const begin_again = std::ranges::count_if(lower.lines, [&](std::size_t line) { return lines_[line].number && lines_[line].number->value == 1; }) > 1;
    auto const are_chapters = lower.on_new_pages >= 0.5 || (lower.counted >= 0.6 && !begin_again); // else they are the scenes of each
    return are_chapters && 4 * std::ranges::count_if(upper, is_bare) >= 3 * std::ssize(upper);
}

// ---- What may be a series ----

void Finder::gather()
{
    auto const opens_text = [&](ShortLine const& line) {
        return line.level > 0 && !line.names_part() && !line.names_page && line.position + 1 < document_.blocks() && document_.words_between(line.position + 1, line.position + 2) > 0;
    };
    has_styled_titles_ = std::ranges::any_of(lines_, opens_text); // then plain lines open chapters only on new pages
    for (std::uint8_t level = 1; level <= deepest_level; ++level)
        add(lines_that([&](ShortLine const& line) { return line.level == level; }), Evidence::Style);
    if (guesses_.headings)
        gather_looks(has_styled_titles_);
    gather_numbers();
    add(lines_that([&](ShortLine const& line) { return in_contents_.contains(line.position); }), Evidence::Contents);
    if (!guesses_.lines_alone || has_styled_titles_)
        return;
    add_by_place(lines_that([](ShortLine const& line) { return line.opens_page() && line.reads_like_title(); }));
    auto set_off = lines_that([](ShortLine const& line) { return line.is_set_off() && line.reads_like_title(); });
    drop_questions_of_text(set_off);
    if (repetition_of(set_off) == Repetition::OfSome)
        drop_headings_within(set_off);
    add_by_place(std::move(set_off));
}

// "Who Fed the Cat?" may be a title as the others are. But many questions are those of an interview, and one may begin a scene.
void Finder::drop_questions_of_text(Lines& titles) const
{
    auto const look = [&](std::size_t i) { return std::pair(lines_[i].look(), lines_[i].standing.blank_lines); };
    std::map<decltype(look(0)), std::size_t> looks;
    for (auto const i : titles)
        ++looks[look(i)];
    auto const looks_alike = [&](std::size_t i) { return lines_[i].opens_page() || 2 * looks[look(i)] > titles.size(); };
    auto const asks_plainly = [&](std::size_t i) { return lines_[i].asks && !lines_[i].standing.is_centred; };
    auto const are_of_text = 4 * (static_cast<std::size_t>(std::ranges::count_if(titles, asks_plainly)) + document_.scenes_behind_gaps()) > titles.size();
    std::erase_if(titles, [&](std::size_t i) { return lines_[i].asks && (!looks_alike(i) || (are_of_text && asks_plainly(i))); });
}

// Where nothing else tells the titles.
void Finder::add_lines_alone()
{
    if (!guesses_.lines_alone || has_styled_titles_)
        return;
    auto const stands_out = [](ShortLine const& line) { return line.level > 0 || line.is_prominent() || line.standing.is_centred || (line.is_set_off() && line.position > 0); };
    if (std::ranges::count_if(lines_, stands_out) >= 2) { // then signs and letters are plain, too, but they don't count on from the beginning
        auto titles = counting_on([&](ShortLine const& line) { return line.number && !line.names_part() && is_alone_in_text(line); });
        auto const begin_book = !titles.empty() && document_.words_between(0, lines_[titles.front()].position) <= 2 * usual_length(titles);
        if (begin_book && lines_[titles.back()].number->value >= titles.size())
            add(std::move(titles), Evidence::Place);
        return;
    }
    auto alone = lines_that([&](ShortLine const& line) { return is_alone_in_text(line); });
    auto const line_below = [&](std::size_t i) { return !lines_[i].number && i + 1 < lines_.size() && lines_[i + 1].position == lines_[i].position + 1 ? &lines_[i + 1] : nullptr; };
    auto const is_before_speech = [&](std::size_t i) { return line_below(i) && line_below(i)->is_speech; };
    auto const has_second_line = [&](std::size_t i) { return line_below(i) && line_below(i)->reads_like_title() && !line_below(i)->asks; };
    auto const are_short = document_.words() < words_of_teller * alone.size(), follow_text = !alone.empty() && document_.words_between(0, lines_[alone.front()].position) >= words_of_teller;
    if ((are_short || follow_text) && 2 * std::ranges::count_if(alone, is_before_speech) > std::ssize(alone))
        std::erase_if(alone, is_before_speech); // "He looked up" is of the talk
    if (2 * std::ranges::count_if(alone, has_second_line) < std::ssize(alone))
        std::erase_if(alone, has_second_line); // as a sign or two lines of a song
    add(std::move(alone), Evidence::Place);
}

// Wider gaps lie between poems than between their stanzas. But not every author leaves the same space above each title.
void Finder::add_by_place(Lines lines)
{
    constexpr std::size_t fewest = 3;
    constexpr double words_of_short_verse = 3;
    std::map<std::uint32_t, std::size_t> gaps;
    for (auto const i : lines)
        if (auto const gap = lines_[i].standing.blank_lines; gap > 0)
            ++gaps[gap];
    std::uint32_t usual = 0; // between poems
    for (auto const& [gap, count] : gaps)
        if (gap >= 2 * gaps.begin()->first && count >= std::max(fewest, usual > 0 ? gaps[usual] : 0))
            usual = gap;
    auto const has_narrow_gap = [&](std::size_t i) { return usual > 0 && !lines_[i].opens_page() && 2 * lines_[i].standing.blank_lines <= usual; };
    auto const stanzas_among = [&](auto const& belongs) {
        Lines found;
        std::ranges::copy_if(lines, std::back_inserter(found), [&](std::size_t i) { return belongs(i) && begins_stanza(i); });
        return found;
    };
    if (auto const parted = stanzas_among(has_narrow_gap); read_like_verse(parted, words_of_short_verse)) {
        auto const are_poems = 4 * parted.size() >= lines.size();
        auto const looks_like_title = [&](std::size_t i) {
            auto const comes_back = std::ranges::count(lines_, lines_[i].text, &ShortLine::text) > 1; // "Repeat Chorus"
            return lines_[i].is_prominent() && !comes_back && std::ranges::any_of(lines, [&](std::size_t other) { return !has_narrow_gap(other) && lines_[other].look() == lines_[i].look(); });
        };
        std::erase_if(lines, [&](std::size_t i) { return std::ranges::binary_search(parted, i) || (are_poems && has_narrow_gap(i) && !looks_like_title(i)); });
    }
    // Not "Serves 4." and "Lord," right below a title.
    auto const goes_on_without_mark = [&](std::size_t i) { return document_.lines_between(lines_[i].position, lines_[i].position + 1) > 1 || (i + 1 < lines_.size() && lines_[i + 1].reads_like_title()); };
    auto const stanzas = stanzas_among(goes_on_without_mark);
    if (2 * stanzas.size() <= lines.size() || !read_like_verse(stanzas, words_of_verse)) // as where poems have no titles
        add(std::move(lines), Evidence::Place);
}

// They are as long as the lines below, and titles have more capitals: "What Anna Never Told Her Father".
bool Finder::read_like_verse(Lines const& lines, double fewest_words) const
{
    constexpr double nearly_as_long = 0.85, most = 0.6, far_more = 2;
    struct {
        double words = 0, capitals = 0, letters = 0;

        void add(std::string_view text)
        {
            for (auto const word : words_of(text)) {
                ++words;
                capitals += is_upper_case(characters_of(word).front());
            }
            letters += static_cast<double>(text.size());
        }
    } here, below;
    for (auto const i : lines) {
        here.add(lines_[i].text);
        below.add(i + 1 < lines_.size() ? lines_[i + 1].text : "");
    }
    auto const have_capitals = here.capitals >= most * here.words && here.capitals * below.words >= far_more * below.capitals * here.words;
    return here.words >= fewest_words * static_cast<double>(lines.size()) && here.letters >= nearly_as_long * below.letters && !have_capitals;
}

// Nothing but short lines stands there, up to the next gap.
bool Finder::begins_stanza(std::size_t line) const
{
    auto const position = lines_[line].position;
    if (document_.lines_between(position, position + 1) > 1 && !lines_[line].number) // "Chapter 1" may have its title below it
        return true;
    auto next = line + 1;
    while (next < lines_.size() && lines_[next].position == lines_[next - 1].position + 1 && !lines_[next].is_set_off())
        ++next;
    auto const end = next < lines_.size() ? lines_[next].position : document_.blocks();
    return next > line + 1 && !lines_[line + 1].is_speech && document_.all_words_between(lines_[next - 1].position + 1, end) == 0;
}

void Finder::gather_numbers()
{
    if (guesses_.chapter_numbers)
        add(counting_on([](ShortLine const& line) { return line.says_chapter() && !line.is_sentence; }), Evidence::Number);
    if (!guesses_.numbers_alone)
        return;
    add(counting_on([](ShortLine const& line) { return line.is_bare_number(); }), Evidence::Number);
    add(counting_on([](ShortLine const& line) { return line.number && !line.names_part() && line.is_set_off(); }), Evidence::Number);
}

void Finder::gather_looks(bool has_styled_titles)
{
    std::map<decltype(lines_.front().look()), Lines> looks;
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (lines_[i].is_prominent() && lines_[i].level == 0 && (lines_[i].reads_like_title() || lines_[i].text.ends_with('.')))
            looks[lines_[i].look()].push_back(i);
    if (!has_styled_titles)
        for (auto& alike : looks | std::views::values) {
            drop_headings_within(alike);
            auto titles = alike; // "He was gone." may be as bold as they are
            std::erase_if(titles, [&](std::size_t i) { return !lines_[i].reads_like_title(); });
            add(std::move(titles), Evidence::Look);
            add(std::move(alike), Evidence::Look);
        }
    add(lines_that([](ShortLine const& line) { return line.is_prominent() && line.opens_page() && line.reads_like_title(); }), Evidence::Look);
    add(lines_that([](ShortLine const& line) { return line.is_larger && line.level == 0 && line.reads_like_title(); }), Evidence::Look);
}

// "Ingredients" and "Method" come back in each recipe, and may look like its title. Among "Anna" and "Ben" nothing stands once.
void Finder::drop_headings_within(Lines& alike) const
{
    constexpr std::size_t fewest = 3;
    std::map<std::string_view, Lines> places;
    for (auto const i : alike)
        places[lines_[i].text].push_back(i);
    Lines titles;
    std::ranges::copy_if(alike, std::back_inserter(titles), [&](std::size_t i) { return places[lines_[i].text].size() == 1; });
    auto const are_within_chapters = [&](Lines const& same) {
        auto const follows_no_title = [&](std::size_t first, std::size_t next) { return std::ranges::upper_bound(titles, first) == std::ranges::upper_bound(titles, next); };
        return same.size() >= fewest && 4 * same.size() >= 3 * titles.size() && std::ranges::adjacent_find(same, follows_no_title) == same.end()
            && std::ranges::none_of(same, [&](std::size_t i) { return lines_[i].opens_page(); });
    };
    std::erase_if(alike, [&](std::size_t i) { return are_within_chapters(places[lines_[i].text]); });
}

// The best row of numbers that count on. One may be missing or stand twice, and each part may begin at 1 again.
Lines Finder::counting_on(auto const& belong) const
{
    constexpr std::size_t furthest = 40;
    auto const all = lines_that(belong);
    auto const few_words = std::max<std::uint64_t>(hardly_a_word(all), 1);
    auto const gain_between = [&](ShortLine const& first, ShortLine const& second) {
        auto const step = static_cast<std::int64_t>(second.number->value) - first.number->value;
        if (document_.words_between(first.position + 1, second.position) < few_words)
            return 0.;
        auto const leaves_some_out = step > 2 && first.says_chapter() && first.look() == second.look(); // as in a draft
        return step == 1 ? 1 : second.number->value == 1 ? 0.5
            : step == 0 || step == 2                     ? 0.3
            : leaves_some_out                            ? 0.1
                                                         : 0;
    };
    std::vector<double> gained(all.size());
    std::vector<std::optional<std::size_t>> before(all.size());
    std::size_t last = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        gained[i] = lines_[all[i]].number->value == 1 ? 1 : 0.2;
        for (auto j = i - std::min(i, furthest); j < i; ++j)
            if (auto const gain = gain_between(lines_[all[j]], lines_[all[i]]); gain > 0 && gained[j] + gain >= gained[i]) {
                gained[i] = gained[j] + gain;
                before[i] = j;
            }
        if (gained[i] >= gained[last])
            last = i;
    }
    Lines row;
    for (auto at = all.empty() ? std::nullopt : std::optional(last); at; at = before[*at])
        row.push_back(all[*at]);
    std::ranges::reverse(row);
    std::size_t repeated = 0;
    for (std::size_t i = 1; i < row.size(); ++i)
        repeated += lines_[row[i - 1]].number->value == lines_[row[i]].number->value;
    auto const part_scenes = !row.empty() && lines_[row.front()].number->value > 1 && 2 * repeated >= row.size(); // "2" and "3" in each chapter
    return part_scenes ? Lines {} : row;
}

// Where nothing but its shortness tells a title: it comes once, behind a finished sentence, and the text goes on right below.
bool Finder::is_alone_in_text(ShortLine const& line) const
{
    constexpr std::uint64_t running_text = 12;
    constexpr std::size_t lines_of_title_page = 4;
    auto const neighbour = [&](int step) { // as far as it is short
        auto const i = index_of(line) + static_cast<std::size_t>(step);
        return i < lines_.size() && lines_[i].position == line.position + static_cast<std::size_t>(step) ? &lines_[i] : nullptr;
    };
    if (line.standing.is_in_group)
        return false;
    auto const begins_with_speech = neighbour(1) && neighbour(1)->is_speech;
    auto const has_text_at = [&](std::size_t position) { return position < document_.blocks() && document_.words_between(position, position + 1) >= running_text; };
    auto const has_text_below = begins_with_speech || has_text_at(line.position + 1) || (neighbour(1) && has_text_at(line.position + 2)); // "London, 1944" may stand between
    auto const has_text_above = line.position < lines_of_title_page || (neighbour(-1) && neighbour(-1)->standing.is_in_group) || document_.has_sentences(line.position - 1, line.position);
    return line.reads_like_title() && !line.asks && has_text_below && has_text_above && std::ranges::count(lines_, line.text, &ShortLine::text) == 1;
}

// Right above it stands "With love," and then the text. Of a song there are more lines, and so of a letter that ends above a title.
bool Finder::signs_letter(ShortLine const& line) const
{
    auto const is_below_line = [&](std::size_t i) {
        return i > 0 && document_.all_words_between(lines_[i - 1].position + 1, lines_[i].position) == 0 && (lines_[i - 1].reads_like_title() || lines_[i - 1].text.ends_with(','));
    };
    return is_below_line(index_of(line)) && !is_below_line(index_of(line) - 1);
}

// ---- How well a series parts the text ----

std::optional<TitleSeries> Finder::weigh(Lines lines, Evidence evidence) const
{
    auto const few_words = hardly_a_word(lines);
    auto const says_nothing = evidence == Evidence::Look || evidence == Evidence::Place;
    auto const is_other_page = [&](std::size_t i) { return lines_[i].names_part() || lines_[i].names_page; };
    auto const open_most_pages = 2 * std::ranges::count_if(lines, [&](std::size_t i) { return lines_[i].opens_page(); }) >= std::ssize(lines);
    auto const words_of_title_page = evidence == Evidence::Look || open_most_pages ? std::min(few_words, std::max<std::uint64_t>(usual_length(lines) / 4, 1)) : few_words;
    auto const may_be_poem = [&](std::size_t i) { return lines_[i].is_prominent() && lines_[i].position > 0; };
    auto const have_poems = are_poems(lines);
    for (auto first = lines.begin(); says_nothing && lines.size() > 2 && (first = std::ranges::find_if_not(lines, is_other_page)) < lines.end() - 1;) {
        auto const below = lines_[*first].position + 1, next = lines_[*(first + 1)].position;
        auto const is_short_poem = have_poems && may_be_poem(*first) && is_verse(below, next) && !document_.has_sentences(below, next);
        if (is_short_poem || std::min(words_on_page(*first), document_.words_between(below - 1, next)) >= words_of_title_page)
            break;
        lines.erase(first); // the title page's
    }
    std::erase_if(lines, is_other_page);
    auto const repetition = repetition_of(lines);
    if (lines.size() < 2 || repetition == Repetition::OfOne)
        return std::nullopt;

    constexpr double running_text = 15; // a short text has lines alone, but no chapters; poems are short, too
    double openings = 0, told = 0;
    Shares shares;
    auto longest = document_.words_between(0, lines_[lines.front()].position);
    std::uint32_t number_before = 0;
    std::map<std::uint8_t, std::size_t> levels;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const& line = lines_[lines[i]];
        auto const is_last = i + 1 == lines.size();
        auto const words = document_.words_between(line.position + 1, is_last ? document_.blocks() : lines_[lines[i + 1]].position);
        longest = std::max(longest, words);
        ++levels[line.level];
        if (i > 0 && document_.words_between(lines_[lines[i - 1]].position + 1, line.position) == 0)
            continue; // the two lines open one chapter
        ++openings;
        told += words >= words_of_teller && !signs_letter(line);
        shares.on_new_pages += line.opens_page();
        shares.set_off += line.is_set_off();
        shares.styled += line.level > 0;
        shares.prominent += line.is_prominent();
        shares.centred += line.standing.is_centred;
        shares.listed += in_contents_.contains(line.position);
        shares.sentences += !line.reads_like_title();
        shares.nearly_empty += words > 0 && words < few_words && !is_last;
        if (line.number)
            shares.counted += line.number->value == number_before + 1 || line.number->value == 1 ? 1 : 0.5;
        number_before = line.number ? line.number->value : 0;
    }
    auto const all_words = static_cast<double>(document_.words());
    auto const open_pages = 2 * shares.on_new_pages >= openings;
    if (openings < 2 || static_cast<double>(longest) > nearly_all * all_words || (says_nothing && 2 * shares.nearly_empty > openings)
        || (evidence == Evidence::Place && (openings < 3 || all_words < (open_pages ? static_cast<double>(few_words) : running_text) * openings)))
        return std::nullopt;

    TitleSeries series { .lines = std::move(lines), .on_new_pages = shares.on_new_pages / openings, .set_off = shares.set_off / openings, .counted = shares.counted / openings };
    series.pages_opened = share_of_pages(series.lines);
    if (in_contents_.size() > 2) // the share of the list that it has
        series.points += 3 * shares.listed / static_cast<double>(in_contents_.size());
    for (auto const& [share, points] : worth)
        series.points += points * shares.*share / openings;
    auto const& first = lines_[series.lines.front()];
    if (first.is_bare_number() && first.number->value > 1 && 2 * shares.set_off < openings)
        series.points -= 1.5; // they may be those of pages
    auto const most_of_a_level = static_cast<double>(std::ranges::max(levels | std::views::values));
    auto const are_tellers = shares.set_off == openings && 4 * told >= 3 * openings; // "Anna" and "Ben", by turns
    series.points -= repetition == Repetition::OfSome ? (are_tellers ? 0 : 1.5) : repetition == Repetition::OfOneOnPages ? 5
                                                                                                                         : 0;
    series.points += 1.5 * series.pages_opened + 1.5 * most_of_a_level / static_cast<double>(series.lines.size()) + 0.2 * std::min(openings, 5.) - 1.5;
    return series;
}

// Among lines that don't, "Ingredients" and "Method" name no chapters. But a novel may be told by "Anna" and "Ben".
Finder::Repetition Finder::repetition_of(Lines const& lines) const
{
    std::set<std::string_view> texts;
    for (auto const i : lines)
        if (!lines_[i].number)
            texts.insert(lines_[i].text);
    auto const have_number = std::ranges::any_of(lines, [&](std::size_t i) { return lines_[i].number.has_value(); });
    auto const open_pages = 2 * std::ranges::count_if(lines, [&](std::size_t i) { return lines_[i].opens_page(); }) >= std::ssize(lines);
    if (have_number || 2 * texts.size() > lines.size())
        return Repetition::None;
    if (texts.size() == 1)
        return open_pages ? Repetition::OfOneOnPages : Repetition::OfOne;
    return open_pages ? Repetition::None : Repetition::OfSome;
}

// In a list there is far less below each line than what the chapters have.
std::uint64_t Finder::hardly_a_word(Lines const& lines) const
{
    constexpr std::uint64_t most = 20;
    return lines.empty() ? most : std::min(most, document_.words_between(lines_[lines.front()].position, document_.blocks()) / (4 * lines.size()));
}

// Of what stands below each, if anything does: poems are short, though a long page may stand behind them.
std::uint64_t Finder::usual_length(Lines const& lines) const
{
    std::vector<std::uint64_t> lengths;
    for (std::size_t i = 0; i < lines.size(); ++i)
        if (auto const words = document_.words_between(lines_[lines[i]].position, i + 1 < lines.size() ? lines_[lines[i + 1]].position : document_.blocks()); words > 0)
            lengths.push_back(words);
    std::ranges::sort(lengths);
    return lengths.empty() ? 0 : lengths[lengths.size() / 2];
}

bool Finder::are_poems(Lines const& lines) const
{
    std::size_t poems = 0, others = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const first = lines_[lines[i]].position + 1, end = i + 1 < lines.size() ? lines_[lines[i + 1]].position : document_.blocks();
        if (!lines_[lines[i]].names_page && document_.all_words_between(first, end) > 0)
            ++(is_verse(first, end) ? poems : others);
    }
    return poems > others;
}

// The lines of a title page are shorter.
bool Finder::is_verse(std::size_t first_block, std::size_t end) const
{
    constexpr std::uint64_t fewest_words = 4, most_words = 10;
    auto const lines = document_.lines_between(first_block, end), words = document_.all_words_between(first_block, end);
    return lines > 1 && words >= fewest_words * lines && (words <= most_words * lines || !document_.has_sentences(first_block, end));
}

std::uint64_t Finder::words_on_page(std::size_t line) const
{
    auto const next = std::find_if(lines_.begin() + static_cast<std::ptrdiff_t>(line) + 1, lines_.end(), [](ShortLine const& other) { return other.opens_page(); });
    return document_.words_between(lines_[line].position, next == lines_.end() ? document_.blocks() : next->position);
}

double Finder::share_of_pages(Lines const& lines) const
{
    double pages = 0, opened = 0;
    for (auto i = lines.front(); i < lines_.size(); ++i)
        if (lines_[i].opens_page() && !lines_[i].names_part() && !lines_[i].names_page) {
            ++pages;
            opened += std::ranges::binary_search(lines, i);
        }
    return pages > 1 ? opened / pages : 0;
}

// Of two looks one inside the other, the larger names parts or the smaller one stands within chapters.
void Finder::weigh_looks()
{
    constexpr double penalty = 4;
    auto const size_of = [&](Candidate const& candidate) { return lines_[candidate.series.lines.front()].standing.size; };
    std::set<Candidate*> are_none;
    for (auto& upper : candidates_)
        for (auto& lower : candidates_)
            if (upper.evidence == Evidence::Look && lower.evidence == Evidence::Look && size_of(upper) > size_of(lower) && lower.series.lines.size() >= upper.series.lines.size())
                are_none.insert(name_parts(upper.series.lines, lower.series) ? &upper : &lower);
    for (auto* candidate : are_none)
        candidate->series.points -= penalty;
}

// ---- Without any ----

// A play in three acts, a story in parts without chapters, or a text between a prologue and an epilogue.
std::optional<TitleSeries> Finder::only(auto const& belongs) const
{
    constexpr std::uint64_t running_text = 15;
    TitleSeries found { .lines = lines_that([&](ShortLine const& line) { return belongs(line) && line.reads_like_title() && document_.words_below(index_of(line)) >= running_text; }) };
    return found.lines.size() > 1 ? std::optional(found) : std::nullopt;
}

// A document may hold one chapter: its title opens a page, be it the only one.
std::optional<TitleSeries> Finder::only_title() const
{
    if (std::ranges::any_of(lines_, [](ShortLine const& line) { return line.level > 0; }))
        return std::nullopt;
    auto const is_title = [&](ShortLine const& line) {
        auto const says_chapter = guesses_.chapter_numbers && line.says_chapter();
        auto const is_of_stanza = begins_stanza(index_of(line)) && read_like_verse({ index_of(line) }, words_of_verse);
        auto const is_first_line = guesses_.lines_alone && line.position == 0 && !document_.has_pages() && !line.asks && !is_of_stanza;
        auto const stands_out = guesses_.headings && line.is_prominent() && line.opens_page() && (line.position > 0 || !document_.has_pages());
        return (says_chapter || is_first_line || stands_out) && line.reads_like_title() && document_.words_below(index_of(line)) > 0 && document_.has_sentences(line.position + 1, document_.blocks());
    };
    constexpr std::uint64_t running_text = 25;
    auto const stands_in_front = [&](ShortLine const& line) { return document_.all_words_between(0, line.position) < running_text; };
    auto title = std::ranges::find_if(lines_, [&](ShortLine const& line) { return line.says_chapter() && stands_in_front(line) && is_title(line); }); // below "The Long Way" and "Anna Lee"
    if (title == lines_.end())
        title = std::ranges::find_if(lines_, is_title);
    return title == lines_.end() ? std::nullopt : std::optional(TitleSeries { .lines = { index_of(*title) }, .on_new_pages = 1, .set_off = 1, .counted = title->says_chapter() ? 1. : 0. });
}

}

std::optional<TitleSeries> find_title_series(ShortLines const& document, Guesses const& guesses, Holds holds, std::set<std::size_t> const& in_contents)
{
    return Finder(document, guesses, holds, in_contents).find();
}

}
