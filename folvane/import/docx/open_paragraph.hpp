// A paragraph whose end the walk has not reached yet, with the run and the link that it is in. A text box has paragraphs of its
// own, so behind the box all of this is as it was.
#pragma once

#include "folvane/import/docx/items.hpp"
#include "folvane/import/docx/styles.hpp"
#include "folvane/import/docx/xml.hpp"

namespace folvane::import::docx {

class OpenParagraph {
public:
    MarkedParagraph read;
    Items boxed; // what its text boxes hold

    void take_property(Element const& property);

    bool is_in_run() const { return is_in_run_; }
    void begin_run();
    void take_run_property(Element const& property, ById<Look> const& run_styles);
    void end_run();
    bool is_hidden() const { return is_in_run_ && of_run_.over(of_style_).hidden.value_or(false); }

    std::string const& language() const { return language_; } // of the run; empty where it has no mark of its own

    void begin_link(std::string target);
    void end_link();

    // Each tells about how much memory it has taken.
    std::size_t add_piece(std::string_view text, std::vector<ChangeMark> const& changes);
    std::size_t add_text(std::string_view text);
    std::size_t add(ir::Inline run); // a line break, a picture or a note

    void break_page();
    bool needs_space_before(std::string_view text); // a page break alone parts it from the word before

private:
    std::size_t add_to_link(std::string_view text);

    bool is_in_run_ = false;
    RunFormat format_;
    Look of_run_, of_style_;
    std::string language_;
    std::optional<std::string> link_target_;
    bool link_goes_on_ = false; // in the last inline
    bool follows_page_break_ = false;
};

}
