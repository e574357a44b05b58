#include "folvane/import/front_pages.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/about.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/written_names.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/styled_text.hpp"
#include "folvane/title_number.hpp"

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

bool has_digit(std::string_view text) { return text.find_first_of("0123456789") != text.npos; }

bool is_short(std::string_view text)
{
    constexpr std::size_t most_words = 12;
    return words_of(text).size() <= most_words;
}

// ---- What a line says ----

// "I. Holm" is Ida Holm. Ian Holm isn't.
bool is_same_person(std::string_view left, std::string_view right)
{
    auto const first = words_of(left), second = words_of(right);
    if (std::min(first.size(), second.size()) < 2 || !same_words(first.back(), second.back()))
        return false;
    auto const name = letters_and_digits(first.front()), other = letters_and_digits(second.front());
    return name == other || (std::min(character_count(name), character_count(other)) == 1 && (name.starts_with(other) || other.starts_with(name)));
}

// "Rev. Anna Lee", "Sir Tom Lee", "Anna Lee, PhD". "J. Lee" begins with a name.
std::string_view without_titles(std::string_view name)
{
    constexpr std::string_view titles[] = { "sir", "dame", "lord", "lady", "doctor", "professor", "reverend", "father", "sister", "pastor", "rabbi", "captain", "major", "colonel" };
    constexpr std::size_t letters_of_initial = 1;
    auto const is_degree = [](std::string_view word) { return std::ranges::count_if(characters_of(word), is_upper_case) > 1; };
    auto const comma = std::min(name.find(','), name.size());
    if (std::ranges::all_of(words_of(name.substr(comma)), [&](std::string_view word) { return word == "," || is_degree(word); }))
        name = name.substr(0, comma);
    for (auto words = words_of(name); words.size() > 2; words = words_of(name)) {
        auto const key = letters_and_digits(words.front());
        auto const is_shortened = words.front().find('.') == words.front().size() - 1 && character_count(key) > letters_of_initial;
        if (!is_shortened && std::ranges::find(titles, key) == std::end(titles))
            break;
        name.remove_prefix(static_cast<std::size_t>(words[1].data() - name.data()));
    }
    return name;
}

// "by Anna Lee", or the name alone. It may be one of several.
bool names_author(std::string_view text, BookDetails const& book)
{
    constexpr std::string_view beginnings[] = { "", "by ", "written by ", "von ", "de ", "par ", "di ", "door ", "av ", "por " };
    return std::ranges::any_of(beginnings, [&](auto beginning) {
        if (!lower_case(text).starts_with(beginning))
            return false;
        auto const name = text.substr(beginning.size());
        auto const letters = letters_and_digits(name);
        return same_words(name, book.author) || is_same_person(name, book.author) || is_same_person(without_titles(name), without_titles(book.author)) || (letters.size() > 1 && words_of(name).size() > 1 && letters_and_digits(book.author).contains(letters));
    });
}

bool is_by_alone(std::string_view text) { return same_words(text, "by") || same_words(text, "written by"); }

bool reserves_rights(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "all rights reserved", "alle rechte vorbehalten", "tous droits réservés", "todos los derechos reservados" };
    return begins_with_any(text, beginnings);
}

bool is_about_rights(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "copyright", "(c)", "isbn" };
    return begins_with_any(text, beginnings) || reserves_rights(text) || text.contains("©");
}

bool says_rights(std::span<ir::Block const> lines)
{
    return std::ranges::any_of(lines, [](ir::Block const& line) { return is_about_rights(text_of(line)); });
}

struct Rights {
    std::optional<std::string> year = {}, holder = {}, isbn = {};
};

bool is_year(std::string_view word)
{
    auto const digits = word.find_first_not_of("0123456789");
    return word.size() >= 4 && (digits == word.npos ? word.size() == 4 : digits == 4);
}

