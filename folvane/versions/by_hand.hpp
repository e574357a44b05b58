// What an editor corrected beside the words of running text: titles, subheadings, quotations, lists, verse, tables, captions,
// breaks, notes, italics. None of it lands, and neither does any change in a chapter that is kept as a Word document. The
// author makes these corrections by hand, and wants a list.
#pragma once

#include "folvane/versions/written_book.hpp"

#include <string>
#include <vector>

namespace folvane::by_hand {

struct Correction {
    std::string chapter; // by its title, as it went out
    std::string before, after; // as Markdown; empty for what was added, or cut
};

// Without those that the author's book has already.
std::vector<Correction> corrections(
    written_book::WrittenBook const& sent, written_book::WrittenBook const& copy, written_book::WrittenBook const& mine);

}
