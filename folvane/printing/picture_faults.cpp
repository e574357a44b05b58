/*
 * Finds the pictures that an edition of a book can't show properly and puts each finding into a
 * sentence with a hint. The places where pictures stand are gathered first, one for each file; the
 * files are then examined side by side through a cache, and the troubles become faults in the
 * order of the places. Refusing an export uses the same search and joins the sentences of those
 * faults that are marked as refused.
 */
#include "folvane/printing/picture_faults.hpp"

#include "base/cache.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/pictures.hpp"
#include "base/svg.hpp"
#include "base/text.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/shown_path.hpp"
#include "pdf_builder/interchange/embed.hpp"

#include <set>

namespace folvane::picture_faults {

namespace {

// Empty words mean that there is no trouble, and the callers test just that. The fields are filled
// by position below, so their order matters.
struct Trouble { // as it follows the picture's name
    std::string words = {}, hint = {};
    bool in_print_only = false, is_refused = true;
};

Trouble trouble_of_pdf(std::string file)
{
    using pdf_builder::interchange::embed::SourcePdf;
    auto const pdf = SourcePdf::read(std::make_shared<std::string const>(std::move(file)));
    // Failing to open the PDF and failing to learn its needs end in the same error, so one
    // sentence serves both.
    auto const needs = pdf ? pdf->needs(0) : fail(pdf.error());
    if (!needs)
        return { "can't be read: " + needs.error().message, "Write the PDF anew from the program it comes from." };
    if (needs->missing_fonts.empty())
        return {};
    // Only the first missing font is named. The last value limits the trouble to print, so the
    // screen edition doesn't report it.
    return { "uses the font " + needs->missing_fonts.front() + " and doesn't hold it, and a press has no copy of it",
        "Write the PDF anew and have its fonts embedded.", true };
}

Trouble trouble_of_drawing(std::string file)
{
    // Reads from a copy, because the text is needed again below.
    auto const drawn = drawing::read(std::make_shared<std::string const>(file));
    // What svg::read accepts is trouble in print only. What it refuses too is trouble in both
    // editions.
    if (!drawn)
        return { "can't be read: " + drawn.error().message, "Save it anew from the program it comes from.", svg::read(file).has_value() }; // an ebook shows what readers make of it
    if (!svg::loses_words(file))
        return {};
    // Reported in both editions but not refused, so an export goes on without the words.
    return { "has words that only web browsers or its own program set, so paper and some ebooks are without them", "Have that program save its words as paths.", false, false };
}

// The order of the tests matters. Whatever is neither empty, a foreign format, a PDF nor a known
// picture format is read as a drawing, so a file of unknown content gets the sentence for a
// drawing that can't be read.
Trouble trouble_of(std::string file)
{
    if (file.empty())
        return { "is empty", "Copy it anew from where it came. If its folder is kept in a cloud, have the file downloaded." };
    if (auto const format = foreign_format(file))
        return { "is in the format " + std::string(*format) + ", which no book can hold", "Save a photograph as JPEG, and anything else as PNG." };
    // The mark is looked for in the first 1024 bytes and not just at the start, since PDFs with
    // other bytes before their header are in use.
    if (file.substr(0, 1024).contains("%PDF-"))
        return trouble_of_pdf(std::move(file));
    if (!picture_format(file))
        return trouble_of_drawing(std::move(file));
    auto const whole = check_whole(file);
    if (whole)
        return {};
    auto const reason = whole.error().causes.empty() ? "" : ": " + whole.error().causes.front();
    return { "is damaged" + reason, "Copy the file anew from where it came, or save it again." };
}

// To look at the photographs of a book takes a second, and the publish view asks every second.
Trouble known_trouble_of(Path const& picture)
{
    // The length is given because a view made from the literal alone would end at the zero and be
    // empty.
    constexpr std::string_view between("\0", 1);
    // Raise the number in the key when the sentences, the tests or the packing below change, or
    // old texts are still unpacked.
    auto const text = cache::about(picture, "trouble, 3", [&] {
        auto file = files::read(picture);
        auto const trouble = file ? trouble_of(*std::move(file)) : Trouble {}; // a missing one is another finding
        // Four parts, with a flag written as a word or as nothing: an empty file gives "is empty",
        // its hint, "" and "refused". A sound file still gives four parts, which the unpacking
        // relies on.
        auto const parts = { trouble.words, trouble.hint, std::string(trouble.in_print_only ? "in print" : ""), std::string(trouble.is_refused ? "refused" : "") };
        return cache::Answer { join(std::vector<std::string>(parts), between), file && trouble.words.empty() };
    });
    auto const parts = split(text, between);
    return { std::string(parts[0]), std::string(parts[1]), !parts[2].empty(), !parts[3].empty() };
}

struct Place {
    Path picture;
    std::string name, chapter;
    std::optional<std::string> source;
};

Path shown_file(Path const& book_folder, std::string const& source, Edition edition)
{
    if (edition == Edition::Print)
        return book_pictures::printed_file(book_folder, source);
    auto const picture = book_folder / source;
    // A path that can't be resolved is kept as it was joined, so a missing picture still has a
    // place.
    return book_pictures::file_for_screens(files::canonicalize(picture).value_or(picture), book_folder);
}

std::vector<Place> places_of(ir::Book const& book, Design const& design, Path const& book_folder, Edition edition)
{
    std::vector<Place> places;
    // Holds the files and not the sources, so two spellings that lead to one file make one place.
    // The first mention gives it its name and chapter.
    std::set<Path> met;
    auto const add = [&](std::string const& source, std::string chapter, std::optional<std::string> const& file) {
        if (!ir::names_a_file(source))
            return;
        if (auto picture = shown_file(book_folder, source, edition); met.insert(picture).second)
            places.push_back({ std::move(picture), shown_path(book_folder, source), std::move(chapter), file });
    };
    // The cover comes first, so one that also stands in a chapter is reported without that
    // chapter.
    if (edition == Edition::Screen)
        add(book.meta.cover.value_or(""), "", {});
    for (auto const& section : book.sections) {
        if (edition == Edition::Print ? section.in_print : section.in_ebook) {
            for (auto const& source : book_pictures::sources_of({ &section, 1 }))
                add(source, section.title.value_or(""), section.source);
        }
    }
    for (auto const key : book_pictures::design_keys)
        add(std::string(theme::text(design, key)), "", {});
    return places;
}

Fault described(Trouble const& trouble, std::string_view name, std::string_view chapter)
{
    std::string_view words = trouble.words; // some end in a sentence of another module
    // Removes one character or none, as the test counts as 1 or 0. The sentence below brings its
    // own full stop.
    words.remove_suffix(words.ends_with('.'));
    auto const where = chapter.empty() ? "" : filled(" in “{}”", chapter);
    return { filled("The picture “{}”{} {}.", name, where, words), trouble.hint, {}, trouble.is_refused };
}

}

std::vector<Fault> find(ir::Book const& book, Design const& design, Path const& book_folder, Edition edition)
{
    auto const places = places_of(book, design, book_folder, edition);
    std::vector<Trouble> troubles(places.size());
    book_pictures::side_by_side(places.size(), [&](std::size_t i) { troubles[i] = known_trouble_of(places[i].picture); });

    std::vector<Fault> faults;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The cached trouble is the same for both editions; what concerns print alone is dropped
        // here.
        if (troubles[i].words.empty() || (troubles[i].in_print_only && edition != Edition::Print))
            continue;
        faults.push_back(described(troubles[i], places[i].name, places[i].chapter));
        faults.back().source = places[i].source;
    }
    return faults;
}

// Takes no edition, so troubles that concern print alone are reported too.
std::optional<Fault> fault_of(Path const& picture, Path const& book_folder)
{
    auto const trouble = known_trouble_of(picture);
    return trouble.words.empty() ? std::nullopt : std::optional(described(trouble, shown_path(book_folder, picture), ""));
}

Result<void> refuse_faults(ir::Book const& book, Design const& design, Path const& book_folder, Edition edition)
{
    std::string refusal;
    for (auto const& fault : find(book, design, book_folder, edition)) {
        // One line for each refused fault, its message and then its hint. Faults that the book can
        // be made with are left out, and with no others the export may go on.
        if (fault.is_refused)
            refusal += (refusal.empty() ? "" : "\n") + fault.message + " " + fault.hint;
    }
    if (refusal.empty())
        return {};
    return fail(std::move(refusal));
}

}
