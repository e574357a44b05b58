// The structure that a screen reader follows: which pieces of the pages make a heading, a cell or a note, and in which
// order they are read. Every identifier that a page has handed out stands in the tree once.
#pragma once

#include "pdf_builder/interchange/tagging/attributes.hpp"
#include "pdf_builder/interchange/tagging/content_tag.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::interchange::tagging {

enum class TagKind : std::uint8_t {
    Part,
    Art,
    Sect,
    Div,
    BlockQuote,
    Caption,
    TOC,
    TOCI,
    Index,
    P,
    Hn,
    L,
    LI,
    Lbl,
    LBody,
    Table,
    TR,
    TH,
    TD,
    THead,
    TBody,
    TFoot,
    Span,
    Quote,
    Note,
    Reference,
    BibEntry,
    Code,
    Link,
    Annot,
    Figure,
    Formula,
    Form,
    NonStruct,
    Datetime,
    Terms,
    Title,
    Strong,
    Em
};
constexpr std::size_t tag_kind_count = static_cast<std::size_t>(TagKind::Em) + 1;

struct Tag {
    TagKind kind = {};
    AttributeList attributes = {};
    std::uint64_t location = 0; // in the source, 0 for nowhere

    static Tag heading(std::uint16_t level, std::optional<std::string> const& title);
};

std::uint32_t heading_level(Tag const& heading);

struct TagGroup;
using Node = std::variant<TagGroup, Identifier>;

struct TagGroup {
    Tag tag;
    std::vector<Node> children = {}; // in the order of reading
};

struct TagTree {
    std::vector<Node> children = {};
    std::optional<std::string> lang = {};
};

}
