#include "pdf_builder/interchange/embed/black_ink.hpp"

#include "base/pdf_pages.hpp"
#include "pdf_builder/graphics/black_ink.hpp"
#include "pdf_builder/object.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using QPDFToken = QPDFTokenizer::Token;

// The share of white that stands for the colour in black ink alone.
std::optional<float> grey_for(std::vector<QPDFToken> const& operands)
{
    std::vector<std::uint8_t> parts;
    for (auto const& operand : operands) {
        auto const type = operand.getType();
        if (type == QPDFTokenizer::tt_integer || type == QPDFTokenizer::tt_real)
            parts.push_back(static_cast<std::uint8_t>(std::lround(std::clamp(pdf_number(operand.getValue()), 0.0, 1.0) * 255)));
        else if (type != QPDFTokenizer::tt_space && type != QPDFTokenizer::tt_comment)
            return std::nullopt;
    }
    auto const grey = parts.size() == 3 ? graphics::black_ink::grey_for({ parts[0], parts[1], parts[2] }) : std::nullopt;
    return grey ? std::optional(static_cast<float>(*grey) / 255) : std::nullopt;
}

}

void GreysInBlackInk::handleToken(QPDFToken const& token)
{
    auto const is_operator = token.getType() == QPDFTokenizer::tt_word || token.getType() == QPDFTokenizer::tt_inline_image;
    if (!is_operator) {
        held_.push_back(token);
        return;
    }
    auto const sets_colour = token.isWord("rg") || token.isWord("RG");
    auto const grey = sets_colour ? grey_for(held_) : std::nullopt;
    met_colours_ |= sets_colour && !grey;
    if (grey) {
        held_.clear();
        write("\n" + object::written(*grey) + (token.isWord("rg") ? " g" : " G"));
        return;
    }
    write_held();
    writeToken(token);
}

void GreysInBlackInk::handleEOF() { write_held(); }

void GreysInBlackInk::write_held()
{
    for (auto const& token : held_)
        writeToken(token);
    held_.clear();
}

}
