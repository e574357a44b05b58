// Manuscripts as authors have them, each started as a book and looked at as its contents list shows it.
#include "base/text.hpp"
#include "folvane/import/about.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/new_book.hpp"
#include "tests/git_home.hpp"
#include "tests/temporary_folder.hpp"

#include <unicode/unistr.h>

namespace folvane::project {
namespace {

// Strings are joined as they come and only a Break adds a space, so the words of two paragraphs
// run together: 'In Whitby' above 'The road went on' gives 'In WhitbyThe road'. Some expected
// texts below contain such joints.
std::string first_words(ir::Blocks const& blocks)
{
    constexpr std::size_t count = 3;
    std::string text;
    ir::visit_inlines(blocks, [&](ir::Inline const& run) {
        if (auto const* words = std::get_if<ir::Str>(&run.kind))
            text += words->v;
        else if (std::holds_alternative<ir::Break>(run.kind))
            text += " ";
    });
    std::vector<std::string> words;
    for (auto const word : words_of(text))
        if (words.size() < count)
            words.emplace_back(word);
    return join(words, " ");
}

// "dedication (For my mother) / 1 The Letter (To Sherlock Holmes)": a number only where the book prints one, a kind where it
// is no chapter.
std::string contents(Project const& project)
{
    std::vector<std::string> lines;
    auto const book = load_book(project).value();
    for (auto const& section : book.sections) {
        // Pages made by the book have no source and are left out. A dedication is kept even so,
        // since the import may move it from the manuscript into the book's settings, where no file
        // stands for it.
        if (!section.source && section.kind != ir::SectionKind::Dedication)
            continue;
        auto const number = section.numbered && section.number ? std::to_string(*section.number) + " " : "";
        auto const kind = section.kind == ir::SectionKind::Chapter ? "" : std::string(section.kind.name()) + ": ";
        auto const title = section.show_title && section.source ? section.title.value_or("-") + " " : "";
        lines.push_back(kind + number + title + "(" + first_words(section.blocks) + ")");
    }
    return join(lines, " / ");
}

class Manuscripts : public testing::Test {
protected:
    Manuscripts() { git_home(); }

    // Runs the whole way of a new book: the bytes are imported, a project is started from the
    // result, and the project is opened from disk, so that the tests see what was written and not
    // what was in memory. Each .value() throws on failure and ends the test there.
    Project start(std::string const& name, std::string const& bytes, SourceSettings settings = {})
    {
        auto const book = folder.path / std::to_string(++started);
        // This overwrites whatever book the caller has set, so only the other settings, such as
        // folder, get through. Expectations with The Long Winter or Anna Lee rest on it.
        settings.book = { .title = "The Long Winter", .author = "Anna Lee" };
        auto source = import_source(name, bytes, settings).value();
        start_book(book, settings.book.title, settings.book.author, StartingDocument { name, bytes, std::move(source) }, KeepDocument::Yes).value();
        return open(book).value();
    }

