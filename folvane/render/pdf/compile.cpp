/*
 * Turns the Typst source of a book into a laid-out document. compile_book first looks for the same
 * source and folders in the memo of its thread; failing that, it builds a BookWorld, through which
 * the engine asks for source, fonts, files and pictures, and runs the engine. Names that the
 * engine asks for are held below one root folder, which root_of_pictures makes just wide enough
 * for the pictures. Errors come back as text with the line of source they point to, and Timing
 * reports each layout when the environment asks for it.
 */
#include "base/cache.hpp"
#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <iostream>
#include <map>
#include <sstream>

namespace folvane::render::pdf {

// A layout is found again only if source and both folders agree, since the same source can name
// other files from another folder. Fonts and pictures are not part of the key, so a memo should
// not outlive a change to them.
struct CompileMemo {
    struct Layout {
        std::string source;
        Path root_folder, book_folder;
        typst::Document document;
    };
    std::deque<Layout> layouts; // the oldest first
};

namespace {

constexpr std::string_view capstan_folder = "/_folvane/capstan/";
constexpr std::string_view capstan_files[] = { "lib.typ", "capstan.typ", "extract.typ", "util.typ" };

// Names that a Windows machine keeps for its devices. A book with such a file could not be opened there.
bool is_device_name(std::string_view name)
{
    // Windows looks only at what stands before the first dot or colon and drops blanks at the end:
    // "aux.typ" and "con .svg" both name devices.
    name = name.substr(0, name.find_first_of(".:"));
    while (name.ends_with(' '))
        name.remove_suffix(1);
    constexpr std::string_view devices[] = { "con", "prn", "aux", "nul", "conin$", "conout$" };
    auto const lower = ascii_lower_case(name);
    if (std::ranges::find(devices, lower) != std::end(devices))
        return true;
    if (!lower.starts_with("com") && !lower.starts_with("lpt"))
        return false;
    constexpr std::string_view ports[] = { "0", "1", "2", "3", "4", "5", "6", "7", "8", "9", "¹", "²", "³" };
    // "com1" leaves "1" and is a device; "com10" leaves "10" and "common" leaves "mon", and
    // neither is.
    return std::ranges::find(ports, std::string_view(lower).substr(3)) != std::end(ports);
}

// Builds the path segment by segment, so that no "..", empty segment or zero byte gets into it.
// One leading slash is dropped because the engine's absolute names start at the root folder.
Result<Path> path_below(Path const& root, std::string_view name)
{
    auto path = root;
    for (auto segment : split(name.starts_with('/') ? name.substr(1) : name, "/")) {
        if (is_device_name(segment))
            return fail("The file “" + std::string(name) + "” bears a name that Windows keeps for itself. Rename it.");
        if (segment.empty() || segment == "." || segment == ".." || segment.find('\0') != segment.npos)
            return fail("The file “" + std::string(name) + "” does not lie in the book's folder.");
        path /= segment;
    }
    return path;
}

Result<typst::PictureFile::Bytes> read_picture(Path const& path, PictureFormat format, typst::PictureFile::Use use)
{
    auto const is_photograph = format == PictureFormat::Jpeg; // of others the small copy may be cut
    auto bytes = is_photograph && use == typst::PictureFile::Use::Screen ? screen::small_copy(path) : std::nullopt;
    // Print, other formats and photographs without a small copy get the file itself.
    if (!bytes)
        bytes = TRY(in_context("reading " + path.string(), files::read(path)));
    return std::make_shared<std::string const>(*std::move(bytes));
}

// As the source sets it for the whole text.
std::string_view stated_language(std::string_view source)
{
    constexpr std::string_view key = "lang: \"";
    auto const begin = source.find(key);
    // The first match counts: lang: "de" gives de. Without the key the result is empty.
    return begin == source.npos ? std::string_view {} : source.substr(begin + key.size(), source.find('"', begin + key.size()) - begin - key.size());
}

// What the engine sees of a book: its source, its faces and the files below the root folder.
class BookWorld : public typst::World {
public:
    BookWorld(std::string const& source, Path root, Path book_folder, std::shared_ptr<BookFonts const> fonts)
        : source_(source)
        , root_(std::move(root))
        , book_folder_(std::move(book_folder))
        , fonts_(std::move(fonts))
    {
    }

    std::string_view main() const override { return source_; }
    typst::FontBook const& book() const override { return fonts_->book(); }
    std::shared_ptr<typst::Font const> font(std::size_t index) const override { return fonts_->font(index); }

