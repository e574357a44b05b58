// Takes the paragraphs and tables of a body in their order. It has them made into blocks, and writes down for each paragraph
// what a review needs: its runs, what its changes suggest, the comments on it.
#pragma once

#include "folvane/import/docx/converter.hpp"
#include "folvane/import/docx/items.hpp"

namespace folvane::import::docx {

class BodyBuilder {
public:
    BodyBuilder(WalkContext const& context, WalkRecords& records, Allowance& allowance)
        : context_(context)
        , records_(records)
        , allowance_(allowance)
        , body_ { Converter(context, context.structure, records) }
    {
    }

    void add(Item item) { add(std::move(item), body_); }
    ir::Blocks finish() &&;

private:
    struct Flow { // the body itself, or a cell
        Converter converter;
        std::optional<MarkedParagraph> beginning = {}; // of the next paragraph
    };

    void add(Item item, Flow& flow);
    void add_table(WordTable table, Flow& flow);
    void fill_cell(Items items, Flow& cell);
    void add_paragraph(MarkedParagraph paragraph, Flow& flow);
    bool joins_the_next(MarkedParagraph const& paragraph) const;
    void end_lone_beginning(Flow& flow);
    void end_paragraph(MarkedParagraph paragraph, Flow& flow);
    ReviewParagraph* record(std::vector<TextPiece> pieces);
    void convert_in_body(WordParagraph paragraph, ReviewParagraph* record);

    WalkContext const& context_;
    WalkRecords& records_;
    Allowance& allowance_;
    Flow body_;
    std::string chapter_; // the latest heading of level 1
};

}
