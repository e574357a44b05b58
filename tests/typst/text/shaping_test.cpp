#include "base/files.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/caches.hpp"

#include <cmath>
#include <gtest/gtest.h>

namespace folvane::typst {

namespace {

using Piece = std::pair<std::string, TextStyle>;

TextStyle pagella() { return { .families = { "TeX Gyre Pagella" }, .size = 1 }; }

TextLine one_line(std::vector<Piece> const& pieces, World const& world = SmallWorld())
{
    Caches caches;
    Paragraph paragraph;
    for (auto const& [text, style] : pieces)
        paragraph.pieces.push_back(TextPiece { std::make_shared<std::string const>(text), caches.text_styles.shared(style) });
    auto const lines = break_paragraph(paragraph, std::numeric_limits<double>::infinity(), world, caches)->lines;
    EXPECT_EQ(lines.size(), 1u);
    return lines.at(0);
}

TextLine one_line(std::string_view text, TextStyle const& style) { return one_line({ { std::string(text), style } }); }

class WorldOf : public SmallWorld { // with these faces alone
public:
    explicit WorldOf(std::vector<std::shared_ptr<Font const>> fonts)
        : fonts_(std::move(fonts))
    {
        std::vector<FontInfo> infos;
        for (auto const& font : fonts_)
            infos.push_back(font->info);
        book_ = FontBook(std::move(infos));
    }
    FontBook const& book() const override { return book_; }
    std::shared_ptr<Font const> font(std::size_t index) const override { return fonts_.at(index); }

private:
    std::vector<std::shared_ptr<Font const>> fonts_;
    FontBook book_ { {} };
};

// Each text item as "family size “text”", with what raises it; lines as "line".
std::string printed(TextLine const& line)
{
    std::string result;
    for (auto const& item : line.frame->items) {
        auto const* const text = std::get_if<TextItem>(&item.kind);
        result += result.empty() ? "" : " | ";
        if (!text) {
            result += "line";
            continue;
        }
        auto const tenths = [](double value) { return std::to_string(std::lround(value * 10)); };
        result += text->font->info.family + " " + tenths(text->size) + " “" + text->text + "”";
        if (auto const raise = text->glyphs.at(0).y_offset; raise != 0)
            result += " " + tenths(raise);
    }
    return result;
}

}

TEST(Shaping, GivesWordsTheirWidths)
{
    auto small_caps = pagella(), lining = pagella(), old_style = pagella();
    small_caps.small_caps = true;
    lining.number_type = NumberType::Lining;
    old_style.number_type = NumberType::OldStyle;
    struct Case {
        std::string_view why, text;
        TextStyle style;
        double width;
    };
    Case const cases[] = {
        { "kerned, over the space too", "The Storm", pagella(), 4.579 },
        { "much to kern", "AVATAR", pagella(), 3.922 },
        { "a ligature of three letters", "office", pagella(), 2.366 },
        { "the face's own small capitals", "One", small_caps, 1.848 },
        { "figures as high as capitals", "1890", lining, 2.000 },
        { "figures that go up and down", "1890", old_style, 1.999 },
    };
    for (auto const& [why, text, style, width] : cases)
        EXPECT_NEAR(one_line(text, style).width, width, 0.0005) << why;

    auto ink = pagella();
    ink.top_edge = Edge::Bounds;
    EXPECT_NEAR(one_line("H", ink).above, 0.692, 0.0005);
    auto const frame = one_line("office", pagella()).frame;
    auto const& item = std::get<TextItem>(frame->items.at(0).kind);
    EXPECT_EQ(item.text, "office");
    EXPECT_EQ(item.glyphs.size(), 4u);
}

TEST(Shaping, JoinsWhatLooksAlike)
{
    auto const plain = pagella();
    auto const with = [&](auto change) {
        auto style = plain;
        change(style);
        return style;
    };
    auto const italic = with([](TextStyle& style) { style.face.italic = true; });
    auto const small_caps = with([](TextStyle& style) { style.small_caps = true; });
    auto const underlined = with([](TextStyle& style) { style.underline = true; });
    auto const super = with([](TextStyle& style) { style.script = Script::Super; });
    auto const sub = with([](TextStyle& style) { style.script = Script::Sub; });
    auto const libertinus = with([](TextStyle& style) { style.families = { "No Such Face", "Libertinus Serif" }; });
    auto libertinus_super = libertinus;
    libertinus_super.script = Script::Super;
    struct Case {
        std::string_view why;
        std::vector<Piece> pieces;
        std::string_view items;
    };
    Case const cases[] = {
        { "pieces of one style", { { "One ", plain }, { "two", plain } }, "TeX Gyre Pagella 10 “One two”" },
        { "small capitals are the same face", { { "One", small_caps }, { " two", plain } }, "TeX Gyre Pagella 10 “One two”" },
        { "underlines are shapes", { { "a ", plain }, { "b", underlined }, { " c", plain } }, "TeX Gyre Pagella 10 “a b c” | line" },
        { "italics are another face", { { "a ", plain }, { "b", italic } }, "TeX Gyre Pagella 10 “a ” | TeX Gyre Pagella 10 “b”" },
        { "raised and lowered where the face has no such glyphs", { { "x", super }, { "a", plain }, { "y", sub } }, "TeX Gyre Pagella 6 “x” 5 | TeX Gyre Pagella 10 “a” | TeX Gyre Pagella 6 “y” -2" },
        { "a face that has them; unknown families are passed over", { { "a", libertinus }, { "2", libertinus_super } }, "Libertinus Serif 10 “a2”" },
        { "no known family", { { "a", { .families = { "No Such Face" }, .size = 1 } } }, "Libertinus Serif 10 “a”" },
        { "another face steps in for whole words", { { "a שלום עולם, b", plain } }, "TeX Gyre Pagella 10 “a ” | Libertinus Serif 10 “שלום עולם” | TeX Gyre Pagella 10 “, b”" },
        { "nobody has it", { { "\U000F1234", plain } }, "TeX Gyre Pagella 10 “\U000F1234”" },
    };
    for (auto const& [why, pieces, items] : cases)
        EXPECT_EQ(printed(one_line(pieces)), items) << why;
    EXPECT_EQ(one_line({ { "a", plain }, { "x", super } }).above, one_line("a", plain).above) << "raised text makes no line higher";
}

TEST(Shaping, TakesWholeWordsFromAFaceWithTheirLetters)
{
    struct Case {
        std::string_view why, language;
        std::vector<std::string> families;
        std::string text, items;
    };
    Case const cases[] = {
        { "Pagella has Greek letters, but none with accents", "el", { "TeX Gyre Pagella", "Libertinus Serif" }, "Έλλη", "Libertinus Serif 10 “Έλλη”" },
        { "the same face without any accent", "el", { "TeX Gyre Pagella", "Libertinus Serif" }, "ΕΛΛΗ 2", "Libertinus Serif 10 “ΕΛΛΗ 2”" },
        { "Greek of today", "el", { "Vollkorn", "Libertinus Serif" }, "τους", "Vollkorn 10 “τους”" },
        { "with the accents of older books", "el", { "Vollkorn", "Libertinus Serif" }, "τοὺς ἄλλους", "Libertinus Serif 10 “τοὺς ἄλλους”" },
        { "a Greek word in another language", "en", { "TeX Gyre Pagella", "Libertinus Serif" }, "a λόγος", "TeX Gyre Pagella 10 “a λόγος”" },
        { "the accents of a Hebrew verse", "he", { "TeX Gyre Pagella", "Libertinus Serif" }, "פסוק בָּרָ֣א אֱלֹהִ֑ים אחד",
            "Libertinus Serif 10 “אחד” | NewComputerModern10 10 “בָּרָ֣א אֱלֹהִ֑ים ” | Libertinus Serif 10 “פסוק ”" },
        { "a verse holds together", "he", { "TeX Gyre Pagella", "Libertinus Serif" }, "הַשָּׁמַ֖יִם וְהָאָֽרֶץ", "NewComputerModern10 10 “הַשָּׁמַ֖יִם וְהָאָֽרֶץ”" },
        { "a book in another language stays as it was", "en", { "TeX Gyre Pagella", "Libertinus Serif" }, "רָ֣א", "Libertinus Serif 10 “א” | NewComputerModern10 10 “רָ֣”" },
        { "points alone are in the book's face", "he", { "TeX Gyre Pagella", "Libertinus Serif" }, "וְהָאָרֶץ", "Libertinus Serif 10 “וְהָאָרֶץ”" },
    };
    for (auto const& [why, language, families, text, items] : cases)
        EXPECT_EQ(printed(one_line(text, { .families = families, .size = 1, .language = std::string(language) })), items) << why;
}

TEST(Shaping, SetsLettersOfALanguageAsItsReadersKnowThem)
{
    auto const glyphs = [](std::string_view text, std::string_view family, std::string_view language, bool small_caps = false) {
        auto const frame = one_line(text, { .families = { std::string(family) }, .size = 1, .language = std::string(language), .small_caps = small_caps }).frame;
        std::vector<std::uint32_t> ids;
        for (auto const& glyph : std::get<TextItem>(frame->items.at(0).kind).glyphs)
            ids.push_back(glyph.id);
        return ids;
    };
    EXPECT_EQ(glyphs("Hafenfahrt", "EB Garamond", "de", true), glyphs("Hafenfahrt", "EB Garamond", "en", true)) << "its German “f” has no small capital";
    EXPECT_EQ(glyphs("Gizli Işık", "Cinzel", "tr"), glyphs("GİZLİ IŞIK", "Cinzel", "tr")) << "its small letters are capitals without dots";
    EXPECT_NE(glyphs("Gizli", "Cinzel", "en"), glyphs("GIZLI", "Cinzel", "en"));

    auto const width = [](std::string_view text) { return one_line(text, { .families = { "Crimson Pro" }, .size = 1, .language = "ca" }).width; };
    EXPECT_NEAR(width("col·legi"), width("collegi") + 0.25, 0.02) << "its Catalan dot is wider than a letter";
}

TEST(Shaping, TakesEmojiFromAFaceInColour)
{
    auto const file = files::read("/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf");
    ASSERT_TRUE(file) << "The set-up of the tests installs the face Noto Color Emoji.";
    auto const carried = [](std::string_view family) { return carried_faces().fonts.at(carried_faces().book.find(family, {}).value()); };
    auto colour = *read_font(std::make_shared<std::string const>(*file), 0);
    colour.info.monospaced = true; // as the list of installed faces has it
    WorldOf const world({ carried("TeX Gyre Pagella"), carried("DejaVu Sans Mono"), std::make_shared<Font const>(colour) });
    struct Case {
        std::string why, text, items;
    };
    Case const cases[] = {
        { "an emoji that a face for text has too", "☕", "Noto Color Emoji 10 “☕”" },
        { "asked for as text", "☕\uFE0E", "DejaVu Sans Mono 10 “☕\uFE0E”" },
        { "a sign asked for as an emoji", "☀\uFE0F", "Noto Color Emoji 10 “☀\uFE0F”" },
        { "each its own way", "☀☕☀", "DejaVu Sans Mono 10 “☀” | Noto Color Emoji 10 “☕” | DejaVu Sans Mono 10 “☀”" },
        { "what stands between emoji is text", "☕, ☕", "Noto Color Emoji 10 “☕” | TeX Gyre Pagella 10 “, ” | Noto Color Emoji 10 “☕”" },
        { "several that make one", "👩🏽\u200D🚀🇮🇪", "Noto Color Emoji 10 “👩🏽\u200D🚀🇮🇪”" },
    };
    for (auto const& [why, text, items] : cases)
        EXPECT_EQ(printed(one_line({ { text, pagella() } }, world)), items) << why;
}

TEST(Shaping, TracksBetweenCharacters)
{
    auto tracked = pagella();
    tracked.tracking = { 0, 0.1 };
    auto const usual = one_line("fin", pagella());
    EXPECT_EQ(std::get<TextItem>(usual.frame->items[0].kind).glyphs.size(), 2u);
    auto const wide = one_line("fin", tracked);
    EXPECT_EQ(std::get<TextItem>(wide.frame->items[0].kind).glyphs.size(), 3u) << "a ligature would stand out";
    auto const letters = one_line("f", pagella()).width + one_line("i", pagella()).width + one_line("n", pagella()).width;
    EXPECT_NEAR(wide.width, letters + 0.2, 0.03) << "none after the last one";
    auto const pieces = one_line({ { "fi", tracked }, { "n", tracked } });
    EXPECT_NEAR(pieces.width, wide.width, 1e-6);
    EXPECT_NEAR(one_line("سلام", tracked).width, one_line("سلام", pagella()).width, 1e-6) << "letters that join never move apart";
}

}
