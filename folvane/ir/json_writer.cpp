/*
 * Writes the model as JSON in two ways: as text appended to a single string, for whole books and
 * TOML, and as a tree of values, for blocks. Both writers walk records with `each_member` and ask
 * `is_left_out`, so they leave out the same members. The overloads call each other by the type of
 * each member until they reach plain values.
 */
#include "base/match.hpp"
#include "base/number.hpp"
#include "folvane/ir/shapes.hpp"

#include <nlohmann/json.hpp>

namespace folvane::ir {

namespace {

// Whether the writers leave a member out: it has the value that its type begins with.
template <typename Owner, typename Value> bool is_left_out(Member<Owner, Value> const& member, Value const& value)
{
    // Other members are written even when they hold their default. What is left out here comes
    // back on reading, because the reader begins with the same defaults.
    if (member.presence != Presence::Rare)
        return false;
    // Built once for each pair of types, at its first use, and then only compared with.
    static Owner const usual = {};
    return value == usual.*member.place;
}

// Appends to one text and builds no tree: this runs over the whole book after every save.
struct TextWriter {
    // The string belongs to the caller and must outlive the writer; nested calls append to the
    // same one.
    std::string& out;

    void write(std::string const& text) const { append_json_string(out, text); }
    void write(SectionKind const& kind) const { append_json_string(out, kind.name()); }
    // A string literal would land here, since a pointer turns into a bool more readily than into a
    // std::string. Pass real strings.
    void write(bool value) const { out += value ? "true" : "false"; }
    void write(double value) const { out += json_number(value); }
    void write(std::integral auto value) const { out += std::to_string(value); }

    template <typename T> void write(std::optional<T> const& value) const
    {
        if (value)
            write(*value);
        else
            out += "null";
    }

    template <typename T> void write(std::vector<T> const& values) const
    {
        out += '[';
        for (auto const& value : values) {
            // The address tells the first element, so an equal value later in the list still gets
            // its comma.
            if (&value != &values.front())
                out += ',';
            write(value);
        }
        out += ']';
    }

    void write(std::map<std::string, std::string> const& values) const
    {
        out += '{';
        for (auto const& [key, value] : values) {
            write_key(key);
            write(value);
        }
        out += '}';
    }

    void write(Block const& block) const { write_tagged(block.kind); }
    void write(Inline const& run) const { write_tagged(run.kind); }

    template <Shaped T> void write(T const& record) const
    {
        out += '{';
        write_members(record);
        out += '}';
    }

    template <typename... Kinds> void write_tagged(std::variant<Kinds...> const& kind) const
    {
        auto write_kind = [&]<typename Kind>(Kind const& value) {
            // The name goes in without escaping, so the name in a shape must not need any. With
            // the tag already there, the first member gets a comma from `write_key`.
            out += R"({"t":")";
            out += shape<Kind>.name;
            out += '"';
            write_members(value);
            out += '}';
        };
        std::visit(write_kind, kind);
    }

    template <typename T> void write_members(T const& record) const
    {
        each_member(record, [&](auto const& member, auto const& value) {
            if (is_left_out(member, value))
                return;
            write_key(member.name);
            write(value);
        });
    }

    void write_key(std::string_view key) const
    {
        // The last character tells whether a member came before: only right after an opening brace
        // is there no comma. The brace must therefore be written first, and `out` must not be
        // empty. Text that ends in "{" does no harm, as its closing quote follows.
        if (out.back() != '{')
            out += ',';
        append_json_string(out, key);
        out += ':';
    }
};

struct ValueWriter {
    template <typename T> static Json value_of(T const& value) { return value; } // texts, numbers and maps

    template <typename T> static Json value_of(std::optional<T> const& value) { return value ? value_of(*value) : Json(nullptr); }

    template <typename T> static Json value_of(std::vector<T> const& values)
    {
        auto array = Json::array();
        for (auto const& value : values)
            array.push_back(value_of(value));
        return array;
    }

