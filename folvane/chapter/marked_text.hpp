// Markdown cut into the pieces by which two texts are compared: words, single marks and spaces, and what nobody sees.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace folvane::chapter {

struct Piece {
    enum class Kind {
        Word,
        Mark,
        Space,
        Html, // a comment or a tag
        Title, // of a link or a picture, with the blanks before it
    };
    Kind kind;
    std::string_view text;
    std::string says = {}; // another way to write it: "&nbsp;" says a space

    std::string_view seen() const { return says.empty() ? text : says; }
    bool is_unseen() const { return kind == Kind::Html || kind == Kind::Title; }
};
std::vector<Piece> pieces_of(std::string_view text);

// The author's text with the changes that lead from one text of the writer's to another. It keeps its line ends, its way of
// marking and what is unseen, as far as the words beside them stay.
std::string with_changes(std::string_view authors, std::string_view written_before, std::string_view written_now);

}
