// What an editor corrected beside the words of running text: titles, subheadings, quotations, lists, verse, tables, captions,
// breaks, notes, italics. None of it lands, and neither does any change in a chapter that is kept as a Word document. The
// author makes these corrections by hand, and wants a list.
#pragma once

#include "base/result.hpp"
#include "folvane/versions/proposals.hpp"
#include "folvane/versions/written_book.hpp"

#include <string>
#include <vector>

namespace folvane::by_hand {

struct Correction {
    std::string chapter; // by its title, as it went out
    std::string follows; // the words that it stands behind in the author's book; empty where the chapter begins
    std::string before, after; // as Markdown; empty for what was added, or cut. What is the same goes there, and a subheading with its section
};

std::string written(proposals::Parts const& parts); // as Markdown

// In the order of the book, without those that the author has made already. What counts as moved, the words or what they passed,
// depends on what was answered: the suggestions say the same of it.
Result<std::vector<Correction>> corrections(
    written_book::Shared const& sent, written_book::Shared const& copy, proposals::Answers const& answers, written_book::Shared const& mine);

}
