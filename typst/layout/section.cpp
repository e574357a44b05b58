/*
 * Composes one section of the text into page runs, and deals a finished run out to pages.
 * SectionComposer walks the text step by step and gives each step to its Composer, for which it is
 * also the listener: page breaks and page settings close the run so far and hand it to `complete`.
 * When a break of the text itself ends the section, the walk and the settings then in force become
 * the next opening. deal_run first breaks the lines of a run, and then lets deal_out spread them
 * over pages.
 */
#include "typst/layout/section.hpp"

#include "base/language.hpp"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <utility>

namespace folvane::typst {

namespace {

class SectionComposer final : public PageListener {
public:
    SectionComposer(Section& section, Composing composing, Workshop& workshop, Answers const& answers, std::function<void(PageRun&)> const& complete)
        : section_(section)
        , is_new_(composing == Composing::New)
        , complete_(complete)
        , stage_ { .workshop = workshop, .answers = answers, .record = section.record, .page_styles = section.opening.styles }
        , composer_(stage_, {}, Composer::Kind::Page, this)
        , style_(section.opening.style)
        , breaks_(section.opening.breaks)
        , begins_after_(section.record.last_element)
    {
        take_up(style_);
    }

    std::optional<Opening> compose()
    {
        // A copy, so that the section can be composed again from the same opening.
        auto walk = section_.opening.walk;
        while (auto const step = walk.next()) {
            // Comes before the step is taken, while shows_anything still speaks of the earlier
            // steps alone.
            note_styles(step);
            composer_.take(step, walk);
            if (std::exchange(at_end_, false))
                return Opening { std::move(walk), style_, stage_.page_styles, std::move(breaks_) };
        }
        composer_.end_text();
        close_run(!composer_.shows_anything());
        return std::nullopt;
    }

    void page_break(element::PageBreak const& page_break) override
    {
        auto const ends_page = composer_.shows_anything() || !page_break.weak;
        // Breaks that code has given come and go with its answers, so no section ends with them.
        auto const is_own = !composer_.inside_code();
        // Breaks without effect count too, so that a number means the same break when the section
        // is composed again. Say a weak break stands on an empty page and a second one follows
        // text: a new section ends at the second and stores 2. Composed again, it ends there even
        // if that break is weak and nothing stands before it any more; its run is then marked
        // empty.
        own_breaks_ += is_own;
        at_end_ = is_own && (is_new_ ? ends_page : own_breaks_ == section_.last_break);
        if (ends_page || at_end_)
            close_run(!ends_page);
        // Comes after close_run, so that the parity goes to the run that follows, or into the next
        // opening if the section ends here.
        if (page_break.to)
            breaks_.push_back({ *page_break.to, style_, stage_.page_styles });
        if (at_end_)
            section_.last_break = own_breaks_;
    }

    void page_settings(PageSettings const& settings, Styles const& styles) override
    {
        // Settings end a page only if it shows something. Otherwise they take over the run that
        // has just begun.
        if (composer_.shows_anything())
            close_run(false);
        auto style = *style_;
        auto const em = styles.text->size;
        auto set = [](auto& target, auto const& value) {
            if (value)
                target = *value;
        };
        if (settings.width)
            style.size.width = settings.width->at(em);
        if (settings.height)
            style.size.height = settings.height->at(em);
        if (settings.margin) {
            auto set_margin = [&](std::optional<double>& side, std::optional<Relative> const& length, double whole) {
                if (length)
                    side = length->at(em, whole);
            };
            // Needs the new width and height from above: top and bottom are measured against the
            // height, inside and outside against the width.
            set_margin(style.top, settings.margin->top, style.size.height);
            set_margin(style.bottom, settings.margin->bottom, style.size.height);
            set_margin(style.inside, settings.margin->inside, style.size.width);
            set_margin(style.outside, settings.margin->outside, style.size.width);
        }
        if (settings.binding)
            style.bound_on_right = settings.binding->horizontal == Horizontal::Right;
        set(style.fill, settings.fill);
        set(style.header, settings.header);
        set(style.footer, settings.footer);
        set(style.numbering, settings.numbering);
        if (settings.grid)
            style.grid.line = settings.grid->at(em);
        set(style.grid.last_lines, settings.last_lines);
        set(style.grid.level_notes, settings.level_notes);
        take_up(std::make_shared<PageStyle const>(std::move(style)));
    }

