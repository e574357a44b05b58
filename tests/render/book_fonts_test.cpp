// The faces that a book brings along, and those that every book has.
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/pdf.hpp"
#include "tests/temporary_folder.hpp"

#include <gtest/gtest.h>

namespace folvane::render::pdf {
namespace {

// Font files store their numbers with the highest byte first, whatever the machine does.
std::string big_endian(std::uint32_t number)
{
    return { static_cast<char>(number >> 24), static_cast<char>(number >> 16), static_cast<char>(number >> 8), static_cast<char>(number) };
}

// The cast matters where char is signed: a byte above 0x7F would otherwise set all the higher bits
// of the sum.
std::uint32_t number_at(std::string_view bytes, std::size_t at)
{
    std::uint32_t number = 0;
    for (auto byte : bytes.substr(at, 4))
        number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

// Three faces in one file; the second of them is damaged.
std::string collection()
{
    // The header takes 24 bytes: tag, version, number of faces and three offsets, left at zero
    // until the loop knows where each face begins.
    std::string bytes = "ttcf" + big_endian(0x10000) + big_endian(3) + std::string(12, '\0');
    for (std::size_t face = 0; face < 3; ++face) {
        auto const begin = static_cast<std::uint32_t>(bytes.size());
        // The second face is said to begin far beyond the end of the file; that is the damage.
        bytes.replace(12 + face * 4, 4, big_endian(face == 1 ? 0xFFFFFF00 : begin));
        // face / 2 gives 0, 0, 1, so the two faces that can be read are different ones.
        std::string font(render::carried_font("Cinzel")->files[face / 2]);
        auto const tables = static_cast<std::size_t>(number_at(font, 4) >> 16);
        // Offsets of tables count from the start of the file, not of the face, so each is moved by
        // begin. The entries are 16 bytes long, start at byte 12 and hold the offset in their
        // third number.
        for (std::size_t i = 0; i < tables; ++i)
            font.replace(12 + i * 16 + 8, 4, big_endian(number_at(font, 12 + i * 16 + 8) + begin));
        bytes += font;
    }
    return bytes;
}

std::string font_that_forbids_embedding()
{
    std::string font(render::carried_font("Cinzel")->files.front());
    auto const table = number_at(font, font.find("OS/2") + 8);
    // These two bytes are the embedding rights in the OS/2 table; the value 2 stands for a
    // restricted licence.
    font[table + 8] = 0;
    font[table + 9] = 2;
    return font;
}

// For every letter there are sixty thousand rules, of which none holds.
std::string font_without_end()
{
    constexpr std::uint32_t subtables = 2, rules = 30'000;
    std::string table;
    // Keeps the lower two of four bytes, so a number must stay below 0x10000.
    auto const add = [&](std::initializer_list<std::uint32_t> numbers) {
        for (auto number : numbers)
            table += big_endian(number).substr(2);
    };
    auto const add_times = [&](std::uint32_t count, std::uint32_t number) {
        for (std::uint32_t i = 0; i < count; ++i)
            add({ number });
    };
    add({ 1, 0, 10, 30, 44 }); // a version, and where scripts, features and lookups begin
    add({ 1, 0x4446, 0x4C54, 8, 4, 0, 0, 0xFFFF, 1, 0 }); // "DFLT" with the first feature
    add({ 1, 0x6C69, 0x6761, 8, 0, 1, 0 }); // "liga" with the first lookup
    add({ 1, 4, 5, 0, subtables });
    // Both entries lead to the same subtable, 10 bytes on, so its 30,000 rules are gone through
    // twice.
    add_times(subtables, 6 + 2 * subtables);
    add({ 2, 10, 20, 1, 24, 2, 1, 0, 1'000, 0, 2, 0 }); // a thousand glyphs, all of one class
    add({ rules });
    // All rules share one body as well. Its offset, 2 + 2 × 30,000 = 60,002, still fits into 16
    // bits, which limits how many rules there can be.
    add_times(rules, 2 + 2 * rules);
    add({ 4, 0, 0, 0, 9 }); // four letters of which the last is of another class
    table += std::string(1'000'000, '\0'); // HarfBuzz looks the longer at a table, the longer that is

    std::string font(render::carried_font("Cinzel")->files.front());
    auto const entry = font.find("GSUB");
    // Offset and length stand side by side in the entry. The offset is the size of the font before
    // the table is appended, so this has to come first.
    font.replace(entry + 8, 8, big_endian(static_cast<std::uint32_t>(font.size())) + big_endian(static_cast<std::uint32_t>(table.size())));
    return font + table;
}

TEST(BookFonts, StandBeforeAllOthers)
{
    TemporaryFolder const book;
    auto const shared = book_fonts(book.path).value();
    EXPECT_EQ(shared->own_faces(), 0u);
    for (auto family : { "Jost*", "New Computer Modern", "TeX Gyre Pagella", "Libertinus Serif", "DejaVu Sans Mono" }) {
        auto const face = shared->book().find(family, {});
        ASSERT_TRUE(face) << family;
        EXPECT_TRUE(shared->font(*face)) << family;
    }

    book.write("fonts/license.txt", "no font");
    book.write("fonts/.ttf", "a hidden file without an extension");
    book.write("fonts/more/Cinzel.TTC", collection());
    auto const fonts = book_fonts(book.path).value();
    EXPECT_EQ(fonts->own_faces(), 2u) << "the damaged face is left out";
    EXPECT_EQ(fonts->book().faces().size(), shared->book().faces().size() + 2);
    EXPECT_LT(fonts->book().find("Cinzel", {}), 2u) << "the book's own copy wins";
    // The book's two faces take the numbers 0 and 1 and the shared ones move up by two, still as
    // the same objects. A number past the last gives null.
    EXPECT_EQ(fonts->font(2), shared->font(0));
    EXPECT_EQ(fonts->font(fonts->book().faces().size()), nullptr);
    EXPECT_EQ(book_fonts(book.path).value(), fonts) << "nothing has changed, so nothing is read again";
}

TEST(BookFonts, ThatCannotBeUsedStopTheBook)
{
    struct {
        std::string bytes, reason;
    } const cases[] = {
        { "a text named like a font", "not a font this build can read" },
        { font_that_forbids_embedding(), "forbids embedding" },
        { font_without_end(), "it takes too long to" },
    };
    TemporaryFolder const book;
    for (auto const& [bytes, reason] : cases) {
        // Each round writes to the same path, so an answer remembered from the round before would
        // show up as a wrong reason.
        auto const file = book.write("fonts/Bought.otf", bytes);
        auto const document = compile_book("text", book.path, book.path, "test");
        ASSERT_FALSE(document) << reason;
        EXPECT_TRUE(full_text(document.error()).starts_with(file.string())) << full_text(document.error());
        EXPECT_NE(full_text(document.error()).find(reason), std::string::npos) << full_text(document.error());

        std::filesystem::remove(file);
        EXPECT_TRUE(compile_book("text", book.path, book.path, "test")) << "taking the file away is enough";
    }
}

}
}
