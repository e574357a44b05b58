// The part of the content builder that writes text.
#include "pdf_builder/text/glyph_run.hpp"

#include "base/unicode.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/face.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_builder {

namespace {

using text::Font;
using text::Glyph;
using text::GlyphRun;
using text::PdfGlyph;

struct Place { // on the baseline, in thousandths of the font size, y upwards
    double x = 0, y = 0;
};

// Calls `each(index, place)` for every glyph of a run.
void for_each_place(auto const& glyphs, auto each)
{
    Place pen;
    for (std::size_t index = 0; index < glyphs.size(); ++index) {
        auto const& glyph = glyphs[index];
        each(index, Place { pen.x + 1000.0 * glyph.x_offset, pen.y + 1000.0 * glyph.y_offset });
        pen.x += 1000.0 * glyph.x_advance;
        pen.y += 1000.0 * glyph.y_advance;
    }
}

struct ReadyGlyph { // all that writing it needs
    float x_advance, x_offset, y_advance, y_offset; // in font sizes, y upwards
    float width; // in thousandths of the font size
    std::uint16_t code;
    text::CodeSize code_size;
};

// Writes the strings and adjustments of a run. The viewer's pen moves by the widths of the font and by whole
// thousandths. It is followed as it really moves, so no rounding adds up along a line.
class RunWriter {
public:
    RunWriter(content::Operators& operators, Point start, double size, double letter_spacing)
        : operators_(operators)
        , start_(start)
        , size_(size)
        , letter_spacing_(letter_spacing)
    {
    }

