/*
 * Turns a small table of SVG shapes into ornaments. On the one page a drawing stands in the markup
 * itself, in the accent colour. In an ebook the markup only names a PNG, and pack_ornaments makes
 * the PNG for each drawing that the documents name. It therefore has to run once the documents
 * have their content, and both sides must take the file's name from packed_name.
 */
#include "folvane/render/epub/markup.hpp"

#include "base/drawing.hpp"
#include "base/fill.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"
#include "folvane/render/epub/package.hpp"
#include "folvane/render/epub/style_sheet.hpp"

namespace folvane::render::epub {

namespace {

struct Drawing {
    std::string_view name;
    std::uint32_t width, height; // sixteen are an em
    std::string_view shapes; // with "{}" for their colour
};

// In the order of DrawnOrnament.
constexpr Drawing drawings[] = {
    { "swelled", 128, 8, R"(<path d="M0 4 Q64 0 128 4 Q64 8 0 4 Z" fill="{}"/>)" },
    { "diamond", 128, 12,
        R"(<line x1="0" y1="6" x2="52" y2="6" stroke="{}" stroke-width="1"/>)"
        R"(<path d="M64 1 L69 6 L64 11 L59 6 Z" fill="{}"/>)"
        R"(<line x1="76" y1="6" x2="128" y2="6" stroke="{}" stroke-width="1"/>)" },
    { "dots", 128, 12,
        R"(<circle cx="48" cy="6" r="2.5" fill="{}"/>)"
        R"(<circle cx="64" cy="6" r="2.5" fill="{}"/>)"
        R"(<circle cx="80" cy="6" r="2.5" fill="{}"/>)" },
    { "wing", 128, 12,
        R"(<path d="M0 5 L52 3 L52 9 Z" fill="{}"/>)"
        R"(<path d="M64 1 L69 6 L64 11 L59 6 Z" fill="{}"/>)"
        R"(<path d="M128 5 L76 3 L76 9 Z" fill="{}"/>)" },
    { "fleuron", 16, 13,
        R"(<path d="M8 8C6.4 4.2 2.6 2 0.8 1.6C1 3.8 2.6 7.4 6.2 8.6C7 8.9 7.6 8.7 8 8Z" fill="{}"/>)"
        R"(<path d="M8 8C9.6 4.2 13.4 2 15.2 1.6C15 3.8 13.4 7.4 9.8 8.6C9 8.9 8.4 8.7 8 8Z" fill="{}"/>)"
        R"(<circle cx="8" cy="10.7" r="1.1" fill="{}"/>)" },
};

// 128 units give 8em and 12 units give 0.75em.
std::string ems(std::uint32_t units) { return shortest_decimal(units / 16.0) + "em"; }

// The view box keeps the drawing's units while the size is in ems, so the drawing grows with the
// text. The shapes hold one or three places for the colour, and replace_all fills them together.
std::string svg_of(Drawing const& drawing, std::string const& colour)
{
    auto const& [name, width, height, shapes] = drawing;
    return filled(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 {} {}" width="{}" height="{}" )"
                  R"(aria-hidden="true" preserveAspectRatio="xMidYMid meet">{}</svg>)",
        width, height, ems(width), ems(height), replace_all(shapes, "{}", xml_escape(colour)));
}

std::string packed_name(Drawing const& drawing) { return filled("ornaments/{}.png", drawing.name); }

}

std::string drawn_ornament(XhtmlWriter const& writer, typst_gen::DrawnOrnament ornament)
{
    // The value is used as an index without a check, so each DrawnOrnament needs its row in the
    // table, at the same place.
    auto const& drawing = drawings[static_cast<std::size_t>(ornament)];
    if (writer.output == Output::OnePage)
        return svg_of(drawing, theme::colour(writer.design, "accent"));
    auto const& [name, width, height, shapes] = drawing;
    // The attributes count units, which are pixels where an em has 16: the fleuron is 16 by 13
    // there and 1em by 0.8125em in the style. The address climbs out of the folder that the
    // documents lie in.
    return filled(R"(<img src="../{}" alt="" role="presentation" width="{}" height="{}" style="width: {}; height: {}"/>)", packed_name(drawing),
        width, height, ems(width), ems(height)); // twice, for some readers know no em
}

// The first failure is handed to the caller, and pictures added before it stay in the package.
Result<void> pack_ornaments(Package& package, Design const& design)
{
    // Pixels for each unit: a drawing of 128 by 12 units becomes 1024 by 96 pixels.
    constexpr std::uint32_t scale = 8; // sharp where an em has 128 pixels
    for (auto const& drawing : drawings) {
        auto const name = packed_name(drawing);
        // A drawing counts as shown when its file name occurs in a document's content. If
        // drawn_ornament wrote the name in another form, this test would miss it and the picture
        // would be left out.
        if (std::ranges::none_of(package.documents, [&](EpubDocument const& document) { return document.content.contains(name); }))
            continue;
        // Pixels can't take on another colour when the reader changes the page's, so the accent is
        // asked for in a form for any page.
        auto const svg = TRY(drawing::read(std::make_shared<std::string const>(svg_of(drawing, colour_on_any_page(design, "accent")))));
        auto const pixels = TRY(drawing::to_pixels(*svg, { scale * drawing.width, scale * drawing.height }, std::nullopt));
        package.pictures.push_back({ .name = name, .media_type = "image/png", .bytes = TRY(write_png(pixels)) });
    }
    return {};
}

}
