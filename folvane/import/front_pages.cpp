#include "folvane/import/front_pages.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/about.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <span>
#include <utility>

namespace folvane::import::front_pages {

namespace {

std::string text_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    auto const text = paragraph ? ir::plain_text(paragraph->c) : heading ? ir::plain_text(heading->c)
                                                                         : "";
    return std::string(trim(text));
}

bool same_words(std::string_view left, std::string_view right)
{
    auto const letters = letters_and_digits(left);
    return !letters.empty() && letters == letters_and_digits(right);
}

bool begins_with_any(std::string_view text, std::span<std::string_view const> beginnings)
{
    auto const lower = lower_case(text);
    return std::ranges::any_of(beginnings, [&](auto beginning) { return lower.starts_with(beginning); });
}

bool is_short(std::string_view text)
{
    constexpr std::size_t most_words = 12;
    return words_of(text).size() <= most_words;
}

// ---- What a line says ----

// "I. Holm" is Ida Holm.
bool is_same_person(std::string_view left, std::string_view right)
{
    constexpr std::size_t most_names = 4;
    auto const first = words_of(left), second = words_of(right);
    auto const are_full = std::min(first.size(), second.size()) > 1 && std::max(first.size(), second.size()) <= most_names;
    return are_full && same_words(first.back(), second.back()) && characters_of(lower_case(first.front())).front() == characters_of(lower_case(second.front())).front();
}

// "by Anna Lee", or the name alone where it is known.
bool names_author(std::string_view text, BookDetails const& book)
{
    constexpr std::string_view beginnings[] = { "by ", "written by ", "edited by ", "compiled by ", "von ", "de ", "par ", "di ", "door ", "av " };
    if (same_words(text, book.author) || is_same_person(text, book.author))
        return true;
    for (auto const beginning : beginnings) {
        if (!lower_case(text).starts_with(beginning))
            continue;
        auto const name = trim(text.substr(beginning.size()));
        return same_words(name, book.author) || (beginning.ends_with("by ") && about::is_written_like_name(name));
    }
    return false;
}

bool is_by_alone(std::string_view text) { return same_words(text, "by") || same_words(text, "written by"); }

bool is_about_rights(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "copyright", "©", "(c)", "all rights reserved", "alle rechte vorbehalten", "tous droits réservés", "todos los derechos reservados", "isbn" };
    return begins_with_any(text, beginnings) || text.contains("©");
}

struct Rights {
    std::optional<std::string> year = {}, holder = {}, isbn = {};
    bool is_all = true; // nothing else is said
};

bool is_year(std::string_view word)
{
    auto const digits = word.find_first_not_of("0123456789");
    return word.size() >= 4 && (digits == word.npos ? word.size() == 4 : digits == 4);
}

// "Copyright © 2019, 2024 by Anna Lee. All rights reserved."
Rights read_rights(std::string_view text, BookDetails const& book)
{
    constexpr std::string_view usual_words[] = { "copyright", "c", "by", "all", "rights", "reserved", "the", "author", "alle", "rechte", "vorbehalten", "tous", "droits", "réservés", "todos",
        "los", "derechos", "reservados", "bei", "par", "por" };
    constexpr std::size_t digits_of_isbn = 10, most_words_of_names = 8;
    Rights rights;
    std::vector<std::string> years, others;
    for (auto const word : words_of(text)) {
        auto const key = letters_and_digits(word);
        auto const first = word.find_first_of("0123456789"), last = word.find_last_of("0123456789X");
        if (first != word.npos && is_year(word.substr(first, last + 1 - first)))
            years.emplace_back(word.substr(first, last + 1 - first));
        else if (first != word.npos && key.size() >= digits_of_isbn && key.find_first_not_of("0123456789x") == key.npos)
            rights.isbn = std::string(word);
        else if (!key.empty() && std::ranges::find(usual_words, key) == std::end(usual_words) && !key.starts_with("isbn"))
            others.emplace_back(word);
    }
    if (!years.empty())
        rights.year = join(years, ", ");
    auto const rest = join(others, " ");
    auto const names = rest.substr(0, rest.find_last_not_of(".,;") + 1);
    if (names.empty() || same_words(names, book.author) || same_words(names, book.title))
        return rights;
    rights.is_all = rights.year && others.size() <= most_words_of_names && about::is_written_like_name(names);
    if (rights.is_all)
        rights.holder = names;
    return rights;
}

