// Decides what each paragraph becomes in the book model. Lists and quotations are several paragraphs, so they are held back
// until something else comes.
#pragma once

#include "folvane/import/docx/context.hpp"

namespace folvane::import::docx {

class Converter {
public:
    Converter(WalkContext const& context, Structure structure, WalkRecords& records)
        : context_(context)
        , structure_(structure)
        , records_(records)
    {
    }

    void convert_paragraph(WordParagraph paragraph);
    void add(ir::Block block);
    void flush(); // ends the list or quotation

    ir::Blocks const& blocks() const { return blocks_; }
    ir::Blocks finish() &&;

private:
    struct PendingList {
        std::string numbering;
        std::vector<ir::Blocks> items = {};
        Standing standing = {}; // of the first
    };

    struct Resolved { // with what the paragraph takes from its style
        std::optional<std::uint8_t> heading_level;
        std::optional<std::string> numbering;
        std::uint32_t list_level;
        Standing standing;
    };
    Resolved resolve(WordParagraph const& paragraph) const;
    void add_text(WordParagraph const& paragraph, Resolved const& resolved, ir::Inlines inlines);
    std::string heading_number(Resolved const& resolved);
    void add_item(Resolved const& resolved, ir::Inlines inlines);
    void add_wordless(Standing const& standing, ir::Inlines inlines);
    ir::Block picture(std::string const& member) const;
    bool add_by_special_style(std::string const& style, ir::Inlines& inlines);
    void add_body_text(Standing const& standing, ir::Inlines inlines, std::string_view text);
    template <typename Kind> Kind& continued();
    void flush_pending_list();
    void flush_pending_quotation();

    WalkContext const& context_;
    Structure structure_;
    WalkRecords& records_;
    ir::Blocks blocks_;
    std::optional<PendingList> list_;
    ById<std::int64_t> counted_; // items of each numbering so far: a list goes on behind what interrupts it
    ir::Blocks quotation_;
    HeadingNumbers heading_numbers_;
    std::uint32_t blank_lines_ = 0; // since the last text
    bool page_has_ended_ = false; // since then
    std::size_t new_section_ = 0; // since then
};

}
