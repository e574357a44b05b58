// Manuscripts as authors have them, each started as a book and looked at as its contents list shows it.
#include "base/text.hpp"
#include "folvane/project.hpp"
#include "folvane/project/new_book.hpp"
#include "tests/git_home.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane::project {
namespace {

std::string first_words(ir::Blocks const& blocks)
{
    constexpr std::size_t count = 3;
    std::string text;
    ir::visit_inlines(blocks, [&](ir::Inline const& run) {
        if (auto const* words = std::get_if<ir::Str>(&run.kind))
            text += words->v;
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

    Project start(std::string const& name, std::string const& bytes, SourceSettings settings = {})
    {
        auto const book = folder.path / std::to_string(++started);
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

}
}
