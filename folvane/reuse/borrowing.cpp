// Takes pages, takes them again, and lets them go.
#include "folvane/reuse.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/time.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/reuse/paths.hpp"
#include "folvane/reuse/pictures.hpp"
#include "folvane/reuse/references.hpp"
#include "folvane/versions/vcs.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

std::string with_pictures_named(std::string const& page, std::map<std::string, std::string> const& new_sources)
{
    // With nothing to rename, the page stays as it is, byte for byte. A round through the parser
    // could change its bytes, and take() would then no longer find it equal to the source.
    if (new_sources.empty())
        return page;
    auto blocks = import::markdown::read(page);
    ir::rewrite_picture_sources(blocks, new_sources);
    // A heading may name a picture in its "image" attribute, so those are renamed here as well.
    for (auto& block : blocks)
        if (auto* heading = std::get_if<ir::Heading>(&block.kind); heading && heading->attrs.contains("image"))
            if (auto const found = new_sources.find(heading->attrs["image"]); found != new_sources.end())
                heading->attrs["image"] = found->second;
    // If the blocks cannot be turned back into a chapter's text, the page goes on with its old
    // picture names.
    return chapter::chapter_text(page, blocks).value_or(page);
}

// One request's work on one lending book.
struct Taking {
    Path book_folder, lender;
    // `changes` and `version` are references, so a Taking must not outlive the call that sets it
    // up.
    FileChanges& changes;
    std::string const& version;
    Borrowed borrowed = {};

    // Page and copy as taken are the same bytes, and those of the source too unless something of it stays behind.
    // Gives the page's record as it is from now on.
    Result<Element> take(Element element, std::string const& text)
    {
        // Pictures come before the page, whose text needs their new names. Paths in the lending
        // book are paired with `take`, those in this book with `into`.
        auto const brought = TRY(bring_pictures(import::markdown::read(text), { lender, element.take }, { book_folder, element.into }, element.pictures, changes));
        auto const page = with_pictures_named(as_lent(text, lender, element.take), brought.new_sources);
        if (auto written = changes.write(element.into, page); !written) {
            written.error().message = "writing " + element.into; // as the author knows it, not by its full path
            return fail(written.error());
        }
        TRY(changes.write(kept_copy_path(element.into), page));

        element.pictures = brought.pictures;
        // An empty `copy` says that the page has the very bytes of the source, whose fingerprint
        // is in `hash`. A page that was altered on its way, by renamed pictures for instance, gets
        // a fingerprint of its own.
        element.copy = page == text ? "" : fingerprint(page);
        element.at = version;
        element.hash = fingerprint(text);
        element.taken = utc_time_text(now());
        // The same element goes two ways: into `borrowed` for whoever asked for the pages, and
        // back to the caller for the record.
        borrowed.push_back(element);
        return element;
    }
};

std::string not_a_file_of(Path const& lender, std::string const& name) { return name + " is not a file of " + lender.string(); }

Result<std::string> read_lent(Path const& lender, std::string const& name)
{
    // The name is tested before anything is read, so one that is absolute or holds ".." is refused
    // here.
    auto const file = page_in_book(lender, name);
    if (!file)
        return fail(not_a_file_of(lender, name));
    return in_context(not_a_file_of(lender, name), files::read_to_string(*file));
}

// A borrowed page gives way to itself. To another page of its name it does so only while nobody has worked on it.
bool gives_way(Path const& book_folder, Path const& lender, Record const& record, Element const& wanted)
{
    // Without a record for this name, whatever lies there belongs to the author, and even a dead
    // link blocks the page.
    auto const earlier = find_page(record, wanted.into);
    if (!earlier)
        return !is_taken(book_folder / wanted.into);
    // Lenders are compared by their real folders, so another spelling of the path in `from` makes
    // no difference. If the earlier lender is gone, the page counts as another one: an unedited
    // intro.md gives way, an edited one does not.
    auto const is_same_page = earlier->take == wanted.take && lender_of(book_folder, *earlier) == lender;
    return is_same_page || !read_sides(book_folder, *earlier).copy.has_changed;
}

Result<void> check_place(Path const& book_folder, Path const& lender, Record const& record, Element const& wanted)
{
    if (!gives_way(book_folder, lender, record, wanted))
        return fail(wanted.into + " already exists in this book. Borrowing would write over something you wrote.");
    // take() writes two files, the page and its kept copy, and both places must pass before it
    // runs.
    if (!place_for_page(book_folder, wanted.into) || !file_in_book(book_folder, kept_copy_path(wanted.into)))
        return fail(not_a_file_of(lender, wanted.take));
    return {};
}

void forget(Record& record, std::string const& into)
{
    // Every entry of that name goes, so that adding one afterwards leaves exactly one.
    std::erase_if(record, [&](Element const& element) { return element.into == into; });
}

}

