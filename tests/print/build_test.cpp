/*
 * Renders small books to PDF for a press and looks at the bytes that come out: boxes and dates,
 * inks, pictures, text, and what is left on disk after a refusal. A Build is one book in a folder;
 * its as() writes a printer profile for a standard, renders the book and returns the file or the
 * error. Tests call as() again on the same book to compare standards, or change files in between.
 * The bytes mostly go to output_of, which runs a command line on them with FILE in the place of
 * the PDF, and SKIP_WITHOUT stands before the checks that need such a tool.
 */
#include "base/carried.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/render/pdf_reader.hpp"
#include "tests/pdf_builder/written_file.hpp"
#include "tests/print/small_print.hpp"

#include <algorithm>

namespace folvane::print {

using pdf_builder::output_of;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// The first standard has no place for RGB, so colour must be turned into CMYK. The second lets RGB
// stay when a profile describes it, and many checks below rest on that difference.
std::string const x1a = "PDF/X-1a:2003", x3 = "PDF/X-3:2003";

struct Build : SmallPrint {
    // The settings may end inside any table, since [cover] opens a new one after them. They must
    // not open [cover] themselves, because TOML takes a table only once.
    explicit Build(std::string_view manuscript, std::string const& settings = "")
        : SmallPrint(manuscript, settings + "\n[cover]\nprinter = \"printer.toml\"\n")
    {
    }

    // Each further line of the profile follows dotted keys at the top level, so it should be one
    // too, such as "intent.profile = ...". A warning about fonts fails whichever test made the
    // call.
    Result<std::string> as(std::string const& standard, std::string const& more_of_profile = "") const
    {
        auto const text = "geometry.bleed = \"0.125in\"\nfile.write = \"" + standard + "\"\n" + more_of_profile;
        // The profile is written only when it is not there or differs. A second call with the same
        // arguments then leaves its time of last change alone, and the dates of the sources can
        // end up in the PDF.
        if (files::read(folder / "printer.toml") != text)
            write("printer.toml", text);
        auto const options = TRY(options_from_profile(printer::load_printer_profile(project()), folder));
        auto const outcome = TRY(render_print(book(), design(), output, folder, memory, options));
        EXPECT_THAT(outcome.font_warnings, ElementsAre());
        return files::read(outcome.output);
    }

    Path output = folder / "dist/book.pdf";
    // The largest number sets no limit in practice. A test that wants the book made in pieces
    // lowers it.
    std::uint64_t memory = UINT64_MAX;
};

// "4x2 gray" for each picture, by the number of its components.
std::vector<std::string> pictures_in(std::string const& file)
{
    std::vector<std::string> pictures;
    auto const list = output_of("pdfimages -list FILE", file);
    // Words 3 and 4 of a line are width and height, and word 6 is the number of components. The
    // heading starts with "page" and the rule under it is a single word, so both drop out. A mask
    // is listed like a picture, as gray.
    for (auto const line : lines_of(list)) {
        if (auto const words = words_of(line); words.size() > 6 && words[0] != "page")
            pictures.push_back(std::string(words[3]) + "x" + std::string(words[4]) + (words[6] == "1" ? " gray" : words[6] == "3" ? " rgb"
                                                                                                                                  : " cmyk"));
    }
    return pictures;
}

// Four pixels wide and two high, with a note that the camera was held on its side.
std::string photo_on_its_side()
{
    using namespace std::literals;
    // The note goes in after the two bytes that open a JPEG. The literal needs the sv, because as
    // a plain C string it would end at its first zero byte. It is split before "Exif" because the
    // E would otherwise be read as one more digit of \x22.
    return write_jpeg(filled_with({ 0, 0, 255 }, { 4, 2 }), 90).value().insert(2, "\xFF\xE1\0\x22"
                                                                                  "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"sv);
}

std::string pdf_picture(std::string_view version)
{
    // The version is written over the three characters after "%PDF-". It must be three long
    // itself, or the offsets in the file's table of objects would no longer fit.
    auto const red = drawing::read(std::make_shared<std::string const>(svg_of("<rect width=\"9\" height=\"9\" fill=\"red\"/>"))).value();
    return drawing::to_pdf(*red, { 50, 50 }).value().replace(5, 3, version);
}

}

