// What a stretch of a laid-out document is to a reader who can't see it: a heading, a cell, a link. A tag in a frame
// begins it, another ends it. The engine sets no tags; they are for documents that are built by hand.
#pragma once

#include "typst/document.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

namespace structure {

// What is drawn but not read.
struct Hide { };
struct Repeat { };
struct Artifact {
    enum class Kind {
        Header,
        Footer,
        Watermark,
        PageNumber,
        LineNumber,
        Redaction,
        Bates,
        Page,
        Pagination,
        Layout,
        Background,
        Other
    };
    Kind kind = Kind::Other;
};

// Running text.
struct Title { };
struct Heading {
    std::uint64_t level = 1;
    std::string title = {}; // as plain text
    bool holds_context = false; // some of its text is known only on the page
    std::string label = {};
    bool is_bookmarked = true;
};
struct Paragraph { };
struct Quote {
    bool is_block = false;
};
struct Raw {
    bool is_block = false;
};
struct RawLine { };
struct Link {
    std::optional<std::string> alt = {};
};
struct Footnote { }; // its mark in the text
struct FootnoteEntry { };
struct Place {
    bool floats = false;
};

// Lists of all kinds, and their parts.
struct List {
    enum class Kind {
        Bullets,
        Numbers,
        Terms
    };
    Kind kind = {};
};
struct ListItemLabel { };
struct ListItemBody { };
struct Term { }; // stands inside its description
struct TermDescription { };
struct Bibliography {
    bool is_numbered = false;
};
struct BibliographyEntry { };
struct Outline { }; // a table of contents
struct OutlineEntry {
    std::uint64_t level = 1;
};
struct Label { }; // the number before an entry or a note

// Things to look at.
struct Figure {
    std::optional<std::string> alt = {};
};
struct FigureCaption { };
struct Image {
    std::optional<std::string> alt = {};
};
struct Equation {
    std::optional<std::string> alt = {};
    bool is_block = false;
};

// Tables and grids count in cells, from 0; gutters don't count.
struct Rows {
    std::uint32_t begin = 0, end = 0;
};
struct Table {
    struct Header {
        Rows rows = {};
        std::uint32_t level = 1;
    };
    std::uint32_t columns = 0, rows = 0;
    std::vector<Header> headers = {};
    std::optional<Rows> footer = {};
    std::optional<std::string> summary = {};
};
struct CellPlace {
    std::uint32_t x = 0, y = 0, colspan = 1, rowspan = 1;
};
struct CellKind {
    enum class Role {
        Body,
        Header,
        Footer
    };
    enum class Scope {
        Column,
        Row,
        Both
    };
    Role role = {};
    Scope scope = {}; // this and the next: of a header
    std::uint32_t level = 1;
};
struct TableCell {
    struct Borders {
        std::optional<Stroke> top = {}, bottom = {}, left = {}, right = {};
    };
    CellPlace place = {};
    bool is_repeated = false; // the copy of a head or a foot on a later page
    std::optional<CellKind> kind = {}; // none: that of its row
    Borders borders = {};
    std::optional<Paint> fill = {};
};
struct Grid {
    std::uint32_t columns = 0, rows = 0;
};
struct GridCell {
    CellPlace place = {};
    bool is_repeated = false;
};

// Styles of text.
struct TextLength {
    double points = 0, em = 0;
};
struct Strong { };
struct Emph { };
struct Super {
    TextLength rise = { .em = 0.5 };
};
struct Sub {
    TextLength drop = { .em = 0.2 };
};
struct Highlight {
    std::optional<Paint> fill = {};
};
struct Decoration {
    enum class Kind {
        Underline,
        Overline,
        Strike
    };
    Kind kind = {};
    std::optional<Paint> paint = {};
    std::optional<TextLength> thickness = {};
};

struct Other { }; // means nothing to the structure

using Kind = std::variant<Other, Hide, Repeat, Artifact, Title, Heading, Paragraph, Quote, Raw, RawLine, Link, Footnote, FootnoteEntry, Place,
    List, ListItemLabel, ListItemBody, Term, TermDescription, Bibliography, BibliographyEntry, Outline, OutlineEntry, Label,
    Figure, FigureCaption, Image, Equation, Table, TableCell, Grid, GridCell, Strong, Emph, Super, Sub, Highlight, Decoration>;

}

struct Element {
    structure::Kind kind = {};
    Span span = {};
};

}
