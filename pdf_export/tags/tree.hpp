// All groups of one export, with what lists, tables and figures gather while their parts are hung in.
#pragma once

#include "pdf_export/convert.hpp"
#include "pdf_export/frame_context.hpp"
#include "pdf_export/tags/cells.hpp"
#include "pdf_export/tags/groups.hpp"

#include <map>
#include <optional>
#include <vector>

namespace folvane::pdf_export::tags {

// Every item of a list gets a label and a body, whichever of them the document gives.
class ListCtx {
public:
    void push_label(Groups& groups, GroupId list, GroupId label);
    void push_body(Groups& groups, GroupId list, GroupId body);
    void push_bib_entry(Groups& groups, GroupId list, GroupId entry);

private:
    GroupId take_item(Groups& groups, GroupId list);
    std::optional<GroupId> open_item_; // it has its label, and waits for its body
};

class OutlineCtx {
public:
    void insert_entry(Groups& groups, GroupId outline, GroupId entry);

private:
    std::vector<GroupId> sections_; // the open ones, from the outside in
};

struct FigureCtx {
    std::vector<GroupId> captions;
    GroupId outer = root_group; // holds the figure and its captions
};

struct Tree {
    convert::PdfExportOptions const& options;
    Groups groups = {};
    // The group that is current after each tag, and after each end of a frame with a logical parent; first the root.
    std::vector<GroupId> steps = { root_group };
    Diagnostics diagnostics = {};

    // Each by the group that it belongs to.
    std::map<GroupId, std::vector<GroupId>> logical_children = {}; // of notes and floats
    std::map<GroupId, GridCtx> grids = {}; // of tables too
    std::map<GroupId, ListCtx> lists = {};
    std::map<GroupId, OutlineCtx> outlines = {};
    std::map<GroupId, FigureCtx> figures = {};
    std::map<GroupId, GroupId> term_labels = {}; // of descriptions

    void hang_in(GroupId id); // a group that the walk has left
    void finish_tables(); // and grids and figures, when all is hung in
};

}
