/*
 * Looks up the hyphenation for a language and region, lets it collect the places where a word may
 * be divided, and writes a hyphen at each place to compare with the expected spelling. A word
 * without places must come back unchanged. The last checks cover a lookup that finds nothing.
 */
#include "typst/text/hyphenation.hpp"

#include <gtest/gtest.h>

#include <string>

namespace folvane::typst {

TEST(Hyphenation, DividesWordsOfEachLanguage)
{
    struct Case {
        std::string_view language, region, word, divided;
    };
    constexpr Case cases[] = {
        { "bs", "", "kancelarije", "kan-ce-la-rije" },
        { "ca", "", "biblioteca", "bi-bli-o-teca" },
        { "cs", "", "spisovatel", "spi-so-va-tel" },
        { "cs", "", "vždyť", "vždyť" },
        { "da", "", "eventyrlig", "even-tyr-lig" },
        { "de", "", "Haustürschlüssel", "Haus-tür-schlüs-sel" },
        { "de", "CH", "Geschäftsführer", "Ge-schäfts-füh-rer" },
        { "en", "", "Photography", "Pho-tog-ra-phy" },
        { "en", "", "Bogdánovna", "Bog-dánovna" }, // as if it had no accent
        { "en", "GB", "photography", "pho-to-graphy" },
        { "en", "GB", "started", "started" },
        { "en", "GB", "surrounded", "sur-rounded" },
        { "en", "GB", "admitted", "ad-mit-ted" },
        { "el", "", "λαβόντας", "λα-βό-ντας" },
        { "el", "polyton", "λαβόντας", "λα-βόν-τας" },
        { "es", "", "corazones", "co-ra-zo-nes" },
        { "fr", "", "événement", "évé-ne-ment" },
        { "hu", "", "gyermekek", "gyer-me-kek" },
        { "it", "", "bellissima", "bel-lis-sima" },
        { "nb", "", "fortellingen", "for-tel-lin-gen" },
        { "nl", "", "verzameling", "ver-za-me-ling" },
        { "pl", "", "opowiadanie", "opo-wia-da-nie" },
        { "pt", "", "escritores", "es-cri-to-res" },
        { "pt", "BR", "escritores", "es-cri-to-res" },
        { "ru", "", "Предложение", "Пред-ло-же-ние" },
        { "sr", "", "канцеларије", "кан-це-ла-рије" },
        { "sv", "", "författaren", "för-fat-ta-ren" },
        { "en", "", "over", "over" }, // too short
        { "en", "", "woman", "woman" }, // at least three letters go to the next line
    };
    for (auto const& [language, region, word, divided] : cases) {
        auto const* const hyphenation = Hyphenation::of(language, region);
        // An assertion that ends the test, since the next steps go through this pointer.
        ASSERT_TRUE(hyphenation) << language;
        std::vector<std::uint32_t> places;
        hyphenation->divide(word, 0, places);
        std::string result(word);
        // The places are byte offsets in ascending order, so the hyphens go in from the back:
        // "kancelarije" has 3, 5 and 7, and a hyphen put in at 3 first would shift the other two
        // by one. Bytes matter for "événement", whose first hyphen stands at 5, behind three
        // letters.
        for (auto place = places.rbegin(); place != places.rend(); ++place)
            result.insert(*place, "-");
        EXPECT_EQ(result, divided) << language << " " << region;
    }
    // No other language steps in for one without patterns, so callers must be ready for null.
    EXPECT_FALSE(Hyphenation::of("he", ""));
    EXPECT_FALSE(Hyphenation::of("", ""));
}

}