TEST(PrintFile, IsMarkedForThePressAndTheSameEachTime)
{
    SKIP_WITHOUT("pdfinfo");
    // The month and day are too large and are held to 12 and 31, which gives the 2024-12-31
    // expected below.
    Build const book("# One\n\nA [link](https://example.org/) and a note.[^1]\n\n[^1]: Here.\n", "published = \"2024-13-40\"\n[build]\noutput = \"dist\"");
    auto const file = book.as(x3).value();
    EXPECT_EQ(book.as(x3).value(), file);
    auto const facts = collapse_whitespace(output_of("TZ=UTC pdfinfo -box -isodates -l 2 FILE", file));
    // The page is 5.5 by 8.5 inches, 396 by 612 points, and the bleed of 0.125 inch is 9 points.
    // There is none at the spine: page 1 has its spine on the left and starts at 0, while page 2
    // has it on the right and starts at 9.
    for (auto const* fact : { "Title: Up >> “Down” (é)", "CreationDate: 2024-12-31", "1 TrimBox: 0.00 9.00 396.00 621.00", "2 TrimBox: 9.00 9.00 405.00 621.00" })
        EXPECT_THAT(facts, HasSubstr(fact));
    EXPECT_TRUE(file.contains("/DestOutputProfile"));
    EXPECT_THAT(output_of("pdfinfo -url FILE", file), Not(HasSubstr("example.org")));
    EXPECT_THAT(output_of("pdfinfo -url FILE", book.as("none").value()), HasSubstr("example.org"));
    EXPECT_FALSE(book.as(x1a).value().contains("/DestOutputProfile"));

    // This second check for a tool comes late so that everything above still runs where qpdf is
    // not installed.
    SKIP_WITHOUT("qpdf");
    EXPECT_THAT(output_of("qpdf --check FILE", file), HasSubstr("No syntax or stream encoding errors"));
}

TEST(PrintFile, TakesTheDateOfItsSourcesForADayThatIsNone)
{
    for (std::string const published : { "2024-02-31", "soon" }) {
        Build const book("Words.\n", "published = \"" + published + "\"");
        // The newest file of the book decides. A time in 2101 is later than that of the files
        // written just now, the profile included, although the notes are not part of the
        // manuscript.
        std::filesystem::last_write_time(book.write("notes.txt", ""), std::chrono::file_clock::from_sys(read_utc_time("2101-02-03T00:00:00Z").value()));
        EXPECT_TRUE(book.as(x3).value().contains("/CreationDate(D:21010203")) << published;
    }
}

TEST(PrintFile, HasEveryPicturePreparedWhereverItStands)
{
    SKIP_WITHOUT("pdfimages");
    // Each picture has a size of its own, so the list tells which is which. Two share the name
    // map.png in different folders, and one lies outside the book's folder, so prepared copies
    // must not be confused by name.
    auto const with_pictures = [](std::string const& design, std::string const& standard) {
        Build const book("# One\n\nIn ![](a/map.png) a line.\n\n| A |\n|---|\n| ![](b/map.png) |\n\n# Two {image=../outside.png}\n\n![](photo.jpg)\n",
            "[theme]\nchapter.image = \"device.png\"\n" + design);
        book.write("device.png", png_of({ 255, 0, 0, 0 }, { 5, 5 }));
        book.write("a/map.png", png_of({ 255, 0, 0, 128 }, { 6, 6 }));
        book.write("b/map.png", png_of({ 0, 255, 0, 128 }, { 7, 7 }));
        book.around.write("outside.png", png_of({ 9, 9, 9 }, { 8, 8 }));
        book.write("photo.jpg", photo_on_its_side());
        auto const file = book.as(standard).value();
        // Whatever was prepared along the way must be gone from the output folder.
        EXPECT_THAT(files::read_dir(book.output.parent_path()).value(), ElementsAre(book.output));
        return join(pictures_in(file), ", ");
    };
    // No mask is left in the first three lists: see-through pictures have been made solid. For
    // PDF/X-1a the photograph is stored upright, 2x4, and for PDF/X-3 in colour it stays 4x2 as
    // the camera wrote it. Pictures without visible colour become gray, such as the wholly clear
    // 5x5 one and the 8x8 one with three equal channels.
    EXPECT_EQ(with_pictures("", x3), "5x5 rgb, 6x6 rgb, 7x7 rgb, 8x8 rgb, 4x2 rgb");
    EXPECT_EQ(with_pictures("", x1a), "5x5 gray, 6x6 cmyk, 7x7 cmyk, 8x8 gray, 2x4 cmyk");
    EXPECT_EQ(with_pictures("page.ink = \"black\"", x3), "5x5 gray, 6x6 gray, 7x7 gray, 8x8 gray, 2x4 gray");
    EXPECT_THAT(with_pictures("", "none"), HasSubstr("6x6 rgb, 6x6 gray")) << "with its mask";
}

