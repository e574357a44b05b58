// The book as an ebook and as one page of HTML. Both have the same markup and the same style sheet, made from the
// design. No page is set: that is the reader's business.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <array>
#include <chrono>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace folvane::project {
struct AlsoByEntry;
}

namespace folvane::render::epub {

using Path = std::filesystem::path;

// ---- Before any format is made ----

// A link to "store:the-long-road" gets the address of that book of the author's at the store, or without a store its own
// address. When there is none, the link's words stay. Without any other titles nothing changes.
void resolve_store_links(ir::Book& book, std::span<project::AlsoByEntry const> other_titles, std::optional<std::string> const& store);

// ---- The ebook ----

// Writes an EPUB 3 file whole or not at all, and makes its folder. Pictures made for screens are left in ".screen" beside
// it. The same book and time give the same bytes.
Result<void> write_epub(ir::Book const& book, Design const& design, Path const& book_folder, Path const& file, std::chrono::sys_seconds modified);

// ---- The one page ----

struct PreviewDevice {
    std::string_view name, label;
    int width, height; // of its screen, in pixels of a page; a printed page has the size of the book
};
inline constexpr std::array<PreviewDevice, 4> preview_devices { {
    { "phone", "Narrow · Phone", 375, 667 },
    { "kindle", "Typical · Kindle", 500, 667 },
    { "tablet", "Wide · Tablet", 640, 800 },
    { "print", "Printed page", 0, 0 },
} };

enum class Bar {
    Shown,
    Hidden
};

// As they stand, the options give a page that needs nothing else and names no folder.
struct PageOptions {
    Bar bar = Bar::Shown; // with the devices and the list of sections
    std::optional<std::string> device = {}; // else the one that the reader chose last; an unknown one is "kindle"
    std::optional<std::string> source = {}; // the page opens on the section that is meant by this …
    std::optional<std::string> at = {}; // … and there on this passage
    std::optional<std::string> picture_base = {}; // stands before a picture's path in the book; else the page holds its pictures
    Path output_folder = {}; // then they are made for screens, and left in ".screen" there
};
std::string write_book_html(ir::Book const& book, Design const& design, Path const& book_folder, PageOptions const& options = {});

// Whether this is the section that the window calls so: by its file, or a page that the program writes by "kind:titlepage".
bool is_meant_by(std::string_view source, ir::Section const& section);

// A text as a literal inside a script of a page. It can't end the script.
std::string js_string(std::string_view text);

}
