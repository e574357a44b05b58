#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/import/markdown.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

Result<Path> text_manuscript_path(BookContext const& context, std::string_view path)
{
    auto const file = TRY(manuscript_path(context, path));
    if (!is_text_manuscript(file))
        return fail("only text manuscripts can be edited here");
    return file;
}

Result<std::string> bytes_of(Path const& file) { return in_context("reading " + file.string(), files::read(file)); }
std::string revision_of(std::string_view bytes) { return hex_16(fnv1a_64(bytes)); }

Result<Json> conflict(Path const& file, std::string_view path)
{
    auto const theirs = TRY(bytes_of(file));
    return Json {
        { "conflict", true },
        { "message", std::string(path) + " changed on disk while you were writing. Nothing has been saved." },
        { "path", path },
        { "revision", revision_of(theirs) },
        { "theirs", valid_utf8(theirs) },
    };
}

Json saved(std::string_view path, std::string_view text)
{
    return { { "bytes", text.size() }, { "revision", revision_of(text) }, { "saved", path } };
}

Error in_file(Error error, std::string_view path)
{
    if (error.place)
        error.place->file = path;
    return error;
}

// Expects `editing` to be held. What the author types lands in a text of theirs, or not at all.
// Without a revision any text may be replaced, but not one that can't be read: that is never an empty one.
Result<Json> save_into(BookContext& context, Path const& file, std::string_view path, Json const& sent, std::string_view revision = {})
{
    auto const old_bytes = TRY(bytes_of(file));
    if (!revision.empty() && revision != revision_of(old_bytes))
        return conflict(file, path);
    auto const blocks = TRY(in_context("the editor sent content this build does not understand", ir::read_blocks(sent)));
    auto const old_text = valid_utf8(old_bytes);
    auto const written = chapter::chapter_text(old_text, blocks);
    if (!written)
        return fail(in_file(written.error(), path));
    auto const& text = *written;
    if (trim(text).empty() && !trim(old_text).empty())
        return fail("that would have emptied " + std::string(path)
            + ", and nothing was sent to put in its place. Nothing was written. Delete the file itself if you mean to remove the chapter.");
    if (text == old_bytes)
        return saved(path, text);
    if (bytes_of(file) != old_bytes) // another program was quicker
        return conflict(file, path);
    TRY(in_context("writing " + file.string(), files::write(file, text)));
    forget_loaded(context);
    return saved(path, text);
}

// The chapter was taken away or renamed while its words were open. They come back at its old place, if the book
// still looks for chapters there.
Result<Json> save_missing(BookContext& context, std::string_view path, Json const& sent, Error refusal)
{
    auto const file = (context.folder / path).lexically_normal();
    if (path.empty() || !files::inside(context.folder, file) || !files::is_dir(file.parent_path()) || files::exists(file) || !is_text_manuscript(file))
        return fail(std::move(refusal));
    TRY(in_context("writing " + file.string(), files::write(file, "")));
    auto const found = manuscript_path(context, path);
    auto answer = found ? save_into(context, file, path, sent) : Result<Json>(fail(found.error()));
    if (!answer)
        (void)files::remove_file(file);
    return answer;
}

}

Result<Json> get_blocks(BookContext& context, std::string_view path)
{
    auto const file = TRY(manuscript_path(context, path));
    if (!is_text_manuscript(file))
        return Json { { "blocks", Json::array() }, { "editable", false }, { "path", path }, { "reason", dotted_extension(file) + " is imported, not edited here" } };
    auto const text = TRY(in_context("reading " + file.string(), files::read_to_string(file)));
    return Json {
        { "blocks", ir::blocks_to_value(import::markdown::read(text)) },
        { "editable", true },
        { "path", path },
        { "revision", revision_of(text) },
    };
}

Result<Json> save_blocks(BookContext& context, std::string_view path, Json const& blocks, std::optional<std::string> const& revision)
{
    std::lock_guard const lock(context.editing);
    auto const file = TRY(text_manuscript_path(context, path));
    return save_into(context, file, path, blocks, revision.value_or(""));
}

Result<Json> keep_mine(BookContext& context, std::string_view path, Json const& blocks)
{
    std::lock_guard const lock(context.editing);
    auto const file = text_manuscript_path(context, path);
    return file ? save_into(context, *file, path, blocks) : save_missing(context, path, blocks, file.error());
}

Result<Json> save_file(BookContext& context, std::string_view path, std::optional<std::string> const& content)
{
    if (!content)
        return fail("There is no text to write into " + std::string(path) + ".");
    std::lock_guard const lock(context.editing);
    auto const file = TRY(text_manuscript_path(context, path));
    TRY(in_context("writing " + file.string(), files::write(file, *content)));
    forget_loaded(context);
    return Json { { "bytes", content->size() }, { "saved", path } };
}

}
