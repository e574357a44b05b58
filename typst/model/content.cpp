/*
 * Builds content as shared nodes that aren't changed once they are handed out: a label or location
 * goes onto a copy, which still shares its children. Whatever alters the element or label is
 * followed by `measure_node`, since equality relies on the hash.
 */
#include "typst/model/content.hpp"

#include "base/number.hpp"
#include "typst/model/elements.hpp"

namespace folvane::typst {

Node const* Content::operator->() const
{
    // Empty content has no node of its own. This one stands in, an empty sequence by default, so
    // callers can read any content without a null check.
    static Node const nothing = [] {
        Node node;
        measure_node(node);
        return node;
    }();
    return node_ ? node_.get() : &nothing;
}

bool operator==(Content const& left, Content const& right) { return left.node_ == right.node_ || left->hash == right->hash; }

Content make_content(AnyElement element, Span span)
{
    auto node = std::make_shared<Node>(Node { .element = std::move(element), .span = span });
    measure_node(*node);
    return Content(std::move(node));
}

Content make_text(Text text, Span span)
{
    return text.empty() ? Content() : make_content(element::TextRun { std::move(text) }, span);
}

Content make_sequence(std::vector<Content> children)
{
    if (children.size() == 1)
        return std::move(children.front());
    if (children.empty())
        return {};
    // This copy keeps the node alive: `longer` points into it while `erase` removes it from the
    // list. [[a, b], c] becomes [a, b, c], but a labelled sequence stays whole, or its label would
    // be lost.
    auto const first = children.front();
    auto const* longer = first->label.name.empty() ? first->as<element::Sequence>() : nullptr;
    if (longer)
        children.insert(children.erase(children.begin()), longer->children.begin(), longer->children.end());
    return make_content(element::Sequence { std::move(children) });
}

Content with_label(Content const& content, Label label)
{
    auto node = std::make_shared<Node>(*content);
    node->label = std::move(label);
    measure_node(*node);
    return Content(std::move(node));
}

Content with_location(Content const& content, Location location)
{
    auto node = std::make_shared<Node>(*content);
    node->location = location;
    // The location is no part of the hash, so the copied one still holds.
    return Content(std::move(node));
}

Content display(Value const& value, Span span)
{
    if (auto const* content = value.as<Content>())
        return *content;
    if (auto const* text = value.as<Text>())
        return make_text(*text, span);
    // None and an empty array show nothing; other values that are neither content nor text appear
    // in printed form.
    auto const* array = value.as<Array>();
    if (value.is<None>() || (array && array->items().empty()))
        return {};
    return make_text(printed(value), span);
}

Value size_value(Size size)
{
    Dictionary dictionary;
    dictionary.insert("width", Length { size.width });
    dictionary.insert("height", Length { size.height });
    return dictionary;
}

}