    void show(ReadyGlyph const& glyph, Place place)
    {
        constexpr double farthest = 10'000, nearest = 1.5; // what nobody sees isn't worth the bytes
        auto gap = place.x - viewer_.x;
        if (!is_placed_ || place.y != viewer_.y || std::abs(gap) > farthest)
            start_at(place);
        else if (std::abs(gap) >= nearest)
            adjust(std::round(gap));

        // An old reader takes no more than 8,191 entries in one list.
        if (++glyphs_in_list_ > 2'000)
            finish_list();
        open_string();
        text::append_code(operators_.bytes(), glyph.code, glyph.code_size);
        viewer_.x += glyph.width + letter_spacing_;
    }

    // What copying gives back for the glyphs until `end_text`.
    void begin_text(std::string_view text)
    {
        finish_list();
        object::Dictionary properties { { "ActualText", object::ByteString { "\xFE\xFF" + object::utf16_big_endian(text) } } };
        operators_.write("BDC", object::Value(object::Name { "Span" }), object::Value(properties));
    }

    void end_text()
    {
        finish_list();
        operators_.write("EMC");
    }

    void finish_list()
    {
        if (!is_in_list_)
            return;
        close_string();
        operators_.bytes() += "]TJ\n";
        is_in_list_ = false;
        glyphs_in_list_ = 0;
    }

private:
    void start_at(Place place)
    {
        finish_list();
        operators_.write("Tm", Transform { .sy = -1, .tx = start_.x + place.x * size_ / 1000, .ty = start_.y - place.y * size_ / 1000 });
        viewer_ = place;
        is_placed_ = true;
    }

    void adjust(double thousandths)
    {
        open_list();
        close_string();
        object::append_number(operators_.bytes(), -thousandths);
        viewer_.x += thousandths;
    }

    void open_list()
    {
        if (!std::exchange(is_in_list_, true))
            operators_.bytes() += '[';
    }

    void open_string()
    {
        open_list();
        if (!std::exchange(is_in_string_, true))
            operators_.bytes() += '<';
    }

    void close_string()
    {
        if (std::exchange(is_in_string_, false))
            operators_.bytes() += '>';
    }

    content::Operators& operators_;
    Point start_;
    double size_;
    double letter_spacing_; // which the viewer adds by itself
    Place viewer_;
    bool is_placed_ = false, is_in_list_ = false, is_in_string_ = false;
    int glyphs_in_list_ = 0;
};

// What most glyphs of a run have more, or less, than their width: a justified line stretches its letters a little. Said
// once, it needn't be said for each of them. In thousandths of the font size.
double letter_spacing(std::span<ReadyGlyph const> glyphs)
{
    constexpr std::size_t enough = 8;
    if (glyphs.size() < enough)
        return 0;
    std::vector<double> more;
    more.reserve(glyphs.size());
    for (auto const& glyph : glyphs)
        more.push_back(1000.0 * glyph.x_advance - glyph.width);
    auto const middle = more.begin() + static_cast<std::ptrdiff_t>(more.size() / 2);
    std::ranges::nth_element(more, middle);
    return std::abs(*middle) >= 0.5 ? *middle : 0;
}

std::string_view text_of(Glyph const& glyph, std::string_view text)
{
    return glyph.begin <= glyph.end && glyph.end <= text.size() ? text.substr(glyph.begin, glyph.end - glyph.begin) : std::string_view();
}

// Whether searching finds the text by the glyph alone. The first text that a glyph stands for becomes its own.
bool speaks_for_itself(std::span<PdfGlyph const> cluster, std::string_view text)
{
    if (cluster.size() != 1 || text.empty())
        return false;
    auto& used = *cluster.front().used;
    if (used.text.empty())
        used.text = valid_utf8(text);
    return used.text == text;
}

bool is_private_use(char32_t character)
{
    return (character >= 0xE000 && character <= 0xF8FF) || (character >= 0xF0000 && (character & 0xFFFF) <= 0xFFFD);
}

// The standards want every glyph to stand for text that means the same everywhere.
void check_glyph(serialize::SerializeContext& context, GlyphRun const& run, Glyph const& glyph, text::UsedGlyph const& used)
{
    using configure::Problem;
    auto report = [&](Problem problem, std::string text) {
        auto location = glyph.location != 0 ? glyph.location : context.location;
        context.register_validation_error({ problem, location, configure::FontProblem { run.font, used.id, std::move(text) } });
    };
    auto text = text_of(glyph, run.text);
    if (used.id == 0)
        return report(Problem::UndisplayableText, valid_utf8(text));
    if (text.empty() && used.text.empty())
        return report(Problem::NoCodepoint, {});
    for (auto character : characters_of(text)) {
        if (character == 0 || character == 0xFEFF || character == 0xFFFE)
            report(Problem::DisallowedCodepoint, folvane::text_of({ &character, 1 }));
        else if (is_private_use(character))
            report(Problem::PrivateUseCodepoint, folvane::text_of({ &character, 1 }));
    }
}

geom::Rect bounds_of(GlyphRun const& run, std::span<PdfGlyph const> shown)
{
    auto [start, size] = std::pair(run.start, run.size);
    geom::Rect bounds { start.x, start.y, start.x, start.y };
    for_each_place(run.glyphs, [&](std::size_t index, Place place) {
        if (auto const& box = shown[index].used->box) {
            auto x = start.x + place.x * size / 1000, y = start.y - place.y * size / 1000;
            bounds = geom::united(bounds, { x + box->left * size, y + box->top * size, x + box->right * size, y + box->bottom * size });
        }
    });
    return bounds;
}

// A run that waits for its turn.
struct ReadyRun {
    struct FontChange {
        std::size_t at; // the first glyph in it
        std::string name;
    };
    struct Bracket { // glyphs that stand for another text than their own
        std::size_t begin, end;
        std::string text;
    };
    Point start;
    float size;
    std::vector<ReadyGlyph> glyphs = {};
    std::vector<FontChange> fonts = {};
    std::vector<Bracket> brackets = {};

