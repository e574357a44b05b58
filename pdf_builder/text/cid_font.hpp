// A font that carries the outlines of its face: those of the glyphs that its text uses, and nothing else.
#pragma once

#include "pdf_builder/object.hpp"
#include "pdf_builder/text/font.hpp"
#include "pdf_builder/text/used_glyph.hpp"

#include <cstdint>
#include <deque>
#include <set>
#include <string>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::text::cid_font {

class CidFont {
public:
    CidFont(Font font, object::Ref ref);

    object::Ref ref() const { return ref_; }
    UsedGlyph& use(std::uint32_t glyph) { return by_glyph_[glyph] ? *by_glyph_[glyph] : add(glyph); } // one that the face has
    void serialize(serialize::SerializeContext& context, std::set<std::string>& taken_tags) const; // the tags tell subsets apart

private:
    UsedGlyph& add(std::uint32_t glyph);

    Font font_;
    object::Ref ref_;
    std::deque<UsedGlyph> glyphs_; // in the order of first use
    std::vector<UsedGlyph*> by_glyph_; // null: not used yet
    std::vector<std::pair<std::uint32_t, char>> ascii_; // the glyphs of the plain characters, sorted
};

}
