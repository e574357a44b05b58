/*
 * Finds out which paragraph of the book that went out each paragraph of a document came from, and
 * gathers the result in one LineUp. Both sides are first flattened into lists, and the later steps
 * refer to the sent side by its index there, so that list must keep its order. Exact matches are
 * linked first; they help to tell which chapters are missing, and that in turn limits which
 * paragraphs count as gone. What is still without an origin after the rewording step can be linked
 * by its place alone. Each step reads what earlier ones stored.
 */
#include "folvane/versions/pass/copy/line_up.hpp"

#include "base/hash.hpp"
#include "base/links.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/versions/missing_chapters.hpp"
#include "folvane/versions/pass/copy/word_line_up.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <set>
#include <unordered_map>

namespace folvane::pass::copy {

namespace {

// ---- The paragraphs of both sides ----

bool is_heading_of_level_1(ir::Block const& block)
{
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    return heading && heading->level == 1;
}

// Appends a chapter's title, the headings below it and its body, in reading order. Paragraphs
// without visible text are dropped, so an index into the sent list is no block number; block and
// number keep the real place.
void add_sent(LineUp& line_up, std::size_t number)
{
    auto const& book = line_up.book;
    auto const& section = book.book.sections[number];
    auto const& chapter = book.chapters[number];
    auto const& written = book.file_of(number).blocks;
    auto const add = [&](std::optional<std::size_t> at, std::size_t place, render::docx::Paragraph paragraph, ir::Inlines const* printed) {
        auto seen = seen_text(paragraph.lead, printed, line_up.references);
        if (seen.empty())
            return;
        auto& one = line_up.sent.emplace_back();
        if (at) {
            one.block = BlockPlace { .file = chapter.file, .at = *at };
            one.is_heading_of_level_1 = is_heading_of_level_1(written[*at]);
        }
        one.number = place;
        one.written = std::move(paragraph);
        one.seen = std::move(seen);
        one.chapter = number;
        one.printed = printed;
    };
    // The title's text comes from the section, not from one block, so it goes in without a block
    // place.
    if (section.title)
        add(std::nullopt, 0, { Role::Heading, nullptr, nullptr, *section.title }, nullptr);
    for (auto at = chapter.behind_heading; at < chapter.body && section.title; ++at) {
        if (std::holds_alternative<ir::Heading>(written[at].kind))
            add(at, 0, { Role::Heading, &written[at], nullptr, section.subtitle.value_or("") }, nullptr);
    }
    // The section's blocks begin where the written body does: with body at 3, written block 5
    // belongs to section block 2. Both must give the same number of paragraphs, since one index
    // reads both lists.
    for (auto at = chapter.body; at < chapter.end; ++at) {
        auto paragraphs = render::docx::paragraphs_of(written[at]);
        auto const printed = render::docx::paragraphs_of(section.blocks[at - chapter.body]);
        for (std::size_t place = 0; place < paragraphs.size(); ++place)
            add(at, place, std::move(paragraphs[place]), printed[place].words);
    }
}

std::vector<CopyParagraph> copy_paragraphs(ir::Blocks const& blocks)
{
    std::vector<CopyParagraph> copy;
    for (std::size_t at = 0; at < blocks.size(); ++at) {
        auto paragraphs = render::docx::paragraphs_of(blocks[at]);
        for (std::size_t place = 0; place < paragraphs.size(); ++place) {
            auto seen = seen_text(paragraphs[place].lead, paragraphs[place].words);
            if (seen.empty())
                continue;
            auto& one = copy.emplace_back();
            one.block = BlockPlace { .file = BlockPlace::document, .at = at };
            // Counts the empty paragraphs of the block too, so it still points at the right one
            // after some were skipped.
            one.number = place;
            one.written = std::move(paragraphs[place]);
            one.seen = std::move(seen);
            one.is_heading_of_level_1 = is_heading_of_level_1(blocks[at]);
        }
    }
    return copy;
}

// ---- Whole paragraphs ----

// A copy can have straight quotation marks throughout. The book's typography makes such marks anyway, so they are no correction.
void read_typed_marks(LineUp& line_up)
{
    // The key only narrows the search. Texts that share it can still differ, so is_typed_as
    // decides.
    auto const key_of = [](Paragraph const& paragraph) { return letters_and_digits(paragraph.seen); };
    std::unordered_multimap<std::string, std::size_t> sent;
    for (auto& paragraph : line_up.copy) {
        if (!line_up.book.typography.quotes || paragraph.seen.find_first_of("\"'") == std::string::npos)
            continue;
        // Filled when the first paragraph with such marks turns up. After that the sizes are equal
        // and the loop ends at once.
        for (std::size_t at = 0; sent.size() < line_up.sent.size(); ++at)
            sent.emplace(key_of(line_up.sent[at]), at);
        auto const [first, end] = sent.equal_range(key_of(paragraph));
        auto const is_it = [&](auto const& one) { return is_typed_as(paragraph.seen, line_up.sent[one.second].seen); };
        // Taking over the sent text makes both hashes equal, so this has to run before
        // link_paragraphs.
        if (auto const same = std::find_if(first, end, is_it); same != end)
            paragraph.seen = line_up.sent[same->second].seen;
    }
}

// Italics are seen in running text alone: elsewhere a style can bring them.
bool is_set_alike(SentParagraph const& sent, CopyParagraph const& copy, render::docx::ReferenceWords const& references)
{
    if (sent.written.role != Role::Body || !sent.printed || *sent.printed == *copy.written.words)
        return true;
    auto const own = words_of(sent.written.lead, sent.written.words, sent.printed, references);
    auto const theirs = words_of(copy.written.lead, copy.written.words, copy.written.words);
    return own.size() != theirs.size() || std::ranges::equal(own, theirs, &Word::is_set_like); // "--" is two words, and a dash is one
}

// Links by the hash of the seen text. A pair whose text is equal but whose setting differs gets no
// origin here and doesn't stand, so the changed italics aren't passed over as untouched.
void link_paragraphs(LineUp& line_up)
{
    auto const keys_of = [](auto const& paragraphs) {
        Keys keys;
        for (auto const& paragraph : paragraphs)
            keys.push_back(fnv1a_64(paragraph.seen));
        return keys;
    };
    Links links;
    link_items(keys_of(line_up.sent), keys_of(line_up.copy), 1, links);
    for (std::size_t at = 0; at < links.size(); ++at) {
        if (!links[at] || !is_set_alike(line_up.sent[*links[at]], line_up.copy[at], line_up.references))
            continue;
        line_up.copy[at].origin = links[at];
        line_up.copy[at].sources = { *links[at] };
        line_up.copy[at].stands = true;
    }
}

// ---- Chapters that the copy hasn't got ----

// One that still has its title is there. What stands above the first title of the copy can be the end of a chapter.
std::vector<bool> missing_chapters_of(LineUp const& line_up)
{
    std::vector<bool> is_there(line_up.book.chapters.size());
    auto is_above_titles = true;
    for (auto const& paragraph : line_up.copy) {
        auto const* origin = paragraph.stands ? &line_up.sent[*paragraph.origin] : nullptr;
        // Updated before it is used, so the first title already ends the stretch above the titles.
        // From there on an unchanged paragraph proves nothing about its chapter unless it is a
        // title, as it may have been moved.
        is_above_titles = is_above_titles && !paragraph.is_heading_of_level_1 && !(origin && origin->is_title());
        if (origin && (is_above_titles || origin->is_title()))
            is_there[origin->chapter] = true;
    }
    // With a sign of every chapter there is nothing to search for, and none is missing.
    if (std::ranges::find(is_there, false) == is_there.end())
        return std::vector<bool>(is_there.size());
    std::vector<missing_chapters::Paragraph> sent, copy;
    for (auto const& paragraph : line_up.sent)
        sent.push_back({ paragraph.chapter, paragraph.seen });
    // Numbers the copy's stretches by the titles passed so far: 0 above the first title, 1 from
    // that title up to the next.
    std::size_t titles = 0;
    for (auto const& paragraph : line_up.copy) {
        titles += paragraph.is_heading_of_level_1 || (paragraph.origin && line_up.sent[*paragraph.origin].is_title()) ? 1 : 0;
        copy.push_back({ titles, paragraph.seen });
    }
    auto missing = missing_chapters::find(sent, is_there.size(), copy);
    // A chapter already seen to be there stays so, whatever the search makes of its words.
    for (std::size_t chapter = 0; chapter < missing.size(); ++chapter)
        missing[chapter] = missing[chapter] && !is_there[chapter];
    return missing;
}

// ---- Numbers of lists ----

bool is_counted(Paragraph const& paragraph)
{
    auto const* list = std::get_if<ir::List>(&paragraph.written.block->kind);
    return list && list->ordered;
}

// For "12. May" the mark is at 2, "12" is a number and a space follows, so the result is "12. ".
// "12.5" gives nothing, as no space follows the mark.
std::string number_before(std::string const& text) // "12. "
{
    auto const mark = text.find_first_of(".)");
    return read_unsigned(text.substr(0, mark)) && text.substr(mark + 1).starts_with(' ') ? text.substr(0, mark + 2) : "";
}

// A word processor can make an item of "12. May", and earlier copies went out so. Then the number is none of its words.
void bring_numbers_back(LineUp& line_up)
{
    // Unchanged paragraphs enter their origin too, because the insertion comes before the test of
    // stands. A later part of the same paragraph then gets no second number.
    std::set<std::size_t> done; // one that was parted has it once
    for (auto& paragraph : line_up.copy) {
        if (!paragraph.origin || !done.insert(*paragraph.origin).second || paragraph.stands || !is_counted(paragraph))
            continue;
        auto const first = paragraph.sources.front(); // of those that were joined
        // If 3 and 4 were joined with 4 as origin, the number is that of 3, which now begins the
        // paragraph. If an earlier paragraph has 3 as its origin, that of 4 is used.
        auto const& sent = line_up.sent[done.contains(first) ? *paragraph.origin : first];
        auto const number = number_before(sent.seen);
        // The number is put back only if it was plain text when sent and the copy's own text
        // doesn't begin with one. Otherwise it would stand there twice.
        if (!number.empty() && !is_counted(sent) && number_before(paragraph.seen).empty())
            paragraph.words.insert(paragraph.words.begin(), { ir::Str { number } });
    }
}

// ---- Paragraphs of which no word is left ----

bool may_come_back_as(Role sent, Role role)
{
    // Goes one way: a sent caption may return as body text, but sent body text doesn't return as a
    // caption.
    constexpr Role unmarked[]
        = { Role::VerseLine, Role::Caption, Role::CodeLine, Role::TableCaption, Role::Written, Role::Aligned, Role::Aside };
    return sent == role || (role == Role::Body && std::ranges::find(unmarked, sent) != std::end(unmarked));
}

// A new paragraph in the very place of one that is gone is that one, written anew.
void link_by_place(LineUp& line_up)
{
    std::vector<bool> is_there;
    for (auto const& paragraph : line_up.sent)
        is_there.push_back(line_up.missing[paragraph.chapter]); // nothing was written in its place
    for (auto const& paragraph : line_up.copy) {
        for (auto const source : paragraph.sources)
            is_there[source] = true;
    }
    std::optional<std::size_t> next = 0;
    for (auto& paragraph : line_up.copy) {
        auto const* gone = next && *next < is_there.size() && !is_there[*next] ? &line_up.sent[*next] : nullptr;
        // An item made of "12. May" has another role than the sent paragraph, so the lost number
        // is accepted in place of a fitting role.
        auto const has_lost_number = gone && is_counted(paragraph) && !number_before(gone->seen).empty();
        if (!paragraph.origin && gone && !gone->is_title() && !paragraph.is_heading_of_level_1
            && (has_lost_number || may_come_back_as(gone->written.role, paragraph.written.role))) {
            paragraph.origin = next;
            paragraph.sources = { *next };
            is_there[*next] = true;
        }
        // The place expected next is right behind the last source. If 4 is followed by a new
        // paragraph and 5 is gone, that one becomes 5 and the next is compared with 6. A paragraph
        // that stays without origin breaks the chain until another has one.
        next = paragraph.origin ? std::optional(paragraph.sources.back() + 1) : std::nullopt;
    }
}

}

LineUp line_up(written_book::WrittenBook const& book, import::docx::ImportedDocument const& document)
{
    LineUp line_up { book, document };
    // Needed before the paragraphs are added, since their seen text is made with these words.
    line_up.references = render::docx::reference_words(book.book.sections);
    for (std::size_t chapter = 0; chapter < book.chapters.size(); ++chapter)
        add_sent(line_up, chapter);
    line_up.copy = copy_paragraphs(document.blocks);
    read_typed_marks(line_up);
    link_paragraphs(line_up);
    line_up.missing = missing_chapters_of(line_up);
    reword_paragraphs(line_up);
    link_by_place(line_up);
    // Comes after link_by_place, so that a list item which got its origin there has its number
    // restored as well.
    bring_numbers_back(line_up);
    line_up.chapters = chapters_of(line_up);
    return line_up;
}

}
