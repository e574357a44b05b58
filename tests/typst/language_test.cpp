// What a source gives when it is read and run, as the short text of its content.
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"
#include "typst/eval/evaluate.hpp"

#include <gtest/gtest.h>

#include <algorithm>

namespace folvane::typst {

namespace {

// Gives one string either way: the printed content, or, when the evaluation fails, a line for each
// mistake with its line number, the piece of source it points at and its message. So a failure can
// be expected in the same way as content.
std::string run(std::string source, std::map<std::string, std::string, std::less<>> files = {})
{
    // Both arguments are moved away here, so from now on the source is read back through
    // world.main().
    SmallWorld const world(std::move(source), std::move(files));
    auto const content = evaluate(world);
    if (content)
        return printed(*content);
    std::string mistakes;
    for (auto const& mistake : content.error()) {
        auto const line = 1 + std::ranges::count(world.main().substr(0, mistake.span.begin), '\n');
        // The span runs up to its end without including it, and an empty one is shown as “”. It
        // may begin no further than the end of the main source, as substr throws beyond that.
        auto const place = std::string(world.main().substr(mistake.span.begin, mistake.span.end - mistake.span.begin));
        mistakes += (mistakes.empty() ? "" : "\n") + std::to_string(line) + " “" + place + "” " + mistake.message;
    }
    return mistakes;
}

struct Case {
    std::string source, result;
};

// A row that fails doesn't keep the later ones from running, and it shows its source in the
// report. No row here has other files to import.
void expect_all(std::initializer_list<Case> cases)
{
    for (auto const& [source, result] : cases)
        EXPECT_EQ(run(source), result) << source;
}

}

TEST(Language, ReadsMarkup)
{
    // Signs like *, _, $ and ` stay plain letters here. One line break is a space, and several are
    // one parbreak, also when written with \r\n. A comment ends before its line break, which still
    // gives a space. A label goes to the element before it, even across a space, so the space then
    // stands behind both. In a path, “.” is dropped and “..” takes away the folder before it:
    // figs/./a/../b.png becomes /figs/b.png.
    expect_all({
        { "#(text(\"One \") + emph(text(\"two\")))", "text(\"One \") + emph(text(\"two\"))" },
        { "a b\nc\n\n\nd", "text(\"a\") + space + text(\"b\") + space + text(\"c\") + parbreak + text(\"d\")" },
        { "a\r\n\r\nb", "text(\"a\") + parbreak + text(\"b\")" },
        { "x // y\nz", "text(\"x\") + space + text(\"z\")" },
        { "*a* _b_ - $c$ `d` “e” https://f", "text(\"*a*\") + space + text(\"_b_\") + space + text(\"-\") + space + text(\"$c$\") + space + text(\"`d`\") + space + text(\"“e”\") + space + text(\"https://f\")" },
        { "\\#1\\\\[b]", "text(\"#1\\\\[b]\")" },
        { "#text(\"ISBN 1\")\\ \n#text(\"c\")", "text(\"ISBN 1\") + linebreak() + text(\"c\")" },
        { "#metadata(\"a\") <vn-starts>\n#metadata(none)<b>#metadata(1) #label(\"a>b\")", "metadata(\"a\") <vn-starts> + space + metadata(none) <b> + metadata(1) <a>b> + space" },
        { "#\"الجزء\"#5#()#none#{}", "text(\"الجزء\") + text(\"5\")" },
        { "#\"a \\\"b\\\" \\\\ \\n \\# \\u{e9}\"", "text(\"a \\\"b\\\" \\\\ \\n # é\")" },
        { "#box(width: 1pt)[#box[a]]b", "box(width: 1pt, box(text(\"a\"))) + text(\"b\")" },
        { "#image(\"figs/./a/../b.png\", width: 80%)", "image(\"/figs/b.png\", width: 80%, fit: \"cover\")" },
        { "#let a = [x];y#a.", "text(\"y\") + text(\"x\") + text(\".\")" },
    });
}

TEST(Language, CalculatesWithValues)
{
    // A length divided by a length is a plain number: (64 - 10.8) / 15.768 is about 3.37, less
    // 0.01 is 3.36, and the ceiling is 4. Sums are worked out from left to right, which shows
    // where a call changes its dictionary: at gives 33, remove gives 2 and leaves 39 of the 40
    // entries, so len adds 39 and the sum is 74. Letters as numbers go on after z with two of
    // them: 28 is 26 + 2, hence “ab”.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "1 + 2 * 3 - 4 / 8", "6.5" },
        { "1.4600 * 10.8pt", "15.768pt" },
        { "-0.25 * 10pt", "-2.5pt" },
        { "15.768pt / 1.46", "10.8pt" },
        { "15.768pt / 10.8pt", "1.46" },
        { "2 * 15pt - 10pt", "20pt" },
        { "26% - 1em", "26% + -1em" },
        { "25% * 14%", "3.5%" },
        { "0.440em + 3pt", "3pt + 0.44em" },
        { "0.5pt + luma(96%)", "0.5pt + luma(96%)" },
        { "top + left", "left + top" },
        { "(1,) * 3 + (2,)", "(1, 1, 1, 2)" },
        { "(n: 1, \"7\": 12.00)", "(n: 1, 7: 12)" },
        { "\"7\" in (\"7\": 1) and not (\"8\" in (\"7\": 1))", "true" },
        { "1 not in (1, 2) or 1 == 1.0", "true" },
        { "calc.max(0, calc.ceil((64pt - 10.8pt) / 15.768pt - 0.01))", "4" },
        { "if 1 < 2 and 2pt <= 2pt { \"a\" } else { \"b\" }", "a" },
        { "rgb(\"#abc\") == rgb(170, 187, 204)", "true" },
        { "cmyk(0.0%, 23.2%, 55.8%, 45.9%)", "cmyk(0%, 23.2%, 55.8%, 45.9%)" },
        { "numbering(\"i\", 14) + numbering(\"I\", 1) + numbering(\"a\", 28) + numbering(\"(1)\", ..(9,))", "xivIab(9)" },
        { "str(5) + str(<a-b>) + upper(\"straße\")", "5a-bSTRASSE" },
        { "{ let pages = (:); for m in (3, 5) { pages.insert(str(m), true) }; pages }", "(3: true, 5: true)" },
        { "{ let (a, b) = (1, 2); let n = 0; while n < 9 { n += a; if n == 4 { break } }; n * b }", "8" },
        { "{ let long = (:); let n = 0; while n < 40 { long.insert(str(n), n); n += 1 }; long.at(\"33\") + long.remove(\"2\") + long.len() }", "74" },
        { "(3, 4).map(n => n * 2).rev().enumerate()", "((0, 8), (1, 6))" },
        { "(1, 2, 3).slice(1).sum() + (\"a\", \"b\").join(\"-\").len()", "8" },
        { "(a: 1).at(\"b\", default: \"none\") + (4, 5).last(default: \"\")", "Folvane can't add the number 5 to the text “none”." },
        { "\"“Once\".clusters().first() + \"été\".last() + \"a b\".split(\" \").at(-1) + \"abc\".slice(1, 2)", "“ébb" },
        { "\"a“b\".match(regex(\"[\\p{Pi}\\p{Ps}]\")).start", "1" },
        { "(type(26% - 1em) == relative, type(3) == int, type([]) == content, (26% - 1em).ratio)", "(true, true, true, 26%)" },
    };
    for (auto const& [code, result] : cases) {
        auto const shown = run("#(" + std::string(code) + ")");
        // A value must match as a whole. For a mistake only the message behind the quoted place is
        // compared, so a row can hold the bare sentence.
        EXPECT_TRUE(shown == "text(\"" + std::string(result) + "\")" || shown.ends_with("” " + std::string(result))) << code << " gives " << shown;
    }
}

