// The book model: the one form of a book in memory that every part of the program shares. It is plain data; a value owns
// everything below it, and copying copies the whole tree. Names of fields and variants are also those of its JSON form.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "base/toml.hpp"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <span>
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
    std::optional<std::uint32_t> width = {}; // in percent of the text's width; else as the design sets pictures
    bool operator==(Image const&) const = default;
};
struct Plate { // takes a page of its own, and has no number
    std::string src, alt = {};
    std::optional<Inlines> caption = {};
    std::optional<std::string> label = {};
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

// What a section is. A heading may also name it with a word of the author's own, which is kept: then it is `Other`.
class SectionKind {
public:
    enum Known : std::uint8_t { // in book order: front matter, the body, back matter
        HalfTitle,
        TitlePage,
        Copyright,
        Dedication,
        Epigraph,
        Contents,
        Foreword,
        Preface,
        Introduction,
        Cast,
        Map,
        Blurbs,
        Book,
        Part,
        Chapter,
        Interlude,
        Untitled,
        Prologue,
        Epilogue,
        Afterword,
        Acknowledgments,
        AboutAuthor,
        AlsoBy,
        Appendix,
        Glossary,
        Notes,
        Newsletter,
        Excerpt,
        Colophon,
        Bibliography,
        Other,
    };

    SectionKind(Known kind = Chapter)
        : known_(kind)
    {
    }
    explicit SectionKind(std::string_view name);

    Known known() const { return known_; }
    std::string_view name() const; // in JSON, headings and file names: "about-author"
    bool operator==(SectionKind const&) const = default;

private:
    Known known_;
    std::string own_word_ = {}; // of `Other`
};

struct Section {
    std::string id;
    SectionKind kind = SectionKind::Chapter;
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
std::string author_line(Metadata const& meta); // "A, B and C"
std::string series_line(Metadata const& meta); // "Moorland Book 2"; nothing for a book by itself

struct Book {
    Metadata meta;
    std::vector<Section> sections = {}; // flat, in reading order; parts and member books are sections themselves
    bool operator==(Book const&) const = default;
};

// ---- Kinds of sections ----

enum class Matter {
    Front,
    Body,
    Back,
    Unknown, // of a word of the author's own
};
enum class Opener {
    Usual,
    OfChapter, // its first paragraph may begin with a drop capital
};
struct KindRow {
    SectionKind::Known kind;
    std::string_view name; // in JSON, headings and file names
    Matter matter;
    Opener opener;
    std::string_view called; // in the window
    std::string_view title; // of a new one that got none; empty where the program or nobody writes such a title
    std::string_view ebook_type; // what a reading system may look for; empty where it has no word for it
};
std::span<KindRow const> section_kinds(); // in book order, without `Other`
KindRow const& row_of(SectionKind const& kind);
std::optional<SectionKind> known_kind(std::string_view name);

bool is_front_matter_kind(SectionKind const& kind);
bool is_body_matter(SectionKind const& kind);
bool is_back_matter(SectionKind const& kind);
bool is_part_or_book(SectionKind const& kind);
std::string_view opening_word(SectionKind const& kind); // under which the design describes its opening: "part", "book", else "chapter"

Section new_chapter_section(std::string id);

// Gives each section an id that no other bears; the first with an id keeps it. A group is what belongs together: one
// file, the files of a book, the members of a set. A link "#x" leads to what bore *x* in its own group, if anything
// did, and follows it to its new id. Names of pictures and tables that two groups share are parted the same way.
void make_section_ids_unique(std::span<std::span<Section> const> groups);
void make_section_ids_unique(std::span<Section> sections); // all one group

// "Chapter One: The Beginning!" becomes "chapter-one-the-beginning". Nothing left of the text: the fallback.
std::string slugify(std::string_view text, std::string_view fallback);

// Adds the visible text to `out`: a line break gives a space, notes and pictures give nothing.
void plain_text(Inlines const& inlines, std::string& out);
std::string plain_text(Inlines const& inlines);

std::uint64_t count_words_in_text(Inlines const& inlines);
// The words of the running text: no code, notes or captions of pictures.
std::uint64_t count_words(Block const& block);
std::uint64_t count_words(Blocks const& blocks);

// These reach every block and every inline at any depth, in reading order: also in captions, attributions, titles, table
// cells, conversations and notes. A block or an inline comes before what it holds.
void visit_blocks(Blocks const& blocks, std::function<void(Block const&)> const& visit);
void visit_blocks(Blocks& blocks, std::function<void(Block&)> const& visit);
void visit_inlines(Blocks const& blocks, std::function<void(Inline const&)> const& visit);
void visit_inlines(Blocks& blocks, std::function<void(Inline&)> const& visit);

// Puts other inlines in the place of those for which it gives some.
void replace_inlines(Blocks& blocks, std::function<std::optional<Inlines>(Inline const&)> const& replacement);

bool link_allowed(std::string_view target); // scripts, files and unknown schemes are refused
bool names_a_file(std::string_view picture_source); // it is neither empty nor an address: "https://…", "data:…"

// All that follow rest on the same walk. A section's own `image` is left to their callers.
void visit_pictures(Blocks& blocks, std::function<void(std::string& source)> const& visit);
void visit_pictures_in_inlines(Inlines& inlines, std::function<void(std::string& source)> const& visit);
void collect_picture_sources(Blocks const& blocks, std::vector<std::string>& sources);
void rewrite_picture_sources(Blocks& blocks, std::map<std::string, std::string> const& new_sources);

// What cross references call a block; null for one that bears no name. Pictures, plates and tables can have one.
std::string const* name_of(Block const& block);
std::string* name_of(Block& block);
std::string words_for(Block const& block); // that tell such a block from others: its caption, else its description

// What cross references need: the section that holds a named picture or table. Of two with one name the later one stays.
void map_labels_to_section(Blocks const& blocks, std::string const& section_id, std::map<std::string, std::string>& sections);

// Numbers member books, parts and chapters. Where authors count in their titles ("One", "2", "IV"), the sections keep
// their `number` but are no longer `numbered`, so that no page says it twice. Takes a book that was just read.
struct NumberingRestarts {
    bool at_book = true; // parts and chapters begin anew in each member book of a set
    bool at_part = false; // chapters begin anew in each part
};
void number_sections(Book& book, NumberingRestarts restarts = {});

// The JSON form. The text has its members in the order of the fields above and is only ever hashed; the values, whose
// members are sorted, go to the editor, which sends them back.
std::string book_to_json(Book const& book);
std::string toml_to_json(TomlValue const& value);
Json blocks_to_value(Blocks const& blocks);
Result<Blocks> read_blocks(Json const& value); // all or nothing; a refusal names the member at fault

}
