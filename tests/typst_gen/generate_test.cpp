/*
 * Checks the Typst source that generate writes, as text and without compiling it. The WholeBook
 * suite compares complete sources with stored files, so any change in the output outside comment
 * lines shows up there. The other tests use small books to pin down page numbering and what a
 * piece takes over from the pieces before it, or scan a source to see that the text of a book
 * stays inside strings.
 */
#include "base/files.hpp"
#include "tests/typst_gen/small_books.hpp"
#include "tests/typst_gen/whole_book.hpp"

namespace folvane::render::typst_gen {
namespace {

std::filesystem::path const data = FOLVANE_SOURCE "/tests/data/typst";

std::string without_comments(std::string_view source)
{
    // Drops lines that hold nothing but a comment, so rewording one doesn't fail the comparison. A
    // comment after code on the same line stays and counts.
    std::string code;
    for (auto line : lines_of(source)) {
        if (!trim(line).starts_with("//"))
            code.append(line) += '\n';
    }
    return code;
}

struct Sample {
    std::string_view name, style, overlay;
    ir::Book (*book)();
};
// GoogleTest finds this by its name and parameter when it prints a sample, and would otherwise
// show the bytes of the struct.
void PrintTo(Sample const& sample, std::ostream* out) { *out << sample.name; }

class WholeBook : public testing::TestWithParam<Sample> { };

// When a source changes on purpose, read the difference as carefully as code, then copy the new file over the old one.
TEST_P(WholeBook, KeepsItsSource)
{
    auto const overlay = settings(GetParam().overlay);
    auto const design = theme::load(GetParam().style, &overlay);
    ASSERT_TRUE(design);
    auto const book = GetParam().book();
    auto const source = generate({ book, *design, data, data });

    auto const name = std::string(GetParam().name) + ".typ";
    auto const expected = files::read(data / name);
    auto const written = std::filesystem::path(FOLVANE_BUILD) / "typst_gen" / name;
    std::filesystem::remove(written); // an old one must not be copied by mistake
    // A stored file that can't be read counts as a difference, so a new sample fails on its first
    // run but leaves its source in the build directory, ready to be read and copied. The stored
    // file itself is never written here.
    if (!expected || without_comments(*expected) != without_comments(source)) {
        ASSERT_TRUE(files::create_dir_all(written.parent_path()) && files::write(written, source));
        FAIL() << "Compare " << (data / name) << " with " << written << ".";
    }
}

INSTANTIATE_TEST_SUITE_P(Designs, WholeBook,
    testing::Values(Sample { "noir", "noir", "", whole_book }, Sample { "quarto", "quarto", "", whole_book }, Sample { "signal", "signal", "", whole_book },
        Sample { "end-notes", "athenaeum", "type.grid = false\npage.notes = 'end'\nchapter.opener = 'raised'", whole_book },
        Sample { "hebrew", "athenaeum", "", hebrew_book }),
    [](auto const& sample) { return replace_all(sample.param.name, "-", "_"); });

// The preamble ends with the marker, whose length is 1 + 2 + 5 + 1 + 2 + 1 = 12 characters. Change
// the number together with the marker, or the expected beginnings below no longer fit.
std::string without_preamble(std::string const& source) { return source.substr(source.find("\n  found\n})\n") + 12); }

TEST(Generate, NumbersFrontMatterAndBodyApart)
{
    EXPECT_EQ(without_preamble(source_of(book_of({}))), "#pagebreak(to: \"odd\", weak: true)\n#counter(page).update(1)\n#set page(numbering: \"1\")\n");
    auto const book = book_of({ { .id = "one" }, { .id = "p", .kind = ir::SectionKind::Preface } });
    // The preface is given last but comes out first, as front matter. Because numbering starts at
    // the cover, the body changes only the style of the number and has no counter update, so the
    // count runs on.
    auto const source = without_preamble(source_of(book, "page.numbering_starts = 'cover'\npage.front_numbering = 'none'\npage.folio_style = 'roman'"));
    EXPECT_TRUE(source.starts_with("#set page(numbering: none)\n#counter(page).update(1)\n\n#vn-recto-break()\n#metadata(\"p\") <vn-starts>\n#vn-folio-mark()\n")) << source;
    EXPECT_NE(source.find("\n#pagebreak(to: \"odd\", weak: true)\n#set page(numbering: \"I\")\n\n#vn-recto-break()\n#metadata(\"one\")"), std::string::npos) << source;

    auto const set = source_of(book_of({ { .id = "c", .kind = ir::SectionKind::Copyright }, { .id = "b", .kind = ir::SectionKind::Book }, { .id = "p", .kind = ir::SectionKind::Preface } }));
    EXPECT_LT(set.find("#metadata(\"b\") <vn-starts>"), set.find("#metadata(\"p\") <vn-starts>")) << "a member's preface stays with its book";
}

// Two pieces of one book: the first ends with page 11, the second goes on.
TEST(Generate, CarriesOnInLaterPieces)
{
    auto noted = [](std::string text) { return ir::Block { ir::Para { .c = { { ir::Note { { para(std::move(text)) } } } } } }; };
    // The second image and the note in its caption are there to be left out: the counts expected
    // below include neither.
    ir::Block const figure { ir::Image { .src = "figs/map.png", .caption = { { str("Map") } } } }, lost { ir::Image { .src = "figs/none.png", .caption = { { str("Lost"), { ir::Note {} } } } } };
    ir::Block const nested { ir::Para { .c = { { ir::Note { { noted("inner") } } } } } };
    auto book = book_of({
        { .id = "copyright", .kind = ir::SectionKind::Copyright, .blocks = { noted("shown as plain text") } },
        { .id = "one", .blocks = { { ir::Written { { noted("in a letter"), figure } } }, { ir::Aside { .blocks = { nested } } }, lost } },
        { .id = "two", .blocks = { noted("last"), { ir::Table { .caption = { { str("Ships") } } } }, { ir::Para { .c = { { ir::Link { "#one", { str("back") } } } } } } } },
        { .id = "three", .blocks = { { ir::Para { .c = { { ir::Link { "#two", {} } } } } } } },
    });
    auto piece = [&](Ids ids, std::uint64_t first_page, std::string_view toml) {
        auto const design = design_of(toml);
        TypstContext context(book, design, data, data);
        context.piece = std::move(ids);
        context.first_page = first_page;
        context.front_pages = 6;
        return without_preamble(generate(context));
    };

    // Chapter one has two images, but the figures go on from 1, without the lost one. No table
    // comes before this piece, so no table counter is set. Page 12 is even and needs a left page
    // first.
    auto const second = piece({ "two", "three" }, 12, "");
    EXPECT_TRUE(second.starts_with("#counter(figure.where(kind: image)).update(1)\n"
                                   "#vn-verso-break()\n#counter(page).update(12)\n#set page(numbering: \"1\")\n"))
        << second;
    EXPECT_NE(second.find(R"([#(text("back"))])"), std::string::npos) << "the first chapter isn't in this piece";
    EXPECT_NE(second.find("#metadata(none) <two>\n"), std::string::npos);
    // Counted from the cover, page 13 of the body is 13 + 6 front pages = 19. The table counter is
    // 1 because of the table in chapter two.
    EXPECT_TRUE(piece({ "three" }, 13, "page.numbering_starts = 'cover'").find("#counter(figure.where(kind: table)).update(1)\n#counter(page).update(19)\n") != std::string::npos);

    EXPECT_EQ(piece({ "copyright", "one" }, 1, "page.notes = 'end'").find("Notes"), std::string::npos) << "the list stands in the last piece";
    auto const last = piece({ "three" }, 12, "page.notes = 'end'");
    EXPECT_TRUE(last.starts_with("#vn-note-count.update(3)\n")) << last;
    EXPECT_EQ(last.substr(last.find("#{\n")), R"(#{
    vn-recto-break()
    [#metadata(none) <vn-opener>]
    chapter-head.update("Notes")
    v(11 * vn-line)
    align(center, text(font: display-font, size: 1.6em, "Notes"))
    v(1.4em)
    set par(first-line-indent: 0pt)
    block(above: 0.8em, below: 0.8em)[
      #super("1")#h(0.4em)#(text("in a letter"))
    ]
    block(above: 0.8em, below: 0.8em)[
      #super("2")#h(0.4em)#(vn-endnote[#(text("inner"))])
    ]
    block(above: 0.8em, below: 0.8em)[
      #super("3")#h(0.4em)#(text("last"))
    ]
    block(above: 0.8em, below: 0.8em)[
      #super("4")#h(0.4em)#(text("inner"))
    ]
})");
}

TEST(Generate, LetsNoTextBecomeCode)
{
    std::string const text = "\"] #x() \\ <a> // {} $*_";
    auto const book = whole_book_of(text);
    for (auto style : { "noir", "athenaeum" }) {
        auto const design = theme::load(style);
        // Drop capitals are off because a paragraph parted from its first letter would leave a
        // string that is neither the whole text nor free of its special characters.
        auto const source = generate({ book, *design, data, data, DropCapitals::Off });

        std::string open, read;
        auto found = 0;
        for (std::size_t at = 0; at < source.size(); ++at) {
            auto const character = source[at];
            if (character == '"') {
                // Reads a string and undoes its escapes: at a backslash the body steps on, so the
                // character after it is added and can't end the string. For \"] this gives "] and
                // the loop goes on to the real closing quote.
                for (read.clear(); source[++at] != '"'; read += source[at])
                    at += source[at] == '\\';
                found += read == text;
                EXPECT_TRUE(read == text || read.find_first_of("\"]\\<>{}$_") == read.npos) << read;
            } else if (source.substr(at, 2) == "//") {
                // Brackets in a comment need no partner, so the rest of the line is skipped.
                at = source.find('\n', at);
            } else if (std::string_view("([{").contains(character)) {
                open += character;
            } else if (auto const closing = std::string_view(")]}").find(character); closing != std::string_view::npos) {
                // The open brackets form a stack with the innermost last. A ] has index 1 in the
                // closing ones, so a [ must be on top. The assertion also fails on an empty stack,
                // which keeps pop_back from running on one.
                ASSERT_TRUE(open.ends_with("([{"[closing])) << source.substr(0, at + 1);
                open.pop_back();
            }
        }
        EXPECT_EQ(open, "");
        // Without a lower bound the test would also pass if the text never reached the source.
        EXPECT_GT(found, 150);
    }
}

}
}
