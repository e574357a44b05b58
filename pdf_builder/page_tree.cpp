/*
 * Writes the finished pages into the file: their labels, their links, their own objects and the
 * one node above them. The order of the pages in the context gives both the keys of the labels and
 * the list of kids. The links of a page are written before its dictionary, which lists their
 * references, and a link that can't be written ends the work with its error. Both trees are left
 * as the roots of their slots.
 */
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
    // The order is that of NumberingStyle, whose value is the index: UpperRoman is 2 and gives R.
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

// Boxes count y from the top of the surface, PDF from the bottom, and its arrays want the lower
// edge first. On a surface 842 high, a box from 10 to 110 becomes 732 to 832.
Array flipped(geom::Rect const& box, double page_height)
{
    return { box.left, page_height - box.bottom, box.right, page_height - box.top };
}

// The Tab key goes from link to link in the order of reading.
void add_tab_order(Dictionary& dictionary, serialize::SerializeContext& context, FinishedPage const& page)
{
    auto const& settings = context.settings();
    bool has_links = !page.annotations.empty();
    if (!settings.tagging || (!has_links && !configure::needs_tags(settings.pdf_ua, settings.pdf_a)))
        return;
    // Tabs came with PDF 1.5, so an older file does without it. That matters only on a page with
    // links, and only if a standard of the file forbids it.
    if (!context.is_before(configure::PdfVersion::Pdf15))
        dictionary.add("Tabs", Name { "S" });
    else if (has_links)
        context.register_validation_error({ configure::Problem::VersionTooLow, context.location, configure::VersionFeature::Annotations });
}

Dictionary page_dictionary(serialize::SerializeContext& context, FinishedPage const& page)
{
    auto const& settings = page.settings;
    Dictionary dictionary { { "Type", Name { "Page" } } };
    dictionary.add("Resources", page.resources.written(context));

    auto add_box = [&](char const* key, std::optional<geom::Rect> const& box) {
        if (box)
            dictionary.add(key, flipped(*box, settings.surface_size.height));
    };
    // A page can't do without a MediaBox, so the bounds of the drawing step in when none is set.
    // The other boxes may be left out.
    add_box("MediaBox", settings.media_box.value_or(page.drawn));
    add_box("CropBox", settings.crop_box);
    add_box("BleedBox", settings.bleed_box);
    add_box("TrimBox", settings.trim_box);
    add_box("ArtBox", settings.art_box);

    if (page.struct_parent)
        dictionary.add("StructParents", *page.struct_parent);
    add_tab_order(dictionary, context, page);
    // The tree has a fixed number, so a page can name it before it is written.
    dictionary.add("Parent", serialize::SerializeContext::page_tree);
    dictionary.add("Contents", page.contents);
    if (!page.written_annotations.empty())
        dictionary.add("Annots", Array(page.written_annotations.begin(), page.written_annotations.end()));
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
        // An entry stands only where a range begins, under the index of its page, counted from 0.
        // Two pages in small Roman and then one in Arabic, none with an offset, give the keys 0
        // and 2.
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
    for (auto& page : context.pages) {
        for (auto const& link : page.annotations)
            page.written_annotations.push_back(TRY(interactive::write_link_annotation(context, link, page.settings.surface_size.height)));
        auto dictionary = page_dictionary(context, page);
        context.chunks.shared(Slot::Pages).write(page.page, dictionary);
        kids.push_back(page.page);
    }

    // One flat list, however long the book: those who read our files back look at no other.
    auto root = serialize::SerializeContext::page_tree;
    // Taken before kids is moved into the dictionary.
    auto count = kids.size();
    context.chunks.shared(Slot::PageTree).write(root, Dictionary { { "Type", Name { "Pages" } }, { "Count", count }, { "Kids", std::move(kids) } });
    context.chunks.set_root(Slot::PageTree, root);
    return {};
}

}
