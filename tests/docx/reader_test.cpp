/*
 * Checks how a .docx archive is read by building WordprocessingML from strings, reading it and
 * comparing a flat text outline of the result. Five tests pass tables of cases to expect_outlines,
 * which packs a body together with the members from side_parts. The other two build archives of
 * their own, for a main part under another name and for input that must be refused. Expected
 * outlines therefore lean on the ids, styles and numberings in side_parts, and a change there can
 * alter cases in several tests. In an outline " / " stands between blocks, while a newline stays
 * within one.
 */
#include "tests/docx/reading.hpp"

#include <gmock/gmock.h>

namespace folvane::import::docx {
namespace {

using namespace word;
using testing::ElementsAre;
using testing::StartsWith;

// The eight-byte PNG signature with no chunks after it, so a member begins like a PNG but holds no
// picture that could be decoded.
std::string const png = "\x89PNG\r\n\x1A\n";

std::string in_run(std::string const& content) { return element("w:r", content); }
// Gives a numbering id but no level; the expected outlines count such paragraphs by the level 0
// definitions in word/numbering.xml.
std::string numbered(std::string const& id) { return "<w:numPr><w:numId w:val='" + id + "'/></w:numPr>"; }
std::string mark(std::string const& kind) { return in_run("<w:fldChar w:fldCharType='" + kind + "'/>"); }
// Leaves the field open after its separator: what the caller appends next is the field's result,
// and the caller must close it with mark("end").
std::string field(std::string const& instruction) { return mark("begin") + in_run(element("w:instrText", instruction)) + mark("separate"); }
// The properties element is written even when empty, and cell("") holds no paragraph at all, which
// is how the table cases get a truly blank cell.
std::string cell(std::string const& blocks, std::string const& properties = "") { return element("w:tc", element("w:tcPr", properties) + blocks); }
std::string row(std::string const& cells) { return element("w:tr", cells); }
std::string head_row(std::string const& cells) { return element("w:tr", "<w:trPr><w:tblHeader/></w:trPr>" + cells); }
std::string table(std::string const& rows) { return element("w:tbl", rows); }
// Inside a paragraph's properties this ends a section at that paragraph; placed last in the body
// it describes the final section.
std::string section(std::string const& type) { return element("w:sectPr", "<w:type w:val='" + type + "'/>"); }
// The id "web" is looked up in the relationships of the part the link stands in, so the same
// fragment leads to a.example from the body and to note.example from a footnote.
std::string link(std::string const& runs) { return element("w:hyperlink r:id='web'", runs); }
// Holds two choices and a fallback, of which one at most may be shown. The word "second" appears
// in no expected outline, so a reader that takes the second choice, or more than one branch, fails
// the case.
std::string choices(std::string const& choice, std::string const& fallback)
{
    return element("mc:AlternateContent", element("mc:Choice", choice) + element("mc:Choice", "<w:t>second</w:t>") + element("mc:Fallback", fallback));
}

// The members that lie beside the main part in the outline cases. They mix ordinary definitions
// with awkward ones: a byte order mark before the styles, a style based on itself, numbering that
// breaks off in an unfinished tag, and a directory entry without content.
Members side_parts()
{
    // The id and the w:name differ on purpose in several styles: "Heading3" is named "heading 5"
    // and must give a fifth-level title, so the name outranks the id.
    auto const styled = [](std::string const& id, std::string const& content) { return element("w:style w:styleId='" + id + "'", content); };
    // Attributes go into the tag as raw text, which lets note 1 have a newline, a tab, double
    // quotes and a ">" inside a quoted value. A search for the first ">" would cut that tag short.
    auto const footnote = [](std::string const& attributes, std::string const& blocks) { return element("w:footnote " + attributes, blocks); };
    // Numberings 1 and 2 share definition "a". Number 1 starts at "+4", so its first item is "4.";
    // number 2 overrides the start with "-3" and its first item is expected as "1.". Number 5
    // spells its counter into "Chapter %1". They stand before the broken tag at the end and must
    // still be usable.
    return {
        { "word/styles.xml",
            "\xEF\xBB\xBF"
                + element("w:styles",
                    styled("Titel1", "<w:name w:val='Heading 1'/>") + styled("Heading3", "<w:name w:val='heading 5'/>") + styled("Deep", "<w:name w:val='heading 7'/>")
                        + styled("Own", "<w:name w:val='Own'/><w:outlineLvl w:val='1'/>") + styled("Zitat", "<w:name w:val='Quotations'/>") + styled("Emphasis", "<w:i/>")
                        + styled("Loud", "<w:basedOn w:val='Emphasis'/><w:b/>") + styled("Round", "<w:basedOn w:val='Round'/>")
                        + styled("Chap", "<w:name w:val='Chap'/><w:basedOn w:val='Titel1'/>") + styled("Inhalt", "<w:name w:val='toc heading'/><w:basedOn w:val='Titel1'/><w:outlineLvl w:val='9'/>")
                        + styled("Heading", "<w:name w:val='heading'/>") + styled("Title", "<w:name w:val='title'/><w:basedOn w:val='Heading'/>")
                        + styled("Items", "<w:name w:val='list bullet'/>") + styled("Steps", "<w:name w:val='list number'/><w:numPr><w:numId w:val='1'/></w:numPr>")
                        + styled("Secret", "<w:vanish/>") + styled("Counted", "<w:name w:val='heading 1'/><w:numPr><w:numId w:val='5'/></w:numPr>")) },
        { "word/numbering.xml",
            "<w:numbering><w:abstractNum w:abstractNumId='a'><w:lvl w:ilvl='0'><w:start w:val='+4'/><w:numFmt w:val='decimal'/></w:lvl>"
            "<w:lvl w:ilvl='1'><w:numFmt w:val='bullet'/></w:lvl></w:abstractNum><w:num w:numId='1'><w:abstractNumId w:val='a'/></w:num>"
            "<w:num w:numId='2'><w:abstractNumId w:val='a'/><w:lvlOverride w:ilvl='0'><w:startOverride w:val='-3'/></w:lvlOverride></w:num>"
            "<w:abstractNum w:abstractNumId='b'><w:lvl w:ilvl='0'><w:numFmt w:val='cardinalText'/><w:lvlText w:val='Chapter %1'/></w:lvl></w:abstractNum>"
            "<w:num w:numId='5'><w:abstractNumId w:val='b'/></w:num><broken" },
        { "word/_rels/document.xml.rels",
            relationships({ { "web", "https://a.example/?b&amp;c" }, { "a", "./media/a.png" }, { "root", "/art/b.png" }, { "up", "../art/b.png" }, { "emf", "media/image1.emf" } }) },
        { "word/_rels/footnotes.xml.rels", relationships({ { "web", "https://note.example" }, { "a", "/art/b.png" } }) },
        { "word/footnotes.xml",
            element("w:footnotes",
                footnote("w:id='0' w:type='separator'", line("never")) + "<w:footnote w:id='9'/>" + footnote("\nw:type='normal' x='>'\tw:id=\"1\"", line(" One."))
                    + footnote("w:id='2'", bold_line("Appendix B") + line("***")) + footnote("w:id='3'", paragraph(link(run("See")) + picture("a")) + line("x", numbered("1")))) },
        { "word/endnotes.xml", element("w:endnotes", element("w:endnote w:id='1'", line("The end."))) },
        { "word/media/", "" },
        { "word/media/a.png", png },
        { "word/media/image1.emf", "a metafile" },
        { "art/b.png", png },
    };
}

struct Case {
    // The last test reuses these fields: there body holds the bytes of a whole archive, and
    // outline holds the start of the expected error sentence.
    std::string why, body, outline;
};

// Runs the cases independently: each body gets a fresh archive, so list counters and note numbers
// begin anew, and a failed comparison doesn't stop the cases after it.
void expect_outlines(std::vector<Case> const& cases)
{
    // With no_guesses a bold line stays bold text instead of becoming a title, which is why a bold
    // "Appendix B" is expected with its asterisks.
    for (auto const& [why, body, outline] : cases)
        EXPECT_EQ(outline_of(read_docx(document(body, side_parts()), {}, no_guesses)), outline) << why;
}

// Covers what happens inside a paragraph: neighbouring runs of equal emphasis are joined even if
// they differ in size, and direct properties outrank the character style. "Loud" is bold and takes
// italics from "Emphasis"; with a direct w:i of 0 only the bold remains, giving "**c**".
TEST(WordReader, ReadsRuns)
{
    // The style "Round" names itself as its base, so following bases has to end by itself. A note
    // inside a link splits it in two, since the mark must keep its place between "b" and "c"
    // without becoming part of the link text.
    expect_outlines({
        { "a word in several runs", paragraph(run("Sto", "<w:i/>") + run("rm", "<w:i/><w:sz w:val='20'/>") + run(" off", "<w:b w:val='0'/>")), "*Storm* off" },
        { "the paragraph's mark", line("Plain", "<w:rPr><w:b/></w:rPr>"), "Plain" },
        { "character styles", paragraph(run("a", "<w:rStyle w:val='Loud'/>") + run(" b ", "<w:rStyle w:val='Round'/>") + run("c", "<w:i w:val='0'/><w:rStyle w:val='Loud'/>")),
            "***a*** b **c**" },
        { "old properties", paragraph(run("Now", "<w:rPrChange><w:rPr><w:b/></w:rPr></w:rPrChange>"), element("w:pPrChange", style("Heading1"))), "Now" },
        { "references", line("a &amp; b&#x21; &nbsp;"), "a & b! \\&nbsp;" },
        { "characters that are elements", paragraph(in_run("<w:t>a</w:t><w:noBreakHyphen/><w:t>b</w:t><w:ptab/><w:t>c</w:t><w:softHyphen/><w:t>d</w:t><w:tab/><w:t>e</w:t>")), "a-b cd e" },
        { "a carriage return", paragraph(in_run("<w:t>a</w:t><w:cr/><w:t>b</w:t>")), "a  \nb" },
        { "an equation", paragraph(run("So ") + "<m:oMath><m:r><m:t>x=1</m:t></m:r></m:oMath>"), "So x=1" },
        { "symbols", paragraph(in_run("<w:sym w:font='Symbol' w:char='F061'/><w:sym w:font='Wingdings' w:char='F061'/>")), "α•" },
        { "a link is plain, and what is in it keeps its place", paragraph(link(run("a", "<w:b/>") + in_run("<w:tab/>") + run("b") + note("1") + run("c"))),
            "[a b](https://a.example/?b&c)[^1][c](https://a.example/?b&c) / [^1]: One." },
        { "a link to a bookmark", paragraph(run("See ") + element("w:hyperlink w:anchor='_Ref1'", run("Storm", "<w:i/>"))), "See *Storm*" },
        { "a link to a place on a page", paragraph(element("w:hyperlink r:id='web' w:anchor='end'", run("a"))), "[a](https://a.example/?b&c#end)" },
        { "hidden text", paragraph(run("a") + run("b", "<w:vanish/>") + run("c", "<w:rStyle w:val='Secret'/>") + run("d", "<w:vanish w:val='0'/>")), "ad" },
        { "the prompt of an empty field",
            paragraph(run("Dear ") + element("w:sdt", "<w:sdtPr><w:showingPlcHdr/></w:sdtPr>" + element("w:sdtContent", run("Click here"))) + element("w:sdt", element("w:sdtContent", run("Ann")))), "Dear Ann" },
        { "a reading aid", paragraph(in_run(element("w:ruby", element("w:rt", run("とうきょう")) + element("w:rubyBase", run("東京")))) + run("へ")), "東京(とうきょう)へ" },
        { "nested content controls", element("w:sdt", element("w:sdtContent", paragraph(element("w:sdt", element("w:sdtContent", run("Inside")))))), "Inside" },
        { "an emoji", paragraph(in_run(choices("<w16se:symEx/>", "<w:t>🙂</w:t>"))), "🙂" },
    });
}

// Covers how paragraph properties, styles and breaks decide the kind and the borders of blocks,
// including paragraphs that are merged, dropped or moved.
TEST(WordReader, MakesBlocksOfParagraphs)
{
    auto const page_break = in_run("<w:br w:type='page'/>");
    // The empty paragraph in front must leave no block behind; the box is expected as "Boxed."
    // alone, placed after the paragraph that contains it.
    auto const box = element("w:txbxContent", "<w:p/>" + line("Boxed."));
    // A section's type stands at its end but governs the break before it. In the sections case "c"
    // closes a continuous section, so no break comes between "a" and "b"; "d" closes one whose
    // continuous type is only an old, changed property, so a page break precedes "d". For
    // numbering 5, titles and items share an id but not a count: "a" and "b" are 1 and 2, "c"
    // below the next title is 1 again, and "d" goes on with 2 after plain text.
    expect_outlines({
        { "headings", line("A", style("Titel1")) + line("B", style("Heading3")) + line("C", style("Own")) + line("D", style("Deep")), "# A / ##### B / ## C / D" },
        { "styles based on others", line("A", style("Chap")) + line("B", style("Inhalt")) + line("C", style("Title")), "# A / B / C" },
        { "outline levels", line("A", "<w:outlineLvl w:val='0'/>") + line("B", style("Titel1") + "<w:outlineLvl w:val='9'/>"), "# A / B" },
        { "headings that are a number alone", line("A", style("Counted")) + paragraph("", style("Counted")) + line("Text.") + paragraph("", style("Counted")), "# A / # Chapter Two / Text. / # Chapter Three" },
        { "lists by their styles", line("a", style("Items")) + line("b", style("Items")) + line("c", style("Steps")) + line("So.") + line("d", style("Steps")), "- a\n- b / 4.\n   c / So. / 5. d" },
        { "a quotation", line("Be.", style("Zitat")) + "<w:p/>" + line("— Ann", style("Quote")) + line("On."), "> Be.\n>\n> — Ann / On." },
        { "lists", line("a", numbered("1")) + paragraph("", numbered("1")) + line("b", numbered("1")) + line("So.") + line("c", numbered("2")) + line("d", numbered("7")),
            "4. a\n5. b / So. / 1. c / - d" },
        { "lists begin anew below each title of their numbering",
            line("A", style("Counted")) + line("a", numbered("5")) + line("b", numbered("5")) + line("B", style("Counted")) + line("c", numbered("5")) + line("So.") + line("d", numbered("5")), "# A / 1. a\n2. b / # B / 1. c / So. / 2. d" },
        { "no numbering, and a numbered title", line("a", numbered("0")) + line("B", style("Heading1") + numbered("1")), "a / # B" },
        { "two line breaks", paragraph(in_run("<w:t>a</w:t><w:br/><w:br/><w:t>b</w:t><w:br/><w:br/>")), "a / b" },
        { "page breaks", paragraph(page_break + run("a") + page_break + run("b")), "<!-- page break --> / a b / <!-- page break -->" },
        { "sections, each of which says at its end how it began",
            line("a", "<w:sectPr/>") + line("b") + line("c", section("continuous")) + line("d", element("w:sectPr", element("w:sectPrChange", section("continuous")))) + line("e") + section("continuous"),
            "a / b / c / <!-- page break --> / d / e" },
        { "a section that begins a page and holds no words", line("a", "<w:sectPr/>") + line("", "<w:sectPr/>") + line("b") + section("continuous"), "a / <!-- page break --> / b" },
        { "text follows its rule", paragraph(in_run("<v:rect o:hr='t'/>") + run("On.")), "* * * / On." },
        { "a drop capital", paragraph(run("D", "<w:sz w:val='99'/>"), "<w:framePr w:dropCap='drop'/>") + line("rop", style("Quote")), "> Drop" },
        { "a text box, written twice", paragraph(element("w:r", "<w:rPr><w:i/></w:rPr><w:t>Be</w:t>" + choices(box, box) + "<w:t>fore</w:t>") + run(" it."), style("Heading2")),
            "## *Before* it. / Boxed." },
        { "our own styles", line("Ann: Hi", style("FolvaneMessage")) + line("Bo: Ho", style("FolvaneMessage")) + line("Dear", style("FolvaneWritten")),
            "::: messages / Ann: Hi / Bo: Ho / ::: / ::: written / Dear / :::" },
    });
    // Two elements are called w:tab: the one in a run is a typed character, the one within w:tabs
    // defines a position. The first paragraph has the former and the second the latter, so the
    // count must be 1.
    auto const indented = read_docx(document(paragraph(in_run("<w:tab/>") + run("a")) + line("b", "<w:tabs><w:tab w:pos='1'/></w:tabs>")));
    EXPECT_EQ(indented->report.indents_typed, 1u) << "a tab stop is no typed indent";
}

// Covers the placing of cells: spans and skipped columns must leave blanks so that later cells
// stay under their heads, and short rows are padded to the table's width.
TEST(WordReader, KeepsCellsInTheirColumns)
{
    // Three cells make three columns. In the merged case "d" spans two of them, so a blank follows
    // it and "e" lands in the third; skipping two columns puts the dash there as well.
    auto const abc = cell(line("a")) + cell(line("b")) + cell(line("c"));
    auto const head = head_row(abc);
    // Ends in a newline so that expected rows can be appended directly; the case with a head and
    // no further rows trims it off.
    std::string const written_head = "| a | b | c |\n| --- | --- | --- |\n";
    // A deleted row vanishes, whereas an empty one stays as a row of blanks. A first row counts as
    // the head if its filled cells are bold, even with a blank among them; otherwise a blank head
    // is written above the rows.
    expect_outlines({
        { "merged", table(head + row(cell(line("d"), "<w:gridSpan w:val='2'/>") + cell(line("e"))) + row("<w:trPr><w:gridBefore w:val='2'/></w:trPr>" + cell(line("—")))),
            written_head + "| d |  | e |\n|  |  | — |" },
        { "a table in a table", table(head + row(cell(line("d") + table(head) + heading("e")) + cell(line("f")))), written_head + "| d<br>a<br>b<br>c<br>e | f |  |" },
        { "a row that was cut, and an empty one",
            table(head + row("<w:trPr><w:del w:id='1'/></w:trPr>" + cell(paragraph(element("w:del w:id='2'", run("d"))))) + row(cell("")) + row(cell(line("e")))),
            written_head + "|  |  |  |\n| e |  |  |" },
        { "it ends a list", line("x", numbered("7")) + table(head), "- x / " + std::string(trim(written_head)) },
        { "a head that is only bold", table(row(cell(bold_line("a")) + cell("") + cell(bold_line("c"))) + row(abc)), "| **a** |  | **c** |\n| --- | --- | --- |\n| a | b | c |" },
        { "without a head", table(row(abc) + row(abc)), "|  |  |  |\n| --- | --- | --- |\n| a | b | c |\n| a | b | c |" },
    });
    // A span of four billion fits 32 unsigned bits but not 32 signed ones, and building that many
    // cells would exhaust memory. The row has to be held to 63 cells.
    auto const wide = read_docx(document(table(row(cell(line("a"), "<w:gridSpan w:val='4000000000'/>")))));
    EXPECT_EQ(std::get<ir::Table>(wide->blocks.at(0).kind).rows.at(0).size(), 63u);
}

// Covers fields whose results are left out, such as a table of contents, while the results of REF
// and PAGE fields remain in the text.
TEST(WordReader, HidesGeneratedLists)
{
    // An entry carries a complete PAGEREF field of its own. Its end mark must close that inner
    // field alone, or the rest of the surrounding list would show up as text.
    auto const entry = [](std::string const& title) { return run(title) + in_run("<w:tab/><w:br/>") + note("1") + field("PAGEREF x") + run("3") + mark("end"); };
    // The instruction is split as " T" and "OC \o" over two runs, so it can be recognised only
    // after its pieces are joined. The field stays open, and the cases decide whether an end mark
    // follows.
    auto const begin = mark("begin") + in_run(element("w:instrText", " T")) + in_run(element("w:instrText", "OC \\o")) + mark("separate");
    // A hidden list may reach across paragraphs and takes its note marks with it: no note is
    // listed in the first case. Without an end mark the text is shown after all, since hiding up
    // to the end would lose the rest of the document.
    expect_outlines({
        { "with fields in it", paragraph(begin + entry("One")) + paragraph(entry("Two"), numbered("1")) + paragraph(mark("end")) + line("Text."), "Text." },
        { "that never ends", paragraph(begin + run("One")) + paragraph(field("PAGE") + run("Two") + mark("end")), "One / Two" },
        { "simple fields", paragraph(element("w:fldSimple w:instr='INDEX'", element("w:fldSimple w:instr='PAGE'", run("1")) + run("a")) + element("w:fldSimple w:instr='REF'", run("b"))), "b" },
    });
}

// Covers where notes and pictures end up when they cannot stay in place: a title's note moves to
// the first text below it, past a subtitle if need be, but gets a paragraph of its own before the
// next title of the same level.
TEST(WordReader, LosesNoNoteAndNoPicture)
{
    // Extents are in EMU, 360000 to the centimetre, so this picture is 2.5 cm high, far taller
    // than a line. It has no width, and so no width line is expected for it.
    auto const high = in_run(element("wp:inline", "<wp:extent cy='900000'/><a:blip r:embed='a'/>"));
    // A tall picture leaves its paragraph for a block of its own, but stays in front of text that
    // starts in lower case, as a drawn initial does; one of 90000 EMU, 0.25 cm, stays among the
    // words. Widths become percentages: 1440000 EMU is 4 cm and gives 25%, and 2 inches, 5.08 cm,
    // gives 31%. Both fit a full width of 16 cm with the fraction cut off.
    expect_outlines({
        { "two notes of one id", paragraph(run("a") + note("1") + in_run("<w:endnoteReference w:id='1'/>")), "a[^1][^2] / [^1]: One.\n[^2]: The end." },
        { "nothing is guessed in a note", paragraph(note("2")), "[^1] / [^1]: **Appendix B** /     \\***" },
        { "a note's own relationships", paragraph(run("a") + note("3")), "a[^1] / [^1]: [See](https://note.example)![](art/b.png) /     4.\n       x" },
        { "pictures alone", paragraph(picture("a", "<w:b/>") + run(" ") + picture("root") + in_run("<v:imagedata r:id='up'/>") + picture("none")),
            "![](word/media/a.png) / ![](art/b.png) / ![](art/b.png)" },
        { "beside the text", paragraph(run("a") + in_run(element("wp:anchor", "<a:blip r:embed='a'/>")) + run("b")) + line("c"), "ab / ![](word/media/a.png) / c" },
        { "as high as several lines",
            paragraph(run("a") + in_run(element("wp:inline", "<wp:extent cy='900000'/><a:blip r:embed='a'/>")) + in_run(element("wp:inline", "<wp:extent cy='90000'/><a:blip r:embed='root'/>"))),
            "a![](art/b.png) / ![](word/media/a.png)" },
        { "behind a drop capital", paragraph(run("D"), "<w:framePr w:dropCap='drop'/>") + paragraph(run("rop") + in_run(element("wp:anchor", "<a:blip r:embed='a'/>"))), "Drop / ![](word/media/a.png)" },
        { "above its caption", paragraph(high + in_run("<w:br/>") + run("The harbour")), "![](word/media/a.png) / The harbour" },
        { "below its caption, with other lines around", paragraph(run("One") + in_run("<w:br/>") + high + in_run("<w:br/>") + run("Two") + in_run("<w:br/>") + run("Three")), "One / ![](word/media/a.png) / Two  \nThree" },
        { "in a heading", heading("A") + line("Text.") + paragraph(high + run("B"), style("Own")) + line("c"), "# A / Text. / ## B / ![](word/media/a.png) / c" },
        { "a drawn initial", paragraph(high + run("nce upon a time")), "![](word/media/a.png)nce upon a time" },
        { "of older documents, in its own width",
            paragraph(in_run(element("wp:inline", "<wp:extent cx='1440000' cy='900000'/><a:blip r:embed='root'/>")))
                + paragraph(in_run("<w:pict><v:shape style='width:2in;height:113.5pt'><v:imagedata r:id='a'/></v:shape></w:pict>")),
            "![](art/b.png) / {width=25%} / ![](word/media/a.png) / {width=31%}" },
        { "in a list, in its width", paragraph(run("a") + in_run(element("wp:inline", "<wp:extent cx='1440000' cy='900000'/><a:blip r:embed='a'/>")), numbered("7")), "- a /   ![](word/media/a.png) /   {width=25%}" },
        { "in its width", paragraph(in_run(element("wp:inline", "<wp:extent cx='1440000' cy='90000'/><a:blip r:embed='a'/>"))), "![](word/media/a.png) / {width=25%}" },
        { "as a sign among words, and large", paragraph(run("a") + in_run(element("wp:inline", "<wp:extent cx='180000' cy='90000'/><a:blip r:embed='a'/>"))) + paragraph(high + run("b")) + paragraph(high),
            "a![](word/media/a.png) / ![](word/media/a.png)b / ![](word/media/a.png)" },
        { "what can't be printed", paragraph(picture("emf")) + paragraph(run("See ") + picture("emf")), "[picture: image1.emf] / See [picture: image1.emf]" },
        { "on a scene break", paragraph(run("***") + note("1")), "* * * / [^1] / [^1]: One." },
        { "in a title", paragraph(run("A") + note("1"), style("Heading1")) + paragraph(run("B") + picture("a"), style("Heading2")) + line("Text."),
            "# A / ## B / ![](word/media/a.png) / Text.[^1] / [^1]: One." },
        { "in the title of a poem", paragraph(run("A") + note("1"), style("Heading1")) + paragraph(run("b") + in_run("<w:br/>") + run("c") + in_run("<w:br/>") + run("d") + in_run("<w:br/>") + run("e")), "# A / b[^1]  \nc  \nd  \ne / [^1]: One." },
        { "in a title with no text below", paragraph(run("A") + note("1"), style("Heading1")) + heading("B"), "# A / [^1] / # B / [^1]: One." },
    });

    // Picture "a" is referenced twice but its bytes are kept once, under the member's path. The
    // metafile is kept too, although the text can only name it.
    auto const read = read_docx(document(paragraph(picture("a") + picture("a") + picture("root") + picture("emf")), side_parts())).value();
    EXPECT_EQ(read.report.images, 3u);
    EXPECT_THAT(read.media, ElementsAre(testing::Key("art/b.png"), testing::Key("word/media/a.png"), testing::Key("word/media/image1.emf")));

    // A picture in a list item is the test here because the item's content is held a second time,
    // under paragraphs, apart from the main blocks.
    auto const returned = read_docx(document(paragraph(run("a") + picture("a"), numbered("7")) + line("b"), side_parts())).value();
    std::vector<std::string> shown;
    // The sources are gathered into shown, which starts empty, so the comparison sees just what
    // these blocks refer to.
    ir::collect_picture_sources(returned.paragraphs.at(1).blocks, shown);
    EXPECT_THAT(shown, ElementsAre("word/media/a.png")) << "in an editor's copy too";
}

// The main part has to be found through the package relationships instead of by its usual name,
// and the name of its own relationships member has to be derived from what was found.
TEST(WordReader, FindsAMainPartOfAnotherName)
{
    // Uses the namespace of the strict form of OOXML, which differs from the transitional one; the
    // elements must be recognised all the same.
    auto const strict = "<w:document xmlns:w='http://purl.oclc.org/ooxml/wordprocessingml/main' w:conformance='strict'>" + paragraph(link(run("Web"))) + "</w:document>";
    // The target begins with a slash, so it counts from the root of the package, while member
    // names in the archive have none. Styles, numbering and notes are absent, and reading must
    // succeed without them.
    auto const bytes = archive({
        { "_rels/.rels", element("Relationships", "<Relationship Id='1' Type='http://purl.oclc.org/ooxml/officeDocument/relationships/officeDocument' Target='/word/document2.xml'/>") },
        { "word/document2.xml", "\xEF\xBB\xBF" + strict },
        { "word/_rels/document2.xml.rels", relationships({ { "web", "https://two.example" } }) },
    });
    EXPECT_EQ(outline_of(read_docx(bytes)), "[Web](https://two.example)");
}

// Input that can't be read whole must give an error sentence instead of a partial document, even
// if the damage lies in a member beside the main part.
TEST(WordReader, RefusesWhatItCannotReadWhole)
{
    std::string const no_document = "this archive has no word/document.xml; is it really a .docx?";
    auto const good = document(line("Text."));
    // Makes an archive that is sound in structure but holds one member whose content no longer
    // matches its checksum. The main part is empty yet valid, so the error can only come from the
    // named member.
    auto const damaged = [](std::string const& member) {
        // The member is stored uncompressed so that its text can be found in the raw bytes.
        auto bytes = zip::write(std::vector<zip::Member> { { "word/document.xml", main_part("") }, { member, "<w:sound/>", zip::Method::Stored } }).value();
        // Both words have five letters, so sizes and offsets in the archive stay right and the
        // checksum alone fails.
        return replace_all(bytes, "sound", "wound");
    };
    // The end record of a ZIP archive without a comment takes 22 bytes, so cutting off 30 removes
    // it whole. Member names count letter case: "word/Document.xml" is no substitute for the
    // expected name.
    Case const cases[] = {
        { "no bytes", "", "not a .docx archive" },
        { "cut short", good.substr(0, good.size() - 30), "not a .docx archive" },
        { "other letters", archive({ { "word/Document.xml", main_part("") } }), no_document },
        { "not UTF-8", document(line("\xFF")), no_document },
        { "another prefix", archive({ { "word/document.xml", "<x:document><x:p/></x:document>" } }), "this document is written in a form that Folvane cannot read." },
        { "malformed", document("<w:p></w:r>"), "malformed document.xml: mismatched tag" },
        { "a malformed note", document("", { { "word/endnotes.xml", "<w:endnotes><w:endnote w:id='1'><w:p></w:endnote></w:endnotes>" } }), "malformed document.xml: " },
        { "damaged notes", damaged("word/footnotes.xml"), "word/footnotes.xml is damaged" },
        { "damaged comments", damaged("word/comments.xml"), "word/comments.xml is damaged" },
        { "a damaged picture", damaged("word/media/a.png"), "word/media/a.png: CRC error" },
    };
    // For a failed read the outline is the error sentence itself. Comparing only its start leaves
    // room for details that follow, such as the parser's own words.
    for (auto const& [why, bytes, sentence] : cases)
        EXPECT_THAT(outline_of(read_docx(bytes)), StartsWith(sentence)) << why;
    // Relies on there being no none.docx in the working directory; the error has to name the file
    // that couldn't be opened.
    EXPECT_THAT(outline_of(read_file("none.docx")), StartsWith("reading none.docx: "));
}

}
}