// "Copyright © 2019, 2024 by Anna Lee. All rights reserved." Nothing where more is said.
std::optional<Rights> read_rights(std::string_view text, BookDetails const& book)
{
    constexpr std::string_view usual_words[] = { "copyright", "c", "by", "all", "rights", "reserved", "the", "author", "alle", "rechte", "vorbehalten", "tous", "droits", "réservés", "todos",
        "los", "derechos", "reservados", "bei", "par", "por" };
    constexpr std::size_t digits_of_isbn = 10, most_words_of_names = 8;
    if (!is_about_rights(text))
        return std::nullopt;
    Rights rights;
    std::vector<std::string> years, others;
    for (auto const word : words_of(text)) {
        auto const key = letters_and_digits(word);
        auto const first = word.find_first_of("0123456789"), last = word.find_last_of("0123456789X");
        if (first != word.npos && is_year(word.substr(first, last + 1 - first)))
            years.emplace_back(word.substr(first, last + 1 - first));
        else if (first != word.npos && key.size() >= digits_of_isbn && key.find_first_not_of("0123456789x") == key.npos && !rights.isbn)
            rights.isbn = std::string(word);
        else if (!key.empty() && std::ranges::find(usual_words, key) == std::end(usual_words) && !key.starts_with("isbn"))
            others.emplace_back(word);
    }
    if (!years.empty())
        rights.year = join(years, ", ");
    auto const rest = join(others, " ");
    auto const names = rest.substr(0, rest.find_last_not_of(".,;") + 1);
    auto const is_holder = same_words(names, book.author) || (rights.year && others.size() <= most_words_of_names && written_names::is_written_like_name(names));
    if (!names.empty() && (!is_holder || text.starts_with(others.front()))) // "Illustrations © 2022 Ida Holm"
        return std::nullopt;
    if (!names.empty())
        rights.holder = names;
    return rights;
}

// "For Tom", but not "For permission requests, write to the publisher."
bool is_dedication(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "for ", "to ", "dedicated to ", "in memory of ", "in loving memory ", "für ", "meiner ", "meinem ", "meinen ", "pour ", "à ", "a mi ", "a mis ", "a mia ", "a mio ", "ai miei ", "ao meu ", "aos meus ", "para ", "per ", "voor ", "till ", "til ", "dla " };
    constexpr std::size_t most_words = 40;
    auto const lower = lower_case(text);
    return begins_with_any(text, beginnings) && words_of(text).size() <= most_words && !lower.contains("permission") && !lower.contains("informati");
}

bool is_source_of_quotation(std::string_view text) { return text.starts_with("-") || text.starts_with("–") || text.starts_with("—"); }
bool is_quotation(std::string_view text) { return text.starts_with("“") || text.starts_with('"') || is_source_of_quotation(text); }

// Of the book, not of its text: "Translated by Ruth Carver", "Northgate Press"
bool names_maker(std::string_view text)
{
    constexpr std::string_view beginnings[] = { "translat", "edited by", "compiled by", "illustrated by", "illustrations ", "cover ", "maps by", "photographs by", "pictures by", "drawings by", "foreword by", "introduction by", "with a foreword ",
        "aus dem ", "übersetz", "herausgegeben ", "illustriert von", "bilder von", "zeichnungen von", "fotos von", "mit einem vorwort", "tradu", "illustré par", "édité par", "ilustra", "edición de", "tradott", "illustrazioni ", "a cura di" };
    constexpr std::string_view presses[] = { "press", "books", "publishing", "publishers", "verlag", "éditions", "editions", "ediciones", "editorial", "edizioni", "editore", "editora", "edições" };
    return begins_with_any(text, beginnings)
        || std::ranges::any_of(words_of(text), [&](auto word) { return std::ranges::find(presses, letters_and_digits(word)) != std::end(presses); });
}

