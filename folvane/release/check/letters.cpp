// Letters that no typeface has. On a screen another program may still show them, on paper nobody can.
#include "base/character_name.hpp"
#include "base/unicode.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/render/missing_letters.hpp"

#include <algorithm>
#include <set>

namespace folvane::check {

namespace {

// Somewhere the author can go to change a text, with the letters beyond ASCII that stand there. A
// place without a source is the book's details.
struct Place {
    std::string name;
    std::optional<std::string> source = {};
    std::set<char32_t> letters = {};

    void add(std::string_view text)
    {
        // The head of the loop has no step, because each branch moves on by itself: one byte for
        // ASCII, and as many as the character takes in next_character.
        for (std::size_t at = 0; at < text.size();) {
            // The cast matters where char is signed. A byte of 0x80 or more would be negative
            // there and pass for ASCII, and no letter would ever be collected.
            if (static_cast<unsigned char>(text[at]) < 0x80) // every face has these
                ++at;
            else
                letters.insert(next_character(text, at));
        }
    }
    void add_section(ir::Section const& section)
    {
        for (auto const* text : { &section.title, &section.subtitle, &section.author })
            add(text->value_or(""));
        ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
            if (auto const* words = std::get_if<ir::Str>(&run.kind))
                add(words->v);
        });
        // The text of code and the names of senders are plain strings inside their blocks, not
        // inline runs, so the walk above doesn't meet them.
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            if (auto const* code = std::get_if<ir::Code>(&block.kind))
                add(code->text);
            if (auto const* messages = std::get_if<ir::Messages>(&block.kind))
                for (auto const& message : messages->items)
                    add(message.from);
        });
    }
};

std::vector<Place> printed_places(ir::Book const& book)
{
    // This first place is there from the start, and front() below relies on it. It also takes the
    // letters of sections that have no source, since no chapter file could be opened for them.
    std::vector<Place> places { { "the book's details" } }; // where the pages that the program writes are changed
    for (auto const& text : { ir::author_line(book.meta), book.meta.publisher.value_or(""), book.meta.series.value_or("") })
        places.front().add(text);
    for (auto const& section : book.sections) {
        // The finding speaks of print alone, so a section that is kept out of print must not raise
        // it.
        if (!section.in_print)
            continue;
        // Each section with a source gets a place of its own, even when several come from one
        // file. It has to be pushed before the next line, where back() means this new place.
        if (section.source)
            places.push_back({ filled("“{}”", section.title.value_or(section.id)), section.source });
        (section.source ? places.back() : places.front()).add_section(section);
    }
    return places;
}

// "😀 (grinning face)": where the machine has no typeface with it, the window shows a box as well.
std::string described(std::u32string const& letters)
{
    constexpr std::size_t most = 3;
    std::vector<std::string> names;
    // substr stops at the end of the text, so one or two letters are no special case. With five
    // letters, three are named and " and 2 more" follows.
    for (auto const letter : std::u32string_view(letters).substr(0, most))
        names.push_back(filled("{} ({})", text_of({ &letter, 1 }), character_name(letter)));
    return join(names, ", ") + (letters.size() > most ? filled(" and {} more", letters.size() - most) : "");
}

}

void check_letters(ir::Book const& book, Path const& folder, Findings& found)
{
    auto const places = printed_places(book);
    // The letters of all places are put together, so the typefaces are asked once for the whole
    // book. The answer is then divided among the places again.
    std::set<char32_t> all;
    for (auto const& place : places)
        all.insert(place.letters.begin(), place.letters.end());
    auto const missing = render::missing_letters(all, folder);

    constexpr std::size_t most = 3;
    std::vector<std::string> named;
    std::optional<std::string> first_source;
    for (auto const& place : places) {
        std::u32string letters;
        std::ranges::copy_if(missing, std::back_inserter(letters), [&](char32_t letter) { return place.letters.contains(letter); });
        if (letters.empty())
            continue;
        named.push_back(filled("{} in {}", described(letters), place.name));
        // The details have no source, so when they come first this stays empty and the next place
        // with a missing letter may fill it. The finding can then still point to a chapter.
        if (!first_source)
            first_source = place.source;
    }
    if (named.empty())
        return;
    // Has to be worked out before the resize, which forgets how many there were. With five places,
    // three are named and "; more in 2 other places" follows.
    auto const others = named.size() > most ? filled("; more in {} other places", named.size() - most) : "";
    // The smaller number is needed because resize would otherwise fill a shorter list up with
    // empty texts, and the message would end in stray semicolons.
    named.resize(std::min(named.size(), most));
    found.push_back({ .level = Level::Error,
        .where = "print",
        .message = filled("Print shows empty boxes, because no typeface has {}{}.", join(named, "; "), others),
        .hint = "Install a typeface that has these letters and start Folvane again, or put its file into the book's folder “fonts”.",
        .source = first_source,
        .fix = "" });
}

}