    void document_settings(DocumentSettings const& settings) override
    {
        if (settings.title)
            section_.document.title = settings.title;
        if (settings.author)
            section_.document.author = settings.author;
    }

private:
    void take_up(std::shared_ptr<PageStyle const> style)
    {
        style_ = std::move(style);
        // With the default size and margins this is about 453.5 by 700.2 points, as each margin is
        // 595.28 * 2.5 / 21 = 70.87.
        auto const area = style_->text_area();
        stage_.text_area = { area.width, area.height };
        composer_.set_region(stage_.text_area);
    }

    // The page itself has the styles that are in force before its first words; those of a word may be its own.
    void note_styles(Walk::Step const& step)
    {
        if (composer_.shows_anything() || composer_.inside_code())
            return;
        // The styles of a word are taken only as long as there are none at all.
        if (!(*step.content)->as<element::TextRun>() || !stage_.page_styles.text)
            stage_.page_styles = step.styles;
    }

    void close_run(bool empty)
    {
        // Each run is allocated by itself, so the reference given to complete_ stays valid while
        // `runs` grows.
        auto& run = *section_.runs.emplace_back(std::make_unique<PageRun>());
        run.breaks = std::exchange(breaks_, {});
        run.style = style_;
        run.styles = stage_.page_styles;
        run.children = composer_.take_children();
        // The last element of this run is the one that the next run begins after.
        run.begins_after = std::exchange(begins_after_, section_.record.last_element);
        run.empty = empty;
        complete_(run);
    }

    Section& section_;
    bool is_new_;
    std::function<void(PageRun&)> const& complete_;
    Stage stage_;
    Composer composer_;
    std::shared_ptr<PageStyle const> style_;
    std::vector<ParityBreak> breaks_;
    std::uint64_t begins_after_;
    std::size_t own_breaks_ = 0;
    bool at_end_ = false;
};

}

std::optional<Opening> compose_section(
    Section& section, Composing composing, Workshop& workshop, Answers const& answers, std::function<void(PageRun&)> const& complete)
{
    auto next = SectionComposer(section, composing, workshop, answers, complete).compose();
    auto const& start = section.record.ledger.start();
    // Only keys that had a value at the start of the section are noted.
    for (auto const& key : section.record.read)
        if (auto const value = start.find(key); value != start.end())
            section.relied_on.insert(*value);
    return next;
}

static Diagnostic no_room() { return { {}, "The pages have no room for their text. Its type is too large for them, or their margins are too wide." }; }

void deal_run(PageRun& run, Workshop& workshop)
{
    auto const size = run.style->text_area();
    if (workshop.cramped_pages.too_many() || size.width <= 0 || size.height <= 0)
        return workshop.mistakes.add(no_room());
    // The ranges don't overlap, so each child falls to one thread.
    tbb::parallel_for(tbb::blocked_range<std::size_t>(0, run.children.size(), 16), [&](tbb::blocked_range<std::size_t> const& range) {
        break_lines(std::span(run.children).subspan(range.begin(), range.size()), workshop);
    });
    if (run.empty)
        return;
    fill_notches(run.children, workshop);

    auto area = TextArea { size, run.styles.text->size, is_right_to_left(run.styles.text->language) };
    // A line distance below 1 counts as no grid.
    if (run.style->grid.line >= 1)
        area.grid = run.style->grid;
    auto const set_variant = [&](TextChild const& text, int more_lines) {
        // Changes a copy, so the run keeps its own paragraph. The pointer given back points at the
        // lines but shares ownership of the whole result, which therefore lives as long as they
        // are used.
        auto paragraph = *text.paragraph;
        paragraph.more_lines = more_lines;
        auto const broken = break_paragraph(paragraph, text.width, workshop.world, workshop.caches);
        return std::shared_ptr<TextLines const>(broken, &broken->lines);
    };
    auto const begins_on_left = !run.breaks.empty() && run.breaks.back().to == element::Parity::Even;
    run.pages = deal_out(run.children, area, { run.begins_after, begins_on_left ? Hand::Left : Hand::Right }, workshop.cramped_pages, set_variant);
    // Only a run on a grid, of several pages and with no break in front, is dealt a second time.
    // For the others pages_from falls back to `pages`.
    if (area.grid && run.breaks.empty() && run.pages.size() > 1)
        run.pages_from_left = deal_out(run.children, area, { run.begins_after, Hand::Left }, workshop.cramped_pages, set_variant);
    if (workshop.cramped_pages.too_many())
        workshop.mistakes.add(no_room());
}

}
