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
using text::ReadyGlyph;

// A range that is reversed or runs past the text gives empty text. Without the first check the
// unsigned length would wrap around.
std::string_view text_of(Glyph const& glyph, std::string_view text)
{
    return glyph.begin <= glyph.end && glyph.end <= text.size() ? text.substr(glyph.begin, glyph.end - glyph.begin) : std::string_view();
}

// Whether searching finds the text by the glyph alone. The first text that a glyph stands for becomes its own.
bool speaks_for_itself(std::span<Glyph const> cluster, text::UsedGlyph& used, std::string_view text)
{
    if (cluster.size() != 1 || text.empty())
        return false;
    // If a glyph first stands for a Latin "A" and later for a Greek one that looks the same, the
    // second text differs from the stored one and needs a bracket. So does text that `valid_utf8`
    // had to change.
    if (used.text.empty())
        used.text = valid_utf8(text);
    return used.text == text;
}

bool is_private_use(char32_t character)
{
    // The second part covers planes 15 and 16 without the last two places of each, which are
    // noncharacters: 0x100000 counts, 0xFFFFE does not, since its low half is 0xFFFE.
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
    // This runs before `add_text` gives the glyphs of this run their text, so `used.text` comes
    // from earlier runs. A glyph that got its text there passes even if it has none here.
    if (text.empty() && used.text.empty())
        return report(Problem::NoCodepoint, {});
    for (auto character : characters_of(text)) {
        if (character == 0 || character == 0xFEFF || character == 0xFFFE)
            report(Problem::DisallowedCodepoint, folvane::text_of({ &character, 1 }));
        else if (is_private_use(character))
            report(Problem::PrivateUseCodepoint, folvane::text_of({ &character, 1 }));
    }
}

geom::Rect bounds_of(std::span<ReadyGlyph const> glyphs, Point start, double size)
{
    // The rectangle starts as the bare start point, so a run of blanks still has a position.
    // Glyphs without a box add nothing.
    geom::Rect bounds { start.x, start.y, start.x, start.y };
    for_each_place(glyphs, [&](std::size_t index, text::GlyphPlace place) {
        if (auto const& box = glyphs[index].used->box) {
            // Places are in thousandths with y upwards, boxes in font sizes with y downwards. At
            // size 12 a place of 500 lies 6 to the right of the start.
            auto x = start.x + place.x * size / 1000, y = start.y - place.y * size / 1000;
            bounds = geom::united(bounds, { x + box->left * size, y + box->top * size, x + box->right * size, y + box->bottom * size });
        }
    });
    return bounds;
}

}

// Registers the glyphs with their fonts and gathers them in `text_`, then writes the frame of a
// text object. The strings themselves are put in later by `ReadyText::joined_with`. With neither
// fill nor stroke it returns before the font is even registered.
void content::ContentBuilder::draw_glyph_run(GlyphRun const& run, Fill const& fill, Stroke const& stroke)
{
    if (!fill && !stroke)
        return;
    auto& container = context_.fonts.container(run.font);
    auto const begin = text_.glyphs.size();
    for (auto const& glyph : run.glyphs) {
        auto& used = container.use(context_, glyph.id, run.text_color);
        text_.glyphs.push_back({ &used, glyph.x_advance, glyph.x_offset, glyph.y_advance, glyph.y_offset });
        if (context_.settings().pdf_a || context_.settings().pdf_ua)
            check_glyph(context_, run, glyph, used);
    }
    // Without an entry in `text_.runs` no strings are written for the glyphs gathered above; the
    // paths take their place.
    if (run.font.face().outlines == text::Outlines::OfAnotherKind && !is_plain_fill(fill, stroke))
        return draw_outlines(run, fill, stroke);

    auto const asks_bounds = asked_bounds_ != Bounds::NotAsked || !is_plain_fill(fill, stroke);
    auto const bounds = asks_bounds ? bounds_of(std::span(text_.glyphs).subspan(begin), run.start, run.size) : geom::Rect {};
    paint(bounds, graphics::color::Use::Type, fill, stroke, [&](Painted painted) {
        operators_.write("BT");
        // Mode 2 fills and then strokes, 1 only strokes. A plain fill is the default and needs no
        // operator.
        if (painted.stroke)
            operators_.write("Tr", painted.fill ? 2 : 1);
        add_text(run, begin);
        operators_.write("ET");
    });
}

void content::ContentBuilder::add_text(GlyphRun const& run, std::size_t begin)
{
    auto const shown = std::span(text_.glyphs).subspan(begin);
    // The byte count is taken after "BT" and before "ET", so the strings land between them. It
    // must be read before anything else is written.
    text_.runs.push_back({ operators_.bytes().size(), run.start, run.size, begin, text_.glyphs.size() });
    for (std::size_t i = 0; i < shown.size(); ++i) {
        // The first glyph of a run gets an entry even if the font stays the same, because
        // `TextWriter::write` takes one at the start of each run.
        if (i == 0 || shown[i].used->font != shown[i - 1].used->font)
            text_.fonts.push_back({ begin + i, resources_.name(resource::Kind::Font, shown[i].used->font) });
    }
    auto const& glyphs = run.glyphs;
    // Neighbours with the same byte range form one cluster. A letter and its accent as two glyphs
    // for bytes 0 to 3 give one bracket over both. Brackets come out in order and never overlap,
    // which `TextWriter` relies on as it walks them once.
    for (std::size_t first = 0, last = 0; first < glyphs.size(); first = last) {
        while (last < glyphs.size() && glyphs[last].begin == glyphs[first].begin && glyphs[last].end == glyphs[first].end)
            ++last;
        auto const text = text_of(glyphs[first], run.text);
        if (!speaks_for_itself(glyphs.subspan(first, last - first), *shown[first].used, text))
            text_.brackets.push_back({ begin + first, begin + last, std::string(text) });
    }
}

// A Type 3 glyph can't be stroked, and viewers fill it with plain colours alone.
void content::ContentBuilder::draw_outlines(GlyphRun const& run, Fill const& fill, Stroke const& stroke)
{
    auto const& face = run.font.face();
    auto scale = run.size / face.units_per_em;
    geom::PathBuilder outlines;
    // All glyphs go into one path, so the fill and stroke apply to the run as a whole. The
    // negative `sy` turns the upward y of the face to that of the page.
    for_each_place(run.glyphs, [&](std::size_t index, text::GlyphPlace place) {
        Transform at { .sx = scale, .sy = -scale, .tx = run.start.x + place.x * run.size / 1000, .ty = run.start.y - place.y * run.size / 1000 };
        face.add_outline(run.glyphs[index].id, at, outlines);
    });
    if (auto path = outlines.finish())
        draw_path(*path, fill, stroke);
}

}
