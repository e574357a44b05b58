#include "folvane/import/docx/walk.hpp"

#include "folvane/import/docx/body_walk.hpp"

namespace folvane::import::docx {

Result<void> walk_bodies(std::string_view xml, std::string_view body_element, WalkContext const& context, Allowance& allowance,
    std::function<void(Body&)> const& take)
{
    FieldEnds field_ends(xml, body_element);
    Body body;
    std::optional<BodyWalk> walk;
    std::size_t depth = 0, depth_of_body = 0;
    bool has_other_prefix = false;

    auto const start = [&](Element const& element) {
        if (++depth == 1)
            has_other_prefix = !element.name.starts_with("w:") && (element.name.ends_with("document") || body_element != "w:document");
        if (walk)
            return walk->start(element);
        if (element.name != body_element || !allowance.spend(sizeof body))
            return;
        body = {};
        for (auto const* pair = element.attributes; *pair; pair += 2)
            body.attributes.emplace(pair[0], pair[1]);
        walk.emplace(context, body.records, field_ends, allowance);
        depth_of_body = depth;
    };
    auto const end = [&](std::string_view) {
        auto const ends_body = depth-- == depth_of_body;
        if (walk && !ends_body)
            walk->end();
        else if (walk) {
            body.blocks = std::move(*walk).finish();
            walk.reset();
            take(body);
        }
    };
    auto const text = [&](std::string_view characters) {
        if (walk)
            walk->text(characters);
    };

    auto const read = read_xml(xml, { start, end, text, [&] { return has_other_prefix || allowance.is_overdrawn(); } });
    if (has_other_prefix)
        return fail("this document is written in a form that Folvane cannot read. Open it in a word processor and save it again as .docx.");
    if (!read)
        return fail("malformed document.xml: " + read.error().message);
    return allowance.check();
}

}
