// Writes plain Markdown chapters as one source, in the forms in which books are written.
#pragma once

#include "base/files.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::typst {

inline std::string string_literal(std::string_view text)
{
    std::string result = "\"";
    for (auto const character : text)
        result += character == '"' || character == '\\' ? std::string { '\\', character } : std::string { character };
    return result + "\"";
}

// *word* is emphasis, all else is text.
inline std::string inline_code(std::string_view text)
{
    std::string code;
    for (auto emphasis = false; !text.empty(); emphasis = !emphasis) {
        auto const end = std::min(text.find('*'), text.size());
        if (end > 0)
            code += (code.empty() ? "" : " + ") + (emphasis ? "emph(text(" + string_literal(text.substr(0, end)) + "))" : "text(" + string_literal(text.substr(0, end)) + ")");
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return "#(" + code + ")";
}

inline std::string chapter_opening(std::string const& id, std::string_view title)
{
    auto const words = string_literal(title);
    return "#vn-recto-break()\n#metadata(" + string_literal(id) + ") <vn-starts>\n#vn-folio-mark()\n#metadata(" + string_literal(id) + ") <vn-opener>\n"
        + "#chapter-head.update(" + words + ")\n#v(10 * vn-line)\n#vn-open[\n#align(center, block(width: 100%)[\n#set par(justify: false)\n"
        + "#set text(hyphenate: false)\n#text(font: display-font, size: 1.85em, tracking: 0.015em, " + words + ")\n])\n#v(1.6em)\n]\n";
}

struct WrittenChapters {
    std::string contents, text;
};

inline void write_chapter(std::string_view markdown, std::size_t number, WrittenChapters& written)
{
    auto const id = "chapter-" + std::to_string(number);
    auto after_break = false;
    std::string quotation;
    auto end_quotation = [&] {
        if (!quotation.empty())
            written.text += "#block(width: 100%, above: 1.9200em, below: 1.9200em, inset: (left: 2em, right: 2em))[\n#set text(size: 0.94em, )\n"
                            "#set par(first-line-indent: 0pt)\n#set text(top-edge: 0.75 * vn-em, bottom-edge: -0.25 * vn-em)\n"
                + std::exchange(quotation, {}) + "]\n\n";
    };
    for (auto line : lines_of(markdown)) {
        line = trim(line);
        if (line.starts_with(">")) {
            auto const words = trim(line.substr(1));
            quotation += words.empty() ? "\n" : inline_code(words) + "\n";
            continue;
        }
        if (line.empty())
            continue;
        end_quotation();
        if (line.starts_with("# ")) {
            written.text += chapter_opening(id, line.substr(2));
            written.contents += "#block(width: 100%, above: 0.55em, below: 0em)[#text(" + string_literal(line.substr(2)) + ")#h(1fr)#vn-folio(" + string_literal(id) + ")]\n";
        } else if (line.starts_with("#")) {
            auto const title = trim(line.substr(line.find_first_not_of('#')));
            written.text += "#vn-snap([\n#block(above: 0pt, below: 0.4600em, sticky: true)[#text(font: display-font, size: 0.99em, weight: \"medium\", "
                + string_literal(title) + ")]\n], 1.9200em)\n\n";
        } else if (line == "* * *") {
            written.text += "#vn-edge-scene(1 * vn-line, \"· · ·\", 1.25em)\n\n";
        } else {
            written.text += after_break ? "#par(first-line-indent: 0pt)[" + inline_code(line) + "]\n\n" : inline_code(line) + "\n\n";
        }
        after_break = line == "* * *";
    }
    end_quotation();
}

// The head of the sample source, a page of contents, and the chapters.
inline std::string source_of_chapters(std::string_view sample, std::vector<std::string> const& chapters)
{
    WrittenChapters written;
    for (std::size_t i = 0; i < chapters.size(); ++i)
        write_chapter(chapters[i], i + 1, written);
    auto const contents = sample.find("#block(above: 1.95em");
    auto const contents_end = sample.find("#pagebreak(weak: true)", contents);
    auto const text = sample.find("#vn-recto-break()", contents_end);
    auto source = std::string(sample.substr(0, contents)) + written.contents + "]\n";
    return source.append(sample.substr(contents_end, text - contents_end)) + written.text;
}

// A book of 104,000 words.
inline std::string sample_novel(std::string const& project)
{
    std::vector<std::string> chapters;
    auto const names = files::read_dir(project + "/tests/data/books/sherlock/manuscript");
    for (auto const& name : *names)
        chapters.push_back(*files::read(name));
    return source_of_chapters(*files::read(project + "/tests/data/typst/plain.typ"), chapters);
}

// The gaps in front of paragraphs stand in one line: #let vn-fill = ("7": 12.00, "12": 3.50)
inline std::string with_gaps(std::string source, std::string const& gaps)
{
    constexpr std::string_view rule = R"(
#let vn-par-n = counter("vn-par")
#show par: it => {
  vn-par-n.step()
  context {
    let k = str(vn-par-n.get().first())
    if k in vn-fill { block(width: 100%, height: vn-fill.at(k) * 1pt, spacing: 0pt) }
  }
  it
}
)";
    auto const line = "#let vn-fill = (" + gaps + ")";
    auto const begin = source.find("#let vn-fill = (");
    if (begin == std::string::npos) {
        auto const preamble = source.find("#let vn-page-set(");
        return preamble == std::string::npos ? source : source.insert(preamble, line + std::string(rule));
    }
    return source.replace(begin, source.find('\n', begin) - begin, line);
}

}
