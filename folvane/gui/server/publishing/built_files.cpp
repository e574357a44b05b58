/*
 * Tells which files in the output folder the book has built and whether they still match it, and
 * hands them out for download. Both the list and the download rely on own_file, which goes by the
 * names that the book would give its files today and by the record in the file's own folder.
 * list_exports compares each entry of the record with what a build would be made from now, and
 * get_built turns the outcome into an answer.
 */
#include "folvane/gui/server/publishing/built_files.hpp"

#include "base/files.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/printing/cover.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

using formats::Format;

using PresentNames = std::map<std::string, Format>; // what the book's files would be called today, each with its format

PresentNames present_names(project::Project const& project, std::string_view title)
{
    // The cover goes in first, and emplace leaves a name that is already there, so no later format
    // can take the cover's name.
    PresentNames names { { formats::built_file_name(title, Format::Cover), Format::Cover } };
    auto const stores = project::known_stores(project);
    for (auto const& row : formats::all()) {
        names.emplace(formats::built_file_name(title, row.format), row.format);
        for (auto const& store : stores)
            names.emplace(formats::built_file_name(title, row.format, store.key), row.format);
    }
    return names;
}

struct OwnFile {
    Path file;
    Format format;
    std::string made_from; // its entry in the record, or empty
    // False when only the record knows the file, for example after the title has changed.
    bool has_present_name;
};

// None for all that the book did not build. The record is that of the file's own folder.
std::optional<OwnFile> own_file(Path const& file, project::Project const& project, Path const& output, Json const& record, PresentNames const& names)
{
    auto const name = file.filename().string();
    auto const* type = formats::type_of(file);
    auto const present = names.find(name);
    auto const entry = record.find(name);
    // A fitting name is not enough: the file must also be of a known type, lie inside the output
    // folder, be a file and be one that the project may replace.
    if (!type || (present == names.end() && entry == record.end()) || !files::inside(output, file) || !files::is_file(file) || !project::may_replace(project.root, file))
        return std::nullopt;

    // A missing entry, or one that is not text, leaves this empty. The file still belongs to the
    // book by its name, but nothing tells what it was made from.
    auto const made_from = entry != record.end() && entry->is_string() ? entry->get<std::string>() : "";
    // A name of today settles the format, so no guess from the ending is needed.
    if (present != names.end())
        return OwnFile { file, present->second, made_from, true };
    // The book may have been called “Deep Cover”. Only a cover's entry has a paper behind its fingerprint.
    auto const is_cover = name.ends_with("-cover.pdf") && made_from.contains('-');
    // Without a name of today, both signs are needed. "deep-cover.pdf" with the entry "12ab" keeps
    // the format of its type; with "12ab-x" it is a cover.
    return OwnFile { file, is_cover ? Format::Cover : type->format, made_from, false };
}

// A folder that cannot be read counts as empty.
std::vector<Path> entries_of(Path const& folder) { return files::read_dir(folder).value_or(std::vector<Path> {}); }

std::vector<OwnFile> own_files(project::Project const& project, Path const& output, PresentNames const& names)
{
    // The output folder and the folders directly in it, no deeper. Hidden folders are passed over,
    // and so are links, which could lead out of the output folder.
    std::vector folders { output };
    for (auto const& entry : entries_of(output))
        if (!entry.filename().string().starts_with('.') && files::is_dir(entry) && !files::is_link(entry))
            folders.push_back(entry);

    std::vector<OwnFile> found;
    for (auto const& folder : folders) {
        auto const record = build_records::read_made_record(folder);
        for (auto const& entry : entries_of(folder))
            if (auto own = own_file(entry, project, output, record, names))
                found.push_back(*std::move(own));
    }
    return found;
}

// No export could ever bring the files of an earlier title up to date.
void drop_superseded(std::vector<OwnFile>& found)
{
    // Gathered in a pass of its own, since the new file may come after the old one in the list.
    // With Old.epub, Old.pdf and New.epub, where New is the title of today, Old.epub goes and
    // Old.pdf stays, because no PDF has taken its place.
    std::set<Format> made_anew;
    for (auto const& own : found)
        if (own.has_present_name)
            made_anew.insert(own.format);
    std::erase_if(found, [&](OwnFile const& own) { return !own.has_present_name && made_anew.contains(own.format); });
}

// Only a cover's text also depends on the project; for the other formats the book and the design
// are enough. list_exports compares it with the entry in the record, so it has to be formed the
// same way as that entry.
std::string record_text(Format format, project::Project const& project, ir::Book const& book, Design const& design)
{
    if (format == Format::Cover)
        return cover::made_key(project, book, design);
    return build_records::made_fingerprint(format, book, design);
}

Json file_view(ExportedFile const& exported, Path const& book_folder)
{
    using namespace std::chrono;
    auto const format = formats::row_of(exported.format).name;
    // When the time cannot be read, the epoch stands in and "made" becomes 0. Earlier times are
    // raised to 0 too.
    auto const modified = files::modified(exported.file).value_or(sys_time<nanoseconds> {});
    return {
        { "bytes", exported.bytes },
        { "download", exported.download },
        { "format", format },
        { "kind", format },
        { "made", std::max<std::int64_t>(floor<seconds>(modified).time_since_epoch().count(), 0) },
        { "name", exported.file.filename().string() },
        { "path", shown_path(book_folder, exported.file) },
        { "stale", exported.stale },
    };
}

}

