// The paragraphs of the sample novel, and figures about the lines they are broken into. It needs no language and no
// pages: lines are judged by themselves.
#pragma once

#include "folvane/base/files.hpp"
#include "folvane/base/text.hpp"
#include "typst/caches.hpp"
#include "typst/text/paragraph.hpp"

#include <algorithm>
#include <cctype>
#include <string>
#include <vector>

namespace folvane::typst {

inline TextStyle book_style(std::string family = "TeX Gyre Pagella", double size = 10.8)
{
    return { .families = { std::move(family) }, .size = size, .top_edge = Length { .em = 0.75 }, .bottom_edge = Length { .em = -0.25 }, .hyphenate = true };
}

// Justified text; the first paragraph of a section isn't indented. Of Markdown, this knows what the book has: *emphasis*.
inline std::vector<Paragraph> book_paragraphs(TextStyles& styles, TextStyle const& style)
{
    auto italic = style;
    italic.face.italic = true;
    TextStyle const* const faces[] = { styles.shared(style), styles.shared(italic) };

    std::vector<Paragraph> paragraphs;
    auto const folder = std::filesystem::path(FOLVANE_SOURCE) / "tests/data/books/sherlock/manuscript";
    auto const chapters = files::read_dir(folder).value();
    for (auto const& path : chapters) {
        auto const chapter = files::read_to_string(path).value();
        auto begins_section = true;
        for (auto line : lines_of(chapter)) {
            if (line.empty())
                continue;
            if (line.starts_with('#') || line.starts_with("* *")) {
                begins_section = true;
                continue;
            }
            if (line.starts_with("> "))
                line.remove_prefix(2);
            Paragraph paragraph { .justify = true, .first_line_indent = begins_section ? 0 : 1.35 * style.size };
            begins_section = false;
            std::size_t face = 0;
            for (auto const part : split(line, "*")) {
                if (!part.empty())
                    paragraph.pieces.push_back(TextPiece { std::make_shared<std::string const>(part), faces[face] });
                face = 1 - face;
            }
            paragraphs.push_back(std::move(paragraph));
        }
    }
    return paragraphs;
}

struct LineFigures {
    std::size_t lines = 0, full = 0; // full: stretched, and of more than four words
    std::size_t hyphens = 0, third_hyphens = 0, loose = 0, tight = 0;
    std::size_t short_ends = 0; // paragraphs of several lines that end with fewer than four letters
};

class LineCounter {
public:
    void add(TextLines const& lines)
    {
        std::size_t hyphens_in_a_row = 0;
        for (auto const& line : lines) {
            auto const is_last = &line == &lines.back();
            std::string text;
            double spaces = 0;
            std::size_t space_count = 0;
            for (auto const& item : line.frame->items) {
                auto const* const words = std::get_if<TextItem>(&item.kind);
                if (!words)
                    continue;
                text += words->text;
                for (auto const& glyph : words->glyphs)
                    if (words->text[glyph.begin] == ' ')
                        spaces += glyph.x_advance * words->size, ++space_count;
            }
            ++figures_.lines;
            auto const hyphen = text.size() > 1 && text.back() == '-' && std::isalpha(static_cast<unsigned char>(text[text.size() - 2]));
            hyphens_in_a_row = hyphen ? hyphens_in_a_row + 1 : 0;
            figures_.hyphens += hyphen;
            figures_.third_hyphens += hyphens_in_a_row >= 3;
            if (!is_last && space_count >= 4)
                mean_spaces_.push_back(spaces / static_cast<double>(space_count));
            if (is_last && lines.size() > 1)
                figures_.short_ends += std::ranges::count_if(text, [](unsigned char c) { return std::isalnum(c); }) < 4;
        }
    }

    LineFigures figures()
    {
        auto result = figures_;
        std::ranges::sort(mean_spaces_);
        result.full = mean_spaces_.size();
        auto const median = mean_spaces_[mean_spaces_.size() / 2];
        result.loose = static_cast<std::size_t>(std::ranges::count_if(mean_spaces_, [&](double space) { return space > 1.6 * median; }));
        result.tight = static_cast<std::size_t>(std::ranges::count_if(mean_spaces_, [&](double space) { return space < 0.6 * median; }));
        return result;
    }

private:
    LineFigures figures_;
    std::vector<double> mean_spaces_;
};

}
