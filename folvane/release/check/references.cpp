// References without a target, and those that have nothing to show.
#include "base/fill.hpp"
#include "base/text.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/render/typst_gen.hpp"

#include <set>

namespace folvane::check {

void check_references(ir::Book const& book, Design const& design, Findings& found)
{
    auto const texts = render::typst_gen::reference_texts(book, design, {}, [](std::string_view) { return false; });
    std::set<std::string_view> names;
    for (auto const& section : book.sections) {
        names.insert(section.id);
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            if (auto const* name = ir::name_of(block))
                names.insert(*name);
        });
    }
    for (auto const& section : book.sections) {
        std::set<std::string_view> met;
        auto const check_link = [&](ir::Inline const& run) {
            auto const* link = std::get_if<ir::Link>(&run.kind);
            if (!link || !link->href.starts_with('#') || !met.insert(link->href).second)
                return;
            auto const name = link->href.substr(1);
            auto const chapter = section.title.value_or(section.id);
            auto const shows_its_name = trim(ir::plain_text(link->c)).empty() && !texts.contains(name);
            if (!names.contains(name))
                found.push_back({
                    .level = shows_its_name ? Level::Error : Level::Warn,
                    .where = "figures",
                    .message = filled("A reference in “{}” leads nowhere: no chapter, picture or table is called “{}”.", chapter, name),
                    .hint = filled("The name stands below the picture or table, in a paragraph of its own: {#{}}", name),
                    .source = section.source,
                });
            else if (shows_its_name)
                found.push_back({
                    .level = Level::Error,
                    .where = "figures",
                    .message = filled("A reference in “{}” has no words, and “{}” has neither a caption nor a description.", chapter, name),
                    .hint = filled("Give it one of them, or write the words into the reference: [the map](#{})", name),
                    .source = section.source,
                });
        };
        ir::visit_inlines(section.blocks, check_link);
    }
}

}