bool is_dedication(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "for ", "to ", "dedicated to ", "in memory of ", "in loving memory ", "für ", "meine", "pour ", "à ", "a mi ", "a mis ", "para ", "per ", "voor ", "till ", "til ", "dla " };
    constexpr std::size_t most_words = 40;
    return begins_with_any(text, beginnings) && words_of(text).size() <= most_words;
}

bool is_source_of_quotation(std::string_view text) { return text.starts_with("-") || text.starts_with("–") || text.starts_with("—"); }

// ---- Where the text begins ----

bool is_running_text(ir::Block const& block)
{
    constexpr std::uint64_t enough_words = 25;
    return ir::count_words(block) >= enough_words && !is_about_rights(text_of(block));
}

bool is_page_break(ir::Block const& block) { return std::holds_alternative<ir::PageBreak>(block.kind); }

// A page about rights says much, but it is no text. Without a new page behind it, only its single lines are known.
std::vector<std::span<ir::Block const>> pages_with_text(std::span<ir::Block const> blocks)
{
    constexpr std::uint64_t most_words = 400;
    std::vector<std::span<ir::Block const>> pages;
    while (!blocks.empty()) {
        auto const end = static_cast<std::size_t>(std::ranges::find_if(blocks, is_page_break) - blocks.begin());
        auto const page = blocks.first(end);
        std::uint64_t words = 0;
        for (auto const& block : page)
            words += ir::count_words(block);
        if (end == blocks.size() || words > most_words || std::ranges::none_of(page, [](ir::Block const& line) { return is_about_rights(text_of(line)); }))
            pages.push_back(page);
        blocks = blocks.subspan(std::min(end + 1, blocks.size()));
    }
    return pages;
}

// Talk has short paragraphs, but many of them.
bool has_running_text(std::span<ir::Block const> blocks)
{
    constexpr std::uint64_t enough_words = 60;
    std::uint64_t words = 0;
    auto has_paragraph = false;
    for (auto const& page : pages_with_text(blocks))
        for (auto const& block : page) {
            words += is_about_rights(text_of(block)) ? 0 : ir::count_words(block);
            has_paragraph = has_paragraph || is_running_text(block);
        }
    return words >= enough_words || has_paragraph;
}

std::size_t first_running_text(std::span<ir::Block const> blocks) // or their number
{
    for (auto const& page : pages_with_text(blocks))
        if (auto const found = std::ranges::find_if(page, is_running_text); found != page.end())
            return static_cast<std::size_t>(&*found - blocks.data());
    return blocks.size();
}

std::size_t next_heading(ir::Blocks const& blocks, std::size_t from)
{
    auto const is_chapter = [](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && heading->level == 1;
    };
    return static_cast<std::size_t>(std::find_if(blocks.begin() + static_cast<std::ptrdiff_t>(from), blocks.end(), is_chapter) - blocks.begin());
}

bool names_an_author(std::string_view text, BookDetails const& book) { return names_author(text, book) || is_by_alone(text); }

// A title page may be styled like the chapters. A short poem is none.
bool is_on_title_page(std::string_view heading, std::span<ir::Block const> below, std::string_view next_heading, BookDetails const& book)
{
    auto const lines = std::ranges::count_if(below, [](ir::Block const& line) { return !text_of(line).empty(); });
    auto const names_someone = std::ranges::any_of(below, [&](ir::Block const& line) { return names_an_author(text_of(line), book) || is_about_rights(text_of(line)); });
    if (same_words(heading, book.title) && (lines < 2 || names_someone))
        return true; // else it is the poem that the book is called after
    if (names_an_author(heading, book) || is_about_rights(heading))
        return true;
    auto const has_words = std::ranges::any_of(below, [](ir::Block const& line) { return ir::count_words(line) > 0; });
    if (!has_words)
        return is_dedication(heading) || (is_short(heading) && names_an_author(next_heading, book));
    return std::ranges::any_of(below, [&](ir::Block const& line) { return names_an_author(text_of(line), book); });
}

struct Front {
    std::size_t end;
    bool runs_into_text = false; // without a heading or a new page between
};

