/*
 * Turns a page of the lending book into text that can stand by itself in this one. as_lent first
 * drops the title that the lending book sets above the page's own, then notes the names that the
 * page itself defines, and turns `#` links to other names into words. Links that carry words are
 * replaced in the parsed blocks. Those without are replaced in the text, by titles and captions
 * gathered from the whole lending book.
 */
#include "folvane/reuse/references.hpp"

#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/render/markdown.hpp"

#include <map>
#include <set>

namespace folvane::reuse {

namespace {

using Names = std::map<std::string, std::string>; // what can be referred to, with its title or caption

void note_captions(ir::Blocks const& blocks, Names& names)
{
    ir::visit_blocks(blocks, [&](ir::Block const& block) {
        // The first block or section to use a name keeps it, since try_emplace leaves an existing
        // entry alone.
        if (auto const* name = ir::name_of(block))
            names.try_emplace(*name, ir::words_for(block));
    });
}

void note_names(std::vector<ir::Section> const& sections, Names& names)
{
    for (auto const& section : sections) {
        names.try_emplace(section.id, section.title.value_or(""));
        note_captions(section.blocks, names);
    }
}

Names names_in_book(Path const& folder)
{
    Names names;
    // A book that cannot be opened gives no names, and as_lent then falls back on the bare name of
    // the link.
    auto const project = project::open(folder);
    for (auto const& file : project ? project::manuscript_files(*project).value_or(std::vector<Path> {}) : std::vector<Path> {})
        note_names(sections_as_they_stand(*project, file), names);
    return names;
}

}

std::vector<ir::Section> sections_as_they_stand(project::Project const& project, Path const& file)
{
    ir::Blocks blocks;
    // A file that cannot be read gives no blocks, yet it still goes through add_missing_title and
    // on to its sections.
    if (!project::is_word_document(file))
        blocks = project::blocks_of_file(project, file).value_or(ir::Blocks {});
    else if (auto document = project::read_word_document(project, file))
        blocks = std::move(document->blocks);
    project::add_missing_title(project, file, blocks, project::Beginnings(project));
    return project::sections_of_file(project, file, std::move(blocks));
}

static std::string without_line_above(std::string page, Path const& lender, std::string const& name)
{
    auto const project = project::open(lender);
    auto blocks = import::markdown::read(page);
    if (!project || project::add_missing_title(*project, lender / name, blocks, project::Beginnings(*project)).above.empty())
        return page;
    return chapter::chapter_text(page, blocks, chapter::Kind::FromTitle).value_or(page);
}

std::string as_lent(std::string page, Path const& lender, std::string const& name)
{
    page = without_line_above(std::move(page), lender, name);
    constexpr std::uint8_t any_level = 6;
    auto blocks = import::markdown::read(page);
    Names own;
    note_names(import::sections::classify(blocks, any_level, {}, {}), own);
    std::set<std::string> without_words;
    ir::replace_inlines(blocks, [&](ir::Inline const& run) -> std::optional<ir::Inlines> {
        auto const* link = std::get_if<ir::Link>(&run.kind);
        // Web addresses and links to the page's own names stay. `[the pier](#harbour)` becomes
        // `the pier` if nothing in the page is called `harbour`.
        if (!link || !link->href.starts_with('#') || own.contains(link->href.substr(1)))
            return std::nullopt;
        if (!link->c.empty())
            return link->c;
        without_words.insert(link->href.substr(1));
        return std::nullopt;
    });
    // The text is written anew only if a link was replaced, so a page without such links keeps its
    // exact layout.
    if (blocks != import::markdown::read(page))
        page = chapter::chapter_text(page, blocks).value_or(page);
    if (without_words.empty())
        return page;

    // Such a link shows nothing by itself, and only the text has it. So it is replaced there.
    auto const theirs = names_in_book(lender);
    for (auto const& name : without_words) {
        auto const found = theirs.find(name);
        // A name that the lending book lacks, or that has no title there, stands for itself:
        // `[](#harbour)` becomes `harbour`.
        auto const& words = found == theirs.end() || found->second.empty() ? name : found->second;
        auto const written = render::markdown::blocks_to_markdown({ { ir::Para { .c = { { ir::Str { words } } } } } });
        page = replace_all(page, "[](#" + name + ")", trim(written));
    }
    return page;
}

}
