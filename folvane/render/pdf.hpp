// Books on pages. A book and its design are typeset, measured, and set again until the pages are balanced as a good
// typesetter would: facing pages end level, chapters don't close on a page of two lines, lonely lines go where they cost
// least. Previews and the print edition both come from here.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/render/colours.hpp"
#include "folvane/render/layout_fixes.hpp"
#include "folvane/render/pdf/page_measures.hpp"
#include "folvane/theme.hpp"
#include "pdf_export/convert.hpp"
#include "typst/compile.hpp"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace folvane::render::pdf {

using Path = std::filesystem::path;

// — Faces —

// The faces that a book can use: those of its own folder "fonts" first, then the carried ones, the engine's own and the
// system's. Immutable, and shared by all who set that book.
class BookFonts {
public:
    explicit BookFonts(std::vector<std::shared_ptr<typst::Font const>> own);
    std::size_t own_faces() const { return own_.size(); }
    typst::FontBook const& book() const;
    std::shared_ptr<typst::Font const> font(std::size_t index) const; // null when it can't be loaded

private:
    std::vector<std::shared_ptr<typst::Font const>> own_;
    std::optional<typst::FontBook> book_; // only of a book with faces of its own
};

struct FontFile {
    Path path;
    std::shared_ptr<std::string const> bytes;
};

// Kept for each folder until a font file in it changes. Fails when one can't be read or forbids embedding.
Result<std::shared_ptr<BookFonts const>> book_fonts(Path const& book_folder);
Result<std::vector<FontFile>> read_book_font_files(Path const& book_folder); // by path, each one tested

// The families that an author can choose among, and where each comes from. Every list names a family once, in no
// particular order.
using Families = std::vector<std::string>;

Families shared_families(); // what every book on this computer can use: the program's own, and those that are installed
Families bundled_families(); // the program's own
Result<Families> families_in_book(std::filesystem::path const& book_folder); // of its folder "fonts"; fails as book_fonts does

// The files of a family that is installed on this computer, a collection once. The case of its letters doesn't count.
std::vector<std::filesystem::path> installed_files(std::string_view family);

// — One layout —

// Lays out a source. Pictures and all else that it names lie below the root folder. The label names this layout among
// the timing lines.
Result<typst::Document> compile_book(std::string const& source, Path const& root_folder, Path const& book_folder, std::string_view label);

// "typesetting failed:" and the first five errors, those of the source with their line.
enum class Hints {
    LeftOut,
    Shown
};
std::string diagnostics_text(std::string_view heading, std::vector<typst::Diagnostic> const& diagnostics, std::string_view source, Hints hints = Hints::LeftOut);

Path common_root(Path const& left, Path const& right); // the deepest folder that holds both

// The deepest folder that holds the book and all its pictures. Typesetting drops a picture that lies outside its root.
Path root_of_pictures(ir::Book const& book, Design const& design, Path const& book_folder);

// FOLVANE_TIMING, set to anything but "" or "0", writes a line for each layout to the error stream.
bool timing_enabled();

// While one lives, its thread keeps its last four layouts and gives them again for the same source.
class CompileMemoScope {
public:
    CompileMemoScope();
    ~CompileMemoScope();
    CompileMemoScope(CompileMemoScope const&) = delete;
    CompileMemoScope& operator=(CompileMemoScope const&) = delete;
};

// What is kept belongs to a thread, not to its work: while it waits for parallel work it takes up tasks of others. So each
// task holds one of these, and puts the thread's layouts back at its end.
class CompileMemoPause {
public:
    CompileMemoPause();
    ~CompileMemoPause();
    CompileMemoPause(CompileMemoPause const&) = delete;
    CompileMemoPause& operator=(CompileMemoPause const&) = delete;

private:
    std::unique_ptr<struct CompileMemo> paused_;
};

// — Balancing —

struct ChapterMeasure {
    bool found = false;
    std::size_t lines = 0, opener_page = 0; // lines: on the chapter's last page
    std::size_t opening_lines = 0; // on its first
};

// What chapters set alone have shown, by their whole source. One for each run; its workers share it.
class ChapterMeasureCache {
public:
    std::optional<ChapterMeasure> find(std::string const& source) const;
    void store(std::string source, ChapterMeasure measure);

private:
    mutable std::mutex mutex_; // of measures_
    std::unordered_map<std::string, ChapterMeasure> measures_;
};