    Result<std::shared_ptr<std::string const>> file(std::string_view name) const override
    {
        {
            std::lock_guard const lock(mutex_);
            // Once a name has been read, each later request gets the same bytes, so a file that
            // changes during a layout cannot appear in two states. Failures are not kept and are
            // tried again.
            if (auto const known = files_.find(name); known != files_.end())
                return known->second;
        }
        auto bytes = TRY(read(name));
        std::lock_guard const lock(mutex_);
        // Another thread may have read the same name meanwhile; then its bytes stay and these are
        // dropped.
        return files_.try_emplace(std::string(name), std::move(bytes)).first->second;
    }

    // Of a photograph only the size is needed to set the book.
    Result<typst::PictureFile> picture(std::string_view name) const override
    {
        auto const path = TRY(path_below(root_, name));
        auto const head = picture_head(path);
        // A file whose head tells no format and size goes the way of the base class.
        if (!head)
            return World::picture(name);
        // The hash is made from the state of the file, not from its content, which is read only
        // when the engine calls for it. The path is captured by value, so that call does not
        // depend on this world.
        return typst::PictureFile(*head, siphash_128(cache::state_of(path)), [path, format = head->format](auto use) { return read_picture(path, format, use); });
    }

    std::optional<std::chrono::year_month_day> today(std::optional<std::int64_t> offset_seconds) const override
    {
        // The system clock counts in UTC and a missing offset means UTC. At 23:30 an offset of
        // 3600 gives the next day.
        auto const now = std::chrono::system_clock::now() + std::chrono::seconds(offset_seconds.value_or(0));
        return std::chrono::year_month_day(std::chrono::floor<std::chrono::days>(now));
    }

private:
    Result<std::shared_ptr<std::string const>> read(std::string_view name) const
    {
        if (name.starts_with('@'))
            return fail("this build does not fetch Typst packages");
        // Looked up before the disk, so a folder of this name in a book is never read. Only the
        // listed files are handed out.
        if (name.starts_with(capstan_folder)) {
            auto const file = name.substr(capstan_folder.size());
            auto const bytes = std::ranges::find(capstan_files, file) == std::end(capstan_files) ? std::nullopt : carried_file("capstan/" + std::string(file));
            if (!bytes)
                return fail("There is no file “" + std::string(name) + "”.");
            return std::make_shared<std::string const>(*bytes);
        }

        auto const path = TRY(path_below(root_, name));
        auto bytes = files::read(path);
        // Drawings alone are rewritten after reading; other files reach the engine byte for byte.
        if (bytes && book_pictures::is_drawing(path))
            bytes = book_pictures::self_contained(*std::move(bytes), path, book_folder_, stated_language(source_));
        if (bytes)
            return std::make_shared<std::string const>(*std::move(bytes));
        if (bytes.error().code == std::errc::no_such_file_or_directory)
            return fail("The file “" + path.string() + "” is missing.");
        return fail("reading " + path.string() + ": " + bytes.error().message); // its causes would not be shown
    }

    // A reference, so the source must outlive the world; in compile_book it is the caller's
    // string.
    std::string const& source_;
    Path root_, book_folder_;
    std::shared_ptr<BookFonts const> fonts_;
    mutable std::mutex mutex_; // of files_; never held while reading
    // The transparent comparison lets a string_view be looked up without making a string of it.
    mutable std::map<std::string, std::shared_ptr<std::string const>, std::less<>> files_;
};

// When a fifth layout comes, the oldest goes. Finding a layout again does not make it younger.
constexpr std::size_t most_kept_layouts = 4;
thread_local std::unique_ptr<CompileMemo> memo; // null: switched off

// One line of the error stream for each layout, for whoever tunes the balancing.
class Timing {
public:
    explicit Timing(std::string const& source, std::string_view label)
    {
        if (!timing_enabled())
            return;
        start_ = std::chrono::steady_clock::now();
        words_ = words_of(source).size();
        // Lines with the same mark come from the same source, which shows layouts that were set
        // twice.
        fingerprint_ = hex_16(siphash_64(source + '\xff')).substr(8);
        label_ = label;
    }

    void already_set(std::size_t pages) const { write("already set, " + std::to_string(pages) + " pages, "); }

    void laid_out(std::size_t pages) const
    {
        std::chrono::duration<double> const taken = std::chrono::steady_clock::now() - start_;
        write(fixed_decimals(taken.count(), 1) + "s, " + std::to_string(pages) + " pages, " + std::to_string(words_) + " words of source, ");
    }

private:
    void write(std::string const& what) const
    {
        // One count for all threads. Each line is put together first and written at one stroke, so
        // that parallel layouts do not mix their words.
        static std::atomic<std::uint64_t> layouts = 0;
        if (timing_enabled())
            std::cerr << "  layout " + std::to_string(++layouts) + ": " + what + "#" + fingerprint_ + " [" + label_ + "]\n";
    }

