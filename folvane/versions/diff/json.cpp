/*
 * Turns a comparison of two versions into JSON. delta_to_json builds one array of metadata changes
 * and one of section changes, and change_to_json picks the keys of a section change by the
 * alternative that its variant holds. The two functions at the end write into an object that the
 * caller already has, so their members can stand beside whatever else it carries.
 */
#include "folvane/versions/diff.hpp"

#include "base/match.hpp"

#include <nlohmann/json.hpp>

namespace folvane::diff {

namespace {

// The member "change" tells a reader which other keys to expect: a moved section has from and to,
// a retitled one before and after.
Json change_to_json(SectionChange const& change)
{
    auto const whole_section = [](std::string_view word, auto const& section) {
        return Json { { "change", word }, { "kind", section.kind.name() }, { "title", section.title }, { "words", section.words } };
    };
    auto const to_json = Match {
        [&](Added const& added) { return whole_section("added", added); },
        [&](Removed const& removed) { return whole_section("removed", removed); },
        [](Moved const& moved) { return Json { { "change", "moved" }, { "from", moved.from }, { "title", moved.title }, { "to", moved.to } }; },
        [](Retitled const& titles) { return Json { { "change", "retitled" }, { "before", titles.before }, { "after", titles.after } }; },
        [](Edited const& edited) {
            // Needs a name, since passages_to_json adds its member to an existing object instead
            // of returning one.
            Json object {
                { "change", "edited" },
                { "title", edited.title },
                { "paragraphs_added", edited.paragraphs_added },
                { "paragraphs_removed", edited.paragraphs_removed },
                { "paragraphs_reworded", edited.paragraphs_reworded },
                { "words_before", edited.words_before },
                { "words_after", edited.words_after },
            };
            passages_to_json(object, edited.passages);
            return object;
        },
    };
    return std::visit(to_json, change.kind);
}

}

Json delta_to_json(Delta const& delta)
{
    auto metadata = Json::array();
    for (auto const& change : delta.metadata)
        metadata.push_back({ { "field", change.field }, { "before", change.before }, { "after", change.after } });
    auto sections = Json::array();
    for (auto const& change : delta.sections)
        sections.push_back(change_to_json(change));
    return {
        { "metadata", std::move(metadata) },
        { "sections", std::move(sections) },
        { "words_before", delta.words_before },
        { "words_after", delta.words_after },
    };
}

void passages_to_json(Json& object, std::vector<Passage> const& passages)
{
    // A side without text becomes null, which stays distinct from an empty string: a paragraph
    // that was only added has null as mine.
    auto const side = [](std::optional<std::string> const& text) { return text ? Json(*text) : Json(); };
    // Set even when there are no passages, so the member is then an empty array.
    auto& list = object["passages"] = Json::array();
    for (auto const& passage : passages)
        list.push_back({ { "mine", side(passage.mine) }, { "theirs", side(passage.theirs) } });
}

void counts_to_json(Json& object, std::string const& member, ChapterCounts const& counts)
{
    object[member] = {
        { "deleted", counts.deleted },
        { "paragraphs_added", counts.paragraphs_added },
        { "paragraphs_removed", counts.paragraphs_removed },
        { "paragraphs_reworded", counts.paragraphs_reworded },
        { "words", counts.words },
    };
}

}
