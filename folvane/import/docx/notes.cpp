#include "folvane/import/docx/notes.hpp"

#include "folvane/import/docx/walk.hpp"
#include "folvane/picture_rows.hpp"

namespace folvane::import::docx {

Result<ById<ir::Blocks>> read_notes(Package& package, std::string const& kind, WalkContext const& of_document)
{
    auto const part = "word/" + kind + "s.xml";
    auto const xml = TRY(package.text_with_words(part));
    ById<ir::Blocks> notes;
    if (xml.empty())
        return notes;

    WalkContext const context {
        .paragraph_styles = of_document.paragraph_styles,
        .run_styles = of_document.run_styles,
        .list_kinds = of_document.list_kinds,
        .relationships = package.relationships_of(part),
    };
    auto const take = [&](Body& note) {
        picture_rows::set_apart(note.blocks, [&](std::string const& member, bool) { return note.records.large_pictures.contains(member); });
        auto const& type = note.attributes["w:type"];
        if (note.attributes.contains("w:id") && type != "separator" && type != "continuationSeparator" && type != "continuationNotice")
            notes[note.attributes["w:id"]] = std::move(note.blocks);
    };
    TRY(walk_bodies(xml, "w:" + kind, context, package.allowance, take));
    return notes;
}

}
