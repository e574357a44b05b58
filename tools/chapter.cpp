// Prints a Markdown chapter as the blocks that the program reads in it, or writes them back.
#include "folvane/chapter.hpp"
#include "base/files.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/markdown.hpp"

#include <iostream>
#include <vector>

namespace {

using namespace folvane;

constexpr std::string_view usage = R"(chapter FILE                         the blocks of the chapter, its paragraphs numbered
chapter --write FILE                 the text that is written for these blocks
chapter --replace 12 "Words." FILE   the author's text with the words of paragraph 12 changed
)";

// In the order in which the outline shows them.
void collect(ir::Blocks& blocks, std::vector<ir::Para*>& paragraphs)
{
    // List items and table cells are block lists of their own, so each goes through collect again
    // with the same result vector.
    auto collect_all = [&](std::vector<ir::Blocks>& all) {
        for (auto& some : all)
            collect(some, paragraphs);
    };
    // The pointers lead into the caller's blocks and hold only as long as no block list there
    // grows, shrinks or goes away. Kinds that fall to the last branch are passed over, along with
    // whatever they hold. A new kind with paragraphs inside needs a branch here, or the numbers
    // drift from those of numbered_outline.
    auto collect_in = Match {
        [&](ir::Para& para) { paragraphs.push_back(&para); },
        [&](ir::BlockQuote& quote) { collect(quote.blocks, paragraphs); },
        [&](ir::List& list) { collect_all(list.items); },
        [&](ir::Table& table) {
            collect_all(table.header);
            for (auto& row : table.rows)
                collect_all(row);
        },
        [&](ir::Written& written) { collect(written.blocks, paragraphs); },
        [&](ir::Aligned& aligned) { collect(aligned.blocks, paragraphs); },
        [&](ir::Aside& aside) { collect(aside.blocks, paragraphs); },
        [](auto&) {},
    };
    for (auto& block : blocks)
        std::visit(collect_in, block.kind);
}

std::string numbered_outline(ir::Blocks const& blocks)
{
    std::string text;
    std::size_t number = 0;
    // Naming the outline in the loop's initializer keeps it alive while its lines are walked.
    for (auto const& outline = chapter::outline(blocks); auto line : lines_of(outline)) {
        // Numbers are given by the text of the line, trimmed because nested ones may be indented.
        // This count must agree with the order in collect, since --replace takes its number from
        // here.
        auto label = trim_start(line).starts_with("paragraph") ? std::to_string(++number) : "";
        // Labels are set flush right in four places: 12 gets two spaces before it. The limit of 4
        // keeps the unsigned subtraction from wrapping once a label has five digits.
        text += std::string(4 - std::min<std::size_t>(label.size(), 4), ' ') + label + "  " + std::string(line) + "\n";
    }
    return text;
}

Result<std::string> run(std::vector<std::string_view> const& arguments)
{
    auto replaces = arguments.size() == 4 && arguments[0] == "--replace";
    auto writes = arguments.size() == 2 && arguments[0] == "--write";
    if (!replaces && !writes && arguments.size() != 1)
        return fail(std::string(usage));
    auto const path = std::string(arguments.back());
    auto const text = TRY(in_context("reading " + path, files::read(path)));
    auto blocks = import::markdown::read(text);
    if (writes)
        return render::markdown::blocks_to_markdown(blocks);
    if (!replaces)
        return numbered_outline(blocks);

    std::vector<ir::Para*> paragraphs;
    collect(blocks, paragraphs);
    // What doesn't read as a number becomes 0, which the range check refuses because paragraphs
    // count from 1.
    auto number = read_unsigned(arguments[1]).value_or(0);
    if (number < 1 || number > paragraphs.size())
        return fail("The chapter has the paragraphs 1 to " + std::to_string(paragraphs.size()) + ".");
    // The new words replace the paragraph's entire inline content as one plain string, so emphasis
    // or links in it are gone. The pointer writes into blocks, which is how rewrite gets to see
    // the change.
    paragraphs[number - 1]->c = { { ir::Str { std::string(arguments[2]) } } };
    return chapter::rewrite(text, blocks);
}

}

int main(int argument_count, char** arguments)
{
    auto result = run({ arguments + 1, arguments + argument_count });
    if (!result) {
        std::cerr << full_text(result.error()) << "\n";
        return 1;
    }
    std::cout << *result;
}
