/*
 * Reads and writes reuse.toml, and tells from a file's name whether it belongs to a teaser.
 * load_reuse parses the whole file or fails, then drops the pages that are gone from this book;
 * save_reuse writes a record back through the caller's FileChanges. One table of fields drives
 * both directions, while the brought pictures are handled apart, as a list of inline tables. The
 * teaser functions look at names alone and touch no file.
 */
#include "folvane/reuse_record.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/text.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::reuse_record {

namespace {

constexpr std::string_view file_name = "reuse.toml";
constexpr std::string_view header = "# Pages this book borrows from another, and what they looked like\n"
                                    "# when they were taken. The screen “Linked sections” writes this.\n";

enum class Presence {
    Needed,
    Usual,
    Rare // left out while it is empty
};
struct Field {
    std::string_view key;
    std::string Element::*member;
    Presence presence;
};
// The order here is the order in the file. A text member of Element without a row would be lost on
// saving.
constexpr Field fields[] = {
    { "into", &Element::into, Presence::Needed },
    { "from", &Element::from, Presence::Needed },
    { "take", &Element::take, Presence::Needed },
    { "at", &Element::at, Presence::Usual },
    { "hash", &Element::hash, Presence::Needed },
    { "taken", &Element::taken, Presence::Usual },
    { "copy", &Element::copy, Presence::Rare },
};

BroughtPicture read_picture(TomlValue const& entry)
{
    auto const* table = std::get_if<TomlTable>(&entry.kind);
    // An entry that is no table, or a key that is missing or not a text, gives empty texts here,
    // whereas a faulty page fails the whole reading.
    auto const text = [&](std::string_view key) {
        auto const* found = table ? toml_member<std::string>(*table, key) : nullptr;
        return found ? *found : std::string();
    };
    return { text("from"), text("into"), text("hash") };
}

std::string picture_text(BroughtPicture const& picture)
{
    return filled("{ from = {}, into = {}, hash = {} }", toml_text({ picture.from }), toml_text({ picture.into }), toml_text({ picture.hash }));
}

Result<Element> read_element(TomlValue const& entry)
{
    auto const* table = std::get_if<TomlTable>(&entry.kind);
    if (!table)
        return fail("`element` is not a list of tables");
    Element element;
    for (auto const& [key, member, presence] : fields) {
        if (auto const* text = toml_member<std::string>(*table, key))
            element.*member = *text;
        else if (table->contains(key))
            return fail(filled("`{}` is not a text", key));
        else if (presence == Presence::Needed)
            return fail(filled("missing field `{}`", key));
    }
    // If `pictures` is missing or is not a list, the page has no pictures, and that is no error.
    if (auto const* pictures = toml_member<TomlArray>(*table, "pictures"))
        std::ranges::transform(*pictures, std::back_inserter(element.pictures), read_picture);
    return element;
}

Result<Record> read_record(std::string_view text)
{
    auto const table = TRY(parse_toml(text));
    Record record;
    if (!table.contains("element"))
        return record;
    auto const* entries = toml_member<TomlArray>(table, "element");
    if (!entries)
        return fail("`element` is not a list of tables");
    for (auto const& entry : *entries) {
        auto element = TRY(read_element(entry));
        record.push_back(std::move(element));
    }
    return record;
}

// A path that could lead elsewhere stays in the record, to be told of.
bool was_taken_out(Path const& book_folder, Element const& element)
{
    Path const page = element.into;
    // The count goes over whole parts of the path, so it finds ".." in "a/../b" but not in a name
    // such as "a..b". A zero byte could end the path early for the system.
    auto const is_plain = page.is_relative() && !std::ranges::count(page, Path("..")) && !element.into.contains('\0');
    // A link may lead nowhere and still stand there, so it is tested by itself and keeps the page
    // in the record.
    return is_plain && !files::exists(book_folder / page) && !files::is_link(book_folder / page);
}

}

Result<Record> load_reuse(Path const& book_folder)
{
    auto const path = (book_folder / file_name).string();
    if (!files::exists(path))
        return Record {};
    auto const file = TRY(in_context("reading " + path, files::inside(book_folder, file_name)));
    auto const text = TRY(in_context("reading " + path, files::read_to_string(file)));
    auto record = TRY(in_context(path + " is not something Folvane wrote", read_record(text)));
    // This changes only the record in memory. The file loses such a page when the record is next
    // saved, and goes altogether if no other is left.
    std::erase_if(record, [&](Element const& element) { return was_taken_out(book_folder, element); });
    return record;
}

Result<void> save_reuse(Path const& book_folder, FileChanges& changes, Record const& record)
{
    if (record.empty())
        return files::exists(book_folder / file_name) ? changes.remove(file_name) : Result<void> {};
    std::string text(header);
    for (auto const& element : record) {
        text += "\n[[element]]\n";
        for (auto const& [key, member, presence] : fields)
            if (presence != Presence::Rare || !(element.*member).empty())
                fill(text, "{} = {}\n", key, toml_text({ element.*member }));
        std::vector<std::string> pictures;
        std::ranges::transform(element.pictures, std::back_inserter(pictures), picture_text);
        if (!pictures.empty())
            fill(text, "pictures = [{}]\n", join(pictures, ", "));
    }
    return changes.write(file_name, text);
}

// starts_with is tested first, so that substr cannot begin beyond the end of a short name.
bool is_teaser_file(std::string_view file) { return file.starts_with(teaser_folder) && file.substr(teaser_folder.size()).starts_with(teaser_stem_start); }

bool is_teaser_opener(std::string_view file)
{
    // The ending is sought behind the stem's start, so the two cannot share a hyphen:
    // "manuscript/zz-teaser-00-opening.md" has no stem and is no opener.
    return is_teaser_file(file) && file.substr(teaser_folder.size() + teaser_stem_start.size()).ends_with(teaser_opener_end);
}

// The chapters of "Night Crossing" begin like those of "Night": the longest stem that fits has them.
std::optional<std::string> opener_of(std::span<std::string const> openers, std::string_view page)
{
    std::string const* best = nullptr;
    for (auto const& opener : openers) {
        // Each opener must end in teaser_opener_end, or the subtraction cuts in the wrong place.
        // "manuscript/zz-teaser-night-00-opening.md" gives "manuscript/zz-teaser-night-".
        auto const start = opener.substr(0, opener.size() - teaser_opener_end.size()) + "-";
        // The endings are equally long, so comparing whole names ranks the stems.
        if (page.starts_with(start) && (!best || opener.size() > best->size()))
            best = &opener;
    }
    // An opening page fits its own stem too, but it is no chapter and so gives nothing.
    return best && !page.ends_with(teaser_opener_end) ? std::optional(*best) : std::nullopt;
}

}
