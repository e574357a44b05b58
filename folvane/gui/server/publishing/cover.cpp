// The cover for print: measuring it, making it, and declaring one.
#include "folvane/printing/cover.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/one_cover.hpp"
#include "folvane/gui/server/or_null.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/shown_path.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// What one request has loaded, kept together so that measuring and making work from the same
// project, design and book.
struct CoverBook {
    project::Project project;
    Design design;
    std::shared_ptr<ir::Book const> book;

    // Measured each time: a count that was kept may be of other pictures or fonts.
    Result<std::uint64_t> count_pages() const { return TRY(print::render_print_default(*book, design, project.root)).pages; }

    // A mistake in [cover] is told before the book is set.
    Result<cover::CoverSheet> sheet() const
    {
        // The 0 only fills the place of the page count until the next line sets it; no caller gets
        // a sheet that still has it.
        auto sheet = TRY(cover::read_cover_sheet(project, *book, design, 0));
        sheet.pages = TRY(count_pages());
        return sheet;
    }
};

// What print can take as well; else "".
std::string cover_of_the_ebook(CoverBook const& subject)
{
    auto const file = Path(subject.book->meta.cover.value_or("")).lexically_relative(subject.project.root);
    return picture_for_print(subject.project, file.generic_string()).value_or("");
}

// The book is set here as well, only to count its pages, so this view takes as long as that of a
// declared cover. Whether there is a table changes nothing but the wording of `why`.
Result<Json> undeclared_view(CoverBook const& subject, bool has_table)
{
    auto const pages = TRY(subject.count_pages());
    return Json {
        { "declared", false },
        { "front", cover_of_the_ebook(subject) },
        { "pages", pages },
        { "paper", cover::print_spec_of(subject.project, *subject.book, subject.design).paper },
        { "papers", press::cover_papers(subject.project, subject.design) },
        { "why", has_table ? "This book's [cover] names no picture yet." : "This book declares no cover." },
    };
}

// The profile with the id "generic" is the one that counts as not chosen.
Json printer_view(printer::PrinterProfile const& profile)
{
    return {
        { "beyond", or_null(printer::colour_warning(profile)) },
        { "certain", profile.certain },
        { "chosen", profile.id != "generic" },
        { "name", profile.name },
        { "names", printer::profile_names() },
        { "read_on", profile.read_on },
        { "source", profile.source },
    };
}

// Writes nothing. A missing [cover] and one that declares nothing both end in undeclared_view.
// Otherwise the book is set for its page count, and the sizes are worked out from the sheet that
// holds it.
Result<Json> measure_cover(CoverBook const& subject)
{
    auto const* table = toml_member<TomlTable>(subject.project.config, "cover");
    if (!table || !cover::is_declared(*table))
        return undeclared_view(subject, table != nullptr);
    auto const sheet = TRY(subject.sheet());
    auto const size = cover::sheet_size(sheet);
    return Json {
        { "art", std::holds_alternative<cover::WholeSheet>(sheet.art) ? "wrap" : "panels" },
        { "bare_spine", or_null(cover::bare_spine(sheet)) },
        { "bindable", sheet.pages >= cover::bindable_pages },
        { "bindable_pages", cover::bindable_pages },
        { "declared", true },
        { "front", cover_of_the_ebook(subject) },
        { "minimum_pages", sheet.profile.spine.text_minimum_pages },
        { "pages", sheet.pages },
        { "paper", sheet.paper },
        { "paper_id", cover::print_spec_of(subject.project, *subject.book, subject.design).paper },
        { "pictures", cover::pictures_json(cover::cover_pictures(sheet), subject.project.root) },
        { "printer", printer_view(sheet.profile) },
        { "quarrel", or_null(cover::wrap_quarrel(sheet)) },
        { "spine", size.spine },
        { "spine_type", cover::has_spine_type(sheet) },
        { "tall", size.height },
        { "wide", size.width },
    };
}

// cover_wrap holds the building lock around this. The record is made only after the cover has been
// written, so a failure on the way leaves no record of a cover that was not made.
Result<Json> make_cover(BookContext& context, CoverBook const& subject)
{
    auto const& project = subject.project;
    TRY(project::check_all_are_readable(*subject.book)); // its pages make the spine
    auto const sheet = TRY(subject.sheet());
    auto const file = TRY(project::output_file(project, formats::built_file_name(subject.book->meta.title, formats::Format::Cover)));
    TRY(cover::cover_wraparound(sheet, subject.book->meta, subject.design, file, project.root));

    // The front that was just cut may have become the book's cover, and the key is of the book as it reads from now on.
    auto book = *subject.book;
    // The metadata is read from disk again, as the loaded book still has the cover from before. If
    // that fails, the key is made with the old cover and the call still succeeds, for the file is
    // already there.
    if (auto const meta = project::read_metadata(project))
        book.meta.cover = meta->cover;
    auto const key = cover::made_key(project, book, subject.design);
    build_records::made_record(file.parent_path(), file.filename().string(), key);
    forget_loaded(context);
    return Json { { "built", shown_path(project.root, file) } };
}

}

Result<Json> cover_wrap(BookContext& context, CoverWrap what)
{
    // Only a build takes the lock, and it does so before anything is read, so a second build
    // starts from what the first one left behind. Showing the cover never waits for it. The lock
    // goes with the function, on errors too.
    std::unique_lock one_at_a_time(context.building, std::defer_lock);
    if (what == CoverWrap::Build)
        one_at_a_time.lock();
    auto project = TRY(open_project(context));
    auto design = TRY(project::load_design(project));
    auto book = TRY(current_book(context, project));
    // Moved only now, because loading the design and the book both need the project.
    CoverBook const subject { std::move(project), std::move(design), std::move(book) };
    return what == CoverWrap::Show ? measure_cover(subject) : make_cover(context, subject);
}

// Picture and paper are both checked before change_files begins, so a wrong choice touches no
// file. After that up to three tables of the book file are edited: [book], [cover] and
// [production].
Result<Json> declare_cover(BookContext& context, std::string_view asked_front, std::string_view asked_paper)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const front = TRY(picture_for_print(project, std::string(trim(asked_front))));
    std::string const paper(asked_paper);
    // A press that cannot be found is no error here: the paper is then looked up with a null
    // press.
    auto const press = press::press_of(press::production_settings(project, design)).value_or(nullptr);
    if (!press::paper_caliper(press.get(), paper))
        return fail("Folvane does not know a paper called " + paper + " — try " + join(press::cover_papers(project, design), ", "));

    auto const ebook = TRY(project::read_metadata(project));
    // Asked before the edits, since they change what the printed cover is.
    auto const before = printed_cover(project, ebook);
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        TRY(changes.remember(project.book_file));
        // The ebook's cover follows the choice only if there is none yet, or if print has been
        // using the same one. With a.jpg on the ebook and b.png on the printed front, choosing
        // c.png leaves a.jpg alone.
        if (!ebook.cover || (before && before->is_ebooks))
            TRY(edit_book_toml(context, "book", { { "cover", TomlValue { front } } }));
        TRY(edit_book_toml(context, "cover", { { "front", TomlValue { front } }, { "paper", TomlValue { paper } } }));
        // That one would win, and the choice would do nothing.
        if (auto const* production = toml_member<TomlTable>(project.config, "production"); production && production->contains("paper"))
            TRY(edit_book_toml(context, "production", { { "paper", TomlValue { paper } } }));
        return Json { { "front", front }, { "paper", paper } };
    });
}

}
