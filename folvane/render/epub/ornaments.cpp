#include "folvane/render/epub/markup.hpp"

#include "base/fill.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"

namespace folvane::render::epub {

namespace {

struct Drawing {
    std::string_view view_box, width, height;
    std::string_view shapes; // with "{}" for their colour
};

// In the order of DrawnOrnament.
constexpr Drawing drawings[] = {
    { "0 0 128 8", "8em", "0.5em", R"(<path d="M0 4 Q64 0 128 4 Q64 8 0 4 Z" fill="{}"/>)" },
    { "0 0 128 12", "8em", "0.75em",
        R"(<line x1="0" y1="6" x2="52" y2="6" stroke="{}" stroke-width="1"/>)"
        R"(<path d="M64 1 L69 6 L64 11 L59 6 Z" fill="{}"/>)"
        R"(<line x1="76" y1="6" x2="128" y2="6" stroke="{}" stroke-width="1"/>)" },
    { "0 0 128 12", "8em", "0.75em",
        R"(<circle cx="48" cy="6" r="2.5" fill="{}"/>)"
        R"(<circle cx="64" cy="6" r="2.5" fill="{}"/>)"
        R"(<circle cx="80" cy="6" r="2.5" fill="{}"/>)" },
    { "0 0 128 12", "8em", "0.75em",
        R"(<path d="M0 5 L52 3 L52 9 Z" fill="{}"/>)"
        R"(<path d="M64 1 L69 6 L64 11 L59 6 Z" fill="{}"/>)"
        R"(<path d="M128 5 L76 3 L76 9 Z" fill="{}"/>)" },
    { "0 0 16 13", "1em", "0.8125em",
        R"(<path d="M8 8C6.4 4.2 2.6 2 0.8 1.6C1 3.8 2.6 7.4 6.2 8.6C7 8.9 7.6 8.7 8 8Z" fill="{}"/>)"
        R"(<path d="M8 8C9.6 4.2 13.4 2 15.2 1.6C15 3.8 13.4 7.4 9.8 8.6C9 8.9 8.4 8.7 8 8Z" fill="{}"/>)"
        R"(<circle cx="8" cy="10.7" r="1.1" fill="{}"/>)" },
};

}

std::string drawn_ornament_svg(typst_gen::DrawnOrnament ornament, Design const& design)
{
    auto const& [view_box, width, height, shapes] = drawings[static_cast<std::size_t>(ornament)];
    auto const colour = xml_escape(theme::colour(design, "accent"));
    return filled(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="{}" width="{}" height="{}" )"
                  R"(aria-hidden="true" preserveAspectRatio="xMidYMid meet">{}</svg>)",
        view_box, width, height, replace_all(shapes, "{}", colour));
}

}
