// Turns content into the children of one column: applies styles and show rules, runs the code that waits for its place,
// counts, and gathers text into paragraphs. What a column holds inside (a block, a cell) is composed in the same way.
//
// The functions named set() each set one kind of element. They lie in the file of their subject: paragraphs.cpp, marks.cpp,
// containers.cpp, shapes.cpp, grids.cpp, lists.cpp, figures.cpp, notes.cpp.
#pragma once

#include "typst/layout/children.hpp"
#include "typst/layout/flow.hpp"
#include "typst/layout/stage.hpp"
#include "typst/layout/text_collector.hpp"

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace folvane::typst {

// Hears of page breaks and page settings in the text; containers have none.
class PageListener {
public:
    virtual void page_break(element::PageBreak const& page_break) = 0;
    virtual void page_settings(PageSettings const& settings, Styles const& styles) = 0;
    virtual void document_settings(DocumentSettings const& settings) = 0;

protected:
    ~PageListener() = default;
};

class Composer {
public:
    enum class Kind {
        Page, // the page's own flow: its paragraphs are counted
        Container
    };
    Composer(Stage& stage, Region region, Kind kind = Kind::Container, PageListener* pages = nullptr)
        : stage_(stage)
        , region_(region)
        , kind_(kind)
        , pages_(pages)
    {
    }

    // All of it at once.
    Children compose(Content const& content, Styles const& styles);

    // Step by step. `walk` is the one that gave the step.
    void take(Walk::Step const& step, Walk& walk);
    void end_text(); // the paragraph ends here
    Children take_children(); // what comes now begins a column of its own
    bool shows_anything() const { return text_.has_ink() || shows_anything_; } // more than marks since the children were taken
    bool inside_code() const { return !endings_.empty(); }
    void set_region(Region region) { region_ = region; }

private:
    enum class Ending {
        Code,
        Link,
        Paragraph,
        Align
    };
    struct WaitingParagraph { // while a show rule says what stands around it
        Location location;
        TextChild text;
        MarkKind kind;
    };

    void set(element::Sequence const&) { }
    void set(element::Styled const& styled);
    void set(element::TextRun const& text);
    void set(element::Space const&);
    void set(element::LineBreak const& line_break);
    void set(element::ParagraphBreak const&);
    void set(element::SmartQuote const& quote);
    void set(element::Emph const& emph) { enter_changed(emph.body); }
    void set(element::Strong const& strong) { enter_changed(strong.body); }
    void set(element::Underline const& underline) { enter_changed(underline.body); }
    void set(element::Strike const& strike) { enter_changed(strike.body); }
    void set(element::Super const& super) { enter_changed(super.body); }
    void set(element::Sub const& sub) { enter_changed(sub.body); }
    void set(element::SmallCaps const& small_caps);
    void set(element::Raw const& raw);
    void set(element::Link const& link);
    void set(element::Footnote const& footnote);
    void set(element::FootnoteEntry const& entry);
    void set(element::Metadata const& metadata);
    void set(element::StateUpdate const& update);
    void set(element::CounterUpdate const& update);
    void set(element::Context const& context);
    void set(element::Layout const& layout);
    void set(element::Par const& par);
    void set(element::Initial const& initial);
    void set(element::VerticalSpace const& space);
    void set(element::HorizontalSpace const& space);
    void set(element::PageBreak const& page_break);
    void set(element::Block const& block);
    void set(element::Box const& box);
    void set(element::Align const& align);
    void set(element::Pad const& pad);
    void set(element::Stack const& stack);
    void set(element::Grid const& grid);
    void set(element::Place const& place);
    void set(element::Move const& move);
    void set(element::Rotate const& rotate);
    void set(element::Line const& line);
    void set(element::Polygon const& polygon);
    void set(element::Circle const& circle);
    void set(element::Rect const& rect);
    void set(element::CurveMove const&) { }
    void set(element::CurveLine const&) { }
    void set(element::CurveCubic const&) { }
    void set(element::CurveClose const&) { }
    void set(element::Curve const& curve);
    void set(element::Image const& image);
    void set(element::ListItem const& item);
    void set(element::List const& list);
    void set(element::EnumItem const& item);
    void set(element::Enum const& list);
    void set(element::TableCell const& cell);
    void set(element::TableHeader const& header);
    void set(element::TableLine const&) { }
    void set(element::Table const& table);
    void set(element::Figure const& figure);
    void set(element::FigureCaption const& caption);
    void set(element::End const&);

    // The element at hand.
    double text_size() const { return styles_.text->size; }
    double at_size(Length length) const { return length.at(text_size()); }
    double in_width(Relative length) const;
    double in_height(Relative length) const;
    SoftSpace paragraph_space() const { return { SoftSpace::Kind::Paragraph, at_size(styles_.paragraph->spacing) }; }
    double share_of_width() const; // where the alignment in force puts a narrow thing
    bool right_to_left() const;
    bool stands_at_start() const; // of its lines, where reading begins

    void enter(Content content, Styles const& styles) { walk_->enter(std::move(content), styles); }
    void enter_changed(Content const& body); // with the styles that the element at hand gives it
    void enter_until_end(Ending ending, Content body, Styles const& styles);
    void run(Content content, Styles const& styles); // now, within this column

    void add(decltype(Child::kind) child);
    void begin_block(); // what comes now stands among paragraphs
    void add_frame(StackedFrame frame);
    void add_container(OpenChild open, Children inside);
    Styles aligned(Alignment alignment) const; // the styles at hand, but for this
    double lower_edge() const; // of a line of text, below its baseline
    void set_list(std::vector<Content> const& items, std::vector<std::string> const& markers, bool flush_to_text);
    void add_rider(Rider rider) { text_.add_rider(std::move(rider)); }
    static Rider element_mark(Location location) { return std::make_shared<Mark const>(Mark { MarkKind::Element, location }); }
    void meet(Content const& content); // an element that queries find; its mark goes into the text
    void note_question(element::Context const& context, Location here, Content const& shown);

    TextChild gathered_text(); // as it stands, with the settings in force
    void add_paragraph(TextChild text);
    void mark_other_text(); // that begins here and is no paragraph
    void emit(WaitingParagraph&& paragraph);

    std::optional<Stroke> shape_stroke(element::ShapeStroke const& stroke, bool filled) const;
    Point point_of(element::Position const& position) const;
    void draw_curve(Curve curve, std::optional<Color> const& fill, element::ShapeStroke const& stroke);

    // Boxes of their own, as wide as they like up to the region's width, or as stated.
    struct Cells; // grids.cpp
    void set_cells(Cells cells);
    std::vector<double> column_widths(Cells& cells);
    std::vector<double> row_heights(Cells const& cells, std::vector<double> const& widths);
    std::shared_ptr<Frame const> page_head(Cells const& cells, Children const& rows);
    StackedFrame row_frame(Cells const& cells, std::size_t row, std::vector<double> const& widths, double height);

    StackedFrame frame_of(Content const& content, Styles const& styles, Region region, std::optional<double> width = {}, std::optional<double> height = {});
    Children children_of(Content const& content, Styles const& styles, Region region);

    Stage& stage_;
    Region region_;
    Kind kind_;
    PageListener* pages_;
    Walk* walk_ = nullptr;
    Content content_ = {};
    Styles styles_ = {};

    Children children_ = {};
    TextCollector text_ = {};
    std::vector<Ending> endings_ = {};
    bool shows_anything_ = false;
    bool holds_blocks_ = false; // then all its text is paragraphs
    bool after_paragraph_ = false;
    int aligned_ = 0; // inside so many `align`: what they hold isn't counted
    double vertical_share_ = 0; // where the last child was aligned
    Notch notch_ = {}; // of the coming paragraph
    std::shared_ptr<Paragraph> lone_text_ = {}; // becomes a paragraph should blocks follow …
    double lone_indent_ = 0; // … and is indented by this much
    std::optional<WaitingParagraph> waiting_ = {};
    bool around_paragraph_ = false; // what is composed now comes from a show rule for paragraphs
};

// Breaks all text among these children, also that of their notes, into lines.
void break_lines(std::span<Child> children, Workshop& workshop);

// Where a paragraph ends beside its large letter, the next one goes on there.
void fill_notches(std::span<Child> children, Workshop& workshop);

}