    std::chrono::steady_clock::time_point start_;
    std::size_t words_ = 0;
    std::string fingerprint_, label_;
};

std::string line_of_source(std::string_view source, std::size_t at)
{
    constexpr std::size_t longest = 120;
    auto const before = source.substr(0, at);
    auto const begin = before.rfind('\n') + 1; // npos + 1 is 0
    auto const characters = characters_of(trim(source.substr(begin, source.find('\n', at) - begin)));
    // Cut by characters, not bytes, so that no UTF-8 sequence is split.
    return " — line " + std::to_string(1 + std::ranges::count(before, '\n')) + ": " + text_of(std::u32string_view(characters).substr(0, longest));
}

}

std::string diagnostics_text(std::string_view heading, std::vector<typst::Diagnostic> const& diagnostics, std::string_view source, Hints hints)
{
    constexpr std::size_t most = 5;
    std::string text(heading);
    // Only the first five are shown; one mistake often draws many messages after it.
    for (auto const& [span, message, what_helps] : std::span(diagnostics).first(std::min(most, diagnostics.size()))) {
        text += "\n  " + replace_all(message, "The picture “/", "The picture “"); // the engine counts from the root folder
        auto const names_its_file = message.starts_with("The picture “") || message.starts_with("The file “"); // the author never wrote that source
        // A message whose span is empty or reaches past the source stands without a line.
        if (!names_its_file && span.begin < span.end && span.end <= source.size())
            text += line_of_source(source, span.begin);
        if (hints == Hints::Shown && !what_helps.empty())
            text += "\n    " + join(what_helps, "\n    ");
    }
    return text;
}

// The memo belongs to the thread that opens the scope. Scopes do not nest: an inner one drops the
// layouts of the outer, and its end leaves the memo switched off.
CompileMemoScope::CompileMemoScope() { memo = std::make_unique<CompileMemo>(); }
CompileMemoScope::~CompileMemoScope() { memo = nullptr; }

// Moving the memo out leaves null behind, which switches it off. The pause must end on the thread
// where it began, since it puts the memo back into that thread's variable.
CompileMemoPause::CompileMemoPause()
    : paused_(std::move(memo))
{
}

CompileMemoPause::~CompileMemoPause() { memo = std::move(paused_); }

bool timing_enabled()
{
    // Read once for the whole process. Unset, empty and "0" mean off.
    static bool const enabled = [] {
        auto const* value = std::getenv("FOLVANE_TIMING");
        return value && *value && std::string_view(value) != "0";
    }();
    return enabled;
}

// Compares whole path elements, so /a/b and /a/bc share /a. Links are resolved first, as two
// spellings of one folder would otherwise seem to have nothing in common.
Path common_root(Path const& left, Path const& right)
{
    auto const a = files::canonicalize(left).value_or(left);
    auto const b = files::canonicalize(right).value_or(right);
    Path root;
    for (auto i = a.begin(), j = b.begin(); i != a.end() && j != b.end() && *i == *j; ++i, ++j)
        root /= *i;
    // Nothing is shared, for instance, between two Windows drives; then the left path stands.
    return root.empty() ? a : root;
}

Path root_of_pictures(ir::Book const& book, Design const& design, Path const& book_folder)
{
    auto root = common_root(book_folder, book_folder);
    for (auto const& source : book_pictures::printed_sources(book, design)) {
        // For a book in /w/books/a and a picture in /w/art the root becomes /w. A picture that
        // cannot be resolved does not widen it.
        if (auto const picture = files::canonicalize(book_folder / source))
            root = common_root(root, picture->parent_path());
    }
    return root;
}

Result<typst::Document> compile_book(std::string const& source, Path const& root_folder, Path const& book_folder, std::string_view label)
{
    Timing const timing(source, label);
    if (memo) {
        auto const kept = std::ranges::find_if(memo->layouts, [&](CompileMemo::Layout const& layout) {
            return layout.source == source && layout.root_folder == root_folder && layout.book_folder == book_folder;
        });
        if (kept != memo->layouts.end()) {
            timing.already_set(kept->document.pages.size());
            return kept->document;
        }
    }

    BookWorld const world(source, root_folder, book_folder, TRY(book_fonts(book_folder)));
    auto document = typst::compile(world);
    // A failed layout is reported too, with 0 pages, but it never enters the memo.
    timing.laid_out(document ? document->pages.size() : 0);
    if (!document)
        return fail(diagnostics_text("typesetting failed:", document.error(), source));
    if (memo) {
        if (memo->layouts.size() == most_kept_layouts)
            memo->layouts.pop_front();
        // The memo gets a copy, because the document itself is moved out to the caller below.
        memo->layouts.push_back({ source, root_folder, book_folder, *document });
    }
    return *std::move(document);
}

}
