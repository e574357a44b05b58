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

// The colour that these operands name, if they are three numbers.
std::optional<graphics::color::Rgb> colour_of(std::vector<QPDFToken> const& operands)
{
    std::vector<std::uint8_t> parts;
    for (auto const& operand : operands) {
        auto const type = operand.getType();
        if (type == QPDFTokenizer::tt_integer || type == QPDFTokenizer::tt_real)
            parts.push_back(static_cast<std::uint8_t>(std::lround(std::clamp(pdf_number(operand.getValue()), 0.0, 1.0) * 255)));
        else if (type != QPDFTokenizer::tt_space && type != QPDFTokenizer::tt_comment)
            return std::nullopt;
    }
    return parts.size() == 3 ? std::optional(graphics::color::Rgb { parts[0], parts[1], parts[2] }) : std::nullopt;
}

}

void GreysInBlackInk::handleToken(QPDFToken const& token)
{
    auto const is_operator = token.getType() == QPDFTokenizer::tt_word || token.getType() == QPDFTokenizer::tt_inline_image;
    if (!is_operator) {
        held_.push_back(token);
        return;
    }
    if (token.isWord("rg") || token.isWord("RG"))
        return set_colour(token.isWord("RG"));

    constexpr std::string_view other_fills[] = { "g", "k", "cs", "sc", "scn" };
    if (std::ranges::count(other_fills, token.getValue()))
        fill_ = {};
    if (token.isWord("q"))
        outer_fills_.push_back(fill_);
    if (token.isWord("Q") && !outer_fills_.empty()) {
        fill_ = outer_fills_.back();
        outer_fills_.pop_back();
    }
    write_held();
    writeToken(token);
    if (token.isWord("BT") || token.isWord("ET")) {
        is_in_text_ = token.isWord("BT");
        write(is_in_text_ ? fill_.for_type : fill_.for_surfaces);
    }
}

void GreysInBlackInk::set_colour(bool is_line)
{
    using graphics::color::Use;
    auto const colour = colour_of(held_);
    std::string as_it_is;
    for (auto const& operand : held_)
        as_it_is += operand.getRawValue();
    held_.clear();
    auto const operators = [&](Use use) {
        auto const grey = colour && !(type_alone_ && use == Use::Surface) ? graphics::black_ink::grey_for(*colour, use) : std::nullopt;
        met_colours_ |= !grey && (use == Use::Surface || is_line);
        return "\n" + (grey ? object::written(static_cast<float>(*grey) / 255) + (is_line ? " G" : " g") : as_it_is + (is_line ? " RG" : " rg"));
    };
    if (is_line)
        return write(operators(Use::Type));
    fill_ = { operators(Use::Type), operators(Use::Surface) };
    write(is_in_text_ ? fill_.for_type : fill_.for_surfaces);
    if (fill_.for_type == fill_.for_surfaces)
        fill_ = {};
}

void GreysInBlackInk::handleEOF() { write_held(); }

void GreysInBlackInk::write_held()
{
    for (auto const& token : held_)
        writeToken(token);
    held_.clear();
}

}