    TemporaryFolder folder;
    int started = 0;
};

TEST_F(Manuscripts, BecomeTheBooksThatTheirAuthorsMeant)
{
    struct Case {
        std::string_view name, contents;
    };
    // The names are those of .docx files. A leading number is one that the book prints, while
    // 'Chapter One' and 'Chapter 1' are titles that carry their own, so no second number may stand
    // before them.
    constexpr Case cases[] = {
        { "styled",
            "dedication: (For my mother) / 1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“My dear fellow,”)"
            " / 4 A Visitor (We were seated)" },
        { "plain-centred",
            "Chapter One (To Sherlock Holmes) / Chapter Two (I had called) / Chapter Three (“My dear fellow,”) / Chapter Four (We were seated)"
            " / Chapter Five (When I glance)" },
        { "bold-two-lines",
            "1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“My dear fellow,”) / 4 A Visitor (We were seated)"
            " / 5 Home (When I glance)" },
        { "larger-prologue",
            "prologue: Prologue (Of all the) / 1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“My dear fellow,”)"
            " / 4 A Visitor (We were seated) / 5 Home (When I glance) / acknowledgments: Acknowledgments (I thank everybody)" },
        { "custom-based-prologue",
            "prologue: Prologue (Of all the) / 1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“My dear fellow,”)"
            " / 4 A Visitor (We were seated) / 5 Home (When I glance)" },
        { "auto-numbered", "Chapter 1 (To Sherlock Holmes) / Chapter 2 (I had called) / Chapter 3 (“My dear fellow,”) / Chapter 4 (We were seated)" },
        { "typed-toc",
            "1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“My dear fellow,”) / 4 A Visitor (We were seated)"
            " / 5 Home (When I glance)" },
        { "page-names",
            "1 The Letter (To Sherlock Holmes) / 2 Snow (I had called) / 3 The House on the Hill (“Ah,” said he,) / 4 A Visitor (We were seated)"
            " / 5 Home (When I glance)" },
        { "word-everything", "1 Tools (To Sherlock Holmes) / 2 Pictures (I had called) / 3 Verse (Tyger Tyger, burning)" },
    };
    for (auto const& [name, expected] : cases) {
        auto const file = std::string(name) + ".docx";
        EXPECT_EQ(contents(start(file, files::read(FOLVANE_SOURCE "/tests/data/manuscripts/" + file).value())), expected) << name;
    }
}

// Each has two chapters of two paragraphs.
TEST_F(Manuscripts, OfPlainTextAreReadAsTheyWereSaved)
{
    // The curly quotes, the dash, ë and é all exist in Windows-1252 and in the Macintosh encoding,
    // but as different bytes, so a wrong guess shows in the text.
    std::string const first = "“It was late,” said Zoë, “and the travellers came down from the hills — not one of the windows of the little town showed a light to them.”";
    std::string const second = "She didn’t knock; she went on, past the café and the church, until the road ended at the harbour and there was nothing left but the sea.";
    auto const book = [&](std::string const& begin, std::string const& end) {
        std::string text;
        for (auto const* title : { "Chapter One", "Chapter Two" })
            text += std::string(title) + end + begin + first + end + begin + second + end;
        return text;
    };
    // Cuts lines by turning spaces into line breaks, so the length stays the same. The search runs
    // backwards from margin bytes behind the start of a line, which gives lines of at most 72
    // bytes by default; the loop's ++start then steps over the break. The text needs a space
    // within each such stretch, since the result of rfind is used as an index. Margins count
    // bytes, so a line with curly quotes has fewer characters.
    auto const wrapped = [](std::string text, std::size_t margin = 72) {
        for (std::size_t start = 0; start + margin < text.size(); ++start) {
            start = text.rfind(' ', start + margin);
            text[start] = '\n';
        }
        return text;
    };
    auto const in = [](std::string const& encoding, std::string const& text) {
        auto const source = icu::UnicodeString::fromUTF8(text);
        // extract writes into a buffer of fixed size and returns the length, to which bytes is
        // then cut. Three times the UTF-8 length is ample: an ASCII letter grows from one byte to
        // two in UTF-16, and the other characters used here do not grow.
        std::string bytes(text.size() * 3, '\0');
        bytes.resize(static_cast<std::size_t>(source.extract(0, source.length(), bytes.data(), static_cast<std::uint32_t>(bytes.size()), encoding.c_str())));
        return bytes;
    };
    // All cases hold the same text, so one expected result serves for each. Line ends, encoding,
    // tabs or indents and the margin vary, and the import has to tell a break between paragraphs
    // from one that only ends a line.
    std::pair<std::string, std::string> const cases[] = {
        { "a line for each paragraph", book("", "\n") },
        { "in Windows-1252", in("windows-1252", book("", "\r\n")) },
        { "in UTF-16", "\xFF\xFE" + in("UTF-16LE", book("", "\n")) },
        { "in UTF-16 without a mark", in("UTF-16LE", book("", "\n")) },
        { "of an old Macintosh", in("macintosh", book("", "\n")) },
        { "with tabs", book("\t", "\n") },
        { "cut at a margin", "Chapter One\n\n" + wrapped(first) + "\n\n" + wrapped(second) + "\n\nChapter Two\n\n" + wrapped(first) + "\n\n" + wrapped(second) },
        { "cut at two margins", "Chapter One\n\n" + wrapped(first) + "\n\n" + wrapped(second) + "\n\nChapter Two\n\n" + wrapped(first, 60) + "\n\n" + wrapped(second, 60) },
        { "cut at a wide margin", "Chapter One\n\n" + wrapped(first, 130) + "\n\n" + wrapped(second, 130) + "\n\nChapter Two\n\n" + wrapped(first, 130) + "\n\n" + wrapped(second, 130) },
        { "with a line that was changed since it was cut", "Chapter One\n\n" + wrapped(first) + "\n\n" + wrapped(second) + "\n\nChapter Two\n\n" + wrapped(first) + "\n\n" + replace_all(wrapped(second), "went on, past the", "went on, past\nthe") },
        { "cut, with first lines that are indented", "Chapter One\n\n  " + wrapped(first) + "\n  " + wrapped(second) + "\n\nChapter Two\n\n  " + wrapped(first) + "\n  " + wrapped(second) },
    };
    for (auto const& [why, bytes] : cases) {
        auto const project = start("novel.txt", bytes);
        EXPECT_EQ(contents(project), "Chapter One (“It was late,”) / Chapter Two (“It was late,”)") << why;
        EXPECT_EQ(files::read(project.root / "manuscript/02-chapter-two.md"), "# Chapter Two\n\n" + first + "\n\n" + second + "\n") << why;
    }
    // The zero byte is built as a string of its own because a literal would end at it. It comes
    // out as U+FFFD, the replacement character.
    EXPECT_EQ(files::read(start("novel.md", "# Sea\n\n" + first + std::string(1, '\0') + "\n").root / "manuscript/01-sea.md"), "# Sea\n\n" + first + "\uFFFD\n") << "a byte of a crash";
    EXPECT_TRUE(import_source("a.txt", in("windows-1252", first))->is_encoding_sure);
    EXPECT_FALSE(import_source("a.txt", in("IBM850", "Zoë à Paris, déjà vu, l’été à la plage"))->is_encoding_sure);
}

TEST_F(Manuscripts, OfMarkdownStayAsWritten)
{
    std::string const code = "```\ndef leave(boat):\n    if boat:\n        print('Gone.')\n        return True\n\n    return False\n```\n";
    std::string const list = "- Boats\n    - Ferries\n        - Steam\n    - Rafts\n- Piers\n    - Wood\n    - Stone\n";
    std::string const verse = "The ferry leaves the pier\\\nand nobody is on it\\\nbut the gulls\n";
    // Each text stands in both chapters, and the second is read back. Parsed forms are compared,
    // so the written file may use other spaces or signs as long as they mean the same.
    for (auto const& text : { code, list, verse }) {
        auto const project = start("sea.md", "# Sea\n\n" + text + "\n# Shore\n\n" + text);
        auto const written = files::read(project.root / "manuscript/02-shore.md").value();
        EXPECT_EQ(import::markdown::read(written), import::markdown::read("# Shore\n\n" + text)) << written;
    }
}

// Where titles are plain lines, only the space around them and the text below tell them from others. "//" is a wide gap, "…" some prose,
// "~" half as much, and "≡" the same as "…", cut at a width.
TEST_F(Manuscripts, OfPlainTextHaveChaptersBelowPlainLines)
{
    std::string const sentence = "The road went on between wet hedges, and they walked it in silence until the rain stopped.", answer = join(std::vector(6, sentence), " "), paragraph = answer + " " + answer;
    auto cut = paragraph;
    // Each break replaces a space, and the next search starts 72 characters behind it, so cut has
    // the length and words of paragraph and differs only in its lines.
    for (std::size_t end = 72; end < cut.size(); end += 72)
        cut[end = cut.rfind(' ', end)] = '\n';
    // Turns the shorthand into a document: ' / ' leaves one empty line and ' // ' three, so 'ANNA
    // / … // BEN' is a title, an empty line, prose, three empty lines and the next title. A plain
    // line break in a case stays as it is and makes lines that stand close together.
    auto const typed = [&](std::string_view lines) {
        std::string text(lines);
        for (auto const& [sign, words] : { std::pair<std::string, std::string>(" // ", "\n\n\n\n"), { " / ", "\n\n" }, { "…", paragraph }, { "~", answer }, { "≡", cut } })
            text = replace_all(text, sign, words);
        return text + "\n";
    };
    // Only imports and starts no project, so these titles are those of the import alone. The
    // name's ending says what kind of text it is: .txt unless a check asks for .md.
    auto const titles_of = [&](std::string const& text, std::string const& name = "novel.txt") {
        std::vector<std::string> titles;
        auto const source = import_source(name, text, { .book = { .title = "The Long Winter", .author = "Anna Lee" } }).value();
        for (auto const& section : source.sections)
            titles.push_back(section.title.value_or("-"));
        return join(titles, " / ");
    };
    struct Case {
        std::string_view why, lines, titles;
    };
    // Where the result is 'The Long Winter', no line was taken for a title and the whole text is
    // one chapter named after the book. The speakers and the interview give 'ANNA' alone: the
    // first line becomes the title, and the names that follow stay in the text. The short letters
    // use the same names and prose, yet each name there heads a chapter. A list of contents helps
    // to find the titles but is no section itself.
    constexpr Case cases[] = {
        { "told by turns", "ANNA / … / … // BEN / … // ANNA / … // BEN / …", "ANNA / BEN / ANNA / BEN" },
        { "behind the rights", "© 2024 Anna Lee / All rights reserved. // Anna / … // Ben / … // Anna / … // Ben / … // Acknowledgments / …", "Anna / Ben / Anna / Ben / Acknowledgments" },
        { "in letters", "ANNA / Dear Ben, / … / With love, / Anna // BEN / Dear Anna, / … / With love, / Ben // ANNA / Dear Ben, / … / With love, / Anna // BEN / Dear Anna, / …", "ANNA / BEN / ANNA / BEN" },
        { "with a list that says so", "Contents / Prologue / Anna / Ben / Anna / Ben // Prologue / … // Anna / … // Ben / … // Anna / … // Ben / …", "Prologue / Anna / Ben / Anna / Ben" },
        { "with a motto behind a list", "Contents / Sails\nRopes\nMasts / Nobody asks the sea / Sails / … / Ropes / … / Masts / …", "Opening page / Sails / Ropes / Masts" },
        { "signatures far below letters", "Dear Ben, / … / With love, // Anna // Dear Anna, / … / With love, // Ben // Dear Ben, / … / With love, // Anna // Dear Anna, / … / With love, // Ben", "The Long Winter" },
        { "speakers", "ANNA / It rains. // BEN / It does. // ANNA / Where is the boat? // BEN / At the pier, where it has been since May. // ANNA / Good.", "ANNA" },
        { "an interview", "ANNA / Where were you born? // BEN / ~ // ANNA / And the boat? // BEN / ~ // ANNA / Who sold it? // BEN / ~", "ANNA" },
        { "short letters, headed by names", "ANNA / Dear Ben, / ~ // BEN / Dear Anna, / ~ // ANNA / Dear Ben, / ~ // BEN / Dear Anna, / ~", "ANNA / BEN / ANNA / BEN" },
        { "what each chapter has", "Sails / … // Exercise / … // Questions / … // Ropes / … // Exercise / … // Questions / … // Masts / … // Exercise / … // Questions / … // Keels / … // Exercise / … // Questions / …",
            "Sails / Ropes / Masts / Keels" },
        { "a listed title of Roman letters", "Contents / Introduction / Midi / Snow / Rain // Introduction / … // Midi / … // Snow / … // Rain / …", "Introduction / Midi / Snow / Rain" },
        { "behind steps, in a text that is cut", "Apple Pie / 1. Peel the apples, cut them into quarters, and leave them in the cold.\n2. Roll out the dough, which has to be as thin as the rim of a plate.\n3. Wait. // Soup / ≡ // Bread / ≡ // Jam / ≡",
            "Apple Pie / Soup / Bread / Jam" },
        { "behind songs and timelines, without any gap",
            "Sails / … / 1944 Anna is born in Whitby, the third child of a fisherman\n1951 The ferry stops, and the family moves to the next town\n1963 She leaves for London with a suitcase and eleven pounds / Ropes / … / Masts / … / Keels / …",
            "Sails / Ropes / Masts / Keels" },
        { "some paragraphs are cut", "Sails / … / … / ≡ / … / Ropes / ≡ / … / … / Masts / … / … / ≡", "Sails / Ropes / Masts" },
        { "days", "Contents / 6. Mai 1944\t3\n7. Mai 1944\t14\n12. Mai 1944\t25\n1. Juni 1944\t36 // 6. Mai 1944 / … // 7. Mai 1944 / … // 12. Mai 1944 / … // 1. Juni 1944 / …", "6. Mai 1944 / 7. Mai 1944 / 12. Mai 1944 / 1. Juni 1944" },
        { "below rows of signs", "======================== / Sails / … / ======================== / Ropes / … / ======================== / Masts / …", "Sails / Ropes / Masts" },
        { "numbers", "1. / … // 2. / … // 3. / …", "1. / 2. / 3." },
        { "numbers in front of the word", "1. Kapitel / … / 2. Kapitel / …", "1. Kapitel / 2. Kapitel" },
        { "places and their years", "1. Summer 1944 / … / 2. Berlin 1945 / … / 3. Home 1947 / …", "Summer 1944 / Berlin 1945 / Home 1947" },
        { "speech behind a line without a full stop", "… / He looked up / “Who is there?” / … / Nothing / “Hello?” / … / Then silence / “Ben?” / … / A bell / “At last.” / …", "The Long Winter" },
        { "numbers that the book has, too", "1. Sails / … / 2. Ropes / … / 3. Masts / …", "Sails / Ropes / Masts" },
    };
    // Numbers are taken off where a title remains without them: '1. Sails' gives 'Sails'. '1.' and
    // '1. Kapitel' keep theirs, and so does '6. Mai 1944', where the number is part of a date.
    for (auto const& [why, lines, titles] : cases)
        EXPECT_EQ(titles_of(typed(lines)), titles) << why;
    EXPECT_EQ(titles_of(typed("Sails / … / Ropes / … / Masts / … / 3. It rains.\n5. Hemp / … / Keels / …"), "novel.md"), "Sails / Ropes / Masts / Keels") << "items whose numbers don't count on";
}

TEST_F(Manuscripts, OfPlainTextHavePartsInTheirOwnLanguage)
{
    auto const text = "\n\n" + join(std::vector(8, std::string("Det var sent när de kom ned från kullarna, och han sa att det inte var långt till huset.")), " ") + "\n\n";
    // No setting names the language, so the Swedish words for part and chapter have to be found in
    // the text itself. A part has only a title and shows empty parentheses, and the third chapter
    // stands below the second part.
    EXPECT_EQ(contents(start("novel.txt", "Första delen\n\nFörsta kapitlet" + text + "Andra kapitlet" + text + "Andra delen\n\nTredje kapitlet" + text)),
        "part: Första delen () / Första kapitlet (Det var sent) / Andra kapitlet (Det var sent) / part: Andra delen () / Tredje kapitlet (Det var sent)");
}

TEST_F(Manuscripts, OfPlainTextKeepTheLinesOfTheirSpeakers)
{
    // Lines cut at a margin and lines that begin a speech look alike except for the dash. A line
    // without one continues the speech above, so these five lines become three paragraphs.
    std::string const said = "– Where did they go when the rain had stopped, and who was it\nthat sang on the road?\n– Home, I think, though nobody saw them pass the church that\nevening.\n– Alone?";
    auto const project = start("talk.txt", "Chapter One\n\n" + said + "\n\nShe went to the window, where the light was better, and looked\nat the road for a long time.\n\nNobody came, and in the end she shut the window, took her coat\nand left.\n");
    EXPECT_EQ(files::read(project.root / "manuscript/01-chapter-one.md").value(),
        "# Chapter One\n\n– Where did they go when the rain had stopped, and who was it that sang on the road?\n\n– Home, I think, though nobody saw them pass the church that evening.\n\n– Alone?\n\n"
        "She went to the window, where the light was better, and looked at the road for a long time.\n\nNobody came, and in the end she shut the window, took her coat and left.\n");
}

TEST_F(Manuscripts, OfPlainTextKeepTheLinesOfVerse)
{
    // The prose is cut at a margin and has to be joined again, while the verse must keep its
    // lines. Both stand in one chapter, so a single decision for the whole text cannot satisfy
    // both.
    std::string const prose = "\n\nThe road went on between wet hedges, and they walked it in silence\nuntil the rain stopped and somebody began to sing a song that all of\nthem knew.\n\n";
    std::string const verse = "The ferry left the pier at dawn, and nobody had seen it go,\nAnd all the lamps along the shore were burning still, and low,\nBut no one came to put them out, and no one came to stay,\nAnd it was day.";
    auto const project = start("song.txt", "Chapter One" + prose + prose + verse + prose + prose + verse + prose + prose);
    auto const written = files::read(project.root / "manuscript/01-chapter-one.md").value();
    EXPECT_EQ(split(written, replace_all(verse, "\n", "\n\n")).size(), 3U) << written;
    EXPECT_TRUE(written.contains("in silence until the rain stopped")) << written;

    std::string const paragraph = "\n\n" + replace_all(std::string(trim(prose)), "\n", " ") + "\n\n"; // on one line, as most write today
    // Here no prose is cut at a margin, so the breaks within these lines are meant: a timeline, a
    // letter's end and a poem in lower case keep a paragraph for each line.
    for (std::string const lines : { "1944 Anna is born in Whitby, the third child of a fisherman\n1951 The ferry stops, and the family moves to the next town\n1963 She leaves for London with a suitcase and eleven pounds",
             "With all my love from the harbour, and from everybody here\nAnna",
             "the sea that gave us nothing but the salt upon our open hands\nthe night that came across the hills and never knew our names\nthe lamp that no one lit again when all the boats were sold" })
        EXPECT_TRUE(files::read(start("novel.txt", "Chapter One" + paragraph + lines + paragraph).root / "manuscript/01-chapter-one.md").value().contains(replace_all(lines, "\n", "\n\n"))) << lines;

    // These lines are long, much alike in length and full of names with capitals, so they resemble
    // prose cut at a margin. No title is found, hence the file is named after the book. value_or
    // turns a missing file into a failed check instead of an exception.
    std::string const stanza = "Laura knew nothing of the storm, and David went down to the harbour\nNina heard the bells of the old church, and Clara saw the ferry\nMartin sold the boat in the spring, and Anna closed the door";
    EXPECT_TRUE(files::read(start("long-lines.txt", stanza + "\n\n" + stanza).root / "manuscript/01-the-long-winter.md").value_or("").contains(replace_all(stanza, "\n", "\n\n")));

    std::string poems;
    for (auto const* title : { "FERRY", "LAMPS", "SNOW" })
        poems += std::string(title) + "\n\nThe ferry leaves the pier\nand nobody is on it\n\nbut the gulls\n    and the wind\n\n- gulls\n- wind\n\n- gulls\n\n\n";
    // A stanza's end is written as two empty lines, a line's end as one, so 'is on it' and 'but
    // the gulls' stand further apart than the lines around them. The indent of 'and the wind' is
    // dropped, and the items join in one list although an empty line parted them.
    EXPECT_EQ(files::read(start("poems.txt", poems).root / "manuscript/02-lamps.md"), "# LAMPS\n\nThe ferry leaves the pier\n\nand nobody is on it\n\n\nbut the gulls\n\nand the wind\n\n- gulls\n- wind\n- gulls\n");

    std::string collection; // a stanza's first line is no title, though one looks the same
    for (auto const* title : { "The Ferry", "The Lamp", "The Snow", "The Road", "The Mill" })
        collection += std::string(title) + "\n\nThe boat is in the field\nand no rope holds it.\n\nMy hand is on the door\nand the river is near.\n\nA crow sits on the mill\nand the winter comes.\n\n\n\n";
    auto const poems_of_stanzas = start("collection.txt", collection);
    EXPECT_EQ(contents(poems_of_stanzas), "1 The Ferry (The boat is) / 2 The Lamp (The boat is) / 3 The Snow (The boat is) / 4 The Road (The boat is) / 5 The Mill (The boat is)");
    EXPECT_TRUE(files::read(poems_of_stanzas.root / "manuscript/02-the-lamp.md").value_or("").contains("holds it.\n\n\nMy hand is on the door\n\nand"));

    std::string const line = "The road went on between wet hedges, and they walked it in silence until the rain stopped.\n", lines = line + line;
    auto const grouped = files::read(start("groups.txt", "Chapter One\n\n" + lines + "\n" + lines + "\n" + lines + "\nChapter Two\n\n" + lines).root / "manuscript/01-chapter-one.md").value();
    EXPECT_FALSE(grouped.contains("\n\n\n")) << "where many paragraphs stand behind an empty line, it parts no scenes\n"
                                             << grouped;
}

TEST_F(Manuscripts, OfPlainTextHaveNoSigns)
{
    // Some of these lines look like Markdown: a link's definition, a tag, a note that nobody
    // calls, and days that could be items of a list. Each needs a backslash in the written file,
    // or it would be read as syntax and not as words. The real lists and the note that is called
    // are to be kept as such.
    auto const project = start("talk.txt", "Chapter One\n\n[Narrator]: Silence.\n\n<sigh>\n\n[^1]: Nobody calls this.\n\n- Open the window.\n- Close it.\n\n1. Eggs\n1. Milk\n\nSo on\n\n12. Mai 1944\n15. Mai 1944\n\nThey went on.[^2]\n\n[^2]: In May.\n");
    // The paragraphs join without a space, so '[Narrator]: Silence.<sigh>[^1]: Nobody' counts as
    // three words although it comes from three blocks.
    EXPECT_EQ(contents(project), "Chapter One ([Narrator]: Silence.<sigh>[^1]: Nobody)");
    // Numbers are made to count: the second '1.' becomes 2, and the called note, typed as 2,
    // becomes 1, since the line typed as note 1 is text now.
    EXPECT_EQ(files::read(project.root / "manuscript/01-chapter-one.md").value(),
        "# Chapter One\n\n\\[Narrator]: Silence.\n\n\\<sigh>\n\n\\[^1]: Nobody calls this.\n\n- Open the window.\n- Close it.\n\n1. Eggs\n2. Milk\n\nSo on\n\n12\\. Mai 1944\n\n15\\. Mai 1944\n\nThey went on.[^1]\n\n[^1]: In May.\n");
}

TEST_F(Manuscripts, OfPlainTextHaveScenesWhateverPartsThem)
{
    std::string const text = "The road went on between wet hedges, and they walked it in silence until the rain stopped and somebody began to sing a song that all of them knew.";
    // Goes from the typed text to the text of the chapter files without a folder or project, and
    // joins the files in order. The settings are empty, so no title or author takes part.
    auto const chapters = [](std::string const& typed) {
        std::string written;
        for (auto const& chapter : imported_chapter_files(import_source("novel.txt", typed, {}).value().sections))
            written += chapter.second;
        return written;
    };
    // In Markdown some of these mean something else: '~~~' opens code, '-' a list item, '>>' a
    // quotation. On a line of their own between paragraphs they all have to become '* * *', with
    // empty lines around them or without.
    for (auto const& signs : std::vector<std::string> { "~~~", "*", "-", "* *", ">>", std::string(40, '~'), std::string(40, '#') })
        for (std::string const end : { "\n", "\n\n" })
            EXPECT_EQ(chapters("Chapter 1\n\n" + text + end + signs + end + text + "\n\nChapter 2\n\n" + text), "# Chapter 1\n\n" + text + "\n\n* * *\n\n" + text + "\n# Chapter 2\n\n" + text + "\n") << signs;
    EXPECT_TRUE(chapters("Chapter 1\n\n" + text + "\n\n" + std::string(40, '=') + "\n\n" + text).contains("* * *")) << "not above a title";
    EXPECT_TRUE(chapters("Name:\n\n" + std::string(40, '.')).contains(std::string(40, '.'))) << "to be filled in";
    EXPECT_TRUE(chapters("Chapter 1\n\n" + text + "\n\n```\n\nChapter 2\n\n" + text).contains("# Chapter 2")) << "code without an end";
}

TEST_F(Manuscripts, BringThePicturesBesideThem)
{
    auto const picture = files::read(FOLVANE_SOURCE "/tests/data/pictures/opaque.png").value();
    folder.write("desk/art/my map.png", picture);
    folder.write("desk/diary.txt", "no picture");
    std::string const text = "# Sea\n\n![](art/my%20map.png)\n\n![](gone.png)\n\n![](diary.txt)\n";
    auto const project = start("sea.md", text, { .folder = folder.path / "desk" });
    EXPECT_EQ(files::read(project.root / "figures/my map.png"), picture);
    // %20 is decoded to find the file and to name the copy. The new path has a space, which a
    // Markdown destination only allows between angle brackets. A missing file and one that is no
    // picture keep the address as typed.
    EXPECT_EQ(files::read(project.root / "manuscript/01-sea.md"), "# Sea\n\n![](<figures/my map.png>)\n\n![](gone.png)\n\n![](diary.txt)\n");
    EXPECT_EQ(import_source("sea.md", text)->missing_pictures, (std::vector<std::string> { "art/my%20map.png", "gone.png", "diary.txt" })) << "dropped on the window";
}

TEST_F(Manuscripts, SayWhoWroteThem)
{
    // 'Your Name' is what stands in a new book that has no author, so the last case shows that
    // none was found.
    std::pair<std::string, std::string> const cases[] = {
        { "author: Anna Lee", "Anna Lee" },
        { "Author: 'Anna Lee'", "Anna Lee" },
        { "author: [Anna Lee, \"Bo Ek\"]", "Anna Lee, Bo Ek" },
        { "author:\n  - Anna Lee\n  - Bo Ek", "Anna Lee, Bo Ek" },
        { "tags: sea", "Your Name" },
    };
    for (auto const& [line, author] : cases) {
        auto const text = "---\ntitle: \"Salt: A Life\"\n" + line + "\n---\n\n# Snow\n\nThe road went on.\n";
        auto const about = import::about::document_about("draft 3.md", text);
        EXPECT_EQ(about.title, "Salt: A Life");
        EXPECT_EQ(about.author.value_or("Your Name"), author) << line;
        auto const book = folder.path / std::to_string(++started);
        start_book(book, *about.title, "", StartingDocument { "draft 3.md", text, import_source("draft 3.md", text).value() }).value();
        EXPECT_EQ(read_metadata(open(book).value())->author, author) << line;
        EXPECT_EQ(files::read(book / "manuscript/01-snow.md"), "# Snow\n\nThe road went on.\n");
    }
    // start() gives the author as Anna Lee, and a name given there wins over the one in the
    // document's head.
    auto const typed = start("novel.md", "---\nauthor: Bo Ek\n---\n\n# Snow\n\nThe road went on.\n");
    EXPECT_EQ(read_metadata(typed)->author, "Anna Lee");
}

TEST_F(Manuscripts, FillInTheFormForTheirBook)
{
    struct Case {
        std::string_view pages, title, author;
    };
    // In these cases a name is the author only with 'by' or 'von' before it: 'The Storm / Anna
    // Lee' leaves the author open. In turn 'By Night' is a title, although it begins with that
    // word. A quotation's 'by Jules Marsh' is passed over for the page behind it. A list of
    // contents or a chapter's heading fills in nothing.
    constexpr Case cases[] = {
        { "Wuthering Heights / by Emily Marsh / # Chapter 1 / It was late.", "Wuthering Heights", "Emily Marsh" },
        { "The Storm / by Anna Lee / 85,000 words", "The Storm", "Anna Lee" },
        { "The Storm / Anna Lee / 85,000 words", "The Storm", "" },
        { "The Storm / by Anna Lee | press@northgate.example / ISBN 978-3-16-148410-0", "The Storm", "Anna Lee" },
        { "The Great War / 1914-1918 / by Anna Lee", "The Great War", "Anna Lee" },
        { "Das Tagebuch / von Anna Lee / 11.03.1944", "Das Tagebuch", "Anna Lee" },
        { "Anna Lee / 12 High Street / anna@lee.example / 85,000 words / THE STORM / A Novel / by Anna Lee", "THE STORM", "Anna Lee" },
        { "“The sea is everything.” / by Jules Marsh | The Storm / by / Anna Lee", "The Storm", "Anna Lee" },
        { "By Night / Anna Lee", "By Night", "" },
        { "Contents / Long Stories / The Blue Door | # Long Stories", "", "" },
        { "# Chapter 1: Whitby / The Harbour", "", "" },
    };
    for (auto const& [pages, title, author] : cases) {
        // The signs differ from those of the plain text cases above: ' / ' still ends a paragraph,
        // but ' | ' starts a new page, by a comment that the import takes for a page break.
        auto const text = replace_all(replace_all(pages, " / ", "\n\n"), " | ", "\n\n<!-- page break -->\n\n");
        auto const about = import::about::document_about("draft.md", text);
        EXPECT_EQ(about.title.value_or(""), title) << pages;
        EXPECT_EQ(about.author.value_or(""), author) << pages;
    }
}

TEST_F(Manuscripts, KeepTitlesThatBeginLikeOtherLines)
{
    std::string const text = "\n\nThe road went on between wet hedges, and they walked it in silence until the rain stopped and somebody began to sing a song that all of them knew.\n\n";
    // 'To' and 'By' can begin dedications and author lines as well. Here the lines are headings
    // with a class or with text below, so they have to stay titles: the part keeps its name and is
    // not taken for a dedication to the North.
    std::pair<std::string, std::string> const cases[] = {
        { "# To the North {.part}\n\n# Snow" + text + "# Home" + text, "part: 1 To the North () / 1 Snow (The road went) / 2 Home (The road went)" },
        { "# Snow" + text + "# By Night" + text + "# By the Sea" + text + "# By Land and Sea" + text, "1 Snow (The road went) / 2 By Night (The road went) / 3 By the Sea (The road went) / 4 By Land and Sea (The road went)" },
    };
    for (auto const& [document, expected] : cases)
        EXPECT_EQ(contents(start("novel.md", document)), expected);
    EXPECT_EQ(import::about::document_about("a.md", "“The Storm”\n\nby Anna Lee\n\n# One" + text).title, "The Storm");
}

TEST_F(Manuscripts, LeaveTheirFirstPagesToTheBook)
{
    std::string const text = "The road went on between wet hedges, and they walked it in silence until the rain stopped and somebody began to sing a song that all of them knew.";
    // Tells what became of the first pages: first the settings that were written to the project,
    // then the sections as contents() shows them. The front is split into pages at ' | ', and each
    // gets a page break behind it, the last one too, so the first chapter begins on a page of its
    // own.
    auto const details = [&](std::string const& front) {
        std::string break_page = "\n\n<!-- page break -->\n\n", document;
        for (auto const page : split(front, " | "))
            document += replace_all(page, " / ", "\n\n") + break_page;
        auto const project = start("novel.md", document + "# Snow\n\n" + text + "\n\n# Home\n\n" + text);
        std::string told;
        // The book table comes before frontmatter, so subtitle or isbn precede colophon and
        // dedication. Values that are no strings are passed over, and so are title, author and
        // language. A line break in a value is shown as a slash: 'For my mother/and Tom' has one,
        // while the two in 'Cover design by Jo Smith//Edited by Ruth Carver' are an empty line.
        for (auto const* table : { "book", "frontmatter" })
            for (auto const& [key, value] : std::get<TomlTable>(project.config.at(table).kind))
                if (auto const* words = std::get_if<std::string>(&value.kind); words && key != "title" && key != "author" && key != "language")
                    told += key + ": " + replace_all(*words, "\n", "/") + "; ";
        // The two chapters are the same in each case and are shortened to '…'. A result of '…'
        // alone thus means that the pages told nothing new and left no section behind. If a
        // chapter came out differently, the replacement would not match and the whole list would
        // show.
        return told + replace_all(contents(project), "1 Snow (The road went) / 2 Home (The road went)", "…");
    };
    // Neighbouring cases differ in the line that decides: 'Meditations' below the author is a
    // subtitle, 'London' a line for the colophon; '# For Tom' is a dedication, '# To the North
    // {.part}' a part. A line that names a second author is kept, since the book knows only Anna
    // Lee, while 'Anna Lee, PhD, MBA' is her alone and goes. A dedication shows twice, as a
    // setting and as the page made from it; an epigraph stays a section of the manuscript.
    std::pair<std::string, std::string> const cases[] = {
        { "THE LONG / WINTER / by / Anna Lee", "…" },
        { "The Long Winter / A Novel / by Anna Lee", "subtitle: A Novel; …" },
        { "The Long Winter / by Rev. Anna Lee", "…" },
        { "The Long Winter / Prof. Dr. Anna Lee", "…" },
        { "Dame Anna Lee / The Long Winter / A Novel", "subtitle: A Novel; …" },
        { "The Long Winter / by Anna Lee, PhD, MBA", "…" },
        { "The Long Winter / by Anna Lee, Bo Ek", "subtitle: by Anna Lee, Bo Ek; …" },
        { "The Long Winter | © 2019, 2024 Anna Lee and Bo Ek / All rights reserved. / ISBN 978-3-16-148410-0 / Cover by Jo",
            "copyright_holder: Anna Lee and Bo Ek; copyright_year: 2019, 2024; isbn: 978-3-16-148410-0; colophon: Cover by Jo; …" },
        { "The Long Winter | For my mother / and Tom", "dedication: For my mother/and Tom; dedication: (For my mother) / …" },
        { "“The sea is everything.” / — Jules Verne", "epigraph: (“The sea is) / …" },
        { "Anna Lee / 12 High Street / The Long Winter / by Anna Lee", "epigraph: (12 High Street) / …" },
        { "# The Long Winter / # by Anna Lee", "…" },
        { "# The Long Winter / ## A Novel / ### by Anna Lee", "subtitle: A Novel; …" },
        { "# The Long Winter / ## A Novel", "subtitle: A Novel; …" },
        { "# The Long Winter / # A Novel", "subtitle: A Novel; …" },
        { "# The Long Winter / # The Quay", "part: 1 The Quay () / …" },
        { "# The Long Winter / # Letters", "part: 1 Letters () / …" },
        { "# The Long Winter / # A Play in the Park", "part: 1 A Play in the Park () / …" },
        { "The Long\\\nWinter\\\nA Novel\\\nby Anna Lee", "subtitle: A Novel; …" },
        { "The long winter\\\nhas come to stay", "epigraph: (The long winter) / …" },
        { "# For my mother", "dedication: For my mother; dedication: (For my mother) / …" },
        { "# For Tom", "dedication: For Tom; dedication: (For Tom) / …" },
        { "# To the North {.part}", "part: 1 To the North () / …" },
        { "For my brother / Tom Carter / 1990-2020", "dedication: For my brother/Tom Carter/1990-2020; dedication: (For my brother) / …" },
        { "“The sea is everything.” / by Jules Marsh", "epigraph: (“The sea is) / …" },
        { "Copyright © 2024 Anna Lee / Cover design by Jo Smith / anna@lee.example", "copyright_year: 2024; colophon: Cover design by Jo Smith//anna@lee.example; …" },
        { "Copyright © 2024 Anna Lee / All rights reserved. / Cover design by Jo Smith / Edited by Ruth Carver",
            "copyright_year: 2024; colophon: Cover design by Jo Smith//Edited by Ruth Carver; …" },
        { "Northgate Press / 12 High Street, Whitby / Copyright © 2024 Anna Lee / Maps by Tom Reed / Edited by Ruth Carver",
            "copyright_year: 2024; colophon: Northgate Press//12 High Street, Whitby//Maps by Tom Reed//Edited by Ruth Carver; …" },
        { "© 2024 Anna Lee / © 2019 Ida Holm / Illustrations © 2020 Bo Ek", "copyright_year: 2024; colophon: © 2019 Ida Holm//Illustrations © 2020 Bo Ek; …" },
        { "Anna Lee / 12 High Street / Whitby / 01947 555 0100 / The Long Winter / 1914-1918 / by Anna Lee / anna@lee.example", "subtitle: 1914-1918; …" },
        { "The Long Winter / by Anna Lee / Translated by Ruth Carver", "colophon: Translated by Ruth Carver; …" },
        { "The Long Winter / by Anna Lee / A Novel", "subtitle: A Novel; …" },
        { "The Long Winter / by Anna Lee / A mia madre", "dedication: A mia madre; dedication: (A mia madre) / …" },
        { "Anna Lee / The Long Winter / Roman / For my mother", "subtitle: Roman; dedication: For my mother; dedication: (For my mother) / …" },
        { "The Long Winter / by Anna Lee / My Life at Sea", "subtitle: My Life at Sea; …" },
        { "The Long Winter / by Anna Lee / Meditations", "subtitle: Meditations; …" },
        { "The Long Winter / by Anna Lee / Kurzgeschichten", "subtitle: Kurzgeschichten; …" },
        { "The Long Winter / by Anna Lee / Vegan Cooking", "subtitle: Vegan Cooking; …" },
        { "The Long Winter / by Anna Lee / Short Stories / London", "subtitle: Short Stories; colophon: London; …" },
        { "The Long Winter / by Anna Lee / London", "colophon: London; …" },
        { "The Long Winter / by Anna Lee / First Draft", "colophon: First Draft; …" },
        { "The Long Winter / by Anna Lee / New York", "colophon: New York; …" },
        { "The Long Winter / by Anna Lee / Rosa Lind Literary Agency / Please do not share", "colophon: Rosa Lind Literary Agency//Please do not share; …" },
        { "The Long Winter / by Anna Lee / Pictures by Ida Holm", "colophon: Pictures by Ida Holm; …" },
        { "The Long Winter / Stories from Whitby / Edited by Anna Lee", "subtitle: Stories from Whitby; colophon: Edited by Anna Lee; …" },
        { "# The Long Winter / # Anna Lee / ## A Novel", "subtitle: A Novel; …" },
        { "# The Long Winter / # Anna Lee / ## A Novel / Northgate Press", "subtitle: A Novel; colophon: Northgate Press; …" },
        { "The Long Winter / by Anna Lee / ## Stories / Sails / Ropes", "Stories (SailsRopes) / …" },
        { "The Long Winter / by Anna Lee / Northgate House", "colophon: Northgate House; …" },
        { "The Long Winter / by Anna Lee / Northgate Press", "colophon: Northgate Press; …" },
        { "The Long Winter / by Anna Lee / Snow / Nobody waits at the harbour today, / the boats are gone", "epigraph: (SnowNobody waits at) / …" },
        { "The Long Winter / by Anna Lee / Haiku / old pond / a frog jumps in / the sound of water", "subtitle: Haiku; epigraph: (old ponda frog) / …" },
        { text, "untitled: (The road went) / …" },
    };
    for (auto const& [front, expected] : cases)
        EXPECT_EQ(details(front), expected) << front;

    std::string const motto = "\n\n\n\nThe sea gives nothing back.\n\nJules Carter\n\n\n\n", chapters = "Chapter 1\n\n" + text + "\n\nChapter 2\n\n" + text;
    EXPECT_EQ(contents(start("for-tom.txt", "For Tom" + motto + chapters)), "dedication: (For Tom) / epigraph: (The sea gives) / Chapter 1 (The road went) / Chapter 2 (The road went)");
    EXPECT_EQ(contents(start("rights.txt", "© 2024 Anna Lee\n\nAll rights reserved." + motto + chapters)), "epigraph: (The sea gives) / Chapter 1 (The road went) / Chapter 2 (The road went)");
    // The name on the title page is not letter for letter the author's: a first name is shortened
    // or a second one added. It must still count as the same person, or the title page would
    // become a section before Chapter 1.
    for (auto const& [author, named] : { std::pair("Rev. Anna Lee", "Rev. A. Lee"), { "Joh. Bach", "Joh. Seb. Bach" } })
        EXPECT_EQ(import_source("novel.txt", std::string("The Long Winter\n\nA Novel\n\n") + named + "\n\n\n\n" + chapters, { .book = { .title = "The Long Winter", .author = author } })->sections.front().title, "Chapter 1") << named;
    // The notice is followed by 'In Whitby' and, from the loop, twenty paragraphs with no wide gap
    // between them. Only the notice may be taken away; the rest is one chapter that is named after
    // the book.
    std::string novel = "Copyright © 2024 Anna Lee\n\nAll rights reserved.\n\n\n\nIn Whitby\n\n";
    for (auto i = 0; i < 20; ++i)
        novel += text + "\n\n";
    EXPECT_EQ(contents(start("novel.txt", novel)), "The Long Winter (In WhitbyThe road)") << "it is longer than a copyright page";
    EXPECT_EQ(contents(start("story.md", "The Long Winter\n\nby Anna Lee\n\nIn Whitby\n\n" + text)), "1 The Long Winter (In WhitbyThe road)") << "a line of the text is no subtitle";
}

}
}
