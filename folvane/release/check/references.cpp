// References without a target, those that have nothing to show, and signs of notes whose words are elsewhere.
#include "base/text.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/render/typst_gen.hpp"

#include <set>

namespace folvane::check {

namespace {

// "[^1]", as other programs write the sign of a note too. In code it is meant as it stands.
std::vector<std::string> signs_without_note(ir::Section const& section)
{
    // Holds one entry for each sign found, repeats included, in the order of the walk. check_notes
    // takes its count from the size and its examples from the front.
    std::vector<std::string> signs;
    // Addresses of the runs that stand directly in a Mono. This works because a Mono is visited
    // before its own children and the blocks stay where they are during the walk; a copied run
    // would have another address and be taken for prose.
    std::set<ir::Inline const*> code;
    ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
        if (auto const* mono = std::get_if<ir::Mono>(&run.kind))
            for (auto const& inner : mono->c)
                code.insert(&inner);
        auto const* words = code.contains(&run) ? nullptr : std::get_if<ir::Str>(&run.kind);
        std::string_view const text = words ? std::string_view(words->v) : "";
        // The search goes on one character behind each hit, so a broken sign doesn't hide a whole
        // one after it: in "[^a [^b]" the first ends at a space and is dropped, the second is
        // kept.
        for (auto at = text.find("[^"); at != text.npos; at = text.find("[^", at + 1)) {
            // The name of a note ends at the first bracket or white space. In "[^1]" that is the
            // "]" at 3, which is beyond 2, so all four characters are taken. "[^]" has its "]" at
            // 2 and is passed over for want of a name.
            auto const end = text.find_first_of("[] \t\n", at + 2);
            if (end != text.npos && text[end] == ']' && end > at + 2)
                signs.emplace_back(text.substr(at, end + 1 - at));
        }
    });
    return signs;
}

}

void check_notes(ir::Book const& book, Findings& found)
{
    // One finding for a section, however many signs it has. The test for an empty list also guards
    // signs.front() in the hint.
    for (auto const& section : book.sections)
        if (auto const signs = signs_without_note(section); !signs.empty())
            found.push_back({
                .level = Level::Error,
                .where = "structure",
                .message = filled("“{}” has {} without its words, and prints the sign as it stands: {}.", section.title.value_or(section.id),
                    signs.size() == 1 ? "a note" : std::to_string(signs.size()) + " notes", first_three(signs)),
                .hint = filled("The words stand in the same file as the sign, in a paragraph that begins with {}: and a space.", signs.front()),
                .source = section.source,
            });
}

void check_references(ir::Book const& book, Design const& design, Findings& found)
{
    // Only whether a name is among the keys matters here, not the text that belongs to it.
    auto const texts = render::typst_gen::reference_texts(book, design, {}, [](std::string_view) { return false; });
    // Names are gathered from the whole book before any link is looked at, so a link may point
    // forward or into another section. The set holds views into the book, which must not change
    // while it is in use.
    std::set<std::string_view> names;
    for (auto const& section : book.sections) {
        names.insert(section.id);
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            if (auto const* name = ir::name_of(block))
                names.insert(*name);
        });
    }
    for (auto const& section : book.sections) {
        // Begun anew for each section: a target is reported once in a section, and again in the
        // next one that links to it.
        std::set<std::string_view> met;
        auto const check_link = [&](ir::Inline const& run) {
            auto const* link = std::get_if<ir::Link>(&run.kind);
            // The order of the tests matters: only links that begin with "#" get as far as being
            // entered in the set, and a second one with the same target ends here.
            if (!link || !link->href.starts_with('#') || !met.insert(link->href).second)
                return;
            auto const name = link->href.substr(1);
            auto const chapter = section.title.value_or(section.id);
            // True if the link has no words of its own and there is no text for its target either.
            // With a missing target this makes an error out of a warning; with a target that
            // exists it is the only thing reported.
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
