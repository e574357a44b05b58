/*
 * Turns the picture sources that a book names into the files to use, and makes copies where a file
 * will not do as it is. make_copies finds the printed file for each source, runs the maker on
 * several at once and returns the new sources, which point_at_copies then writes into the book.
 * Screens have their own choice of file, and a drawing can take its linked pictures into itself.
 */
#include "folvane/printing/book_pictures.hpp"

#include "base/files.hpp"
#include "base/svg.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <atomic>
#include <set>
#include <tbb/parallel_for.h>

namespace folvane::book_pictures {

std::vector<std::string> sources_of(std::span<ir::Section const> sections)
{
    std::vector<std::string> all;
    for (auto const& section : sections) {
        if (section.image && !section.image->empty())
            all.push_back(*section.image);
        ir::collect_picture_sources(section.blocks, all);
    }
    // seen looks into the strings of all, so all must not change while it is in use. A source
    // keeps the place of its first use.
    std::vector<std::string> sources;
    std::set<std::string_view> seen;
    std::ranges::copy_if(all, std::back_inserter(sources), [&](std::string const& source) { return seen.insert(source).second; });
    return sources;
}

std::vector<std::string> printed_sources(ir::Book const& book, Design const& design)
{
    std::vector<std::string> sources;
    auto const add = [&](std::string_view source) {
        if (!source.empty() && std::ranges::count(sources, source) == 0)
            sources.emplace_back(source);
    };
    for (auto const& section : book.sections) {
        if (section.in_print)
            std::ranges::for_each(sources_of({ &section, 1 }), add);
    }
    for (auto const key : design_keys)
        add(theme::text(design, key));
    return sources;
}

Path picture_variant(Path const& picture, std::string_view variant, Path const& book_folder)
{
    if (!picture.has_extension())
        return picture;
    // “harbour.jpg” with the variant “pdf” gives “harbour.pdf.jpg”. If no such file exists or it
    // lies outside both folders, the picture itself comes back, which is how file_for_screens
    // tells that there is no variant.
    auto prepared = picture.stem();
    prepared += ".";
    prepared += variant;
    prepared += picture.extension();
    auto const path = picture.parent_path() / prepared;
    if (!files::is_file(path))
        return picture;
    return files::inside(picture.parent_path(), prepared) || (!book_folder.empty() && files::inside(book_folder, path)) ? path : picture;
}

Path printed_file(Path const& book_folder, std::string_view source)
{
    auto const picture = book_folder / source;
    return picture_variant(files::canonicalize(picture).value_or(picture), "pdf", book_folder);
}

Path file_for_screens(Path const& picture, Path const& book_folder)
{
    auto const variant = picture_variant(picture, "epub", book_folder);
    if (variant != picture || !is_pdf(picture))
        return variant;
    // For “map.pdf” this tries “map.svg”, then “map.png”. The extension is replaced in a copy of
    // the path, as replace_extension changes its object.
    for (auto const* extension : { ".svg", ".png" }) {
        if (auto const beside = files::inside(book_folder, Path(picture).replace_extension(extension)); beside && files::is_file(*beside))
            return *beside;
    }
    return picture;
}

bool is_drawing(Path const& picture) { return equals_ignoring_ascii_case(picture.extension().string(), ".svg"); }

bool is_pdf(Path const& picture) { return equals_ignoring_ascii_case(picture.extension().string(), ".pdf"); }

bool is_made_of_lines(Path const& picture) { return is_drawing(picture) || is_pdf(picture); }

Result<std::string> self_contained(std::string drawing, Path const& file, Path const& book_folder, std::string_view language, LightCopy const& light_copy)
{
    if (!svg::links_to_pictures(drawing) && !svg::has_languages(drawing))
        return drawing;
    auto root = svg::read(drawing, language);
    if (!root)
        return drawing;
    TRY(svg::carry_linked_pictures(*root, [&](std::string const& name) -> std::optional<std::string> {
        // A name counts from the drawing's own folder but has to stay inside the book's.
        // light_copy may be empty or decline a picture; then the file's own bytes go in.
        auto const picture = files::inside(book_folder, file.parent_path() / name);
        if (auto light = picture && light_copy ? light_copy(*picture) : std::nullopt)
            return light;
        auto bytes = picture ? files::read(*picture) : files::read({});
        return bytes ? std::optional(*std::move(bytes)) : std::nullopt;
    }));
    return svg::write(*root);
}

void side_by_side(std::size_t count, std::function<void(std::size_t)> const& work)
{
    constexpr std::size_t most_at_a_time = 4;
    std::atomic<std::size_t> next = 0;
    // Each of up to four loops takes the next free number, so a slow item holds up only its own
    // loop. work runs on several threads at once and has to allow that.
    tbb::parallel_for(std::size_t { 0 }, std::min(count, most_at_a_time), std::size_t { 1 }, [&](std::size_t) {
        for (auto i = next++; i < count; i = next++)
            work(i);
    });
}

Result<NewSources> make_copies(std::span<std::string const> sources, Path const& book_folder, Path const& folder, MakeCopy const& make_copy)
{
    std::vector<Result<Copy>> copies(sources.size());
    std::atomic<std::size_t> failed_at = sources.size();
    side_by_side(sources.size(), [&](std::size_t i) {
        // Items behind a known failure are skipped, those before it still run. So the loop below
        // meets the earliest failure first and returns the same one whatever the timing.
        if (i > failed_at)
            return;
        // Numbered folders keep two pictures with the same file name from overwriting each other.
        copies[i] = make_copy(printed_file(book_folder, sources[i]), folder / std::to_string(i + 1));
        if (!copies[i])
            failed_at = i;
    });

    NewSources new_sources;
    for (std::size_t i = 0; i < sources.size(); ++i) {
        // Without a copy the source gets no entry, and point_at_copies leaves it alone.
        if (auto const copy = TRY(std::move(copies[i])))
            new_sources[sources[i]] = copy->string();
    }
    return new_sources;
}

void point_at_copies(ir::Book& book, NewSources const& copies)
{
    for (auto& section : book.sections) {
        if (section.image && copies.contains(*section.image))
            section.image = copies.at(*section.image);
        ir::rewrite_picture_sources(section.blocks, copies);
    }
}

Result<Copy> store_copy(Path const& picture, Path const& folder, std::string_view ending, std::string_view bytes)
{
    // Only the last extension is replaced: “map.epub.svg” with the ending “.svg” keeps its name.
    auto const copy = folder / (picture.stem() += ending);
    TRY(in_context("making " + folder.string(), files::create_dir_all(folder)));
    TRY(in_context("writing " + copy.string(), files::write(copy, bytes)));
    return files::canonicalize(copy).value_or(copy); // a book would look for a relative one in its own folder
}

Result<Copy> self_contained_copy(Path const& picture, Path const& folder, Path const& book_folder, std::string_view language)
{
    auto const text = is_drawing(picture) ? files::read(picture) : Result<std::string>();
    // Asking first avoids a copy equal to the original. A drawing that cannot be read gives no
    // copy rather than an error.
    if (!text || (!svg::links_to_pictures(*text) && !svg::has_languages(*text)))
        return std::nullopt;
    return store_copy(picture, folder, ".svg", TRY(in_context("reading " + picture.string(), self_contained(*text, picture, book_folder, language))));
}

}
