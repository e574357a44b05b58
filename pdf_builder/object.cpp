/*
 * Writes PDF values and whole objects as bytes. A Writer walks a Value recursively, appends its
 * text, raises the limits and notes the offset of each reference. Chunk wraps that in object heads
 * and ends, and keeps the offsets in ascending order. Chunk::append() relies on this order to copy
 * the bytes of another chunk in one pass while it exchanges the numbers.
 */
#include "pdf_builder/object.hpp"

#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace folvane::pdf_builder::object {

namespace {

void append_integer(std::string& text, std::int64_t number)
{
    // The longest 64-bit number takes 20 characters, sign included.
    char digits[24];
    text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

bool is_printable_ascii(char byte) { return byte >= ' ' && byte <= '~'; }

// Spaces, delimiters, "#" and everything outside printable ASCII become "#" and two hexadecimal
// digits, so "A B" is written as "/A#20B".
void append_name(std::string& text, std::string_view name)
{
    text += '/';
    for (char byte : name) {
        if (byte > ' ' && byte <= '~' && !std::string_view("()<>[]{}/%#").contains(byte)) {
            text += byte;
            continue;
        }
        text += '#';
        append_hex(text, { &byte, 1 });
    }
}

// Print finishing finds its way through our files by searching them as text. There a "<<", a ">>" or a "/BM"
// inside a title would count as structure, so these characters go out as their octal codes.
void append_literal(std::string& text, std::string_view bytes)
{
    text += '(';
    for (char byte : bytes) {
        if (std::string_view("()\\").contains(byte)) {
            text += '\\';
            text += byte;
        } else if (is_printable_ascii(byte) && !std::string_view("<>/").contains(byte)) {
            text += byte;
        } else {
            // Three octal digits every time, so that a digit that follows in the text isn't read
            // as part of the code: "<" is 60 and gives "\074". The cast keeps bytes from 0x80 on
            // from turning negative.
            auto code = static_cast<unsigned char>(byte);
            text += '\\';
            text += static_cast<char>('0' + (code >> 6));
            text += static_cast<char>('0' + (code >> 3 & 7));
            text += static_cast<char>('0' + (code & 7));
        }
    }
    text += ')';
}

void append_hex_string(std::string& text, std::string_view bytes)
{
    text += '<';
    append_hex(text, bytes);
    text += '>';
}

// True for the kinds whose text starts with "/", "(", "<" or "[". A compact dictionary can then
// leave out the space behind the key: "/Type/Page", but "/Length 12".
bool begins_with_delimiter(Value const& value)
{
    return std::visit(
        Match {
            [](Name const&) { return true; },
            [](TextString const&) { return true; },
            [](ByteString const&) { return true; },
            [](Array const&) { return true; },
            [](Dictionary const&) { return true; },
            [](auto const&) { return false; },
        },
        value.kind());
}

// Writes values behind each other into one text and notes what the chunk must know of them.
class Writer {
public:
    Writer(std::string& text, std::vector<Chunk::Place>& places, Limits& limits, Layout layout)
        : text_(text)
        , places_(places)
        , limits_(limits)
        , layout_(layout)
    {
    }

    void write(Value const& value)
    {
        // Each kind needs its own overload below. A class kind without one would convert back to
        // Value and end up here again without end.
        std::visit([this](auto const& kind) { write(kind); }, value.kind());
    }

    void write(Null) { text_ += "null"; }
    void write(bool truth) { text_ += truth ? "true" : "false"; }
    void write(std::int64_t number) { append_integer(text_, number); }

    void write(double number)
    {
        append_number(text_, number);
        // Notes the magnitude of the double as it was given, before append_number() rounds it to
        // single precision.
        limits_.real = std::max(limits_.real, std::abs(number));
    }

    void write(Name const& name)
    {
        append_name(text_, name.text);
        limits_.name = std::max(limits_.name, name.text.size());
    }

    void write(TextString const& string)
    {
        // Printable ASCII stays readable. Other text goes out as UTF-16 behind the byte order mark
        // FE FF, in hexadecimal: "é" becomes <FEFF00E9>.
        if (std::ranges::all_of(string.text, is_printable_ascii))
            return write_string(string.text, append_literal);
        write_string("\xFE\xFF" + utf16_big_endian(string.text), append_hex_string);
    }

    void write(ByteString const& string)
    {
        // With bytes below 0x80 only, the literal form is used and control characters become octal
        // codes; one higher byte turns the whole string to hexadecimal.
        bool ascii = std::ranges::all_of(string.bytes, [](char byte) { return static_cast<unsigned char>(byte) < 0x80; });
        write_string(string.bytes, ascii ? append_literal : append_hex_string);
    }

    void write(Ref ref)
    {
        // The offset must be taken before the number is written, since it is the digits that
        // Chunk::append() replaces.
        places_.push_back({ text_.size(), ref });
        append_integer(text_, ref.number);
        text_ += " 0 R";
    }

    void write(Array const& array)
    {
        text_ += '[';
        for (auto const& item : array) {
            // Comparing addresses finds the first item, which gets no space before it.
            if (&item != array.data())
                text_ += ' ';
            write(item);
        }
        text_ += ']';
        limits_.array = std::max(limits_.array, array.size());
    }

    void write(Dictionary const& dictionary)
    {
        text_ += "<<";
        ++depth_;
        for (auto const& [key, value] : dictionary.entries()) {
            new_line();
            write(Name { key });
            if (layout_ == Layout::Readable || !begins_with_delimiter(value))
                text_ += ' ';
            write(value);
            // Behind a hexadecimal string, ">>" would be read as the end one byte early.
            if (text_.back() == '>' && text_[text_.size() - 2] != '>')
                text_ += ' ';
        }
        // Lowered before the line break, so that ">>" lines up with the line of its "<<".
        --depth_;
        new_line();
        text_ += ">>";
        limits_.dictionary = std::max(limits_.dictionary, dictionary.entries().size());
    }

private:
    void write_string(std::string_view bytes, void (*append)(std::string&, std::string_view))
    {
        append(text_, bytes);
        // Counts the bytes that the string stands for, not the characters written: <FEFF00E9>
        // counts as 4, and an escaped "(" as 1.
        limits_.string = std::max(limits_.string, bytes.size());
    }

    void new_line()
    {
        if (layout_ == Layout::Compact)
            return;
        text_ += '\n';
        text_.append(2 * depth_, ' ');
    }

    std::string& text_;
    std::vector<Chunk::Place>& places_;
    Limits& limits_;
    Layout layout_;
    std::size_t depth_ = 0;
};

}

Dictionary::Dictionary(std::initializer_list<std::pair<std::string, Value>> entries)
    : entries_(entries)
{
}

void Dictionary::add(std::string key, Value value) { entries_.emplace_back(std::move(key), std::move(value)); }

Value::Value(Value const&) = default;
Value::Value(Value&&) noexcept = default;
Value& Value::operator=(Value const&) = default;
Value& Value::operator=(Value&&) noexcept = default;
Value::~Value() = default;

void Limits::merge(Limits const& other)
{
    name = std::max(name, other.name);
    string = std::max(string, other.string);
    array = std::max(array, other.array);
    dictionary = std::max(dictionary, other.dictionary);
    real = std::max(real, other.real);
}

void append_number(std::string& text, double number)
{
    // Also refuses doubles that are finite but too large for single precision, such as 1e39.
    auto single = static_cast<float>(number);
    if (!std::isfinite(single))
        throw InternalFault("A number for the PDF is not finite.");
    if (single == 0)
        single = 0; // without the sign of a negative zero
    // Fixed notation needs up to 39 digits before the point for the largest floats and about 45
    // behind it for the smallest, so 64 is enough.
    char digits[64];
    text.append(digits, std::to_chars(digits, std::end(digits), single, std::chars_format::fixed).ptr);
}

void append_hex(std::string& text, std::string_view bytes)
{
    constexpr char digits[] = "0123456789ABCDEF";
    for (char byte : bytes) {
        text += digits[static_cast<unsigned char>(byte) >> 4];
        text += digits[byte & 15];
    }
}

std::string utf16_big_endian(std::string_view text)
{
    std::string bytes;
    for (auto unit : utf16_of(text)) {
        bytes += static_cast<char>(unit >> 8);
        bytes += static_cast<char>(unit & 0xFF);
    }
    return bytes;
}

void append(std::string& text, Value const& value, Limits& limits)
{
    // The offsets are dropped, so the numbers of references in this text stay as they are; only
    // what is written through a Chunk can be renumbered.
    std::vector<Chunk::Place> places;
    Writer(text, places, limits, Layout::Compact).write(value);
}

std::string written(Value const& value, Layout layout)
{
    std::string text;
    std::vector<Chunk::Place> places;
    Limits limits;
    Writer(text, places, limits, layout).write(value);
    return text;
}

Chunk::Chunk(Parts parts)
    : layout_(Layout::Compact)
    , bytes_(std::move(parts.bytes))
    , objects_(std::move(parts.objects))
    , places_(std::move(parts.places))
    , limits_(parts.limits)
{
}

void Chunk::write(Ref ref, Value const& value)
{
    begin(ref);
    Writer(bytes_, places_, limits_, layout_).write(value);
    bytes_ += "\nendobj\n";
}

void Chunk::write_stream(Ref ref, Dictionary const& entries, std::string_view data)
{
    // "Length" goes first and counts the data alone, without the line break before "endstream".
    // add() doesn't look for duplicates, so entries must not bring a "Length" of their own.
    Dictionary dictionary { { "Length", data.size() } };
    for (auto const& [key, value] : entries.entries())
        dictionary.add(key, value);

    begin(ref);
    Writer(bytes_, places_, limits_, layout_).write(dictionary);
    bytes_ += "\nstream\n";
    bytes_ += data;
    bytes_ += "\nendstream\nendobj\n";
}

void Chunk::begin(Ref ref)
{
    if (layout_ == Layout::Readable && !bytes_.empty())
        bytes_ += '\n';
    // The head goes into both lists at the same offset; append() recognises heads by this match.
    // Both notes must come before the number is written.
    objects_.push_back({ bytes_.size(), ref });
    places_.push_back({ bytes_.size(), ref });
    append_integer(bytes_, ref.number);
    bytes_ += " 0 obj\n";
}

// Copies the bytes between the noted places and writes new numbers at them. Take "3 0 obj\n[3 0
// R]" with 3 becoming 12: the places are 0 and 9, so "12" is written, then the 8 bytes from offset
// 1, then "12" again, then the rest. The other chunk must not be this one, as the lists grow
// during the loop.
void Chunk::append(Chunk const& other, std::function<Ref(Ref)> const& renumbered)
{
    std::size_t copied = 0;
    auto head = other.objects_.begin();
    for (auto const& place : other.places_) {
        bytes_.append(other.bytes_, copied, place.offset - copied);
        auto ref = renumbered(place.ref);
        if (head != other.objects_.end() && head->offset == place.offset) {
            // Noted at the offset in this chunk, which moves away from the old one as numbers
            // change their length.
            objects_.push_back({ bytes_.size(), ref });
            ++head;
        }
        places_.push_back({ bytes_.size(), ref });
        append_integer(bytes_, ref.number);
        // Skips the old number by its own count of digits, not by that of the new one.
        copied = place.offset + std::to_string(place.ref.number).size();
    }
    bytes_.append(other.bytes_, copied);
    limits_.merge(other.limits_);
}

}
