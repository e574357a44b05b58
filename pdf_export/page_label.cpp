#include "pdf_export/page_label.hpp"

#include "typst/numbering.hpp"

#include <algorithm>
#include <limits>

namespace folvane::pdf_export {

namespace {

using pdf_builder::page::NumberingStyle;

constexpr struct {
    char sign;
    NumberingStyle style;
    std::uint64_t last; // viewers count the letters after "z" in a way of their own
} styles[] = {
    { '1', NumberingStyle::Arabic, std::numeric_limits<std::int32_t>::max() },
    { 'i', NumberingStyle::LowerRoman, std::numeric_limits<std::int32_t>::max() },
    { 'I', NumberingStyle::UpperRoman, std::numeric_limits<std::int32_t>::max() },
    { 'a', NumberingStyle::LowerAlpha, 26 },
    { 'A', NumberingStyle::UpperAlpha, 26 },
};

}

pdf_builder::page::PageLabel page_label(std::string_view numbering, std::uint64_t number)
{
    if (numbering.empty())
        return {};
    auto const* known = std::ranges::find(styles, numbering.back(), [](auto const& row) { return row.sign; });
    auto const prefix = numbering.substr(0, numbering.size() - 1);
    auto const counts_once = prefix.find_first_of("1iIaA") == prefix.npos;
    if (known == std::end(styles) || !counts_once || number == 0 || number > known->last)
        return { .prefix = typst::number_text(numbering, static_cast<std::int64_t>(number)) };
    return {
        .style = known->style,
        .prefix = prefix.empty() ? std::nullopt : std::optional<std::string>(prefix),
        .offset = static_cast<std::int32_t>(number),
    };
}

}
