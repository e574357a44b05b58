// How the manuscript was read: what was guessed in its Word documents, and what typography has tidied.
#include "folvane/gui/server/editing.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing/guess_sentences.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/release/check.hpp"
#include "folvane/versions/diff.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// Handed by reference through the helpers below, which add to it file by file. What no helper
// fills stays empty, and "from" stays null unless a starting document was read.
struct Reading {
    import::docx::ImportReport report = {};
    std::size_t suggestions = 0;
    Json typography = Json::array();
    Json from = nullptr;
    Json notes = Json::array(); // sentences that no guess is behind
};

// Typography adds and removes no paragraph, so each is compared with the one at its place.
std::size_t paragraphs_tidied(ir::Blocks blocks, import::typography::Typography typography)
{
    // The blocks are the function's own copy, so tidying them changes no chapter. Texts are taken
    // before and after and compared by index: if the second of three paragraphs gets other
    // quotation marks, the count is 1, however many marks changed in it.
    std::vector<std::string> typed, tidied;
    diff::paragraph_texts(blocks, typed);
    import::typography::apply_to_blocks(blocks, typography);
    diff::paragraph_texts(blocks, tidied);
    std::size_t count = 0;
    for (std::size_t i = 0; i < std::min(typed.size(), tidied.size()); ++i)
        if (typed[i] != tidied[i])
            ++count;
    return count;
}

// Gives the blocks of one chapter. Only a Word document also adds to the suggestions and the
// report; a text chapter leaves the reading as it was.
Result<ir::Blocks> read_chapter(project::Project const& project, Path const& file, Reading& reading)
{
    if (!project::is_word_document(file))
        return project::import_manuscript_file(project, file);
    auto document = TRY(project::read_word_document(project, file));
    reading.suggestions += document.suggestions.size();
    merge_import_report(reading.report, std::move(document.report));
    return std::move(document.blocks);
}

// The picture came with the document, or the author has put it into the book since.
bool has_picture(project::Project const& project, std::string const& source)
{
    auto const name = project::picture_file_name(source);
    // Only the file name counts, so a picture is found in whichever of the known folders it lies,
    // whatever path the document gave for it.
    return std::ranges::any_of(project::picture_folder_names, [&](auto folder) { return files::exists(project.root / folder / name); });
}

Result<void> read_starting_document(project::Project const& project, Reading& reading)
{
    // A book without a starting document, or whose document has since been removed, is no failure:
    // the reading stays as it is and "from" stays null.
    auto const kept = check::import_from(project);
    if (!kept || !files::is_file(*kept))
        return {};
    // A file name may hold bytes that are not UTF-8, and nlohmann::json by default throws when it
    // writes such a string out. The name goes into the notes and "from", so it is made valid
    // first.
    auto const name = valid_utf8(kept->filename().string());
    auto const bytes = TRY(in_context("reading " + name, files::read(*kept)));
    auto const meta = TRY(project::read_metadata(project));
    auto source = TRY(project::import_source(name, bytes, { project::import_settings(project), { .title = meta.title, .author = meta.author } }));

    if (!source.is_encoding_sure)
        reading.notes.push_back(name + " does not say how its letters are encoded, so some of them may be wrong. Save it as UTF-8 and start the book again if they are.");
    // Pictures that are in the book by now are dropped before the sentence is made, so it names
    // just those still missing, and there is no sentence if none are.
    std::erase_if(source.missing_pictures, [&](auto const& picture) { return has_picture(project, picture); });
    if (auto const& missing = source.missing_pictures; !missing.empty())
        reading.notes.push_back("These pictures did not come with " + name + ": " + join(missing, ", ") + ". Put them into the book’s folder, beside the chapters.");
    if (auto doubt = doubt_about_chapters(source.sections, name, project::import_settings(project)))
        reading.notes.push_back(*std::move(doubt));
    // Assigned, not merged: read_again comes here only for a book without a Word chapter, and
    // before this only Word chapters put anything into the report.
    reading.report = std::move(source.report);
    reading.from = name;
    return {};
}

// Reads every manuscript file afresh and writes nothing. One chapter that can't be read fails the
// whole report, so the page never gets counts from half a book.
Result<Reading> read_again(project::Project const& project)
{
    Reading reading;
    auto const typography = import::typography::settings(project.config);
    auto const files = TRY(project::manuscript_files(project));
    for (auto const& file : files) {
        auto blocks = TRY(read_chapter(project, file, reading));
        // The count is also the condition: a file in which typography changes nothing gets no
        // entry.
        if (auto const paragraphs = paragraphs_tidied(std::move(blocks), typography))
            reading.typography.push_back({ { "file", valid_utf8(file.filename().string()) }, { "paragraphs", paragraphs } });
    }
    // With a Word chapter in the manuscript the guesses come from the chapters themselves. Only
    // without one is the kept starting document read for them.
    if (!check::has_word_chapter(project))
        TRY(read_starting_document(project, reading));
    return reading;
}

}

Result<Json> get_import(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const reading = TRY(read_again(project));
    auto const& report = reading.report;

    auto guesses = Json::array(), refused = Json::array();
    for (auto const& [guess, said] : import_guesses_report(report))
        guesses.push_back({ { "switch", guess }, { "said", said } });
    // Each key is paired with a pointer to its member in the settings, so this lists the switches
    // that are off without naming any of them here.
    for (auto const& [key, guess] : import::docx::guess_keys)
        if (!(project::import_settings(project).*guess))
            refused.push_back(key);

    // These counts keep the report from being called empty when there is no guess, refusal,
    // typography or note. A book with two images and nothing else still gives "empty" as false.
    auto const has_counts = report.indents_typed > 0 || report.images > 0 || reading.suggestions > 0;
    Json answer {
        { "empty", guesses.empty() && refused.empty() && reading.typography.empty() && reading.notes.empty() && !has_counts },
        { "headings_recovered", report.headings },
        { "lines_alone", report.lines_alone },
        { "sections_named", report.named_sections },
        { "lists_rebuilt", report.typed_lists },
        { "indents_typed", report.indents_typed },
        { "images", report.images },
        { "guesses", guesses },
        { "refused", refused },
        { "from", reading.from },
        { "suggestions", reading.suggestions },
        { "typography", reading.typography },
    };
    // The key is left out when there are no notes, so the page must take its absence for none.
    if (!reading.notes.empty())
        answer["notes"] = reading.notes;
    return answer;
}

}
