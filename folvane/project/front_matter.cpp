#include "folvane/project/generated_pages.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/project/book_file.hpp"

#include <algorithm>
#include <set>

namespace folvane::project {

namespace {

using Kind = ir::SectionKind;
using Texts = std::vector<std::string>;

TomlValue const* value_at(TomlTable const* table, std::string_view key)
{
    if (!table)
        return nullptr;
    auto found = table->find(key);
    return found == table->end() ? nullptr : &found->second;
}

std::optional<std::string> text_at(TomlTable const* table, std::string_view key) { return table ? optional_text(*table, key) : std::nullopt; }

bool is_anywhere(Placement placement) { return placement.in_print || placement.in_ebook; }

// ---- The copyright page ----

std::string copyright_line(ir::Metadata const& meta, std::string_view pattern)
{
    auto year = meta.copyright_year.value_or(text_of(characters_of(meta.published.value_or("")).substr(0, 4)));
    auto holder = meta.copyright_holder.value_or(ir::author_line(meta));
    if (year.empty() && holder.empty())
        return {};
    auto line = replace_all(replace_all(pattern, "{year}", year), "{author}", holder);
    return std::string(trim(replace_all(line, "  ", " ")));
}

Texts copyright_lines(ir::Metadata const& meta, TomlTable const* frontmatter)
{
    auto const& words = locale_words(meta.language);
    Texts lines = { meta.title };
    auto add_apart = [&](std::string line) {
        lines.emplace_back();
        lines.push_back(std::move(line));
    };

    if (meta.subtitle)
        lines.push_back(*meta.subtitle);
    lines.emplace_back();
    if (auto line = copyright_line(meta, words.copyright_line); !line.empty())
        lines.push_back(std::move(line));
    for (auto const& paragraph : split_paragraphs(text_at(frontmatter, "rights_statement").value_or(std::string(words.rights_statement))))
        add_apart(paragraph);
    if (auto notice = disclaimer_text(meta.language, frontmatter); !notice.empty())
        add_apart(std::move(notice));
    if (meta.isbn)
        add_apart("ISBN " + *meta.isbn);
    if (meta.publisher)
        add_apart(*meta.publisher);

    // The colophon begins right under the publisher.
    auto is_first = true;
    for (auto const& paragraph : split_paragraphs(text_at(frontmatter, "colophon").value_or(""))) {
        if (is_first && meta.publisher)
            lines.push_back(paragraph);
        else
            add_apart(paragraph);
        is_first = false;
    }
    return lines;
}

// ---- The pages ----

ir::Section generated_page(std::string id, ir::SectionKind::Known kind, std::string_view title, Placement placement)
{
    auto page = ir::new_chapter_section(std::move(id));
    page.kind = kind;
    page.title = title;
    page.numbered = false;
    page.in_toc = false;
    page.in_print = placement.in_print;
    page.in_ebook = placement.in_ebook;
    return page;
}

// A dedication keeps the lines in which it was written.
ir::Block lines_as_written(std::string_view text)
{
    while (text.ends_with('\n'))
        text.remove_suffix(1);
    ir::Inlines lines;
    for (auto const line : split(text, "\n")) {
        if (!lines.empty())
            lines.push_back({ ir::Break {} });
        lines.push_back({ ir::Str { std::string(line) } });
    }
    return { ir::Para { .role = "noindent", .c = std::move(lines) } };
}

std::vector<ir::Section> pages_of(ir::Metadata const& meta, TomlTable const* frontmatter)
{
    auto const& words = locale_words(meta.language);
    auto placed = [&](std::string_view key) { return page_placement(value_at(frontmatter, key)); };
    std::vector<ir::Section> pages;

    pages.push_back(generated_page("halftitle", Kind::HalfTitle, meta.title, placed("half_title")));

    pages.push_back(generated_page("titlepage", Kind::TitlePage, meta.title, placed("title_page")));
    pages.back().subtitle = meta.subtitle;

    pages.push_back(generated_page("copyright", Kind::Copyright, words.copyright, placed("copyright")));
    pages.back().show_title = false;
    for (auto const& line : copyright_lines(meta, frontmatter))
        pages.back().blocks.push_back(noindent_paragraph(line.empty() ? " " : line));

    auto dedication = text_at(frontmatter, "dedication").value_or("");
    auto has_words = !trim(dedication).empty();
    pages.push_back(generated_page("dedication", Kind::Dedication, words.dedication, { has_words, has_words }));
    pages.back().show_title = false;
    pages.back().blocks.push_back(lines_as_written(dedication));

    pages.push_back(generated_page("contents", Kind::Contents, words.contents, placed("contents")));
    return pages;
}

void sort_pages(std::vector<ir::Section>& pages, TomlTable const* frontmatter)
{
    auto const* order = frontmatter ? toml_member<TomlArray>(*frontmatter, "order") : nullptr;
    if (!order)
        return;
    Texts kinds;
    for (auto const& item : *order)
        if (auto const* kind = std::get_if<std::string>(&item.kind))
            kinds.push_back(lower_case(trim(*kind)));
    std::ranges::stable_sort(pages, {}, [&](ir::Section const& page) { return std::ranges::find(kinds, page.kind.name()) - kinds.begin(); });
}

}

void front_matter(Project const& project, ir::Book& book)
{
    auto const* frontmatter = toml_member<TomlTable>(project.config, "frontmatter");
    if (!is_anywhere(page_placement(value_at(frontmatter, "enabled"))))
        return;

    std::set<ir::SectionKind::Known> own_kinds;
    for (auto const& section : book.sections)
        own_kinds.insert(section.kind.known());
    auto pages = pages_of(book.meta, frontmatter);
    std::erase_if(pages, [&](ir::Section const& page) { return own_kinds.contains(page.kind.known()) || !is_anywhere({ page.in_print, page.in_ebook }); });

    sort_pages(pages, frontmatter);
    book.sections.insert(book.sections.begin(), std::make_move_iterator(pages.begin()), std::make_move_iterator(pages.end()));
}

Placement page_placement(TomlValue const* value)
{
    struct Word {
        std::string_view word;
        Placement placement;
    };
    constexpr Word words[] = {
        { "pdf", { true, false } },
        { "print", { true, false } },
        { "paper", { true, false } },
        { "epub", { false, true } },
        { "ebook", { false, true } },
        { "none", { false, false } },
        { "neither", { false, false } },
    };
    if (auto const* flag = value ? std::get_if<bool>(&value->kind) : nullptr)
        return { *flag, *flag };
    if (auto const* text = value ? std::get_if<std::string>(&value->kind) : nullptr)
        if (auto const* found = std::ranges::find(words, lower_case(trim(*text)), &Word::word); found != std::end(words))
            return found->placement;
    return {};
}

std::string_view disclaimer_kind(TomlTable const* frontmatter)
{
    auto notice = text_at(frontmatter, "notice").value_or("");
    auto own_words = text_at(frontmatter, "disclaimer").value_or("");
    if (trim(notice).empty())
        return trim(own_words).empty() ? "none" : "custom";
    for (std::string_view kind : { "fiction", "nonfiction", "custom" })
        if (trim(notice) == kind)
            return kind;
    return "none";
}

std::string disclaimer_text(std::string_view language, TomlTable const* frontmatter)
{
    auto kind = disclaimer_kind(frontmatter);
    auto const& words = locale_words(language);
    if (kind == "fiction")
        return std::string(words.fiction_notice);
    if (kind == "nonfiction")
        return std::string(words.nonfiction_notice);
    if (kind == "custom")
        return std::string(trim(text_at(frontmatter, "disclaimer").value_or("")));
    return {};
}

std::vector<std::string> split_paragraphs(std::string_view text)
{
    Texts paragraphs;
    auto is_open = false;
    for (auto line : split(text, "\n")) {
        auto words = trim(line);
        if (is_open && !words.empty())
            paragraphs.back() += " " + std::string(words);
        else if (!words.empty())
            paragraphs.emplace_back(words);
        is_open = !words.empty();
    }
    return paragraphs;
}

ir::Block noindent_paragraph(std::string_view text)
{
    return { ir::Para { .role = "noindent", .c = { ir::Inline { ir::Str { std::string(text) } } } } };
}

}