struct Typesetter;

// What one setting of the book is made from. The values it points to outlive the run.
struct SettingInputs {
    ir::Book const* book = nullptr;
    ChapterMeasureCache* measure_cache = nullptr;
    Design const* design = nullptr;
    Path book_folder = {};
    Path root_folder = {};
    std::vector<std::string> chapter_ids = {}; // the sections that are set; empty for the whole book
    std::uint64_t first_page = 1; // counts only when sections are named
    std::uint64_t front_pages = 0; // of front matter before this piece, when the count of pages runs on from it
    Colours colours = Colours::Rgb;
    Typesetter const* typesetter = nullptr; // null: the real one
    std::stop_token stop = {}; // looked at before each layout
};

struct Typesetter { // all that balancing needs of the world, so tests can bring a toy
    std::function<std::string(SettingInputs const&, LayoutFixes const&)> generate;
    std::function<Result<typst::Document>(SettingInputs const&, std::string const& source, std::string_view label)> compile;
};

// The source of the book, or of the named sections, with what balancing has found so far.
std::string generate_with_fixes(SettingInputs const& inputs, LayoutFixes const& fixes);

// Where the sources of accepted settings are written, for whoever wants to read them: beside the output, as
// "book.typ" or, for a piece of the book, "book.1.typ".
struct SourceTarget {
    std::optional<Path> output = {}; // none: nowhere
    std::optional<std::size_t> piece = {}; // counted from 0
};
void keep_source(SourceTarget const& target, std::string_view source); // a failure to write is ignored

// A layout and all that belongs to it. Steps replace it whole or leave it alone.
struct Setting {
    typst::Document document;
    LayoutFixes fixes; // what the document was set with
    std::string source;
    Measures measures;
};
Result<Setting> set_book(SettingInputs const& inputs, LayoutFixes fixes, std::string_view label);

// All steps in their order: short last pages, notes, short pages, other settings, and short last pages once more.
// A piece of a book has its widow and orphan costs from its caller, and no other settings are tried.
Result<void> balance(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);

// The steps, each of which may set the book again.
Result<void> measure_short_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);
Result<void> lift_notes(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);
Result<void> fill_short_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);
Result<void> try_candidates(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);
Result<void> recheck_short_last_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target);

// The other costs of widows and orphans that are worth a try for a layout with these counts.
std::vector<LayoutFixes> candidate_costs(SpreadCounts const& counts, Design const& design);

// Chapters whose last page stays shorter than the design wants, with the lines on it.
std::vector<std::pair<std::string, std::size_t>> still_short_chapters(std::vector<OpenerEntry> openers, std::size_t minimum);

// — The screen —

struct Typeset {
    typst::Document document;
    std::vector<PageMark> openers = {}, starts = {};
    std::vector<std::string> excerpts = {}; // of each page: how its running text begins
    std::vector<std::string> texts = {}; // all its words
    std::vector<std::string> folios = {}; // the page number printed on it, or nothing
    Size page_size = {};
};
Result<Typeset> typeset_book(ir::Book const& book, Design const& design, Path const& book_folder, std::stop_token stop = {}); // fails when it is stopped

// — Long books —

using Piece = std::vector<std::string>; // the ids of its sections, in the order of the book

// Sets the pieces one after another and joins their pages as if the book had been set whole. `fixes` has an entry for
// each piece, kept by the caller from one call to the next; without balancing the pieces are set with it as it is. With
// balancing only its widow and orphan costs count, and the rest is found anew.
Result<typst::Document> set_in_pieces(SettingInputs const& inputs, std::vector<Piece> const& pieces, std::vector<LayoutFixes>& fixes, bool balancing, std::optional<Path> const& keep_sources_beside);
LayoutFixes merge_piece_fixes(LayoutFixes merged, std::vector<LayoutFixes> const& pieces);

// — The written print file —

// The bytes of a PDF, or "writing the PDF failed:" with the reasons and what helps.
Result<std::string> export_pages(typst::Document const& document, std::string_view source, pdf_export::convert::PdfExportOptions const& options);

std::vector<std::string> missing_font_files(Path const& path); // one line for each face that the file names and doesn't hold
template <typename Outcome> Result<Outcome> with_writing_context(Result<Outcome> outcome, Path const& path)
{
    return in_context("writing " + path.string(), std::move(outcome));
}

}
