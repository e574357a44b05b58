// Copies pages out of one existing PDF file, each as a form with everything it refers to. A small file can unpack to more
// than any memory holds, so that is done beside the program: see base/apart.hpp.
#pragma once

#include "base/pdf_pages.hpp"
#include "pdf_builder/interchange/embed.hpp"
#include "pdf_builder/object.hpp"

#include <cstdint>
#include <expected>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_builder::interchange::embed {

struct WantedPage {
    std::size_t index;
    object::Ref xobject; // as the document knows it
    PdfPage shown = {}; // of a page that is there
};

struct ExtractionSettings {
    object::Layout layout;
    object::Ref page_tree; // stands for the source's own
    configure::PdfVersion version; // of the file that takes the pages in
    bool greys_in_black_ink, type_alone_in_black_ink;
    std::optional<object::Ref> rgb_space = {}; // the managed space that plain RGB gets
};

struct ExtractedPages { // its objects have numbers of their own
    object::Chunk chunk;
    std::unordered_map<std::int32_t, object::Ref> known_outside;
};

std::expected<ExtractedPages, EmbeddedPageError> extract(SourcePdf const& source, std::vector<WantedPage> pages, ExtractionSettings const& settings);

// What is done there. Both throw what qpdf throws when the file is damaged.
std::expected<ExtractedPages, EmbeddedPageError> extract_here(std::string_view file, std::span<WantedPage const> pages, ExtractionSettings const& settings);
PageNeeds find_needs(std::string_view file, std::size_t page_index);

}
