// What the parser reports about a chapter: containers that start and end, and what lies in them, in the order of the
// text. Texts live as long as the call that hands them over.
#pragma once

#include "folvane/import/markdown.hpp"

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::import::markdown {

struct Attributes { // `{#id .class key="a value"}` at the end of a heading or behind a picture
    std::string id = {};
    std::vector<std::string> classes = {};
    std::map<std::string, std::string> attrs = {};
};
enum class Alignment {
    None,
    Left,
    Center,
    Right,
};

// Containers of blocks and of running text.
struct Paragraph {
    bool is_tight = false; // the text of an item in a list without empty lines
};
struct Heading {
    std::uint8_t level = 1;
    Attributes attributes = {};
};
struct Quote { };
struct List {
    std::optional<std::int64_t> start = {}; // of a numbered one
};
struct Item { };
struct CodeBlock {
    std::optional<std::string> info = {}; // of a fenced one
};
class References;
struct HtmlBlock {
    std::string_view text = {}; // all of it, and what its words may refer to
    References const* references = nullptr;
};
struct NoteDefinition {
    std::string label;
};
struct Table {
    std::vector<Alignment> columns;
};
struct TableHead { };
struct TableRow { };
struct TableCell { };
struct Emphasis { };
struct StrongEmphasis { };
struct Strikethrough { };
struct Link {
    std::string address, title;
};
struct Picture {
    std::string address, title;
    Attributes attributes = {};
};
using Container = std::variant<Paragraph, Heading, Quote, List, Item, CodeBlock, HtmlBlock, NoteDefinition, Table, TableHead, TableRow, TableCell, Emphasis, StrongEmphasis, Strikethrough, Link, Picture>;

struct Place { // of a block: from its first visible character to after its last line end
    std::size_t start = 0, end = 0;
    Lines lines = {};
    std::size_t margin = 0; // bytes before it on its first line
};

struct Start {
    Container const& container;
    Place place = {};
};
struct End {
    Container const& container;
    Place place = {};
};
struct Text {
    std::string_view text;
    bool is_literal = false; // written with a backslash or as a character reference, so that it is no markup
};
struct InlineCode {
    std::string_view text;
};
struct Html { // a tag, a comment, or one line of an HTML block
    std::string_view text;
};
struct NoteReference {
    std::string_view label;
};
struct SoftBreak {
    std::size_t line; // of the text that goes on behind it, counted from 0
};
struct HardBreak { };
struct ThematicBreak {
    Place place;
};
using Event = std::variant<Start, End, Text, InlineCode, Html, NoteReference, SoftBreak, HardBreak, ThematicBreak>;

}
