// Runs of text as code: text("One ") + emph(text("two")).
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

void emit_inlines(TypstContext const& context, ir::Inlines const& inlines, std::string& out);

// The same for a slot of a template.
inline auto code_of(TypstContext const& context, ir::Inlines const& inlines)
{
    return [&](std::string& out) { emit_inlines(context, inlines, out); };
}

// Whether an id lies in what is being set; of a book set in pieces that is one piece.
bool target_in_document(TypstContext const& context, std::string const& id);

}
