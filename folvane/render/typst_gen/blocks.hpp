// Blocks of a book as markup.
#pragma once

#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

// A block of the page's own flow. Nothing is written for a picture that can't be found.
void emit_block(TypstContext const& context, ir::Block const& block, std::string& out);

// The name of a speaker, close above the speech. A line parts it from a speech in prose, as from one in verse.
void emit_speaker(TypstContext const& context, ir::Para const& name, bool follows_prose, std::string& out);

// “Exit.” below a speech in prose stands apart from it, as below one in verse.
void emit_direction(TypstContext const& context, ir::Para const& direction, std::string& out);

// Verse right below the name of its speaker. A speech in prose stands as far in.
void emit_speech(TypstContext const& context, ir::Verse const& verse, std::string& out);
void emit_prose_speech(TypstContext const& context, ir::Para const& speech, std::string_view indent, std::string& out);

// Blocks inside another one, a note or a table cell. An empty line stands between them: a line feed alone is a space.
void emit_blocks(TypstContext const& context, ir::Blocks const& blocks, std::string& out);

// The same for a slot of a template.
inline auto markup_of(TypstContext const& context, ir::Blocks const& blocks)
{
    return [&](std::string& out) { emit_blocks(context, blocks, out); };
}

}
