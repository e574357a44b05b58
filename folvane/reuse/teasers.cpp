/*
 * Finds the teasers in a book and makes the file names and the opening page for new ones. A teaser
 * is known by file names alone: its opening page is recognised in the manuscript folder, and
 * borrowed pages whose names begin with its stem become its chapters. The functions that build
 * names here and those that recognise them in reuse_record share their constants and have to
 * agree.
 */
#include "folvane/reuse.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/project.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/reuse/paths.hpp"

#include <algorithm>

namespace folvane::reuse {

using reuse_record::teaser_folder;

namespace {

// "01-the-storm.md" is "the-storm".
std::string short_name(Path const& file)
{
    auto const stem = valid_utf8(file.stem().string());
    // Digits are skipped first, then hyphens and underscores. In "01-the-storm" that stops at 2
    // and then at 3, while "07-" and "2024" have nothing left and become "page".
    auto const start = stem.find_first_not_of("-_", stem.find_first_not_of("0123456789"));
    return start == stem.npos ? "page" : stem.substr(start);
}

std::string title_of(Path const& book_folder, std::string const& opener)
{
    auto const file = page_in_book(book_folder, opener);
    return page_title(file ? files::read_to_string(*file).value_or("") : "").value_or("A teaser");
}

std::string markdown_line(ir::Block const& block)
{
    auto const text = render::markdown::blocks_to_markdown({ block });
    // The line end has to go, because opening_page puts attributes behind the heading on the same
    // line.
    return std::string(trim_end(text));
}

}

Result<std::vector<Teaser>> find_teasers(Path const& book_folder)
{
    auto const record = TRY(load_reuse(book_folder));
    return find_teasers(book_folder, record);
}

std::vector<Teaser> find_teasers(Path const& book_folder, Record const& record)
{
    std::vector<Teaser> teasers;
    auto const manuscript = files::inside(book_folder, teaser_folder);
    if (!manuscript)
        return teasers;
    for (auto const& entry : files::read_dir(*manuscript).value_or(std::vector<Path> {}))
        if (auto const file = std::string(teaser_folder) + valid_utf8(entry.filename().string()); is_teaser_opener(file))
            teasers.push_back({ file, title_of(book_folder, file) });
    std::vector<std::string> openers;
    std::ranges::transform(teasers, std::back_inserter(openers), &Teaser::opener);
    for (auto const& element : record)
        if (auto const opener = reuse_record::opener_of(openers, element.into))
            std::ranges::find(teasers, *opener, &Teaser::opener)->chapters.push_back(element);
    return teasers;
}

std::string teaser_stem(std::string_view title) { return std::string(reuse_record::teaser_stem_start) + project::slug_for_disk(title, "teaser"); }

std::string teaser_opener(std::string_view stem) { return filled("{}{}{}", teaser_folder, stem, reuse_record::teaser_opener_end); }

std::string teaser_chapter(std::string_view stem, std::size_t number, Path const& taken_file)
{
    // The stem "zz-teaser-night", number 3 and "01-the-storm.md" give
    // "manuscript/zz-teaser-night-03-the-storm.md". The zero keeps chapters up to 99 in order when
    // sorted by name, behind the opening page with its 00.
    return filled("{}{}-{}{}-{}.md", teaser_folder, stem, number < 10 ? "0" : "", number, short_name(taken_file));
}

std::string opening_page(std::string_view title, std::string_view language)
{
    // A line break would cut the heading in two. "\r\n" is replaced first, or it would become two
    // spaces.
    ir::Inlines const words { { ir::Str { replace_all(replace_all(replace_all(title, "\r\n", " "), "\n", " "), "\r", " ") } } };
    // What stands before {title} is the front and what follows it the back, so the sentence needs
    // that mark exactly once.
    auto const sides = split(locale_words(language).keep_reading, "{title}");
    ir::Para const invitation { .c = { { ir::Str { std::string(sides.front()) } }, { ir::Emph { words } }, { ir::Str { std::string(sides.back()) } } } };
    return filled("{} {kind=book .unnumbered}\n\n{}\n", markdown_line({ ir::Heading { .c = words } }), markdown_line({ invitation }));
}

}
