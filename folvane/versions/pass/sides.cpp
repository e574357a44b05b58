// The three books of a landing, and what becomes of each chapter.
#include "folvane/chapter.hpp"
#include "folvane/versions/pass/nothing_lost.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::pass {

namespace {

using written_book::WrittenBook;

// ---- Which chapter is which ----

class ChapterTable {
public:
    // Traces the chapters between each two of the three books. Mine and theirs are compared
    // directly too, since a chapter that both sides added has no base to meet through. The books
    // and new_chapters are held by reference and must outlive the table.
    ChapterTable(written_book::Shared const& base, written_book::Shared const& mine, written_book::Shared const& theirs, std::set<std::size_t> const& new_chapters)
        : base_(*base)
        , mine_(*mine)
        , theirs_(*theirs)
        , new_chapters_(new_chapters)
        , to_mine_(written_book::trace_chapters(*base, *mine))
        , to_theirs_(written_book::trace_versions(base, theirs))
        , between_(written_book::trace_chapters(*mine, *theirs))
    {
    }

    // Makes one row for each chapter, with its place in each book that has it. The author’s order
    // leads, the editor’s additions are fitted in, and what is in neither book comes last. The
    // rows are moved out at the end, so this can be called once.
    std::vector<ChapterSides> chapters()
    {
        for (std::size_t place = 0; place < mine_.chapters.size(); ++place)
            rows_.push_back({ .base = partner(to_mine_.pairs, place), .mine = place });
        for (std::size_t place = 0; place < theirs_.chapters.size(); ++place)
            add_theirs(place);
        // Chapters gone from both sides still get a row, as is_part_of_book counts everything that
        // was sent.
        for (std::size_t place = 0; place < base_.chapters.size(); ++place) {
            if (std::ranges::find(rows_, std::optional(place), &ChapterSides::base) == rows_.end())
                rows_.push_back({ .base = place });
        }
        // A chapter that one side lacks may have been merged into another there and not deleted.
        // is_joined tells the two apart, and fate_of then leaves such a row to the author’s book.
        // The quick trace is asked first, and the slow one just to confirm it.
        for (auto& row : rows_) {
            if (!row.base)
                continue;
            row.id = base_.book.sections[*row.base].id; // only what the base has can need a choice, and be named by its id
            // What the author took of it stands in the other chapter too.
            if (!row.mine)
                row.is_joined = to_mine_.went_to[*row.base] || (row.theirs && between_.came_from[*row.theirs] && surely_between().came_from[*row.theirs]);
            else if (!row.theirs)
                row.is_joined = to_theirs_.went_to[*row.base] || (between_.went_to[*row.mine] && surely_between().went_to[*row.mine]);
        }
        return std::move(rows_);
    }

    // Those that the author has since put there too are not named.
    Texts moved() const
    {
        // A move is named if the editor made it and it still sets the two books apart. If the
        // editor puts the last chapter first and the author does the same, it is in by_editor but
        // not in still, and drops out.
        auto const by_editor = diff::moved_among(to_theirs_.pairs), still = diff::moved_among(between_.pairs);
        Texts names;
        for (auto const& [mine, theirs] : still) {
            if (std::ranges::find(by_editor, theirs, &diff::SectionPair::after) != by_editor.end())
                names.push_back(mine_.name_of(mine));
        }
        return names;
    }

    // Neither are those that the author has joined too.
    std::vector<JoinedChapters> joined() const
    {
        std::vector<JoinedChapters> joined;
        for (auto const& [base, mine] : to_mine_.pairs) {
            // Finds the editor’s chapter that took in this one, then the author’s counterpart of
            // that chapter. If the counterpart is this chapter itself, or there is none, nothing
            // is reported.
            auto in_theirs = chapter_joined_to(base);
            if (!in_theirs && std::ranges::find(between_.pairs, mine, &diff::SectionPair::before) == between_.pairs.end())
                in_theirs = to_theirs_.went_to[base]; // taken for another one of its title
            auto const to = in_theirs ? partner(between_.pairs, *in_theirs) : std::nullopt;
            if (to && to != mine)
                joined.push_back({ mine_.name_of(mine), mine_.name_of(*to) });
        }
        return joined;
    }

private:
    // Goes from a place in the later book back to its pair in the earlier one. Nothing comes back
    // for a chapter that has no pair.
    static std::optional<std::size_t> partner(std::vector<diff::SectionPair> const& pairs, std::size_t after)
    {
        auto const found = std::ranges::find(pairs, after, &diff::SectionPair::after);
        return found == pairs.end() ? std::nullopt : std::optional(found->before);
    }

