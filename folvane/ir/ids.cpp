/*
 * Parts names that collide between sections, pictures and tables, and leads the links after them;
 * it also makes slugs from titles. Names are composed first, so that equal ones compare equal.
 * Renamer then notes which group may keep each name, and only after that are the groups renamed
 * one by one: ids, then names of pictures, then links. Since all names are noted before the first
 * is changed, a new name cannot collide with one that comes later in the book.
 */
#include "folvane/ir.hpp"

#include "base/folded_name.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <set>

namespace folvane::ir {

namespace {

using Names = std::map<std::string, std::string>; // from the old one to the new one

void visit_names(Blocks& blocks, std::function<void(std::string&)> const& visit)
{
    visit_blocks(blocks, [&](Block& block) {
        if (auto* name = name_of(block))
            visit(*name);
    });
}

// A chapter from a Mac may write "é" as two characters where the link to it has one.
void compose_names(std::span<std::span<Section> const> groups)
{
    auto const compose = [](std::string& name) { name = composed_name(name); };
    for (auto const& group : groups)
        for (auto& section : group) {
            compose(section.id);
            visit_names(section.blocks, compose);
            visit_inlines(section.blocks, [&](Inline& run) {
                // Only links into the book are composed; an address outside it must keep its exact
                // characters.
                if (auto* link = std::get_if<Link>(&run.kind); link && link->href.starts_with('#'))
                    compose(link->href);
            });
        }
}

// One Renamer serves all groups, and `rename` runs once for each in the order the constructor saw:
// ids already kept, counters and the position carry over from group to group.
class Renamer {
public:
    explicit Renamer(std::span<std::span<Section> const> groups)
    {
        // Sections come first: a picture's name gives way to a section of another group.
        for (std::size_t group = 0; group < groups.size(); ++group)
            for (auto const& section : groups[group])
                owners_.try_emplace(section.id, group);
        // try_emplace leaves an earlier owner in place, so of two groups with the same picture
        // name the first keeps it. A picture named like a section of its own group keeps its name
        // as well.
        for (std::size_t group = 0; group < groups.size(); ++group)
            for (auto& section : groups[group])
                visit_names(section.blocks, [&](std::string const& name) { owners_.try_emplace(name, group); });
    }

    void rename(std::span<Section> sections, std::size_t group)
    {
        Names new_names;
        for (auto& section : sections) {
            auto old_id = section.id;
            section.id = new_section_id(section.id, group);
            // The first section with an id wins its links: of two with "intro", the second becomes
            // "intro-2" and "#intro" still leads to the first. An empty id is not entered, or a
            // bare "#" would lead to that section.
            if (!old_id.empty())
                new_names.try_emplace(std::move(old_id), section.id);
        }
        Names new_picture_names;
        for (auto& section : sections)
            visit_names(section.blocks, [&](std::string& name) {
                auto [entry, is_new] = new_picture_names.try_emplace(name, name);
                // Pictures that share a name within one group go on sharing it, as the new name is
                // chosen once and then looked up. `at` finds each name because the constructor
                // entered them all after composing.
                if (is_new && owners_.at(name) != group)
                    entry->second = free_name(name, group);
                name = entry->second;
            });
        // merge moves over only the names that are not there yet. Where a picture and a section of
        // the group had the same name, links follow the picture.
        new_picture_names.merge(new_names);
        for (auto& section : sections)
            lead_links(section.blocks, new_picture_names);
    }

private:
    std::string new_section_id(std::string const& id, std::size_t group)
    {
        // Sections that have an id count too, so a fifth section without one becomes "section-5",
        // or "section-5-2" if that is taken.
        ++position_;
        if (id.empty()) {
            auto base = "section-" + std::to_string(position_);
            return owners_.try_emplace(base, group).second ? base : free_name(base, group);
        }
        return kept_.insert(id).second ? id : free_name(id, group);
    }

    std::string free_name(std::string const& base, std::size_t group)
    {
        // The counter starts at 1 and is raised before use, so the first try is "intro-2". It is
        // kept for each base, which spares later duplicates the search from the beginning.
        auto& number = last_number_.try_emplace(base, 1).first->second;
        for (;;) {
            auto name = base + "-" + std::to_string(++number);
            if (owners_.try_emplace(name, group).second)
                return name;
        }
    }

    static void lead_links(Blocks& blocks, Names const& new_names)
    {
        visit_inlines(blocks, [&](Inline& run) {
            auto* link = std::get_if<Link>(&run.kind);
            if (!link || !link->href.starts_with('#'))
                return;
            if (auto found = new_names.find(link->href.substr(1)); found != new_names.end())
                link->href = "#" + found->second;
        });
    }

    std::map<std::string, std::size_t> owners_; // every name as read or given, with the group that may keep it
    std::set<std::string> kept_; // ids that a section has kept
    std::map<std::string, std::uint64_t> last_number_;
    std::uint64_t position_ = 0; // over all groups
};

}

void make_section_ids_unique(std::span<std::span<Section> const> groups)
{
    compose_names(groups);
    Renamer renamer(groups);
    for (std::size_t group = 0; group < groups.size(); ++group)
        renamer.rename(groups[group], group);
}

void make_section_ids_unique(std::span<Section> sections) { make_section_ids_unique(std::span(&sections, 1)); }

std::string slugify(std::string_view text, std::string_view fallback)
{
    std::string kept;
    // Other characters vanish without leaving a gap, so "Don't" becomes "dont". Hyphens and
    // underscores turn into spaces first, so that "A - B" ends as "a-b" and not with three
    // hyphens.
    for (auto character : characters_of(lower_case(text))) {
        if (is_letter_or_digit(character))
            append_character(kept, character);
        else if (is_white_space(character) || character == U'-' || character == U'_')
            kept += ' ';
    }
    auto slug = replace_all(collapse_whitespace(kept), " ", "-");
    return slug.empty() ? std::string(fallback) : slug;
}

}
