#include "folvane/project/generated_pages.hpp"

#include "base/text.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

using Kind = ir::SectionKind;

ir::Block line(ir::Inlines words) { return { ir::Para { .role = "noindent", .c = std::move(words) } }; }

ir::Block title_line(AlsoByEntry const& entry)
{
    std::string const title(trim(entry.title));
    ir::Inlines words { { ir::Link { std::string(LISTED_TITLE) + ir::slugify(entry.title, "book"), { { ir::Str { title } } } } } };
    if (std::string const subtitle(trim(entry.subtitle ? std::string_view(*entry.subtitle) : "")); !subtitle.empty()) {
        words.push_back({ ir::Break {} });
        words.push_back({ ir::Emph { { { ir::Str { subtitle } } } } });
    }
    return line(std::move(words));
}

// The titles of a series stand together below its name. Those without one share a group where they meet.
ir::Blocks grouped_titles(std::vector<AlsoByEntry> const& entries)
{
    ir::Blocks groups;
    std::string_view series;
    for (auto const& entry : entries) {
        std::string_view const own_series = trim(entry.series ? std::string_view(*entry.series) : "");
        if (groups.empty() || own_series != series) {
            series = own_series;
            groups.push_back({ ir::Aligned { "center", {} } });
            if (!series.empty())
                std::get<ir::Aligned>(groups.back().kind).blocks.push_back(line({ { ir::SmallCaps { { { ir::Str { std::string(series) } } } } } }));
        }
        std::get<ir::Aligned>(groups.back().kind).blocks.push_back(title_line(entry));
    }
    return groups;
}

// Before the back matter that books have after it, and before the opening chapters of another book.
std::vector<ir::Section>::iterator place_of_list(std::vector<ir::Section>& sections)
{
    auto const is_chapter = [](ir::Section const& section) { return section.kind == Kind::Chapter; };
    auto const may_follow = [&](ir::Section const& section) { return is_chapter(section) || ir::is_back_matter(section.kind); };
    auto const is_later = [](ir::Section const& section) { return ir::is_back_matter(section.kind) && section.kind.known() > Kind::AlsoBy; };

    auto place = sections.end();
    for (auto at = sections.begin(); at != sections.end(); ++at)
        if (at->kind == Kind::Excerpt && std::any_of(sections.begin(), at, is_chapter) && std::all_of(at, sections.end(), may_follow)) {
            place = at;
            break;
        }
    while (place != sections.begin() && is_later(*std::prev(place)))
        --place;
    return place;
}

}

void list_of_titles(Project const& project, ir::Book& book)
{
    auto const* frontmatter = toml_member<TomlTable>(project.config, "frontmatter");
    auto const placed = [&](std::string_view key) {
        auto const value = frontmatter ? frontmatter->find(key) : TomlTable::const_iterator {};
        return page_placement(frontmatter && value != frontmatter->end() ? &value->second : nullptr);
    };
    auto entries = also_by(project);
    std::erase_if(entries, [](AlsoByEntry const& entry) { return entry.this_one || trim(entry.title).empty(); });
    auto const placement = placed("also_by");
    if (entries.empty() || placed("enabled") == Placement { false, false } || placement == Placement { false, false })
        return;

    auto list = grouped_titles(entries);
    import::typography::apply_to_blocks(list, import::typography::settings(project.config));
    if (auto const own = std::ranges::find(book.sections, Kind::AlsoBy, &ir::Section::kind); own != book.sections.end())
        return std::ranges::move(list, std::back_inserter(own->blocks)), void();

    auto page = ir::new_chapter_section("also-by");
    page.kind = Kind::AlsoBy;
    page.title = trim(replace_all(locale_words(book.meta.language).also_by, "{author}", ir::author_line(book.meta)));
    page.numbered = false;
    page.in_toc = false;
    page.in_print = placement.in_print;
    page.in_ebook = placement.in_ebook;
    page.blocks = std::move(list);
    std::span<ir::Section> const groups[] = { book.sections, { &page, 1 } };
    ir::make_section_ids_unique(groups);
    book.sections.insert(place_of_list(book.sections), std::move(page));
}

}
