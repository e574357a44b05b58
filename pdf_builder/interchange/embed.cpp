#include "pdf_builder/interchange/embed.hpp"

#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/interchange/embed/extraction.hpp"
#include "pdf_builder/interchange/embed/source.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::interchange::embed {

SourcePdf::SourcePdf(std::shared_ptr<Data const> data)
    : data_(std::move(data))
{
}

Result<SourcePdf> SourcePdf::read(std::shared_ptr<std::string const> file)
{
    auto pages = TRY(read_pdf_pages(*file));
    auto hash = siphash_128_with_length(*file);
    return SourcePdf(std::make_shared<Data>(Data { std::move(file), std::move(pages), hash }));
}

std::size_t SourcePdf::page_count() const { return data_->pages.pages.size(); }
Hash128 SourcePdf::hash() const { return data_->hash; }

Size SourcePdf::page_size(std::size_t page_index) const
{
    return page_index < page_count() ? data_->pages.pages[page_index].size : Size { 1, 1 };
}

object::Ref EmbeddedPdfRegistry::add_page(serialize::SerializeContext& context, SourcePdf const& source, std::size_t page_index)
{
    auto known = std::ranges::find(sources_, source.hash(), [](auto const& entry) { return entry.first.hash(); });
    auto& uses = known != sources_.end() ? known->second : sources_.emplace_back(source, std::vector<Use>()).second;
    auto use = std::ranges::find(uses, page_index, &Use::page_index);
    if (use != uses.end())
        return use->xobject;
    return uses.emplace_back(Use { page_index, context.new_ref(), context.location }).xobject;
}

void EmbeddedPdfRegistry::start_extractions(serialize::SerializeContext& context)
{
    for (auto const& [source, uses] : sources_) {
        std::vector<WantedPage> pages;
        std::uint64_t first_location = 0;
        for (auto const& use : uses) {
            context.register_validation_error({ configure::Problem::EmbeddedPdf, use.location });
            pages.push_back({ use.page_index, use.xobject });
            if (first_location == 0)
                first_location = use.location;
        }

        ExtractionSettings settings { context.chunks.layout(), serialize::SerializeContext::page_tree, context.settings().pdf_version, context.settings().greys_in_black_ink, context.settings().type_alone_in_black_ink };
        if (context.settings().avoid_device_color)
            settings.rgb_space = std::get<object::Ref>(graphics::color_space::register_device_color(context, graphics::color_space::DeviceSpace::Rgb));

        auto& piece = context.chunks.add(chunk_container::Slot::EmbeddedPages);
        context.start([&piece, source, pages = std::move(pages), settings, first_location] {
            auto extracted = extract(source, pages, settings);
            if (!extracted) {
                piece.failure = document::EmbeddedPdfFailure { std::move(extracted).error(), source, first_location };
                return;
            }
            piece.chunk = std::move(extracted->chunk);
            piece.known_outside = std::move(extracted->known_outside);
        });
    }
}

}