bool Exports::stale() const
{
    return std::ranges::any_of(files, [](ExportedFile const& file) { return file.stale && file.format != Format::Cover; });
}

bool Exports::has(Format format) const { return std::ranges::count(files, format, &ExportedFile::format) > 0; }

// Passes over covers just as stale() does, so the two agree. A part that several files name is
// listed once, where it first came up.
std::vector<std::string> Exports::changed() const
{
    std::vector<std::string> all;
    for (auto const& file : files)
        if (file.stale && file.format != Format::Cover)
            for (auto const& part : file.changed)
                if (std::ranges::count(all, part) == 0)
                    all.push_back(part);
    return all;
}

// Points into `files`, so it holds only as long as this object lives and the list is not changed.
ExportedFile const* Exports::find(std::string_view download) const
{
    auto const found = std::ranges::find(files, download, &ExportedFile::download);
    return found == files.end() ? nullptr : &*found;
}

Exports list_exports(project::Project const& project, ir::Book const& book, Design const& designed)
{
    // Without an output folder nothing can have been built, so all the usual exports are missing.
    auto const output = project::real_output_folder(project);
    if (!output)
        return { .missing = formats::usual_exports(project) };
    auto found = own_files(project, *output, present_names(project, book.meta.title));
    drop_superseded(found);
    auto const design = printer::design_for_press(project, designed); // which the exports are made with

    Exports exports;
    // Files of one format, such as the ebooks for several stores, share the same text, so it is
    // worked out once per format. An empty string means that this has not happened yet.
    std::map<Format, std::string> text_now;
    for (auto const& own : found) {
        auto& text = text_now[own.format];
        if (text.empty())
            text = record_text(own.format, project, book, design);
        auto const download = own.file.lexically_relative(*output).generic_string();
        // The reference is good only until the next emplace_back, which may move the elements.
        // Sorting therefore waits until after the loop.
        auto& exported = exports.files.emplace_back(own.file, download, own.format, files::size(own.file).value_or(0), own.made_from != text);
        // What has changed is only looked up for stale files, and not for covers. The record is
        // the one beside the file, which may be in a subfolder.
        if (exported.stale && own.format != Format::Cover)
            exported.changed = build_records::changed_since(build_records::read_made_record(own.file.parent_path()), own.file.filename().string(),
                build_records::made_from(own.format, book, design));
    }
    // A usual export whose name no format answers to is left out, not reported as missing.
    for (auto const& name : formats::usual_exports(project))
        if (auto const* row = formats::find_exported(name); row && !exports.has(row->format))
            exports.missing.push_back(name);
    std::ranges::sort(exports.files, {}, &ExportedFile::download);
    return exports;
}

Result<Json> get_built(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));

    auto const exports = list_exports(project, *book, design);
    auto listed = Json::array();
    for (auto const& exported : exports.files)
        listed.push_back(file_view(exported, project.root));
    auto stores = Json::array(); // without other titles, all of them would get the same ebook
    for (auto const& [key, name, review, buy] : project::also_by(project).empty() ? std::vector<project::StoreEntry> {} : project::known_stores(project))
        stores.push_back({ { "key", key }, { "name", name } });
    return Json {
        { "any", !exports.files.empty() },
        { "changed", exports.changed() },
        { "files", std::move(listed) },
        { "missing", exports.missing },
        { "stale", exports.stale() },
        { "stores", std::move(stores) },
    };
}

// The book file says where the output folder is, and may say "/": so only what the book has built is handed out.
Result<BuiltFile> download_built(BookContext& context, std::string_view path)
{
    // One answer for several refusals, which does not tell the caller which check failed.
    auto const not_ours = fail("that is not a file this book built");
    auto const project = TRY(open_project(context));
    if (!files::is_dir(project::output_folder(project)))
        return fail("nothing has been built yet");
    Path const asked(path);
    auto const output = project::real_output_folder(project);
    // The count goes over the parts of the path, not its letters: "a/../b.pdf" is refused, while
    // "a..b.pdf" passes.
    if (!output || asked.is_absolute() || std::ranges::count(asked, Path("..")) > 0)
        return not_ours;
    if (!files::exists(*output / asked))
        return fail("there is no such file yet");

    auto const file = files::inside(*output, asked);
    if (!file)
        return not_ours;
    auto const book = TRY(current_book(context, project));
    // drop_superseded is not applied here, so a file of an earlier title can still be fetched when
    // the list no longer shows it.
    if (!own_file(*file, project, *output, build_records::read_made_record(file->parent_path()), present_names(project, book->meta.title)))
        return not_ours;
    auto bytes = TRY(in_context("reading " + file->string(), files::read(*file)));
    // type_of cannot be null here, since own_file has already turned away files without a known
    // type.
    return BuiltFile { std::move(bytes), asked.filename().string(), std::string(formats::type_of(*file)->content_type) };
}

}
