#include "folvane/import/about.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/plain_text.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/text_language.hpp"
#include "folvane/import/written_names.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <span>

namespace folvane::import::about {

namespace {

// Of a title page, or of what else stands before the text.
struct Line {
    std::string text; // empty for what is neither a paragraph nor a heading
    std::size_t page;
};
using Lines = std::vector<Line>;

bool says_chapter(std::string_view text)
{
    auto const number = title_number::read(text);
    return number && number->counts == title_number::Counts::Chapters;
}

// A page of praise or of the author's other books names many titles, but not this book's.
bool opens_other_page(std::string_view text)
{
    constexpr ir::SectionKind::Known kinds[] = { ir::SectionKind::Blurbs, ir::SectionKind::AlsoBy, ir::SectionKind::Copyright, ir::SectionKind::Dedication };
    return std::ranges::find(kinds, sections::canonical_kind(text)) != std::end(kinds);
}

Lines first_lines(ir::Blocks const& blocks)
{
    constexpr std::size_t most_lines = 12;
    Lines lines;
    std::size_t page = 0;
    auto is_other_page = false, is_first = true;
    for (auto const& block : std::span(blocks).first(std::min(2 * most_lines, blocks.size()))) {
        if (std::holds_alternative<ir::PageBreak>(block.kind)) {
            ++page;
            is_other_page = false;
            is_first = true;
            continue;
        }
        auto const* para = std::get_if<ir::Para>(&block.kind);
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        std::string const text(trim(para ? ir::plain_text(para->c) : heading ? ir::plain_text(heading->c)
                                                                             : ""));
        if (says_chapter(text) || sections::canonical_kind(text) == ir::SectionKind::Contents || lines.size() == most_lines)
            break; // a title stands before
        is_other_page = is_other_page || (is_first && opens_other_page(text));
        is_first = false;
        if (!is_other_page)
            lines.push_back({ text, page });
    }
    return lines;
}

std::string_view without_closing_quotes(std::string_view text) { return text.substr(0, text.find_last_not_of("\"”’") + 1); }

bool looks_like_title(std::string_view text)
{
    constexpr std::size_t most_characters = 90, most_words = 14;
    constexpr std::string_view others[] = { "chapter", "part ", "prologue", "isbn", "copyright", "©" };
    auto const lower = lower_case(text);
    auto const words = without_closing_quotes(text);
    auto const names_author = lower == "by" || text.starts_with("by ") || (lower.starts_with("by ") && written_names::is_written_like_name(text.substr(3))); // not "By Night"
    return !words.empty() && character_count(text) <= most_characters && words_of(text).size() <= most_words && std::string_view(",.:;!?").find(words.back()) == std::string_view::npos
        && std::ranges::any_of(characters_of(text), is_letter) && !names_author && std::ranges::none_of(others, [&](auto beginning) { return lower.starts_with(beginning); })
        && !docx::read_number_alone(lower) && !is_for_an_agent(text);
}

// "“The sea is everything.”"
bool is_quotation(std::string_view text)
{
    auto const words = without_closing_quotes(text);
    return (text.starts_with("“") || text.starts_with('"')) && !words.empty() && std::string_view(".,!?").contains(words.back());
}

std::optional<std::string> find_title(std::span<Line const> lines)
{
    int examined = 0;
    for (auto const& [text, page] : lines) {
        if (text.empty())
            continue;
        if (looks_like_title(text))
            return text;
        if (++examined == 3)
            break;
    }
    return std::nullopt;
}

std::string_view behind_foreign_by(std::string_view line)
{
    for (std::string_view const word : { "von ", "par ", "por ", "door ", "di " })
        if (line.starts_with(word))
            return trim(line.substr(word.size()));
    return {};
}

struct ByLine {
    std::size_t at;
    std::string author;
};

// A title stands above it. Below a motto somebody else is named.
std::optional<ByLine> find_by_line(Lines const& lines)
{
    std::string_view above;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        std::string_view const line = lines[i].text;
        auto const lower = lower_case(line);
        std::string_view offered;
        if (lower.starts_with("by "))
            offered = trim(line.substr(3));
        else if ((lower == "by" || lower == "by:") && i + 1 < lines.size())
            offered = lines[i + 1].text;
        else if (auto const name = behind_foreign_by(line); written_names::is_written_like_name(name))
            offered = name;
        if (!above.empty() && !is_quotation(above) && written_names::looks_like_name(offered))
            return ByLine { i, std::string(offered) };
        if (!line.empty())
            above = line;
    }
    return std::nullopt;
}

// The address of the author stands above the title, or below it.
std::span<Line const> without_address(std::span<Line const> lines)
{
    auto const last = std::ranges::find_if(lines.rbegin(), lines.rend(), [](Line const& line) { return is_for_an_agent(line.text); });
    auto const below = lines.subspan(static_cast<std::size_t>(last.base() - lines.begin()));
    return find_title(below) ? below : lines;
}

// On the same page, if anything does.
std::optional<std::string> title_above(std::span<Line const> lines, ByLine const& by_line)
{
    auto const page = lines[by_line.at].page;
    auto above = lines.first(by_line.at);
    if (above.back().page == page)
        above = above.subspan(static_cast<std::size_t>(std::ranges::find(above, page, &Line::page) - above.begin()));
    // Where the name stands above, too, it begins an address.
    if (auto const below_address = without_address(above); below_address.size() < above.size() || std::ranges::find(above, by_line.author, &Line::text) == above.end())
        return find_title(below_address);
    auto const title = std::ranges::find_if(above.rbegin(), above.rend(), [](Line const& line) { return looks_like_title(line.text); });
    return title == above.rend() || title->text == by_line.author ? std::nullopt : std::optional(title->text);
}

// In a book by several authors each story names its own, behind the title page.
bool begins_story(std::span<Line const> lines, ByLine const& by_line)
{
    constexpr std::size_t enough_words = 25;
    auto const below = lines.subspan(by_line.at + 1);
    auto const page = std::ranges::find(lines, lines[by_line.at].page, &Line::page);
    return !below.empty() && words_of(below.front().text).size() >= enough_words && find_title(lines.first(static_cast<std::size_t>(page - lines.begin())));
}

// Of each page the address is passed over.
std::optional<std::string> first_title(std::span<Line const> lines)
{
    Lines kept;
    while (!lines.empty()) {
        auto const end = std::ranges::find_if(lines, [&](Line const& line) { return line.page != lines.front().page; });
        auto const page = without_address(lines.first(static_cast<std::size_t>(end - lines.begin())));
        kept.insert(kept.end(), page.begin(), page.end());
        lines = lines.subspan(static_cast<std::size_t>(end - lines.begin()));
    }
    return find_title(kept);
}

// “The Storm” is a title that is spoken of. On its own book it stands without the marks.
std::string without_quotes(std::string title)
{
    constexpr std::u32string_view marks = U"\"“”„«»‘’‚‹›";
    auto const characters = characters_of(title);
    auto const is_mark = [&](char32_t character) { return marks.contains(character); };
    auto const is_quoted = characters.size() > 2 && is_mark(characters.front()) && is_mark(characters.back()) && std::none_of(characters.begin() + 1, characters.end() - 1, [&](char32_t character) { return character != U'’' && is_mark(character); });
    return is_quoted ? std::string(trim(text_of(std::u32string_view(characters).substr(1, characters.size() - 2)))) : title;
}

std::optional<std::string> element_text(std::string_view xml, std::string const& name)
{
    constexpr std::size_t most_characters = 200;
    // The ampersand comes last, so that it never begins another entity.
    constexpr std::pair<std::string_view, std::string_view> entities[] = {
        { "&lt;", "<" }, { "&gt;", ">" }, { "&quot;", "\"" }, { "&apos;", "'" }, { "&amp;", "&" }
    };
    auto const start_tag = "<" + name + ">";
    auto const start = xml.find(start_tag), end = xml.find("</" + name + ">", start);
    if (end == xml.npos)
        return std::nullopt;
    std::string text(trim(xml.substr(start + start_tag.size(), end - start - start_tag.size())));
    for (auto const& [entity, character] : entities)
        text = replace_all(text, entity, character);
    return text.empty() || character_count(text) > most_characters ? std::nullopt : std::optional(text);
}

// Word gives this name where nobody has given it one.
bool is_name_of_nobody(std::string_view author)
{
    constexpr std::string_view names[] = { "microsoft office user", "microsoft office-benutzer", "utilisateur microsoft office", "usuario de microsoft office", "utente di microsoft office",
        "microsoft account", "windows user", "windows-benutzer", "utilisateur windows", "usuario de windows", "utente windows", "user", "benutzer", "utilisateur", "usuario", "admin",
        "administrator", "owner", "author", "unknown", "python-docx" };
    return std::ranges::find(names, lower_case(author)) != std::end(names);
}

// A title, right below the author's name.
bool stands_below(std::string const& title, std::string const& name, ir::Blocks const& blocks)
{
    auto lines = first_lines(blocks);
    std::erase_if(lines, [](Line const& line) { return line.text.empty(); });
    auto const above = std::ranges::find(lines, name, &Line::text);
    return above != lines.end() && above + 1 != lines.end() && (above + 1)->text == title && looks_like_title(title.substr(0, title.find_last_not_of(':') + 1)); // a subtitle may follow
}

DocumentAbout guessed_from(ir::Blocks const& blocks, std::string_view language = "")
{
    title_number::InTextOf const text(text_language(blocks, language));
    return title_and_author(blocks);
}

// What its properties don't say is guessed from its text.
DocumentAbout word_document_about(std::string_view bytes)
{
    auto const properties = docx::core_properties(bytes).value_or("");
    DocumentAbout said { element_text(properties, "dc:title"), element_text(properties, "dc:creator") };
    if (said.author && is_name_of_nobody(*said.author))
        said.author = std::nullopt;
    if (said.title && said.author)
        return said;
    auto const document = docx::read_docx(bytes);
    auto guessed = document ? guessed_from(document->blocks, document->language) : DocumentAbout {};
    if (guessed.title && !guessed.author && written_names::is_written_like_name(*guessed.title) && document->largest_line && stands_below(*document->largest_line, *guessed.title, document->blocks))
        guessed = { document->largest_line, guessed.title }; // the author's name stands first
    return { said.title ? said.title : guessed.title, said.author ? said.author : guessed.author };
}

}

