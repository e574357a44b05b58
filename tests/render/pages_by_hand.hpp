// Pages put together by hand: lines of text and marks at given places.
#pragma once

#include "typst/document.hpp"

#include <string>
#include <utility>

namespace folvane {

// The font stays null, so code tried with these items must go by place, size and text alone.
inline typst::Item text_at(Point at, double size, std::string text)
{
    return { at, typst::TextItem { .text = std::move(text), .font = nullptr, .size = size } };
}

// The value carries the id for marks that name a chapter, such as “vn-opener”.
inline typst::Item mark_at(Point at, std::string label, std::string value = {})
{
    return { at, typst::MarkItem { std::make_shared<typst::Mark const>(typst::Mark { typst::MarkKind::Element, {}, std::move(label), std::move(value) }) } };
}

// Has neither label nor number: paragraphs get their numbers from the order of their marks.
inline typst::Item paragraph_at(Point at, typst::MarkKind kind = typst::MarkKind::Paragraph)
{
    return { at, typst::MarkItem { std::make_shared<typst::Mark const>(typst::Mark { kind, {} }) } };
}

// The items keep their given order, which needn't be the order on the page.
inline typst::Page page_of(Size size, std::vector<typst::Item> items)
{
    return { .frame = std::make_shared<typst::Frame const>(typst::Frame { size, std::move(items) }) };
}

}
