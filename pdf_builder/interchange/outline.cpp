/*
 * Turns the tree of bookmarks into PDF objects that are linked to their parent, their neighbours
 * and their first and last child. Writer goes depth first and takes object numbers ahead of
 * writing, so that an entry can name one that follows. What each list returns, its ends and its
 * visible entries, flows up into the parent and at last into the root.
 */
#include "pdf_builder/interchange/outline.hpp"

#include "pdf_builder/interactive/writing.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::interchange::outline {

namespace {

using object::Dictionary;
using object::Name;
using object::Ref;

struct Written { // a list of siblings
    // An open entry with three closed children, followed by a closed one, makes 1 + 3 + 1 = 5.
    std::int64_t visible = 0; // how many entries show below their parent when it is open
    Ref first = {}, last = {};
};

class Writer {
public:
    explicit Writer(serialize::SerializeContext& context)
        : context_(context)
        , chunk_(context.chunks.shared(chunk_container::Slot::Outline))
    {
    }

    Written write(Outline const& siblings, Ref parent)
    {
        if (siblings.empty())
            return {};
        Written list { .first = context_.new_ref() };
        Ref previous, current = list.first;
        for (auto const& node : siblings) {
            // The number of the next sibling is needed now, as this entry names it. Addresses are
            // compared, so equal bookmarks do not end the list early.
            auto next = &node == &siblings.back() ? Ref {} : context_.new_ref();
            // Children go first: the entry needs their ends and count, while they need only its
            // number.
            auto children = write(node.children, current);
            chunk_.write(current, item(node, { parent, previous, next }, children));
            list.visible += 1 + (node.open ? children.visible : 0);
            list.last = current;
            previous = std::exchange(current, next);
        }
        return list;
    }

private:
    struct Neighbours {
        Ref parent, previous, next;
    };

    Dictionary item(OutlineNode const& node, Neighbours const& neighbours, Written const& children)
    {
        Dictionary item { { "Parent", neighbours.parent } };
        // Number 0 marks a missing neighbour at either end of the list.
        if (neighbours.next.number != 0)
            item.add("Next", neighbours.next);
        if (neighbours.previous.number != 0)
            item.add("Prev", neighbours.previous);
        if (!node.children.empty()) {
            item.add("First", children.first);
            item.add("Last", children.last);
            // A negative count marks a closed entry: three children that would show give -3.
            item.add("Count", node.open ? children.visible : -children.visible);
        }
        item.add("Title", object::TextString { node.text });
        item.add("Dest", interactive::destination_on_page(context_, node.destination)); // checkers of archives follow no reference here
        return item;
    }

    serialize::SerializeContext& context_;
    object::Chunk& chunk_;
};

}

void write_outline(serialize::SerializeContext& context)
{
    if (!context.outline) {
        context.register_validation_error({ configure::Problem::NoOutline });
        return;
    }
    auto root = context.new_ref();
    auto entries = Writer(context).write(*context.outline, root);

    Dictionary outline { { "Type", Name { "Outlines" } } };
    // An empty outline still gets its root, only without links and count.
    if (!context.outline->empty()) {
        outline.add("First", entries.first);
        outline.add("Last", entries.last);
        outline.add("Count", entries.visible);
    }
    context.chunks.shared(chunk_container::Slot::Outline).write(root, outline);
    context.chunks.set_root(chunk_container::Slot::Outline, root);
}

}
