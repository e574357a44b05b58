// Drawings state their blacks and greys as red, green and blue, which a press would mix from all its inks.
#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <vector>

namespace folvane::pdf_builder::interchange::embed {

// Passes the operators of a page on, with neutral colours in grey. Words take black ink where the surfaces around them don't.
class GreysInBlackInk : public QPDFObjectHandle::TokenFilter {
public:
    explicit GreysInBlackInk(bool type_alone = false)
        : type_alone_(type_alone)
    {
    }

    void handleToken(QPDFTokenizer::Token const& token) override;
    void handleEOF() override;
    bool met_colours() const { return met_colours_; } // that are no greys

private:
    struct Fill { // the operators that set it; empty when it is the same for both
        std::string for_type = {}, for_surfaces = {};
    };

    void set_colour(bool is_line);
    void write_held();

    bool type_alone_;
    bool met_colours_ = false;
    bool is_in_text_ = false;
    Fill fill_;
    std::vector<Fill> outer_fills_;
    std::vector<QPDFTokenizer::Token> held_; // since the last operator, which these are the operands of
};

}
