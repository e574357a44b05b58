/*
 * Writes link annotations and the destinations they lead to. A link with a destination names it
 * directly, while one with an action wraps a destination or an address in a dictionary. Places on
 * a page are merely registered and collected in the context while links are written;
 * write_destinations turns them into objects later, when the pages are known. A name given to two
 * different places makes the link fail with an error. Coordinates come in from the top left corner
 * and are turned over for PDF, which counts y from the bottom.
 */
#include "pdf_builder/interactive/writing.hpp"

#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::interactive {

namespace {

using chunk_container::Slot;
using object::Array;
using object::ByteString;
using object::Dictionary;
using object::Name;
using Written = std::expected<object::Value, document::DocumentError>;

constexpr int print_flag = 4;

Written written_destination(serialize::SerializeContext& context, Destination const& destination)
{
    auto write = Match {
        [&](XyzDestination const& place) -> Written { return register_xyz_destination(context, place); },
        [&](NamedDestination const& named) -> Written {
            if (!register_named_destination(context, named))
                return std::unexpected(document::DuplicateNamedDestination { named.name });
            // The link carries the name itself; what it stands for is kept in
            // context.named_destinations.
            return ByteString { named.name };
        },
    };
    return std::visit(write, destination);
}

Written written_action(serialize::SerializeContext& context, Action const& action)
{
    Dictionary dictionary { { "Type", Name { "Action" } } };
    auto write = Match {
        [&](Action::Uri const& uri) -> Written {
            dictionary.add("S", Name { "URI" });
            dictionary.add("URI", ByteString { uri.address });
            return dictionary;
        },
        [&](Action::GoTo const& go_to) -> Written {
            auto destination = TRY(written_destination(context, go_to.destination));
            dictionary.add("S", Name { "GoTo" });
            dictionary.add("D", destination);
            return dictionary;
        },
    };
    return std::visit(write, action.kind);
}

void add_border(Dictionary& annotation, std::optional<LinkAnnotation::Border> const& border)
{
    // Without a Border entry PDF assumes a line of width 1, so a link without a border has to say
    // 0.
    annotation.add("Border", Array { 0, 0, border ? border->width : 0 });
    if (border) {
        auto color = graphics::color::components(border->color);
        annotation.add("C", Array(color.begin(), color.end()));
    }
}

Array flipped(std::vector<std::array<Point, 4>> const& quadrilaterals, double page_height)
{
    Array numbers;
    for (auto const& corners : quadrilaterals)
        for (auto corner : corners) {
            numbers.push_back(corner.x);
            // On a page 800 high a corner at y 100 is written as 700.
            numbers.push_back(page_height - corner.y);
        }
    return numbers;
}

}

// Reserves a reference and remembers the place. Equal places share one reference and so end up in
// the list once.
object::Ref register_xyz_destination(serialize::SerializeContext& context, XyzDestination const& place)
{
    serialize::ContentKey key(serialize::ObjectKind::XyzDestination);
    key.add(place.page_index).add(place.point.x).add(place.point.y);
    return context.register_cached(key, [&](object::Ref ref) { context.xyz_destinations.emplace_back(ref, place); });
}

// Binds a name at its first use. The same name with the same place gives the known reference
// again; with another page or point it gives nothing, and the first binding stays.
std::optional<object::Ref> register_named_destination(serialize::SerializeContext& context, NamedDestination const& destination)
{
    auto const& [name, place] = destination;
    if (auto bound = context.named_destinations.find(name); bound != context.named_destinations.end()) {
        auto const& [ref, known] = bound->second;
        bool is_same = known.page_index == place.page_index && known.point == place.point;
        return is_same ? std::optional(ref) : std::nullopt;
    }
    auto ref = register_xyz_destination(context, place);
    context.named_destinations.emplace(name, std::pair(ref, place));
    return ref;
}

// If the target can't be written, the error returns before the annotation reaches its chunk.
std::expected<object::Ref, document::DocumentError> write_link_annotation(serialize::SerializeContext& context, LinkAnnotation const& link, double page_height)
{
    auto ref = context.new_ref();
    Dictionary annotation { { "Type", Name { "Annot" } }, { "Subtype", Name { "Link" } } };
    // Turning y over swaps top and bottom: on a page 800 high, top 100 and bottom 130 become 700
    // and 670, and the smaller one goes first.
    annotation.add("Rect", Array { link.rect.left, page_height - link.rect.bottom, link.rect.right, page_height - link.rect.top });
    add_border(annotation, link.border);
    // Older versions make do with Rect, which is written in any case.
    if (!link.quad_points.empty() && !context.is_before(configure::PdfVersion::Pdf16))
        annotation.add("QuadPoints", flipped(link.quad_points, page_height));

    if (auto const* destination = std::get_if<Destination>(&link.target))
        annotation.add("Dest", TRY(written_destination(context, *destination)));
    else
        annotation.add("A", TRY(written_action(context, std::get<Action>(link.target))));

    // Without this flag a visible border stays on the screen.
    if (!link.border || context.settings().pdf_a)
        annotation.add("F", print_flag);
    if (link.struct_parent)
        annotation.add("StructParent", *link.struct_parent);
    if (link.alt)
        annotation.add("Contents", object::TextString { *link.alt });
    // An empty text is reported just like a missing one, although Contents is written for it.
    if (link.alt.value_or("").empty())
        context.register_validation_error({ configure::Problem::NoAnnotationAltText, link.location });

    context.chunks.shared(Slot::Annotations).write(ref, annotation);
    return ref;
}

Array destination_on_page(serialize::SerializeContext const& context, XyzDestination const& place)
{
    // The index counts from 0 and the message from 1: index 4 is page 5, which needs at least 5
    // pages.
    if (place.page_index >= context.pages.size())
        throw InternalFault("A link leads to page " + std::to_string(place.page_index + 1) + ", but the document has only " + std::to_string(context.pages.size()) + " pages.");
    auto const& page = context.pages[place.page_index];
    // The last number is the zoom, and 0 keeps the one the reader has.
    return { page.page, Name { "XYZ" }, place.point.x, page.settings.surface_size.height - place.point.y, 0 };
}

// Call it once all pages are in context.pages and all links are written. A page added later would
// count as missing, and a place registered later would have a reference without an object.
void write_destinations(serialize::SerializeContext& context)
{
    for (auto const& [ref, place] : context.xyz_destinations)
        context.chunks.shared(Slot::Destinations).write(ref, destination_on_page(context, place));
}

}
