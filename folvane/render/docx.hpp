// The book as a Word document for an editor, with the conversations about it as comments. It also tells what it writes
// where, so that a copy which comes back can be laid beside the book.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"

#include <cstddef>
#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::docx {

struct DocxQuery {
    struct Turn {
        std::string who, text;
    };
    std::string chapter = {}; // its title, or the id of one that has none; empty for anywhere
    std::string about = {}, passage = {};
    std::vector<Turn> turns = {}; // the first opens a thread, the others reply
};

// Pictures from outside the book's folder are left out. The book's language says in which direction it runs. Gives the path again.
Result<std::filesystem::path> write_pass_docx(std::span<ir::Section const> sections, std::filesystem::path const& out_path,
    std::filesystem::path const& book_root, std::span<DocxQuery const> queries, std::string_view language = "en");

// ---- What stands where ----

// One paragraph of the document. It points into the block that it was made of.
struct Paragraph {
    enum class Role {
        Body,
        Heading,
        SceneBreak,
        Quote,
        Attribution,
        VerseLine,
        Item,
        Picture,
        Plate,
        Caption,
        CodeLine,
        HeaderCell,
        Cell,
        TableCaption,
        Message,
        Written,
        Aligned,
        AsideTitle,
        Aside,
        PageBreak,
    };
    Role role;
    ir::Block const* block; // the innermost that gives it its role
    ir::Inlines const* words = nullptr;
    std::string lead = {}; // what the document says before the words, or in their place: "Table: ", "* * *", a line of code
};
std::vector<Paragraph> paragraphs_of(ir::Block const& block);

// A note stands in the running text: these, and between them the words of its paragraphs.
inline constexpr std::string_view note_opens = " [", note_closes = "]";
std::vector<ir::Inlines const*> paragraphs_of(ir::Note const& note);

// A reference may leave its words to the program. In the document they are those of its target: title, caption or description.
using ReferenceWords = std::map<std::string, std::string>; // by the target's name
ReferenceWords reference_words(std::span<ir::Section const> sections);
std::string shown_words(ir::Link const& reference, ReferenceWords const& words); // of one without words; empty when it leads nowhere

std::string written_text(ir::Inlines const& text, ReferenceWords const& words); // as the editor reads it, notes included

struct Anchor {
    std::size_t section = 0;
    std::optional<std::size_t> block = {}; // none: the section's first paragraph, which is its title if it has one
    auto operator<=>(Anchor const&) const = default;
};
std::vector<Anchor> anchors_of(std::span<ir::Section const> sections, std::span<DocxQuery const> queries); // one for each query

}
