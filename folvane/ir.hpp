// The book model: the one form of a book in memory that every part of the program shares. It is plain data; a value owns
// everything below it, and copying copies the whole tree. Names of fields and variants are also those of its JSON form.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::ir {

struct Inline;
struct Block;
using Inlines = std::vector<Inline>;
using Blocks = std::vector<Block>;

struct Str {
    std::string v;
    bool operator==(Str const&) const = default;
};
struct Break {
    bool operator==(Break const&) const = default;
};
struct Emph {
    Inlines c;
    bool operator==(Emph const&) const = default;
};
struct Strong {
    Inlines c;
    bool operator==(Strong const&) const = default;
};
struct SmallCaps {
    Inlines c;
    bool operator==(SmallCaps const&) const = default;
};
struct Underline {
    Inlines c;
    bool operator==(Underline const&) const = default;
};
struct Strike {
    Inlines c;
    bool operator==(Strike const&) const = default;
};
struct Sup {
    Inlines c;
    bool operator==(Sup const&) const = default;
};
struct Sub {
    Inlines c;
    bool operator==(Sub const&) const = default;
};
struct Mono {
    Inlines c;
    bool operator==(Mono const&) const = default;
};
struct Link {
    std::string href;
    Inlines c;
    bool operator==(Link const&) const = default;
};
struct InlineImage {
    std::string src, alt;
    bool operator==(InlineImage const&) const = default;
};
struct Note { // its content stands in place of the reference
    Blocks blocks;
    bool operator==(Note const&) const; // Block is not complete here
};

struct Inline {
    std::variant<Str, Break, Emph, Strong, SmallCaps, Underline, Strike, Sup, Sub, Mono, Link, InlineImage, Note> kind;
    bool operator==(Inline const&) const = default;
};

struct Message { // one turn of a conversation
    std::string from;
    Inlines c;
    bool operator==(Message const&) const = default;
};

struct Para {
    std::string role = "body"; // "first" opens a chapter
    Inlines c = {};
    bool operator==(Para const&) const = default;
};
struct Heading {
    std::uint8_t level = 1;
    Inlines c = {};
    std::string id = {};
    std::vector<std::string> classes = {};
    std::map<std::string, std::string> attrs = {};
    bool operator==(Heading const&) const = default;
};
struct SceneBreak {
    std::optional<std::string> style = {}; // "asterism", "rule", "ornament" or "blank"
    bool operator==(SceneBreak const&) const = default;
};
struct BlockQuote {
    Blocks blocks;
    std::optional<Inlines> attribution = {};
    bool operator==(BlockQuote const&) const;
};
struct Verse {
    std::vector<Inlines> lines;
    bool operator==(Verse const&) const = default;
};
struct List {
    bool ordered = false;
    std::int64_t start = 1;
    std::vector<Blocks> items = {};
    bool operator==(List const&) const;
};
struct Image {
    std::string src, alt = {};
    std::optional<std::string> label = {}; // what cross references call it
    std::optional<Inlines> caption = {};
    bool full_page = false;
    bool operator==(Image const&) const = default;
};
struct Plate { // takes a page of its own, without number or name
    std::string src, alt = {};
    std::optional<Inlines> caption = {};
    bool operator==(Plate const&) const = default;
};
struct Code {
    std::string text;
    std::optional<std::string> lang = {};
    bool operator==(Code const&) const = default;
};
using Cell = Blocks;
using Row = std::vector<Cell>;
struct Table {
    Row header = {};
    std::vector<Row> rows = {};
    std::optional<std::vector<std::string>> align = {}; // "left", "center" or "right" for each column
    std::optional<Inlines> caption = {};
    std::optional<std::string> id = {};
    bool operator==(Table const&) const;
};
struct Messages {
    std::vector<Message> items;
    bool operator==(Messages const&) const = default;
};
struct Written { // something a character wrote
    Blocks blocks;
    bool operator==(Written const&) const;
};
struct Aligned {
    std::string how; // "left", "center" or "right"
    Blocks blocks;
    bool operator==(Aligned const&) const;
};
struct Aside {
    std::string kind = "note";
    std::optional<Inlines> title = {};
    Blocks blocks = {};
    bool operator==(Aside const&) const;
};
struct PageBreak {
    bool operator==(PageBreak const&) const = default;
};

struct Block {
    std::variant<Para, Heading, SceneBreak, BlockQuote, Verse, List, Image, Plate, Code, Table, Messages, Written, Aligned, Aside, PageBreak> kind;
    bool operator==(Block const&) const = default;
};

struct Section {
    std::string id;
    std::string kind = "chapter";
    std::optional<std::string> title = {};
    std::optional<std::string> subtitle = {};
    std::optional<std::uint32_t> number = {};
    bool numbered = true;
    bool in_toc = true;
    bool show_title = true;
    bool in_print = true;
    bool in_ebook = true;
    Blocks blocks = {};
    std::optional<std::string> source = {}; // the manuscript file; absent for pages that the program writes
    std::optional<std::string> image = {}; // "" means none, even if the design has one
    std::optional<std::string> author = {};
    bool operator==(Section const&) const = default;
};

struct Contributor {
    std::string name, role;
    bool operator==(Contributor const&) const = default;
};

struct Metadata {
    std::string title;
    std::optional<double> price = {};
    std::optional<std::string> subtitle = {};
    std::string author = {};
    std::vector<std::string> authors = {};
    std::vector<Contributor> contributors = {};
    std::optional<std::string> series = {};
    std::optional<std::int64_t> series_index = {};
    std::optional<std::string> publisher = {};
    std::optional<std::string> imprint_logo = {};
    std::optional<std::string> isbn = {};
    std::string language = "en";
    std::optional<std::string> published = {};
    std::optional<std::string> copyright_year = {};
    std::optional<std::string> copyright_holder = {};
    std::optional<std::string> description = {};
    std::vector<std::string> keywords = {};
    std::optional<std::string> cover = {};
    std::optional<std::string> uid = {};
    bool operator==(Metadata const&) const = default;
};

struct Book {
    Metadata meta;
    std::vector<Section> sections = {}; // flat, in reading order; parts and member books are sections themselves
    bool operator==(Book const&) const = default;
};

// Adds the visible text to `out`: a line break gives a space, notes and pictures give nothing.
void plain_text(Inlines const& inlines, std::string& out);
std::string plain_text(Inlines const& inlines);

}
