#include "typst/text/paragraph.hpp"

#include "typst/caches.hpp"

namespace folvane::typst {

std::shared_ptr<TextLines const> break_paragraph(Paragraph const& paragraph, double width, World const& world, Caches& caches)
{
    return caches.paragraphs.lines(paragraph, width, world.book(), [] { return TextLines {}; });
}

double widest_word(Paragraph const&, World const&, Caches&)
{
    return 0;
}

}