// "A Novel", "Love Poems", "Kurzgeschichten"
bool names_kind(std::string_view text)
{
    constexpr std::string_view kinds = "novel roman romaan román роман powieść повест story storie tales fable histor geschicht erzählung märchen fabel récit conte nouvelle histoire cuento relato fábula conto racconti fiabe favole "
                                       "história verhalen berättelser fortællinger opowia opowieś povídky рассказ cerita thriller mystery krimi satire sátira satira trilog saga collection anthology works werke "
                                       "poem poetry verse sonnet sonet ballad haiku gedicht lyrik poèm poés poes dikter digte wiersze básně стих puisi song lied chanson canci canzon prose prosa "
                                       "play drama comedy tragedy theat spiel komödie tragödie comédie tragédie théâtre comedia tragedia teatro commedia fantas "
                                       "memoir mémoire memori memóri erinnerung biogra chronicle chronik chronique crónica crônica cronach diary diari diário journal letters briefe lettre lettere cartas bericht reportage dziennik pamiętnik "
                                       "life leben cook recipe recette receta receita ricette rezept guide book buch boek handbok manual ratgeber manuel guida guía guia essay essai ensay ensai saggi "
                                       "thoughts gedanken pensées reflect reflexion meditat sermon predigt aphoris sketch skizze";
    auto const lower = lower_case(text);
    return std::ranges::any_of(words_of(kinds), [&](auto kind) { return lower.contains(kind); });
}

constexpr std::string_view kinds_of_collections = " stories poems erzählungen kurzgeschichten gedichte nouvelles poèmes cuentos contos racconti poemas poesie ";

bool is_one_of(std::string_view words, std::string_view word) { return words.contains(" " + std::string(word) + " "); }

// As a heading right below the title. "Letters", "History" and "A Play in the Park" are chapters that nobody has written yet.
bool is_only_kind(std::string_view text)
{
    constexpr std::string_view articles = " a ein eine un une una um uma ";
    constexpr std::string_view kinds = " novel novella novela roman romanzo román роман powieść erzählung récit memoir thriller krimi kriminalroman ";
    auto const is_kind = [](std::string_view word) { return is_one_of(kinds, word) || is_one_of(kinds_of_collections, word); };
    auto const lower = lower_case(text);
    auto const words = words_of(lower);
    return (words.size() == 1 && is_kind(words[0])) || (words.size() > 1 && is_one_of(articles, words[0]) && is_kind(words[1]));
}

bool names_draft(std::string_view text)
{
    constexpr std::string_view drafts[] = { "draft", "manuscript", "entwurf", "fassung", "manuskript", "brouillon", "manuscrit", "borrador", "bozza", "manoscritto", "rascunho" };
    return std::ranges::any_of(drafts, [lower = lower_case(text)](auto draft) { return lower.contains(draft); });
}

// "The sea gives nothing back." / "Jules Carter"
bool is_quotation_with_source(std::span<ir::Block const> lines)
{
    constexpr std::size_t most_lines = 8;
    if (lines.size() < 2 || lines.size() > most_lines || says_rights(lines))
        return false;
    auto const source = text_of(lines.back()), words = text_of(lines[lines.size() - 2]);
    return is_source_of_quotation(source) || (written_names::is_written_like_name(source) && !names_maker(source) && lead_ins::ends_sentence(words));
}

bool is_part_of_address(std::string_view text) { return words_of(text).size() <= 3 || has_digit(text); }

// "12 High Street", "Hauptstraße 12". Below a title, "Book 2" would be none.
bool is_street(std::string_view text, bool is_above_title)
{
    auto const begins_with_digit = [](std::string_view word) { return word.front() >= '0' && word.front() <= '9'; };
    auto const words = words_of(text);
    return words.size() > 1 && (begins_with_digit(words.front()) || (is_above_title && begins_with_digit(words.back()) && !is_year(words.back())));
}

// ---- Where the text begins ----

bool is_running_text(ir::Block const& block)
{
    constexpr std::uint64_t enough_words = 25;
    return ir::count_words(block) >= enough_words && !is_about_rights(text_of(block));
}

bool is_page_break(ir::Block const& block) { return std::holds_alternative<ir::PageBreak>(block.kind); }

constexpr std::uint64_t most_words_about_rights = 400;

std::uint64_t count_words(std::span<ir::Block const> blocks)
{
    std::uint64_t words = 0;
    for (auto const& block : blocks)
        words += ir::count_words(block);
    return words;
}

