// The half of the content builder that writes text.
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
using text::cid_font::CidFont;

struct Place { // on the baseline, in thousandths of the font size, y upwards
    double x = 0, y = 0;
};

// Calls `each(glyph, place)` for every glyph of a run.
void for_each_place(std::span<Glyph const> glyphs, auto each)
{
    Place pen;
    for (auto const& glyph : glyphs) {
        each(glyph, Place { pen.x + 1000.0 * glyph.x_offset, pen.y + 1000.0 * glyph.y_offset });
        pen.x += 1000.0 * glyph.x_advance;
        pen.y += 1000.0 * glyph.y_advance;
    }
}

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

    void show(text::cid_font::UsedGlyph const& glyph, Place place)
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
        object::append_hex(operators_.bytes(), code_bytes(glyph.code));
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
    struct Code {
        char bytes[2];
        operator std::string_view() const { return { bytes, 2 }; }
    };
    static Code code_bytes(std::uint16_t code) { return { { static_cast<char>(code >> 8), static_cast<char>(code) } }; }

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
double letter_spacing(CidFont& font, std::span<Glyph const> glyphs)
{
    constexpr std::size_t enough = 8;
    if (glyphs.size() < enough)
        return 0;
    std::vector<double> more;
    for (auto const& glyph : glyphs)
        more.push_back(1000.0 * glyph.x_advance - font.use(glyph.id).width);
    auto const middle = more.begin() + static_cast<std::ptrdiff_t>(more.size() / 2);
    std::ranges::nth_element(more, middle);
    return std::abs(*middle) >= 0.5 ? *middle : 0;
}

std::string_view text_of(Glyph const& glyph, std::string_view text)
{
    return glyph.begin <= glyph.end && glyph.end <= text.size() ? text.substr(glyph.begin, glyph.end - glyph.begin) : std::string_view();
}

// Whether searching finds the text by the glyph alone. The first text that a glyph stands for becomes its own.
bool speaks_for_itself(CidFont& font, std::span<Glyph const> cluster, std::string_view text)
{
    if (cluster.size() != 1 || text.empty())
        return false;
    auto& used = font.use(cluster.front().id);
    if (used.text.empty())
        used.text = valid_utf8(text);
    return used.text == text;
}

}

void content::ContentBuilder::draw_glyph_run(Point start, std::span<Glyph const> glyphs, Font const& font, std::string_view text, float size, Fill const& fill, Stroke const& stroke)
{
    if (font.face().outlines == text::Outlines::OfAnotherKind)
        return draw_outlines(start, glyphs, font, size, fill, stroke);

    auto& cid_font = context_.fonts.font(context_, font);
    geom::Rect bounds { start.x, start.y, start.x, start.y };
    for_each_place(glyphs, [&](Glyph const& glyph, Place place) {
        if (auto const& box = cid_font.use(glyph.id).box) {
            auto x = start.x + place.x * size / 1000, y = start.y - place.y * size / 1000;
            bounds = geom::united(bounds, { x + box->left * size, y + box->top * size, x + box->right * size, y + box->bottom * size });
        }
    });

    paint(bounds, fill, stroke, [&] {
        operators_.write("BT");
        if (stroke)
            operators_.write("Tr", fill ? 2 : 1);
        operators_.write("Tf", object::Value(object::Name { resources_.name(resource::Kind::Font, cid_font.ref()) }), size);

        auto const spacing = static_cast<float>(std::round(letter_spacing(cid_font, glyphs) * size) / 1000);
        if (spacing != 0)
            operators_.write("Tc", spacing);
        RunWriter run(operators_, start, size, spacing * 1000 / size);
        std::size_t cluster_end = 0, index = 0;
        bool is_bracketed = false;
        for_each_place(glyphs, [&](Glyph const& glyph, Place place) {
            if (index == cluster_end) {
                while (cluster_end < glyphs.size() && glyphs[cluster_end].begin == glyph.begin && glyphs[cluster_end].end == glyph.end)
                    ++cluster_end;
                auto cluster_text = text_of(glyph, text);
                is_bracketed = !speaks_for_itself(cid_font, glyphs.subspan(index, cluster_end - index), cluster_text);
                if (is_bracketed)
                    run.begin_text(cluster_text);
            }
            run.show(cid_font.use(glyph.id), place);
            if (++index == cluster_end && is_bracketed)
                run.end_text();
        });
        run.finish_list();
        operators_.write("ET");
    });
}

// Some faces have outlines that no PDF can hold. Their text is drawn as shapes.
void content::ContentBuilder::draw_outlines(Point start, std::span<Glyph const> glyphs, Font const& font, float size, Fill const& fill, Stroke const& stroke)
{
    auto const& face = font.face();
    auto scale = size / face.units_per_em;
    geom::PathBuilder outlines;
    for_each_place(glyphs, [&](Glyph const& glyph, Place place) {
        face.add_outline(glyph.id, { .sx = scale, .sy = -scale, .tx = start.x + place.x * size / 1000, .ty = start.y - place.y * size / 1000 }, outlines);
    });
    if (auto path = outlines.finish())
        draw_path(*path, fill, stroke);
}

}
