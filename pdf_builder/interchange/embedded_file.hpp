// Files that travel inside a PDF, and that a viewer offers to save.
#pragma once

#include "pdf_builder/metadata.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::interchange::embedded_file {

enum class AssociationKind : std::uint8_t {
    Source,
    Data,
    Alternative,
    Supplement,
    Unspecified
};

struct EmbeddedFile {
    std::string path;
    std::optional<std::string> media_type = {}, description = {};
    AssociationKind relationship = AssociationKind::Unspecified; // to the document
    std::shared_ptr<std::string const> data;
    std::optional<metadata::DateTime> modification_date = {};
    std::optional<bool> compress = {}; // none: when that saves about a quarter
    std::uint64_t location = 0;
};

bool embed_file(serialize::SerializeContext& context, EmbeddedFile const& file); // false: its path was taken, and is now its own
bool knows_associated_files(serialize::SerializeContext const& context);

}
