// The book as printed pages: a page of HTML with pictures of up to a dozen of them, around the place where the author is.
#pragma once

#include "base/result.hpp"
#include "folvane/gui/server/typesets.hpp"
#include "folvane/ir.hpp"

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace folvane::gui::server {

// The section that a request means: a manuscript file, or "kind:toc" for a page that the program writes.
std::optional<std::string> section_id_for_source(std::span<ir::Section const> sections, std::string_view source);
void keep_only_section(std::vector<ir::Section>& sections, std::string_view id);
void keep_opening(ir::Section& section, std::uint64_t enough_words); // up to and with the block that reaches them

struct PrintedPageOptions {
    std::optional<std::string> source = {};
    std::optional<std::string> at = {}; // the words of the paragraph that the author is in
    std::optional<std::string> fit = {}; // "page", "width" or "actual"
    bool provisional = false; // it stands in for the whole book until that is set
};

struct PageRange {
    std::size_t first = 1, last = 1, scroll_to = 1;
    bool operator==(PageRange const&) const = default;
};
PageRange pages_to_show(render::pdf::Typeset const& typeset, std::span<ir::Section const> sections, PrintedPageOptions const& options);

std::string write_pages(KeptTypeset const& kept, ir::Book const& book, PrintedPageOptions const& options);

}
