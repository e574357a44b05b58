/*
 * Gathers the text of a box set from its member books into one list of sections. Every member is
 * opened before the first is read, because a teaser is dropped only if the book that lends it is
 * in the set too. Each member then becomes a list led by a section for the book itself. Back
 * matter that reads the same in several lists moves to one list at the end, and ids are made
 * unique across the lists before they are joined. An error in one member ends the whole call.
 */
#include "folvane/project/box_set.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/reuse_record.hpp"

#include <algorithm>
#include <set>

namespace folvane::project {

namespace {

using Sections = std::vector<ir::Section>;

ir::Section book_section(BoxSetEntry const& entry, ir::Metadata const& meta)
{
    // A title given in the set's book file wins over the member's own. The id is made from
    // whichever was chosen.
    auto title = entry.title.value_or(meta.title);
    auto section = ir::new_chapter_section(ir::slugify(title, "book"));
    section.kind = ir::SectionKind::Book;
    section.title = std::move(title);
    section.subtitle = meta.subtitle;
    return section;
}

// The number counts from 1 and serves only the error message. Refusing a member that is a set also
// stops a set that lists itself.
Result<Project> open_member(BoxSetEntry const& entry, std::size_t number, PictureSources picture_sources)
{
    auto member = TRY(in_context("loading book " + std::to_string(number) + " of the set, at " + entry.path.string(), open(entry.path)));
    if (is_box_set(member))
        return fail(entry.path.string() + " is itself a box set; a set of sets is not something a reader can hold");
    // The member takes over the set's choice, which read_member consults when it decides whether
    // sources become full paths.
    member.picture_sources = picture_sources;
    return member;
}

std::string teaser_file(ir::Section const& section) { return section.source.value_or(""); }

// Drops borrowed pages, and their openers, if the lender's folder is among the roots in books. For
// a member at /set/two, a page from "../one" leads to /set/one, and goes if that is a root of the
// set. Roots are kept without links, so the lender's path must be canonical before it is looked
// up.
void leave_out_teasers(Sections& sections, Path const& member, std::set<Path> const& books)
{
    std::vector<std::string> openers;
    for (auto const& section : sections)
        if (reuse_record::is_teaser_opener(teaser_file(section)))
            openers.push_back(teaser_file(section));

    std::set<std::string> left_out;
    // The record is loaded only if there is an opener. One that can't be loaded counts as empty,
    // and then every teaser stays.
    auto const record = openers.empty() ? reuse_record::Record {} : reuse_record::load_reuse(member).value_or(reuse_record::Record {});
    for (auto const& page : record) {
        auto const opener = reuse_record::opener_of(openers, page.into);
        if (auto const lender = files::canonicalize(member / page.from); opener && lender && books.contains(*lender))
            left_out.insert({ *opener, page.into });
    }
    std::erase_if(sections, [&](ir::Section const& section) { return left_out.contains(teaser_file(section)); });
}

// A member book brings its manuscript and says how that is read. It has no generated pages of its own.
Result<Sections> read_member(BoxSetEntry const& entry, Project const& member, std::set<Path> const& books, Unreadable unreadable)
{
    auto meta = TRY(read_metadata(member));
    auto sections = TRY(read_manuscript(member, unreadable));
    leave_out_teasers(sections, member.root, books);
    // Sections from several folders end in one list, where a source relative to its own book's
    // folder would no longer lead to the file.
    for (auto& section : sections) {
        auto find_from_set = [&](std::string& source) {
            if (member.picture_sources != PictureSources::AsWritten)
                absolute_picture_source(member.root, source);
        };
        ir::visit_pictures(section.blocks, find_from_set);
        if (section.image)
            find_from_set(*section.image);
    }
    // The book section must be in front before the next line, which applies the member's
    // typography to it alone. So a title from the set's file follows the member's settings too.
    sections.insert(sections.begin(), book_section(entry, meta));
    import::typography::apply_to_section(sections.front(), import::typography::settings(member.config));
    return sections;
}

// What a reader sees of a page. Each book has its own file of a picture that they share.
ir::Section as_seen(ir::Section section)
{
    section.id.clear();
    section.source.reset();
    // A digest of the bytes takes the place of the path, so equal pictures in two folders compare
    // equal. A file that can't be read keeps its path.
    auto const name_by_bytes = [](std::string& source) {
        if (auto const bytes = files::read(source))
            source = hex_16(fnv1a_64(*bytes));
    };
    ir::visit_pictures(section.blocks, name_by_bytes);
    if (section.image)
        name_by_bytes(*section.image);
    return section;
}

// Takes the pages behind the text that several books have out of them.
Sections take_shared_pages(std::vector<Sections>& members)
{
    std::vector<std::pair<ir::Section, std::size_t>> pages; // as seen, with how many books have it
    for (auto const& member : members)
        for (auto const& section : member) {
            if (!ir::is_back_matter(section.kind))
                continue;
            auto page = as_seen(section);
            auto const known = std::ranges::find(pages, page, &std::pair<ir::Section, std::size_t>::first);
            if (known == pages.end())
                pages.emplace_back(std::move(page), 1);
            else
                ++known->second;
        }

    Sections shared;
    for (auto& member : members)
        std::erase_if(member, [&](ir::Section const& section) {
            if (!ir::is_back_matter(section.kind))
                return false;
            auto const known = std::ranges::find(pages, as_seen(section), &std::pair<ir::Section, std::size_t>::first);
            // A page counted once stays where it is in its own book.
            if (known->second == 1)
                return false;
            // The first copy is kept as it was, with its id and source. If three books end with
            // the same page, it is counted three times, taken out of each and added here once.
            if (std::ranges::none_of(shared, [&](ir::Section const& other) { return as_seen(other) == known->first; }))
                shared.push_back(section);
            return true;
        });
    return shared;
}

}

Result<Sections> read_member_books(Project const& set, Unreadable unreadable)
{
    auto const entries = box_set_books(set);
    std::vector<Project> projects;
    std::set<Path> books;
    for (auto const& entry : entries) {
        // Projects stay in step with entries, which the second loop relies on when it pairs them
        // by index.
        projects.push_back(TRY(open_member(entry, projects.size() + 1, set.picture_sources)));
        books.insert(projects.back().root);
    }
    std::vector<Sections> members;
    for (std::size_t i = 0; i < entries.size(); ++i)
        members.push_back(TRY(read_member(entries[i], projects[i], books, unreadable)));
    // The shared pages leave the members' lists first, then follow as a last list of their own,
    // without a book section in front.
    members.push_back(take_shared_pages(members));

    // The spans let ids be changed in place. They are taken once the last list has been added, and
    // used before the sections are moved out below.
    std::vector<std::span<ir::Section>> const groups(members.begin(), members.end());
    ir::make_section_ids_unique(groups);
    Sections all;
    for (auto& member : members)
        std::ranges::move(member, std::back_inserter(all));
    return all;
}

Result<std::vector<Path>> files_of_members(Project const& set)
{
    std::vector<Path> all;
    for (std::size_t number = 1; auto const& entry : box_set_books(set)) {
        auto const member = TRY(open_member(entry, number++, set.picture_sources));
        auto const manuscript = TRY(manuscript_files(member));
        all.insert(all.end(), manuscript.begin(), manuscript.end());
        // The book file gives the member's title and settings. The reuse file is listed without
        // asking whether it exists.
        all.insert(all.end(), { member.book_file, member.root / "reuse.toml" });
    }
    return all;
}

std::vector<BoxSetEntry> box_set_books(Project const& project)
{
    std::vector<BoxSetEntry> entries;
    if (auto const* books = toml_member<TomlArray>(project.config, "books"))
        for (auto const& book : *books) {
            auto const* table = std::get_if<TomlTable>(&book.kind);
            // An entry that is no table, or has no text as its path, is passed over, so the
            // numbers in messages count only the usable ones. A relative path starts at the set's
            // folder; an absolute one replaces it.
            if (auto const* path = table ? toml_member<std::string>(*table, "path") : nullptr)
                entries.push_back({ .path = project.root / *path, .title = optional_text(*table, "title") });
        }
    return entries;
}

// A list of books without a single usable path makes no box set.
bool is_box_set(Project const& project) { return !box_set_books(project).empty(); }

}