DocumentAbout said_in_metadata(std::string_view markdown)
{
    auto const texts = markdown::metadata_block(markdown);
    auto const find = [&](std::string_view key) -> std::optional<std::string> {
        auto const is_key = [&](auto const& entry) { return lower_case(entry.first) == key && !entry.second.empty(); };
        auto const found = std::ranges::find_if(texts, is_key);
        return found == texts.end() ? std::nullopt : std::optional(found->second);
    };
    return { find("title"), find("author") };
}

static DocumentAbout said_or_guessed(std::string_view file_name, std::string_view bytes)
{
    auto const extension = ascii_lower_case(std::filesystem::path(file_name).extension().string());
    if (extension == ".docx")
        return word_document_about(bytes);
    if (extension != ".md" && extension != ".mdown" && extension != ".markdown" && extension != ".txt")
        return {};
    auto const text = plain_text::decode(bytes).text;
    if (extension == ".txt")
        return guessed_from(markdown::read(plain_text::as_markdown(text)));
    auto const said = said_in_metadata(text), guessed = guessed_from(markdown::read(text));
    return { said.title ? said.title : guessed.title, said.author ? said.author : guessed.author };
}

DocumentAbout document_about(std::string_view file_name, std::string_view bytes)
{
    auto about = said_or_guessed(file_name, bytes);
    if (about.title)
        about.title = without_quotes(*std::move(about.title));
    return about;
}

