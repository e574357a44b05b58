#include "folvane/tomledit.hpp"

#include "base/files.hpp"
#include "base/folder_lock.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#define TOML_HEADER_ONLY 1
#define TOML_EXCEPTIONS 0
#include <toml++/toml.h>

#include <algorithm>

namespace folvane {

namespace {

constexpr std::string_view byte_order_mark = "\uFEFF";

// ---- Values as text ----

std::string string_text(std::string_view text)
{
    constexpr auto digits = "0123456789abcdef";
    std::string out = "\"";
    for (char c : text) {
        auto byte = static_cast<unsigned char>(c);
        if (c == '"' || c == '\\')
            out += { '\\', c };
        else if (c == '\n')
            out += "\\n";
        else if (c == '\r')
            out += "\\r";
        else if ((byte < 0x20 && c != '\t') || byte == 0x7f)
            out += { '\\', 'u', '0', '0', digits[byte >> 4], digits[byte & 15] };
        else
            out += c;
    }
    return out + '"';
}

bool is_bare_key(std::string_view key)
{
    constexpr std::string_view allowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    return !key.empty() && key.find_first_not_of(allowed) == std::string_view::npos;
}

std::string float_text(double number)
{
    auto text = shortest_decimal(number);
    auto reads_as_integer = text.find_first_not_of("-0123456789") == std::string::npos;
    return reads_as_integer ? text + ".0" : text;
}

// ---- Where the values of a text stand ----

struct ValueEnd {
    std::size_t line = 0; // counted from 0
    std::size_t byte = 0; // of that line, behind the value
};

// By the line on which the value begins. A text that isn't TOML has none.
using ValueEnds = std::map<std::size_t, ValueEnd>;

std::size_t byte_of_column(std::string_view line, std::size_t column)
{
    std::size_t byte = 0;
    for (std::size_t at = 1; at < column && byte < line.size(); ++at)
        next_character(line, byte);
    return byte;
}

void find_value_ends(toml::node const& node, std::vector<std::string_view> const& lines, ValueEnds& ends)
{
    auto is_written_table = [](toml::node const& value) { return value.is_table() && !value.as_table()->is_inline(); };

    if (is_written_table(node)) {
        for (auto const& [key, value] : *node.as_table())
            find_value_ends(value, lines, ends);
    } else if (auto const* rows = node.as_array(); rows && !rows->empty() && is_written_table(rows->front())) {
        for (auto const& row : *rows)
            find_value_ends(row, lines, ends);
    } else {
        auto const& [begin, end, path] = node.source();
        if (begin.line >= 1 && end.line >= begin.line && end.line <= lines.size())
            ends[begin.line - 1] = { end.line - 1, byte_of_column(lines[end.line - 1], end.column) };
    }
}

// ---- What a line is ----

bool only_comment(std::string_view rest) { return trim_start(rest).empty() || trim_start(rest).starts_with('#'); }

// None when the line is no header. The name of an array's entry keeps its second brackets, so that no table has it.
std::optional<std::string_view> header_name(std::string_view line)
{
    line = trim(line);
    if (!line.starts_with('['))
        return std::nullopt;
    std::string_view closing = line.starts_with("[[") ? "]]" : "]";
    auto end = line.find(closing);
    if (end == std::string_view::npos || !only_comment(line.substr(end + closing.size())))
        return std::nullopt;
    return trim(line.substr(1, end + closing.size() - 2));
}

// “# [[also_by]]”: an example for the author to use. Without its # it ends the table, and takes all keys below it along.
bool is_example_of_table(std::string_view line)
{
    line = trim_start(line);
    return line.starts_with('#') && trim_start(line.substr(1)).starts_with('[');
}

// Empty for everything that isn't a plain key with its value.
std::string_view line_key(std::string_view line)
{
    line = trim_start(line);
    auto equals = line.find('=');
    if (line.starts_with('#') || equals == std::string_view::npos)
        return {};
    auto key = trim_end(line.substr(0, equals));
    return is_bare_key(key) ? key : std::string_view {};
}

std::size_t find_comment(std::string_view line)
{
    char quote = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (!quote && line[i] == '#')
            return i;
        if (quote == '"' && line[i] == '\\')
            ++i; // a literal string has no escapes: 'C:\dir\' ends there
        else if (quote == line[i])
            quote = 0;
        else if (!quote && (line[i] == '"' || line[i] == '\''))
            quote = line[i];
    }
    return line.size();
}

// The comment at the end of a line, with the white space before it. What lies before `value_end` is no comment.
std::string_view comment_of(std::string_view line, std::size_t value_end)
{
    auto start = value_end + find_comment(line.substr(value_end));
    return start == line.size() ? std::string_view {} : line.substr(trim_end(line.substr(0, start)).size());
}

// ---- Editing ----

struct Text {
    std::vector<std::string_view> lines;
    ValueEnds value_ends;
    std::vector<bool> continues_value; // such a line is neither header nor key, whatever it looks like
};

Text read_lines(std::string_view text)
{
    Text read { .lines = lines_of(text), .value_ends = {}, .continues_value = {} };
    if (auto parsed = toml::parse(text))
        find_value_ends(parsed.table(), read.lines, read.value_ends);

    read.continues_value.resize(read.lines.size());
    for (auto const& [first, end] : read.value_ends)
        std::fill(read.continues_value.begin() + std::ptrdiff_t(first) + 1, read.continues_value.begin() + std::ptrdiff_t(end.line) + 1, true);
    return read;
}

struct Stretch {
    std::size_t begin, end; // lines; the header stands before them
};

std::optional<Stretch> find_table(Text const& text, std::string_view table)
{
    std::optional<std::size_t> begin;
    for (std::size_t i = 0; i < text.lines.size(); ++i) {
        auto name = text.continues_value[i] ? std::nullopt : header_name(text.lines[i]);
        if (name && begin)
            return Stretch { *begin, i };
        if (name == table)
            begin = i + 1;
    }
    return begin ? std::optional(Stretch { *begin, text.lines.size() }) : std::nullopt;
}

std::vector<std::string> new_lines(TomlEdits const& edits)
{
    std::vector<std::string> lines;
    for (auto const& [key, value] : edits)
        if (value)
            lines.push_back(key + " = " + toml_text(*value));
    return lines;
}

std::string with_new_table(Text const& text, std::string_view table, TomlEdits const& edits)
{
    auto before = join({ text.lines.begin(), text.lines.end() }, "\n");
    while (before.ends_with('\n'))
        before.pop_back();

    auto block = new_lines(edits);
    block.insert(block.begin(), "[" + std::string(table) + "]");
    return before + (before.empty() ? "" : "\n\n") + join(block, "\n") + "\n";
}

std::string with_edited_table(Text const& text, Stretch stretch, TomlEdits edits)
{
    std::vector<std::string> out(text.lines.begin(), text.lines.begin() + std::ptrdiff_t(stretch.begin));
    auto place_for_new = out.size();
    auto is_in_example = false;

    for (auto i = stretch.begin; i < stretch.end; ++i) {
        auto line = text.lines[i];
        auto edit = text.continues_value[i] ? edits.end() : edits.find(std::string(line_key(line)));
        if (edit == edits.end()) {
            out.emplace_back(line);
        } else {
            auto known_end = text.value_ends.find(i);
            auto end = known_end == text.value_ends.end() ? ValueEnd { i, 0 } : known_end->second;
            if (edit->second)
                out.push_back(edit->first + " = " + toml_text(*edit->second) + std::string(comment_of(text.lines[end.line], end.byte)));
            edits.erase(edit); // a second line with this key stays as it is
            i = end.line;
        }
        is_in_example = !text.continues_value[i] && only_comment(text.lines[i]) && (is_in_example || is_example_of_table(text.lines[i]));
        if (!trim(text.lines[i]).empty() && !is_in_example)
            place_for_new = out.size();
    }

    auto added = new_lines(edits);
    out.insert(out.begin() + std::ptrdiff_t(place_for_new), added.begin(), added.end());
    out.insert(out.end(), text.lines.begin() + std::ptrdiff_t(stretch.end), text.lines.end());
    return join(out, "\n") + "\n";
}

// The table as the author should get it. False when a value stands where a table is wanted.
bool edit_values(TomlTable& file, std::string_view table_name, TomlEdits const& edits)
{
    auto has_new = std::ranges::any_of(edits, [](auto const& edit) { return edit.second.has_value(); });
    auto* table = &file;
    for (auto name : split(table_name, ".")) {
        auto found = table->find(name);
        if (found == table->end()) {
            if (!has_new)
                return true;
            found = table->emplace(std::string(name), TomlValue { TomlTable {} }).first;
        }
        table = std::get_if<TomlTable>(&found->second.kind);
        if (!table)
            return false;
    }
    for (auto const& [key, value] : edits) {
        if (value)
            table->insert_or_assign(key, *value);
        else
            table->erase(key);
    }
    return true;
}

}

