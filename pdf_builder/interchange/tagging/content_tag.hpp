// Marked content: the pieces of a page that the tag tree refers to, and those that a screen reader passes over.
#pragma once

#include "pdf_builder/geom.hpp"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>

namespace folvane::pdf_builder::interchange::tagging {

enum class ArtifactType : std::uint8_t {
    Header,
    Footer,
    Watermark,
    PageNumber,
    LineNumber,
    Redaction,
    Bates,
    Pagination,
    Layout,
    PageArtifact,
    Background, // PDF 1.7 wants its box
    OtherArtifact
};

struct Artifact {
    ArtifactType type = ArtifactType::OtherArtifact;
    std::optional<geom::Rect> bbox = {};
};
struct SpanTag {
    std::optional<std::string> lang = {}, alt_text = {}, expansion = {}, actual_text = {};
};
struct OtherContent { };

struct ContentTag {
    std::variant<Artifact, SpanTag, OtherContent> kind;
};

struct PageTagIdentifier {
    std::size_t page_index = 0;
    std::int32_t mcid = 0; // from 0 on each page
};
struct AnnotationIdentifier {
    std::size_t page_index = 0, annot_index = 0;
};
struct Dummy { }; // for what is not marked, or not read; the tree takes it and leaves it out
using Identifier = std::variant<PageTagIdentifier, AnnotationIdentifier, Dummy>;

}
