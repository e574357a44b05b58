// Which chapters an editor's copy hasn't got. The editor may have cut them, or sent a part of the book: the author is asked about them.
// So whoever finds out which chapter is which asks here first. However much a new one looks like a chapter that is missing, or stands
// in its place, it isn't that chapter.
//
// An example. Two recipes went out, and the copy has these:      # Apple Pie      # Cherry Tart
// “Rub the butter into the flour” stands in all of them. But the copy has not a word of plums, so the Plum Tart is missing.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace folvane::missing_chapters {

struct Paragraph {
    std::size_t chapter;
    std::string text;
};

// By chapter of the book. One that says nothing of its own is never missing.
std::vector<bool> find(std::vector<Paragraph> const& book, std::size_t chapters, std::vector<Paragraph> const& copy);

}
