// Small books and designs, and the parts of their sources that a test compares.
#pragma once

#include "base/text.hpp"
#include "folvane/render/typst_gen.hpp"

#include <gtest/gtest.h>

namespace folvane::render::typst_gen {

inline ir::Inline str(std::string text) { return { ir::Str { std::move(text) } }; }
inline ir::Block para(std::string text, std::string role = "body") { return { ir::Para { std::move(role), { str(std::move(text)) } } }; }

inline TomlValue settings(std::string_view toml)
{
    auto table = parse_toml(toml);
    EXPECT_TRUE(table) << toml;
    return { table ? *table : TomlTable {} };
}

// The program's defaults without what would dress up every small source, and above them what a test is about.
inline Design design_of(std::string_view toml)
{
    auto layer = settings(R"(
page = { bleed = "0in" }
chapter = { number_style = "numeral", number_case = "normal", number_size = "1em", title_size = "1.8em", opener = "plain", lead_words = 0 }
part = { number_style = "numeral", number_format = "{n}", title_size = "1.8em", title_case = "normal" }
book = { number_style = "numeral", number_format = "{n}", title_size = "1.8em" }
scene_break = { style = "ornament" }
fonts = { body.typst = "serif", display.typst = "serif", mono.typst = "serif" }
)");
    theme::merge(layer, settings(toml));
    return theme::defaults(&layer);
}

inline ir::Book book_of(std::vector<ir::Section> sections) { return { { .title = "The Long Road", .author = "A. Writer" }, std::move(sections) }; }

inline std::string source_of(ir::Book const& book, std::string_view toml = "", std::filesystem::path const& folder = FOLVANE_SOURCE "/tests/data/typst")
{
    auto const design = design_of(toml);
    return generate({ book, design, folder, folder });
}

inline std::string between(std::string const& source, std::string_view begin, std::string_view end)
{
    auto const from = source.rfind(begin);
    if (from == source.npos)
        return "no “" + std::string(begin) + "” in:\n" + source;
    auto const text = source.substr(from + begin.size());
    return text.substr(0, text.find(end));
}

// The source of a book's last section, without the mark at its start.
inline std::string section_source(std::string const& source)
{
    auto const mark = source.rfind("\n#metadata(", source.rfind(" <vn-starts>\n"));
    auto const page_break = source.substr(0, mark).substr(source.rfind('\n', mark - 1) + 1);
    return page_break + "\n" + between(source, "#vn-folio-mark()\n", "\n#context {\n  let notes");
}
inline std::string section_source(ir::Book const& book, std::string_view toml = "") { return section_source(source_of(book, toml)); }

// The text of a chapter behind its opening.
inline std::string blocks_source(ir::Blocks blocks, std::string_view toml = "")
{
    auto const source = section_source(book_of({ { .id = "one", .blocks = std::move(blocks) } }), toml);
    auto const end_of_heading = source.find("])\n#v(1.6em)\n");
    auto text = source.substr(end_of_heading + 13);
    return text.starts_with("]\n") ? text.substr(2) : text;
}

}
