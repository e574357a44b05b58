// An editor's copy laid beside the book that went out, paragraph by paragraph and by their words alone. A word processor
// keeps little of what makes a paragraph verse, a caption or a chapter's first; the book that went out knows all of it.
//
// An example. Five paragraphs went out, one of them a line of verse:      The copy says:
//     # Morning                                                              Morning
//     Anna *woke*.                                                           Anna woke.
//     It rained, and she rose.                                               It rained, and she rose at last.
//     | O rain  (verse)                                                      O heavy rain
//     No.                                                                    Nobody came.
// 1. link_paragraphs: “Morning” and “Anna woke.” read as they did, so they stand: the author's own lines are taken, italics and all.
// 2. reword_paragraphs: of the others the words are laid side by side. “at last”, “heavy” and “Nobody came” are new; all others are
//    the author's. So the first two paragraphs are known by their words, and are written with the author's own pieces.
// 3. link_by_place: “Nobody came.” has no word of the author's, but stands where “No.” is missing: it is that one, written anew.
// 4. chapters_of: all of it follows the title “Morning”, so this is that chapter.
// 5. blocks_of: the paragraphs become blocks again, each as its origin was: “O heavy rain” is a line of verse.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/render/docx.hpp"
#include "folvane/versions/pass.hpp"
#include "folvane/versions/written_book.hpp"

#include <limits>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pass::copy {

using Role = render::docx::Paragraph::Role;

// A block at the top of one of the book's files, or of the document that came back.
struct BlockPlace {
    static constexpr std::size_t document = std::numeric_limits<std::size_t>::max();
    std::size_t file, at;
    auto operator<=>(BlockPlace const&) const = default;
};

struct Paragraph { // one with words, of either side
    std::optional<BlockPlace> block = {}; // none for a chapter's title
    std::size_t number = 0; // among the paragraphs of that block
    render::docx::Paragraph written = {};
    std::string seen = {};
    bool is_heading_of_level_1 = false;
};

struct SentParagraph : Paragraph {
    std::size_t chapter = 0;
    ir::Inlines const* printed = nullptr;

    bool is_title() const { return !block; }
};

struct CopyParagraph : Paragraph {
    std::optional<std::size_t> origin = {}; // the sent paragraph that it is, or has most of
    std::vector<std::size_t> sources = {}; // all that it has words of
    bool stands = false; // it reads as its origin does
    ir::Inlines words = {}; // as the author would have written them, with the lead; only if it does not stand
};

struct CopyChapter {
    std::optional<std::size_t> chapter; // of the book that went out; none for a new one
    std::optional<std::size_t> title; // among the copy's paragraphs
    std::vector<std::size_t> paragraphs = {}; // but for the title
    std::optional<ir::Blocks> kept = {}; // as an earlier copy had it: this one hasn't got it
};

// It points into the book and the document that it was made of.
struct LineUp {
    written_book::WrittenBook const& book;
    import::docx::ImportedDocument const& document;
    std::vector<SentParagraph> sent = {};
    std::vector<CopyParagraph> copy = {};
    std::vector<bool> missing = {}; // by chapter of the book that went out
    std::vector<CopyChapter> chapters = {};
    render::docx::ReferenceWords references = {}; // those of the book that went out

    ir::Block const& block(BlockPlace place) const
    {
        return place.file == BlockPlace::document ? document.blocks[place.at] : book.files[place.file].blocks[place.at];
    }
};
LineUp line_up(written_book::WrittenBook const& book, import::docx::ImportedDocument const& document);

// ---- chapter_starts.cpp ----

std::vector<CopyChapter> chapters_of(LineUp const& line_up);

// ---- blocks.cpp ----

// The chapter as the editor left it, from its heading on: the author's own blocks wherever they still stand.
ir::Blocks blocks_of(LineUp const& line_up, std::size_t chapter, project::Project const& project); // by its place among the copy's
std::string title_of(LineUp const& line_up, CopyChapter const& chapter); // as the copy has it

// ---- earlier_copy.cpp ----

// An editor can send the chapters one by one. What the copy hasn't got was not taken back. None: it is a whole one.
std::optional<LineUp> with_chapters_of(written_book::WrittenBook const& earlier_copy, LineUp line_up, bool came_in_parts);

// ---- chapters.cpp ----

// The project is a folder that holds the book that went out. Files without a change stay byte for byte.
Result<void> write_document_sections(project::Project const& project, LineUp const& line_up);

// ---- comments.cpp ----

// Comments become queries of the first record, or turns of conversations in any. Gives who wrote those that did not go out.
Texts bring_in(std::vector<Pass>& records, LineUp const& line_up);

}