TEST(Language, JoinsAndReturns)
{
    // What a block's statements give is joined, and none adds nothing; a return with a value drops
    // what was joined before it, as with [lost]. In f(1, 7, 8, d: "x", b: 3, 9) the last plain
    // value goes to c, so rest keeps 7 and 8 and the named d: “1”, “3”, “2”, “x” and “9” make
    // 132x9. A function keeps the x that it saw when it was made. A set rule wraps all that
    // follows it, up to the end of its bracket.
    expect_all({
        { "#{ let a = 1; text(\"x\"); none; \"y\"; [z] }", "text(\"x\") + text(\"y\") + text(\"z\")" },
        { "#let f(n) = { if n == 0 { return none }; \"a\"; f(n - 1) }\n#f(3)", "space + text(\"aaa\")" },
        { "#let f(n) = { [lost]; for k in (1, 2, 3) { if k == n { return str(k) } } }\n#f(2)", "space + text(\"2\")" },
        { "#let f(a, b: 2, ..rest, c) = str(a) + str(b) + str(rest.pos().len()) + rest.named().at(\"d\") + str(c)\n#f(1, 7, 8, d: \"x\", b: 3, 9)", "space + text(\"132x9\")" },
        { "#let x = 1\n#let f() = x\n#let x = 2\n#f()", "space + text(\"1\")" },
        { "#let f(body) = emph(body)\n#f[a][b]", "2 “[b]” “f” doesn't know what to do with content." },
        { "a#set text(size: 0.94em, )\nb#[#set align(center)\nc]d", "text(\"a\") + text(size: 0.94em, space + text(\"b\") + set align(center) in [space + text(\"c\")] + text(\"d\"))" },
        { "#show link: set text(fill: luma(0))\n#link(<a>)[b]", "show link in [space + link(<a>, text(\"b\"))]" },
    });
}

