// Whole books are set in the background and kept, so that the printed pages are at hand when the author looks for them.
// A typeset is found by the fingerprint of the book and the design that it was set from.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/theme.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace folvane::gui::server {

enum class Extent { WholeBook,
    OneChapter };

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
    std::size_t size() const;

private:
    mutable std::mutex mutex_; // of typesets_
    std::vector<std::shared_ptr<KeptTypeset const>> typesets_; // oldest first, at most five
};

// The fingerprints that are being set at this moment.
class PendingTypesets {
public:
    bool begin(std::uint64_t fingerprint); // false: somebody is at it
    void end(std::uint64_t fingerprint);
    std::size_t size() const;

private:
    mutable std::mutex mutex_; // of fingerprints_
    std::set<std::uint64_t> fingerprints_;
};

// Pages for the screen have no bleed.
Result<render::pdf::Typeset> typeset_for_screen(ir::Book const& book, Theme theme, std::filesystem::path const& root);

// Starts setting the book on a thread of its own, unless that is under way. What comes of it is found in `kept`.
void spawn_render_job(std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending, std::shared_ptr<ir::Book const> book, Theme theme, std::filesystem::path root, std::uint64_t fingerprint);

// Begins the first typeset of a window that opens, so the first preview is there soon.
void typeset_on_open(std::filesystem::path const& folder, std::shared_ptr<KeptTypesets> kept, std::shared_ptr<PendingTypesets> pending);

}
