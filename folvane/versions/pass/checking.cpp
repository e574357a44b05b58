// The check of a landing. Where chapters come or leave, the pass lands on a copy of the book first.
#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/versions/pass/write_sections.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

// Tells which findings a landing would add to those of the draft. check_landing plans the landing,
// then checks the open book once where the same chapters stay and the draft is the current line.
// Otherwise check_on_a_copy lays the draft out in a scratch folder, checks it, writes the landed
// sections there and checks again. The project's own findings lead the result, marked false; the
// landed ones follow, marked true where the draft has none like them.
Result<void> copy_draft(vcs::Repo const& repo, LandingSides const& sides, Path const& folder)
{
    if (vcs::current_line(repo) != sides.draft)
        return vcs::write_version_files(repo, sides.mine_id, folder, { .book = sides.place });
    return vcs::write_tree_files(repo, TRY(vcs::write_book_tree(repo)), folder, { .book = sides.place });
}

Result<check::Findings> check_folder(Path const& folder, Path const& book_file, Design const& design)
{
    auto const project = TRY(project::open(folder, book_file));
    auto const book = TRY(project::load_book(project));
    return check::check_book(book, design, project.root, project.book_file);
}

// One that comes back under another place counts as new, while two alike that match a single known
// finding both count as known.
bool is_same(check::Finding const& one, check::Finding const& other)
{
    return one.level == other.level && one.where == other.where && one.message == other.message;
}

struct BothFindings {
    check::Findings mine, landed;
};

Result<BothFindings> check_on_a_copy(project::Project const& project, vcs::Repo const& repo, LandingSides const& sides,
    std::vector<ChapterSides> const& landed, Design const& design)
{
    auto const scratch = TRY(scratch_folder("merge", "landed"));
    TRY(copy_draft(repo, sides, scratch.path()));
    // Has to run before write_sections, which changes this same folder; later it would find the
    // landed chapters on both sides.
    auto mine = TRY(check_folder(scratch.path(), project.book_file, design));
    auto const copy = TRY(project::open(scratch.path(), project.book_file));
    auto const coming = TRY(files_that_come(repo, sides, landed));
    FileChanges changes(copy.root);
    TRY(write_sections(copy, sides, landed, coming.path(), changes));
    changes.keep();
    auto after = TRY(check_folder(scratch.path(), project.book_file, design));
    return BothFindings { std::move(mine), std::move(after) };
}

}

Result<std::vector<LandingFinding>> check_landing(
    project::Project const& project, vcs::Repo const& repo, std::string_view name, Choices const& choices)
{
    auto const sides = TRY(landing_sides(project, repo, name));
    auto const landed = plan_landing(sides, choices);
    if (landed.empty())
        return fail(std::string(leaves_nothing));
    auto const book = TRY(project::load_book(project));
    auto const design = TRY(project::load_design(project));

    BothFindings both;
    // Equal counts are not enough: with 12 chapters in the draft and 12 in the plan, one of them
    // new, a chapter has left as well, and all_of tells.
    auto const stays = landed.size() == sides.mine->chapters.size()
        && std::ranges::all_of(landed, [](auto const& chapter) { return chapter.mine.has_value(); });
    // One check serves as both sides, so none of its findings is marked as new.
    if (stays && vcs::current_line(repo) == sides.draft)
        both.mine = both.landed = check::check_book(book, design, project.root, project.book_file);
    else
        both = TRY(check_on_a_copy(project, repo, sides, landed, design));

    std::vector<LandingFinding> findings;
    for (auto const& finding : check::check_project(project, book, design))
        findings.push_back({ finding, false });
    for (auto const& finding : both.landed)
        findings.push_back({ finding, std::ranges::none_of(both.mine, [&](auto const& known) { return is_same(known, finding); }) });
    return findings;
}

}
