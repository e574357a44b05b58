// Whole books are set in the background and kept, so that the printed pages are at hand when the author looks for them.
// A typeset is found by the fingerprint of the book and the design that it was set from.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/project.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/theme.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

// That of the book and its design, and when each of their pictures was last changed.
std::uint64_t typeset_fingerprint(std::filesystem::path const& book_folder, ir::Book const& book, std::string_view theme_name, Design const& design);

enum class Extent {
    WholeBook,
    OneChapter
};

class KeptTypeset {
public:
    KeptTypeset(render::pdf::Typeset typeset, std::uint64_t fingerprint, Extent extent)
        : typeset(std::move(typeset))
        , fingerprint(fingerprint)
        , extent(extent)
    {
    }

    // The page as SVG. It is drawn once and without holding a lock; two requests may draw it at the same time.
    std::shared_ptr<std::string const> picture(std::size_t page) const; // counted from 1

    render::pdf::Typeset const typeset;
    std::uint64_t const fingerprint;
    Extent const extent;

private:
    mutable std::mutex mutex_; // of pictures_
    mutable std::map<std::size_t, std::shared_ptr<std::string const>> pictures_;
};

class KeptTypesets {
public:
    std::shared_ptr<KeptTypeset const> find(std::uint64_t fingerprint) const;

    // Gives the one that is kept: of two with the same fingerprint the first. Chapters set alone are given up first, then the oldest.
    std::shared_ptr<KeptTypeset const> keep(std::shared_ptr<KeptTypeset const> typeset);
    void clear();
    std::size_t size() const;

private:
    mutable std::mutex mutex_; // of typesets_
    std::vector<std::shared_ptr<KeptTypeset const>> typesets_; // oldest first, at most five
};

// What is being set at this moment. Every save makes another book to set, so in each style only the newest is set to
// its end.
class PendingTypesets {
public:
    // A typeset is under way for as long as somebody holds this. It is asked to stop when a newer one begins.
    using Running = std::shared_ptr<std::stop_source>;

    // Taken before the book is read: so of two states of the book, the newer has the higher number.
    std::uint64_t next_turn();

    // Null when this state of the book is being set already, or a newer one.
    Running begin(std::uint64_t fingerprint, std::string_view theme_name, std::uint64_t turn);
    void stop_all();
    std::size_t size() const;

private:
    struct Entry {
        std::uint64_t fingerprint = 0;
        std::string theme_name;
        std::uint64_t turn = 0;
        std::weak_ptr<std::stop_source> running;
    };
    mutable std::mutex mutex_; // of both
    std::vector<Entry> typesets_;
    std::uint64_t last_turn_ = 0;
};

// Pages for the screen have no bleed.
Result<render::pdf::Typeset> typeset_for_screen(ir::Book const& book, Design design, std::filesystem::path const& root, std::stop_token stop = {});

struct RenderJob {
    std::shared_ptr<ir::Book const> book;
    std::filesystem::path root;
    std::string theme_name;
    Design design;
    std::uint64_t fingerprint = 0; // of the three
    std::uint64_t turn = 0;
    std::shared_ptr<PendingTypesets> pending;
    std::shared_ptr<KeptTypesets> kept;
};

// Starts setting the book on a thread of its own, unless that is under way. What comes of it is found in `kept`.
void spawn_render_job(RenderJob job);

// Begins the first typeset of a window that opens, so the first preview is there soon.
void typeset_on_open(project::Project const& project, std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending);

}