TEST(PrintFile, OfBlackInkTakesNoOther)
{
    SKIP_WITHOUT("gs");
    // The book touches many things that take a colour: a note, a picture, an ornament, a box, a
    // table and the page itself. The design gives them colours in RGB and in CMYK, and both must
    // end as black.
    Build const book("# One\n\nIt was late.[^1]\n\n![A map](map.png)\n\n* * *\n\n::: note Rain\nIt fell.\n:::\n\n| A |\n|---|\n| b |\n\n[^1]: Very.\n",
        "[theme]\npage.ink = \"black\"\ncolors = { accent = \"#8a6a3d\", muted = \"cmyk(0%, 20%, 40%, 30%)\", page = \"#f8f0e0\" }\n");
    book.write("map.png", png_of({ 255, 0, 0, 128 }, { 6, 6 }));
    for (auto const& standard : { x3, x1a }) {
        // Ghostscript prints one line for each page with the share covered by cyan, magenta,
        // yellow and black. The first three must be zero.
        auto const inks = output_of("gs -q -o - -sDEVICE=ink_cov FILE", book.as(standard).value());
        for (auto const line : lines_of(inks))
            EXPECT_THAT(std::string(line), testing::MatchesRegex(" *0.00000 +0.00000 +0.00000 +[0-9.]+ CMYK OK")) << standard;
    }
}

TEST(PrintFile, ScalesPhotographsThatAreFinerThanAPressCanShow)
{
    SKIP_WITHOUT("pdfimages");
    auto photograph = filled_with({ 180, 120, 60 }, { 3000, 2000 });
    // Adds 0 to 12 to each sample as a grain. The largest start is 180, so nothing goes over 192
    // and wraps around.
    for (std::size_t at = 0; at < photograph.samples.size(); ++at)
        photograph.samples[at] = static_cast<std::uint8_t>(photograph.samples[at] + at * at % 13);
    auto const jpeg = write_jpeg(photograph, 90).value();
    auto const printed = [&](std::string const& design, std::string const& profile = "") {
        Build const book("# One\n\n![](camera.jpg)\n\n![](inks.jpg)\n\n![](left.jpg) ![](right.jpg)\n", "[theme]\n" + design);
        for (auto const* name : { "camera.jpg", "left.jpg", "right.jpg" })
            book.write(name, jpeg);
        book.write("inks.jpg", write_cmyk_jpeg(Samples(3000 * 4, 9), { 3000, 1 }, 90).value());
        // Leaves out the two heading lines and keeps width, colour, encoding and horizontal pixels
        // per inch.
        return collapse_whitespace(output_of("pdfimages -list FILE | tail -n +3 | awk '{ print $4, $6, $9, $13 }'", book.as(x3, profile).value()));
    };
    // The first picture is printed 3.32 inches wide. Its 3000 pixels would be 904 to the inch, and
    // 1494 make 450. The two side by side are narrower and keep fewer pixels. A finest_photograph
    // of 0, below, turns the scaling off.
    EXPECT_EQ(printed(""), "1494 icc jpeg 450 1494 cmyk jpeg 450 933 icc jpeg 463 933 icc jpeg 463");
    EXPECT_THAT(printed("", "file.finest_photograph = 0"), StartsWith("3000 icc jpeg 904 3000 cmyk jpeg 904"));
    EXPECT_THAT(printed("page.ink = \"black\""), StartsWith("1494 gray jpeg 450 1494 gray jpeg 450")) << "a photograph stays a JPEG";
}

