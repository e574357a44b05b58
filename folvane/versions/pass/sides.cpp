// The three books of a landing, and what becomes of each chapter.
#include "folvane/versions/pass.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::pass {

namespace {

using written_book::WrittenBook;

// ---- Which chapter is which ----

std::vector<ChapterSides> chapters_of(WrittenBook const& base, WrittenBook const& mine, WrittenBook const& theirs)
{
    std::vector<ChapterSides> chapters(mine.chapters.size());
    for (std::size_t place = 0; place < chapters.size(); ++place)
        chapters[place].mine = place;
    for (auto const& pair : written_book::pair_chapters(base, mine))
        chapters[pair.after].base = pair.before;

    // Through the base; or, for what both sides added, directly.
    auto const from_base = written_book::pair_chapters(base, theirs), from_mine = written_book::pair_chapters(mine, theirs);
    for (std::size_t place = 0; place < theirs.chapters.size(); ++place) {
        auto const old = std::ranges::find(from_base, place, &diff::SectionPair::after);
        auto const own = std::ranges::find(from_mine, place, &diff::SectionPair::after);
        auto const in_base = old == from_base.end() ? std::nullopt : std::optional(old->before);
        auto const known = std::ranges::find_if(chapters, [&](ChapterSides const& chapter) {
            return chapter.base == in_base && (in_base || (own != from_mine.end() && chapter.mine == own->before));
        });
        (known == chapters.end() ? chapters.emplace_back("", in_base) : *known).theirs = place;
    }
    for (std::size_t place = 0; place < base.chapters.size(); ++place) {
        if (std::ranges::find(chapters, std::optional(place), &ChapterSides::base) == chapters.end())
            chapters.push_back({ "", place });
    }
    // Only what the base has can need a choice, and be named by its id.
    for (auto& chapter : chapters)
        chapter.id = chapter.base ? base.book.sections[*chapter.base].id : "";
    return chapters;
}

// ---- What each side did ----

bool reads_same(ir::Section const& one, ir::Section const& other)
{
    Texts ours, theirs;
    diff::paragraph_texts(one.blocks, ours);
    diff::paragraph_texts(other.blocks, theirs);
    return one.title == other.title && one.subtitle == other.subtitle && ours == theirs;
}

ir::Section const* section_in(written_book::Shared const& side, std::optional<std::size_t> place)
{
    return place ? &side->book.sections[*place] : nullptr;
}

enum class Fate {
    Untouched,
    Kept, // as the author has it, or hasn't
    FromEditor, // it comes, or leaves
    Conflict,
};

Fate fate_of(LandingSides const& sides, ChapterSides const& chapter)
{
    auto const* base = section_in(sides.base, chapter.base);
    auto const* mine = section_in(sides.mine, chapter.mine);
    auto const* theirs = section_in(sides.theirs, chapter.theirs);
    if (!base)
        return mine ? Fate::Kept : Fate::FromEditor;
    if (mine && theirs)
        return reads_same(*base, *mine) && reads_same(*base, *theirs) ? Fate::Untouched : Fate::Kept;
    if (theirs)
        return reads_same(*base, *theirs) ? Fate::Kept : Fate::Conflict;
    if (!mine)
        return Fate::Conflict;
    // Nothing can be taken out of a Word document.
    if (!sides.mine->file_of(*chapter.mine).text && sides.mine->chapters_in(sides.mine->chapters[*chapter.mine].file) > 1)
        return Fate::Kept;
    return reads_same(*base, *mine) ? Fate::FromEditor : Fate::Conflict;
}

diff::ChapterCounts side_counts(ir::Section const& base, ir::Section const* side)
{
    if (!side)
        return { .deleted = true };
    auto const edit = diff::section_edit(base.blocks, *side);
    return { edit.words_after, edit.paragraphs_added, edit.paragraphs_removed, edit.paragraphs_reworded };
}

std::string const& name_of(LandingSides const& sides, ChapterSides const& chapter)
{
    if (chapter.mine)
        return sides.mine->name_of(*chapter.mine);
    return chapter.theirs ? sides.theirs->name_of(*chapter.theirs) : sides.base->name_of(*chapter.base);
}

Conflict conflict_of(LandingSides const& sides, ChapterSides const& chapter)
{
    auto const& base = *section_in(sides.base, chapter.base);
    auto const* mine = section_in(sides.mine, chapter.mine);
    auto const* theirs = section_in(sides.theirs, chapter.theirs);
    auto passages = diff::paragraph_changes(mine ? mine->blocks : ir::Blocks {}, theirs ? theirs->blocks : ir::Blocks {});
    return { chapter.id, name_of(sides, chapter), std::move(passages), side_counts(base, mine), side_counts(base, theirs) };
}

}

Result<std::string> draft_of(vcs::Repo const& repo, std::string_view name)
{
    auto const line = line_name(name);
    if (!vcs::has_line_of_work(repo, line))
        return fail("there is no pass called " + std::string(name));
    if (auto const start = note_first_line(repo, name))
        return start->line;
    auto drafts = TRY(vcs::lines_of_work(repo));
    std::erase_if(drafts, [](std::string const& other) { return other.starts_with("review/"); });
    if (drafts.size() != 1)
        return fail("cannot tell which draft the " + std::string(name) + " pass should land on. Merge it yourself:\n"
            + "    git checkout <your branch>\n    git merge " + line);
    return drafts.front();
}

Result<LandingSides> landing_sides(project::Project const& project, vcs::Repo const& repo, std::string_view name)
{
    LandingSides sides;
    sides.draft = TRY(draft_of(repo, name));
    sides.mine_id = TRY(vcs::resolve_version(repo, sides.draft));
    sides.theirs_id = TRY(vcs::resolve_version(repo, line_name(name)));
    sides.base_id = TRY(vcs::shared_version(repo, sides.mine_id, sides.theirs_id));
    sides.place = vcs::place_in_versions(repo, project.root);
    sides.mine = TRY(
        vcs::current_line(repo) == sides.draft ? written_book::read(project) : written_book::at_version(repo, project, sides.mine_id));
    sides.base = TRY(written_book::at_version(repo, project, sides.base_id));
    sides.theirs = TRY(written_book::at_version(repo, project, sides.theirs_id));
    sides.chapters = chapters_of(*sides.base, *sides.mine, *sides.theirs);
    return sides;
}

Result<Choices> read_choices(Json const& value)
{
    Choices choices;
    if (!value.is_object())
        return choices;
    for (auto const& [id, side] : value.items()) {
        if (side != "mine" && side != "theirs")
            return fail(id + ": choose your version or your editor's");
        choices[id] = side == "mine" ? Side::Mine : Side::Theirs;
    }
    return choices;
}

LandingPlan compare_chapters(LandingSides const& sides)
{
    LandingPlan plan;
    for (auto const& chapter : sides.chapters) {
        auto const fate = fate_of(sides, chapter);
        if (fate == Fate::Conflict)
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
        auto const editor_decides
            = fate == Fate::FromEditor || (fate == Fate::Conflict && choice != choices.end() && choice->second == Side::Theirs);
        if (editor_decides ? chapter.theirs : chapter.mine)
            landed.push_back(chapter);
    }
    return landed;
}

}
