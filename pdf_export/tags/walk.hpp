// Follows the groups while the pages are drawn: closes those it leaves, and gives the current one what is marked.
#pragma once

#include "pdf_export/tags/tree.hpp"

#include <optional>
#include <vector>

namespace folvane::pdf_export::tags {

struct TagScope { // what the groups around the current one mean for its content; each list from the outside in
    std::vector<GroupId> boxes, text_styles;
    std::optional<GroupId> artifact; // the outermost; its marked content is open
};

class Walk {
public:
    explicit Walk(Tree tree);
    Tree& tree() { return tree_; }

    void step(FrameContext& frame_context);
    void enter_logical_child(FrameContext& frame_context);
    void leave_logical_child(FrameContext& frame_context);
    void suspend_artifact(FrameContext& frame_context);
    void resume_artifact(FrameContext& frame_context);

    bool is_in_artifact() const { return scopes_.back().artifact.has_value(); }
    bool needs_box(tagging::ArtifactType type) const;
    void grow_box(FrameContext const& frame_context, geom::Rect const& bounds); // by those of the item in hand

    void add_leaf(tagging::Identifier content);
    void start_text(FrameContext& frame_context, typst::TextItem const& text); // the caller ends its marked content
    void add_annotation(pdf_builder::page::Page& page, pdf_builder::interactive::LinkAnnotation link);

private:
    GroupId current() const { return tree_.steps.at(position_); }
    void compound_step(FrameContext& frame_context, GroupId from, GroupId to);
    void enter_group(FrameContext& frame_context, GroupId id);
    GroupId close_group(FrameContext& frame_context, GroupId id); // gives the parent that it had before it was hung in
    std::optional<std::string> language_to_name(typst::TextItem const& text);

    Tree tree_;
    std::string document_language_;
    std::size_t position_ = 0; // in the steps
    std::vector<TagScope> scopes_ = { {} }; // one more in each frame with a logical parent
};

}
