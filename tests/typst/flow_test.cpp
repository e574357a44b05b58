#include "typst/layout/flow.hpp"

#include "tests/typst/page_words.hpp"
#include "typst/layout/frames.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <sstream>

// Lines of hand: each is 10 points high, with 2 points of leading and 6 between paragraphs, on pages that hold 100.
namespace folvane::typst {

namespace {

constexpr auto paragraph_space = SoftSpace { SoftSpace::Kind::Paragraph, 6 };

SoftSpace own(double size) { return { SoftSpace::Kind::Own, size }; }

std::shared_ptr<Frame const> words(std::string text)
{
    auto frame = Frame { { 50, 10 } };
    frame.items.push_back({ { 0, 7.5 }, TextItem { .text = std::move(text), .font = {}, .size = 10, .glyphs = { Glyph {} } } });
    return std::make_shared<Frame const>(std::move(frame));
}

Child lines(std::string_view names, bool orphans = true, bool widows = true)
{
    auto broken = std::make_shared<TextLines>();
    for (auto const name : names)
        broken->push_back({ .frame = words({ name }), .above = 7.5, .below = 2.5 });
    auto paragraph = std::make_shared<Paragraph>();
    return { TextChild { .paragraph = paragraph, .width = 50, .leading = 2, .keep_first_two = !orphans, .keep_last_two = !widows, .above = paragraph_space, .below = paragraph_space, .lines = broken } };
}

// A capital begins a line of the poem; the small letters behind it are what has turned over.
Child poem(std::string_view names)
{
    auto child = lines(names);
    auto& text = std::get<TextChild>(child.kind);
    auto broken = std::make_shared<TextLines>(*text.lines);
    for (std::size_t i = 1; i < names.size(); ++i)
        broken->at(i).begins_anew = names[i] < 'a';
    text.lines = broken;
    return child;
}

Child with_note(Child text, Child note)
{
    auto& child = std::get<TextChild>(text.kind);
    auto broken = std::make_shared<TextLines>(*child.lines);
    broken->back().anchors.push_back({ child.riders.size(), 50 });
    child.lines = broken;
    child.riders.push_back({ child.riders.size(), NoteCall { std::make_shared<Note>(Note { { std::move(note) } }) } });
    return text;
}
Child with_note(Child text, std::string_view note) { return with_note(std::move(text), lines(note)); }

Child space(double height) { return { SpaceChild { height } }; }
Child share() { return { ShareChild { 1 } }; }
Child close() { return { CloseChild {} }; }
Child block(OpenChild open = { .above = paragraph_space, .below = paragraph_space }) { return { std::move(open) }; }
Child mark(std::string label) { return { RiderChild { std::make_shared<Mark const>(Mark { MarkKind::Element, {}, std::move(label) }) } }; }

// Each page as “a0 b12”: what stands there, and how far down it begins.
void write(Frame const& frame, double y, std::ostream& out)
{
    auto rounded = [](double value) { return std::round(value * 100) / 100; };
    for (auto const& item : frame.items)
        if (auto const* group = std::get_if<Group>(&item.kind))
            write(*group->frame, y + item.at.y, out);
        else if (auto const* text = std::get_if<TextItem>(&item.kind))
            out << " " << text->text << rounded(y + item.at.y - 7.5);
        else if (auto const* element = std::get_if<MarkItem>(&item.kind))
            out << " <" << element->mark->label << ">" << rounded(y + item.at.y);
        else
            out << " -" << rounded(y + item.at.y);
}

std::string dealt(Children const& children, double height = 100)
{
    std::ostringstream out;
    CrampedPages cramped;
    for (auto const& page : deal_out(children, { { 50, height }, 10 }, {}, cramped)) {
        write(*page.frame, 0, out);
        out << " |";
    }
    auto const text = out.str();
    return text.substr(1, text.size() - 3);
}

// A paragraph on a grid of 12 points, without widows and orphans unless it may have them.
Child prose(std::string_view names, Variants const* variants = nullptr, bool orphans = false)
{
    auto child = lines(names, orphans, false);
    auto& text = std::get<TextChild>(child.kind);
    text.above.size = text.below.size = 2;
    text.variants = variants;
    return child;
}

Child picture(int lines)
{
    auto frame = Frame { { 50, 12.0 * lines - 2 } };
    for (auto line = 0; line < lines; ++line)
        frame.items.push_back({ { 0, 12.0 * line }, Group { words("P") } });
    auto const space = SoftSpace { SoftSpace::Kind::Paragraph, 2 };
    return { FrameChild { std::make_shared<Frame const>(std::move(frame)), 0, space, space } };
}

Child ending_full(Child text)
{
    auto& child = std::get<TextChild>(text.kind);
    auto broken = std::make_shared<TextLines>(*child.lines);
    broken->back().width = child.width;
    child.lines = broken;
    return text;
}

Child centred(std::string_view names)
{
    auto child = prose(names);
    std::get<TextChild>(child.kind).paragraph->alignment = Side::Center;
    return child;
}

Child apart(std::string_view names) // by an empty line from others
{
    auto child = prose(names);
    auto& text = std::get<TextChild>(child.kind);
    text.above.size = text.below.size = 14;
    return child;
}

Child stanza(std::string_view names) // lines that are too long would turn over
{
    auto child = apart(names);
    auto& text = std::get<TextChild>(child.kind);
    text.paragraph->hanging_indent = 10;
    text.lines = std::get<TextChild>(poem(names).kind).lines;
    return child;
}

Child divided_at(std::size_t line, Child text)
{
    auto& child = std::get<TextChild>(text.kind);
    auto broken = std::make_shared<TextLines>(*child.lines);
    broken->at(line).divided = true;
    child.lines = broken;
    return text;
}

// The lines of each page, of six at most, with “_” for an empty one above others. Those of a variant are all “+” or “-”.
std::string on_grid(Children const& children, Hand first_page)
{
    auto const set_variant = [](TextChild const& text, int more_lines) {
        return std::get<TextChild>(lines(std::string(text.lines->size() + more_lines, more_lines > 0 ? '+' : '-')).kind).lines;
    };
    std::string pages;
    CrampedPages cramped;
    for (auto const& page : deal_out(children, { .size = { 50, 70 }, .grid = { { 12, 2 } } }, { 0, first_page }, cramped, set_variant)) {
        pages += pages.empty() ? "" : "|";
        auto empty = 0.0;
        for (auto const& run : words_on({ page.frame })) {
            pages += std::string(static_cast<std::size_t>(std::max(0.0, (run.y - 7.5 - empty) / 12 + 0.01)), '_') + run.text;
            empty = run.y + 4.5;
        }
    }
    return pages;
}

}

TEST(Flow, MergesTheSpacesOfNeighbours)
{
    struct Case {
        std::string_view why;
        Children children;
        std::string_view places;
    };
    Case const cases[] = {
        { "two paragraphs", { lines("ab"), lines("c") }, "a0 b12 c28" },
        { "a block's own space beats that of the paragraph, even when it is smaller",
            { lines("a"), block({ .above = own(1), .below = own(3) }), lines("b"), close(), lines("c") }, "a0 b11 c24" },
        { "of two own spaces the larger counts",
            { block({ .above = own(1), .below = own(3) }), lines("a"), close(), block({ .above = own(9), .below = own(3) }), lines("b"), close() }, "a0 b19" },
        { "a strong space comes on top and doesn't keep the others apart", { lines("a"), space(20), lines("b") }, "a0 b36" },
        { "and stays at the head, where soft ones vanish", { space(20), block({ .above = own(9) }), lines("a"), close() }, "a20" },
        { "soft spaces vanish beside a share", { lines("a"), share(), lines("b"), lines("c") }, "a0 b74 c90" },
        { "an empty block of fixed height replaces the space it sits in",
            { lines("a"), block({ .height = 12, .above = own(0), .below = own(0) }), close(), lines("b") }, "a0 b22" },
        { "the spaces of what a block holds end at its edges",
            { lines("a"), block(), block({ .above = own(30), .below = own(30) }), lines("b"), close(), close(), lines("c") }, "a0 b16 c32" },
        { "a block's inner room is no space between blocks",
            { lines("a"), block({ .top = 3, .bottom = 4, .above = own(1), .below = own(1) }), lines("b"), close(), lines("c") }, "a0 b14 c29" },
    };
    for (auto const& [why, children, places] : cases)
        EXPECT_EQ(dealt(children), places) << why;
}

TEST(Flow, EndsPagesWhereLittleIsTornApart)
{
    auto heading = OpenChild { .above = own(0), .below = own(2), .sticky = true };
    auto title = OpenChild { .above = own(0), .below = own(2), .breakable = false, .sticky = true };
    auto wrapped = OpenChild { .above = paragraph_space, .below = paragraph_space };
    auto whole = OpenChild { .above = own(6), .below = own(6), .breakable = false };
    struct Case {
        std::string_view why;
        Children children;
        std::string_view places;
    };
    Case const cases[] = {
        { "a page holds what fits", { lines("abcdefghij") }, "a0 b12 c24 d36 e48 f60 g72 h84 | i0 j12" },
        { "ten times a hundredth is forgiven", { space(6.09), lines("abcdefgh") }, "a6.09 b18.09 c30.09 d42.09 e54.09 f66.09 g78.09 h90.09" },
        { "a widow draws a line with her", { lines("abcdefghi", true, false) }, "a0 b12 c24 d36 e48 f60 g72 | h0 i12" },
        { "an orphan moves on", { space(78), lines("abc", false, true) }, "a78 b90 | c0" },
        { "or doesn't fit at all", { lines("a"), space(66), lines("bcd", false, true) }, "a0 | b0 c12 d24" },
        { "three lines and both rules: all together", { lines("a"), space(60), lines("bcd", false, false) }, "a0 | b0 c12 d24" },
        { "without a better place the rule gives way", { lines("abc", false, false) }, "a0 b12 | c0" },
        { "no line of a poem is torn", { space(66), poem("ABCcD") }, "A66 B78 | C0 c12 D24" },
        { "and none of a stanza stands alone", { space(66), poem("ABCD") }, "A66 B78 | C0 D12" },
        { "a heading stays with its text, also inside other blocks",
            { lines("a"), space(62), block(wrapped), block(heading), lines("H"), close(), close(), lines("b") }, "a0 | H0 b16" },
        { "an empty line above a heading stays away from the head of a page",
            { lines("a"), space(50), block({ .height = 22, .above = paragraph_space, .below = paragraph_space, .line = 12 }), block(heading), lines("H"), close(), close(), lines("bc", false) }, "a0 | H0 b16 c28" },
        { "a block of fixed height takes the space at its head along",
            { lines("a"), space(50), block({ .height = 30, .above = paragraph_space, .below = paragraph_space }), space(4), block(heading), lines("H"), close(), close(), lines("b") }, "a0 | H20 b36" },
        { "a line alone below it is no text yet",
            { lines("a"), space(38), block(title), lines("H"), close(), lines("b"), lines("c"), lines("d"), lines("e") }, "a0 | H0 b12 c28 d44 e60" },
        { "unless the next heading follows", { lines("a"), space(38), block(title), lines("H"), close(), lines("b"), block(title), lines("I"), close(), lines("cd") }, "a0 H48 b60 | I0 c12 d24" },
        { "a block that doesn't break moves on", { lines("a"), space(60), block(whole), lines("b"), lines("c"), close(), lines("d") }, "a0 | b0 c16 d32" },
        { "unless no page can hold it", { lines("a"), block(whole), lines("bcdefghijk"), close() }, "a0 b16 c28 d40 e52 f64 g76 h88 | i0 j12 k24" },
        { "a strong space is used up at the foot", { lines("a"), space(200), lines("b"), lines("c") }, "a0 | b0 c16" },
        { "the gap before a paragraph doesn't go on overleaf",
            { lines("a"), space(70), block({ .height = 40, .above = own(0), .below = own(0) }), close(), lines("b") }, "a0 | b0" },
        { "a mark goes along with what follows it", { lines("a"), space(80), mark("x"), lines("b") }, "a0 | <x>0 b0" },
        { "but stays where a strong space begins", { lines("a"), mark("x"), space(90), lines("b") }, "a0 <x>10 | b0" },
    };
    for (auto const& [why, children, places] : cases)
        EXPECT_EQ(dealt(children, why.starts_with("without") ? 24 : 100), places) << why;
}

TEST(Flow, ChoosesThePageEndsOfARunOnAGridTogether)
{
    Variants const longer { .longer = Variant { 0.1 } }, shorter { .shorter = Variant { 0.1 } }, worse { .longer = Variant { 0.9 } }, in_need { .longer = Variant { 9 } };
    auto const name = block({ .above = own(14), .below = own(2), .sticky = true });
    auto const opening = block({ .height = 10, .above = own(0), .below = own(2) });
    struct Case {
        std::string_view why;
        Children children;
        std::string_view pages;
        Hand first_page = Hand::Left;
    };
    Case const cases[] = {
        { "good pages stay as they come", { prose("aaaa", &longer), prose("bbbbbbbbbbb", &shorter) }, "aaaabb|bbbbbb|bbb" },
        { "a paragraph runs a line longer", { prose("aaaaa", &longer), prose("bbbbbbbbb") }, "++++++|bbbbbb|bbb" },
        { "or shorter", { prose("aaaaa", &shorter), prose("bbbbbbbbbbb") }, "----bb|bbbbbb|bbb" },
        { "the one that suffers least", { prose("aa", &worse), prose("bbb", &longer), prose("ccccccccc") }, "aa++++|cccccc|ccc" },
        { "also one that goes on overleaf", { prose("aaaaaaaaaaa", &longer), prose("bbb") }, "++++++|++++++|bbb" },
        { "else both pages end a line short", { prose("aaaaa"), prose("bbbbbbbb") }, "aaaaa|bbbbb|bbb" },
        { "or three, in need", { prose("aaa"), block({ .above = own(14), .below = own(2) }), prose("bbb"), close(), prose("cc"), prose("ddd") }, "aaa|bbb|ccddd" },
        { "which pages face each other depends on the first", { prose("aaaaaa"), prose("bbbbb"), prose("cccccccc") }, "aaaaaa|bbbbb|ccccc|ccc", Hand::Right },
        { "or the text begins lower below its title",
            { opening, lines("T"), close(), prose("aa"), prose("bb"), prose("cc"), prose("dd"), prose("ee"), prose("fff") }, "T_aabb|ccddee|fff" },
        { "but not that of a single page, which ends where it ends", { opening, lines("T"), close(), prose("aa"), prose("bb") }, "Taabb", Hand::Right },
        { "nor for the sake of a picture: what it leaves free stays at the foot", { opening, lines("T"), close(), prose("aa"), picture(4), prose("bb") }, "Taa|PPPPbb", Hand::Right },
        { "even alone below its title", { opening, lines("T"), close(), picture(6), prose("bb") }, "T|PPPPPP|bb", Hand::Right },
        { "or of a stanza", { opening, lines("T"), close(), block(), stanza("ABC"), stanza("DEF"), close() }, "TABC|DEF", Hand::Right },
        { "or that of the contents, for the last page", { space(12), prose("T"), space(12), prose("a"), prose("b"), prose("c"), prose("d") }, "_T__ab|cd", Hand::Right },
        { "there is a line more of white above a quotation",
            { prose("aa"), block({ .above = own(14), .below = own(14) }), prose("qq"), close(), prose("bbb"), prose("ccc"), prose("ddd") }, "aa__qq|bbbccc|ddd" },
        { "or between paragraphs that stand apart", { apart("aa"), apart("bb"), apart("cc"), apart("ddd"), apart("eee") }, "aa__bb|cc_ddd|eee" },
        { "but not between the lines of a poem", { apart("a"), apart("b"), apart("c"), apart("d"), apart("e"), apart("f"), apart("g") }, "a_b_c|d_e_f|g" },
        { "nor below a heading", { block({ .above = own(14), .below = own(14), .sticky = true }), prose("h"), close(), prose("bbb"), prose("ccc"), prose("ddd"), prose("eee") }, "h_bbb|cccddd|eee" },
        { "nor above the names in a play", { name, prose("N"), close(), prose("a"), name, prose("N"), close(), prose("b"), name, prose("N"), close(), prose("cccccccc") }, "Na_Nb|Nccccc|ccc", Hand::Right },
        { "pictures that stay with their captions make no play",
            { name, picture(1), close(), prose("a"), name, picture(1), close(), prose("b"), name, picture(1), close(), prose("cccccccc") }, "Pa__Pb|Pccccc|ccc", Hand::Right },
        { "nor around what happens on the stage", { prose("aa"), block({ .above = own(14), .below = own(14) }), centred("q"), close(), prose("bb"), prose("ccc"), prose("ddd") }, "aa_q|bbccc|ddd" },
        { "nor between stanzas", { block(), apart("aa"), apart("bb"), close(), prose("ccc"), prose("ddd"), prose("eee") }, "aa_bb|cccddd|eee" },
        { "the mark of a scene break at the foot counts as a line", { prose("aaa"), prose("bbb", &shorter), space(12), prose("ccc"), prose("ddd"), prose("eee") }, "aaa--|cccddd|eee" },
        { "higher up nobody would see it", { prose("aaaa", &in_need), space(12), prose("bbb") }, "+++++|bbb" },
        { "the last page gets its two lines", { prose("aa", &longer), prose("bbbbbbbbb"), prose("c"), prose("d") }, "+++bbb|bbbbbb|cd" },
        { "an orphan is avoided where it is allowed", { prose("aaaaa", &longer), prose("bbbbbbbbb", nullptr, true) }, "++++++|bbbbbb|bbb" },
        { "no word is divided as the leaf turns", { prose("aaa", &longer), divided_at(8, prose(std::string(17, 'b'))) }, "++++bb|bbbbbb|bbbbbb|bbb" },
        { "nobody takes a paragraph without an indent for the end of the one before",
            { prose("aaaa", &longer), ending_full(prose("bb")), prose("cccccc") }, "+++++|bbccc|ccc" },
        { "no single line stands above a scene break",
            { prose("aa", &longer), prose("bbb"), prose("c"), prose("d"), space(12), prose("eeeeee") }, "+++bbb|cd_eee|eee" },
        { "nor below one", { prose("aaaa", &longer), space(12), prose("b"), prose("cccccccc") }, "+++++|bccccc|ccc" },
        { "nor the last line of a letter at the head",
            { block({ .above = own(14), .below = own(14) }), prose("aaa"), prose("bbb", &shorter), prose("s"), close(), prose("cccccccccccc") }, "aaa--s|cccccc|cccccc" },
        { "a text below a heading that just fills its page stays whole",
            { block({ .height = 34, .above = own(2), .below = own(2), .line = 12 }), name, prose("H"), close(), close(), prose("bbbb") }, "_Hbbbb", Hand::Right },
        { "a page with notes ends at the foot", { with_note(prose("aaa"), "x"), prose("bbbbb", &longer), prose("ccccccccc") }, "aaa__x|++++++|cccccc|ccc" },
        { "a long note goes on overleaf, with text above both its parts", { with_note(prose("aa"), "uvwx"), prose("bbbbbb") }, "aa__uv|bb__wx|bbbb" },
        { "or the text begins lower, lest the note's end stands alone",
            { opening, lines("T"), close(), prose("b"), with_note(prose("a"), "uvw") }, "T___b|a__uvw", Hand::Right },
        { "so does a pair of them, and the title keeps its text",
            { opening, lines("T"), close(), with_note(with_note(prose("aa"), "uvwxyz"), "UVWXYZ"), prose("bbbbbb", nullptr, true) }, "Taa__u|__vwxy|_zUVW|b__XYZ|bbbbb", Hand::Right },
        { "and divides no word there", { with_note(prose("a"), divided_at(2, lines("uvwx"))), prose("bbbbbb") }, "a___uv|bb__wx|bbbb" },
        { "behind a row that has to be cut the search goes on",
            { picture(9), prose("aa"), prose("bbbbb", &longer), prose("ccccccccc") }, "PPPPPP|PPPaa|++++++|cccccc|ccc" },
    };
    for (auto const& [why, children, pages, first_page] : cases)
        EXPECT_EQ(on_grid(children, first_page), pages) << why;
}

TEST(Flow, PlacesWhatIsLowerThanItsBlock)
{
    auto fixed = [](SoftSpace space, double height = 30) { return block({ .height = height, .above = space, .below = space }); };
    auto heading = block({ .above = own(5), .below = own(5), .sticky = true });
    struct Case {
        std::string_view why;
        Children children;
        std::string_view places;
    };
    Case const cases[] = {
        { "in the middle", { lines("a"), fixed(own(4)), lines("b"), close(), lines("c") }, "a0 b24 c48" },
        { "a heading stands beside its text", { lines("a"), fixed(own(4)), heading, lines("b"), close(), close(), lines("c") }, "a0 b34 c48" },
        { "an opening at the head", { fixed(own(0)), lines("a"), close(), lines("b") }, "a0 b30" },
        { "as aligned", { fixed(own(4)), { AlignChild { 1 } }, lines("a"), close(), lines("b") }, "a20 b34" },
        { "shares first", { fixed(own(4)), lines("a"), share(), lines("b"), close(), lines("c") }, "a0 b20 c34" },
        { "the foot of the page cuts off what is empty", { lines("a"), space(62), fixed(own(4)), lines("b"), close(), lines("c") }, "a0 b86 | c0" },
        { "what goes on overleaf begins at the head of the block, and its free height follows",
            { lines("a"), space(54), fixed(own(4), 60), lines("bcd"), close(), lines("e") }, "a0 b68 c80 | d0 e40" },
        { "what is too high for its block sticks out", { fixed(own(4), 5), lines("a"), close(), lines("b") }, "a0 b9" },
    };
    for (auto const& [why, children, places] : cases)
        EXPECT_EQ(dealt(children), places) << why;
}

// Above the notes there is room of 10 points and a line, and before each of them 5 more.
TEST(Flow, SetsNotesAtTheFootOfTheirLine)
{
    struct Case {
        std::string_view why;
        Children children;
        std::string_view places;
    };
    Case const cases[] = {
        { "the last line ends at the foot", { with_note(lines("a"), "x"), lines("b") }, "a0 b16 -85 x90" },
        { "two of them", { with_note(lines("a"), "x"), with_note(lines("b"), "y") }, "a0 b16 -70 x75 y90" },
        { "a line moves on when its note finds no room", { lines("a"), space(50), with_note(lines("b"), "x"), lines("c") }, "a0 | b0 c16 -85 x90" },
        { "and when the second of two finds none", { lines("a"), space(40), with_note(with_note(lines("b"), "x"), "y"), lines("c") }, "a0 | b0 c16 -70 x75 y90" },
        { "a long note goes on overleaf and lets no line follow on its own page",
            { lines("a"), space(30), with_note(lines("b"), "uvwx"), lines("c") }, "a0 b46 -73 u78 v90 | c0 -73 w78 x90" },
        { "only the last note of a page is cut: others of its line begin behind the rest",
            { space(30), with_note(with_note(lines("a"), "uvwx"), "yz"), lines("c") }, "a30 -61 u66 v78 w90 | c0 -58 x63 y78 z90" },
    };
    for (auto const& [why, children, places] : cases)
        EXPECT_EQ(dealt(children), places) << why;

    EXPECT_EQ(dealt({ space(20), with_note(lines("a"), lines("tuvwx", true, false)) }), "a20 -61 t66 u78 v90 | -73 w78 x90") << "no line of a note stands alone overleaf";

    auto const longest = dealt({ with_note(lines("a"), "bcdefghijklmnopqrstuvw"), lines("x") });
    for (auto letter = 'a'; letter <= 'x'; ++letter)
        EXPECT_EQ(std::ranges::count(longest, letter), 1) << "a note of three pages holds each line once: " << longest;
}

}
