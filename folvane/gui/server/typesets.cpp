/*
 * Typesets books for the screen in the background and keeps a few results for reuse. A caller
 * takes a turn, works out a fingerprint and hands a job to spawn_render_job; PendingTypesets then
 * decides whether it may run and stops older work on the same theme. A finished typeset goes to
 * KeptTypesets, where it is found by its fingerprint, and its pages are drawn as they are asked
 * for. The shared lists are guarded by mutexes, which are not held while typesetting or drawing.
 * The turn has to be taken before the book is loaded, or older content could displace newer.
 */
#include "folvane/gui/server/typesets.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/hash.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/render/warm_up.hpp"
#include "typst/svg.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

constexpr std::size_t most_kept = 5;

void render_preview_job(RenderJob job, PendingTypesets::Running running)
{
    // The token is taken first because running is let go below; it still reports a stop after
    // that.
    auto const stop = running->get_token();
    auto typeset = typeset_for_screen(*job.book, std::move(job.design), job.root, stop);
    running = nullptr; // a typeset that failed begins anew with the next request
    // A job may finish although it was told to stop. Its result is then outdated and is dropped.
    if (typeset && !stop.stop_requested())
        job.kept->keep(std::make_shared<KeptTypeset const>(*std::move(typeset), job.fingerprint, Extent::WholeBook));
}

}

std::shared_ptr<std::string const> KeptTypeset::picture(std::size_t page) const
{
    {
        std::lock_guard const lock(mutex_);
        if (auto const drawn = pictures_.find(page); drawn != pictures_.end())
            return drawn->second;
    }
    // Drawn without the lock, so other pages needn't wait. Pages count from 1, and at() throws for
    // 0 or a number past the last.
    auto picture = std::make_shared<std::string const>(typst::draw_svg(typeset.document.pages.at(page - 1)));
    std::lock_guard const lock(mutex_);
    // Two threads may have drawn the same page meanwhile. The first picture stored stays, and both
    // callers get that one.
    return pictures_.try_emplace(page, std::move(picture)).first->second;
}

std::shared_ptr<KeptTypeset const> KeptTypesets::find(std::uint64_t fingerprint) const
{
    std::lock_guard const lock(mutex_);
    auto const found = std::ranges::find(typesets_, fingerprint, &KeptTypeset::fingerprint);
    return found == typesets_.end() ? nullptr : *found;
}

std::shared_ptr<KeptTypeset const> KeptTypesets::keep(std::shared_ptr<KeptTypeset const> typeset)
{
    std::lock_guard const lock(mutex_);
    auto const same = std::ranges::find(typesets_, typeset->fingerprint, &KeptTypeset::fingerprint);
    // The typeset already kept wins over the new one, and with it the pictures drawn so far.
    // Callers should go on with the returned pointer.
    if (same != typesets_.end())
        return *same;
    // The oldest single chapter goes first, and the oldest whole book only if there is no chapter.
    // With whole A, chapter B, whole C, chapter D and whole E kept, a sixth pushes out B. Being
    // found doesn't make a typeset younger.
    while (typesets_.size() >= most_kept) {
        auto const chapter = std::ranges::find(typesets_, Extent::OneChapter, &KeptTypeset::extent);
        typesets_.erase(chapter == typesets_.end() ? typesets_.begin() : chapter);
    }
    typesets_.push_back(typeset);
    return typeset;
}

void KeptTypesets::clear()
{
    std::lock_guard const lock(mutex_);
    typesets_.clear();
}

std::size_t KeptTypesets::size() const
{
    std::lock_guard const lock(mutex_);
    return typesets_.size();
}

std::uint64_t PendingTypesets::next_turn()
{
    std::lock_guard const lock(mutex_);
    return ++last_turn_;
}

