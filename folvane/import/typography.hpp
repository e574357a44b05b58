// Manuscripts are typed on ordinary keyboards. This module turns straight quotes, double hyphens, three full stops and
// doubled spaces into the marks of a printed book, each where the book file wants it.
#pragma once

#include "base/toml.hpp"
#include "folvane/ir.hpp"

#include <string>
#include <string_view>

namespace folvane::import::typography {

struct Typography { // named like the keys of the book file's [typography] table
    bool quotes = true;
    bool spaces = true;
    bool typewriter_dashes = true; // two hyphens or more; `dashes` and `guess_loose_hyphens` include it
    bool dashes = false; // also between numbers and between spaces
    bool ellipses = true;
    bool guess_loose_hyphens = false; // "word- word"; turns on `dashes` too
    bool operator==(Typography const&) const = default;
};

Typography settings(TomlTable const& book_file);

void apply_to_section(ir::Section& section, Typography typography); // its titles, too
void apply_to_blocks(ir::Blocks& blocks, Typography typography);
std::string apply_to_text(std::string_view text, Typography typography);
void apply_to_inlines(ir::Inlines& inlines, Typography typography); // quotes pair across italics

// The passes, in their order.
std::string quotes(std::string_view text);
enum class LooseHyphens {
    Keep,
    Guess
};
std::string dashes(std::string_view text, LooseHyphens loose_hyphens);
std::string typewriter_dashes(std::string_view text);
std::string ellipses(std::string_view text);
std::string spaces(std::string_view text);

// Joins neighbouring texts and keeps "Mr." on one line with the name behind it. Readers do this to every run.
ir::Inlines tie_abbreviations(ir::Inlines inlines);
bool is_abbreviation(std::string_view word); // one that is tied
std::string untie_abbreviations(std::string_view text); // for an author who types plain spaces

}