    static Json value_of(Block const& block) { return value_of_kind(block.kind); }
    static Json value_of(Inline const& run) { return value_of_kind(run.kind); }

    template <Shaped T> static Json value_of(T const& record)
    {
        auto object = Json::object();
        each_member(record, [&](auto const& member, auto const& value) {
            if (!is_left_out(member, value))
                object.emplace(member.name, value_of(value));
        });
        return object;
    }

    template <typename... Kinds> static Json value_of_kind(std::variant<Kinds...> const& kind)
    {
        return std::visit([]<typename Kind>(Kind const& value) {
            auto object = value_of(value);
            // The object sorts its members, so adding the tag last makes no difference to their
            // order.
            object.emplace("t", shape<Kind>.name);
            return object;
        },
            kind);
    }
};

// A table writes plain values first, then lists of tables, then tables: the order in which TOML can write them.
enum class TomlGroup {
    Plain,
    Tables,
    Table
};

TomlGroup group_of(TomlValue const& value)
{
    auto is_table = [](TomlValue const& item) { return std::holds_alternative<TomlTable>(item.kind); };
    if (is_table(value))
        return TomlGroup::Table;
    auto const* array = std::get_if<TomlArray>(&value.kind);
    // One table among the direct items is enough. An empty array is plain, and so is an array
    // whose tables lie deeper, within inner arrays.
    return array && std::ranges::any_of(*array, is_table) ? TomlGroup::Tables : TomlGroup::Plain;
}

void append_toml(std::string& out, TomlValue const& value)
{
    TextWriter writer { out };
    auto write = Match {
        [&](TomlDate const& date) {
            // A date becomes an object with this one member, which keeps it apart from a string
            // with the same text.
            out += R"({"$__toml_private_datetime":)";
            writer.write(date.text);
            out += '}';
        },
        [&](TomlArray const& array) {
            out += '[';
            for (auto const& item : array) {
                if (&item != &array.front())
                    out += ',';
                append_toml(out, item);
            }
            out += ']';
        },
        [&](TomlTable const& table) {
            out += '{';
            // Each member belongs to exactly one group, so three passes write it once. A table
            // with a = {…}, b = 1 and c = [{…}] comes out as b, c, a. A group without members
            // leaves no stray comma, because `write_key` looks only at the last character.
            for (auto group : { TomlGroup::Plain, TomlGroup::Tables, TomlGroup::Table })
                for (auto const& [key, member] : table)
                    if (group_of(member) == group) {
                        writer.write_key(key);
                        append_toml(out, member);
                    }
            out += '}';
        },
        [&](auto const& plain) { writer.write(plain); },
    };
    // Strings, numbers and booleans fall to the last lambda, and the overloads of `write` tell
    // them apart.
    std::visit(write, value.kind);
}

}

std::string book_to_json(Book const& book)
{
    // Growing a text of this size bit by bit takes longer than writing it.
    std::size_t length = 0;
    for (auto const& section : book.sections)
        visit_inlines(section.blocks, [&](Inline const& run) {
            auto const* words = std::get_if<Str>(&run.kind);
            // An estimate: 50 bytes for the tags and braces of each inline, plus its words, so a
            // Str of 80 bytes counts 130. An Emph around it adds another 50, since nested runs are
            // visited too.
            length += 50 + (words ? words->v.size() : 0);
        });
    std::string text;
    // An eighth is added for what was not counted, such as the metadata: 8000 becomes 9000. Too
    // low a guess only costs another growth of the string.
    text.reserve(length + length / 8);
    TextWriter { text }.write(book);
    return text;
}

std::string toml_to_json(TomlValue const& value)
{
    std::string text;
    append_toml(text, value);
    return text;
}

// `read_blocks` takes this form back, as blocks bear their names under "t" and not numbers.
Json blocks_to_value(Blocks const& blocks) { return ValueWriter::value_of(blocks); }

}
