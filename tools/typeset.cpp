// Sets a Typst source, or plain Markdown chapters, on pages:
//   typeset FILE.typ | CHAPTER.md …
//     --svg FOLDER   writes each page as page-001.svg and so on
//     --lines        counts what a reader sees of the lines: hyphens, loose and tight word spaces, short ends
//     --again N      sets it N times in one run, each time with another gap before a paragraph, and prints the times
// Start it in the project's folder.
#include "base/apart.hpp"
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "tests/typst/chapter_source.hpp"
#include "tests/typst/small_world.hpp"
#include "typst/compile.hpp"
#include "typst/svg.hpp"

#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <iostream>

using namespace folvane;

namespace {

struct Wishes {
    std::vector<std::filesystem::path> files;
    std::optional<std::filesystem::path> svg_folder;
    bool lines = false;
    int again = 1;
};

// Answers what a source asks for: paths under /_folvane/ come from the small world, the rest from
// the folder of the first file given.
class FolderWorld final : public typst::SmallWorld {
public:
    FolderWorld(std::string source, std::filesystem::path folder)
        : SmallWorld(std::move(source))
        , folder_(std::move(folder))
    {
    }
    Result<std::shared_ptr<std::string const>> file(std::string_view path) const override
    {
        if (path.starts_with("/_folvane/"))
            return SmallWorld::file(path);
        // The leading slash must go, for joining a folder with an absolute path drops the folder:
        // only without it do book and /img/a.png give book/img/a.png.
        auto bytes = files::read(folder_ / path.substr(1));
        if (!bytes)
            return fail("The file “" + std::string(path) + "” is missing.");
        return std::make_shared<std::string const>(*std::move(bytes));
    }

private:
    std::filesystem::path folder_;
};

// A .typ file is read as it is only if it stands alone; otherwise every file is taken as a
// Markdown chapter, in the order given. The sample's path is relative, hence the need to start in
// the project's folder.
Result<std::string> source_of(Wishes const& wishes)
{
    if (wishes.files.size() == 1 && wishes.files[0].extension() == ".typ")
        return files::read(wishes.files[0]);
    auto const sample = TRY(in_context("reading the sample source", files::read("tests/data/typst/plain.typ")));
    std::vector<std::string> chapters;
    for (auto const& file : wishes.files)
        chapters.push_back(TRY(files::read(file)));
    return typst::source_of_chapters(sample, chapters);
}

struct SetLine {
    std::size_t page = 0;
    double right = 0;
    std::vector<double> spaces = {};
    std::string text = {};
    bool begins_paragraph = false;
};

// Walks a frame and its groups. All matching text directly in one frame counts as one line, and
// the lines of its groups come before it in the list. The flag begins is shared by the whole walk,
// so a paragraph mark still reaches the first line in a later frame or on the next page.
void collect(typst::Frame const& frame, std::size_t page, double x, bool& begins, std::vector<SetLine>& lines)
{
    SetLine line { .page = page };
    for (auto const& item : frame.items) {
        if (auto const* group = std::get_if<typst::Group>(&item.kind)) {
            collect(*group->frame, page, x + item.at.x, begins, lines);
        } else if (auto const* mark = std::get_if<typst::MarkItem>(&item.kind)) {
            begins |= mark->mark->kind == typst::MarkKind::Paragraph || mark->mark->kind == typst::MarkKind::NextParagraph;
        } else if (auto const* text = std::get_if<typst::TextItem>(&item.kind); text && std::abs(text->size - 10.8) < 0.01) {
            // Just text within 0.01 of size 10.8 gets here, so other sizes count neither as lines
            // nor as spaces.
            auto right = x + item.at.x;
            for (auto const& glyph : text->glyphs) {
                // Advances are in font sizes: 0.25 at size 10.8 makes 2.7 pt.
                right += static_cast<double>(glyph.x_advance) * text->size;
                if (text->text[glyph.begin] == ' ')
                    line.spaces.push_back(static_cast<double>(glyph.x_advance) * text->size);
            }
            line.right = right;
            line.text += text->text;
        }
    }
    if (!line.text.empty()) {
        // Clears the flag as it is read, so that only the first line after a mark begins a
        // paragraph.
        line.begins_paragraph = std::exchange(begins, false);
        lines.push_back(std::move(line));
    }
}

void print_lines(typst::Document const& document)
{
    std::vector<SetLine> lines;
    auto begins = false;
    for (std::size_t i = 0; i < document.pages.size(); ++i)
        collect(*document.pages[i].frame, i + 1, 0, begins, lines);

    auto mean = [](std::vector<double> const& values) {
        auto sum = 0.0;
        for (auto const value : values)
            sum += value;
        return sum / static_cast<double>(values.size());
    };
    std::vector<double> means;
    // The last line of a paragraph is left out, for it is not normally stretched to the full
    // width, and so is a line with fewer than four spaces, whose mean a single odd space would
    // sway.
    for (std::size_t i = 0; i + 1 < lines.size(); ++i)
        if (!lines[i + 1].begins_paragraph && lines[i].spaces.size() >= 4)
            means.push_back(mean(lines[i].spaces));
    if (means.empty())
        return;
    // Only the middle value needs its place, so a full sort is spared; of an even number the upper
    // middle is taken, index 2 of 4. The new order does no harm, as means is only counted from
    // here on.
    std::ranges::nth_element(means, means.begin() + static_cast<std::ptrdiff_t>(means.size() / 2));
    auto const median = means[means.size() / 2];
    // With a median of 3 pt a line is loose above 4.8 pt and tight below 1.8 pt.
    auto const loose = std::ranges::count_if(means, [&](double space) { return space > 1.6 * median; });
    auto const tight = std::ranges::count_if(means, [&](double space) { return space < 0.6 * median; });

    auto hyphens = 0, in_a_row = 0, thirds = 0, short_ends = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const ends_paragraph = i + 1 == lines.size() || lines[i + 1].begins_paragraph;
        auto const hyphen = !ends_paragraph && lines[i].text.ends_with('-');
        in_a_row = hyphen ? in_a_row + 1 : 0;
        hyphens += hyphen;
        // A run counts once, as it reaches three: five hyphenated lines in a row add 1, not 3.
        thirds += in_a_row == 3;
        if (ends_paragraph && !lines[i].begins_paragraph) {
            auto const characters = characters_of(lines[i].text);
            // Punctuation does not count: a last line of "so." has two letters and is a short end.
            short_ends += std::ranges::count_if(characters, is_letter_or_digit) < 4;
        }
    }
    auto share = [&](auto count, std::size_t of) { return fixed_decimals(100.0 * static_cast<double>(count) / static_cast<double>(of), 2) + " %"; };
    std::cout << lines.size() << " lines of text\n"
              << share(hyphens, lines.size()) << " end in a hyphen, " << thirds << " are the third in a row\n"
              << share(loose, lines.size()) << " are loose, " << tight << " are tight (median word space " << fixed_decimals(median, 2) << " pt)\n"
              << short_ends << " end a paragraph with fewer than four letters\n";
}