    // Without what shares no more than a refrain. That takes a while to tell in a long book, and is seldom asked.
    written_book::ChapterPaths const& surely_between()
    {
        // Traced at the first call and kept for the later ones.
        if (!surely_between_)
            surely_between_ = written_book::trace_copy(mine_, theirs_);
        return *surely_between_;
    }

    // Where an editor cuts a title, the text goes on the chapter before.
    std::optional<std::size_t> chapter_joined_to(std::size_t base) const
    {
        auto const has_title = [](WrittenBook const& book, std::size_t chapter) { return !book.book.sections[chapter].title.value_or("").empty(); };
        auto const theirs = to_theirs_.went_to[base];
        // The text went to a chapter that is paired with another one of the base, or with none: it
        // was joined there.
        if (!theirs || partner(to_theirs_.pairs, *theirs) != base)
            return theirs;
        // The chapter still has its pair, but without a title it reads on from the one before. If
        // chapter 3 loses its title and is paired with the editor’s 3, the answer is 2. Place 0
        // has nothing before it to join.
        auto const lost_title = has_title(base_, base) && !has_title(theirs_, *theirs);
        return lost_title && *theirs > 0 ? std::optional(*theirs - 1) : std::nullopt;
    }

    // Its row is found through the base; or, for what both sides added, directly. A new one comes behind the chapter before it.
    void add_theirs(std::size_t place)
    {
        // Called with rising places, so the editor’s chapter before this one already has its row.
        auto const base = partner(to_theirs_.pairs, place), mine = partner(between_.pairs, place);
        // A pair through the base goes first. The direct pair counts just for rows without a base,
        // or an added chapter could be put on the row of one that was sent.
        auto row = std::ranges::find_if(rows_, [&](ChapterSides const& one) { return base ? one.base == base : mine && !one.base && one.mine == mine; });
        if (row == rows_.end()) {
            // The editor’s first chapter goes to the very front. A new one at place 4 goes right
            // behind the row whose theirs is 3.
            auto behind = rows_.begin();
            if (place > 0)
                behind = std::ranges::find(rows_, std::optional(place - 1), &ChapterSides::theirs);
            if (place > 0 && behind != rows_.end())
                ++behind;
            // Inserting may move the rows in memory, so the iterator that insert gives back is the
            // one to go on with.
            row = rows_.insert(behind, { .base = base });
            // A chapter that was sent is wanted in any case; a new one if its place is among
            // new_chapters. Unwanted ones keep their row, so that the next new chapter finds its
            // place behind them.
            row->is_wanted = base || new_chapters_.contains(place);
        }
        row->theirs = place;
    }