Front find_front(ir::Blocks const& blocks, BookDetails const& book)
{
    std::span const all(blocks);
    auto end = next_heading(blocks, 0);
    if (end == blocks.size() || has_running_text(all.first(end))) {
        // The text begins without a heading. What belongs to it on its first page stays there.
        end = first_running_text(all.first(end));
        if (end < blocks.size())
            return { end, end > 0 && !is_page_break(blocks[end - 1]) };
        // A picture book: its title page alone stands before the text.
        auto const first_page = static_cast<std::size_t>(std::ranges::find_if(blocks, is_page_break) - blocks.begin());
        auto const is_title_page = first_page < blocks.size() && std::ranges::any_of(all.first(first_page), [&](ir::Block const& line) { return same_words(text_of(line), book.title) || names_author(text_of(line), book); });
        return { is_title_page ? first_page + 1 : 0 };
    }
    while (end < blocks.size()) {
        auto const next = next_heading(blocks, end + 1);
        auto const below = all.subspan(end + 1, next - end - 1);
        if (next == blocks.size() || has_running_text(below) || !is_on_title_page(text_of(blocks[end]), below, text_of(blocks[next]), book))
            break;
        end = next;
    }
    return { end };
}

// ---- Pages ----

// Any such page is set like a motto: in the front matter, without a heading.
ir::Block heading_of_page(std::string_view name)
{
    return { ir::Heading { .c = { { ir::Str { std::string(name) } } }, .classes = { "epigraph", "untitled", "unlisted" } } };
}

std::string first_words(ir::Blocks const& page)
{
    std::string words;
    ir::visit_blocks(page, [&](ir::Block const& block) {
        if (words.empty())
            words = text_of(block);
    });
    return words.empty() ? "a picture" : words;
}

// Then its words say all: no notes hang on them.
bool is_plain_text(ir::Blocks const& page)
{
    auto has_more = std::ranges::any_of(page, [](ir::Block const& block) { return !std::holds_alternative<ir::Para>(block.kind); });
    ir::visit_inlines(page, [&](ir::Inline const& run) {
        has_more = has_more || std::holds_alternative<ir::Note>(run.kind) || std::holds_alternative<ir::InlineImage>(run.kind);
    });
    return !has_more;
}

// Centred, as such pages are; but not where someone has written at length.
ir::Blocks centred(ir::Blocks page)
{
    if (!std::ranges::all_of(page, [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind) && is_short(text_of(block)); }))
        return page;
    return { { ir::Aligned { "center", std::move(page) } } };
}

class Arranger {
public:
    explicit Arranger(BookDetails const& book)
        : book_(book)
        , arranged_ { book }
    {
    }

    void add_page(ir::Blocks page)
    {
        leave_out_address(page);
        leave_out_title(page, IsTitlePage::Perhaps);
        take_lines_about_rights(page);
        make_page(std::move(page));
    }

    // Of a page that the text begins on.
    ir::Blocks without_title(ir::Blocks page)
    {
        leave_out_title(page, IsTitlePage::No);
        return page;
    }

    bool has_pages() const { return !front_.empty(); }
    void add_text(ir::Blocks text) { std::ranges::move(text, std::back_inserter(front_)); }

    Arranged finish(ir::Blocks& front)
    {
        front = std::move(front_);
        return std::move(arranged_);
    }

private:
    enum class IsTitlePage {
        No, // the text begins on it, so only what the book knows stays out
        Perhaps,
    };

    void leave_out(ir::Block& line)
    {
        if (!is_plain_text({ line }))
            return;
        arranged_.left_out.push_back(text_of(line));
        line = { ir::PageBreak {} }; // goes at the end
    }

    // The title may take several lines.
    std::size_t title_ends_at(ir::Blocks const& page, std::size_t first) const
    {
        std::string lines;
        for (auto end = first; end < page.size(); ++end) {
            lines += letters_and_digits(text_of(page[end]));
            if (same_words(lines, book_.title))
                return end + 1;
        }
        return first;
    }

    // What agents and editors want to know stands above the title, or around it.
    void leave_out_address(ir::Blocks& page)
    {
        auto const last = std::ranges::find_if(page.rbegin(), page.rend(), [](ir::Block const& line) { return about::is_for_an_agent(text_of(line)); });
        for (auto line = page.begin(); line != last.base(); ++line)
            if (!same_words(text_of(*line), book_.title) && is_short(text_of(*line)))
                leave_out(*line);
        std::erase(page, ir::Block { ir::PageBreak {} });
    }