TEST(PrintFile, ShowsUnderAClearPictureWhatLiesThere)
{
    SKIP_WITHOUT("pdftoppm");
    // The clear picture stands on the page, in a box and in a note. Had it been laid on white, a
    // patch would show on this page colour: its blue is 192 against 255, far beyond the 20 allowed
    // below.
    Build const book("# One\n\n![](clear.png)\n\n::: aside\n![](clear.png)\n\nA note.[^1]\n:::\n\n[^1]: ![](clear.png)\n", "[theme]\ncolors.page = \"#f0e0c0\"");
    book.write("clear.png", png_of({ 255, 0, 0, 0 }, { 8, 1 }));
    auto const only_named = "intent.identifier = \"FOGRA39\""; // with a profile in the file, the viewer would imitate its press
    auto const drawn = [&](std::string const& standard) { return output_of("pdftoppm -r 40 FILE", book.as(standard, only_named).value()); };
    auto const see_through = drawn("none");
    // Bytes are compared as unsigned, since as signed ones 127 and 128 would lie 255 apart. Lists
    // of different length are unequal, so pages of another size or number fail as well.
    EXPECT_TRUE(std::ranges::equal(drawn(x3), see_through, [](unsigned char left, unsigned char right) { return std::abs(left - right) <= 20; })) << "type is solid black there";
}

TEST(PrintFile, ThatIsRefusedLeavesTheEarlierOne)
{
    struct Case {
        std::string name, file, standard, reason;
    };
    // One picture breaks off after 50 bytes, and the other has the first words of a PDF but no
    // body.
    Case const cases[] = {
        { "a.png", png_of({ 9, 9, 9 }).substr(0, 50), x1a, "a.png” is damaged: it ends too early" },
        { "a.pdf", "%PDF-1.4 and no more", x3, "a.pdf" },
    };
    for (auto const& [name, file, standard, reason] : cases) {
        Build const book("![](" + name + ")\n\n![](clear.png)\n");
        book.write(name, file);
        book.write("clear.png", png_of({ 255, 0, 0, 9 }));
        book.write("dist/book.pdf", "the earlier one");
        EXPECT_THAT(refusal(book.as(standard)), ContainsRegex(reason));
        EXPECT_EQ(files::read(book.output).value(), "the earlier one");
        // The sound picture beside the damaged one may have been prepared already, and nothing of
        // it may stay next to the earlier book.
        EXPECT_THAT(files::read_dir(book.output.parent_path()).value(), ElementsAre(book.output));
    }
}

TEST(PrintFile, IsCutAsItsDesignSaysOrNotMade)
{
    SKIP_WITHOUT("pdfinfo");
    // as() asks for a bleed of 0.125 inch in the profile, so a box that starts at 0 shows that the
    // design's own bleed wins. A5 is 148 mm wide, and 148 / 25.4 x 72 = 419.53 points.
    Build const in_millimetres("Words.\n", "[theme]\npage.trim = \"A5\"\npage.bleed = 0");
    EXPECT_THAT(collapse_whitespace(output_of("pdfinfo -box FILE", in_millimetres.as(x3).value())), HasSubstr("TrimBox: 0.00 0.00 419.53 595.28"));
    Build const with_commas("Words.\n", "[theme]\npage.trim = \"5,5x8,5in\"");
    EXPECT_THAT(refusal(with_commas.as(x3)), HasSubstr("The trim size “5,5x8,5in” can't be read."));
}

TEST(PrintFile, KeepsDrawingsAsLinesAndInksAsTheyAre)
{
    Build const book("![](a.svg)\n\n![](b.pdf)\n");
    book.write("a.svg", svg_of(R"(<g fill="red"><rect width="9" height="9" opacity="0.5"/></g>)"));
    book.write("b.pdf", pdf_picture("1.4"));
    // The half-clear square must be made solid without being turned into pixels, so no picture may
    // be in the file.
    EXPECT_FALSE(book.as(x3).value().contains("/Subtype/Image"));

    auto const inks = files::read("tests/data/pictures/inks.jpg").value();
    book.write("manuscript/01.md", "![](inks.jpg)\n");
    book.write("inks.jpg", inks);
    // A JPEG that is in CMYK already goes in byte for byte, since packing it again would lose
    // quality and shift its inks.
    EXPECT_TRUE(book.as(x1a).value().contains(inks));
}

