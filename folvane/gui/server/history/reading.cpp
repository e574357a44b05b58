// The requests that read a book's history. None changes the folder or the repository.
#include "folvane/gui/server/history.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/book_length.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/or_null.hpp"
#include "folvane/gui/server/review.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/versions/book_at_version.hpp"
#include "folvane/versions/diff.hpp"
#include "folvane/versions/pass.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

Json version_to_json(vcs::VersionEntry const& version)
{
    return {
        { "id", version.id },
        { "short", vcs::short_id(version.id) },
        { "message", version.message },
        { "time", version.time },
        { "parent", or_null(version.parent) },
    };
}

Json versions_to_json(std::vector<vcs::VersionEntry> const& versions)
{
    auto list = Json::array();
    std::ranges::transform(versions, std::back_inserter(list), version_to_json);
    return list;
}

// Without a version: as the folder holds it now.
Result<ir::Book> materialise_version(BookContext const& context, vcs::Repo const& repo, std::string_view version = {})
{
    if (!version.empty())
        return book_at_version(repo, context.folder / context.book_file.filename(), version, Reading::WholeBook);
    // get_diff passes an empty version when `to` is missing, and so compares with writing that is
    // not yet recorded.
    auto project = TRY(open_project(context));
    return book_as_it_stands(std::move(project), Reading::WholeBook);
}

// Its length is what the window says of a book: without the pages that the program writes.
diff::Delta compare(ir::Book const& before, ir::Book const& after)
{
    // With sections of 900 and 12 words, the second not counting for length, this gives 900.
    auto const words_in = [](ir::Book const& book) {
        std::uint64_t words = 0;
        for (auto const& section : book.sections)
            words += counts_for_length(section) ? ir::count_words(section.blocks) : 0;
        return words;
    };
    auto delta = diff::delta(before, after);
    delta.words_before = words_in(before);
    delta.words_after = words_in(after);
    return delta;
}

// What is shown of a version: its running text, untrimmed. A comparison sees more (diff::paragraph_texts).
void section_paragraphs(ir::Blocks const& blocks, Json& texts)
{
    // Flattens nesting in reading order: a quote gives its own paragraphs and then its
    // attribution, a verse one text for a line, a list the texts of its items. Two items of one
    // paragraph each become two texts, with no trace of the list. Blocks of other kinds add
    // nothing.
    for (auto const& block : blocks) {
        if (auto const* para = std::get_if<ir::Para>(&block.kind)) {
            texts.push_back(ir::plain_text(para->c));
        } else if (auto const* quote = std::get_if<ir::BlockQuote>(&block.kind)) {
            section_paragraphs(quote->blocks, texts);
            if (quote->attribution)
                texts.push_back(ir::plain_text(*quote->attribution));
        } else if (auto const* verse = std::get_if<ir::Verse>(&block.kind)) {
            for (auto const& line : verse->lines)
                texts.push_back(ir::plain_text(line));
        } else if (auto const* list = std::get_if<ir::List>(&block.kind)) {
            for (auto const& item : list->items)
                section_paragraphs(item, texts);
        }
    }
}

// `words` is counted over all blocks, so it need not match the paragraphs shown, and it is given
// even for sections that compare() leaves out of its totals.
Json section_to_json(ir::Section const& section)
{
    auto paragraphs = Json::array();
    section_paragraphs(section.blocks, paragraphs);
    return {
        { "title", or_null(section.title) },
        { "kind", section.kind.name() },
        { "source", or_null(section.source) },
        { "words", ir::count_words(section.blocks) },
        { "paragraphs", std::move(paragraphs) },
    };
}

// Where the open passes stand, and the one of them that most needs the author.
Json passes_to_json(Path const& book_folder, vcs::Repo const& repo)
{
    std::vector<Json> stages;
    // Failing to list the passes reads as none being open, so the history can still be shown.
    for (auto const& name : pass::open_passes(repo).value_or(pass::Texts {}))
        stages.push_back(pass_stages(book_folder, repo, name));
    auto const urgency = [](Json const& stage) {
        auto const& name = stage["name"];
        return name == "read-in" ? 2 : name == "waiting" ? 1
                                                         : 0;
    };
    // max_element gives the first of equals: of "waiting", "read-in" and "read-in" the second
    // stage is taken. With no pass open, pass_stages is asked without a name, so that `stage` is
    // filled all the same.
    auto const stage = stages.empty() ? pass_stages(book_folder, repo, std::nullopt) : *std::ranges::max_element(stages, {}, urgency);
    return { { "stages", stages }, { "stage", stage }, { "pass", stage.value("pass", Json()) } };
}

std::vector<std::string> lines_of_this_book(vcs::Repo const& repo)
{
    // A failure gives an empty list. Lines are taken out only when they are another book's passes;
    // the others stay.
    auto lines = vcs::lines_of_work(repo).value_or(std::vector<std::string> {});
    std::erase_if(lines, [&](std::string const& line) { return pass::is_pass_of_another_book(repo, line); });
    return lines;
}

