#include "pdf_builder/interchange/embed/black_ink.hpp"

#include "base/pdf_pages.hpp"
#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/object.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using QPDFToken = QPDFTokenizer::Token;

std::optional<double> neutral(std::vector<QPDFToken> const& operands)
{
    std::vector<double> numbers;
    for (auto const& operand : operands) {
        auto const type = operand.getType();
        if (type == QPDFTokenizer::tt_integer || type == QPDFTokenizer::tt_real)
            numbers.push_back(pdf_number(operand.getValue()));
        else if (type != QPDFTokenizer::tt_space && type != QPDFTokenizer::tt_comment)
            return std::nullopt;
    }
    auto const is_neutral = numbers.size() == 3 && numbers[0] == numbers[1] && numbers[1] == numbers[2];
    return is_neutral ? std::optional(numbers[0]) : std::nullopt;
}

std::string black_ink(double grey)
{
    auto const byte = static_cast<std::uint8_t>(std::lround(std::clamp(grey, 0.0, 1.0) * 255));
    return object::written(graphics::color::components(graphics::color::in_black_ink(graphics::color::DeviceColor(graphics::color::Luma { byte }))).front());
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
    auto const grey = sets_colour ? neutral(held_) : std::nullopt;
    met_colours_ |= sets_colour && !grey;
    if (grey) {
        held_.clear();
        write("\n" + black_ink(*grey) + (token.isWord("rg") ? " g" : " G"));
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
