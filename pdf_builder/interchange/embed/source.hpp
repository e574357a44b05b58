// What is known of an existing PDF file once it was read. Whoever copies from it opens the bytes again: an open file
// belongs to one thread.
#pragma once

#include "base/pdf_pages.hpp"
#include "pdf_builder/interchange/embed.hpp"

namespace folvane::pdf_builder::interchange::embed {

struct SourcePdf::Data {
    std::shared_ptr<std::string const> file;
    PdfPages pages;
    Hash128 hash;
};

}
