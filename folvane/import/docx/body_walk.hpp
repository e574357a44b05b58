// What each element inside a body does. Elements that it doesn't know are passed through, so that content controls, smart tags
// and the like give up their text.
#pragma once

#include "folvane/import/docx/body.hpp"
#include "folvane/import/docx/fields.hpp"
#include "folvane/import/docx/open_paragraph.hpp"
#include "folvane/import/docx/open_table.hpp"

namespace folvane::import::docx {

class BodyWalk {
public:
    BodyWalk(WalkContext const& context, WalkRecords& records, FieldEnds& field_ends, Allowance& allowance)
        : context_(context)
        , records_(records)
        , allowance_(allowance)
        , builder_(context, records, allowance)
        , fields_(field_ends)
    {
    }

    void start(Element const& element);
    void end();
    void text(std::string_view characters);
    ir::Blocks finish() &&;

private:
    struct Rule {
        std::string_view element;
        void (BodyWalk::*start)(Element const&) = nullptr;
        void (BodyWalk::*end)() = nullptr;
    };
    struct Alternatives { // the same content, written for several kinds of reader
        std::size_t given_before;
        bool has_chosen = false;
    };

    struct Drawing {
        bool stands_beside_text = false;
        std::int64_t width = 0, height = 0; // 0 when nothing is known
    };

    static Rule const* rule_for(std::string_view element);
    std::string_view parent() const;
    void skip(Element const&) { skipped_depth_ = 1; }

    OpenParagraph const* paragraph() const { return open_.empty() ? nullptr : std::get_if<OpenParagraph>(&open_.back()); }
    OpenParagraph* paragraph() { return open_.empty() ? nullptr : std::get_if<OpenParagraph>(&open_.back()); }
    OpenTable* table() { return open_.empty() ? nullptr : std::get_if<OpenTable>(&open_.back()); }
    void deliver(Item item);

    void begin_paragraph(Element const& element);
    void take_paragraph_property(Element const& property);
    void end_section(Element const&);
    void take_section_type(Element const& type);
    void take_border(Element const& border);
    void end_paragraph();

    void begin_run(Element const&);
    void take_run_property(Element const& property);
    void end_run();
    void begin_link(Element const& link);
    void end_link();

    bool hides() const;
    OpenParagraph* taker();
    void take_text(std::string_view text);
    void take_inline(ir::Inline run);
    void end_text();
    void take_tab(Element const&);
    void take_break(Element const& element);
    void take_hyphen(Element const&) { take_text("-"); }
    void take_symbol(Element const& symbol);
    void take_rule(Element const& shape);
    void begin_drawing(Element const& drawing);
    void begin_older_drawing(Element const& shape);
    void end_drawing() { drawing_ = {}; }
    void take_extent(Element const& extent);
    void take_picture(Element const& element);
    void take_note(Element const& reference);

    void take_field_mark(Element const& mark) { fields_.take_mark(mark); }
    void end_instruction() { fields_.add_to_instruction(std::exchange(text_, {})); }
    void begin_simple_field(Element const& field) { fields_.begin_simple(field); }
    void end_simple_field() { fields_.end_simple(); }

    void begin_control(Element const&) { shows_prompt_ = false; }
    void take_prompt(Element const& property) { shows_prompt_ = on_off_value(property); }
    void begin_control_content(Element const& content);
    void begin_reading_aid(Element const&);
    void end_reading_aid() { is_in_reading_aid_ = false; }
    void end_ruby();

    void begin_change(Element const& element);
    void end_change() { changes_.pop_back(); }
    void anchor_comment(Element const& element);
    void end_comment_range(Element const& element) { records_.comment_anchors.close_range(element.text("w:id")); }

    void begin_alternatives(Element const&) { alternatives_.push_back({ given_ }); }
    void begin_alternative(Element const& element);
    void end_alternatives() { alternatives_.pop_back(); }

    void begin_table(Element const&) { open_.emplace_back(OpenTable {}); }
    void take_table_part(Element const& element);
    void take_head(Element const& property);
    void end_cell();
    void end_table();

    WalkContext const& context_;
    WalkRecords& records_;
    Allowance& allowance_;
    BodyBuilder builder_;

    std::vector<Rule const*> rules_; // of the open elements; null for unknown ones
    std::size_t skipped_depth_ = 0;
    std::vector<std::variant<OpenParagraph, OpenTable>> open_; // the outermost first
    std::string text_; // of the open text or instruction
    Fields fields_;
    std::size_t sections_ = 0; // that have ended
    std::set<std::size_t> continuous_sections_; // that began on the page of the one before
    std::vector<ChangeMark> changes_;
    std::set<std::string> comments_between_paragraphs_;
    std::vector<Alternatives> alternatives_;
    std::size_t given_ = 0; // counts texts, pictures and notes
    Drawing drawing_; // the open one
    bool shows_prompt_ = false; // the open content control: nobody has filled it in
    bool is_in_reading_aid_ = false;
    std::string reading_aid_; // of the word that goes on
};

}
