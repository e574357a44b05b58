// The files that travel with a document.
#pragma once

#include "pdf_builder/document.hpp"
#include "pdf_export/frame_context.hpp"

#include <optional>
#include <span>

namespace folvane::pdf_export {

Outcome<void> attach_files(pdf_builder::document::Document& pdf, std::span<typst::Attachment const> attachments,
    std::optional<pdf_builder::metadata::DateTime> date);

}