    void leave_out_title(ir::Blocks& page, IsTitlePage is_title_page)
    {
        std::size_t title_end = 0;
        for (std::size_t i = 0; i < page.size() && title_end == 0; ++i)
            if (auto const end = title_ends_at(page, i); end > i) {
                std::ranges::for_each(std::span(page).subspan(i, end - i), [&](ir::Block& line) { leave_out(line); });
                title_end = end;
            }
        if (title_end == 0 && is_title_page == IsTitlePage::No)
            return;
        auto names_someone = false;
        for (std::size_t i = 0; i < page.size(); ++i) {
            auto const text = text_of(page[i]);
            auto const has_name_below = is_by_alone(text) && i + 1 < page.size() && about::looks_like_name(text_of(page[i + 1]));
            if (!has_name_below && !names_author(text, book_))
                continue;
            take_subtitle(page, title_end, i);
            leave_out(page[i]);
            if (has_name_below)
                leave_out(page[i + 1]);
            names_someone = true;
        }
        if (title_end > 0 && title_end + 1 == page.size() && !names_someone && !is_dedication(text_of(page[title_end])))
            take_subtitle(page, title_end, page.size());
        std::erase(page, ir::Block { ir::PageBreak {} });
        if (title_end > 0 && names_someone && is_title_page == IsTitlePage::Perhaps)
            take_rest_of_title_page(page);
    }

    // "A Novel", "Translated by Ruth Carver", the publisher
    void take_rest_of_title_page(ir::Blocks& page)
    {
        auto const belongs = [](ir::Block const& line) {
            auto const text = text_of(line);
            return std::holds_alternative<ir::Para>(line.kind) && is_short(text) && !is_dedication(text) && !is_about_rights(text) && !text.starts_with("“") && !text.starts_with('"')
                && !is_source_of_quotation(text) && !text.ends_with('.') && text.find_first_of("0123456789") == text.npos;
        };
        if (!std::ranges::all_of(page, belongs) || !is_plain_text(page))
            return;
        for (auto& line : page) {
            auto const text = text_of(line);
            auto& detail = arranged_.details.subtitle ? arranged_.details.colophon : arranged_.details.subtitle;
            detail = detail ? *detail + "\n\n" + text : text;
            leave_out(line);
        }
        page.clear();
    }

    // What stands between title and author. Without a title that the book knows, the first line there is one.
    void take_subtitle(ir::Blocks& page, std::size_t first, std::size_t end)
    {
        auto has_title = first > 0;
        for (auto i = first; i < end; ++i) {
            auto const text = text_of(page[i]);
            if (text.empty() || !is_short(text) || is_about_rights(text) || arranged_.details.subtitle)
                continue;
            if (!has_title)
                has_title = true;
            else if (auto& author = arranged_.details.author; author.empty() && about::is_written_like_name(text))
                author = text;
            else
                arranged_.details.subtitle = text;
            leave_out(page[i]);
        }
    }

    void take_lines_about_rights(ir::Blocks& page)
    {
        auto first = std::ranges::find_if(page, [](ir::Block const& block) { return is_about_rights(text_of(block)); });
        if (first == page.end())
            return;
        auto const is_something_else = [](ir::Block const& block) {
            auto const text = text_of(block);
            return !std::holds_alternative<ir::Para>(block.kind) || is_dedication(text) || text.starts_with("“") || text.starts_with('"');
        };
        auto const end = std::find_if(first + 1, page.end(), is_something_else);
        while (first != page.begin() && !is_something_else(*(first - 1))) // "First published in 2023"
            --first;
        std::for_each(first, end, [&](ir::Block& line) { take_line_about_rights(line); });
        page.erase(first, end);
    }

    void take_line_about_rights(ir::Block& line)
    {
        auto const text = text_of(line);
        auto const rights = read_rights(text, book_);
        auto& details = arranged_.details;
        if (!rights.is_all || (details.isbn && rights.isbn)) {
            auto const is_about_fiction = lower_case(text).contains("fiction");
            auto& field = is_about_rights(text) && !rights.isbn ? details.rights_statement : is_about_fiction ? details.disclaimer
                                                                                                              : details.colophon;
            field = field ? *field + "\n\n" + text : text;
            return;
        }
        for (auto const& [detail, said] : { std::pair(&details.copyright_year, &rights.year), { &details.copyright_holder, &rights.holder }, { &details.isbn, &rights.isbn } })
            if (!*detail)
                *detail = *said;
        leave_out(line);
    }

