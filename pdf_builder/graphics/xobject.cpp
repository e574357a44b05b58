/*
 * Writes finished content streams as form XObjects, and soft masks that refer to such forms. Both
 * go through register_cached, with a key made before the content is moved into the callback that
 * writes it. A mask registers its form from inside its own callback, so the form can be shared
 * too.
 */
#include "pdf_builder/graphics/xobject.hpp"

#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::graphics::xobject {

namespace {

using chunk_container::Slot;
using object::Array;
using object::Dictionary;
using object::Name;

Array box(geom::Rect const& rect) { return { rect.left, rect.top, rect.right, rect.bottom }; }

void write_form_xobject(serialize::SerializeContext& context, object::Ref ref, XObject xobject)
{
    for (auto const& problem : xobject.content.problems)
        context.register_validation_error(problem);

    Dictionary group;
    // Isolation is a property of a transparency group, so asking for it makes the form a group
    // even if transparency_group is false.
    bool is_group = xobject.isolated || xobject.transparency_group;
    if (is_group) {
        context.register_validation_error({ configure::Problem::TransparencyUsed, context.location });
        group = { { "Type", Name { "Group" } }, { "S", Name { "Transparency" } } };
        if (xobject.isolated)
            group.add("I", true);
        group.add("CS", color_space::value_of(color_space::register_device_color(context, color_space::DeviceSpace::Rgb)));
    }

    // Explicit bounds win over those of the content, and they clip whatever reaches beyond them.
    Dictionary entries { { "Resources", xobject.content.resources.written(context) }, { "BBox", box(xobject.bounds.value_or(xobject.content.bounds)) } };
    if (is_group)
        entries.add("Group", std::move(group));
    context.write_text_stream(Slot::FormXObjects, ref, { { "Type", Name { "XObject" } }, { "Subtype", Name { "Form" } } }, std::move(xobject.content.bytes), std::move(entries));
}

}

object::Ref register_form_xobject(serialize::SerializeContext& context, XObject xobject)
{
    // Has to come before the key is built: a form marked by the caller and one marked by its
    // content are then the same object.
    xobject.transparency_group |= xobject.content.uses_soft_mask;
    serialize::ContentKey key(serialize::ObjectKind::FormXObject);
    key.add(xobject.content).add(xobject.isolated).add(xobject.transparency_group).add(xobject.bounds);
    return context.register_cached(key, [&](object::Ref ref) { write_form_xobject(context, ref, std::move(xobject)); });
}

object::Ref register_mask(serialize::SerializeContext& context, Mask mask)
{
    serialize::ContentKey key(serialize::ObjectKind::Mask);
    key.add(mask.content).add(mask.type).add(mask.bounds);
    return context.register_cached(key, [&](object::Ref ref) {
        // A soft mask must refer to a transparency group, so the flag is set whatever the content
        // holds.
        auto group = register_form_xobject(context, { .content = std::move(mask.content), .transparency_group = true, .bounds = mask.bounds });
        auto type = Name { mask.type == MaskType::Luminosity ? "Luminosity" : "Alpha" };
        context.chunks.shared(Slot::Masks).write(ref, Dictionary { { "Type", Name { "Mask" } }, { "S", type }, { "G", group } });
    });
}

}
