#include "base/folded_name.hpp"

#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

namespace folvane {

std::string folded_name(std::string_view name)
{
    UErrorCode fault = U_ZERO_ERROR;
    auto const* fold = icu::Normalizer2::getNFKCCasefoldInstance(fault);
    std::string folded;
    if (U_SUCCESS(fault))
        fold->normalize(icu::UnicodeString::fromUTF8(icu::StringPiece(name.data(), static_cast<int32_t>(name.size()))), fault).toUTF8String(folded);
    return U_SUCCESS(fault) ? folded : std::string(name);
}

}