    void write(content::Operators& operators) const;
};

void ReadyRun::write(content::Operators& operators) const
{
    auto font = fonts.begin();
    auto const set_font = [&] { operators.write("Tf", object::Value(object::Name { font++->name }), size); };
    set_font();
    auto const spacing = static_cast<float>(std::round(letter_spacing(glyphs) * size) / 1000);
    if (spacing != 0)
        operators.write("Tc", spacing);

    RunWriter writer(operators, start, size, spacing * 1000 / size);
    auto bracket = brackets.begin();
    for_each_place(glyphs, [&](std::size_t index, Place place) {
        if (font != fonts.end() && font->at == index) {
            writer.finish_list();
            set_font();
        }
        if (bracket != brackets.end() && bracket->begin == index)
            writer.begin_text(bracket->text);
        writer.show(glyphs[index], place);
        if (bracket != brackets.end() && bracket->end == index + 1) {
            writer.end_text();
            ++bracket;
        }
    });
    writer.finish_list();
}

// `name_of` gives the name of a font of the file.
ReadyRun ready(GlyphRun const& run, std::span<PdfGlyph const> shown, auto name_of)
{
    ReadyRun ready { run.start, run.size };
    auto const& glyphs = run.glyphs;
    ready.glyphs.reserve(glyphs.size());
    for (std::size_t i = 0; i < glyphs.size(); ++i) {
        auto const& glyph = glyphs[i];
        ready.glyphs.push_back({ glyph.x_advance, glyph.x_offset, glyph.y_advance, glyph.y_offset, shown[i].used->width, shown[i].used->code, shown[i].code_size });
        if (i == 0 || shown[i].font != shown[i - 1].font)
            ready.fonts.push_back({ i, name_of(shown[i].font) });
    }
    for (std::size_t begin = 0, end = 0; begin < glyphs.size(); begin = end) {
        while (end < glyphs.size() && glyphs[end].begin == glyphs[begin].begin && glyphs[end].end == glyphs[begin].end)
            ++end;
        auto const text = text_of(glyphs[begin], run.text);
        if (!speaks_for_itself(shown.subspan(begin, end - begin), text))
            ready.brackets.push_back({ begin, end, std::string(text) });
    }
    return ready;
}

}

void content::ContentBuilder::draw_glyph_run(GlyphRun const& run, Fill const& fill, Stroke const& stroke)
{
    if (!fill && !stroke)
        return;
    auto& container = context_.fonts.container(run.font);
    std::vector<PdfGlyph> shown;
    shown.reserve(run.glyphs.size());
    for (auto const& glyph : run.glyphs) {
        shown.push_back(container.use(context_, glyph.id, run.text_color));
        if (context_.settings().pdf_a || context_.settings().pdf_ua)
            check_glyph(context_, run, glyph, *shown.back().used);
    }
    if (run.font.face().outlines == text::Outlines::OfAnotherKind && !is_plain_fill(fill, stroke))
        return draw_outlines(run, fill, stroke);

    auto const bounds = bounds_of(run, shown);
    paint(bounds, fill, stroke, [&](Painted painted) {
        operators_.write("BT");
        if (painted.stroke)
            operators_.write("Tr", painted.fill ? 2 : 1);
        auto const name_of = [&](object::Ref font) { return resources_.name(resource::Kind::Font, font); };
        write_text([run = ready(run, shown, name_of)](Operators& operators) { run.write(operators); });
        operators_.write("ET");
    });
}

// A Type 3 glyph can't be stroked, and viewers fill it with plain colours alone.
void content::ContentBuilder::draw_outlines(GlyphRun const& run, Fill const& fill, Stroke const& stroke)
{
    auto const& face = run.font.face();
    auto scale = run.size / face.units_per_em;
    geom::PathBuilder outlines;
    for_each_place(run.glyphs, [&](std::size_t index, Place place) {
        Transform at { .sx = scale, .sy = -scale, .tx = run.start.x + place.x * run.size / 1000, .ty = run.start.y - place.y * run.size / 1000 };
        face.add_outline(run.glyphs[index].id, at, outlines);
    });
    if (auto path = outlines.finish())
        draw_path(*path, fill, stroke);
}

}
