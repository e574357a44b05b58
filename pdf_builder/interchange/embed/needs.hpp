// What a page of an existing PDF file asks of the file that takes it in, found in its objects. What the file says of its
// own version tells little: most programs write 1.7 and use nothing of it.
#pragma once

#include "pdf_builder/interchange/embed.hpp"

#include <qpdf/QPDFObjectHandle.hh>

namespace folvane::pdf_builder::interchange::embed {

constexpr int deepest_nesting = 100; // of objects inside each other, and of levels in a page tree

inline bool is_named(QPDFObjectHandle value, std::string_view name) { return value.isName() && value.getName() == name; }

QPDFObjectHandle resources_of(QPDFObjectHandle page); // a page may leave them, or some of them, to the tree above it
PageNeeds needs_of(QPDFObjectHandle resources);

}
