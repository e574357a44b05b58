// Copies pages out of one existing PDF file, each as a form with everything it refers to.
#pragma once

#include "pdf_builder/interchange/embed.hpp"
#include "pdf_builder/object.hpp"

#include <cstdint>
#include <expected>
#include <optional>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_builder::interchange::embed {

struct WantedPage {
    std::size_t index;
    object::Ref xobject; // as the document knows it
};

struct ExtractionSettings {
    object::Layout layout;
    object::Ref page_tree; // stands for the source's own
    configure::PdfVersion version; // of the file that takes the pages in
    bool greys_in_black_ink;
    std::optional<object::Ref> rgb_space = {}; // the managed space that plain RGB gets
};

struct ExtractedPages { // its objects have numbers of their own
    object::Chunk chunk;
    std::unordered_map<std::int32_t, object::Ref> known_outside;
};

// Throws what qpdf throws when the file is damaged.
std::expected<ExtractedPages, EmbeddedPageError> extract(SourcePdf const& source, std::vector<WantedPage> const& pages, ExtractionSettings const& settings);

}