std::string current_version(Path const& named_lender)
{
    auto const lender = lending_folder(named_lender);
    // The result is tested twice below: first for an error, then for a folder that has no
    // repository. Either way the version is empty and nothing is reported.
    auto const repository = lender && check_is_book(*lender) ? vcs::open_repository(*lender) : std::nullopt;
    if (!repository || !*repository)
        return {};
    auto const head = vcs::head_version(**repository);
    return head && *head ? (*head)->id : "";
}

std::string current_version_behind(Path const& book_folder, std::string const& into)
{
    auto const record = load_reuse(book_folder);
    // The empty failure only gives both branches one type; its message is never shown.
    auto const page = record ? find_page(*record, into) : fail("");
    auto const lender = page ? lender_of(book_folder, *page) : std::nullopt;
    return lender ? current_version(*lender) : "";
}

// Pages are written one by one, but the record is saved once, after the last. A refusal at the
// third page returns at once, and the steps of the first two are still in `changes`.
Result<Borrowed> borrow_pages(Path const& book_folder, FileChanges& changes, Path const& named_lender, std::string const& version,
    std::span<std::string const> names, std::optional<std::string_view> stem)
{
    auto const lender = TRY(lending_folder(named_lender));
    // The lender's path is a real one already, so this one must be too, or a link to the same
    // folder would pass for another book.
    auto const book = files::canonicalize(book_folder).value_or(book_folder);
    if (lender == book)
        return fail("a book cannot borrow from itself");
    TRY(check_is_book(lender));
    auto record = TRY(load_reuse(book));

    // Kept relative to this book, so two books that move together still find each other: from
    // /books/one, the lender /books/two is "../two". lender_of() joins it to the book folder
    // again.
    auto const from = valid_utf8(lender.lexically_relative(book).generic_string());
    Taking taking { book, lender, changes, version };
    for (std::size_t number = 1; auto const& name : names) {
        auto const text = TRY(read_lent(lender, name));
        // `number` rises only with a stem, as the other branch does not touch it.
        Element wanted { .into = stem ? teaser_chapter(*stem, number++, name) : name, .from = from, .take = name };
        // What is known of the pictures is handed on only if the earlier page came from the same
        // book; otherwise it would speak of another book's files.
        if (auto const earlier = find_page(record, wanted.into); earlier && earlier->from == from)
            wanted.pictures = earlier->pictures;
        // This must come before take(), which writes right away. It looks at the record as the
        // earlier rounds of this loop have left it.
        TRY(check_place(book, lender, record, wanted));
        auto taken = TRY(taking.take(wanted, text));
        forget(record, wanted.into);
        record.push_back(std::move(taken));
    }
    TRY(save_reuse(book, changes, record));
    return taking.borrowed;
}

Result<Borrowed> update_page(Path const& book_folder, FileChanges& changes, std::string const& into, Edits edits, std::string const& version)
{
    auto record = TRY(load_reuse(book_folder));
    auto const element = TRY(find_page(record, into));
    auto const sides = read_sides(book_folder, element);
    auto const lender = lender_of(book_folder, element);
    // The later steps read the lender's folder and the source's text, so both must be known to be
    // there before going on.
    if (!lender || sides.standing() == Standing::SourceMissing)
        return fail(element.from + " is not where it was, so there is no newer version to take");
    if (sides.standing() == Standing::InStep)
        return Borrowed {};
    // Edits::WriteOver passes this test even where only the copy has changed; the page then goes
    // back to the source's text.
    if (sides.copy.has_changed && edits == Edits::Keep)
        return fail(into + " has been edited in this book since it was borrowed. Taking the source's version would write over that. "
                           "“Linked sections”, in the Book menu, shows both sides.");

    Taking taking { book_folder, *lender, changes, version };
    auto const taken = TRY(taking.take(element, *sides.source.text));
    // The entry is replaced where it stands, so the record keeps its order. Borrowing a page anew
    // moves its entry to the end instead.
    std::ranges::replace_if(
        record, [&](Element const& page) { return page.into == into; }, taken);
    TRY(save_reuse(book_folder, changes, record));
    return taking.borrowed;
}

Result<void> detach_page(Path const& book_folder, FileChanges& changes, std::string const& into)
{
    auto record = TRY(load_reuse(book_folder));
    // Only the failure matters here: a page without a record cannot be detached.
    TRY(find_page(record, into));
    forget(record, into);
    // The path is made from `into`, which comes from the caller, so it is tested before anything
    // is removed.
    if (file_in_book(book_folder, kept_copy_path(into)))
        std::ignore = changes.remove(kept_copy_path(into)); // one that stays is in nobody's way
    return save_reuse(book_folder, changes, record);
}

}
