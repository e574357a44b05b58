/*
 * Stands in for the real engine with pages of plain lines. write packs the inputs and fixes into a
 * JSON text, and the compile callback parses it and has Pages lay out the chapters, so a fix can
 * reach the layout only through that text. Pages moves down one page at a time, gathering items
 * until next_page closes it. The constants here and the design set in the Toy constructor describe
 * the same page and have to be changed together.
 */
#include "tests/render/toy_typesetter.hpp"

#include "base/json.hpp"
#include "tests/render/pages_by_hand.hpp"

#include <algorithm>
#include <cstdlib>
#include <nlohmann/json.hpp>

namespace folvane::render::pdf {

namespace {

// The tenth line begins at 72 + 9 × 15 = 207 and ends at 217, which is foot.
constexpr double size = 10, step = 15, top = 72, foot = top + 9 * step + size; // ten lines to a page
constexpr Size page_size { 300, foot + 72 };
constexpr int opening_lines = 4;

class Pages {
public:
    // Both arguments are kept by reference and must outlive the object. The lift raises the lower
    // limit of every page.
    Pages(std::vector<ToyChapter> const& chapters, Json const& source)
        : chapters_(chapters)
        , source_(source)
        , foot_(foot - source["lift"].get<double>())
    {
    }

    typst::Document set()
    {
        std::set<std::string> const piece = source_["piece"];
        // A piece that starts on an even page gets a blank page before it, so that left and right
        // pages fall as in the whole book: with first_page 4, the chapter begins on the second
        // page of the result.
        if (!piece.empty() && source_["first_page"].get<int>() % 2 == 0)
            next_page();
        for (auto const& chapter : chapters_) {
            if (piece.empty() || piece.contains(chapter.id))
                set_chapter(chapter);
        }
        // Closes the page still being filled. The pages are moved out afterwards, so set works
        // just once per object.
        next_page();
        return { std::move(pages_) };
    }

private:
    void next_page()
    {
        if (notes_ > 0) {
            // Notes are stacked upwards from the foot. With two of them the upper one lies at
            // foot_ − 15 and the mark at foot_ − 25, 10 points above it.
            for (int note = 0; note < notes_; ++note)
                items_.push_back(text_at({ 0, foot_ - note * step }, 8, "note"));
            items_.push_back(mark_at({ 0, foot_ - notes_ * step + 5 }, "vn-foot"));
        }
        pages_.push_back(page_of(page_size, std::exchange(items_, {})));
        y_ = top;
        notes_ = 0;
    }

    // Asks for room above the notes already on the page and those about to come. At the top, ten
    // lines end at 217 and just fit; with one note the limit is 202, and nine fit. The 0.1 absorbs
    // rounding.
    bool fits(int lines, int notes = 0) const { return y_ + (lines - 1) * step + size <= foot_ - (notes_ + notes) * step + 0.1; }

    void set_chapter(ToyChapter const& chapter)
    {
        if (!items_.empty())
            next_page();
        // With an odd number of pages done, the next would be even, so a blank one is put in and
        // chapters of a whole book open on odd pages.
        if (source_["piece"].empty() && pages_.size() % 2 == 1)
            next_page();
        items_.push_back(mark_at({ 0, y_ }, "vn-starts", chapter.id));
        items_.push_back(mark_at({ 0, y_ }, "vn-opener", chapter.id));
        y_ += (opening_lines + source_["chapter_lines"].value(chapter.id, 0)) * step;
        for (std::size_t i = 0; i < chapter.paragraphs.size(); ++i)
            set_paragraph(chapter.paragraphs[i], i > 0, std::ranges::count(chapter.with_note, static_cast<int>(i)));
    }

    void set_paragraph(int lines, bool follows, int notes)
    {
        // Numbers start at 1 and run on through all chapters of one layout. They are the keys
        // under which fills are looked up.
        auto const number = std::to_string(++paragraphs_);
        auto const gap = source_["fills"].value(number, 0.0);
        // A gap replaces the usual 5 points between lines, so a gap of 5 moves nothing and one of
        // 20 moves the paragraph by 15. At the top of a page it is dropped.
        if (gap > 0 && y_ > top)
            y_ += gap - (step - size);
        // A negative count is a picture, which can't be split: without room for its full height it
        // moves to the next page whole.
        if (lines < 0 && !fits(-lines))
            next_page();
        lines = std::abs(lines);
        auto const keeps_widows = source_["widow"].get<int>() > 0;
        for (int line = 0; line < lines; ++line) {
            // The note is weighed together with the first line, so both land on the same page.
            auto const here = line == 0 ? notes : 0;
            auto const together = keeps_widows && line == lines - 2 ? 2 : 1; // the last two lines stay on one page
            if (!fits(together, here))
                next_page();
            // The mark is set after the possible page break, or it would stay behind on the page
            // before.
            if (line == 0)
                items_.push_back(paragraph_at({ 0, y_ }, follows ? typst::MarkKind::NextParagraph : typst::MarkKind::Paragraph));
            items_.push_back(text_at({ 0, y_ + 7.5 }, size, "words"));
            y_ += step;
            notes_ += here;
        }
    }

    std::vector<ToyChapter> const& chapters_;
    Json const& source_;
    double const foot_;
    double y_ = top;
    int notes_ = 0, paragraphs_ = 0;
    std::vector<typst::Item> items_;
    std::vector<typst::Page> pages_;
};

// Object keys in JSON are text, hence the numbers turned into strings. Without a widow cost 100 is
// written, and just 0 or less lets a last line stand alone.
std::string write(SettingInputs const& inputs, LayoutFixes const& fixes)
{
    Json fills = Json::object();
    for (auto const& [paragraph, gap] : fixes.fills)
        fills[std::to_string(paragraph)] = gap;
    return json_text({
        { "chapter_lines", fixes.chapter_lines },
        { "fills", fills },
        { "lift", fixes.notes_lift },
        { "widow", fixes.widow_cost.value_or(100) },
        { "piece", inputs.chapter_ids },
        { "first_page", inputs.first_page },
    });
}

}

// Defined here since the header just declares it. The mutex guards labels against layouts set at
// the same time.
struct Toy::Log {
    std::mutex mutex;
    std::vector<std::string> labels;
};

Toy::Toy(std::vector<ToyChapter> chapters)
    : design(theme::defaults())
    , log_(std::make_shared<Log>())
    , chapters_(std::move(chapters))
{
    // These values repeat the constants above for code that measures by the design: 10 points
    // times 1.5 is a step of 15, and the margins of 1 inch are 72.
    theme::set_at_path(design, "page.bleed", { "0in" });
    theme::set_at_path(design, "type.size", { "10pt" });
    theme::set_at_path(design, "type.leading", { 1.5 });
    theme::set_at_path(design, "page.margin_top", { "1in" });
    theme::set_at_path(design, "page.margin_bottom", { "1in" });
    for (auto const& chapter : chapters_)
        book.sections.push_back({ .id = chapter.id });
    typesetter.generate = write;
    // The callback holds a pointer to this Toy, which must therefore stay where it is while the
    // typesetter is in use. The lock is held for the whole layout.
    typesetter.compile = [this](SettingInputs const&, std::string const& source, std::string_view label) -> Result<typst::Document> {
        std::lock_guard const lock(log_->mutex);
        log_->labels.emplace_back(label);
        return Pages(chapters_, TRY(parse_json(source))).set();
    };
}

// Copies the list without the lock, so call it when no layout is running.
std::vector<std::string> Toy::labels() const { return log_->labels; }

}
