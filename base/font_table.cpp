#include "base/font_table.hpp"

namespace folvane::font_table {

unsigned number_at(std::string_view table, std::size_t at)
{
    return table.size() < at + 2 ? 0 : static_cast<unsigned char>(table[at]) << 8 | static_cast<unsigned char>(table[at + 1]);
}

bool may_be_embedded(std::string_view os2)
{
    constexpr unsigned restricted = 2, preview_and_print = 4, editable = 8;
    auto version = number_at(os2, 0);
    auto usage = os2.size() < 10 ? 0 : number_at(os2, 8) & 15;
    if (version >= 3)
        return usage != restricted;
    // Older fonts may set several bits, and the most generous one holds.
    return usage == 0 || usage & (preview_and_print | editable);
}

}
