// The objects that a PDF file is made of, and the chunks they are written into. A chunk knows the place of every
// reference in its bytes, so all objects can get their final numbers while the file is put together.
#pragma once

#include <cstddef>
#include <cstdint>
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

}
