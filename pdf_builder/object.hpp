// The objects that a PDF file is made of, and the chunks they are written into. A chunk knows the place of every
// reference in its bytes, so all objects can get their final numbers while the file is put together.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::object {

struct Ref {
    std::int32_t number = 0; // from 1 on; 0 stands for none
    auto operator<=>(Ref const&) const = default;
};

struct Null { };
struct Name {
    std::string text;
};
struct TextString { // UTF-8; what is read by people
    std::string text;
};
struct ByteString {
    std::string bytes;
};

class Value;
using Array = std::vector<Value>;

// Keys keep the order in which they were added.
class Dictionary {
public:
    Dictionary() = default;
    Dictionary(std::initializer_list<std::pair<std::string, Value>> entries);
    void add(std::string key, Value value);
    std::vector<std::pair<std::string, Value>> const& entries() const { return entries_; }

private:
    std::vector<std::pair<std::string, Value>> entries_;
};

class Value {
public:
    using Kind = std::variant<Null, bool, std::int64_t, double, Name, TextString, ByteString, Ref, Array, Dictionary>;

    Value(Null) { }
    Value(std::same_as<bool> auto truth)
        : kind_(truth)
    {
    }
    Value(std::integral auto number) requires(!std::same_as<decltype(number), bool>)
        : kind_(static_cast<std::int64_t>(number))
    {
    }
    Value(std::floating_point auto number)
        : kind_(static_cast<double>(number))
    {
    }
    Value(Name name)
        : kind_(std::move(name))
    {
    }
    Value(TextString text)
        : kind_(std::move(text))
    {
    }
    Value(ByteString bytes)
        : kind_(std::move(bytes))
    {
    }
    Value(Ref ref)
        : kind_(ref)
    {
    }
    Value(Array array)
        : kind_(std::move(array))
    {
    }
    Value(Dictionary dictionary)
        : kind_(std::move(dictionary))
    {
    }

    // Out of line: where GCC 12 inlines these, it warns of parts that the variant doesn't hold.
    Value(Value const&);
    Value(Value&&) noexcept;
    Value& operator=(Value const&);
    Value& operator=(Value&&) noexcept;
    ~Value();

    Kind const& kind() const { return kind_; }

private:
    Kind kind_;
};

// The largest of everything written. Old versions of PDF and the archive standards have limits for them.
struct Limits {
    std::size_t name = 0, string = 0, array = 0, dictionary = 0;
    double real = 0;
    void merge(Limits const& other);
};

// Single precision, never an exponent. What is not finite is an InternalFault.
void append_number(std::string& text, double number);
void append_hex(std::string& text, std::string_view bytes);
void append(std::string& text, Value const& value, Limits& limits);
std::string utf16_big_endian(std::string_view text);

enum class Layout {
    Compact,
    Readable
};
std::string written(Value const& value, Layout layout = Layout::Compact);

// Whole objects as bytes, numbered as their writers know them.
class Chunk {
public:
    struct Place { // where a number stands that the file gives anew
        std::size_t offset = 0;
        Ref ref = {};
    };

    struct Parts { // for the way out of another process
        std::string bytes = {};
        std::vector<Place> objects = {}, places = {};
        Limits limits = {};
    };

    explicit Chunk(Layout layout = Layout::Compact, std::string before_objects = {})
        : layout_(layout)
        , bytes_(std::move(before_objects))
    {
    }
    explicit Chunk(Parts parts);

    void write(Ref ref, Value const& value);
    void write_stream(Ref ref, Dictionary const& entries, std::string_view data); // "Length" comes by itself

    std::string const& bytes() const { return bytes_; }
    std::string take_bytes() { return std::move(bytes_); }
    Parts take_parts() { return { std::move(bytes_), std::move(objects_), std::move(places_), limits_ }; }
    std::vector<Place> const& objects() const { return objects_; } // the heads of its objects
    Limits const& limits() const { return limits_; }
    void note(Limits const& limits) { limits_.merge(limits); } // of what lies in a stream

    void reserve(std::size_t size) { bytes_.reserve(size); }
    // Joins another chunk to this one, with every number exchanged.
    void append(Chunk const& other, std::function<Ref(Ref)> const& renumbered);

private:
    void begin(Ref ref);

    Layout layout_;
    std::string bytes_;
    std::vector<Place> objects_, places_; // all places, those of the heads included
    Limits limits_;
};

}
