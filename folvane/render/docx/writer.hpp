// What the parts of one document share while it is written.
#pragma once

#include "base/directions.hpp"
#include "folvane/render/docx.hpp"

#include <cstdint>
#include <functional>
#include <map>

namespace folvane::render::docx {

inline constexpr std::string_view declaration = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
inline constexpr std::string_view main_namespace = R"( xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main")";

struct DocxMedia {
    std::filesystem::path source;
    std::string name; // "media/image1.png"
    std::string relationship;
    std::int64_t width, height; // in EMU, 914,400 to the inch
};

struct DocxComment {
    DocxQuery::Turn turn;
    std::size_t id; // from 1
    std::optional<std::size_t> parent;
};

struct Hyperlink {
    std::string relationship, target;
};

struct DocxWriter {
    std::filesystem::path book_folder;
    std::string language = {};
    std::map<std::filesystem::path, std::string> small_copies = {}; // of pictures that are larger than a screen, or lie on their side
    std::vector<DocxMedia> media = {};
    std::size_t shown_pictures = 0; // Word wants a number for each, also where one file is shown again
    std::vector<Hyperlink> hyperlinks = {};
    std::vector<ir::List const*> numbered_lists = {}; // each counts for itself
    std::vector<DocxComment> comments = {};
    std::uint64_t next_rel_id = 4; // styles, numbering and settings come first
    ReferenceWords reference_words = {};

    std::string take_relationship() { return "rId" + std::to_string(next_rel_id++); }
};
inline constexpr std::size_t bullet_numbering = 1, first_list_numbering = 2;

// ---- paragraphs.cpp ----

enum class TableMark {
    TableStart,
    HeadStart, // the row that is shown again on each page
    RowStart,
    CellStart,
    CellEnd,
    RowEnd,
    TableEnd
};
void walk(ir::Block const& block, std::function<void(Paragraph)> const& paragraph, std::function<void(TableMark, ir::Block const& table)> const& table_mark);

// ---- runs.cpp ----

struct PictureExtent { // in inches: as large as fits
    double width = 6, height = 9;
};
using PictureExtents = std::map<ir::InlineImage const*, PictureExtent>; // of pictures that are no part of a line of text

// The words of a paragraph in the order in which they are written. A word processor wants to be told of each run whether it
// goes from right to left, so they are cut where that changes.
class Directions {
public:
    Directions(std::string_view paragraph, bool book_runs_from_right);

    bool paragraph_runs_from_right() const { return paragraph_runs_from_right_; }
    struct Part {
        std::string_view text;
        bool runs_from_right;
    };
    std::vector<Part> take(std::string_view words); // the next ones

private:
    bool paragraph_runs_from_right_;
    std::vector<PartByDirection> parts_;
    std::size_t taken_ = 0; // bytes
};

struct RunStyle {
    std::string_view vert_align = {};
    bool italic = false, bold = false, small_caps = false, underline = false, strike = false, mono = false, link = false;
    PictureExtents const* pictures = nullptr;
    Directions* directions = nullptr; // of the paragraph
};
std::string text_run(std::string_view text, RunStyle const& style);
std::string write_runs(DocxWriter& writer, ir::Inlines const& inlines, RunStyle const& style = {});
std::string picture_run(DocxWriter& writer, std::string const& source, std::string const& description, PictureExtent extent = {}); // empty when it is left out

// ---- body.cpp ----

std::string write_docx_body(DocxWriter& writer, std::span<ir::Section const> sections, std::span<DocxQuery const> queries);

// ---- comments.cpp ----

std::vector<std::size_t> comments_for_query(DocxWriter& writer, DocxQuery const& query); // gives their ids
void anchor_comments(std::string& xml, std::vector<std::size_t> const& ids); // around all of its first paragraph
std::string write_comments(DocxWriter const& writer);
std::string write_comments_extended(DocxWriter const& writer);
std::string write_comment_ids(DocxWriter const& writer);

// ---- styles.cpp ----

std::string write_docx_styles(std::string const& language);
std::string write_docx_numbering(std::vector<ir::List const*> const& numbered_lists);
std::string write_docx_settings();

}