std::string apply_toml_edits(std::string_view text, std::string_view table, TomlEdits const& edits)
{
    auto mark = text.starts_with(byte_order_mark) ? byte_order_mark : std::string_view {};
    auto read = read_lines(text.substr(mark.size()));
    auto stretch = find_table(read, table);
    return std::string(mark) + (stretch ? with_edited_table(read, *stretch, edits) : with_new_table(read, table, edits));
}

Result<void> edit_toml_file(std::filesystem::path const& file, std::string_view table, TomlEdits const& edits)
{
    // Held until the file is written: otherwise two requests could each undo the other's change.
    auto const lock = TRY(FolderLock::take(file.has_parent_path() ? file.parent_path() : "."));

    auto text = TRY(in_context("reading " + file.string(), files::read_to_string(file)));
    auto old_table = TRY(in_context(file.string() + " is not valid TOML", parse_toml(text)));

    auto wanted = old_table;
    auto possible = edit_values(wanted, table, edits);
    if (possible && wanted == old_table)
        return {};

    auto edited = apply_toml_edits(text, table, edits);
    auto result = parse_toml(edited);
    if (!possible || !result || *result != wanted)
        return fail("[" + std::string(table) + "] in " + file.string() + " is written in a way that Folvane cannot change. Change it there by hand.");
    return in_context("writing " + file.string(), files::write(file, edited));
}

std::string toml_key(std::string const& key) { return is_bare_key(key) ? key : string_text(key); }

std::string toml_text(TomlValue const& value)
{
    auto text = Match {
        [](std::string const& string) { return string_text(string); },
        [](std::int64_t integer) { return std::to_string(integer); },
        [](double real) { return float_text(real); },
        [](bool flag) { return std::string(flag ? "true" : "false"); },
        [](TomlDate const& date) { return date.text; },
        [](TomlArray const& array) {
            std::vector<std::string> items;
            for (auto const& item : array)
                items.push_back(toml_text(item));
            return "[" + join(items, ", ") + "]";
        },
        [](TomlTable const& table) {
            std::vector<std::string> entries;
            for (auto const& [key, entry] : table)
                entries.push_back(toml_key(key) + " = " + toml_text(entry));
            return "{ " + join(entries, ", ") + " }";
        },
    };
    return std::visit(text, value.kind);
}

}
