// What the finished file says about its document: to viewers, to presses, and to those who tell editions apart.
#pragma once

#include "pdf_builder/metadata.hpp"
#include "pdf_builder/object.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::metadata {

// The first stays from one edition to the next, the second follows every change.
struct FileIdentifiers {
    std::string document = {}, instance = {};
};

std::string pdf_date(DateTime const& date); // "D:20260301090000Z"
std::optional<object::Dictionary> document_info(serialize::SerializeContext& context); // may be empty
FileIdentifiers file_identifiers(serialize::SerializeContext const& context, std::string_view body);
std::string xmp_packet(serialize::SerializeContext& context, FileIdentifiers const& identifiers);

}
