#include "folvane/gui/server/typesets.hpp"

#include "folvane/project.hpp"
#include "typst/svg.hpp"

#include <algorithm>
#include <iostream>
#include <thread>

namespace folvane::gui::server {

namespace {

constexpr std::size_t most_kept = 5;

// Takes the fingerprint out again however the typeset ends; else that preview would never come.
class PendingGuard {
public:
    PendingGuard(PendingTypesets& pending, std::uint64_t fingerprint)
        : pending_(pending)
        , fingerprint_(fingerprint)
    {
    }
    ~PendingGuard() { pending_.end(fingerprint_); }
    PendingGuard(PendingGuard const&) = delete;
    PendingGuard& operator=(PendingGuard const&) = delete;

private:
    PendingTypesets& pending_;
    std::uint64_t fingerprint_;
};

std::shared_ptr<KeptTypeset const> set_whole_book(PendingTypesets& pending, ir::Book const& book, Theme theme, std::filesystem::path const& root, std::uint64_t fingerprint)
{
    PendingGuard const guard(pending, fingerprint);
    auto typeset = typeset_for_screen(book, std::move(theme), root);
    return typeset ? std::make_shared<KeptTypeset const>(*std::move(typeset), fingerprint, Extent::WholeBook) : nullptr;
}

}

std::shared_ptr<std::string const> KeptTypeset::picture(std::size_t page) const
{
    {
        std::lock_guard const lock(mutex_);
        if (auto const drawn = pictures_.find(page); drawn != pictures_.end())
            return drawn->second;
    }
    auto picture = std::make_shared<std::string const>(typst::draw_svg(typeset.document.pages.at(page - 1)));
    std::lock_guard const lock(mutex_);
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
    if (same != typesets_.end())
        return *same;
    while (typesets_.size() >= most_kept) {
        auto const chapter = std::ranges::find(typesets_, Extent::OneChapter, &KeptTypeset::extent);
        typesets_.erase(chapter == typesets_.end() ? typesets_.begin() : chapter);
    }
    typesets_.push_back(typeset);
    return typeset;
}

std::size_t KeptTypesets::size() const
{
    std::lock_guard const lock(mutex_);
    return typesets_.size();
}

bool PendingTypesets::begin(std::uint64_t fingerprint)
{
    std::lock_guard const lock(mutex_);
    return fingerprints_.insert(fingerprint).second;
}

void PendingTypesets::end(std::uint64_t fingerprint)
{
    std::lock_guard const lock(mutex_);
    fingerprints_.erase(fingerprint);
}

std::size_t PendingTypesets::size() const
{
    std::lock_guard const lock(mutex_);
    return fingerprints_.size();
}

Result<render::pdf::Typeset> typeset_for_screen(ir::Book const& book, Theme theme, std::filesystem::path const& root)
{
    theme::set_at_path(theme, "page.bleed", { "0in" });
    return render::pdf::typeset_book(book, theme, root);
}

void spawn_render_job(std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending, std::shared_ptr<ir::Book const> book, Theme theme, std::filesystem::path root, std::uint64_t fingerprint)
{
    if (!pending->begin(fingerprint))
        return;
    std::thread([=, theme = std::move(theme)]() mutable {
        try {
            if (auto typeset = set_whole_book(*pending, *book, std::move(theme), root, fingerprint))
                kept->keep(std::move(typeset));
        } catch (std::exception const& fault) {
            std::cerr << "Fault while setting a preview: " << fault.what() << '\n';
        }
    }).detach();
}

// A book that can't be loaded says so at the first request.
void typeset_on_open(std::filesystem::path const& folder, std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending)
{
    auto const project = project::open(folder);
    if (!project)
        return;
    auto book = project::load_book(*project);
    auto theme = project::load_theme(*project);
    if (!book || !theme)
        return;
    auto const fingerprint = project::fingerprint(*book, project::theme_name(*project), *theme);
    spawn_render_job(std::move(kept), std::move(pending), std::make_shared<ir::Book const>(*std::move(book)), *std::move(theme), project->root, fingerprint);
}

}
