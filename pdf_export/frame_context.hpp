// Where the walk through the frames of a page stands, and what it draws on.
#pragma once

#include "pdf_builder/page.hpp"
#include "pdf_builder/surface.hpp"
#include "typst/compile.hpp"

#include <cmath>
#include <cstdint>
#include <expected>
#include <vector>

namespace folvane::pdf_export {

using Diagnostics = std::vector<typst::Diagnostic>;
template <typename Value> using Outcome = std::expected<Value, Diagnostics>;
using Drawn = Outcome<void>; // a failure ends the walk and is its result

struct DrawState {
    Transform transform = {}; // maps the item in hand to the page
    Transform container_transform = {}; // and its nearest container
    Size container_size = {};
};

struct FrameContext {
    pdf_builder::surface::Surface& surface;
    std::vector<DrawState> states; // never empty; the first is that of the page or the tile
    pdf_builder::page::Page* page = nullptr; // none inside a tile
    std::size_t page_index = 0; // in the file

    DrawState const& state() const { return states.back(); }
    bool in_tiling() const { return page == nullptr; }
};

inline bool can_be_drawn(Size size)
{
    auto const fits = [](double length) { return std::isfinite(static_cast<float>(length)) && static_cast<float>(length) > 0; };
    return fits(size.width) && fits(size.height);
}

// Problems that the builder finds are told apart by where they stand in the source: both ends of the span in one number.
inline std::uint64_t builder_location(typst::Span span) { return std::uint64_t { span.begin } << 32 | span.end; }
inline typst::Span source_span(std::uint64_t location) { return { static_cast<std::uint32_t>(location >> 32), static_cast<std::uint32_t>(location) }; }

// Does one thing to a surface, however its scope is left.
template <void (pdf_builder::surface::Surface::*undo)()> class Guard {
public:
    explicit Guard(pdf_builder::surface::Surface& surface)
        : surface_(surface)
    {
    }
    ~Guard() { (surface_.*undo)(); }
    Guard(Guard const&) = delete;
    Guard& operator=(Guard const&) = delete;

private:
    pdf_builder::surface::Surface& surface_;
};
using PopGuard = Guard<&pdf_builder::surface::Surface::pop>;
using MarkedContentGuard = Guard<&pdf_builder::surface::Surface::end_tagged>;

// While it lives, the surface draws at the place of the item in hand, and problems name its place in the source.
class ItemGuard {
public:
    ItemGuard(FrameContext& frame_context, typst::Span span)
        : pop_(frame_context.surface)
        , reset_(frame_context.surface)
    {
        frame_context.surface.push_transform(frame_context.state().transform);
        frame_context.surface.set_location(builder_location(span));
    }

private:
    PopGuard pop_;
    Guard<&pdf_builder::surface::Surface::reset_location> reset_;
};

}
