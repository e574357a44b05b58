// The language that a text is in. What Word says of it is often only the language that Word was installed in.
#pragma once

#include "folvane/ir.hpp"

#include <string>
#include <string_view>

namespace folvane::import {

// Of a manuscript, by its words. Where these leave a doubt, what the document says holds, which may be nothing.
std::string text_language(ir::Blocks const& blocks, std::string_view said);

// The one that the chapters of a book are in, if that is plainly another than the book says. Nothing for a book in two, or one of few words.
std::string other_language(ir::Book const& book);

}