    WrittenBook const &base_, &mine_, &theirs_;
    std::set<std::size_t> const& new_chapters_; // that come
    written_book::ChapterPaths to_mine_, to_theirs_;
    written_book::ChapterPaths between_; // mine and theirs
    std::optional<written_book::ChapterPaths> surely_between_;
    std::vector<ChapterSides> rows_;
};

// ---- What each side did ----

bool reads_same(ir::Section const& one, ir::Section const& other)
{
    // Compares title, subtitle and the texts of the paragraphs. What paragraph_texts does not
    // give, such as a difference in the source that leaves the words alone, is no change here.
    Texts ours, theirs;
    diff::paragraph_texts(one.blocks, ours);
    diff::paragraph_texts(other.blocks, theirs);
    return one.title == other.title && one.subtitle == other.subtitle && ours == theirs;
}

// Null stands for a side without the chapter. The pointer goes into the side’s book and lasts as
// long as that book is held.
ir::Section const* section_in(written_book::Shared const& side, std::optional<std::size_t> place)
{
    return place ? &side->book.sections[*place] : nullptr;
}

// What becomes of a row. Conflict and NotInCopy are the two that are put to the author; the others
// are settled without a question.
enum class Fate {
    Untouched,
    Kept, // as the author has it, or hasn't
    FromEditor, // a new one, which comes
    Conflict,
    NotInCopy, // it stays, unless the author says that it leaves
};

// An editor who cuts chapters leaves most of them.
bool is_part_of_book(std::vector<ChapterSides> const& chapters)
{
    // Missing means neither in the copy nor joined to another chapter. Of ten chapters sent, six
    // missing make the copy a part (12 > 10), but five do not (10 > 10). With nothing sent the
    // answer is no.
    auto const is_sent = [](ChapterSides const& chapter) { return chapter.base.has_value(); };
    auto const is_missing = [](ChapterSides const& chapter) { return chapter.base && !chapter.theirs && !chapter.is_joined; };
    return std::ranges::count_if(chapters, is_missing) * 2 > std::ranges::count_if(chapters, is_sent);
}

// Judges a row by who has the chapter and who changed it since the base. The order of the tests
// matters: base comes first, because the later ones compare with it. is_part must already be set.
Fate fate_of(LandingSides const& sides, ChapterSides const& chapter)
{
    auto const* base = section_in(sides.base, chapter.base);
    auto const* mine = section_in(sides.mine, chapter.mine);
    auto const* theirs = section_in(sides.theirs, chapter.theirs);
    // Added since the base. The author’s own stays, even if the editor has it too. An editor’s one
    // comes if it is wanted; otherwise it is passed over and, with no place in mine, does not
    // land.
    if (!base)
        return mine ? Fate::Kept : chapter.is_wanted ? Fate::FromEditor
                                                     : Fate::Untouched;
    // Its text stands in another chapter, so its absence is no deletion, and there is nothing to
    // ask.
    if (chapter.is_joined)
        return Fate::Kept;
    // While both have the chapter there is no conflict over it, even if both changed it.
    if (mine && theirs)
        return reads_same(*base, *mine) && reads_same(*base, *theirs) ? Fate::Untouched : Fate::Kept;
    // The author has taken it out. If the editor left it as it was, it stays out; if the editor
    // worked on it, the author has to choose.
    if (theirs)
        return reads_same(*base, *theirs) ? Fate::Kept : Fate::Conflict;
    auto const is_untouched = mine && reads_same(*base, *mine);
    // In a partial copy, a missing chapter says nothing about the editor’s wishes, so it stays and
    // is not asked about.
    if (sides.is_part)
        return is_untouched ? Fate::Untouched : Fate::Kept;
    if (!mine)
        return Fate::Conflict;
    // Nothing can be taken out of a Word document.
    if (!sides.mine->file_of(*chapter.mine).text && sides.mine->chapters_in(sides.mine->chapters[*chapter.mine].file) > 1)
        return Fate::Kept;
    // The editor’s copy lacks it. If the author has not touched it, it stays by default; if the
    // author has changed it since, that work would be lost, so it must be settled.
    return is_untouched ? Fate::NotInCopy : Fate::Conflict;
}

diff::ChapterCounts side_counts(ir::Section const& base, ir::Section const* side)
{
    // For a side without the chapter, the other counts say nothing and are left at their defaults.
    if (!side)
        return { .deleted = true };
    auto const edit = diff::section_edit(base.blocks, *side);
    return { edit.words_after, edit.paragraphs_added, edit.paragraphs_removed, edit.paragraphs_reworded };
}

// As if the author had made these edits.
Result<written_book::Shared> written_with(project::Project const& project, written_book::Shared const& mine, suggest::Edits const& edits)
{
    // Without edits the same book is shared. Otherwise a copy is changed, because others may hold
    // the one that came in.
    if (edits.empty())
        return mine;
    auto book = std::make_shared<WrittenBook>(*book_with(project, mine, edits));
    for (std::size_t number = 0; number < book->files.size(); ++number) {
        auto const &old_file = mine->files[number], &file = book->files[number];
        // Edits are matched to files by address, so they must have been made for this very book
        // and not for an equal copy. The text is then written anew from the old text and the
        // changed blocks; other files keep theirs.
        if (std::ranges::any_of(edits, [&](suggest::Edit const& edit) { return edit.file.get() == &old_file; }))
            book->files[number].text = TRY(chapter::chapter_text(*old_file.text, file.blocks));
    }
    return book;
}

// The author’s name for the chapter goes first, then the editor’s, then the one it was sent with.
std::string const& name_of(LandingSides const& sides, ChapterSides const& chapter)
{
    if (chapter.mine)
        return sides.mine->name_of(*chapter.mine);
    return chapter.theirs ? sides.theirs->name_of(*chapter.theirs) : sides.base->name_of(*chapter.base);
}

// The row must have a base, which is dereferenced here. compare_chapters passes rows with the
// fates Conflict and NotInCopy, which fate_of gives just to those.
Conflict conflict_of(LandingSides const& sides, ChapterSides const& chapter)
{
    auto const& base = *section_in(sides.base, chapter.base);
    auto const* mine = section_in(sides.mine, chapter.mine);
    auto const* theirs = section_in(sides.theirs, chapter.theirs);
    auto const must_be_settled = fate_of(sides, chapter) == Fate::Conflict; // else there is nothing to set side by side
    // A side without the chapter counts as empty, so the whole text of the other side shows as
    // changed.
    auto passages = must_be_settled ? diff::paragraph_changes(mine ? mine->blocks : ir::Blocks {}, theirs ? theirs->blocks : ir::Blocks {}) : std::vector<diff::Passage> {};
    return { chapter.id, name_of(sides, chapter), std::move(passages), side_counts(base, mine), side_counts(base, theirs), must_be_settled };
}

}

