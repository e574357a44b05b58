// What each type of the book model holds, under the names and in the order of its JSON form. Writing, reading and
// walking a book all follow these tables: a new member is a new entry here.
#pragma once

#include "folvane/ir.hpp"

#include <tuple>

namespace folvane::ir {

// This matters to reading and writing only. each_member hands over members of every presence, and
// its visitor has to heed the difference where there is one.
enum class Presence {
    Needed, // a reader refuses a value without this member
    Usual, // a reader takes the type's own default for it
    Rare, // and the writers leave that default out
};

// Holds a pointer to member, not a value, so one constant description serves all objects of the
// type: `owner.*place` gives the member of the object at hand.
template <typename Owner, typename Value> struct Member {
    std::string_view name;
    Value Owner::*place;
    Presence presence;
};

// The members differ in type, so they need a tuple and are gone through at compile time rather
// than in a loop.
template <typename... Members> struct Shape {
    std::string_view name;
    std::tuple<Members...> members;
};

// These three deduce both types from the pointer, so a table names only the member and its
// presence.
template <typename Owner, typename Value> constexpr Member<Owner, Value> needed(std::string_view name, Value Owner::*place) { return { name, place, Presence::Needed }; }
template <typename Owner, typename Value> constexpr Member<Owner, Value> usual(std::string_view name, Value Owner::*place) { return { name, place, Presence::Usual }; }
template <typename Owner, typename Value> constexpr Member<Owner, Value> rare(std::string_view name, Value Owner::*place) { return { name, place, Presence::Rare }; }
template <typename... Members> constexpr Shape<Members...> make_shape(std::string_view name, Members... members) { return { name, { members... } }; }

// The mark of a type without a table. The general `shape` below has this type, and each
// specialization replaces it with a Shape.
struct NoShape { };
// A specialization must be seen before its first use. A type whose table is missing still compiles
// in the walks, but they pass over all it holds.
template <typename T> inline constexpr NoShape shape;
// The const is taken off first, so that `Section const` finds the table of Section.
template <typename T>
concept Shaped = !std::is_same_v<std::remove_cvref_t<decltype(shape<std::remove_cv_t<T>>)>, NoShape>;

template <> inline constexpr auto shape<Str> = make_shape("Str", needed("v", &Str::v));
// A table without members still makes the type Shaped; each_member then calls nothing.
template <> inline constexpr auto shape<Break> = make_shape("Break");
template <> inline constexpr auto shape<Emph> = make_shape("Emph", needed("c", &Emph::c));
template <> inline constexpr auto shape<Strong> = make_shape("Strong", needed("c", &Strong::c));
template <> inline constexpr auto shape<SmallCaps> = make_shape("SmallCaps", needed("c", &SmallCaps::c));
template <> inline constexpr auto shape<Underline> = make_shape("Underline", needed("c", &Underline::c));
template <> inline constexpr auto shape<Strike> = make_shape("Strike", needed("c", &Strike::c));
template <> inline constexpr auto shape<Sup> = make_shape("Sup", needed("c", &Sup::c));
template <> inline constexpr auto shape<Sub> = make_shape("Sub", needed("c", &Sub::c));
template <> inline constexpr auto shape<Mono> = make_shape("Mono", needed("c", &Mono::c));
template <> inline constexpr auto shape<Link> = make_shape("Link", needed("href", &Link::href), needed("c", &Link::c));
// The picture's source can't be left out, but a missing alternative text is read as the default.
template <> inline constexpr auto shape<InlineImage> = make_shape("InlineImage", needed("src", &InlineImage::src), usual("alt", &InlineImage::alt));
// A walk that comes to a note goes on into its blocks, so blocks can be met below inlines.
template <> inline constexpr auto shape<Note> = make_shape("Note", needed("blocks", &Note::blocks));

// Messages are neither blocks nor inlines. A walk calls no visitor for the message itself and only
// passes through to what it holds.
template <> inline constexpr auto shape<Message> = make_shape("Message", usual("from", &Message::from), needed("c", &Message::c));

template <> inline constexpr auto shape<Para> = make_shape("Para", usual("role", &Para::role), needed("c", &Para::c));
template <> inline constexpr auto shape<Heading> = make_shape("Heading",
    needed("level", &Heading::level), needed("c", &Heading::c), usual("id", &Heading::id), usual("classes", &Heading::classes), usual("attrs", &Heading::attrs));
template <> inline constexpr auto shape<SceneBreak> = make_shape("SceneBreak", usual("style", &SceneBreak::style));
// The order of the entries is also the order of a walk: the quoted blocks come before the
// attribution.
template <> inline constexpr auto shape<BlockQuote> = make_shape("BlockQuote", needed("blocks", &BlockQuote::blocks), usual("attribution", &BlockQuote::attribution));
template <> inline constexpr auto shape<Verse> = make_shape("Verse", needed("lines", &Verse::lines));
template <> inline constexpr auto shape<List> = make_shape("List", usual("ordered", &List::ordered), usual("start", &List::start), needed("items", &List::items));
template <> inline constexpr auto shape<Image> = make_shape("Image",
    needed("src", &Image::src), usual("alt", &Image::alt), usual("label", &Image::label), usual("caption", &Image::caption), rare("full_page", &Image::full_page), rare("width", &Image::width));
// Here the label is Rare, while that of Image is Usual: an unlabelled plate is written without the
// entry, an unlabelled image with its default.
template <> inline constexpr auto shape<Plate> = make_shape("Plate", needed("src", &Plate::src), usual("alt", &Plate::alt), usual("caption", &Plate::caption), rare("label", &Plate::label));
template <> inline constexpr auto shape<Code> = make_shape("Code", needed("text", &Code::text), usual("lang", &Code::lang));
// A table is named by `id`, where images and plates use `label`; name_of in the walks brings the
// two together.
template <> inline constexpr auto shape<Table> = make_shape("Table",
    needed("header", &Table::header), needed("rows", &Table::rows), usual("align", &Table::align), usual("caption", &Table::caption), usual("id", &Table::id));
template <> inline constexpr auto shape<Messages> = make_shape("Messages", usual("items", &Messages::items));
template <> inline constexpr auto shape<Written> = make_shape("Written", needed("blocks", &Written::blocks));
template <> inline constexpr auto shape<Aligned> = make_shape("Aligned", needed("how", &Aligned::how), needed("blocks", &Aligned::blocks));
template <> inline constexpr auto shape<Aside> = make_shape("Aside", usual("kind", &Aside::kind), usual("title", &Aside::title), needed("blocks", &Aside::blocks));
template <> inline constexpr auto shape<PageBreak> = make_shape("PageBreak");

// No member is Needed, so a section may be written with just those that differ from the defaults.
// The Rare ones don't appear in the written form until they are set to something else.
template <> inline constexpr auto shape<Section> = make_shape("Section",
    usual("id", &Section::id), usual("kind", &Section::kind), usual("title", &Section::title), usual("subtitle", &Section::subtitle),
    usual("number", &Section::number), usual("numbered", &Section::numbered), usual("in_toc", &Section::in_toc), usual("show_title", &Section::show_title),
    rare("in_print", &Section::in_print), rare("in_ebook", &Section::in_ebook), usual("blocks", &Section::blocks), usual("source", &Section::source),
    rare("image", &Section::image), rare("author", &Section::author));
template <> inline constexpr auto shape<Contributor> = make_shape("Contributor", usual("name", &Contributor::name), usual("role", &Contributor::role));
// The strings are the names in stored books. Renaming one makes readers take the default for older
// data without refusing it, as nothing here is Needed. Renaming only the C++ member leaves the
// stored form as it was.
template <> inline constexpr auto shape<Metadata> = make_shape("Metadata",
    usual("title", &Metadata::title), rare("price", &Metadata::price), usual("subtitle", &Metadata::subtitle), usual("author", &Metadata::author),
    usual("authors", &Metadata::authors), rare("contributors", &Metadata::contributors), usual("series", &Metadata::series),
    usual("series_index", &Metadata::series_index), usual("publisher", &Metadata::publisher), usual("imprint_logo", &Metadata::imprint_logo),
    usual("isbn", &Metadata::isbn), usual("language", &Metadata::language), usual("published", &Metadata::published),
    usual("copyright_year", &Metadata::copyright_year), usual("copyright_holder", &Metadata::copyright_holder), usual("description", &Metadata::description),
    usual("keywords", &Metadata::keywords), usual("cover", &Metadata::cover), usual("uid", &Metadata::uid));
// Both members are Usual, so a value without either still reads as a book of defaults.
template <> inline constexpr auto shape<Book> = make_shape("Book", usual("meta", &Book::meta), usual("sections", &Book::sections));

// Calls `visit` with each member's description and its value.
template <typename Owner, typename Visit> void each_member(Owner& owner, Visit const& visit)
{
    // The fold over the comma calls `visit` from the first entry to the last. A const owner gives
    // const members, so the same function serves reading and changing. A type without a table
    // fails to compile here, as NoShape has no `members`.
    std::apply([&](auto const&... member) { (visit(member, owner.*member.place), ...); }, shape<std::remove_cv_t<Owner>>.members);
}

}