TEST(Language, ImportsNamesFromFilesBesideTheImportingOne)
{
    // Paths are looked up from the root, so the keys begin with “/”. The import in a.typ starts
    // from its own folder: ../lib/./b.typ beside /lib/a.typ is /lib/b.typ.
    std::map<std::string, std::string, std::less<>> const files = {
        { "/lib/a.typ", "#import \"../lib/./b.typ\": twice\r\n#let four = twice(2)\r\n" },
        { "/lib/b.typ", "#let twice(n) = 2 * n" },
        { "/lib/self.typ", "#import \"self.typ\": x" },
        { "/lib/broken.typ", "#let x = (" },
    };
    EXPECT_EQ(run("#import \"/lib/a.typ\": four\n#four", files), "space + text(\"4\")");
    EXPECT_EQ(run("#import \"lib/c.typ\": x", files), "1 “\"lib/c.typ\"” The file “/lib/c.typ” is missing.");
    EXPECT_EQ(run("#import \"lib/b.typ\": x", files), "1 “\"lib/b.typ\"” The file “/lib/b.typ” has nothing called “x”.");
    // The mistake lies in another file, so there is nothing in the main source to quote: the place
    // is empty, and the message has to name the file.
    EXPECT_EQ(run("#import \"lib/self.typ\": x", files), "1 “” The file “/lib/self.typ” imports itself.");
    EXPECT_EQ(run("#import \"lib/broken.typ\": x", files), "1 “” In the file “/lib/broken.typ”: This “(” is never closed.");
}

TEST(Language, ReportsEachMistakeInTheSyntaxWithItsPlace)
{
    EXPECT_EQ(run(R"(#set page(width: 5.5inch, height: 8in)
#let a = 1 +
#let b = (1, 2
  3)
#text("fine")
#block(width: 100%)[
  #let = 4
  fine
]
#if a { b
#let c = 5 6
# d
)"),
        "1 “5.5inch” “5.5inch” has an unknown unit. Lengths are written like 5.5in, 10mm, 12pt or 1.5em.\n"
        "2 “+” A value is missing after “+”.\n"
        "4 “3” A comma or “)” is missing before “3”.\n"
        "7 “=” This needs a name before “=”.\n"
        "10 “{” This “{” is never closed.\n"
        "11 “6” After this instruction its line must end, but “6” follows.\n"
        "12 “#” After “#” must come a name, an instruction or a bracket.");
    // What is never closed is reported where it opens, and only the opening sign is quoted, not
    // all the text behind it.
    EXPECT_EQ(run("#text(\"a"), "1 “\"” This text has no closing quotation mark.");
    EXPECT_EQ(run("#text[a"), "1 “[” This “[” is never closed.");
}

