// Drawings state their blacks and greys as red, green and blue, which a press would mix from all its inks.
#pragma once

#include <qpdf/QPDFObjectHandle.hh>

namespace folvane::pdf_builder::interchange::embed {

// Passes the operators of a page on, with neutral colours in grey.
class GreysInBlackInk : public QPDFObjectHandle::TokenFilter {
public:
    void handleToken(QPDFTokenizer::Token const& token) override;
    void handleEOF() override;
    bool met_colours() const { return met_colours_; } // that are no greys

private:
    void write_held();

    bool met_colours_ = false;
    std::vector<QPDFTokenizer::Token> held_; // since the last operator, which these are the operands of
};

}
