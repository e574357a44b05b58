/*
 * Exports small documents with different options and checks what each option changes: attachments,
 * page ranges with their bookmarks and links, and the standards for archiving and accessibility.
 * What succeeds is read back with outside programs such as pdfdetach, qpdf, pdfinfo and the PDF/A
 * validator of PDFBox. What has to fail goes through refusals(), which gives each message with the
 * place it belongs to in front, as in "7: ...". Tests whose program is named in SKIP_WITHOUT
 * depend on it being installed.
 */
#include "tests/pdf_builder/color_faces.hpp"
#include "tests/pdf_export/exported.hpp"
#include "tests/pdf_export/samples.hpp"

#include <nlohmann/json.hpp>
#include <random>

namespace folvane::pdf_export {

namespace {

using convert::PageRange;
using testing::StartsWith;

TEST(Attachments, ComeBackUnchanged)
{
    SKIP_WITHOUT("pdfdetach");
    std::string noise(5'000, '\0');
    // A generator without a seed gives the same bytes on each run, so a failure can be repeated.
    std::ranges::generate(noise, [random = std::mt19937()]() mutable { return static_cast<char>(random()); });
    auto document = page_with({});
    // One file that shrinks well, one without any bytes and one that can't be made smaller. The
    // first also has a letter outside ASCII in its name.
    document.attachments = { { "données.csv", shared(std::string(5'000, 'a')) }, { "empty", shared(std::string()) }, { "noise", shared(noise) } };
    auto const pdf = exported(document, { .pdf_version = PdfVersion::Pdf17 });
    TemporaryFolder const folder;
    output_of("pdfdetach -saveall -o " + folder.path.string() + " FILE", pdf);
    for (auto const& attachment : document.attachments)
        EXPECT_TRUE(folder.read(attachment.path) == *attachment.bytes) << attachment.path;
    // This writes over the files of the first round in the same folder, so the check below sees
    // the uncompressed export.
    output_of("pdfdetach -saveall -o " + folder.path.string() + " FILE", exported(document, { .compress = false, .pdf_version = PdfVersion::Pdf17 }));
    EXPECT_TRUE(folder.read("noise") == noise) << "as text that people can read";
    // A filter is expected on one of the three streams. Five thousand equal letters gain from
    // compression, while an empty file and noise do not.
    EXPECT_EQ(count_of(pdf, "/Type/EmbeddedFile/Filter"), 1U);
    EXPECT_THAT(pdf, Not(HasSubstr("/AF[")));
    EXPECT_THAT(exported(document, { .pdf_version = PdfVersion::Pdf20 }), HasSubstr("/AF["));

    // The path alone makes it a duplicate, as the bytes differ from those of the first "empty".
    // The 7 in the message is the start of this span.
    document.attachments.push_back({ .path = "empty", .bytes = shared(noise), .span = { 7, 9 } });
    EXPECT_THAT(refusals(document, {}), ElementsAre("7: The file “empty” is attached twice."));
}

// Calls itself for the entries below each bookmark and puts them in brackets after it. An entry
// without any gives an empty string and so no brackets.
std::string outline_of(nlohmann::json const& bookmarks) // "A 1 (B 2)": titles with their pages
{
    std::vector<std::string> entries;
    for (auto const& entry : bookmarks) {
        auto const below = outline_of(entry["kids"]);
        entries.push_back(entry["title"].get<std::string>() + " " + entry["destpageposfrom1"].dump() + (below.empty() ? "" : " (" + below + ")"));
    }
    return join(entries, ", ");
}

TEST(Bookmarks, FollowTheHeadingsOnThePagesThatAreLeft)
{
    SKIP_WITHOUT("qpdf");
    Manuscript book;
    auto const first = book.heading(1, "A", "first");
    book.new_page();
    book.heading(3, "B", "twice");
    // The second use of the label "twice" makes it ambiguous, and the checks below expect neither
    // heading to get a named destination. This heading must also stay out of the outline.
    book.line(typst::structure::Heading { .title = "Hidden", .label = "twice", .is_bookmarked = false }, "Hidden");
    book.new_page();
    auto const last = book.heading(2, "C", "last");
    book.link(first, "back");
    book.link(last, "here");
    auto const document = book.finish();
    auto const read = [](std::string const& pdf) { return nlohmann::json::parse(output_of("qpdf --json FILE", pdf)); };

    auto const whole = exported(document);
    // B is of level 3 and C of level 2, yet both hang directly below A. A level that is skipped
    // leaves no empty step in the outline.
    EXPECT_EQ(outline_of(read(whole)["outlines"]), "A 1 (B 2, C 3)");
    auto const names = output_of("pdfinfo -dests FILE", whole);
    EXPECT_THAT(names, testing::AllOf(testing::ContainsRegex("1 [^\n]*\"first\""), testing::ContainsRegex("3 [^\n]*\"last\""), Not(HasSubstr("twice"))));

    // A range with no end runs from page 2 to the last page, so pages 2 and 3 are left. A goes
    // with page 1, and B and C move up to the top of the outline, where their pages count from 1.
    auto const part = exported(document, { .compress = false, .page_ranges = { { PageRange { 2 } } } });
    EXPECT_EQ(outline_of(read(part)["outlines"]), "B 1, C 2");
    // The page keeps the number it had in the whole document as its label, although it now comes
    // first.
    EXPECT_EQ(read(part)["pages"][0]["label"]["/St"], 2);
    // Page 3 holds two links. The one to "first" has lost its target with page 1 and must go,
    // while the one to "last" stays.
    EXPECT_EQ(count_of(part, "/Subtype /Link"), 1U);
    EXPECT_THAT(output_of("pdfinfo -dests FILE", part), testing::AllOf(testing::ContainsRegex("2 [^\n]*\"last\""), Not(HasSubstr("first"))));

    EXPECT_THAT(refusals(document, { .page_ranges = { { PageRange { 4, 9 } } } }), ElementsAre("0: These page ranges hold no page of the document."));
    // Even a range that leaves nothing out is refused here, because PDF/A-2a asks for tags.
    EXPECT_THAT(refusals(document, { .page_ranges = { { PageRange {} } }, .pdf_a = PdfALevel::A2a }),
        ElementsAre("0: cannot enable tagged PDF and export a page range"));
}

TEST(Standards, AValidatorAcceptsTheArchive)
{
    SKIP_WITHOUT("java");
    std::string class_path;
    for (auto const* jar : { "preflight", "pdfbox2", "fontbox2", "xmpbox", "commons-logging", "javax.activation", "jaxb-api" })
        class_path += "/usr/share/java/" + std::string(jar) + ".jar:";
    auto const [document, options] = samples::archive();
    Manuscript book;
    book.heading(1, "A bookmark", "first");
    book.add(picture_of(write_png({ { 1, 1 }, 4, 8, { 200, 0, 0, 255 } }).value(), { 9, 9 })); // an alpha plane that hides nothing
    auto with_bookmark = book.finish();
    with_bookmark.info = document.info;
    // PDF/A-1 wants the document information and the XMP metadata to agree, and XML can't hold the
    // character \x01. A line break and a tab are easily changed on the way as well.
    with_bookmark.info.title = "On two\nlines\x01";
    with_bookmark.info.description = "With\ta tab";
    for (auto const& archived : { document, with_bookmark })
        EXPECT_THAT(output_of("java -XX:-UsePerfData -cp " + class_path + " org.apache.pdfbox.preflight.Validator_A1b FILE", exported(archived, options)),
            HasSubstr("is a valid PDF/A-1b file"));
}

// Each case writes one page that breaks one rule and names the beginning of the single refusal it
// must get. The 7 in front of many of them comes from the span { 7, 8 } that the pictures and
// shapes carry.
TEST(Standards, RefuseEachThingAtItsPlace)
{
    using namespace typst::structure;
    using namespace std::literals;
    convert::PdfExportOptions const accessible { .pdf_ua = true, .pdf_version = PdfVersion::Pdf17 };
    auto const archive = [](PdfALevel level) { return convert::PdfExportOptions { .pdf_a = level }; };
    auto const photo = picture_of(fixture("photo.jpg"), { 9, 9 }, { 7, 8 });
    auto smooth = photo;
    smooth.scaling = typst::Scaling::Smooth;
    // A PDF of one page serves as a picture. Pages are counted from 0, so index 1 asks for a
    // second page that isn't there.
    auto second_page = picture_of(exported(page_with({})), { 9, 9 }, { 7, 8 });
    second_page.page_index = 1;
    auto const linked_tile = shared(typst::Tiling { shared(typst::Frame { {}, { { {}, typst::LinkItem { "https://example.org", { 5, 5 } } } } }), { 5, 5 } });
    auto const shape = [](typst::Paint paint) { return typst::ShapeItem { .shape = typst::Rect { { 9, 9 } }, .fill = paint, .span = { 7, 8 } }; };
    // Takes the one glyph of "ä" and lets it stand for any other text. The end of the glyph has to
    // follow the length of that text, so that the two still agree, even when it is empty.
    auto const glyph_for = [](std::string const& text) {
        auto run = jost().set("ä", 10);
        run.text = text;
        run.glyphs[0].end = static_cast<std::uint32_t>(text.size());
        return run;
    };
    // The suffix sv keeps the zero bytes of the table. Taken as a plain C string it would end at
    // the first of them.
    Face const restricted { pdf_builder::jost_with({ { HB_TAG('O', 'S', '/', '2'), "\0\4\0\0\0\0\0\0\0\2"sv } }) };

    // The cases hold this page by reference, so it has to be declared before them and to outlive
    // them.
    Manuscript page;
    struct {
        convert::PdfExportOptions options;
        Manuscript::Body write;
        std::string refusal;
    } const cases[] = {
        { accessible, [&] { page.element(Image {}, [&] { page.add(photo); }); }, "1: PDF/UA-1 error: this picture or formula has no alt text" },
        { accessible, [&] { page.words("中"); }, "1: PDF/UA-1 error: the font “Jost-Regular” has no glyph for \"中\"" },
        { accessible, [&] { page.add(shape(linked_tile)); }, "0: PDF/UA-1 error: a link was used within a tiling" },
        { accessible, [&] { page.heading(1, ""); }, "1: PDF/UA-1 error: heading title is empty" },
        { accessible, [&] { page.words("a\uFEFF"); }, "1: PDF/UA-1 error: text in the font “Jost-Regular” holds the character" },
        { accessible, [&] { page.add(glyph_for("")); }, "0: PDF/UA-1 error: a glyph of the font “Jost-Regular” stands for no text" },
        { archive(PdfALevel::A2a), [&] { page.add(glyph_for("\uE000")); }, "0: PDF/A-2a error: text in the font “Jost-Regular” holds" },
        { { .pdf_ua = true }, [&] { page.link("https://example.org", "there"); }, "0: PDF/UA-1 error: links in a tagged document need PDF 1.5" },
        { archive(PdfALevel::A1b), [&] { page.add(picture_of(fixture("grey_alpha.png"), { 9, 9 }, { 7, 8 })); },
            "7: PDF/A-1b error: the image contains transparency" },
        { archive(PdfALevel::A1b), [&] { page.add(shape(typst::Color { .alpha = 0.5 })); },
            "7: PDF/A-1b error: the used fill or stroke has transparency" },
        { archive(PdfALevel::A2b), [&] { page.add(shape(samples::red_to_blue(typst::gradient::Conic {}))); }, "7: PDF/A-2b error: conic gradients" },
        { archive(PdfALevel::A2b), [&] { page.add(smooth); }, "7: PDF/A-2b error: pictures may not be scaled smoothly" },
        { archive(PdfALevel::A2b), [&] { page.words("a", {}, restricted); }, "0: PDF/A-2b error: the licence of the font" },
        { archive(PdfALevel::A2b), [&] { page.add(picture_of(*second_page.image->file.read().value(), { 9, 9 }, { 7, 8 })); }, "7: PDF/A-2b error: embedding PDFs" },
        { {}, [&] { page.add(second_page); }, "7: invalid page number for PDF file" },
    };
    for (auto const& [options, write, refusal] : cases) {
        // Starts afresh before each case writes, or the faults of earlier cases would be reported
        // again.
        page = {};
        write();
        EXPECT_THAT(refusals(page.finish(), options), ElementsAre(StartsWith(refusal)));
    }
}

}

}
