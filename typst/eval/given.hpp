// What a built-in function or method was given: it takes its arguments one by one, and each wrong one gives a sentence.
#pragma once

#include "typst/eval/mistakes.hpp"
#include "typst/model/fields.hpp"
#include "typst/model/surroundings.hpp"
#include "typst/model/value.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::typst {

// An integer widens to double here, so 3 is read as 3.0, and one beyond 2^53 may be rounded. Any
// other type leaves 0 in the field and gives false.
template <> struct Field<double> { // whole numbers, too
    static constexpr std::string_view takes = "a number";
    static bool read(Value const& value, double& field)
    {
        auto const* whole = value.as<std::int64_t>();
        auto const* real = value.as<double>();
        field = whole ? static_cast<double>(*whole) : real ? *real
                                                           : 0;
        return whole || real;
    }
};
template <> struct Field<Dictionary> : PlainField<Dictionary> {
    static constexpr std::string_view takes = "a dictionary";
};
template <> struct Field<Array> : PlainField<Array> {
    static constexpr std::string_view takes = "a list";
};
template <> struct Field<Label> : PlainField<Label> {
    static constexpr std::string_view takes = "a label";
};
template <> struct Field<Location> : PlainField<Location> {
    static constexpr std::string_view takes = "a place, as here() and location() give it";
};
template <> struct Field<Pattern> : PlainField<Pattern> {
    static constexpr std::string_view takes = "a pattern such as regex(\"[a-z]\")";
};

// Each argument that is read leaves the list, so what remains at finish() is what nobody asked
// for. The name and the value are held by view and reference, and both have to outlive this
// object.
class Given {
public:
    Given(std::string_view name, Value const& self, Arguments arguments, Caller caller)
        : name_(name)
        , self_(self)
        , arguments_(std::move(arguments))
        , caller_(caller)
    {
    }

    // T has to be the type the value really holds: as() gives null for another one, and the
    // pointer is followed unchecked. For methods, find_method() has matched the type by then.
    template <typename T> T const& self() const { return *self_.as<T>(); } // what a method was called on
    Caller caller() const { return caller_; }
    Span span() const { return arguments_.span; }

    // The next argument without a name.
    template <typename T> Outcome<T> take()
    {
        auto const next = next_unnamed();
        if (next == arguments_.items.size())
            return fail("“" + std::string(name_) + "” needs " + std::string(Field<T>::takes) + ".");
        return read<T>(next);
    }
    // Only a missing argument gives nullopt. One of the wrong type is still a mistake, so slice(1,
    // "a") fails instead of running to the end.
    template <typename T> Outcome<std::optional<T>> take_if_there()
    {
        auto const next = next_unnamed();
        if (next == arguments_.items.size())
            return std::nullopt;
        return TRY(read<T>(next));
    }
    // Unnamed arguments stay where they are, so this may come before or after take(). When a name
    // was given twice, the first is read and the second stays for finish() to report.
    template <typename T> Outcome<std::optional<T>> named(std::string_view name)
    {
        for (std::size_t i = 0; i < arguments_.items.size(); ++i)
            if (arguments_.items[i].name.view() == name)
                return TRY(read<T>(i));
        return std::nullopt;
    }

    // Whatever code may ask only where it stands in the document.
    Outcome<Surroundings*> surroundings() const
    {
        // Outside “context” the pointer is null. Once this test is passed, callers may follow the
        // result without asking again.
        if (!caller_.surroundings)
            return fail("“" + std::string(name_) + "” is only known inside “context”.");
        return caller_.surroundings;
    }

    std::unexpected<Diagnostic> fail(std::string message) const { return fail_at(arguments_.span, std::move(message)); }

    // Joining and adding know no place in the source, so their mistakes get the span of the whole
    // call here.
    template <typename T> Outcome<T> placed(Result<T>&& result) const { return typst::placed(arguments_.span, std::move(result)); }

    // Has to run after the function has taken its arguments, since before that they would all
    // count as too many. Only the first one left is named.
    Outcome<void> finish() const
    {
        if (arguments_.items.empty())
            return {};
        return fail_at(arguments_.items[0].span, "“" + std::string(name_) + "” doesn't know what to do with " + described(arguments_.items[0].value) + ".");
    }

private:
    std::size_t next_unnamed() const
    {
        return static_cast<std::size_t>(std::ranges::find_if(arguments_.items, [](Argument const& item) { return item.name.empty(); }) - arguments_.items.begin());
    }

    template <typename T> Outcome<T> read(std::size_t place)
    {
        // Moved out before the erase, because the sentence below still needs its span and its
        // value.
        auto const argument = std::move(arguments_.items[place]);
        arguments_.items.erase(arguments_.items.begin() + static_cast<std::ptrdiff_t>(place));
        T value = {};
        if (!read_field(argument.value, value))
            return fail_at(argument.span, "“" + std::string(name_) + "” needs " + std::string(Field<T>::takes) + ", not " + described(argument.value) + ".");
        return value;
    }

    std::string_view name_;
    Value const& self_;
    Arguments arguments_;
    Caller caller_;
};

}
