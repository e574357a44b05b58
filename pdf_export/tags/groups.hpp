// A tag group is an element of the document on its way into the structure tree.
#pragma once

#include "pdf_builder/interchange/tagging.hpp"
#include "pdf_export/tags/text.hpp"
#include "typst/structure.hpp"

#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

namespace folvane::pdf_export::tags {

namespace geom = pdf_builder::geom;
namespace structure = typst::structure;
namespace tagging = pdf_builder::interchange::tagging;
using tagging::TagKind;

using GroupId = std::uint32_t;
constexpr GroupId root_group = 0;

enum class GroupKind : std::uint8_t {
    Root,
    Artifact,
    LogicalParent,
    LogicalChild,
    Outline,
    OutlineEntry,
    TableGroup,
    TableCellGroup,
    GridGroup,
    GridCellGroup,
    ListGroup,
    ListItemLabel,
    ListItemBody,
    TermsItemLabel,
    TermsItemBody,
    BibEntryGroup,
    FigureOuter,
    FigureBody,
    FigureCaption,
    ImageGroup,
    EquationGroup,
    LinkGroup,
    CodeBlock,
    CodeLine,
    ParagraphGroup,
    TextStyle,
    Passthrough,
    PrebuiltTag
};

struct TextNode {
    tagging::Identifier content;
    TextAttributes attributes;
};
using TagNode = std::variant<GroupId, tagging::Identifier, TextNode>;

struct GroupBox { // around all that is drawn of a group; none when that lies on several pages
    std::optional<tagging::BBox> box = {};
    bool is_spread = false;

    void add(GroupBox const& other);
};

struct Group {
    GroupKind kind = {};
    typst::Element const* element = nullptr; // that has opened it
    std::optional<tagging::Tag> tag = {}; // the structure element that it becomes; none: its nodes go to its parent
    tagging::ArtifactType artifact_type = {};
    std::optional<GroupId> parent = {};
    std::optional<GroupId> logical_parent = {}; // of a LogicalChild
    bool omit_when_empty = false;
    std::string language = {}; // of its first text
    GroupBox box = {};
    std::vector<TagNode> nodes = {};

    typst::Span span() const { return element ? element->span : typst::Span {}; }
    template <typename Kind> Kind const& as() const { return std::get<Kind>(element->kind); }
};

bool carries_box(GroupKind kind);
bool carries_language(GroupKind kind);
bool is_transparent(GroupKind kind); // it doesn't part a list from its items, or a table from its cells

// Where tags cross, one of their groups ends and is continued by another. The higher one of two is split sooner.
struct SplitClass {
    int rank = 0, level = 0;
    bool can_be_continued() const { return rank > 0; }
    auto operator<=>(SplitClass const&) const = default;
};
SplitClass split_class(Group const& group);

class Groups {
public:
    Group& operator[](GroupId id) { return groups_.at(id); } // groups never move
    Group const& operator[](GroupId id) const { return groups_.at(id); }
    GroupId size() const { return static_cast<GroupId>(groups_.size()); }

    GroupId add(Group group);
    GroupId continue_group(GroupId id, GroupId parent);
    GroupId generate(TagKind kind, GroupId parent); // one that no element has opened; it is hung in at once

    void push_child(GroupId parent, GroupId child); // which is its parent from now on
    void prepend_group_nodes(GroupId parent, std::span<GroupId const> children);

    std::vector<GroupId> ancestors(GroupId id) const; // from the group itself up to the root
    GroupId effective_parent(GroupId id) const; // the nearest that is not transparent

private:
    std::deque<Group> groups_ = { Group {} };
};

}
