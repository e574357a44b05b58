#include "folvane/project.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/project/manuscript.hpp"

#include <algorithm>
#include <set>

namespace folvane::project {

namespace {

using Sections = std::vector<ir::Section>;

ir::Section book_section(BoxSetEntry const& entry, ir::Metadata const& meta)
{
    auto title = entry.title.value_or(meta.title);
    auto section = ir::new_chapter_section(ir::slugify(title, "book"));
    section.kind = ir::SectionKind::Book;
    section.title = std::move(title);
    section.subtitle = meta.subtitle;
    return section;
}

// A member book brings its manuscript and says how that is read. It has no generated pages of its own.
Result<Sections> read_member(BoxSetEntry const& entry, std::size_t number, PictureSources picture_sources)
{
    auto member = TRY(in_context("loading book " + std::to_string(number) + " of the set, at " + entry.path.string(), open(entry.path)));
    if (is_box_set(member))
        return fail(entry.path.string() + " is itself a box set; a set of sets is not something a reader can hold");

    member.picture_sources = picture_sources;
    auto meta = TRY(read_metadata(member));
    auto sections = TRY(read_manuscript(member));
    for (auto& section : sections) {
        auto find_from_set = [&](std::string& source) {
            if (picture_sources == PictureSources::Found)
                absolute_picture_source(member.root, source);
        };
        ir::visit_pictures(section.blocks, find_from_set);
        if (section.image)
            find_from_set(*section.image);
    }
    sections.insert(sections.begin(), book_section(entry, meta));
    return sections;
}

Result<Sections> read_member_books(Project const& project)
{
    std::vector<Sections> members;
    for (auto const& entry : box_set_books(project)) {
        auto sections = TRY(read_member(entry, members.size() + 1, project.picture_sources));
        members.push_back(std::move(sections));
    }
    std::vector<std::span<ir::Section>> const groups(members.begin(), members.end());
    ir::make_section_ids_unique(groups);

    Sections all;
    for (auto& member : members)
        std::ranges::move(member, std::back_inserter(all));
    return all;
}

// The generated pages give way where the author uses an id of theirs.
void add_front_matter(Project const& project, ir::Book& book)
{
    auto own_count = book.sections.size();
    front_matter(project, book);
    std::span all(book.sections);
    std::span<ir::Section> const groups[] = { all.last(own_count), all.first(all.size() - own_count) };
    ir::make_section_ids_unique(groups);
}

}

Result<ir::Book> load_book(Project const& project)
{
    auto meta = TRY(read_metadata(project));
    auto sections = TRY(is_box_set(project) ? read_member_books(project) : read_manuscript(project));
    ir::Book book { .meta = std::move(meta), .sections = std::move(sections) };
    add_front_matter(project, book);

    auto const* numbering = setting<std::string>(project, "build", "numbering");
    ir::number_sections(book, { .at_book = !numbering || *numbering != "continuous", .at_part = chapter_number_restart_at_part(project) });
    return book;
}

std::uint64_t fingerprint(ir::Book const& book, std::string_view theme_name, Theme const& theme)
{
    auto hash = fnv1a_64(theme_name);
    hash = fnv1a_64(ir::toml_to_json(theme), hash);
    return fnv1a_64(ir::book_to_json(book), hash);
}

std::vector<Path> picture_files(Path const& book_folder, ir::Book const& book, Theme const& theme)
{
    std::vector<std::string> sources { book.meta.cover.value_or(""), book.meta.imprint_logo.value_or("") };
    for (auto const* key : { "chapter.image", "part.image", "book.image" })
        sources.emplace_back(theme::text(theme, key));
    for (auto const& section : book.sections) {
        sources.push_back(section.image.value_or(""));
        ir::collect_picture_sources(section.blocks, sources);
    }
    std::set<Path> pictures;
    for (auto& source : sources) {
        absolute_picture_source(book_folder, source);
        if (Path const picture = source; picture.is_absolute())
            pictures.insert({ picture, Path(picture).replace_extension("pdf" + picture.extension().string()) });
    }
    return { pictures.begin(), pictures.end() };
}

std::vector<BoxSetEntry> box_set_books(Project const& project)
{
    std::vector<BoxSetEntry> entries;
    if (auto const* books = toml_member<TomlArray>(project.config, "books"))
        for (auto const& book : *books) {
            auto const* table = std::get_if<TomlTable>(&book.kind);
            if (auto const* path = table ? toml_member<std::string>(*table, "path") : nullptr)
                entries.push_back({ .path = project.root / *path, .title = optional_text(*table, "title") });
        }
    return entries;
}

bool is_box_set(Project const& project) { return !box_set_books(project).empty(); }

bool chapter_number_restart_at_part(Project const& project)
{
    auto theme = load_theme(project);
    return theme && theme::text(*theme, "chapter.number_restart") == "part";
}

void absolute_picture_source(Path const& folder, std::string& source)
{
    if (!ir::names_a_file(source) || Path(source).is_absolute())
        return;
    auto picture = folder / source;
    source = files::canonicalize(picture).value_or(picture).string();
}

}
