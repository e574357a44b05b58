#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/versions/pass.hpp"
#include "folvane/versions/suggest/slots.hpp"

#include <algorithm>

namespace folvane::suggest {

namespace {

using Suggestions = std::vector<Suggestion>;

// The suggestions of one pass.
struct Comparison {
    written_book::Shared was, now, mine;
    std::string slug;
    pass::Pass record;
    std::optional<std::string> const& wanted_source;
    std::map<std::string, int> times_made = {};

    Result<void> add_all(Suggestions& suggestions)
    {
        auto const today = written_book::pair_chapters(*was, *mine);
        for (auto const& pair : written_book::pair_chapters(*was, *now)) {
            auto const own = std::ranges::find(today, pair.before, &diff::SectionPair::before);
            TRY(add_chapter(pair, own == today.end() ? std::nullopt : std::optional(own->after), suggestions));
        }
        return {};
    }

    Result<void> add_chapter(diff::SectionPair pair, std::optional<std::size_t> own, Suggestions& suggestions)
    {
        auto const before = items_of(*was, pair.before, was->typography), after = items_of(*now, pair.after, was->typography);
        auto slots = TRY(slots_of(before, after));
        // The margin asks by the file that the chapter is in today.
        auto const source = (own ? mine->book.sections[*own] : was->book.sections[pair.before]).source.value_or("");

        std::map<std::size_t, Suggestion> found; // by slot
        for (std::size_t at = 0; at < slots.size(); ++at) {
            if (!slots[at].is_change())
                continue;
            auto& suggestion = found[at] = suggestion_of(slots, at, was->name_of(pair.before), source);
            slots[at].taken = suggestion.taken;
        }
        if (found.empty() || (wanted_source && source != *wanted_source))
            return {};
        if (own) {
            auto const places = TRY(Places::find(slots, { was, pair.before }, { now, pair.after }, { mine, *own }));
            for (auto& [slot, suggestion] : found) {
                suggestion.forward = places.forward(slot);
                suggestion.backward = places.backward(slot);
            }
        }
        for (auto& [slot, suggestion] : found)
            suggestions.push_back(std::move(suggestion));
        return {};
    }

    Suggestion suggestion_of(std::vector<Slot> const& slots, std::size_t at, std::string const& chapter, std::string const& source)
    {
        auto const passage = [](Item const* item) { return item ? item->passage : ""; };
        auto const& slot = slots[at];
        auto const title = collapse_whitespace(chapter), before = passage(slot.was), after = passage(slot.now);
        auto id = pass::id_of({ title, before, after });
        if (auto const count = ++times_made[id]; count > 1)
            id = pass::id_of({ title, before, after, std::to_string(count) });
        Suggestion suggestion { id, slug, record.editor, chapter, source, before, after,
            passage(slot.follows ? slots[*slot.follows].was : nullptr) };
        if (auto const decision = record.decisions.find(id); decision != record.decisions.end())
            suggestion.taken = decision->second;
        return suggestion;
    }
};

}

Result<Suggestions> editor_suggestions(project::Project const& project, vcs::Repo const& repo, std::optional<std::string> const& source)
{
    Suggestions suggestions;
    written_book::Shared mine;
    auto const open = TRY(pass::open_passes(repo));
    for (auto const& slug : open) {
        auto const start = pass::note_first_line(repo, slug);
        if (!start)
            continue;
        auto const tip = TRY(vcs::resolve_version(repo, pass::line_name(slug)));
        if (tip == start->version)
            continue;
        auto const was = TRY(written_book::at_version(repo, project, start->version));
        auto const now = TRY(written_book::at_version(repo, project, tip));
        if (!mine)
            mine = TRY(written_book::read(project));
        auto record = TRY(pass::load_pass(project.root, slug));
        Comparison comparison { was, now, mine, slug, std::move(record), source };
        TRY(comparison.add_all(suggestions));
    }
    return suggestions;
}

Result<Suggestions> find_suggestion(project::Project const& project, vcs::Repo const& repo, std::string_view id)
{
    auto suggestions = TRY(editor_suggestions(project, repo));
    std::erase_if(suggestions, [&](Suggestion const& suggestion) { return suggestion.id != id; });
    if (suggestions.empty())
        return fail("there is no suggestion " + quoted(id) + " open on this book");
    return suggestions;
}

Result<void> apply_suggestion(Splice const& splice, FileChanges& changes)
{
    if (!splice.removes && splice.puts.empty())
        return {};
    if (!splice.file->text)
        return fail("only text manuscripts can be edited here");
    auto blocks = splice.file->blocks;
    auto const at = blocks.begin() + std::ptrdiff_t(splice.at);
    auto const behind = blocks.erase(at, at + splice.removes);
    std::ranges::transform(splice.puts, std::inserter(blocks, behind), [](auto const& block) { return *block; });
    auto const text = TRY(chapter::chapter_text(*splice.file->text, blocks));
    return changes.rewrite(splice.file->name, text);
}

}