LandingSides sides_between(
    written_book::Shared const& base, written_book::Shared const& mine, written_book::Shared const& theirs, std::set<std::size_t> const& new_chapters)
{
    ChapterTable table(base, mine, theirs, new_chapters);
    LandingSides sides;
    sides.base = base;
    sides.mine = mine;
    sides.theirs = theirs;
    // Moved and joined are read from the traces alone and do not need the rows. is_part does, so
    // it comes after chapters, and fate_of can be asked from then on.
    sides.moved = table.moved();
    sides.joined = table.joined();
    sides.chapters = table.chapters();
    sides.is_part = is_part_of_book(sides.chapters);
    return sides;
}

Result<LandingSides> landing_sides(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    auto author = TRY(side_of_author(project, repo, name));
    auto const theirs_id = TRY(vcs::resolve_version(repo, line_name(repo, name)));
    // Asked for its failure alone; the version itself is not used. It needs the record, which is
    // moved away further down.
    TRY(version_that_went_out(repo, author.record)); // perhaps on another machine, and this one lacks it
    // The base is the newest version that both histories share now, not the start in the note.
    auto const base_id = TRY(vcs::shared_version(repo, author.version, theirs_id));
    auto const base = TRY(written_book::at_version(repo, project, base_id)), theirs = TRY(written_book::at_version(repo, project, theirs_id));
    auto const review = TRY(review_of(project, repo, std::move(author.record)));
    // Without a review, the offer is empty: nothing leaves the author’s book, and none of the
    // editor’s new chapters come.
    auto offer = review ? offer_of(project, repo, *review, author.book) : Offer {};
    // What the author has agreed to take out is taken out before the comparison, so the fates are
    // judged on the book as it will be.
    auto const mine = TRY(written_with(project, author.book, offer.leaving));
    auto sides = sides_between(base, mine, theirs, offer.new_chapters);
    // Moved after sides_between, which still read the offer’s new chapters.
    sides.leaving = std::move(offer.leaving);
    sides.draft = author.draft;
    sides.base_id = base_id;
    sides.mine_id = author.version;
    sides.theirs_id = theirs_id;
    sides.place = vcs::place_in_versions(repo, project.root);
    return sides;
}

Result<Choices> read_choices(Json const& value)
{
    Choices choices;
    // No object, null for example, means that nothing has been chosen yet.
    if (!value.is_object())
        return choices;
    for (auto const& [id, side] : value.items()) {
        // One wrong value refuses the whole set, so a misspelt side cannot pass for the author’s
        // own.
        if (side != "mine" && side != "theirs")
            return fail(id + ": choose your version or your editor's");
        choices[id] = side == "mine" ? Side::Mine : Side::Theirs;
    }
    return choices;
}

LandingPlan compare_chapters(LandingSides const& sides)
{
    LandingPlan plan { .moved = sides.moved, .joined = sides.joined };
    // Untouched chapters are not listed. After the conflicts and those, Kept and FromEditor are
    // what is left for the last line.
    for (auto const& chapter : sides.chapters) {
        auto const fate = fate_of(sides, chapter);
        if (fate == Fate::Conflict || fate == Fate::NotInCopy)
            plan.conflicts.push_back(conflict_of(sides, chapter));
        else if (fate != Fate::Untouched)
            (fate == Fate::Kept ? plan.kept : plan.from_editor).push_back(name_of(sides, chapter));
    }
    return plan;
}

std::vector<ChapterSides> plan_landing(LandingSides const& sides, Choices const& choices)
{
    std::vector<ChapterSides> landed;
    for (auto const& chapter : sides.chapters) {
        auto const fate = fate_of(sides, chapter);
        auto const choice = choices.find(chapter.id);
        auto const is_asked = fate == Fate::Conflict || fate == Fate::NotInCopy;
        // A choice counts just where there was a question; one for another chapter is ignored.
        // Without a choice, the author’s side decides.
        auto const editor_decides = fate == Fate::FromEditor || (is_asked && choice != choices.end() && choice->second == Side::Theirs);
        // The row lands if the side that decides has the chapter. For a chapter missing from the
        // copy, “theirs” finds no place and it leaves the book; for one that the author deleted
        // and the editor changed, “theirs” brings it back.
        if (editor_decides ? chapter.theirs : chapter.mine)
            landed.push_back(chapter);
    }
    return landed;
}

}
