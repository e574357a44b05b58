// The standards for files that a press accepts: one module writes such files, another reads whether they hold.
#pragma once

#include <string_view>

namespace folvane::render {

enum class PdfxStandard {
    X1a, // inks and grey only
    X3, // managed colour too
    None, // an ordinary PDF
};

constexpr std::string_view standard_name(PdfxStandard standard)
{
    constexpr std::string_view names[] = { "PDF/X-1a:2003", "PDF/X-3:2003", "none" };
    return names[static_cast<int>(standard)];
}

}