    void make_page(ir::Blocks page)
    {
        auto const has_words = std::ranges::any_of(page, [](ir::Block const& block) { return !text_of(block).empty() || !std::holds_alternative<ir::SceneBreak>(block.kind); });
        if (page.empty() || !has_words)
            return;
        if (auto* heading = std::get_if<ir::Heading>(&page.front().kind)) {
            heading->level = 1;
            heading->classes.emplace_back("unnumbered");
            arranged_.pages.push_back(first_words(page));
            std::ranges::move(page, std::back_inserter(front_));
            return;
        }
        if (is_plain_text(page) && is_dedication(first_words(page)) && !arranged_.details.dedication) {
            std::vector<std::string> lines;
            std::ranges::transform(page, std::back_inserter(lines), text_of);
            arranged_.pages.push_back(lines.front());
            arranged_.details.dedication = join(lines, "\n");
            return;
        }
        auto const is_quotation = std::ranges::any_of(page, [](ir::Block const& block) { return std::holds_alternative<ir::BlockQuote>(block.kind); });
        if (is_quotation)
            return put_down("Epigraph", std::move(page));
        if (page.size() > 1 && is_source_of_quotation(text_of(page.back()))) {
            auto [blocks, attribution] = take_attribution(std::move(page));
            return put_down("Epigraph", { { ir::BlockQuote { std::move(blocks), std::move(attribution) } } });
        }
        put_down("Opening page", centred(std::move(page)));
    }

    void put_down(std::string_view name, ir::Blocks page)
    {
        arranged_.pages.push_back(first_words(page));
        front_.push_back(heading_of_page(name));
        std::ranges::move(page, std::back_inserter(front_));
    }

    BookDetails const& book_;
    Arranged arranged_;
    ir::Blocks front_;
};

// The pages before the text, taken out of the blocks. Headings are lines like any other there.
std::vector<ir::Blocks> take_pages(ir::Blocks& blocks, std::size_t count)
{
    auto const end = blocks.begin() + static_cast<std::ptrdiff_t>(count);
    std::vector<ir::Blocks> pages(1);
    for (auto& block : std::ranges::subrange(blocks.begin(), end)) {
        if (std::holds_alternative<ir::PageBreak>(block.kind)) {
            pages.emplace_back();
            continue;
        }
        if (auto const* scene_break = std::get_if<ir::SceneBreak>(&block.kind); scene_break && scene_break->style == "blank")
            continue;
        if (auto* heading = std::get_if<ir::Heading>(&block.kind); heading && heading->level == 1)
            block = { ir::Para { .c = ir::Inlines(heading->c) } };
        pages.back().push_back(std::move(block));
    }
    blocks.erase(blocks.begin(), end);
    return pages;
}

void put_before(ir::Blocks& blocks, ir::Blocks front)
{
    std::ranges::move(blocks, std::back_inserter(front));
    blocks = std::move(front);
}

}

// Without a heading the text would run on from the last page in front.
static ir::Blocks heading_of_text(ir::Blocks const& text, BookDetails const& book)
{
    auto const next = next_heading(text, 0);
    if (std::ranges::all_of(std::span(text).first(next), [](ir::Block const& block) { return ir::count_words(block) == 0; }))
        return {};
    auto const is_whole_book = next == text.size() && !book.title.empty();
    ir::Heading heading { .c = { { ir::Str { is_whole_book ? book.title : "Opening" } } } };
    heading.classes = is_whole_book ? std::vector<std::string> { "chapter", "unnumbered" } : std::vector<std::string> { "untitled", "unlisted" };
    return { { std::move(heading) } };
}

Arranged arrange(ir::Blocks& blocks, BookDetails const& book)
{
    auto const [end, runs_into_text] = find_front(blocks, book);
    auto pages = take_pages(blocks, end);
    auto page_with_text = runs_into_text ? std::exchange(pages.back(), {}) : ir::Blocks {};
    Arranger arranger(book);
    for (auto& page : pages)
        arranger.add_page(std::move(page));
    if (arranger.has_pages())
        arranger.add_text(heading_of_text(blocks, book));
    if (runs_into_text)
        arranger.add_text(arranger.without_title(std::move(page_with_text)));
    ir::Blocks front;
    auto arranged = arranger.finish(front);
    put_before(blocks, std::move(front));
    return arranged;
}

void keep_as_typed(ir::Blocks& blocks, BookDetails const& book)
{
    auto const [end, runs_into_text] = find_front(blocks, book);
    if (runs_into_text)
        return;
    ir::Blocks front;
    for (auto& page : take_pages(blocks, end)) {
        if (page.empty())
            continue;
        front.push_back(heading_of_page("Opening page"));
        std::ranges::move(centred(std::move(page)), std::back_inserter(front));
    }
    if (!front.empty())
        std::ranges::move(heading_of_text(blocks, book), std::back_inserter(front));
    put_before(blocks, std::move(front));
}

}
