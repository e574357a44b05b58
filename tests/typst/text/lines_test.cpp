/*
 * Breaks paragraphs into lines at a given width and checks the outcome in two ways: by figures
 * over a whole novel, and by small texts whose lines are known exactly. The fixture builds
 * paragraphs from pieces of text and styles, passes them to break_paragraph, and reads the
 * finished frames back as strings or positions. The caches belong to the fixture, so styles and
 * broken paragraphs are shared within one test but not between tests. Many expected positions are
 * not written down but measured first, by setting the same words on a line of endless width.
 */
#include "tests/typst/small_world.hpp"
#include "tests/typst/text/sample_book.hpp"

#include "base/unicode.hpp"
#include "typst/layout/frames.hpp"

#include <gtest/gtest.h>
#include <random>

namespace folvane::typst {

namespace {

constexpr double endless = std::numeric_limits<double>::infinity();

std::string text_of(TextLine const& line)
{
    // Joins the text items in the order they have in the frame, and skips boxes. A hyphen added
    // where a word is divided is part of this text, as in "unbe-", but one that is merely repeated
    // is not.
    std::string text;
    for (auto const& item : line.frame->items)
        if (auto const* const words = std::get_if<TextItem>(&item.kind))
            text += words->text;
    return text;
}

// The characters from left to right, as the eye meets them; in brackets what is no part of the text.
std::string seen(TextLine const& line)
{
    // A glyph whose begin equals its end stands for no characters and shows as "(-)". The others
    // give the bytes they stand for, so a ligature appears as its letters.
    std::string text;
    for (auto const& item : line.frame->items)
        if (auto const* const words = std::get_if<TextItem>(&item.kind))
            for (auto const& glyph : words->glyphs)
                text += glyph.begin == glyph.end ? "(-)" : words->text.substr(glyph.begin, glyph.end - glyph.begin);
    return text;
}

class Lines : public testing::Test {
protected:
    Paragraph paragraph(std::string text, TextStyle const& style = { .families = { "TeX Gyre Pagella" }, .size = 10 }) { return { .pieces = { piece(std::move(text), style) } }; }
    Paragraph justified(std::string text)
    {
        // Without hyphenation the lines end between words wherever the words fit, and the spaces
        // have to take up the difference.
        auto result = paragraph(std::move(text), { .families = { "TeX Gyre Pagella" }, .size = 10, .hyphenate = false });
        result.justify = true;
        return result;
    }
    TextPiece piece(std::string text, TextStyle const& style = { .families = { "TeX Gyre Pagella" }, .size = 10 })
    {
        // The style comes from the same caches_ that later break the paragraph, and equal styles
        // are meant to share one object there.
        return { std::make_shared<std::string const>(std::move(text)), caches_.text_styles.shared(style) };
    }
    TextLines lines(Paragraph const& paragraph, double width) { return break_paragraph(paragraph, width, SmallWorld(), caches_)->lines; }
    std::string broken(Paragraph const& paragraph, double width)
    {
        // The bar separates lines, so an empty line between two others shows as two bars:
        // "one||two".
        std::string texts;
        for (auto const& line : lines(paragraph, width))
            texts += (texts.empty() ? "" : "|") + text_of(line);
        return texts;
    }
    LineFigures figures(std::vector<Paragraph> const& paragraphs, double width)
    {
        // One counter takes in all the paragraphs, because a line counts as loose or tight only
        // against the median space of the whole set. At least one line must be full, that is, have
        // four spaces or more and not end its paragraph, or there is no median to read.
        LineCounter counter;
        for (auto const& paragraph : paragraphs)
            counter.add(lines(paragraph, width));
        return counter.figures();
    }
    Caches caches_;
};

// The casts come before the division; as whole numbers, 6 of 100 would give 0 instead of 0.06.
double share(std::size_t part, std::size_t whole) { return static_cast<double>(part) / static_cast<double>(whole); }

}

TEST_F(Lines, OfANovelPlease)
{
    auto paragraphs = book_paragraphs(caches_.text_styles, book_style());
    // Hyphens are measured against all lines, but loose lines and steps against the full ones, as
    // only those have a mean space. Loose means above 1.6 times the median, tight below 0.6 times.
    // A third hyphen is counted for every line from the third on in an unbroken row of lines that
    // end in one.
    auto const usual = figures(paragraphs, 298.8);
    EXPECT_LE(share(usual.hyphens, usual.lines), 0.06);
    EXPECT_EQ(usual.third_hyphens, 0u);
    EXPECT_LE(share(usual.loose, usual.full), 0.01);
    EXPECT_EQ(usual.tight, 0u);
    EXPECT_LE(usual.short_ends, 10u);
    EXPECT_LE(share(usual.steps, usual.full), 0.1) << "loose lines stand beside tight ones";

    // The cost has to work in both directions: 4 brings the hyphens from at most 6 in a hundred
    // lines down to 1, and 0 raises them to at least 8. Even when they cost nothing, three in a
    // row stay forbidden.
    for (auto& paragraph : paragraphs)
        paragraph.hyphenation_cost = 4;
    EXPECT_LE(share(figures(paragraphs, 298.8).hyphens, usual.lines), 0.01);
    for (auto& paragraph : paragraphs)
        paragraph.hyphenation_cost = 0;
    auto const free = figures(paragraphs, 298.8);
    EXPECT_GE(share(free.hyphens, free.lines), 0.08);
    EXPECT_EQ(free.third_hyphens, 0u);
}

TEST_F(Lines, KeepTheirWordsApartInAFaceOfNarrowSpaces)
{
    // Advances are parts of the type size, so the limit of 0.16 is about 1.73 at the size of 10.8.
    // Starting from 1 is enough, since any ordinary space is narrower.
    auto narrowest = 1.0f;
    for (auto const& paragraph : book_paragraphs(caches_.text_styles, book_style("EB Garamond")))
        for (auto const& line : lines(paragraph, 298.8))
            for (auto const& item : line.frame->items)
                if (auto const* const words = std::get_if<TextItem>(&item.kind))
                    for (auto const& glyph : words->glyphs)
                        narrowest = words->text[glyph.begin] == ' ' ? std::min(narrowest, glyph.x_advance) : narrowest;
    EXPECT_GE(narrowest, 0.16) << "the letter before a space may stand a little closer too";
}

TEST_F(Lines, OfManyParagraphsCanBeOneMoreOrLess)
{
    auto paragraphs = book_paragraphs(caches_.text_styles, book_style());
    paragraphs.resize(400);
    std::vector<Paragraph> changed;
    for (auto const& paragraph : paragraphs) {
        // The result is kept for both rounds of the inner loop, since the variants are read out of
        // it.
        auto const best = break_paragraph(paragraph, 298.8, SmallWorld(), caches_);
        for (auto const more_lines : { -1, 1 }) {
            // Many paragraphs can't be set a line shorter or longer without harm, and then there
            // is no variant to try.
            auto const& variant = best->variants.with(more_lines);
            if (!variant)
                continue;
            // Only the copy asks for another number of lines; the original must stay as it is for
            // the usual figures below.
            changed.emplace_back(paragraph).more_lines = more_lines;
            auto const set = lines(changed.back(), 298.8);
            // With -1 the sum wraps around as an unsigned number and still comes out right: 5
            // lines become 4.
            ASSERT_EQ(set.size(), best->lines.size() + more_lines);
            // The variant foretells which lines will end in a hyphen, before anybody sets it. The
            // indices must be sorted for the binary search, and a line that ends in a hyphen of
            // the text itself has to be among them too.
            for (std::size_t line = 0; line < set.size(); ++line)
                EXPECT_EQ(text_of(set[line]).ends_with('-'), std::ranges::binary_search(variant->divided_lines, line)) << text_of(set[line]);
        }
    }
    // Keeps the test from passing because hardly any variants were offered.
    EXPECT_GE(changed.size(), 30u);
    auto const usual = figures(paragraphs, 298.8);
    // The variants are judged together with the usual paragraphs, so the median is still mainly
    // that of ordinary lines. On their own, evenly stretched variants would set their own measure
    // and never look loose.
    paragraphs.insert(paragraphs.end(), changed.begin(), changed.end());
    auto const with_variants = figures(paragraphs, 298.8);
    EXPECT_EQ(with_variants.tight, 0u);
    EXPECT_LE(with_variants.loose, usual.loose + 3);
}

TEST_F(Lines, EndInAShortWordOnlyInNeed)
{
    auto const speech = justified("“But what on earth could it all have meant?” she said to me.");
    // One unit more than the natural width, so the speech just fits on a single line. A second
    // line then has to take words away from the first, and the cheapest to take is the short one
    // at the end. That variant must exist, but at a price above 1.
    auto const one_line = lines(speech, endless)[0].width + 1;
    auto const longer = break_paragraph(speech, one_line, SmallWorld(), caches_)->variants.longer;
    ASSERT_TRUE(longer);
    EXPECT_GT(longer->surcharge, 1);
}

TEST_F(Lines, ThatAreNotJustifiedAreChosenTogether)
{
    // Filling each line in turn would fail here: "the" still has room on the first line, as the
    // longer "Nobody on the island ever knew" fits in the same 160. It goes down so that the two
    // lines of the title are more alike. The paragraph is reused below, and keeps its alignment
    // until another is given.
    auto title = paragraph("The Adventure of the Engineer’s Thumb");
    title.alignment = Side::Center;
    EXPECT_EQ(broken(title, 160), "The Adventure of|the Engineer’s Thumb");
    title.pieces = { piece("Jonathan Harker’s Journal—continued") };
    EXPECT_EQ(broken(title, 150), "Jonathan Harker’s|Journal—continued");
    title.alignment = Side::End;
    title.pieces = { piece("— Marcus Aurelius, Meditations") };
    EXPECT_EQ(broken(title, 150), "— Marcus Aurelius, Meditations");
    EXPECT_EQ(broken(title, 130), "— Marcus Aurelius,|Meditations");
    EXPECT_EQ(broken(paragraph("Nobody on the island ever knew of it."), 160), "Nobody on the island ever knew|of it.") << "no runt";
    EXPECT_EQ(broken(paragraph("Nobody on the island knew of it — or said so."), 146), "Nobody on the island knew of|it — or said so.") << "no dash first";
}

TEST_F(Lines, LoseNoLetter)
{
    // Narrow lines cut ligatures and kerned pairs in every way.
    auto const letters = [](std::string const& text) { return replace_all(replace_all(text, " ", ""), "-", ""); };
    auto paragraphs = book_paragraphs(caches_.text_styles, book_style());
    paragraphs.resize(400);
    for (auto& paragraph : paragraphs) {
        // Hyphens that cost nothing, in lines of 70, divide as many words as possible. Spaces
        // vanish at line ends and hyphens are added there, so both are taken out of the two texts
        // before they are compared; the comparison says nothing about hyphens of the book itself.
        paragraph.hyphenation_cost = 0;
        std::string text, set;
        for (auto const& piece : paragraph.pieces)
            text += *std::get<TextPiece>(piece).text;
        for (auto const& line : lines(paragraph, 70))
            set += text_of(line);
        ASSERT_EQ(letters(set), letters(text));
    }
}

TEST_F(Lines, EndWhereTheyMay)
{
    auto german = TextStyle { .families = { "TeX Gyre Pagella" }, .size = 10, .language = "de", .hyphenate = true };
    auto british = german;
    british.language = "en", british.region = "GB";
    // No patterns exist for this language, but hyphenation stays on. The Polish, Russian and
    // Chinese styles are copies that differ from it in the language alone, so a different break
    // can only come from the language.
    auto unknown = german;
    unknown.language = "xx";
    // Hyphenation is on here as well, so it is the raw flag that keeps hyphens out of divided
    // code.
    auto code = TextStyle { .families = { "DejaVu Sans Mono" }, .size = 10, .hyphenate = true, .raw = true };
    auto polish = unknown;
    polish.language = "pl";
    auto russian = unknown;
    russian.language = "ru";
    auto ukrainian = german;
    ukrainian.language = "uk";
    auto chinese = unknown;
    chinese.language = "zh";
    struct Case {
        std::string_view why;
        Paragraph paragraph;
        double width;
        std::string_view lines;
    };
    // Widths are chosen so that the rule in question decides the break. At 36, British patterns
    // stop at "photo-", while a language without patterns gets one letter more into the line,
    // "photog-". Rows about forced ends have endless width, so no other break can mix in. Spaces
    // at a line's end are gone from the expected text, also when there were two.
    Case const cases[] = {
        { "between words, without the spaces there", paragraph("one two  three"), 40, "one two|three" },
        { "a no-break space holds", paragraph("one two\u00A0three"), 50, "one|two\u00A0three" },
        { "so does a word joiner", paragraph("one two-\u2060three"), 50, "one|two-\u2060three" },
        { "a space without width lets go", paragraph("onetwo\u200Bthree"), 40, "onetwo|three" },
        { "a soft hyphen shows only at a line's end", paragraph("un\u00ADbe\u00ADlievable"), 50, "unbe-|lievable" },
        { "a word wider than the line is divided, also without hyphenation", paragraph("a unbelievable b"), 40, "a unbe-|lievable|b" },
        { "and leaves no single letter where that can be helped", paragraph("Ships Boats"), 21, "Sh-|ips|Bo-|ats" },
        { "German patterns", paragraph("Haustürschlüssel", german), 50, "Haustür-|schlüssel" },
        { "British ones", paragraph("photography", british), 36, "photo-|graphy" },
        { "a Ukrainian apostrophe stays with the letters beside it", paragraph("компʼютерами", ukrainian), 50, "компʼюте-|рами" },
        { "and in a language without patterns", paragraph("photography", unknown), 36, "photog-|raphy" },
        { "marks stay with their words in French, typed with ordinary spaces", justified("Il dit : « Bonjour » et partit."), 60, "Il dit :|« Bonjour » et|partit." },
        { "a dash that opens goes with the next word, one that closes with the last", paragraph("—No lo sé —dijo Juan—, señor."), 66, "—No lo sé|—dijo Juan—,|señor." },
        { "also behind a quotation mark", paragraph("Yes: “—and then”"), 50, "Yes:|“—and|then”" },
        { "a bracket stays with the quotation mark before it", paragraph("one “two” (three)"), 70, "one|“two” (three)" },
        { "but not in Chinese", paragraph("one “two” (three)", chinese), 70, "one “two”|(three)" },
        { "a German mark closes where others open", paragraph("»Das habe ich nie –« rief er", german), 84, "»Das habe ich|nie –« rief er" },
        { "and opens where they close", paragraph("Sagte »—und dann«", german), 42, "Sagte|»—und|dann«" },
        { "Hebrew marks that close stay with their words", paragraph("לאן את הולכת?״ שאל דוד"), 56, "לאן את|הולכת?״ שאל|דוד" },
        { "a word of one letter may end a line", paragraph("Byli razem w jednym domu"), 66, "Byli razem w|jednym domu" },
        { "but not in Polish", paragraph("Byli razem w jednym domu", polish), 66, "Byli razem|w jednym|domu" },
        { "where it may be the name of something", paragraph("Gdy Plan B był dobry, poszli", polish), 64, "Gdy Plan B|był dobry,|poszli" },
        { "Russian particles belong to the word before", paragraph("И что ж это такое", russian), 44, "И что ж|это такое" },
        { "forced ends; none at the end of the text", paragraph("one\u2028\ntwo\r\nthree\n"), endless, "one||two|three" },
        { "control characters are left out", paragraph("o\x01ne\x7F two\tthree"), endless, "one two three" },
        { "code keeps its spaces and lines, and never has a hyphen", paragraph("if a\n\tb  += implementation", code), 60, "if a|  b  += i|mplementa|tion" },
    };
    for (auto const& [why, paragraph, width, expected] : cases)
        EXPECT_EQ(broken(paragraph, width), expected) << why;
    // A text without characters gives no lines at all, but an empty line between two others is a
    // real one, as high above its baseline as a line with words.
    EXPECT_TRUE(lines(paragraph(""), 100).empty());
    EXPECT_EQ(lines(paragraph("one\n\ntwo"), 100)[1].above, lines(paragraph("one"), 100)[0].above) << "an empty line takes its room";
}

TEST_F(Lines, RepeatAWrittenHyphenInSomeLanguages)
{
    // Hyphenation is off, so the hyphen written in the text is the place to divide "achando-se",
    // and no pattern offers another. The styles copied from this one change one property each:
    // language, slant or raw.
    auto portuguese = TextStyle { .families = { "TeX Gyre Pagella" }, .size = 10, .language = "pt", .hyphenate = false };
    auto english = portuguese, italic = portuguese, code = portuguese;
    english.language = "en";
    italic.face.italic = true;
    code.raw = true;
    struct Case {
        std::string_view why;
        Paragraph paragraph;
        double width;
        std::string_view second_line;
    };
    Case const cases[] = {
        { "it stands on both lines", paragraph("Pensava achando-se feliz", portuguese), 84, "-se feliz" },
        { "also in two faces", { .pieces = { piece("Pensava achando-", portuguese), piece("se feliz", italic) } }, 84, "-se feliz" },
        { "other languages have one", paragraph("Pensava achando-se feliz", english), 84, "se feliz" },
        { "so has code", { .pieces = { piece("Pensava ", portuguese), piece("achando-se", code), piece(" feliz", portuguese) } }, 84, "se feliz" },
        { "an address", paragraph("ana-maria@casa-azul.pt", portuguese), 84, "azul.pt" },
        { "a short one", paragraph("www.casa-azul.pt", portuguese), 60, "azul.pt" },
        { "two words with a stroke are none", paragraph("em terça/quarta-feira", portuguese), 84, "-feira" },
        { "and a word that is left open", paragraph("Pensava achando-se feliz, no pré- e no pós-guerra.", portuguese), 150, "e no pós-guerra." },
    };
    // On the second line the hyphen stands for the character in the text and is seen as "-". The
    // one at the end of the first line stands for nothing and is seen as "(-)", so copied text has
    // a single hyphen.
    for (auto const& [why, paragraph, width, second_line] : cases)
        EXPECT_EQ(seen(lines(paragraph, width).at(1)), second_line) << why;
    EXPECT_EQ(seen(lines(paragraph("Pensava achando-se feliz", portuguese), 84)[0]), "Pensava achando(-)") << "as text it comes once";

    // A link begins behind it, and the line is as wide as the others.
    Paragraph const linked { .pieces = { piece("Pensava achando-", portuguese), Anchor {}, piece("se muito feliz ali com eles", portuguese) }, .justify = true };
    auto const set = lines(linked, 84);
    // The repeated hyphen is the first glyph of the second line and starts half its width left of
    // the edge. One that is 3 wide would run from -1.5 to 1.5, and the link has to begin at 1.5,
    // behind it.
    auto const& hyphen = std::get<TextItem>(set.at(1).frame->items.at(0).kind).glyphs.at(0);
    ASSERT_EQ(set[1].anchors.size(), 1u);
    EXPECT_NEAR(set[1].anchors[0].x, hyphen.x_advance * 10 / 2, 0.1) << "half of it hangs out";
    EXPECT_NEAR(ink_extent(*set[1].frame).second, 84, 0.5);
}

TEST_F(Lines, StandWhereTheirParagraphSays)
{
    auto const starts = [&](Paragraph const& paragraph, double width) {
        std::vector<double> starts;
        // Rounded to tenths, so the positions can be compared exactly with whole numbers.
        for (auto const& line : lines(paragraph, width))
            starts.push_back(std::round(line.frame->items.at(0).at.x * 10) / 10);
        return starts;
    };
    auto text = paragraph("one two three four\nfive six");
    // The natural width of the last line, from which its place follows: were it 36, the line would
    // start at 12 when centred in 60, and at 24 when set to the end.
    auto const five_six = lines(paragraph("five six"), endless)[0].width;
    text.first_line_indent = 7;
    text.hanging_indent = 12;
    EXPECT_EQ(starts(text, 60), (std::vector<double> { 7, 12, 0 })) << "a line after a forced end doesn't hang";
    text.alignment = Side::Center;
    EXPECT_NEAR(lines(text, 60)[2].frame->items.at(0).at.x, (60 - five_six) / 2, 1e-6);
    text.alignment = Side::End;
    EXPECT_NEAR(lines(text, 60)[2].frame->items.at(0).at.x, 60 - five_six, 1e-6);
}

TEST_F(Lines, StandBesideALargeLetter)
{
    auto text = justified("one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen");
    // The first two lines start at 40 and so are only 80 wide; the others have the full 120.
    // Exactly four lines are wanted, so that two stand beside the letter and two below it.
    text.notch = { 2, 40 };
    auto const set = lines(text, 120);
    ASSERT_EQ(set.size(), 4u);
    for (std::size_t i = 0; i < set.size(); ++i) {
        auto const [left, right] = ink_extent(*set[i].frame);
        EXPECT_NEAR(left, i < 2 ? 40 : 0, 0.5) << text_of(set[i]);
        // The last line of a justified paragraph isn't stretched, so its right end is left open.
        if (i + 1 < set.size()) {
            EXPECT_NEAR(right, 120, 0.5) << text_of(set[i]);
        }
    }
}

TEST_F(Lines, FillTheirWidthAndLetPunctuationHang)
{
    auto text = paragraph("one two three, four five six seven eight");
    text.justify = true;
    // The place where the last glyph's advance ends, with advances scaled by the type size.
    // Hanging punctuation lies beyond the line's width here.
    auto const right_edge = [](TextLine const& line) {
        auto const& item = std::get<TextItem>(line.frame->items.back().kind);
        auto x = line.frame->items.back().at.x;
        for (auto const& glyph : item.glyphs)
            x += glyph.x_advance * item.size;
        return x;
    };
    auto const set = lines(text, 63);
    ASSERT_EQ(text_of(set.at(0)), "one two three,");
    auto const comma = lines(paragraph(","), endless)[0].width;
    // Six tenths of the comma hang out: one that is 2.5 wide would end at 64.5 instead of 63. The
    // second line ends in a letter and stops at 63.
    EXPECT_NEAR(right_edge(set[0]), 63 + 0.6 * comma, 1e-4);
    EXPECT_NEAR(right_edge(set[1]), 63, 1e-4);
    EXPECT_LT(right_edge(set.back()), 60) << "the last line keeps its spaces";

    auto const quoted = lines(justified("“one”\n“two”"), 63);
    EXPECT_LT(quoted.at(0).frame->items[0].at.x, -1);
    EXPECT_EQ(quoted.at(0).frame->items[0].at.x, quoted.at(1).frame->items[0].at.x) << "in the first line as in others";
}

TEST_F(Lines, RunFromRightToLeft)
{
    auto const hebrew = TextStyle { .families = { "Libertinus Serif" }, .size = 10, .language = "he" };
    auto text = paragraph("אבג (דה) Ann Lee, 12 וז.\nחט", hebrew);
    text.right_to_left = true;
    auto const set = lines(text, 200);
    ASSERT_EQ(set.size(), 2u);
    // Hebrew is seen from the right, while the Latin words and the number inside it keep their own
    // order.
    EXPECT_EQ(seen(set[0]), ".זו Ann Lee, 12 )הד( גבא") << "brackets are turned by the face, so their characters stay";
    EXPECT_EQ(text_of(set[1]), "חט") << "the text itself keeps its order";
    // No alignment was given, and the start of a line that runs from the right is its right edge.
    EXPECT_NEAR(set[1].frame->items[0].at.x, 200 - set[1].width, 1e-4);

    text.alignment = Side::Left;
    text.first_line_indent = 15;
    EXPECT_NEAR(lines(text, 200)[1].frame->items[0].at.x, 0, 1e-4) << "left is left";
    text.alignment = Side::Start;
    EXPECT_NEAR(lines(text, 200)[0].frame->items[0].at.x, 200 - set[0].width - 15, 1e-4) << "the indent is on the right";

    EXPECT_EQ(seen(lines(paragraph("He said אב גד, twice.", hebrew), 200)[0]), "He said דג בא, twice.");
    // Words of a single direction decide for themselves. The exclamation mark stays behind "home"
    // although the paragraph runs from the right, and the Hebrew line below runs from the right
    // although its paragraph doesn't.
    EXPECT_EQ(seen(lines({ .pieces = { piece("Go home!", hebrew) }, .right_to_left = true }, 200)[0]), "Go home!");
    EXPECT_EQ(seen(lines(paragraph("אב, גד.", hebrew), 200)[0]), ".דג ,בא") << "also in a book that runs from the left";
    // The titles begin and end in either script, to show that the paragraph's direction places the
    // number and not the letters next to it. The second gap takes up the room that is left, so the
    // line fills its width and its leftmost item starts at 0, be it title or number.
    for (std::string const title : { "אב", "Ann", "Ann אב", "אב Ann" }) {
        for (auto const from_right : { false, true }) {
            Paragraph const pushed { .pieces = { piece(title, hebrew), Gap { 10 }, Gap { 0, 1 }, piece("12", hebrew) }, .right_to_left = from_right };
            auto const line = lines(pushed, 200)[0];
            auto const words = seen(line);
            EXPECT_TRUE(from_right ? words.starts_with("12") : words.ends_with("12")) << words << ": a page's number stands at the line's end";
            EXPECT_NEAR(line.frame->items[0].at.x, 0, 1e-4) << words;
        }
    }

    auto tracked = hebrew;
    tracked.tracking = { 4, 0 };
    auto stars = paragraph("***", tracked);
    stars.right_to_left = true;
    // The line is kept in a variable because the glyphs below are read from its frame by
    // reference.
    auto const row = lines(stars, endless)[0];
    auto const& drawn = std::get<TextItem>(row.frame->items.at(0).kind).glyphs;
    EXPECT_EQ(drawn[0].x_advance, drawn[1].x_advance) << "spaces between all characters";
    // The last of the three stars lacks the tracking of 4 that the others carry; the advances are
    // parts of the size, hence the factor of 10.
    EXPECT_NEAR((drawn[0].x_advance - drawn[2].x_advance) * 10, 4, 1e-4) << "and none around them";

    auto latin_first = hebrew;
    latin_first.families = { "TeX Gyre Pagella", "Libertinus Serif" };
    // Both faces are in the list and the first has commas and quotation marks of its own. Still
    // the marks around the Hebrew must come from the second, or the phrase would fall into many
    // items. "Ann" comes last in the text and so is the leftmost item.
    auto quoted = paragraph("„אב, גד.” Ann", latin_first);
    quoted.right_to_left = true;
    auto const pieces = lines(quoted, endless)[0];
    ASSERT_EQ(pieces.frame->items.size(), 2u);
    EXPECT_EQ(std::get<TextItem>(pieces.frame->items[0].kind).font->info.family, "TeX Gyre Pagella");
    EXPECT_EQ(std::get<TextItem>(pieces.frame->items[1].kind).font->info.family, "Libertinus Serif") << "points go with their words";

    auto code = hebrew;
    code.raw = true;
    // Code runs from the left as one block. By the usual rules for mixed directions, its brackets
    // and the semicolon would be turned with the Hebrew around them.
    EXPECT_EQ(seen(lines({ .pieces = { piece("אב ", hebrew), piece("(x = 1);", code), piece(" גד.", hebrew) }, .right_to_left = true }, endless)[0]), ".דג (x = 1); בא");
}

TEST_F(Lines, HoldBoxesGapsAndAnchors)
{
    // The box reaches 25 above the baseline and 5 below, which makes up its height of 30. It is
    // taller than the letters, so it sets the height of the line and its top lies at 0.
    Inset const box { std::make_shared<Frame const>(Frame { { 20, 30 } }), 25, 5 };
    Paragraph const text { .pieces = { Anchor {}, piece("ab "), Anchor {}, box, Gap { 0, 1 }, piece("c"), Anchor {} } };
    auto const set = lines(text, 200);
    ASSERT_EQ(set.size(), 1u);
    EXPECT_EQ(set[0].above, 25);
    EXPECT_EQ(set[0].below, 5);
    // A space at the end of a line is dropped, so "ab " is measured with the box behind it and the
    // box's width of 20 is taken off again.
    auto const ab = lines({ .pieces = { piece("ab "), box } }, endless)[0].width - 20, c = lines(paragraph("c"), endless)[0].width;
    auto const& items = set[0].frame->items;
    // Text, box and text; gaps and anchors move things or mark places but draw nothing.
    ASSERT_EQ(items.size(), 3u);
    EXPECT_NEAR(items[1].at.x, ab, 1e-6);
    EXPECT_EQ(items[1].at.y, 0);
    EXPECT_NEAR(items[2].at.x, 200 - c, 1e-6);
    ASSERT_EQ(set[0].anchors.size(), 3u);
    EXPECT_EQ(set[0].anchors[0].x, 0);
    EXPECT_NEAR(set[0].anchors[1].x, ab, 1e-6);
    EXPECT_NEAR(set[0].anchors[2].x, 200, 1e-6);
    // Anchors remember the index of their piece in the paragraph: the last of the seven pieces is
    // number 6.
    EXPECT_EQ(set[0].anchors[2].piece, 6u);
}

TEST_F(Lines, AreSetWhateverTheTextHolds)
{
    // Among the signs are bytes that are no UTF-8, a character cut off in the middle, marks
    // without a letter, direction controls and joined emoji.
    constexpr std::string_view signs[] = { " ", " ", "a", "fi", "Th", "-", "\u00AD", "\u200B", "\u200D", "\u2060", "\uFEFF", "\u0301", "אב", "لا", "\u202E", "\u202C", "👨\u200D👩", "\uFE0F", "\n", "\r",
        "\t", "\u2028", "\x01", "\xFF", "\xE2\x80", "漢字", "क्ष", "\uFFFC", "\U0010FFFF", "“", "…", "1" };
    constexpr double widths[] = { 0, 7, 50, endless };
    std::minstd_rand random(1); // the same texts every time
    for (int i = 0; i < 2000; ++i) {
        Paragraph text;
        std::size_t anchors = 0;
        for (auto pieces = random() % 4; pieces > 0; --pieces) {
            std::string words;
            for (auto count = random() % 12; count > 0; --count)
                words += signs[random() % std::size(signs)];
            // Every other text is Portuguese, so repeated hyphens get their share of odd
            // surroundings.
            text.pieces.push_back(piece(words, { .families = { "TeX Gyre Pagella" }, .size = 10, .language = i % 2 == 0 ? "en" : "pt" }));
            if (random() % 4 == 0)
                text.pieces.push_back(Anchor {}), ++anchors;
        }
        text.justify = random() % 2 == 0;
        text.right_to_left = random() % 3 == 0;
        auto const set = lines(text, widths[random() % std::size(widths)]);
        for (auto const& line : set) {
            anchors -= line.anchors.size();
            // One check does for four numbers: if any of them is infinite or not a number, the sum
            // can't be finite.
            ASSERT_TRUE(std::isfinite(line.width + line.above + line.below + line.frame->size.width)) << i;
            ASSERT_TRUE(is_utf8(text_of(line))) << i;
        }
        // Each anchor must come out once. A missing one leaves a rest, and one too many wraps the
        // unsigned count around to a huge number. A text that gives no lines has nowhere to put
        // its anchors.
        ASSERT_TRUE(set.empty() || anchors == 0) << i;
    }
    // A single word of a million letters still has to be cut to the width. Work that grew with the
    // square of its length would take some 10^12 steps. The row of brackets below is as long, and
    // offers no ordinary place to break.
    EXPECT_LE(lines(paragraph(std::string(1'000'000, 'a') + " b"), 100).at(0).width, 100);
    EXPECT_GT(lines(paragraph(std::string(1'000'000, '(') + "—a b"), 100).size(), 1u);
}

}
