// The package for drop capitals: how it cuts a paragraph, and where the capital stands.
#include "tests/typst/page_words.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"
#include "typst/eval/evaluate.hpp"

#include <gtest/gtest.h>
#include <hb.h>

#include <algorithm>

namespace folvane::typst {

namespace {

std::string run(std::string const& code)
{
    SmallWorld const world("#import \"/_folvane/capstan/extract.typ\": extract\n#metadata(" + code + ")");
    auto const content = evaluate(world);
    if (!content)
        return content.error().front().message;
    auto const text = printed(*content);
    constexpr std::string_view begin = "space + metadata(";
    return text.substr(begin.size(), text.size() - begin.size() - 1);
}

// A page on which lines stand 15.768 pt apart, as the preamble of a book sets it.
std::string book(std::string_view display_face, std::string_view text)
{
    return "#import \"/_folvane/capstan/lib.typ\": dropcap\n"
           "#let line = 15.768pt\n"
           "#let vn-cap(body) = context { set block(below: line - measure[x].height); body }\n"
           "#let display = (\""
        + std::string(display_face)
        + "\",)\n"
          "#set page(width: 396pt, height: 6000pt, margin: 54pt)\n"
          "#set text(font: \"TeX Gyre Pagella\", size: 10.8pt, lang: \"en\", top-edge: 0.75em, bottom-edge: -0.25em)\n"
          "#set par(justify: true, leading: line - 10.8pt, spacing: line - 10.8pt, first-line-indent: 1.35em)\n"
        + std::string(text);
}

Document compiled(std::string source)
{
    auto document = compile(SmallWorld(std::move(source)));
    if (document)
        return *std::move(document);
    ADD_FAILURE() << document.error().front().message;
    return {};
}

struct Ink {
    double top = 1e9, bottom = -1e9, right = 0;
};

struct InkedText {
    TextItem const* item;
    Point at;

    Ink ink() const
    {
        Ink ink;
        auto x = at.x;
        for (auto const& glyph : item->glyphs) {
            hb_glyph_extents_t extents;
            hb_font_get_glyph_extents(item->font->shaper.get(), glyph.id, &extents);
            auto const scale = item->size / item->font->units_per_em;
            if (extents.height != 0) {
                ink.top = std::min(ink.top, at.y - extents.y_bearing * scale);
                ink.bottom = std::max(ink.bottom, at.y - (extents.y_bearing + extents.height) * scale);
                ink.right = std::max(ink.right, x + (extents.x_bearing + extents.width) * scale);
            }
            x += static_cast<double>(glyph.x_advance) * item->size;
        }
        return ink;
    }
};

void collect(Frame const& frame, Point at, std::vector<InkedText>& runs)
{
    for (auto const& item : frame.items) {
        auto const place = Point { at.x + item.at.x, at.y + item.at.y };
        if (auto const* group = std::get_if<Group>(&item.kind))
            collect(*group->frame, place, runs);
        else if (auto const* text = std::get_if<TextItem>(&item.kind))
            runs.push_back({ text, place });
    }
}

}

TEST(Capital, IsTakenWithItsMarks)
{
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "[#(text(\"“W\") + smallcaps(text(\"ell,” she\")) + text(\" was\"))]", "(text(\"“W\"), smallcaps(text(\"ell,” she\")) + text(\" was\"))" },
        { "[#text(\"I\")]", "(text(\"I\"), none)" },
        { "[#emph(text(\"¿Qué?\")) b]", "(text(\"¿Q\"), emph(text(\"ué?\")) + space + text(\"b\"))" },
        { "[#emph(text(\"I\")) was]", "(text(\"I\"), space + text(\"was\"))" },
        { "[#text(\"— Bien\")]", "(text(\"— B\"), text(\"ien\"))" },
        { "[#text(\"1. Once\")]", "(text(\"1. \"), text(\"Once\"))" },
        { "[#text(\"E\u0301t\u00e9\")]", "(text(\"E\u0301\"), text(\"t\u00e9\"))" },
        { "[#text(\"A\")#text(size: 0.8em, upper(text(\"nd\")))<x>]", "(text(\"A\"), text(size: 0.8em, text(capitals: true, text(\"nd\"))) <x>)" },
        { "[#text(\"“…”\")]", "(text(\"“…”\"), none)" },
        { "[#box(width: 1em) b]", "(box(width: 1em), space + text(\"b\"))" },
        { "[]", "(none, none)" },
    };
    for (auto const& [body, parts] : cases)
        EXPECT_EQ(run("extract(" + std::string(body) + ")"), parts) << body;
}

