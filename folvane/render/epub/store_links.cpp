#include "folvane/render/epub.hpp"

#include "folvane/project.hpp"
#include "folvane/project/details.hpp"

namespace folvane::render::epub {

namespace {

constexpr std::string_view store_mark = "store:";

struct StoreLinks {
    std::span<project::AlsoByEntry const> other_titles;
    std::optional<std::string> const& store;

    std::optional<std::string> address_of(std::string_view slug) const
    {
        auto const entry = std::ranges::find(other_titles, slug, [](auto const& other) { return ir::slugify(other.title, "book"); });
        if (entry == other_titles.end())
            return {};
        if (!store)
            return entry->url;
        auto const link = entry->links.find(*store);
        return link == entry->links.end() ? std::nullopt : std::optional(link->second);
    }

    void resolve(ir::Inlines& inlines) const
    {
        ir::Inlines resolved;
        for (auto& run : inlines) {
            std::visit([&](auto& kind) { resolve_own_text(kind); }, run.kind);
            if (auto* link = std::get_if<ir::Link>(&run.kind); link && link->href.starts_with(store_mark)) {
                auto address = address_of(std::string_view(link->href).substr(store_mark.size()));
                if (!address) {
                    std::ranges::move(link->c, std::back_inserter(resolved));
                    continue;
                }
                link->href = std::move(*address);
            }
            resolved.push_back(std::move(run));
        }
        inlines = std::move(resolved);
    }

    void resolve(std::optional<ir::Inlines>& inlines) const
    {
        if (inlines)
            resolve(*inlines);
    }

    // The text that a block or an inline holds itself. The blocks inside it come by on their own.
    template <typename Kind> void resolve_own_text(Kind& kind) const
    {
        if constexpr (requires { kind.c; })
            resolve(kind.c);
        else if constexpr (requires { kind.caption; })
            resolve(kind.caption);
        else if constexpr (std::same_as<Kind, ir::BlockQuote>)
            resolve(kind.attribution);
        else if constexpr (std::same_as<Kind, ir::Aside>)
            resolve(kind.title);
        else if constexpr (std::same_as<Kind, ir::Verse>)
            std::ranges::for_each(kind.lines, [&](ir::Inlines& line) { resolve(line); });
        else if constexpr (std::same_as<Kind, ir::Messages>)
            std::ranges::for_each(kind.items, [&](ir::Message& message) { resolve(message.c); });
    }
};

}

void resolve_store_links(ir::Book& book, std::span<project::AlsoByEntry const> other_titles, std::optional<std::string> const& store)
{
    if (other_titles.empty())
        return;
    StoreLinks const links { other_titles, store };
    for (auto& section : book.sections)
        ir::visit_blocks(section.blocks, [&](ir::Block& block) { std::visit([&](auto& kind) { links.resolve_own_text(kind); }, block.kind); });
}

}
