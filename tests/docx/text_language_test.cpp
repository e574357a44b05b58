/*
 * Checks how text_language weighs the language a document claims against the one its text appears
 * to be in. Each text is wrapped as a single paragraph and passed with the claim, and the returned
 * tag is compared. The second test repeats this on a longer text in two languages, where the more
 * frequent one has to win whatever the claim.
 */
#include "folvane/import/text_language.hpp"

#include <gtest/gtest.h>

namespace folvane::import {
namespace {

ir::Blocks paragraph(std::string_view text) { return { { ir::Para { .c = { { ir::Str { std::string(text) } } } } } }; }

TEST(TextLanguage, IsWhatTheDocumentSaysUnlessItsTextIsPlainlyAnother)
{
    // A claim gives way when the text is plainly something else, as with Spanish under "en". It
    // stands when the text fits it or cannot be told from it, and then keeps its region, as
    // "en-GB" does. With no claim the text decides alone, and the answer is empty if it fits
    // nothing known, as in the case before the last. Two words are enough in Hebrew or Arabic
    // letters; the latter give "ar" under an "en" claim, while a claim of "fa" is kept.
    constexpr struct {
        std::string_view said, text, language;
    } cases[] = {
        { "en", "Era tarde cuando los viajeros bajaron de las colinas, y no se veía una luz en las ventanas del pueblo. Él dijo que la casa no estaba lejos.", "es" },
        { "de", "It was late when the travellers came down from the hills, and he said that it was not far to the house with the lamp.", "en" },
        { "bg", "Беше късно, когато пътниците слязоха от хълмовете, и в нито един от прозорците на града не се показа светлина. Той каза, че не е далеч, но на края на пътя има къща.", "bg" },
        { "sl", "Bilo je pozno, ko so se popotniki vrnili s hribov, a v oknih ni bilo luči. Rekel je, da je to na koncu poti in da je hiša še odprta.", "sl" },
        { "gl", "Era tarde cando os viaxeiros baixaron dos outeiros, e non se vía unha luz nas xanelas da vila. El dixo que a casa non estaba lonxe, que o camiño era curto.", "gl" },
        { "nn", "Det var seint då dei reisande kom ned frå åsane, og han sa at det var eit hus ved enden av vegen, og at det ikkje var langt til det.", "nn" },
        { "en", "Szürke reggel volt, amikor az utazók lejöttek a hegyekből, és a falu egyetlen ablakában sem látszott fény.", "hu" },
        { "en-GB", "It was late when the travellers came down from the hills, and he said that it was not far to the house with the lamp.", "en-GB" },
        { "hr", "Bilo je kasno kada su putnici sišli s brda, a na prozorima grada nije bilo svetla. Rekao je da kuća nije daleko i da je na kraju puta.", "hr" },
        { "eo", "Estis malfrue, kiam la vojaĝantoj malsupreniris de la montetoj, kaj li diris, ke la domo ne estas malproksime kaj ke ĉe la fino de la vojo estas lampo.", "eo" },
        { "", "Det var sent da de reisende kom ned fra åsene, og han sa at det var et hus ved enden av veien, og at det ikke var langt dit.", "nb" },
        { "en", "בְּרֵאשִׁית בָּרָא אֱלֹהִים אֵת הַשָּׁמַיִם וְאֵת הָאָרֶץ׃ וְהָאָרֶץ הָיְתָה תֹהוּ וָבֹהוּ", "he" },
        { "en", "הבית הקטן.", "he" },
        { "en", "خانه کوچک", "ar" },
        { "en", "ئەو شەو درەنگ گەڕایەوە ماڵەوە و بینی کە چراکە کوژاوەتەوە. دایکی گوتی کە باوکی هێشتا نەهاتووە.", "ar" },
        { "fa", "خانه کوچک", "fa" },
        { "tn", "Batho botlhe ba tsetswe ba gololosegile le go lekana ka seriti le ditshwanelo. Ba abetswe go akanya le maikutlo.", "tn" },
        { "", "Gabii na kaayo sa dihang ang mga biyahero nanaug gikan sa mga bungtod, ug walay suga nga makita sa mga bintana sa baryo.", "" },
        { "", "Es war spät, und sie sagte, dass die Brücke nicht weit ist und er mit der Laterne zu ihr kommen soll.", "de" },
    };
    // The cases share this one expectation, so the text is printed to show which of them failed.
    for (auto const& [said, text, language] : cases)
        EXPECT_EQ(text_language(paragraph(text), said), language) << text;
}

TEST(TextLanguage, IsNotThatOfTheTalkInANovel)
{
    // Both sentences end in a space so that the repeats do not run together.
    std::string const told = "It was late when the travellers came down from the hills, and he said that it was not far to the house with the lamp. ";
    std::string const talk = "“Es war spät, und sie sagte, dass die Brücke nicht weit ist und er mit der Laterne zu ihr kommen soll.” ";
    std::string novel;
    // Three English sentences to each German one, five times over: 15 against 5, so a quarter of
    // the sentences are in the other language.
    for (int i = 0; i < 5; ++i)
        novel += told + told + told + talk;
    // "de" is the hard case: the claim agrees with the talk, yet must still yield to the
    // narration.
    for (auto const* said : { "", "en", "de" })
        EXPECT_EQ(text_language(paragraph(novel), said), "en") << said;
}

}
}
