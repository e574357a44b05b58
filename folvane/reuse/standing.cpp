// How a borrowed page stands against its source, and what has changed on each side.
#include "folvane/reuse.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/reuse/paths.hpp"
#include "folvane/reuse/pictures.hpp"
#include "folvane/reuse/references.hpp"

#include <utility>

namespace folvane::reuse {

namespace {

struct StandingWords {
    std::string_view name, says;
    int severity;
};
// words_for uses the number behind a Standing as the index, so the rows must follow the order of
// that enumeration. The last column ranks urgency: diverged is above behind, and a missing source
// is above a change made only here.
constexpr StandingWords standings[] = {
    { "in-step", "in step", 0 },
    { "behind", "behind — the source has changed", 3 },
    { "changed-here", "changed here", 1 },
    { "diverged", "diverged — changed here and in the source", 4 },
    { "source-missing", "the source is not where it was", 2 },
};
StandingWords const& words_for(Standing standing) { return standings[std::to_underlying(standing)]; }

Side read_side(std::optional<Path> const& file, std::string_view hash)
{
    // A missing file gives an empty Side, whereas one that exists but cannot be read counts as
    // changed. Both lack a text, which standing() takes for a missing source.
    if (!file || !files::exists(*file))
        return {};
    auto text = files::read_to_string(*file);
    if (!text)
        return { .has_changed = true }; // it was a text when it was taken
    auto const has_changed = fingerprint(*text) != hash;
    return { .text = *std::move(text), .has_changed = has_changed };
}

}

Result<Element> find_page(Record const& record, std::string_view into)
{
    auto const found = std::ranges::find(record, into, &Element::into);
    if (found == record.end())
        return fail(std::string(into) + " is not a page this book borrows");
    return *found;
}

// Page texts and picture bytes share this hash, and the record stores it. With another formula,
// everything borrowed before would look changed.
std::string fingerprint(std::string_view text) { return hex_16(fnv1a_64(text)); }

std::string_view name_of(Standing standing) { return words_for(standing).name; }
std::string_view says(Standing standing) { return words_for(standing).says; }
// On a tie the first one stays. Of behind and changed here, behind wins, as 3 is above 1.
Standing more_wanting(Standing one, Standing other) { return words_for(other).severity > words_for(one).severity ? other : one; }

Standing Sides::standing() const
{
    // This comes before the other tests, so a page that was changed here still counts as
    // source-missing when its source has no text.
    if (!source.text)
        return Standing::SourceMissing;
    if (source.has_changed)
        return copy.has_changed ? Standing::Diverged : Standing::Behind;
    return copy.has_changed ? Standing::ChangedHere : Standing::InStep;
}

Sides read_sides(Path const& book_folder, Element const& element)
{
    auto const copy = place_for_page(book_folder, element.into);
    if (!copy)
        return {};
    // The copy may differ from the taken text from the start, so its own hash is used where the
    // record has one. The source below is held against the hash of the text as it was taken.
    Sides sides { .copy = read_side(copy, element.copy.empty() ? element.hash : element.copy) };
    auto const lender = lender_of(book_folder, element);
    // Without a lender, or a place for the kept copy, the source side stays empty and the page
    // stands as source-missing.
    if (!lender || !file_in_book(book_folder, kept_copy_path(element.into)))
        return sides;
    sides.source = read_side(page_in_book(*lender, element.take), element.hash);
    // A replaced picture counts as a change in the source even when the page's text is the same.
    sides.source.has_changed |= std::ranges::any_of(element.pictures, [&](BroughtPicture const& picture) { return is_replaced_there(*lender, picture); });
    return sides;
}

Standing page_standing(Path const& book_folder, Element const& element) { return read_sides(book_folder, element).standing(); }

Result<std::vector<BorrowedPage>> borrowed_standing(Path const& book_folder)
{
    auto const record = TRY(load_reuse(book_folder));
    std::vector<BorrowedPage> pages;
    for (auto const& element : record)
        pages.push_back({ element, page_standing(book_folder, element) });
    return pages;
}

Result<Drift> page_drift(Path const& book_folder, Element const& element, Sides const& sides)
{
    auto const kept = read_side(file_in_book(book_folder, kept_copy_path(element.into)), element.hash);
    // The kept copy is the base of both comparisons below, so without its text neither can be
    // made. Its own has_changed is not looked at.
    if (!kept.text)
        return fail("Folvane no longer has " + element.into
            + " as it was borrowed, so it cannot say what has changed since. Borrow it again to start over.");

    auto const as_taken = page_section(*kept.text, element.into);
    Drift drift;
    // A side is compared only if it has a text and has changed; otherwise its part of the drift
    // stays as it was made.
    if (sides.copy.text && sides.copy.has_changed)
        drift.here = diff::paragraph_changes(as_taken.blocks, page_section(*sides.copy.text, element.into).blocks);
    if (sides.source.text && sides.source.has_changed) {
        auto const lender = lender_of(book_folder, element);
        auto const source = lender ? as_lent(*sides.source.text, *lender, element.take) : *sides.source.text; // as the copy has it
        drift.in_source = diff::paragraph_changes(as_taken.blocks, page_section(source, element.into).blocks);
    }
    return drift;
}

ir::Section page_section(std::string_view text, std::string_view page)
{
    auto section = ir::new_chapter_section(std::string(page));
    section.blocks = import::markdown::read(text);
    return section;
}

std::optional<std::string> page_title(std::string_view text)
{
    // The first heading among the top blocks counts, whatever its level.
    for (auto const& block : import::markdown::read(text))
        if (auto const* heading = std::get_if<ir::Heading>(&block.kind))
            return ir::plain_text(heading->c);
    return std::nullopt;
}

}
