#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/page_marks.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::pdf {

namespace {

std::string all_words(PageLines const& lines)
{
    std::string words;
    for (auto const& run : lines.runs) {
        auto const text = trim(run.text);
        if (text.empty())
            continue;
        if (!words.empty())
            words += ' ';
        words += text;
    }
    return words;
}

// How the page's running text begins: the window finds the author's passage by it.
std::string opening_words(PageLines const& lines, double body_size)
{
    constexpr std::size_t enough = 60;
    std::string words;
    std::size_t length = 0;
    for (auto const& run : lines.runs) {
        if (std::abs(run.size - body_size) > 0.6)
            continue;
        auto const text = trim(run.text);
        words += words.empty() ? "" : " ";
        words += text;
        length = character_count(words);
        if (length > enough)
            break;
    }
    return collapse_whitespace(words);
}

bool is_page_number(std::string_view text)
{
    auto const all_of = [&](std::string_view characters) { return text.find_first_not_of(characters) == text.npos; };
    return !text.empty() && (all_of("0123456789") || all_of("ivxlcdmIVXLCDM"));
}

// Below the text and in a size of its own: else the big figure of a chapter, or a dropped “I”, would pass for it.
std::string printed_number(PageLines const& lines, double body_size, Band band)
{
    for (auto const& run : lines.runs) {
        if (run.baseline > band.bottom && std::abs(run.size - body_size) > 0.4 && is_page_number(trim(run.text)))
            return std::string(trim(run.text));
    }
    return {};
}

}

Result<Typeset> typeset_book(ir::Book const& book, Design const& design, Path const& book_folder, std::stop_token stop)
{
    typst::SharedWork const shared_work;
    ChapterMeasureCache measured;
    SettingInputs const inputs {
        .book = &book,
        .measure_cache = &measured,
        .design = &design,
        .book_folder = book_folder,
        .root_folder = root_of_pictures(book, design, book_folder),
        .stop = std::move(stop),
    };
    auto setting = TRY(set_book(inputs, {}, "first"));
    TRY(balance(setting, inputs, {}));
    if (setting.document.pages.empty())
        return fail("that style set no pages at all");

    Typeset typeset {
        .document = setting.document,
        .openers = query_marks(setting.measures.marks, page_marks::opener),
        .starts = query_marks(setting.measures.marks, page_marks::starts),
        .page_size = setting.document.pages.front().frame->size,
    };
    auto const size = body_size(design);
    for (auto const& page : page_baselines(setting.document.pages)) {
        typeset.texts.push_back(all_words(page));
        typeset.excerpts.push_back(opening_words(page, size));
        typeset.folios.push_back(printed_number(page, size, setting.measures.band));
    }
    return typeset;
}

}