// Returns null if the job should not run. Otherwise the result is the job's sign of life: the list
// refers to it only weakly, so the job counts as over once its owner lets go.
PendingTypesets::Running PendingTypesets::begin(std::uint64_t fingerprint, std::string_view theme_name, std::uint64_t turn)
{
    std::lock_guard const lock(mutex_);
    std::erase_if(typesets_, [](Entry const& entry) { return entry.running.expired(); });
    for (auto& entry : typesets_) {
        // The running job will serve this request too, so it takes over the later turn and can't
        // be stopped by a request made in between.
        if (entry.fingerprint == fingerprint)
            entry.turn = std::max(entry.turn, turn);
        // If a job of this theme runs with turn 7, a request with turn 5 for other content is
        // refused, while one with turn 9 goes on to stop it.
        if (entry.fingerprint == fingerprint || (entry.theme_name == theme_name && entry.turn > turn))
            return nullptr;
    }
    // Jobs of other themes get a null pointer here and so are left running.
    std::erase_if(typesets_, [&](Entry const& entry) {
        auto const outdated = entry.theme_name == theme_name ? entry.running.lock() : nullptr;
        return outdated && outdated->request_stop();
    });
    auto running = std::make_shared<std::stop_source>();
    typesets_.push_back({ fingerprint, std::string(theme_name), turn, running });
    return running;
}

void PendingTypesets::stop_all()
{
    std::lock_guard const lock(mutex_);
    // The list is emptied at once, but the jobs are only asked to stop; nothing here waits for
    // them.
    for (auto const& entry : std::exchange(typesets_, {}))
        if (auto const running = entry.running.lock())
            running->request_stop();
}

std::size_t PendingTypesets::size() const
{
    std::lock_guard const lock(mutex_);
    // Finished jobs stay in the list until the next begin, so they have to be left out of the
    // count.
    return static_cast<std::size_t>(std::ranges::count_if(typesets_, [](Entry const& entry) { return !entry.running.expired(); }));
}

Result<render::pdf::Typeset> typeset_for_screen(ir::Book const& book, Design design, std::filesystem::path const& root, std::stop_token stop)
{
    // The design is this function's own copy, so the caller's keeps its bleed.
    theme::set_at_path(design, "page.bleed", { "0in" });
    return render::pdf::typeset_book(book, design, root, std::move(stop));
}

void spawn_render_job(RenderJob job)
{
    // Has to come before the job is moved into the background task, as it reads the job's fields.
    auto running = job.pending->begin(job.fingerprint, job.theme_name, job.turn);
    if (!running)
        return;
    in_background("setting a preview", [job = std::move(job), running = std::move(running)]() mutable {
        render_preview_job(std::move(job), std::move(running));
    });
}

std::uint64_t typeset_fingerprint(std::filesystem::path const& book_folder, ir::Book const& book, std::string_view theme_name, Design const& design)
{
    auto fingerprint = project::fingerprint(book, theme_name, design);
    // A picture can change while its path in the book stays the same, so the file stamps are mixed
    // in. The space keeps 12 and 3 apart from 1 and 23.
    for (auto const& picture : project::picture_files(book_folder, book, design))
        fingerprint = fnv1a_64(std::to_string(files::stamp(picture)) + " ", fingerprint);
    return fingerprint;
}

// A book that can't be loaded says so at the first request.
void typeset_on_open(project::Project const& project, std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending)
{
    // Taken before the slow loading, so a request for this theme made in the meantime has the
    // higher turn and wins.
    auto const turn = pending->next_turn();
    // The name keeps this value alive until the function returns; unnamed, it would be destroyed
    // before the book is loaded.
    auto const warming_up = render::warm_up(project);
    auto book = project::load_readable_book(project);
    auto design = project::load_design(project);
    if (!book || !design)
        return;
    auto const theme_name = project::theme_name(project);
    // Must be worked out before the book and the design are moved into the job.
    auto const fingerprint = typeset_fingerprint(project.root, *book, theme_name, *design);
    spawn_render_job({
        .book = std::make_shared<ir::Book const>(*std::move(book)),
        .root = project.root,
        .theme_name = theme_name,
        .design = *std::move(design),
        .fingerprint = fingerprint,
        .turn = turn,
        .pending = std::move(pending),
        .kept = std::move(kept),
    });
}

}
