// Drawings as librsvg understands them. Programs write for web browsers, which know more of SVG: words along a path, colours
// with names of the drawing's own, places of single letters. All of it can be said in the plain SVG that every renderer knows.
#pragma once

#include "base/svg.hpp"

#include <string>
#include <string_view>

namespace folvane::drawing {

// For librsvg: all but what needs to know how wide letters are, which is in words.hpp.
void make_plain(svg::Node& root);

// For readers of ebooks, which are web browsers of all ages: the colours, turns and pictures that only new ones know. Words stay
// as their program wrote them.
void make_readable(svg::Node& root);

bool has_uneven_words(std::string_view svg); // some are set wider or narrower than their type is, or aslant

}
