/*
 * Gathers a book's state into one JSON object. get_state opens the project, takes the current book
 * with its manuscript files from it, and lets the small view functions shape the sections, the
 * cover and the details. A project, book or set of details that can't be read ends the call with
 * an error, while an optional part that is missing becomes null.
 */
#include "folvane/gui/server/state.hpp"
#include "folvane/book_length.hpp"

#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/current_book.hpp"
#include "folvane/gui/server/one_cover.hpp"
#include "folvane/gui/server/or_null.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/release/check.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <sys/stat.h>

namespace folvane::gui::server {

namespace {

// How a section without a title begins, so that the author knows it again.
std::string opening_words(ir::Section const& section)
{
    // A paragraph of twelve words gives the first nine and an ellipsis; one of exactly nine is
    // given whole, without it.
    constexpr std::size_t enough = 9;
    for (auto const& block : section.blocks) {
        auto const* para = std::get_if<ir::Para>(&block.kind);
        // A block that is no paragraph gets empty text, so it is passed over just like a blank
        // paragraph, and the search goes on to the next block.
        auto const text = para ? ir::plain_text(para->c) : std::string();
        auto const words = words_of(text);
        if (words.empty())
            continue;
        std::vector<std::string> const first(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(enough, words.size())));
        return join(first, " ") + (words.size() > enough ? "…" : "");
    }
    // No block had any words. The empty text differs from the null that section_view gives when
    // there is a title.
    return {};
}

Json section_view(ir::Section const& section, std::uint64_t words)
{
    return {
        { "id", section.id },
        { "kind", section.kind.name() },
        { "number", or_null(section.number) },
        { "opening", section.title ? Json(nullptr) : Json(opening_words(section)) },
        { "source", or_null(section.source) },
        { "title", or_null(section.title) },
        { "words", words },
    };
}

// A copy of the folder has another one.
std::string folder_number(std::filesystem::path const& folder)
{
    struct stat about { };
    // The inode number stays the same when the folder is renamed within its file system. It is
    // sent as text because a script's numbers are exact only up to 2^53. If the folder can't be
    // read, the text is empty.
    return ::stat(folder.c_str(), &about) == 0 ? std::to_string(about.st_ino) : "";
}

Json cover_view(std::string const& cover)
{
    std::filesystem::path const path(cover);
    // A cover that is named but can't be measured still gets a view, with null for width and
    // height.
    auto const size = upright_size(path);
    return {
        { "exists", files::is_file(path) },
        { "height", size ? Json(size->height) : Json(nullptr) },
        { "path", path.has_filename() ? Json(path.filename().string()) : Json(nullptr) },
        { "width", size ? Json(size->width) : Json(nullptr) },
    };
}

Json printed_cover_view(std::optional<PrintedCover> const& printed)
{
    return printed ? Json { { "path", printed->picture }, { "same", printed->is_ebooks } } : Json(nullptr);
}

// The details as the book has them, but the cover and the titles as their author wrote them.
Result<Json> meta_view(ir::Metadata const& meta, project::Project const& project)
{
    // A book made of nothing but these details is written out and parsed again, so they take the
    // same form as in a whole book, without its sections being converted.
    auto view = TRY(parse_json(ir::book_to_json({ meta })))["meta"];
    auto const* details = toml_member<TomlTable>(project.config, "book");
    auto const* cover = details ? toml_member<std::string>(*details, "cover") : nullptr;
    // The cover is replaced in any case, by null if the config names none. The titles below are
    // replaced only where the config holds them as text; otherwise the book's own value stays.
    view["cover"] = cover ? Json(*cover) : Json(nullptr);
    for (auto const* key : { "title", "subtitle", "series" }) // they are edited as they were typed
        if (auto const* typed = details ? toml_member<std::string>(*details, key) : nullptr)
            view[key] = *typed;
    return view;
}

}

Result<Json> get_state(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const [book, manuscript] = TRY(current_book_with_files(context, project));

    auto files = Json::array();
    // Paths are given from the project's root and with forward slashes on any platform.
    for (auto const& file : manuscript)
        files.push_back(file.lexically_relative(project.root).generic_string());

    auto sections = Json::array();
    std::uint64_t words = 0;
    for (auto const& section : book->sections) {
        auto const section_words = ir::count_words(section.blocks);
        sections.push_back(section_view(section, section_words));
        // The section shows its own words either way, but only some sections add to the total. If
        // one of 300 words doesn't count and one of 1000 does, the total is 1000.
        if (counts_for_length(section))
            words += section_words;
    }

    auto device_views = Json::array();
    // Bound by position, so the order of the fields in preview_devices matters.
    for (auto const& [id, label, width, height] : render::epub::preview_devices)
        device_views.push_back({ { "h", height }, { "id", id }, { "label", label }, { "w", width } });

    auto meta = TRY(meta_view(book->meta, project));
    // "chapters" counts sections of that one kind, so it can be less than the length of
    // "sections". A null "cover" means that none is set; one whose file is gone has a view with
    // "exists" false.
    return Json {
        { "book_file", project.book_file.filename().string() },
        { "chapters", std::ranges::count(book->sections, ir::SectionKind::Chapter, &ir::Section::kind) },
        { "cover", book->meta.cover ? cover_view(*book->meta.cover) : Json(nullptr) },
        { "devices", std::move(device_views) },
        { "files", std::move(files) },
        { "folder", folder_number(project.root) },
        { "meta", std::move(meta) },
        { "ordered", project::has_build_order(project) },
        { "place", "desktop" },
        { "printed_cover", printed_cover_view(printed_cover(project, book->meta)) },
        { "root", project.root.string() },
        { "sections", std::move(sections) },
        { "theme", project::theme_name(project) },
        { "themes", theme::builtin_names() },
        { "words", words },
    };
}

}
