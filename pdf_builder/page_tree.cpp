#include "pdf_builder/page_tree.hpp"

#include "pdf_builder/interactive/writing.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::page_tree {

namespace {

using chunk_container::Slot;
using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;
using page::PageLabel;
using serialize::FinishedPage;

// A label with a number of its own begins a range of its own, so the viewer shows exactly what it says.
bool goes_on(PageLabel const& label, PageLabel const& first)
{
    return label == first && !label.offset;
}

Dictionary label_dictionary(PageLabel const& label)
{
    constexpr char const* styles[] = { "D", "r", "R", "a", "A" };
    Dictionary dictionary { { "Type", Name { "PageLabel" } } };
    if (label.style)
        dictionary.add("S", Name { styles[static_cast<std::size_t>(*label.style)] });
    if (label.prefix)
        dictionary.add("P", object::TextString { *label.prefix });
    if (label.offset)
        dictionary.add("St", *label.offset);
    return dictionary;
}

Array flipped(geom::Rect const& box, double page_height)
{
    return { box.left, page_height - box.bottom, box.right, page_height - box.top };
}

Dictionary page_dictionary(serialize::SerializeContext& context, FinishedPage const& page, Array const& annotations)
{
    auto const& settings = page.settings;
    Dictionary dictionary { { "Type", Name { "Page" } } };
    dictionary.add("Resources", page.resources.written(context));

    auto add_box = [&](char const* key, std::optional<geom::Rect> const& box) {
        if (box)
            dictionary.add(key, flipped(*box, settings.surface_size.height));
    };
    add_box("MediaBox", settings.media_box.value_or(page.drawn));
    add_box("CropBox", settings.crop_box);
    add_box("BleedBox", settings.bleed_box);
    add_box("TrimBox", settings.trim_box);
    add_box("ArtBox", settings.art_box);

    dictionary.add("Parent", serialize::SerializeContext::page_tree);
    dictionary.add("Contents", page.contents);
    if (!annotations.empty())
        dictionary.add("Annots", annotations);
    return dictionary;
}

}

void write_page_labels(serialize::SerializeContext& context)
{
    auto const& pages = context.pages;
    auto label = [&](std::size_t index) -> PageLabel const& { return pages[index].settings.label; };
    if (std::ranges::all_of(pages, [](FinishedPage const& page) { return page.settings.label == PageLabel {}; }))
        return;

    auto root = context.new_ref();
    Array numbers;
    std::size_t first = 0;
    for (std::size_t index = 0; index < pages.size(); ++index) {
        if (index > 0 && goes_on(label(index), label(first)))
            continue;
        first = index;
        auto ref = context.new_ref();
        context.chunks.shared(Slot::PageLabels).write(ref, label_dictionary(label(index)));
        numbers.push_back(index);
        numbers.push_back(ref);
    }
    context.chunks.shared(Slot::PageLabelTree).write(root, Dictionary { { "Nums", std::move(numbers) } });
    context.chunks.set_root(Slot::PageLabelTree, root);
}

std::expected<void, document::DocumentError> write_pages(serialize::SerializeContext& context)
{
    Array kids;
    for (auto const& page : context.pages) {
        Array annotations;
        for (auto const& link : page.annotations)
            annotations.push_back(TRY(interactive::write_link_annotation(context, link, page.settings.surface_size.height)));
        auto dictionary = page_dictionary(context, page, annotations);
        context.chunks.shared(Slot::Pages).write(page.page, dictionary);
        kids.push_back(page.page);
    }

    // One flat list, however long the book: those who read our files back look at no other.
    auto root = serialize::SerializeContext::page_tree;
    auto count = kids.size();
    context.chunks.shared(Slot::PageTree).write(root, Dictionary { { "Type", Name { "Pages" } }, { "Count", count }, { "Kids", std::move(kids) } });
    context.chunks.set_root(Slot::PageTree, root);
    return {};
}

}