// The ink reaches from the head of the first line's capitals to the baseline of the last line, touches no word, and the
// lines below keep their rhythm.
TEST(Capital, StandsInItsLines)
{
    constexpr double line = 15.768;
    constexpr std::string_view words = "nd then the long road went on over the hills, past the two farms and the mill, until nobody could have said where it had "
                                       "begun or who had built it; and the rain had not stopped since noon, as it never did in those years, nor in any other.";
    for (std::string_view face : { "TeX Gyre Pagella", "EB Garamond", "Cinzel" })
        for (int lines = 2; lines <= 4; ++lines)
            for (std::string_view quote : { "", "“" }) {
                std::string text;
                constexpr std::string_view letters[] = { "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K", "L", "M", "N", "O", "P", "Q", "R", "S", "T", "U",
                    "V", "W", "X", "Y", "Z", "Ä", "É", "Ø" };
                for (auto letter : letters)
                    text += "#vn-cap[#dropcap(height: " + std::to_string(lines) + ", gap: 5pt, font: display)[#(text(\"" + std::string(quote) + std::string(letter)
                        + "\") + text(\"" + std::string(words) + "\"))]]\n\n";
                auto const document = compiled(book(face, text));
                ASSERT_EQ(document.pages.size(), 1u);

                std::vector<InkedText> runs;
                collect(*document.pages[0].frame, {}, runs);
                std::size_t capitals = 0;
                for (std::size_t i = 0; i < runs.size(); ++i) {
                    if (runs[i].item->size < 12)
                        continue;
                    ++capitals;
                    auto const why = std::string(face) + " " + std::to_string(lines) + " " + runs[i].item->text;
                    auto const ink = runs[i].ink();
                    ASSERT_LT(i + static_cast<std::size_t>(lines) + 1, runs.size());
                    auto const first = runs[i + 1].at;
                    EXPECT_NEAR(ink.bottom, first.y + (lines - 1) * line, 0.01) << why;
                    EXPECT_NEAR(ink.top, first.y - 0.692 * 10.8, 0.01) << why;
                    for (int n = 1; n <= lines; ++n) {
                        EXPECT_NEAR(runs[i + static_cast<std::size_t>(n)].at.y, first.y + (n - 1) * line, 0.01) << why;
                        EXPECT_GE(runs[i + static_cast<std::size_t>(n)].at.x, ink.right + 3) << why;
                    }
                    auto const below = runs[i + static_cast<std::size_t>(lines) + 1].at;
                    EXPECT_NEAR(below.y, first.y + lines * line, 0.01) << why;
                    EXPECT_NEAR(below.x, 54, 2) << why << ": no indent";
                }
                EXPECT_EQ(capitals, std::size(letters));
            }
}

TEST(Capital, OpensAnyParagraph)
{
    struct Case {
        std::string_view why, body, words;
    };
    constexpr Case cases[] = {
        { "a lone letter", "text(\"I\")", "I" },
        { "fewer words than fit", "text(\"Oh, no.\")", "O|h, no." },
        { "a note beside the capital", "text(\"So it was\") + footnote[#text(\"Or not.\")] + text(\" said.\")", "S|o it was|1| said.|1|Or not." },
        { "a forced line end", "text(\"Once\") + linebreak() + text(\"more\")", "O|nce|more" },
        { "no letter at all", "text(\"“…”\")", "“…”" },
        { "only a link", "link(\"https://example.org\")[#(text(\"Here\"))]", "Here" },
    };
    for (auto const& [why, body, words] : cases) {
        auto const document = compiled(book("TeX Gyre Pagella", "#vn-cap[#dropcap(height: 3, gap: 5pt, font: display)[#(" + std::string(body) + ")]]"));
        std::string found;
        for (auto const& page : document.pages)
            for (auto const& word : words_on(page))
                found += (found.empty() ? "" : "|") + word.text;
        EXPECT_EQ(found, words) << why;
    }
}

}
