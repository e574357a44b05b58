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
    , surface_(context, std::make_unique<content::ContentBuilder>(context, geom::flip(settings_.surface_size.height), content::StrokeBounds::OfThePath))
{
}

void Page::finish()
{
    if (!context_->page_is_open)
        throw InternalFault("A page of the PDF was finished twice.");
    auto content = std::move(surface_).finish();
    for (auto const& problem : content.problems)
        context_->register_validation_error(problem);

    auto contents = context_->new_ref();
    context_->write_text_stream(chunk_container::Slot::PageContents, contents, {}, std::move(content.bytes), {});
    auto page = context_->new_ref();
    context_->pages.push_back({ std::move(settings_), page, contents, content.bounds, std::move(content.resources), std::move(annotations_) });
    context_->page_is_open = false;
}

}
