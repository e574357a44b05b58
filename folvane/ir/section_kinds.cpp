#include "folvane/ir.hpp"

#include <algorithm>

namespace folvane::ir {

namespace {

// In book order, so that each class of matter is a stretch of this list.
constexpr std::string_view kinds[] = {
    "halftitle", "titlepage", "copyright", "dedication", "epigraph", "toc", "foreword", "preface", "introduction", "cast", "map", "blurbs",
    "book", "part", "chapter", "interlude", "untitled", "prologue",
    "epilogue", "afterword", "acknowledgments", "about-author", "also-by", "appendix", "glossary", "notes", "newsletter", "excerpt", "colophon", "bibliography"
};
constexpr auto front_matter = std::span(kinds).first(12);
constexpr auto body_matter = std::span(kinds).subspan(12, 6);
constexpr auto back_matter = std::span(kinds).last(12);
static_assert(body_matter.front() == "book" && back_matter.front() == "epilogue");

bool holds(std::span<std::string_view const> names, std::string_view kind) { return std::ranges::find(names, kind) != names.end(); }

}

std::span<std::string_view const> section_kinds() { return kinds; }
bool is_front_matter_kind(std::string_view kind) { return holds(front_matter, kind); }
bool is_body_matter(std::string_view kind) { return holds(body_matter, kind); }
bool is_back_matter(std::string_view kind) { return holds(back_matter, kind); }

Section new_chapter_section(std::string id) { return { .id = std::move(id) }; }

}
