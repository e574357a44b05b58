/*
 * Checks which installed dictionary is picked for a book's language, with the desktop's language
 * to decide between regions.
 */
#include "folvane-app/platform/dictionaries.hpp"

#include <gtest/gtest.h>

using namespace folvane::app;

TEST(Dictionaries, TheBestOfABooksLanguageIsFound)
{
    std::vector<std::string> const installed { "de_AT", "de_DE", "en_GB", "en_US", "pt_BR", "sr" };
    struct Case {
        std::string_view language, desktop, dictionary;
    };
    // Plain “en” follows a British desktop to en_GB, while “de_CH” falls back to de_DE. “e” must
    // not match as a beginning of “en”.
    constexpr Case cases[] = {
        { "en", "de_DE.UTF-8", "en_US" },
        { "en", "en_GB.UTF-8", "en_GB" },
        { "en-GB", "en_US", "en_GB" },
        { "de", "C", "de_DE" },
        { "de_AT", "de_DE", "de_AT" },
        { "de_CH", "C", "de_DE" },
        { "pt", "C", "pt_BR" },
        { "sr", "C", "sr" },
        { "e", "en_US", "none" },
        { "fr", "fr_FR", "none" },
    };
    for (auto const& [language, desktop, dictionary] : cases)
        EXPECT_EQ(best_dictionary(language, installed, desktop).value_or("none"), dictionary) << language;
}
