// A teaser is known by the names of its files alone.
#include "folvane/reuse.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/project.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/reuse/paths.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

constexpr std::string_view folder = "manuscript/", stem_start = "zz-teaser-", opener_end = "-00-opening.md";

// "01-the-storm.md" is "the-storm".
std::string short_name(Path const& file)
{
    auto const stem = valid_utf8(file.stem().string());
    auto const start = stem.find_first_not_of("-_", stem.find_first_not_of("0123456789"));
    return start == stem.npos ? "page" : stem.substr(start);
}

std::string title_of(Path const& book_folder, std::string const& opener)
{
    auto const file = page_in_book(book_folder, opener);
    return page_title(file ? files::read_to_string(*file).value_or("") : "").value_or("A teaser");
}

// The chapters of "Night Crossing" begin like those of "Night": the longest stem that fits has them.
Teaser* teaser_with(std::vector<Teaser>& teasers, Element const& element)
{
    Teaser* best = nullptr;
    for (auto& teaser : teasers) {
        auto const start = teaser.opener.substr(0, teaser.opener.size() - opener_end.size()) + "-";
        if (element.into.starts_with(start) && (!best || teaser.opener.size() > best->opener.size()))
            best = &teaser;
    }
    return element.into.ends_with(opener_end) ? nullptr : best;
}

std::string markdown_line(ir::Block const& block)
{
    auto const text = render::markdown::blocks_to_markdown({ block });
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
    auto const manuscript = files::inside(book_folder, folder);
    if (!manuscript)
        return teasers;
    for (auto const& entry : files::read_dir(*manuscript).value_or(std::vector<Path> {}))
        if (auto const file = std::string(folder) + valid_utf8(entry.filename().string()); is_teaser_opener(file))
            teasers.push_back({ file, title_of(book_folder, file) });
    for (auto const& element : record)
        if (auto* teaser = teaser_with(teasers, element))
            teaser->chapters.push_back(element);
    return teasers;
}

std::string teaser_stem(std::string_view title) { return std::string(stem_start) + project::slug_for_disk(title, "teaser"); }

std::string teaser_opener(std::string_view stem) { return filled("{}{}{}", folder, stem, opener_end); }

std::string teaser_chapter(std::string_view stem, std::size_t number, Path const& taken_file)
{
    return filled("{}{}-{}{}-{}.md", folder, stem, number < 10 ? "0" : "", number, short_name(taken_file));
}

std::string opening_page(std::string_view title)
{
    ir::Inlines const words { { ir::Str { replace_all(replace_all(replace_all(title, "\r\n", " "), "\n", " "), "\r", " ") } } };
    ir::Para const invitation { .c = { { ir::Str { "Keep reading for the opening of " } }, { ir::Emph { words } }, { ir::Str { "." } } } };
    return filled("{} {kind=book .unnumbered}\n\n{}\n", markdown_line({ ir::Heading { .c = words } }), markdown_line({ invitation }));
}

bool is_teaser_file(std::string_view file) { return file.starts_with(folder) && file.substr(folder.size()).starts_with(stem_start); }

bool is_teaser_opener(std::string_view file)
{
    return is_teaser_file(file) && file.substr(folder.size() + stem_start.size()).ends_with(opener_end);
}

}
