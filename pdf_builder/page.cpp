/*
 * Collects one page and hands it to the serialize context. The constructor opens a surface to draw
 * on, annotations gather beside it, and finish() writes the content and appends the page to the
 * context's list. Until then the length of that list is the index of this page, which the tagging
 * identifiers rely on.
 */
#include "pdf_builder/page.hpp"

#include "base/internal_fault.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::page {

PageSettings PageSettings::of_size(Size size)
{
    return { .surface_size = size, .media_box = geom::Rect { 0, 0, size.width, size.height } };
}

Page::Page(serialize::SerializeContext& context, PageSettings settings)
    : context_(&context)
    , settings_(std::move(settings))
    , surface_(context,
          std::make_unique<content::ContentBuilder>(
              context, geom::flip(settings_.surface_size.height), settings_.media_box ? content::Bounds::NotAsked : content::Bounds::OfThePath))
{
    if (context.settings().tagging)
        surface_.next_identifier_ = { context.pages.size(), 0 };
}

interchange::tagging::AnnotationIdentifier Page::add_tagged_annotation(interactive::LinkAnnotation annotation)
{
    interchange::tagging::AnnotationIdentifier identifier { context_->pages.size(), annotations_.size() };
    if (context_->settings().tagging) {
        // The annotation remembers its position in struct_parents, so the number is taken before
        // the entry is pushed.
        annotation.struct_parent = context_->struct_parents.size();
        context_->struct_parents.push_back({ identifier.page_index, identifier.annot_index });
    }
    add_annotation(std::move(annotation));
    return identifier;
}

void Page::finish()
{
    if (!context_->page_is_open)
        throw InternalFault("A page of the PDF was finished twice.");
    // Read before the surface is moved from. The count starts at 0, so it is also the number of
    // marked contents.
    auto marked_contents = surface_.next_identifier_ ? surface_.next_identifier_->mcid : 0;
    auto content = std::move(surface_).finish();
    for (auto const& problem : content.problems)
        context_->register_validation_error(problem);

    auto contents = context_->new_ref();
    context_->write_page_content(contents, std::move(content.bytes), std::move(content.text));
    auto page = context_->new_ref();
    context_->pages.push_back({ std::move(settings_), page, contents, content.bounds, std::move(content.resources),
        std::move(annotations_), marked_contents });
    if (marked_contents > 0) {
        // The page is already in the list here, hence the "- 1" for its index. Pages without
        // marked content get no entry.
        context_->pages.back().struct_parent = context_->struct_parents.size();
        context_->struct_parents.push_back({ context_->pages.size() - 1 });
    }
    context_->page_is_open = false;
}

}