TEST(PrintFile, CarriesTheAuthorsPrintingCondition)
{
    Build const book("Words.\n");
    std::string const names_a_file = "intent.profile = \"press.icc\"", reading = "reading the printing condition " + (book.folder / "press.icc").string();
    EXPECT_THAT(refusal(book.as(x3, names_a_file)), testing::StartsWith(reading + ": "));
    book.write("press.icc", *carried_file("colour/srgb-v2.icc"));
    EXPECT_EQ(refusal(book.as(x3, names_a_file)), reading + ": the printing condition is not a CMYK profile");

    // Both names have seven letters, so the sizes and offsets inside the profile still hold after
    // the change.
    auto const own = replace_all(separate::carried_profile(), "Folvane", "My shop");
    book.write("press.icc", own);
    auto const file = book.as(x1a, names_a_file).value();
    auto const profile = render::pdf_reader::key_reference(file, "/DestOutputProfile").value();
    // The profile is unpacked and compared with the author's. PDF/X-1a carries none by default, as
    // the first test shows, so it is here because the author named it.
    EXPECT_TRUE(render::pdf_reader::stream_data(render::pdf_reader::read_pdf_tail(file).value(), profile) == own);
    EXPECT_FALSE(book.as(x3, "intent.identifier = \"FOGRA39\"").value().contains("/DestOutputProfile")) << "ours is of another press";
}

TEST(PrintFile, InPiecesReadsAsTheWholeBook)
{
    SKIP_WITHOUT("pdftotext");
    std::string manuscript;
    for (auto const* title : { "Storm", "Calm", "Harbour" }) {
        manuscript += "# " + std::string(title) + "\n\n";
        for (int paragraph = 0; paragraph < 60; ++paragraph)
            manuscript += "The ship went on through the night.\n\n";
    }
    Build book(manuscript, "[frontmatter]\ncontents = true\n[theme]\npage.margin_inner = \"0.25in\"");
    auto const whole = output_of("pdftotext -layout FILE -", book.as(x3).value());
    EXPECT_THAT(whole, ContainsRegex("Harbour +[1-9][0-9]*\n"));
    // One byte is less than any book needs, so the work must be split. The list of contents is
    // part of the text compared, so its page numbers have to come out right across the pieces.
    book.memory = 1;
    for (auto const& standard : { x3, x1a })
        EXPECT_EQ(output_of("pdftotext -layout FILE -", book.as(standard).value()), whole) << standard;
}

TEST(PrintFile, ReadsAsItWasWrittenWhereLinesRepeatAHyphen)
{
    SKIP_WITHOUT("pdftotext");
    std::string words;
    for (int word = 0; word < 60; ++word)
        words += "achando-se ";
    auto const text = output_of("pdftotext -raw FILE -", Build("# Um\n\nEla estava " + words, "language = \"pt\"").as(x3).value());
    // In Portuguese a word broken at its hyphen shows the hyphen at the end of the line and again
    // at the start of the next. Only the second may be in the text, or a search or a copy would
    // find "achando--se". The next check takes out all spaces to show that nothing else was added
    // or lost.
    EXPECT_THAT(text, HasSubstr("achando\n-se"));
    EXPECT_THAT(replace_all(collapse_whitespace(text), " ", ""), HasSubstr(replace_all(words, " ", "")));
}

TEST(PrintFile, TakesAnEmojiAsText)
{
    Build const book("# One\n\nShe sent 😀 and left.\n"); // which faces for text have too
    for (auto const& standard : { x1a, x3 }) {
        auto const file = book.as(standard);
        // Stops here on a failure, because the lines below read the file through *file.
        ASSERT_TRUE(file) << refusal(file);
        EXPECT_THAT(output_of("pdftotext FILE -", *file), HasSubstr("sent 😀 and left."));
        EXPECT_THAT(output_of("pdffonts FILE", *file), HasSubstr("Type 3"));
        // The emoji is in a font of drawn glyphs, which could bring see-through parts with it.
        // Neither standard allows them, so no mask and no transparency group may be left.
        EXPECT_THAT(*file, testing::AllOf(Not(HasSubstr("/SMask")), Not(HasSubstr("/Transparency"))));
    }
}

}