// A page about rights says much, but it is no text. Without a new page behind it, only its single lines are known.
std::vector<std::span<ir::Block const>> pages_with_text(std::span<ir::Block const> blocks)
{
    std::vector<std::span<ir::Block const>> pages;
    while (!blocks.empty()) {
        auto const end = static_cast<std::size_t>(std::ranges::find_if(blocks, is_page_break) - blocks.begin());
        auto const page = blocks.first(end);
        if (end == blocks.size() || count_words(page) > most_words_about_rights || !says_rights(page))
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

// A title page may be styled like the chapters. A short poem is none.
bool is_on_title_page(std::string_view heading, std::span<ir::Block const> below, std::string_view next_heading, BookDetails const& book)
{
    constexpr std::string_view beginnings[] = { "by ", "written by ", "edited by ", "compiled by " };
    constexpr std::string_view dedications[] = { "for my ", "to my ", "dedicated to ", "in memory of ", "in loving memory ", "für mein", "meiner ", "meinem ", "meinen ", "à m", "a mi ", "a mis ", "a mia ", "a mio ", "ai miei ", "ao meu ", "aos meus " }; // "To the North" is a part
    constexpr std::string_view for_someone[] = { "for ", "für ", "pour ", "para ", "per " }; // "For Tom"
    auto const lines = std::ranges::count_if(below, [](ir::Block const& line) { return !text_of(line).empty(); });
    auto const names_someone = std::ranges::any_of(below, [&](ir::Block const& line) { return names_author(text_of(line), book) || is_by_alone(text_of(line)); });
    auto const is_about_book = names_someone || says_rights(below);
    if (same_words(heading, book.title) && (lines < 2 || is_about_book))
        return true; // else it is the poem that the book is called after
    if (names_author(heading, book) || is_by_alone(heading) || is_about_rights(heading) || (is_dedication(heading) && is_quotation_with_source(below)))
        return true;
    if (std::ranges::none_of(below, [](ir::Block const& line) { return ir::count_words(line) > 0; }))
        return begins_with_any(heading, dedications) || (begins_with_any(heading, for_someone) && words_of(heading).size() == 2) || (is_short(heading) && (names_author(next_heading, book) || is_by_alone(next_heading)));
    return names_someone || (lines == 1 && std::ranges::any_of(below, [&](ir::Block const& line) { return begins_with_any(text_of(line), beginnings); }));
}

// "A Novel", styled like the title right above it. Above "Poems" and "Essays" in one book, each is a part.
bool is_kind_below_title(std::span<ir::Block const> blocks, std::size_t heading, BookDetails const& book)
{
    auto const is_kind = [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind) && is_only_kind(text_of(block)); };
    return heading > 0 && same_words(text_of(blocks[heading - 1]), book.title) && is_kind(blocks[heading]) && std::ranges::count_if(blocks, is_kind) == 1;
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
        if (auto const text = first_running_text(below); text < below.size() && is_about_rights(text_of(blocks[end])) && count_words(below) > most_words_about_rights)
            return { end + 1 + text, text == 0 || !is_page_break(below[text - 1]) }; // a copyright page ends where the text begins
        auto const is_subtitle = count_words(below) == 0 && is_kind_below_title(all, end, book);
        if (next == blocks.size() || has_running_text(below) || !(is_subtitle || is_on_title_page(text_of(blocks[end]), below, text_of(blocks[next]), book)))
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

// The title may take several lines. Gives `first` where it doesn't begin there.
std::size_t title_ends_at(std::span<ir::Block const> lines, std::size_t first, BookDetails const& book)
{
    auto const title = letters_and_digits(book.title);
    std::string letters;
    for (auto end = first; end < lines.size() && title.starts_with(letters) && (end == first || !letters.empty()); ++end) {
        letters += letters_and_digits(text_of(lines[end]));
        if (letters == title && !title.empty())
            return end + 1;
    }
    return first;
}

bool has_title(std::span<ir::Block const> lines, BookDetails const& book)
{
    for (std::size_t i = 0; i < lines.size(); ++i)
        if (title_ends_at(lines, i, book) > i)
            return true;
    return false;
}

bool has_section(ir::Blocks const& text, ir::SectionKind::Known kind)
{
    return std::ranges::any_of(text, [&](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && heading->level == 1 && sections::canonical_kind(text_of(block)) == kind;
    });
}

// A line that may stand on a title page.
bool is_plain_line(ir::Block const& line)
{
    auto const text = text_of(line);
    return is_plain_text({ line }) && is_short(text) && !text.ends_with('.') && !is_dedication(text) && !is_about_rights(text) && !is_quotation(text);
}

bool has_maker(std::span<ir::Block const> lines) // "Edited by Anna Lee"
{
    return std::ranges::any_of(lines, [](ir::Block const& line) { return is_plain_line(line) && names_maker(text_of(line)); });
}

// "Northgate House", "London" and "First Draft" say less.
bool may_be_verse(std::span<ir::Block const> lines)
{
    constexpr std::size_t most_words = 8;
    std::size_t words = 0;
    for (auto const& line : lines)
        if (auto const text = text_of(line); !names_maker(text))
            words += words_of(text).size();
    return words > most_words;
}

// "A Memoir", but not "Foreword" or "Chapter 1", which nobody has written yet.
bool may_be_subtitle(std::string_view heading)
{
    auto const number = title_number::read(heading);
    return sections::canonical_kind(heading) == ir::SectionKind::Chapter && !(number && number->counts == title_number::Counts::Chapters);
}

void make_line(ir::Block& block)
{
    if (auto const* heading = std::get_if<ir::Heading>(&block.kind))
        block = { ir::Para { .c = ir::Inlines(heading->c) } };
}

class Arranger {
public:
    // Among the chapters the author may have written a page that the program would make.
    Arranger(BookDetails const& book, std::string_view subtitle, std::span<ir::Blocks const> pages, ir::Blocks const& text)
        : book_(book)
        , subtitle_(subtitle)
        , has_title_(std::ranges::any_of(pages, [&](ir::Blocks const& page) { return has_title(page, book); }))
        , has_copyright_page_(has_section(text, ir::SectionKind::Copyright))
        , has_dedication_(has_section(text, ir::SectionKind::Dedication))
        , arranged_ { book }
    {
    }

    void add_page(ir::Blocks page)
    {
        if (auto const kind = leave_out_title(page, Below::Nothing); kind != TitlePage::No)
            take_rest_of_title_page(page, kind);
        if (!has_copyright_page_)
            take_lines_about_rights(page);
        make_page(std::move(page));
    }

    // Of a page that the text begins on.
    ir::Blocks without_title(ir::Blocks page)
    {
        leave_out_title(page, Below::Text);
        return page;
    }

    bool has_pages() const { return !front_.empty(); }
    void add_text(ir::Blocks text) { std::ranges::move(text, std::back_inserter(front_)); }

    Arranged finish(ir::Blocks& front)
    {
        front = std::move(front_);
        if (same_words(arranged_.details.copyright_holder.value_or(""), book_.author))
            arranged_.details.copyright_holder = book_.copyright_holder; // as long as nobody else is named, it is the author
        return std::move(arranged_);
    }

private:
    enum class TitlePage {
        No,
        WithoutAuthor,
        WithAuthor,
    };
    enum class Below { // the page
        Nothing,
        Text,
    };
    enum class Says {
        Something,
        Title,
        Author,
        Address,
    };

    std::vector<Says> what_lines_say(ir::Blocks const& page) const
    {
        std::vector<Says> said(page.size(), Says::Something);
        for (std::size_t i = 0; i < page.size(); ++i) {
            auto const text = text_of(page[i]);
            if (auto const end = title_ends_at(page, i, book_); end > i) {
                std::fill(said.begin() + static_cast<std::ptrdiff_t>(i), said.begin() + static_cast<std::ptrdiff_t>(end), Says::Title);
                i = end - 1;
            } else if (names_author(text, book_) || (is_by_alone(text) && i + 1 < page.size() && names_author(text_of(page[i + 1]), book_)))
                said[i] = Says::Author;
        }
        return said;
    }

    // Around the title, an address leads from the number of a house to a telephone number or the like. Below the title of a page
    // about rights it is the publisher's.
    static void find_address(ir::Blocks const& page, std::vector<Says>& said)
    {
        auto const fits = [&](std::size_t line) { return said[line] != Says::Something || is_plain_line(page[line]); };
        auto const title = static_cast<std::size_t>(std::ranges::find(said, Says::Title) - said.begin());
        auto begin = title, end = title;
        while (begin > 0 && fits(begin - 1))
            --begin;
        while (end < page.size() && fits(end))
            ++end;
        if (says_rights(page))
            end = title;
        for (auto i = begin; i < end; ++i) {
            if (said[i] != Says::Something || !about::is_for_an_agent(text_of(page[i])))
                continue;
            auto first = i;
            for (auto above = i; above-- > begin && said[above] == Says::Something && is_part_of_address(text_of(page[above]));)
                if (is_street(text_of(page[above]), above < title))
                    first = above;
            std::fill(said.begin() + static_cast<std::ptrdiff_t>(first), said.begin() + static_cast<std::ptrdiff_t>(i + 1), Says::Address);
        }
    }

    // It begins with the title, or also names the author. Where no page has the book's title, the manuscript had another.
    bool is_title_page(ir::Blocks const& page, std::vector<Says> const& said) const
    {
        auto const authors = std::ranges::count(said, Says::Author);
        if (std::ranges::find(said, Says::Title) != said.end())
            return said.front() == Says::Title || authors > 0;
        return authors == std::ssize(said) || (!has_title_ && said.size() == 2 && said.back() == Says::Author && is_plain_line(page.front()));
    }

    // The first line behind the title, above the author's name or below it, where "New York", "Please do not share" or "First Draft of a Novel"
    // may stand, too. A title that the book no longer has, too.
    void take_subtitle(ir::Blocks const& page, std::vector<Says>& said, Below below)
    {
        auto const title = std::ranges::find(said, Says::Title);
        auto const line = std::find_if(title == said.end() ? said.begin() : title, said.end(), [](Says what) { return what != Says::Title && what != Says::Author; });
        if (arranged_.details.subtitle || line == said.end() || *line != Says::Something)
            return;
        auto const place = static_cast<std::size_t>(line - said.begin());
        auto const text = text_of(page[place]);
        auto const is_above_author = std::find(line, said.end(), Says::Author) != said.end() || (below == Below::Nothing && has_maker(std::span(page).subspan(place + 1)));
        auto const may_be_below_author = below == Below::Nothing && std::ranges::find(said, Says::Author) != said.end() && !names_draft(text) && (same_words(text, subtitle_) || (!has_digit(text) && names_kind(text)));
        if (!is_plain_line(page[place]) || names_maker(text) || !(is_above_author || may_be_below_author))
            return;
        arranged_.details.subtitle = text;
        *line = Says::Title;
    }

    // What the title page of a manuscript says, that of the book says again. Other pages stay as they are.
    TitlePage leave_out_title(ir::Blocks& page, Below below)
    {
        auto said = what_lines_say(page);
        if (!is_title_page(page, said))
            return TitlePage::No;
        // Title, subtitle and author may stand in smaller and smaller headings.
        auto const last = std::max(std::ranges::find(said, Says::Title), std::ranges::find(said, Says::Author));
        auto const has_only_subtitle = page.size() == 2 && may_be_subtitle(text_of(page.back()));
        std::ranges::for_each(page | std::views::take(last != said.end() ? last - said.begin() + 1 : has_only_subtitle ? 2
                                                                                                                       : 0),
            make_line);
        auto const may_have_list = [&](ir::Block const& line) { return &line != &page.back() && is_one_of(kinds_of_collections, lower_case(text_of(line))); }; // "Stories"
        if (below == Below::Nothing)
            for (auto& line : page)
                if (is_only_kind(text_of(line)) && !may_have_list(line))
                    make_line(line);
        find_address(page, said);
        take_subtitle(page, said, below);
        for (std::size_t i = 0; i < page.size(); ++i)
            if (said[i] != Says::Something)
                leave_out(page[i]);
        std::erase(page, ir::Block { ir::PageBreak {} });
        return std::ranges::find(said, Says::Author) == said.end() && !has_maker(page) ? TitlePage::WithoutAuthor : TitlePage::WithAuthor;
    }

    void leave_out(ir::Block& line)
    {
        if (!is_plain_text({ line }))
            return;
        arranged_.left_out.push_back(text_of(line));
        line = { ir::PageBreak {} }; // goes at the end
    }

    // "Translated by Ruth Carver" and the publisher go to the copyright page. One line alone below the title is its subtitle.
    void take_rest_of_title_page(ir::Blocks& page, TitlePage kind)
    {
        auto const fits = kind == TitlePage::WithAuthor ? !has_copyright_page_ : page.size() == 1 && !arranged_.details.subtitle;
        auto const has_number = [](ir::Block const& line) { return has_digit(text_of(line)); }; // of a house, maybe
        if (!fits || !std::ranges::all_of(page, is_plain_line) || (kind == TitlePage::WithAuthor && (std::ranges::any_of(page, has_number) || may_be_verse(page))))
            return;
        for (auto& line : page) {
            add_to(kind == TitlePage::WithAuthor ? arranged_.details.colophon : arranged_.details.subtitle, text_of(line));
            leave_out(line);
        }
        page.clear();
    }

    static void add_to(std::optional<std::string>& detail, std::string const& text) { detail = detail ? *detail + "\n\n" + text : text; }

    void take_lines_about_rights(ir::Blocks& page)
    {
        auto first = std::ranges::find_if(page, [](ir::Block const& block) { return is_about_rights(text_of(block)); });
        if (first == page.end())
            return;
        auto const is_something_else = [](ir::Block const& block) {
            auto const text = text_of(block);
            return !is_plain_text({ block }) || is_dedication(text) || is_quotation(text);
        };
        auto const end = std::find_if(first, page.end(), is_something_else);
        while (first != page.begin() && !is_something_else(*(first - 1))) // "First published in 2023"
            --first;
        std::for_each(first, end, [&](ir::Block& line) { take_line_about_rights(line); });
        page.erase(first, end);
    }

    void take_line_about_rights(ir::Block& line)
    {
        auto const text = text_of(line);
        auto& details = arranged_.details;
        auto const rights = read_rights(text, book_);
        auto const statement = details.rights_statement.value_or(std::string(locale_words(book_.language.value_or("")).rights_statement));
        if ((rights && take_rights(*rights)) || (reserves_rights(text) && letters_and_digits(statement).contains(letters_and_digits(text))))
            return leave_out(line);
        add_to(reserves_rights(text) ? details.rights_statement : lower_case(text).contains("fiction") ? details.disclaimer
                                                                                                       : details.colophon,
            text);
    }

    // The copyright page names one year, one holder and one number. A line that says more stays in its own words.
    bool take_rights(Rights const& rights)
    {
        auto& details = arranged_.details;
        std::pair<std::optional<std::string>&, std::optional<std::string> const&> const all[]
            = { { details.copyright_year, rights.year }, { details.copyright_holder, rights.holder }, { details.isbn, rights.isbn } };
        if (std::ranges::any_of(all, [](auto const& pair) { return pair.first && pair.second && *pair.first != *pair.second; }))
            return false;
        for (auto const& [detail, said] : all)
            if (said)
                detail = said;
        return rights.year || rights.holder || rights.isbn;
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
        if (is_plain_text(page) && is_dedication(first_words(page)) && !arranged_.details.dedication && !has_dedication_) {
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
    std::string_view subtitle_;
    bool has_title_, has_copyright_page_, has_dedication_;
    Arranged arranged_;
    ir::Blocks front_;
};

// A whole title page may be typed as one paragraph. Without an author's name it may be a poem that begins with the title.
ir::Blocks lines_of_title(ir::Block block, BookDetails const& book)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    ir::Blocks lines;
    for (auto const& line : paragraph ? styled_text::lines_of(styled_text::flatten(paragraph->c)) : std::vector<styled_text::Pieces> {})
        if (!line.empty())
            lines.push_back({ ir::Para { .c = styled_text::inlines_of(line) } });
    auto const has_author = std::ranges::any_of(lines, [&](ir::Block const& line) { return names_author(text_of(line), book); });
    if (has_author && has_title(lines, book))
        return lines;
    return { std::move(block) };
}

bool is_gap(ir::Block const& block)
{
    auto const* scene_break = std::get_if<ir::SceneBreak>(&block.kind);
    return scene_break && scene_break->style == "blank";
}

bool is_title(ir::Block const& block)
{
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    return heading && heading->level == 1;
}

// The pages before the text, taken out of the blocks. Headings are lines like any other there. A motto has a page of its own, also
// where nothing but empty lines make it.
std::vector<ir::Blocks> take_pages(ir::Blocks& blocks, Front const& front, BookDetails const& book)
{
    auto const end = blocks.begin() + static_cast<std::ptrdiff_t>(front.end);
    std::vector<ir::Blocks> pages(1);
    auto group_end = blocks.begin();
    auto is_motto = false;
    for (auto block = blocks.begin(); block != end; ++block) {
        if (is_page_break(*block))
            pages.emplace_back();
        if (is_page_break(*block) || is_gap(*block))
            continue;
        if (block >= group_end) {
            group_end = std::find_if(block + 1, end, [](ir::Block const& line) { return is_gap(line) || is_page_break(line) || is_title(line); });
            if (is_title(*block))
                group_end = block + 1;
            auto const was_motto = std::exchange(is_motto, is_quotation_with_source({ block, group_end }));
            auto const begins_text = front.runs_into_text && group_end == end;
            if (is_motto || was_motto || (begins_text && says_rights(pages.back())))
                pages.emplace_back();
        }
        if (is_title(*block))
            make_line(*block);
        std::ranges::move(lines_of_title(std::move(*block), book), std::back_inserter(pages.back()));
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

Arranged arrange(ir::Blocks& blocks, BookDetails const& book, std::string_view subtitle)
{
    auto const [end, runs_into_text] = find_front(blocks, book);
    auto pages = take_pages(blocks, { end, runs_into_text }, book);
    Arranger arranger(book, subtitle, pages, blocks);
    auto page_with_text = runs_into_text ? std::exchange(pages.back(), {}) : ir::Blocks {};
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
    for (auto& page : take_pages(blocks, { end, runs_into_text }, book)) {
        if (page.empty())
            continue;
        front.push_back(heading_of_page("Opening page"));
        std::ranges::move(centred(std::move(page)), std::back_inserter(front));
    }
    if (!front.empty())
        std::ranges::move(heading_of_text(blocks, book), std::back_inserter(front));
    put_before(blocks, std::move(front));
}

std::vector<std::string> clear_title_of_chapter(ir::Blocks& blocks, BookDetails const& book, std::string_view file_title)
{
    constexpr std::ptrdiff_t most_lines = 4, most_of_text = 2; // a short poem without a title has more
    constexpr std::size_t longest_name = 3;
    auto const wrote_chapter = [&](std::string_view text) { return words_of(book.author).size() > longest_name && words_of(text).size() <= longest_name; }; // one of "Anna Lee and Tom Reed"
    auto const is_known = [&](ir::Block const& line) {
        auto const text = text_of(line);
        auto const is_draft = names_draft(text) && (has_digit(text) || words_of(text).size() == 2); // not "The Lost Manuscript"
        return is_plain_text({ line }) && (same_words(text, book.title) || (names_author(text, book) && !wrote_chapter(text)) || is_by_alone(text) || is_draft);
    };
    auto const is_short_line = [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind) && is_short(text_of(block)) && !is_dedication(text_of(block)); };
    auto const is_typed_title = [&](ir::Block const& line) { return !is_known(line) && same_words(text_of(line), file_title); };
    auto const title = std::ranges::find_if(blocks, is_title);
    if (title == blocks.end() || title - blocks.begin() > most_lines || !std::all_of(blocks.begin(), title, is_short_line))
        return {};
    if (may_be_subtitle(text_of(*title)) && !same_words(text_of(*title), file_title) && std::any_of(blocks.begin(), title, is_typed_title))
        return {};
    auto const lines_of_text = title - blocks.begin() - std::count_if(blocks.begin(), title, is_known);
    if (lines_of_text > (std::ranges::count_if(blocks, is_title) > 1 ? 0 : most_of_text))
        return {};

    std::vector<std::string> left_out;
    for (auto line = blocks.begin(); line != title; ++line)
        if (is_known(*line))
            left_out.push_back(text_of(*line));
    auto const behind_title = std::find_if_not(title, blocks.end(), [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); });
    auto const first_line = std::rotate(blocks.begin(), title, behind_title);
    blocks.erase(std::remove_if(first_line, behind_title, is_known), behind_title);
    return left_out;
}

}
