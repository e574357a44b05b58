// The way to those who read existing PDF files, and back: see base/apart.hpp.
#include "base/apart.hpp"
#include "pdf_builder/interchange/embed/extraction.hpp"
#include "pdf_builder/interchange/embed/source.hpp"

#include <span>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using apart::bytes_of;
using apart::Found;
using apart::Given;
using apart::value_of;
using object::Chunk;

// Whatever is thrown, the file is the cause: also a number that no other file could hold.
template <typename Work> Result<Found> tried(Work const& work)
{
    try {
        return work();
    } catch (std::exception const& failure) {
        return fail(failure.what());
    }
}

template <typename T> std::string_view bytes_of_all(std::vector<T> const& all) { return { reinterpret_cast<char const*>(all.data()), all.size() * sizeof(T) }; }

template <typename T> std::vector<T> take(std::string_view& bytes, std::size_t count)
{
    std::vector<T> all(count);
    if (count > 0)
        std::memcpy(all.data(), bytes.data(), count * sizeof(T));
    bytes.remove_prefix(count * sizeof(T));
    return all;
}

struct KnownOutside {
    std::int32_t local;
    object::Ref known;
};

enum class Outcome {
    Extracted,
    NoSuchPage,
    TooNew
};

struct Head { // of an answer; the lists follow
    Outcome outcome = {};
    std::size_t page_index = 0;
    configure::PdfVersion version = {};
    object::Limits limits = {};
    std::size_t objects = 0, places = 0, known_outside = 0;
};

Found packed(ExtractedPages extracted)
{
    auto parts = extracted.chunk.take_parts();
    std::vector<KnownOutside> known;
    for (auto const& [local, outside] : extracted.known_outside)
        known.push_back({ local, outside });
    Head const head { .limits = parts.limits, .objects = parts.objects.size(), .places = parts.places.size(), .known_outside = known.size() };
    Found found { std::move(parts.bytes) };
    for (auto const bytes : { bytes_of(head), bytes_of_all(parts.objects), bytes_of_all(parts.places), bytes_of_all(known) })
        found.samples.insert(found.samples.end(), bytes.begin(), bytes.end());
    return found;
}

Found packed(EmbeddedPageError const& error)
{
    Head head;
    if (auto const* invalid = std::get_if<InvalidPage>(&error))
        head = { .outcome = Outcome::NoSuchPage, .page_index = invalid->page_index };
    else if (auto const* too_new = std::get_if<VersionTooHigh>(&error))
        head = { .outcome = Outcome::TooNew, .version = too_new->version };
    auto const bytes = bytes_of(head);
    return { {}, { bytes.begin(), bytes.end() } };
}

std::expected<ExtractedPages, EmbeddedPageError> unpacked(Found found)
{
    std::string_view lists(reinterpret_cast<char const*>(found.samples.data()), found.samples.size());
    auto const head = take<Head>(lists, 1).front();
    if (head.outcome == Outcome::NoSuchPage)
        return std::unexpected(InvalidPage { head.page_index });
    if (head.outcome == Outcome::TooNew)
        return std::unexpected(VersionTooHigh { head.version });
    Chunk::Parts parts { .bytes = std::move(found.text), .limits = head.limits };
    parts.objects = take<Chunk::Place>(lists, head.objects);
    parts.places = take<Chunk::Place>(lists, head.places);
    ExtractedPages extracted { Chunk(std::move(parts)), {} };
    for (auto const& [local, outside] : take<KnownOutside>(lists, head.known_outside))
        extracted.known_outside.emplace(local, outside);
    return extracted;
}

Result<Found> extracted(Given const& given)
{
    return tried([&] {
        auto wanted = std::string_view(given[1]);
        auto const pages = take<WantedPage>(wanted, wanted.size() / sizeof(WantedPage));
        auto found = extract_here(given[0], pages, value_of<ExtractionSettings>(given[2]));
        return found ? packed(*std::move(found)) : packed(found.error());
    });
}

struct NeedsShape {
    configure::PdfVersion version;
    bool transparency, screen_colours;
};

Result<Found> needed(Given const& given)
{
    return tried([&] {
        auto const needs = find_needs(given[0], value_of<std::size_t>(given[1]));
        NeedsShape const shape { needs.version, needs.transparency, needs.screen_colours };
        Found found { std::string(bytes_of(shape)) };
        for (auto const& font : needs.missing_fonts)
            found.text += font + '\0';
        return found;
    });
}

}

std::expected<ExtractedPages, EmbeddedPageError> extract(SourcePdf const& source, std::vector<WantedPage> pages, ExtractionSettings const& settings)
{
    for (auto& page : pages)
        if (page.index < source.page_count())
            page.shown = source.data().pages.pages[page.index];
    auto found = apart::run(extracted, { *source.data().file, bytes_of_all(pages), bytes_of(settings) });
    if (!found)
        return std::unexpected(UnreadablePage { full_text(found.error()) });
    return unpacked(*std::move(found));
}

Result<PageNeeds> SourcePdf::needs(std::size_t page_index) const
{
    if (page_index >= page_count())
        return fail("The PDF has no such page.");
    auto const found = TRY(apart::run(needed, { *data_->file, bytes_of(page_index) }));
    auto const [version, transparency, screen_colours] = value_of<NeedsShape>(found.text);
    PageNeeds needs { version, transparency, screen_colours };
    for (auto names = std::string_view(found.text).substr(sizeof(NeedsShape)); !names.empty();) {
        auto const end = names.find('\0');
        needs.missing_fonts.emplace_back(names.substr(0, end));
        names.remove_prefix(end + 1);
    }
    return needs;
}

}
