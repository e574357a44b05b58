#include "pdf_builder/text/ready_text.hpp"

#include "pdf_builder/content.hpp"

#include <algorithm>
#include <cmath>
#include <span>

namespace folvane::pdf_builder::text {

namespace {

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

    void show(ReadyGlyph const& glyph, GlyphPlace place)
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
        append_code(operators_.bytes(), glyph.used->code, glyph.used->code_size);
        viewer_.x += glyph.used->width + letter_spacing_;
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
    void start_at(GlyphPlace place)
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
    GlyphPlace viewer_;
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
        more.push_back(1000.0 * glyph.x_advance - glyph.used->width);
    auto const middle = more.begin() + static_cast<std::ptrdiff_t>(more.size() / 2);
    std::ranges::nth_element(more, middle);
    return std::abs(*middle) >= 0.5 ? *middle : 0;
}

class TextWriter {
public:
    TextWriter(ReadyText const& text, content::Operators& operators)
        : text_(text)
        , operators_(operators)
        , font_(text.fonts.begin())
        , bracket_(text.brackets.begin())
    {
    }

    void write(ReadyText::Run const& run)
    {
        auto const glyphs = std::span(text_.glyphs).subspan(run.begin, run.end - run.begin);
        set_font(run.size);
        auto const spacing = static_cast<float>(std::round(letter_spacing(glyphs) * run.size) / 1000);
        if (spacing != 0)
            operators_.write("Tc", spacing);

        RunWriter writer(operators_, run.start, run.size, spacing * 1000 / run.size);
        for_each_place(glyphs, [&](std::size_t index, GlyphPlace place) {
            auto const at = run.begin + index;
            if (font_ != text_.fonts.end() && font_->at == at) {
                writer.finish_list();
                set_font(run.size);
            }
            if (bracket_ != text_.brackets.end() && bracket_->begin == at)
                writer.begin_text(bracket_->text);
            writer.show(glyphs[index], place);
            if (bracket_ != text_.brackets.end() && bracket_->end == at + 1) {
                writer.end_text();
                ++bracket_;
            }
        });
        writer.finish_list();
    }

private:
    void set_font(float size) { operators_.write("Tf", object::Value(object::Name { font_++->name }), size); }

    ReadyText const& text_;
    content::Operators& operators_;
    std::vector<ReadyText::FontChange>::const_iterator font_;
    std::vector<ReadyText::Bracket>::const_iterator bracket_;
};

}

content::Operators ReadyText::joined_with(std::string_view drawn) const
{
    content::Operators operators;
    operators.bytes().reserve(drawn.size() + 6 * glyphs.size()); // a code has four digits
    TextWriter writer(*this, operators);
    std::size_t done = 0;
    for (auto const& run : runs) {
        operators.bytes() += drawn.substr(done, run.place - done);
        writer.write(run);
        done = run.place;
    }
    operators.bytes() += drawn.substr(done);
    return operators;
}

}
