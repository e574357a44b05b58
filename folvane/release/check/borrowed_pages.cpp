// Teasers that lack something, and borrowed pages that are out of step. A record that can't be read is told of where the
// pages are shown.
#include "base/files.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/reuse.hpp"

#include <algorithm>
#include <map>

namespace folvane::check {

namespace {

// Reports teasers that lack chapters or a history, borrowed pages that differ from their lender,
// and pages that the books of a set carry in different words. The first two checks work from the
// records under the project's root. The third opens each book of the set, gathers the texts of a
// page under its place in the lending book, and compares them when all are gathered. It asks this
// method whether the lender is in the set too, because then the lender's own text is one more
// version that a reader meets.
bool is_in_set(Project const& set, Path const& folder)
{
    return std::ranges::any_of(project::box_set_books(set), [&](project::BoxSetEntry const& entry) {
        auto const member = project::open(entry.path);
        return member && member->root == folder;
    });
}

}

void check_teasers(Project const& project, Findings& found)
{
    for (auto const& [opener, title, chapters] : reuse::find_teasers(project.root).value_or(std::vector<reuse::Teaser> {})) {
        // The empty list has to be ruled out first, as the finding below names the first chapter.
        // One chapter without a recorded draft is enough for that finding, and a teaser gets at
        // most one of the two.
        if (chapters.empty())
            found.push_back({ Level::Warn, "teaser", quoted(Path(opener).filename().string()) + " has no chapters under it.",
                "A page promising the next book, with none of it. Borrow the chapters, or delete the page." });
        else if (std::ranges::any_of(chapters, [](reuse::Element const& chapter) { return chapter.at.empty(); }))
            found.push_back({ Level::Note, "teaser", quoted(chapters.front().from) + " comes from a book that keeps no history.",
                "Folvane cannot say which draft readers are being shown. Open that book, turn on version history under Review, "
                "and borrow again." });
    }
}

void check_borrowed_pages(Project const& project, Findings& found)
{
    for (auto const& [element, standing] : reuse::borrowed_standing(project.root).value_or(std::vector<reuse::BorrowedPage> {})) {
        auto const page = quoted(element.into), lender = quoted(element.from);
        // The two standings in which the lender's text has moved on are warnings. An edit made
        // here alone, or a lender that can't be found, is a note.
        switch (standing) {
        case reuse::Standing::InStep:
            break;
        case reuse::Standing::Behind:
            found.push_back({ Level::Warn, "reuse", filled("{} is behind {}.", page, lender),
                "The other book has changed it since this one borrowed it. “Linked sections”, in the Book menu, shows what, and takes it." });
            break;
        case reuse::Standing::ChangedHere:
            found.push_back({ Level::Note, "reuse", filled("{} has been edited since it was borrowed.", page),
                "That is allowed — it is this book's copy. Folvane mentions it so an edit meant for every book does not stay in one." });
            break;
        case reuse::Standing::Diverged:
            found.push_back({ Level::Warn, "reuse", filled("{} has changed here and in {}.", page, lender),
                "“Linked sections”, in the Book menu, shows both sides." });
            break;
        case reuse::Standing::SourceMissing:
            found.push_back({ Level::Note, "reuse", filled("{} is not where {} was borrowed from.", lender, page),
                "The page is still in this book and the book still builds. Folvane simply cannot tell whether it is current." });
            break;
        }
    }
}

void check_shared_pages(Project const& project, Findings& found)
{
    struct Page {
        // The page's path inside the lending book. It stands in for the title in the message if
        // the text has none.
        std::string file;
        std::vector<std::string> texts = {}; // what it says in each book
    };
    std::map<std::string, Page> pages; // by their place in the lending book
    for (auto const& entry : project::box_set_books(project)) {
        auto const member = project::open(entry.path);
        // A book that can't be opened hands its error on as a failed record, and the loop below
        // then runs over an empty one. The other books are still compared.
        auto const record = member ? reuse::load_reuse(member->root) : fail(member.error());
        for (auto const& element : record.value_or(reuse::Record {})) {
            // The lender is written as seen from the borrowing book, so "../one" and
            // "../../set/one" may mean the same folder. The canonical path makes them one key;
            // without it their texts would never meet.
            auto const lender = files::canonicalize(member->root / element.from);
            auto const sides = reuse::read_sides(member->root, element);
            if (!lender || !sides.copy.text || reuse::is_teaser_file(element.into))
                continue;
            // An entry that is there already is kept, so the texts of later books join those of
            // earlier ones. An entry gets its first text at once, and so the call to front()
            // further down has something to return.
            auto& page = pages.try_emplace((*lender / element.take).string(), Page { element.take }).first->second;
            page.texts.push_back(*sides.copy.text);
            // The lender's text is added again for each book that borrows the page. Repeats do no
            // harm, since one differing text is what counts.
            if (is_in_set(project, *lender) && sides.source.text)
                page.texts.push_back(*sides.source.text);
        }
    }
    // Compares the paragraphs as they are read from the pages, not the bytes of the files.
    auto const differ = [](std::string const& one, std::string const& other) {
        return !diff::paragraph_changes(reuse::page_section(one, "").blocks, reuse::page_section(other, "").blocks).empty();
    };
    // Comparing with the first text is enough: if all equal it, they equal one another. Two alike
    // and one different give one finding for the page, and a single text gives none.
    for (auto const& [place, page] : pages)
        if (std::ranges::any_of(page.texts, [&](std::string const& text) { return differ(page.texts.front(), text); }))
            found.push_back({ Level::Warn, "reuse", quoted(reuse::page_title(page.texts.front()).value_or(page.file)) + " is in this set more than once, with different words.",
                "Bring it up to date in each of the set's books: “Linked sections”, in the Book menu. A page that says the same in all of them stands once, after the last." });
}

}
