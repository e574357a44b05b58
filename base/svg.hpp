// The text of an SVG drawing as a tree, so that it can be written anew. Programs put more into a drawing than is drawn: a
// document type, scripts, their own notes, names of files beside it. Some readers of ebooks refuse the book for any of
// these, so the tree holds nothing but what shows.
#pragma once

#include "base/result.hpp"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::svg {

struct Node {
    std::string name; // "path"; empty for a text
    std::string text = {};
    std::vector<std::pair<std::string, std::string>> attributes = {};
    std::vector<Node> children = {};

    std::string_view attribute(std::string_view attribute_name) const; // empty when there is none
    void set(std::string_view attribute_name, std::string value);
};

// Of labels in several languages the tree has those in the book's, else the first.
Result<Node> read(std::string_view drawing, std::string_view language = {});
bool has_languages(std::string_view drawing); // a quick look
std::string write(Node const& root);

void number_ids(Node& root); // "a1", "a2" …: some programs write others each time

// Some programs keep the words of a drawing in a form that only they, or only web browsers, set. Paper is without them.
bool loses_words(std::string_view drawing);

// The bytes of a file that the drawing names, or nothing for one that is not to be had.
using LinkedFile = std::function<std::optional<std::string>(std::string const& name)>;

// Puts the pictures that a drawing links to into the drawing itself. One that is not to be had goes: no program would show it.
Result<void> carry_linked_pictures(Node& root, LinkedFile const& linked_file);
bool links_to_pictures(std::string_view drawing); // a quick look

}
