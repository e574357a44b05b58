// A PDF file in the making. Pages are drawn one after the other; `finish` gives the bytes of the file, or says why
// there can be none. A document that is dropped before leaves nothing behind.
#pragma once

#include "pdf_builder/configure.hpp"
#include "pdf_builder/graphics/image.hpp"
#include "pdf_builder/interactive.hpp"
#include "pdf_builder/interchange/embed.hpp"
#include "pdf_builder/interchange/embedded_file.hpp"
#include "pdf_builder/interchange/outline.hpp"
#include "pdf_builder/interchange/tagging.hpp"
#include "pdf_builder/metadata.hpp"
#include "pdf_builder/page.hpp"
#include "pdf_builder/text/font.hpp"

#include <cstdint>
#include <expected>
#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::document {

struct FontFailure {
    text::Font font;
    std::string reason;
};
struct ConformanceProblem {
    configure::ValidationError error;
    configure::Validator forbidden_by;
};
enum class Pdf14Limit : std::uint8_t {
    Real, // 32,767
    Array, // 8,191 entries
    Dictionary
}; // 4,095 entries
struct DuplicateNamedDestination {
    std::string name;
};
struct DuplicateTagId {
    interchange::tagging::TagId id;
    std::uint64_t location = 0; // of the second element
};
struct UnknownTagId {
    interchange::tagging::TagId id;
    std::uint64_t location = 0; // of the element that names it
};
struct EmbeddedPdfFailure {
    interchange::embed::EmbeddedPageError error;
    interchange::embed::SourcePdf source;
    std::uint64_t location = 0; // where the file was first drawn, 0 for nowhere
};
struct ImageFailure {
    std::string message;
    graphics::image::Image image;
    std::uint64_t location = 0;
};
struct SixteenBitImage { // which PDF 1.4 doesn't know
    graphics::image::Image image;
    std::uint64_t location = 0;
};
using DocumentError = std::variant<FontFailure, std::vector<ConformanceProblem>, Pdf14Limit, DuplicateNamedDestination,
    DuplicateTagId, UnknownTagId, EmbeddedPdfFailure, ImageFailure, SixteenBitImage>;

class Document {
public:
    explicit Document(configure::SerializeSettings settings = {});
    Document(Document&&) noexcept;
    ~Document();

    page::Page start_page_with(page::PageSettings settings); // one page at a time
    page::Page start_page();

    void set_outline(interchange::outline::Outline outline);
    void set_metadata(metadata::Metadata metadata);
    bool add_named_destination(interactive::NamedDestination destination); // false: the name stands for another place
    bool embed_file(interchange::embedded_file::EmbeddedFile const& file); // false: another file has its path
    void set_tag_tree(interchange::tagging::TagTree tree); // counts only with the setting `tagging`

    std::expected<std::string, DocumentError> finish() &&;

private:
    std::unique_ptr<serialize::SerializeContext> context_;
};

}
