// The paragraphs of the sample novel, and figures about the lines they are broken into. It needs no language and no
// pages: lines are judged by themselves.
#pragma once

#include "base/files.hpp"
#include "base/text.hpp"
#include "typst/caches.hpp"
#include "typst/text/paragraph.hpp"

#include <algorithm>
#include <cctype>
#include <cmath>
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
    double spread = 0; // of the mean spaces round their median, as a part of it
    std::size_t steps = 0; // neighbouring lines, one with spaces more than half as wide again as the other's
    std::size_t rivers = 0; // three lines in a row whose spaces lie right above one another, wider than usual
    std::size_t short_ends = 0; // paragraphs of several lines that end with fewer than four letters
};

class LineCounter {
public:
    void add(TextLines const& lines)
    {
        std::size_t hyphens_in_a_row = 0;
        for (auto const& line : lines) {
            auto const is_last = &line == &lines.back();
            auto const [text, spaces] = read(line);
            ++figures_.lines;
            auto const hyphen = text.size() > 1 && text.back() == '-' && std::isalpha(static_cast<unsigned char>(text[text.size() - 2]));
            hyphens_in_a_row = hyphen ? hyphens_in_a_row + 1 : 0;
            figures_.hyphens += hyphen;
            figures_.third_hyphens += hyphens_in_a_row >= 3;
            if (is_last && lines.size() > 1)
                figures_.short_ends += std::ranges::count_if(text, [](unsigned char c) { return std::isalnum(c); }) < 4;
            full_.push_back(is_last || spaces.size() < 4 ? std::vector<Space> {} : spaces);
        }
        full_.emplace_back(); // neighbours belong to one paragraph
    }

    LineFigures figures() const
    {
        auto result = figures_;
        std::vector<double> means;
        for (auto const& line : full_)
            if (!line.empty())
                means.push_back(mean(line));
        std::ranges::sort(means);
        result.full = means.size();
        auto const median = means[means.size() / 2];
        double squares = 0;
        for (auto const space : means)
            squares += (space - median) * (space - median);
        result.spread = std::sqrt(squares / static_cast<double>(means.size())) / median;
        result.loose = static_cast<std::size_t>(std::ranges::count_if(means, [&](double space) { return space > 1.6 * median; }));
        result.tight = static_cast<std::size_t>(std::ranges::count_if(means, [&](double space) { return space < 0.6 * median; }));
        for (std::size_t i = 1; i < full_.size(); ++i) {
            auto const &line = full_[i], &above = full_[i - 1];
            if (line.empty() || above.empty())
                continue;
            result.steps += std::max(mean(line), mean(above)) > 1.5 * std::min(mean(line), mean(above));
            if (i > 1)
                for (auto const& space : line)
                    result.rivers += std::ranges::any_of(above, [&](Space const& second) {
                        return lie_above(space, second, median) && std::ranges::any_of(full_[i - 2], [&](Space const& third) { return lie_above(second, third, median); });
                    });
        }
        return result;
    }

private:
    struct Space {
        double x, width;
    };

    static std::pair<std::string, std::vector<Space>> read(TextLine const& line)
    {
        std::string text;
        std::vector<Space> spaces;
        for (auto const& item : line.frame->items) {
            auto const* const words = std::get_if<TextItem>(&item.kind);
            if (!words)
                continue;
            text += words->text;
            auto x = item.at.x;
            for (auto const& glyph : words->glyphs) {
                auto const width = glyph.x_advance * words->size;
                if (words->text[glyph.begin] == ' ')
                    spaces.push_back({ x, width });
                x += width;
            }
        }
        return { text, spaces };
    }

    static double mean(std::vector<Space> const& spaces)
    {
        double sum = 0;
        for (auto const& space : spaces)
            sum += space.width;
        return sum / static_cast<double>(spaces.size());
    }

    // Two wide spaces of which one covers most of the other.
    static bool lie_above(Space const& one, Space const& other, double median)
    {
        auto const shared = std::min(one.x + one.width, other.x + other.width) - std::max(one.x, other.x);
        return std::min(one.width, other.width) > 1.1 * median && shared > 0.6 * std::min(one.width, other.width);
    }

    LineFigures figures_;
    std::vector<std::vector<Space>> full_; // of each line its spaces; none for lines that aren't full
};

}