std::string title_from_file_name(std::string_view file_name)
{
    auto const stem = valid_utf8(std::filesystem::path(file_name).stem().string());
    return collapse_whitespace(replace_all(replace_all(stem, "_", " "), "-", " "));
}

DocumentAbout title_and_author(ir::Blocks const& blocks)
{
    auto const lines = first_lines(blocks);
    auto const by_line = find_by_line(lines);
    if (!by_line || begins_story(lines, *by_line))
        return { first_title(lines), std::nullopt };
    return { title_above(lines, *by_line), by_line->author };
}

// "01947 555 0100", but not "1914-1918", "11.03.1944" or an ISBN.
static bool is_telephone_number(std::string_view line)
{
    constexpr std::size_t fewest_digits = 7, most_digits = 12;
    if (line.find_first_not_of("0123456789 +-()./") != line.npos)
        return false;
    std::size_t digits = 0;
    auto has_year = false, fits_date = true;
    for (std::size_t at = 0; (at = line.find_first_of("0123456789", at)) != line.npos;) {
        auto const group = line.substr(at, line.find_first_not_of("0123456789", at) - at);
        auto const is_year = group.size() == 4 && (group.starts_with('1') || group.starts_with('2'));
        has_year = has_year || is_year;
        fits_date = fits_date && (is_year || group.size() <= 2);
        digits += group.size();
        at += group.size();
    }
    return digits >= fewest_digits && digits <= most_digits && !(has_year && fits_date);
}

bool is_for_an_agent(std::string_view line)
{
    auto const lower = lower_case(line);
    auto const digits = std::ranges::count_if(line, [](char character) { return character >= '0' && character <= '9'; });
    auto const counts_words = digits >= 3 && (lower.ends_with(" words") || lower.ends_with(" wörter")) && !lower.contains(" in ");
    auto const is_mail = line.contains('@') && !trim(line).contains(' ');
    return is_telephone_number(line) || counts_words || is_mail;
}

}
