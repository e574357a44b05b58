/*
 * Puts a book together from a project: its details, the sections of its manuscript or of a box
 * set's members, generated front matter and section numbers. The order in load matters: the
 * details are typeset before front matter is made from the book, and numbering comes last so that
 * it sees the added pages too. The two public loaders differ only in how they treat what can't be
 * read. The remaining functions work from a loaded book and its design, to fingerprint them and to
 * list the picture files they name.
 */
#include "folvane/project.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/hash.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/page_names.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/box_set.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/project/manuscript.hpp"

#include <algorithm>
#include <set>
#include <utility>

namespace folvane::project {

namespace {

// On its pages and in its running heads. What tells the book from others was worked out from these texts as they are typed.
void set_details_as_text(ir::Metadata& meta, import::typography::Typography typography)
{
    // Pointers into meta, so that one loop at the end rewrites each text in place. A detail that
    // isn't set adds none and stays unset.
    std::vector<std::string*> texts { &meta.title, &meta.author };
    for (auto* detail : { &meta.subtitle, &meta.series, &meta.publisher, &meta.copyright_holder })
        if (*detail)
            texts.push_back(&**detail);
    for (auto& name : meta.authors)
        texts.push_back(&name);
    for (auto& person : meta.contributors)
        texts.push_back(&person.name);
    for (auto* text : texts)
        *text = import::typography::apply_to_text(*text, typography);
}

// The generated pages give way where the author uses an id of theirs.
void add_front_matter(Project const& project, ir::Book& book, import::typography::Typography typography)
{
    auto own_count = book.sections.size();
    front_matter(project, book);
    // Taken after front_matter, which may make the vector grow and move its sections. With 10
    // sections of the author's and 2 generated, last(10) is the author's and first(2) the
    // generated ones; this holds only while new pages go in front.
    std::span all(book.sections);
    std::span<ir::Section> const groups[] = { all.last(own_count), all.first(all.size() - own_count) };
    ir::make_section_ids_unique(groups);

    typography.dashes = typography.guess_loose_hyphens = false; // an ISBN keeps its hyphens
    for (auto& page : groups[1])
        import::typography::apply_to_blocks(page.blocks, typography);
}

// "For my sister" may stand in the title of a dedication, and "© 2024 Anna Lee" in that of a copyright page. There it looks like the
// words below it.
void set_title_as_text(ir::Section& page)
{
    // The exchange also hides the title, so a second call adds no second paragraph. The title
    // itself stays in the section.
    if (page.title && std::exchange(page.show_title, false))
        page.blocks.insert(page.blocks.begin(), { ir::Para { .role = "noindent", .c = { { ir::Str { *page.title } } } } });
}

// The author has yet to write them, and a number alone is of no use to readers.
void leave_out_empty_notes(ir::Blocks& blocks)
{
    // An empty list puts nothing in the note's place; nullopt leaves the run as it is.
    ir::replace_inlines(blocks, [](ir::Inline const& run) {
        auto const* note = std::get_if<ir::Note>(&run.kind);
        return note && note->blocks.empty() ? std::optional(ir::Inlines {}) : std::nullopt;
    });
}

}

static Result<ir::Book> load(Project const& project, Unreadable unreadable)
{
    auto meta = TRY(read_metadata(project));
    auto const typography = import::typography::settings(project.config);
    set_details_as_text(meta, typography);
    auto sections = TRY(is_box_set(project) ? read_member_books(project, unreadable) : read_manuscript(project, unreadable));
    ir::Book book { .meta = std::move(meta), .sections = std::move(sections) };
    list_of_titles(project, book);
    add_front_matter(project, book, typography);
    for (auto& section : book.sections) {
        leave_out_empty_notes(section.blocks);
        if (section.kind == ir::SectionKind::TitlePage && !section.image)
            section.image = book.meta.imprint_logo;
        else if (section.kind == ir::SectionKind::Dedication || (section.kind == ir::SectionKind::Copyright && page_names::says_whose_rights(section.title.value_or(""))))
            set_title_as_text(section);
    }

    // Without the setting, or with any text but "continuous", numbering restarts at each book.
    auto const* numbering = setting<std::string>(project, "build", "numbering");
    ir::number_sections(book, { .at_book = !numbering || *numbering != "continuous", .at_part = chapter_number_restart_at_part(project) });
    return book;
}

Result<ir::Book> load_book(Project const& project) { return load(project, Unreadable::Refused); }
Result<ir::Book> load_readable_book(Project const& project) { return load(project, Unreadable::Explained); }

std::uint64_t fingerprint(ir::Book const& book, std::string_view theme_name, Design const& design)
{
    auto hash = fnv1a_64(theme_name);
    // Each hash seeds the next, so the result depends on the theme name, the design and the book
    // together, and on this order.
    hash = fnv1a_64(ir::toml_to_json(design), hash);
    return fnv1a_64(ir::book_to_json(book), hash);
}

std::vector<Path> picture_files(Path const& book_folder, ir::Book const& book, Design const& design)
{
    std::vector<std::string> sources { book.meta.cover.value_or(""), book.meta.imprint_logo.value_or("") };
    for (auto const* key : { "chapter.image", "part.image", "book.image" })
        sources.emplace_back(theme::text(design, key));
    for (auto const& section : book.sections) {
        sources.push_back(section.image.value_or(""));
        ir::collect_picture_sources(section.blocks, sources);
    }
    std::set<Path> pictures;
    for (auto& source : sources) {
        absolute_picture_source(book_folder, source);
        // What is still not absolute is skipped. "map.png" also lists "map.pdf.png" beside it,
        // whether or not either file exists; the set drops what several sections share.
        if (Path const picture = source; picture.is_absolute())
            pictures.insert({ picture, Path(picture).replace_extension("pdf" + picture.extension().string()) });
    }
    return { pictures.begin(), pictures.end() };
}

bool chapter_number_restart_at_part(Project const& project)
{
    // A design that fails to load counts as one that asks for no restart.
    auto design = load_design(project);
    return design && theme::text(*design, "chapter.number_restart") == "part";
}

void absolute_picture_source(Path const& folder, std::string& source)
{
    if (!ir::names_a_file(source) || Path(source).is_absolute())
        return;
    // A picture that isn't found still gets a path, folder / source, and one that can't be
    // canonicalized keeps the path it has so far.
    auto const picture = find_named(folder, source).value_or(folder / source);
    source = files::canonicalize(picture).value_or(picture).string();
}

}
