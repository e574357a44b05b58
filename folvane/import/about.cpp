#include "folvane/import/about.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/plain_text.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>
#include <filesystem>
#include <iterator>

namespace folvane::import::about {

namespace {

constexpr std::size_t lines_looked_at = 12;

// Of what is neither a paragraph nor a heading the text is empty, so that the places stay.
std::vector<std::string> first_lines(ir::Blocks const& blocks)
{
    std::vector<std::string> lines;
    auto is_page_about_books = false, is_first = true; // of praise, or of the author's other books
    for (auto const& block : std::span(blocks).first(std::min(2 * lines_looked_at, blocks.size()))) {
        if (std::holds_alternative<ir::PageBreak>(block.kind)) {
            is_page_about_books = false;
            is_first = true;
            continue;
        }
        auto const* para = std::get_if<ir::Para>(&block.kind);
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        auto const text = para ? ir::plain_text(para->c) : heading ? ir::plain_text(heading->c)
                                                                   : "";
        auto const kind = is_first ? sections::canonical_kind(trim(text)) : ir::SectionKind::Chapter;
        is_page_about_books = is_page_about_books || kind == ir::SectionKind::Blurbs || kind == ir::SectionKind::AlsoBy;
        is_first = false;
        if (!is_page_about_books && lines.size() < lines_looked_at)
            lines.emplace_back(trim(text));
    }
    // The address of the author stands above the title.
    auto const last = std::ranges::find_if(lines.rbegin(), lines.rend(), is_for_an_agent);
    std::fill(lines.begin(), last.base(), "");
    return lines;
}

bool looks_like_title(std::string_view text)
{
    constexpr std::size_t most_characters = 90, most_words = 14;
    auto const lower = lower_case(text);
    return character_count(text) <= most_characters && words_of(text).size() <= most_words && std::string_view(",.:;!?").find(text.back()) == std::string_view::npos
        && lower != "by" && !lower.starts_with("chapter") && !lower.starts_with("part ")
        && !lower.starts_with("prologue") && !docx::read_number_alone(lower);
}

std::optional<std::string> find_title(std::vector<std::string> const& lines)
{
    int examined = 0;
    for (auto const& line : lines) {
        if (line.empty())
            continue;
        if (looks_like_title(line))
            return line;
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

std::optional<std::string> find_author(std::vector<std::string> const& lines)
{
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const lower = lower_case(lines[i]);
        std::string_view offered;
        if (lower.starts_with("by "))
            offered = trim(std::string_view(lines[i]).substr(3));
        else if ((lower == "by" || lower == "by:") && i + 1 < lines.size())
            offered = lines[i + 1];
        else if (auto const name = behind_foreign_by(lines[i]); is_written_like_name(name))
            offered = name;
        if (looks_like_name(offered))
            return std::string(offered);
    }
    return std::nullopt;
}

// A manuscript for a publisher begins with its author's address. The title stands above the line with the name.
std::optional<std::string> title_above_author(std::vector<std::string> const& lines, std::string const& author)
{
    auto const says_author = [&](std::string const& line) { return line != author && line.ends_with(author); };
    auto const by_line = std::ranges::find_if(lines, says_author);
    auto const title = std::find_if(std::reverse_iterator(by_line), lines.rend(), [](std::string const& line) { return !line.empty() && looks_like_title(line); });
    return by_line == lines.end() || title == lines.rend() ? std::nullopt : std::optional(*title);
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
    auto guessed = document ? title_and_author(document->blocks) : DocumentAbout {};
    if (guessed.title && document->largest_line && guessed.title != document->largest_line && is_written_like_name(*guessed.title))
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

DocumentAbout document_about(std::string_view file_name, std::string_view bytes)
{
    auto const extension = ascii_lower_case(std::filesystem::path(file_name).extension().string());
    if (extension == ".docx")
        return word_document_about(bytes);
    if (extension != ".md" && extension != ".mdown" && extension != ".markdown" && extension != ".txt")
        return {};
    auto const text = plain_text::decode(bytes).text;
    if (extension == ".txt")
        return title_and_author(markdown::read(plain_text::as_markdown(text)));
    auto const said = said_in_metadata(text), guessed = title_and_author(markdown::read(text));
    return { said.title ? said.title : guessed.title, said.author ? said.author : guessed.author };
}

std::string title_from_file_name(std::string_view file_name)
{
    auto const stem = valid_utf8(std::filesystem::path(file_name).stem().string());
    return collapse_whitespace(replace_all(replace_all(stem, "_", " "), "-", " "));
}

DocumentAbout title_and_author(ir::Blocks const& blocks)
{
    auto const lines = first_lines(blocks);
    DocumentAbout about { find_title(lines), find_author(lines) };
    if (about.author && about.author == about.title)
        if (auto title = title_above_author(lines, *about.author); title && title != about.author)
            about.title = std::move(title);
    if (about.author == about.title)
        about.author = std::nullopt;
    return about;
}

bool is_for_an_agent(std::string_view line)
{
    constexpr std::ptrdiff_t digits_of_telephone = 7;
    constexpr std::string_view signs_of_telephone = "0123456789 +-()./";
    auto const digits = std::ranges::count_if(line, [](char character) { return character >= '0' && character <= '9'; });
    auto const is_telephone = digits >= digits_of_telephone && line.find_first_not_of(signs_of_telephone) == line.npos;
    auto const counts_words = digits >= 3 && (lower_case(line).ends_with(" words") || lower_case(line).ends_with(" wörter"));
    auto const is_mail = line.contains('@') && !trim(line).contains(' ');
    return is_telephone || counts_words || is_mail;
}

bool looks_like_name(std::string_view text)
{
    constexpr std::size_t most_characters = 70, most_words = 6;
    text = trim(text);
    if (text.empty() || character_count(text) > most_characters || words_of(text).size() > most_words || std::string_view(",.:;").find(text.back()) != std::string_view::npos)
        return false;
    return std::ranges::any_of(characters_of(text), is_letter);
}

bool is_written_like_name(std::string_view text)
{
    constexpr std::string_view particles[] = { "von", "van", "de", "der", "den", "la", "le", "di", "da", "del", "y", "und", "and", "&" };
    constexpr std::string_view articles[] = { "a", "an", "the", "der", "die", "das", "ein", "eine", "le", "la", "les", "un", "une", "el", "los" };
    auto const words = words_of(text);
    auto const is_listed = [](auto const& list, std::string const& word) { return std::ranges::find(list, word) != std::end(list); };
    auto const fits = [&](std::string_view word) { return is_listed(particles, std::string(word)) || is_upper_case(characters_of(word).front()); };
    auto const has_digit = text.find_first_of("0123456789@") != text.npos;
    return words.size() >= 2 && looks_like_name(text) && !has_digit && std::ranges::all_of(words, fits) && !is_listed(articles, lower_case(words.front()));
}

}
