/*
 * Hands the attachments of a document to the PDF builder in order and stops at the first one that
 * it refuses.
 */
#include "pdf_export/attach.hpp"

namespace folvane::pdf_export {

Outcome<void> attach_files(pdf_builder::document::Document& pdf, std::span<typst::Attachment const> attachments,
    std::optional<pdf_builder::metadata::DateTime> date)
{
    namespace embedded_file = pdf_builder::interchange::embedded_file;
    using enum embedded_file::AssociationKind;
    // Indexed by the number of the document's own enum, so the order must follow that enum, and a
    // new value there needs an entry here.
    constexpr embedded_file::AssociationKind relationships[] = { Unspecified, Source, Data, Alternative, Supplement }; // as the document counts

    for (auto const& attachment : attachments) {
        embedded_file::EmbeddedFile const file {
            .path = attachment.path,
            .media_type = attachment.media_type,
            .description = attachment.description,
            .relationship = relationships[static_cast<std::size_t>(attachment.relationship)],
            .data = attachment.bytes,
            .modification_date = date,
            .location = builder_location(attachment.span),
        };
        // Refusal is reported at the span of the later attachment.
        if (!pdf.embed_file(file))
            return std::unexpected(Diagnostics { { attachment.span, "The file “" + attachment.path + "” is attached twice." } });
    }
    return {};
}

}
