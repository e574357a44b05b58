#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/unreadable.hpp"

#include <algorithm>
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

// The kind that a chapter has in the book that was loaded last, where its neighbours count too.
std::optional<ir::SectionKind> kind_in_book(BookContext& context, Path const& file, ir::Blocks const& blocks)
{
    std::lock_guard const lock(context.loaded.mutex);
    if (!context.loaded.book)
        return std::nullopt;
    auto const source = file.lexically_relative(context.folder).generic_string();
    auto const& sections = context.loaded.book->sections;
    auto section = std::ranges::find(sections, source, [](ir::Section const& section) { return section.source.value_or(""); });
    if (section == sections.end())
        return std::nullopt;
    // The author takes away the title of a part, and the file begins with that of its first chapter.
    auto const next = section + 1;
    auto const* heading = blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind);
    if (heading && next != sections.end() && next->source == source && letters_and_digits(ir::plain_text(heading->c)) == letters_and_digits(next->title.value_or("")))
        section = next;
    return section->kind;
}

// Words or pictures. A scene break, an empty title and an empty table say nothing.
bool says_anything(ir::Blocks const& blocks)
{
    auto says = false;
    ir::visit_blocks(blocks, [&](ir::Block const& block) {
        auto const* code = std::get_if<ir::Code>(&block.kind);
        auto const* messages = std::get_if<ir::Messages>(&block.kind);
        says |= std::holds_alternative<ir::Image>(block.kind) || std::holds_alternative<ir::Plate>(block.kind) || (code && !trim(code->text).empty())
            || (messages && std::ranges::any_of(messages->items, [](ir::Message const& message) { return !message.from.empty(); }));
    });
    ir::visit_inlines(blocks, [&](ir::Inline const& run) {
        auto const* words = std::get_if<ir::Str>(&run.kind);
        says |= std::holds_alternative<ir::InlineImage>(run.kind) || (words && !trim(words->v).empty());
    });
    return says;
}

// Nobody means to take all out of a chapter, whatever its comments and definitions still say. Only a title that stands alone
// may go, to come back in other words, and so may the text that a new book begins with.
bool would_empty(std::string_view old_text, ir::Blocks const& blocks)
{
    if (says_anything(blocks) || trim(old_text).empty() || old_text == carried_file("new_book/01-chapter-one.md"))
        return false;
    auto old_blocks = import::markdown::read(old_text);
    auto const begins_with_title = [](ir::Blocks const& blocks) { return !blocks.empty() && std::holds_alternative<ir::Heading>(blocks.front().kind); };
    if (!begins_with_title(old_blocks) || !begins_with_title(blocks))
        return true;
    old_blocks.erase(old_blocks.begin());
    return says_anything(old_blocks);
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
    chapter::Known const known { &context.earlier_texts[file], [&] { return kind_in_book(context, file, blocks); } };
    auto const written = chapter::chapter_text(old_text, blocks, chapter::Kind::Stays, known);
    if (!written)
        return fail(in_file(written.error(), path));
    auto const& text = *written;
    if (text != old_text && would_empty(old_text, blocks))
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
    auto const read = project::read_chapter_text(file);
    if (!read && files::is_file(file))
        return Json { { "blocks", Json::array() }, { "editable", false }, { "path", path }, { "reason", "This chapter can’t be read. " + read.error().causes.back() } };
    auto const text = TRY(read);
    return Json {
        { "blocks", ir::blocks_to_value(import::markdown::read(text)) },
        { "editable", true },
        { "path", path },
        { "revision", revision_of(text) },
    };
}

Result<Json> save_blocks(BookContext& context, std::string_view path, Json const& blocks, std::optional<std::string> const& revision, NewWords words)
{
    std::lock_guard const lock(context.editing);
    auto const file = TRY(text_manuscript_path(context, path));
    if (words == NewWords::SomePasted)
        for (auto const& [other, texts] : context.earlier_texts)
            context.earlier_texts[file].add(texts);
    if (!revision) // it never was in the editor
        TRY(project::read_chapter_text(file));
    return save_into(context, file, path, blocks, revision.value_or(""));
}

namespace {

// Somebody else's text gives way to the author's, and stays beside it.
Result<void> keep_beside(Path const& file)
{
    auto const bytes = TRY(bytes_of(file));
    auto const today = date_text(now());
    auto beside = file.parent_path() / project::conflicted_name(file.filename().string(), today);
    for (int number = 2; files::exists(beside); ++number)
        beside = file.parent_path() / project::conflicted_name(file.filename().string(), today + " " + std::to_string(number));
    return trim(bytes).empty() ? Result<void> {} : in_context("writing " + beside.string(), files::write(beside, bytes));
}

}

Result<Json> keep_mine(BookContext& context, std::string_view path, Json const& blocks)
{
    std::lock_guard const lock(context.editing);
    auto const file = text_manuscript_path(context, path);
    if (!file)
        return save_missing(context, path, blocks, file.error());
    TRY(keep_beside(*file));
    return save_into(context, *file, path, blocks);
}

Result<Json> save_file(BookContext& context, std::string_view path, std::optional<std::string> const& content)
{
    if (!content)
        return fail("There is no text to write into " + std::string(path) + ".");
    std::lock_guard const lock(context.editing);
    auto const file = TRY(text_manuscript_path(context, path));
    TRY(project::read_chapter_text(file)); // one that can't be read may hold more than was sent
    TRY(in_context("writing " + file.string(), files::write(file, *content)));
    forget_loaded(context);
    return Json { { "bytes", content->size() }, { "saved", path } };
}

}
