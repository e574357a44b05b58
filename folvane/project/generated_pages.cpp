#include "folvane/project/generated_pages.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

constexpr std::pair<std::string_view, std::string_view> notices[] = {
    { "none", "No notice" },
    { "fiction", "A work of fiction" },
    { "nonfiction", "A work of nonfiction" },
    { "custom", "My own words" },
};

constexpr bool in_frontmatter = true;

constexpr PageField half_title[] = {
    { "title", "Title", "text", "The book's title, as it appears everywhere." },
    { "series", "Series", "text", "Shown under the title when the book is part of one." },
};
constexpr PageField title_page[] = {
    { "title", "Title", "text" },
    { "subtitle", "Subtitle", "text", "Under the title here. The half title overleaf carries the title by itself." },
    { "author", "Author", "text", "One name. Use Authors for more than one." },
    { "authors", "Authors", "text", "Separated by commas, when there is more than one." },
    { "publisher", "Publisher", "text" },
    { "imprint_logo", "Imprint logo", "text", "A file in the project." },
};
constexpr PageField copyright[] = {
    { "copyright_holder", "Copyright holder", "text", "Defaults to the author." },
    { "copyright_year", "Copyright year", "text", "Defaults to the year published." },
    { "isbn", "ISBN", "text", "The one for this edition." },
    { "publisher", "Publisher", "text" },
    { "published", "Published", "text" },
    { "rights_statement", "Rights statement", "lines", "Leave empty for the standard wording in the book's language.", {}, in_frontmatter },
    { "notice", "Notice", "choice", "What this page says about whether the book is invented. Folvane adds nothing unless you ask for it.", notices, in_frontmatter },
    { "disclaimer", "Your own notice", "lines", "Printed when the notice above is your own words.", {}, in_frontmatter },
    { "colophon", "Colophon", "lines",
        "Set under the publisher at the foot of the page: where to find them, and who set the book. A blank line starts a new block, and every block after the first is set apart.",
        {}, in_frontmatter },
};
constexpr PageField dedication[] = {
    { "dedication", "Dedication", "lines", "Empty means no dedication page.", {}, in_frontmatter },
};

constexpr GeneratedPage pages[] = {
    { ir::SectionKind::HalfTitle, "Half Title", "The title alone, on the first page a reader turns to. The subtitle belongs to the Title Page overleaf.", half_title, "half_title" },
    { ir::SectionKind::TitlePage, "Title Page", "Title, author and publisher, set the way the style asks for.", title_page, "title_page" },
    { ir::SectionKind::Copyright, "Copyright", "The page a store, a library and a lawyer each read differently.", copyright, "copyright" },
    { ir::SectionKind::Dedication, "Dedication", "Written here rather than in the manuscript, so it keeps its own page.", dedication, "" },
    { ir::SectionKind::Contents, "Contents", "Built from the book, so it cannot disagree with it.", {}, "contents" },
    { ir::SectionKind::AlsoBy, "Also By", "Your other books, as they stand under [[also_by]] in the book's own file. In an ebook each has a link.", {}, "also_by",
        true },
};

}

std::span<GeneratedPage const> generated_pages() { return pages; }

GeneratedPage const* generated_page_kind(ir::SectionKind const& kind)
{
    auto const* found = std::ranges::find(pages, kind, &GeneratedPage::kind);
    return found == std::end(pages) ? nullptr : found;
}

}
