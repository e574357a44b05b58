// Pages of existing PDF files, drawn as pictures. A page is copied once with all it needs, however often it is drawn.
#pragma once

#include "base/geometry.hpp"
#include "base/hash.hpp"
#include "base/result.hpp"
#include "pdf_builder/configure.hpp"
#include "pdf_builder/object.hpp"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::interchange::embed {

struct PageNeeds {
    configure::PdfVersion version = {}; // of what the page uses
    bool transparency = false; // it mixes with what lies below
    bool screen_colours = false; // more than greys and inks
    std::vector<std::string> missing_fonts = {}; // names of those that are not in the file
};

// An existing PDF file. Copies share it, and all threads may use it.
class SourcePdf {
public:
    static Result<SourcePdf> read(std::shared_ptr<std::string const> file);

    std::size_t page_count() const;
    Size page_size(std::size_t page_index) const; // as a viewer shows it; 1 × 1 for a page that is not there
    Result<PageNeeds> needs(std::size_t page_index) const;
    Hash128 hash() const; // equal hashes, one file in the output

    struct Data;
    Data const& data() const { return *data_; }

private:
    explicit SourcePdf(std::shared_ptr<Data const> data);
    std::shared_ptr<Data const> data_;
};

struct InvalidPage {
    std::size_t page_index = 0;
};
struct VersionTooHigh {
    configure::PdfVersion version = {}; // that the page needs
};
struct UnreadablePage {
    std::string reason;
};
using EmbeddedPageError = std::variant<InvalidPage, VersionTooHigh, UnreadablePage>;

// The pages that a document has drawn. They are copied while it is finished, each file in a job of its own.
class EmbeddedPdfRegistry {
public:
    object::Ref add_page(serialize::SerializeContext& context, SourcePdf const& source, std::size_t page_index);
    void start_extractions(serialize::SerializeContext& context);

private:
    struct Use {
        std::size_t page_index;
        object::Ref xobject;
        std::uint64_t location; // of the first drawing
    };
    std::vector<std::pair<SourcePdf, std::vector<Use>>> sources_; // in the order of first use
};

}