TEST(Language, SaysInSentencesWhatIsWrong)
{
    // The place is the one value to blame where there is one, such as the second length given to
    // v, and otherwise the whole call, as with image(). Lengths are told in points whatever unit
    // they were written in, so 1in appears as 72pt.
    expect_all({
        { "#set page(width: \"wide\")", "1 “\"wide\"” The width of the page must be a length such as 5.5in, not the text “wide”." },
        { "#set page(margin: (top: 1in, inner: 1in))", "1 “(top: 1in, inner: 1in)” The margin of the page must be a length such as 0.75in, or one for each of top, bottom, inside and outside, not the dictionary (top: 72pt, inner: 72pt)." },
        { "#set text(fill: rgb(\"red\"))", "1 “rgb(\"red\")” “red” is no colour. Colours are written like #8a6a3d." },
        { "#text(colour: luma(0))[a]", "1 “luma(0)” The text has no setting “colour”." },
        { "#image()", "1 “image()” A picture needs its source: a text in quotation marks." },
        { "#v(1em, 2em)", "1 “2em” The length 2em is one value too many for vertical space." },
        { "#text(font: body-fnt, \"a\")", "1 “body-fnt” The name “body-fnt” is unknown here." },
        { "#(1pt + \"a\")", "1 “1pt + \"a\"” Folvane can't add the text “a” to the length 1pt." },
        { "#(1 / 0)", "1 “1 / 0” Nothing can be divided by zero, as the number 1 is here." },
        { "#here()", "1 “here()” “here” is only known inside “context”." },
        { "#set list(indent: 1em)", "1 “set list(indent: 1em)” Folvane has no settings for the function list yet." },
        { "#let f(n) = f(n + 1)\n#f(0)", "1 “f(n + 1)” More than 80 calls lie one in another here. Does a function call itself for ever?" },
        { "#while true { }", "1 “while true { }” This loop seems to go on for ever." },
    });
}

TEST(Language, SurvivesWhatIsNestedTooDeeplyOrVeryLong)
{
    auto const repeated = [](std::string_view text, int times) {
        std::string all;
        for (int i = 0; i < times; ++i)
            all += text;
        return all;
    };
    // Each opening is a different way to go one level deeper. All of them must end in a message
    // before the depth uses up the stack. Only the end of the result is compared, whatever place
    // is quoted before it.
    for (std::string_view opening : { "(", "{", "[#", "-", "not ", "a => ", "if ", "f(" })
        EXPECT_TRUE(run("#(" + repeated(opening, 100'000)).ends_with("Too much is nested one in another here.")) << opening;
    // These calls stand side by side in the source, but each one calls the result of the one
    // before, so a limit of their own must stop them.
    EXPECT_TRUE(run("#a" + repeated("()", 100'000)).ends_with("Too many calls follow one another here."));

    // One text and 100,000 additions print with 100,000 plus signs. If each addition held the one
    // before it as a nested part, printing this would go 100,000 levels deep.
    auto const sum = run("#(text(\"a\")" + repeated(" + emph(text(\"b\"))", 100'000) + ")");
    EXPECT_EQ(std::ranges::count(sum, '+'), 100'000) << "one flat sequence";

    // Adding to a variable in a loop must stay flat too. The empty content at the start leaves no
    // part behind, so 3000 parts have 2999 signs between them. The limit on loops has to leave
    // room for these 3000 turns.
    auto const grown = run("#{ let x = []; let n = 0; while n < 3000 { x += [b]; n += 1 }; x }");
    EXPECT_EQ(std::ranges::count(grown, '+'), 2999);

    // This loop never ends by itself, but its content gets one level deeper with each turn, and
    // that limit must be met before the one for loops.
    EXPECT_TRUE(run("#{ let x = []; while true { x = emph(x) } }").ends_with("Too much text is nested one in another here."));
}

TEST(Language, StopsWhatWouldGoOnForEverOnThePage)
{
    // These need the whole way to the pages, so they are compiled and not just evaluated. The 900
    // blocks are nested by a loop that ends, and are stopped only by the limit of 60 containers;
    // the others make themselves anew whenever their inside is asked for.
    constexpr std::pair<std::string_view, std::string_view> cases[] = {
        { "#{ let x = [a]; let n = 0; while n < 900 { x = block(x); n += 1 }; x }", "More than 60 containers lie one in another here." },
        { "#let f() = layout(size => f())\n#f()", "More than 60 containers lie one in another here." },
        { "#let f() = context f()\n#f()", "Too much is nested one in another here. Does this code give itself again?" },
        { "#let f() = context str(measure(f()).width / 1pt)\n#f()", "This measures itself over and over: what it measures asks for its own size." },
        { "#show emph: it => emph(it)\n#emph[a]", "Too much text is nested one in another here." },
    };
    for (auto const& [source, message] : cases) {
        auto const document = compile(SmallWorld(std::string(source)));
        // Without this stop, a source that does compile would have its mistakes read although it
        // has none.
        ASSERT_FALSE(document) << source;
        EXPECT_EQ(document.error()[0].message, message) << source;
    }
}

}