Result<std::string> current_version_id(vcs::Repo const& repo)
{
    auto const current = TRY(vcs::head_version(repo));
    if (!current)
        return fail("No versions recorded yet, so there is nothing to compare against.");
    return current->id;
}

}

Result<Json> get_history(BookContext& context, std::uint64_t limit)
{
    // Comes before opening: the page then gets the folder as `elsewhere`, which tells this case
    // from a book that has no history at all.
    if (auto const folder = vcs::history_elsewhere(context.folder))
        return Json { { "tracked", false }, { "elsewhere", folder->string() }, { "versions", Json::array() } };
    auto const repo = TRY(vcs::open_repository(context.folder));
    if (!repo)
        return Json { { "tracked", false }, { "versions", Json::array() } };
    auto const versions = TRY(vcs::versions(*repo, limit));

    // From here on the passes, lines, unrecorded writing and large files fall back to none or
    // false when they cannot be read. Only a failure to list the versions, above, refuses the
    // request.
    auto answer = passes_to_json(context.folder, *repo);
    answer["tracked"] = true;
    answer["versions"] = versions_to_json(versions);
    answer["branch"] = or_null(vcs::current_line(*repo));
    answer["branches"] = lines_of_this_book(*repo);
    answer["unrecorded"] = vcs::has_unrecorded_writing(*repo).value_or(false);
    if (!vcs::knows_the_author(*repo))
        answer["author_unknown"] = true;
    for (auto const& name : vcs::files_too_large(*repo).value_or(std::vector<Path> {}))
        answer["too_large"].push_back(valid_utf8(name.generic_string()));
    return answer;
}

Result<Json> get_version(BookContext& context, std::string_view revision)
{
    if (trim(revision).empty())
        return fail("say which version");
    auto const repo = TRY(open_history(context));
    auto const book = TRY(materialise_version(context, repo, revision));
    auto const entry = TRY(vcs::version_entry(repo, revision));

    Json answer { { "rev", revision }, { "title", book.meta.title }, { "sections", Json::array() } };
    std::ranges::transform(book.sections, std::back_inserter(answer["sections"]), section_to_json);
    // These members are there from the start as null, so that the answer has the same shape when
    // it returns early.
    for (auto const* member : { "short", "message", "time", "parent", "delta" })
        answer[member] = nullptr;

    // Only of those that the list of versions shows is more said.
    if (!entry.id.starts_with(revision) || vcs::shared_version(repo, "HEAD", entry.id) != entry.id)
        return answer;
    // Reached only when the request gave the id or its beginning, not a name such as "HEAD", and
    // the version is its own shared version with HEAD, which means that the current line contains
    // it. The update fills the members set to null above, all but `delta`.
    answer.update(version_to_json(entry));
    answer.erase("id");
    answer["rev"] = entry.id;
    // A version that mended a broken book file can be read, though the one before it cannot.
    if (auto const before = entry.parent ? materialise_version(context, repo, *entry.parent) : fail("it is the first"))
        answer["delta"] = diff::delta_to_json(compare(*before, book));
    // `delta` is still null for a first version and for one whose parent cannot be read.
    return answer;
}

Result<Json> get_diff(BookContext& context, std::optional<std::string> const& from, std::optional<std::string> const& to, std::optional<std::string> const& source)
{
    auto const repo = TRY(open_history(context));
    // An empty `from` counts as none and stands for the latest version. The id found goes into the
    // answer, so the page learns what was compared.
    auto const earlier = TRY(from && !from->empty() ? Result<std::string>(*from) : current_version_id(repo));
    auto before = TRY(materialise_version(context, repo, earlier));
    auto after = TRY(materialise_version(context, repo, to.value_or("")));
    // Done before comparing, so that changes and word counts cover the one chapter. Sections
    // without a source go as well, since an empty optional differs from the one asked for.
    if (source && !source->empty())
        for (auto* book : { &before, &after })
            std::erase_if(book->sections, [&](ir::Section const& section) { return section.source != source; });

    auto const delta = compare(before, after);
    return Json {
        { "delta", diff::delta_to_json(delta) },
        { "empty", delta.empty() },
        { "from", earlier },
        { "to", to.value_or("") },
        { "source", source.value_or("") },
    };
}

Result<Json> get_chapter_history(BookContext& context, std::string_view source)
{
    if (trim(source).empty())
        return fail("say which chapter");
    auto const project = TRY(open_project(context));
    auto const chapters = TRY(project::manuscript_files(project));
    // Compared as text relative to the project's root, with forward slashes on every system: for
    // chapters/one.md the page must send exactly "chapters/one.md".
    auto const chapter = std::ranges::find_if(chapters, [&](Path const& file) { return file.lexically_relative(project.root).generic_string() == source; });
    if (chapter == chapters.end())
        return fail(std::string(source) + " is not a file this book is made of");

    // Opened only once the source is known to belong to the book, so a wrong name is reported as
    // such even where no history is kept.
    auto const repo = TRY(open_history(context));
    auto const versions = TRY(vcs::chapter_versions(repo, vcs::place_in_versions(repo, *chapter)));
    return Json { { "source", source }, { "versions", versions_to_json(versions) } };
}

}