Result<void> write_pages(typst::Document const& document, std::filesystem::path const& folder)
{
    if (auto made = files::create_dir_all(folder); !made)
        return made;
    for (std::size_t i = 0; i < document.pages.size(); ++i) {
        auto const name = "page-" + zero_padded(i + 1, 3) + ".svg";
        if (auto written = files::write(folder / name, draw_svg(document.pages[i])); !written)
            return written;
    }
    return {};
}

std::string place_in(std::string_view source, typst::Span span)
{
    if (span.end == 0)
        return "";
    auto const line = 1 + std::ranges::count(source.substr(0, span.begin), '\n');
    return "line " + std::to_string(line) + ": ";
}

int typeset(Wishes const& wishes)
{
    auto const source = source_of(wishes);
    if (!source) {
        std::cerr << full_text(source.error()) << "\n";
        return 1;
    }
    // Called ahead of the clock, with its result unused, so that its time does not fall into the
    // first run.
    typst::carried_faces();
    // Lives through all runs, so that later ones can take over paragraphs that earlier ones broke.
    typst::SharedWork const shared;
    for (auto run = 0; run < wishes.again; ++run) {
        // The first run sets the source as it is; run 2 passes "20": 12.00 as its gap, so that
        // each run has another one.
        FolderWorld const world(run == 0 ? *source : typst::with_gaps(*source, "\"" + std::to_string(10 * run) + "\": 12.00"), wishes.files[0].parent_path());
        auto const begin = std::chrono::steady_clock::now();
        auto const document = typst::compile(world);
        auto const seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
        if (!document) {
            // Lines are counted in the source of this run, so for chapters they are lines of the
            // joined source, not of the chapter files.
            for (auto const& mistake : document.error())
                std::cerr << place_in(world.main(), mistake.span) << mistake.message << "\n";
            return 1;
        }
        std::cout << document->pages.size() << " pages in " << fixed_decimals(seconds, 3) << " s\n";
        // Later runs serve the timing alone; the counts and the SVG pages are those of the source
        // without an added gap.
        if (run > 0)
            continue;
        if (wishes.lines)
            print_lines(*document);
        if (wishes.svg_folder)
            if (auto const written = write_pages(*document, *wishes.svg_folder); !written) {
                std::cerr << full_text(written.error()) << "\n";
                return 1;
            }
    }
    auto usage = rusage {};
    getrusage(RUSAGE_SELF, &usage);
    std::cout << "most memory: " << usage.ru_maxrss / 1024 << " MB\n";
    return 0;
}

}

int main(int count, char** arguments)
{
    folvane::apart::start();
    Wishes wishes;
    for (auto i = 1; i < count; ++i) {
        auto const argument = std::string_view(arguments[i]);
        // An option takes its value by moving i on, so the loop does not read it again as a file.
        // A value of --again that is no number counts as one run.
        if (argument == "--svg" && i + 1 < count)
            wishes.svg_folder = arguments[++i];
        else if (argument == "--lines")
            wishes.lines = true;
        else if (argument == "--again" && i + 1 < count)
            wishes.again = static_cast<int>(read_integer(arguments[++i]).value_or(1));
        else
            wishes.files.emplace_back(argument);
    }
    if (wishes.files.empty()) {
        std::cerr << "typeset FILE.typ | CHAPTER.md … [--svg FOLDER] [--lines] [--again N]\n";
        return 1;
    }
    return typeset(wishes);
}
