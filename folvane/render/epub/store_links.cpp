/*
 * Replaces links to other titles with the address for one shop, or with their bare words where no
 * address is found. resolve_store_links walks the blocks of each section and passes each to
 * resolve_own_text, which picks out the inlines that the block holds. resolve rebuilds such a list
 * and goes through resolve_own_text again for what is nested in it. StoreLinks only borrows the
 * titles and the store, so it lives no longer than that call.
 */
#include "folvane/render/epub.hpp"

#include "folvane/project.hpp"
#include "folvane/project/details.hpp"

namespace folvane::render::epub {

namespace {

constexpr std::string_view store_mark = "store:";

struct StoreLinks {
    std::span<project::AlsoByEntry const> other_titles;
    std::optional<std::string> const& store;

    project::AlsoByEntry const* title_of(std::string_view slug) const
    {
        // When two titles give the same slug, the first on the list is taken.
        auto const entry = std::ranges::find(other_titles, slug, [](auto const& other) { return ir::slugify(other.title, "book"); });
        return entry == other_titles.end() ? nullptr : &*entry;
    }

    std::optional<std::string> address_in_text(project::AlsoByEntry const& title) const
    {
        if (!store)
            return title.url;
        // With a store set, a title that it lacks has no address here, even if the title has a
        // page of its own.
        auto const link = title.links.find(*store);
        return link == title.links.end() ? std::nullopt : std::optional(link->second);
    }

    // A title on the list at the end has its own page, too. But never another shop: none sells a book that leads there.
    std::optional<std::string> address_on_list(project::AlsoByEntry const& title) const
    {
        auto const address = address_in_text(title);
        return address ? address : title.url;
    }

    std::optional<std::string> address_of(std::string_view href) const
    {
        auto const is_on_list = href.starts_with(project::LISTED_TITLE);
        // The href must begin with one of the two marks, which resolve checks before it calls.
        // "store:the-storm" loses its first six characters, and "the-storm" is looked up.
        auto const* title = title_of(href.substr(is_on_list ? project::LISTED_TITLE.size() : store_mark.size()));
        if (!title)
            return std::nullopt;
        return is_on_list ? address_on_list(*title) : address_in_text(*title);
    }

    void resolve(ir::Inlines& inlines) const
    {
        ir::Inlines resolved;
        for (auto& run : inlines) {
            // Nested text goes first, so a link's words are finished before they may be moved out
            // of it.
            std::visit([&](auto& kind) { resolve_own_text(kind); }, run.kind);
            if (auto* link = std::get_if<ir::Link>(&run.kind); link && (link->href.starts_with(store_mark) || link->href.starts_with(project::LISTED_TITLE))) {
                auto address = address_of(link->href);
                if (!address) {
                    // The link goes and its words stay. One run can become several or none this
                    // way, hence the new list.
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
        // The first branch that fits is chosen while compiling: a kind with both c and caption
        // would have just its c resolved. A kind that fits none stays as it is.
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
