#include "folvane/import/text_language.hpp"

#include <gtest/gtest.h>

namespace folvane::import {
namespace {

TEST(TextLanguage, IsWhatTheDocumentSaysUnlessItsTextIsPlainlyAnother)
{
    constexpr struct {
        std::string_view said, text, language;
    } cases[] = {
        { "en", "Era tarde cuando los viajeros bajaron de las colinas, y no se veía una luz en las ventanas del pueblo. Él dijo que la casa no estaba lejos.", "es" },
        { "de", "It was late when the travellers came down from the hills, and he said that it was not far to the house with the lamp.", "en" },
        { "bg", "Беше късно, когато пътниците слязоха от хълмовете, и в нито един от прозорците на града не се показа светлина. Той каза, че не е далеч, но на края на пътя има къща.", "bg" },
        { "sl", "Bilo je pozno, ko so se popotniki vrnili s hribov, a v oknih ni bilo luči. Rekel je, da je to na koncu poti in da je hiša še odprta.", "sl" },
        { "gl", "Era tarde cando os viaxeiros baixaron dos outeiros, e non se vía unha luz nas xanelas da vila. El dixo que a casa non estaba lonxe, que o camiño era curto.", "gl" },
        { "nn", "Det var seint då dei reisande kom ned frå åsane, og han sa at det var eit hus ved enden av vegen, og at det ikkje var langt til det.", "nn" },
        { "", "Es war spät, und sie sagte, dass die Brücke nicht weit ist und er mit der Laterne zu ihr kommen soll.", "de" },
    };
    for (auto const& [said, text, language] : cases)
        EXPECT_EQ(text_language({ { ir::Para { .c = { { ir::Str { std::string(text) } } } } } }, said), language) << text;
}

}
}
