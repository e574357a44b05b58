// An editor's copy laid beside the book that went out, paragraph by paragraph and by their words alone. A word processor
// keeps little of what makes a paragraph verse, a caption or a chapter's first; the book that went out knows all of it.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/render/docx.hpp"
#include "folvane/versions/pass.hpp"
#include "folvane/versions/written_book.hpp"

#include <optional>
#include <string>
#include <vector>

namespace folvane::pass::copy {

using Role = render::docx::Paragraph::Role;

struct Paragraph { // one with words, of either side
    ir::Block const* block; // at the top of its file or document; none for a chapter's title
    std::size_t number; // among the paragraphs of that block
    render::docx::Paragraph written;
    std::string seen;

    bool is_heading_of_level_1() const;
};

struct SentParagraph : Paragraph {
    std::size_t chapter;
    ir::Inlines const* printed;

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
};

// It points into the book and the document that it was made of.
struct LineUp {
    written_book::WrittenBook const& book;
    import::docx::ImportedDocument const& document;
    std::vector<SentParagraph> sent = {};
    std::vector<CopyParagraph> copy = {};
    std::vector<CopyChapter> chapters = {};
};
LineUp line_up(written_book::WrittenBook const& book, import::docx::ImportedDocument const& document);

// ---- chapter_starts.cpp ----

std::vector<CopyChapter> chapters_of(LineUp const& line_up);

// ---- blocks.cpp ----

// The chapter as the editor left it, from its heading on: the author's own blocks wherever they still stand.
ir::Blocks blocks_of(LineUp const& line_up, CopyChapter const& chapter);
std::string title_of(LineUp const& line_up, CopyChapter const& chapter); // as the copy has it

// ---- chapters.cpp ----

// The project is a folder that holds the book that went out. Files without a change stay byte for byte.
Result<void> write_document_sections(project::Project const& project, LineUp const& line_up);

// ---- comments.cpp ----

// Comments become queries of the first record, or turns of conversations in any. Gives who wrote the first that did not go out.
std::string bring_in(std::vector<Pass>& records, LineUp const& line_up);

}
