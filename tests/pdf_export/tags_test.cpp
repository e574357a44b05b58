/*
 * Checks the tags that tell a reader how a PDF is structured. Documents are written with
 * Manuscript and exported, and structure_of() turns Poppler's listing into one line that can be
 * compared with the expected tree. Other tests search the file for what each PDF version should
 * hold, or look at the refusals and faults that wrong structures lead to. The last test goes past
 * the finished file: it takes the tree straight from the tagger and compares it with what
 * crossing() noted while it wrote random elements.
 */
#include "base/internal_fault.hpp"
#include "pdf_builder/document.hpp"
#include "pdf_export/context.hpp"
#include "tests/pdf_export/exported.hpp"
#include "tests/pdf_export/samples.hpp"

#include <random>
#include <set>

namespace folvane::pdf_export {

namespace {

namespace tagging = pdf_builder::interchange::tagging;
using namespace typst::structure;

convert::PdfExportOptions const with_tags { .compress = false, .tagged = true, .pdf_version = PdfVersion::Pdf17 };

// Poppler takes the "false" of "Suspects" for a mistake.
std::string listed_structure(std::string const& pdf)
{
    return replace_all(output_of("pdfinfo -struct-text FILE", pdf), "Syntax Error: Suspects object is wrong type (boolean)\n", "");
}

// What Poppler finds, on one line and without attributes: P("a" Link("b")).
std::string structure_of(std::string const& pdf)
{
    std::string outline;
    std::size_t open = 0;
    auto const listed = listed_structure(pdf);
    for (auto const line : lines_of(listed)) {
        auto const text = trim_start(line);
        // Poppler indents by two spaces for each level. The document itself is at depth 0 and is
        // left out, so an element at depth 1 has nothing open around it.
        auto const depth = (line.size() - text.size()) / 2;
        if (text.starts_with('/') || text == "Document")
            continue;
        // A line at depth d may have d - 1 elements open around it. After a P at depth 1, a text
        // at depth 2 closes nothing, while a second P at depth 1 closes the first. The check for 0
        // keeps the unsigned count from wrapping on a line at depth 0.
        for (; open >= depth && open > 0; --open)
            outline += ')';
        outline += outline.empty() || outline.ends_with('(') ? "" : " ";
        // Texts and objects hold nothing, so they get no brackets and don't count as open. Texts
        // are kept whole, and other lines are cut at their first space or colon, which leaves the
        // bare name of the tag.
        auto const is_leaf = text.starts_with('"') || text.starts_with("Object");
        outline += text.starts_with('"') ? text : text.substr(0, text.find_first_of(" :"));
        outline += is_leaf ? "" : "(";
        open += !is_leaf;
    }
    return outline + std::string(open, ')');
}

TEST(Tags, AreReadInOrderWithoutHeadsAndFolios)
{
    auto const [document, options] = samples::tagged();
    auto const pdf = exported(document, options);
    EXPECT_EQ(structure_of(pdf),
        R"(H1("The lake") TOC(TOCI(Reference(Link("To the lake" Object))) TOC(TOCI(Reference(Link("To the depths" Object))))) )"
        R"(P("The water" Span("1") Note("It is deep.") " is " Span("cold") ", " "sehr kalt" ", says " Link("the guide" Object)) )"
        R"(L(LI(Lbl("1. ") LBody("Fish")) L(LI(Lbl("• ") LBody("Pike")))) Div(Caption(Span("Seen from above")) Figure("")) )"
        R"(P("A paragraph begins here " "and ends on the next page.") H2("Depths") Table(THead(TR(TH("Place") TH("Metres"))) )"
        R"(TBody(TR(TH("North") TD("11") TD("12")) TR(TD("21") TD("22")) TR(TH("South") TD("31")))))");
    auto const listed = listed_structure(pdf);
    // The headers belong to the cell "31" in column 1 of row 3. They name the head of its column,
    // x1y0, and that of its row, x0y3.
    for (auto const* attribute : { "/TextDecorationType /Underline", "/BBox [30 218 110 258]", "/Headers [(U1x1y0) (U1x0y3)]", "/RowSpan 2" })
        EXPECT_THAT(listed, HasSubstr(attribute));

    // The same document once more without compression, so that its strings can be searched as they
    // are written.
    auto readable = options;
    readable.compress = false;
    auto const file = exported(document, readable);
    for (auto const* part : { "/Lang(de)", "/Alt (A round lake)", "/Contents (the guide)", "/Tabs /S", "(U1x0y3) " })
        EXPECT_THAT(file, HasSubstr(part));
}

// Each string has one character for each version, with an x where the part must be in the file:
// "...xx" means from 1.7 on. A part that turns up in a version without an x is as wrong as one
// that is absent.
TEST(Tags, SuitEachVersion)
{
    SKIP_WITHOUT("qpdf");
    struct {
        std::string_view part, versions; // from 1.4 to 2.0
    } const cases[] = {
        { "/S /THead", ".xxxx" }, { "/RoleMap ", "xxxx." }, { "/Namespaces", "....x" }, { "/Scope /Row", ".xxxx" }, { "/Summary", "...xx" },
        { "/ColSpan 2", "xxxxx" }, { "/Suspects false", "..xx." }, { "/Subtype/Header", "...xx" }, { "/Subtype/PageNum", "....x" },
        { "/Type/Background", "....x" }, { "/Artifact BMC", "xxxx." }
    };
    auto document = samples::tagged().document;
    // Gives the first page a background, without which nothing could be marked as
    // /Type/Background.
    document.pages[0].fill = red;
    // The number becomes a PdfVersion by a cast, so the strings above rely on the order of that
    // enum.
    for (std::size_t version = 0; version < 5; ++version) {
        auto const pdf = exported(document, { .compress = false, .tagged = true, .pdf_version = static_cast<PdfVersion>(version) });
        EXPECT_THAT(output_of("qpdf --check FILE", pdf), HasSubstr("No syntax or stream encoding errors"));
        for (auto const& [part, versions] : cases)
            EXPECT_EQ(pdf.contains(part), versions[version] == 'x') << part << " in version " << version;
    }
    EXPECT_THAT(exported(document), Not(HasSubstr("/Artifact"))) << "unless tags are asked for";
}

// Each case writes elements that are incomplete, out of order or spread over frames, and gives the
// tree they should end up in. Missing parts are filled in, as with the empty Lbl() and TD().
TEST(Tags, AreHungWhereTheyAreRead)
{
    Manuscript page;
    auto const in = [&](Kind kind, auto const& body) { return page.element(std::move(kind), body); };
    struct {
        std::string_view why;
        Manuscript::Body write;
        std::string_view structure;
    } const cases[] = {
        { "items get a label and a body",
            [&] { in(List {}, [&] { in(ListItemLabel {}, "a"), in(ListItemLabel {}, "b"), in(ListItemBody {}, "c"), in(ListItemBody {}, "d"); }); },
            R"(L(LI(Lbl("a") LBody()) LI(Lbl("b") LBody("c")) LI(Lbl() LBody("d"))))" },
        { "a term leaves its description",
            [&] { in(List {}, [&] { in(TermDescription {}, [&] { in(Term {}, "a"), page.words("b"); }); }); },
            R"(L(LI(Lbl("a") LBody("b"))))" },
        { "a bibliography", [&] { in(Bibliography {}, [&] { in(BibliographyEntry {}, "a"); }); }, R"(L(LI(Lbl() LBody(BibEntry("a")))))" },
        { "a table takes the caption of its figure, and fills its gaps",
            [&] { in(Figure {}, [&] { in(Table { 2, 1 }, [&] { in(TableCell { { 1, 0 } }, "a"); }), in(FigureCaption {}, "b"); }); },
            R"(Table(Caption(Span("b")) TR(TD() TD("a"))))" },
        { "a grid is read row by row",
            [&] { in(Grid { 1, 2 }, [&] { in(GridCell { { 0, 1 } }, "b"), in(GridCell {}, "a"); }); },
            R"(Div(Div(Span("a")) Div(Span("b"))))" },
        { "alt text speaks for all but links",
            [&] { in(Figure { "x" }, [&] { in(Paragraph {}, "a"), in(Link {}, "b"); }); },
            R"(Figure("a" Link("b")))" },
        { "neighbours share a style",
            [&] { in(Paragraph {}, [&] { in(Sub {}, "a"), in(Sub {}, "b"), page.words("c"); }); },
            R"(P(Span("a" "b") "c"))" },
        { "a cell goes on in another frame",
            [&] { in(Table { 1, 1 }, [&] { page.frame_for({ in(TableCell {}, "a") }, [&] { page.words("b"); }); }); },
            R"(Table(TR(TD("a" "b"))))" },
        { "a float is read where it was written, though it is drawn before and among artifacts",
            [&] {
                // The parent is given by number because the element it names is begun on the next
                // line. The text "b" is drawn inside an artifact, but its parent decides that it
                // is read, while the "x" beside it is left out.
                in(Artifact {}, [&] { page.frame_for({ { 1, 5 } }, [&] { page.words("b"); }), page.words("x"); });
                in(Paragraph {}, [&] { in(typst::structure::Place { true }, "a"); });
            },
            R"(P("a" "b"))" },
        { "a parent that is nowhere is none",
            [&] { in(Paragraph {}, [&] { page.frame_for({ { 9, 9 } }, [&] { page.words("a"); }); }); },
            R"(P("a"))" },
        { "nor is a frame its own parent", [&] { page.frame_for({ { 1, 1 } }, [&] { in(Footnote {}, "a"); }); }, R"(Span("a"))" },
        { "an artifact over two pages",
            [&] { in(Hide {}, [&] { page.words("x"), page.new_page(), page.words("y"); }), in(Raw { true }, [&] { in(RawLine {}, "a"); }); },
            R"(Code(P("a")))" },
    };
    for (auto const& [why, write, structure] : cases) {
        // Locations are counted from the start again in a fresh page, which the cases with numbers
        // written by hand rely on.
        page = {};
        write();
        EXPECT_EQ(structure_of(exported(page.finish(), with_tags)), structure) << why;
    }
}

// Three mistakes in one document must all be reported in one go. The first two break both
// standards. The third, an underline together with a strike, breaks PDF/UA-1 alone, so its message
// names just that one.
TEST(Tags, TellAllThatIsWrongTogether)
{
    Manuscript page;
    page.heading(1, "One");
    page.heading(3, "Three");
    page.element(List {}, [&] { page.element(Paragraph {}, "astray"); });
    page.element(Decoration {}, [&] { page.element(Decoration { Decoration::Kind::Strike }, "both"); });
    auto const document = page.finish();
    EXPECT_THAT(refusals(document, { .pdf_ua = true, .pdf_a = PdfALevel::A2a }),
        testing::UnorderedElementsAre("3: PDF/A-2a, PDF/UA-1 error: skipped from heading level 1 to 3 | heading levels must be consecutive",
            "6: PDF/A-2a, PDF/UA-1 error: invalid list (L) structure | list (L) may not contain paragraph (P)",
            "10: PDF/UA-1 error: cannot combine underline, overline, or strike"));
    // Without a standard to keep, the same document is exported with its tags and nothing is
    // refused.
    EXPECT_THAT(refusals(document, with_tags), ElementsAre());
}

// An element that never ends, an end without a beginning and two cells in one place. These throw
// an InternalFault and are not reported as refusals.
TEST(Tags, ThatDontAddUpAreOurOwnFault)
{
    Manuscript page;
    Manuscript::Body const faults[] = {
        [&] { page.begin(Paragraph {}); },
        [&] { page.end({}); },
        [&] { page.element(Table { 1, 1 }, [&] { page.element(TableCell {}, "a"), page.element(TableCell {}, "b"); }); },
    };
    for (auto const& write : faults) {
        page = {};
        write();
        EXPECT_THROW(exported(page.finish(), with_tags), InternalFault);
    }
}

// The elements around a piece of text, by their spans. Styles have none: 0 stands for Strong.
using Around = std::set<std::uint32_t>;
using Pieces = std::vector<std::pair<std::int32_t, Around>>;

// Walks the tree in reading order and notes for each piece of text its number on the page and the
// elements above it.
void collect(std::vector<tagging::Node> const& nodes, Around const& around, Pieces& pieces)
{
    for (auto const& node : nodes) {
        if (auto const* element = std::get_if<tagging::TagGroup>(&node)) {
            // A copy for each element, so that what is added here doesn't reach its siblings.
            auto inner = around;
            // A Span is a mere style and is passed over, but what it holds is still collected
            // below.
            if (element->tag.kind != tagging::TagKind::Span)
                inner.insert(source_span(element->tag.location).begin);
            collect(element->children, inner, pieces);
        } else {
            pieces.emplace_back(std::get<tagging::PageTagIdentifier>(std::get<tagging::Identifier>(node)).mcid, around);
        }
    }
}

// Draws the first page of a document and returns the tree that the tagger makes of it, before any
// file is written. Drawing has to come before finish(), because it is what tells the tagger about
// the text.
Outcome<tagging::TagTree> tree_of(typst::Document const& document)
{
    pdf_builder::configure::SerializeSettings const settings { .tagging = true };
    pdf_builder::document::Document pdf(settings);
    auto page = pdf.start_page();
    ExportContext context { with_tags, {}, Pictures(settings), tags::Tagger(document, with_tags) };
    // The font is entered by hand, under the same key as the one that words() uses, since the
    // usual export isn't run here.
    context.fonts.emplace(jost().font.get(), jost().typeface.font);
    FrameContext frame_context { page.surface(), { {} }, &page };
    TRY(draw_frame(frame_context, *document.pages[0].frame, context));
    return context.tags.finish();
}

// Nine elements that end in any order, with text between all tags. `pieces` gets what each piece of it should stand in.
typst::Document crossing(std::mt19937& random, Pieces& pieces)
{
    // Paragraphs and links are listed twice, so they are drawn twice as often as the others.
    Kind const kinds[] = { Paragraph {}, Link {}, Raw {}, Quote {}, Strong {}, Hide {}, Paragraph {}, Link {} };
    Manuscript page;
    std::vector<std::pair<typst::Location, Kind>> open;
    for (int left = 9; left > 0 || !open.empty();) {
        // With nothing open an element has to begin, and once all nine have begun they can only
        // end. In between it is an even chance. That makes 18 steps and as many pieces of text.
        if (left > 0 && (open.empty() || random() % 2 == 0)) {
            auto const& kind = kinds[random() % std::size(kinds)];
            open.emplace_back(page.begin(kind), kind);
            --left;
        } else {
            // Any open element may end, not just the innermost. This is how they come to cross.
            auto const ended = open.begin() + static_cast<std::ptrdiff_t>(random() % open.size());
            page.end(ended->first);
            open.erase(ended);
        }
        page.words("a");
        Around around;
        for (auto const& [location, kind] : open)
            around.insert(std::holds_alternative<Strong>(kind) ? 0 : static_cast<std::uint32_t>(location.number));
        // Text inside Hide is an artifact and must not be in the tree. It takes no number either,
        // so the next number is the count of the pieces so far.
        if (std::ranges::none_of(open, [](auto const& element) { return std::holds_alternative<Hide>(element.second); }))
            pieces.emplace_back(pieces.size(), around);
    }
    return page.finish();
}

// Tries 2,000 random documents. Each must either be refused, because an element would be split up,
// or give a tree with every visible piece in its order and within the right elements.
TEST(Tags, ThatCrossLoseAndMoveNoText)
{
    // Without a seed the same documents come on each run, so the round in a failure message can be
    // found again.
    std::mt19937 random;
    int trees = 0;
    for (int round = 0; round < 2'000; ++round) {
        Pieces wanted, found;
        auto const tree = tree_of(crossing(random, wanted));
        if (!tree) {
            ASSERT_THAT(tree.error().at(0).message, HasSubstr("would be split up"));
            continue;
        }
        collect(tree->children, {}, found);
        ASSERT_EQ(found, wanted) << "round " << round;
        ++trees;
    }
    // More than half of the rounds must give a tree. Otherwise an export that refused nearly
    // everything would pass.
    EXPECT_GT(trees, 1'000);
}

}

}
