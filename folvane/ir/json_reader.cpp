/*
 * Builds blocks of the model from JSON values and refuses what doesn't fit. `read_blocks` goes
 * through the outer list; from there the type of each member picks an overload of `read`, and
 * records and variants lead back into `read` for what they hold. A record may come as an object or
 * as an array of its members in order, and a tagged one has its tag under "t" or as the first
 * element. The first failure is handed up through the results, and what was read until then is
 * dropped.
 */
#include "base/text.hpp"
#include "folvane/ir/shapes.hpp"

#include <nlohmann/json.hpp>

namespace folvane::ir {

namespace {

// What a value is, as a message says it.
std::string kind_of(Json const& value)
{
    switch (value.type()) {
    case Json::value_t::null:
        return "null";
    case Json::value_t::boolean:
        return "a boolean";
    case Json::value_t::string:
        return "a string";
    case Json::value_t::array:
        return "a sequence";
    case Json::value_t::object:
        return "a map";
    default:
        return "the number " + json_text(value);
    }
}

// Gives "1 element", but "0 elements" and "2 elements".
std::string counted(std::size_t count, std::string_view what) { return std::to_string(count) + " " + std::string(what) + (count == 1 ? "" : "s"); }

std::unexpected<Error> missing(std::string_view member, std::string_view owner)
{
    return fail("the member " + quoted(member) + " of " + std::string(owner) + " is missing");
}

// Variants go by their names; inside another block or inline their numbers will do too.
enum class Tags {
    Names,
    NamesAndNumbers
};

// Reads into what is given, which begins with its type's defaults. `member` names the member whose value is read.
struct Reader {
    std::string_view member = {};

    std::unexpected<Error> wrong(Json const& value, std::string_view expected) const
    {
        // Without a member's name the message begins with the value itself: "null, expected a
        // sequence".
        auto where = member.empty() ? std::string() : quoted(member) + " holds ";
        return fail(where + kind_of(value) + ", expected " + std::string(expected));
    }

    Result<void> read(Json const& value, std::string& text) const
    {
        if (!value.is_string())
            return wrong(value, "a string");
        text = value.get_ref<std::string const&>();
        return {};
    }

    Result<void> read(Json const& value, bool& flag) const
    {
        if (!value.is_boolean())
            return wrong(value, "a boolean");
        flag = value.get<bool>();
        return {};
    }

    // A bool goes to the overload above, although it is an integral type too, because a function
    // that is no template is preferred.
    template <std::integral T> Result<void> read(Json const& value, T& number) const
    {
        // The library keeps unsigned numbers as a type of their own, and is_number_integer is true
        // for both. Unsigned ones are therefore tested first: read as signed, a very large one
        // would turn negative. For an 8-bit member 255 passes, while 256 and -1 are refused, and
        // so is 2.0, which is a floating-point number.
        auto fits = value.is_number_unsigned() ? std::in_range<T>(value.get<std::uint64_t>()) : value.is_number_integer() && std::in_range<T>(value.get<std::int64_t>());
        if (!fits)
            return wrong(value, sizeof(T) == 1 ? "an 8-bit integer" : "a 64-bit integer");
        number = value.get<T>();
        return {};
    }

    template <typename T> Result<void> read(Json const& value, std::optional<T>& place) const
    {
        // Null leaves the place as it began. Otherwise a fresh value with its type's defaults is
        // put in and then read into.
        return value.is_null() ? Result<void> {} : read(value, place.emplace());
    }

    template <typename T> Result<void> read(Json const& value, std::vector<T>& list) const
    {
        if (!value.is_array())
            return wrong(value, "a sequence");
        list.reserve(value.size());
        for (auto const& item : value)
            TRY(read(item, list.emplace_back()));
        return {};
    }

    Result<void> read(Json const& value, std::map<std::string, std::string>& texts) const
    {
        if (!value.is_object())
            return wrong(value, "a map");
        for (auto const& [key, text] : value.items())
            TRY(read(text, texts[key]));
        return {};
    }

    Result<void> read(Json const& value, Block& block) const { return read_tagged(value, block.kind, "Block", Tags::NamesAndNumbers); }
    Result<void> read(Json const& value, Inline& run) const { return read_tagged(value, run.kind, "Inline", Tags::NamesAndNumbers); }

    Result<void> read(Json const& value, Message& message) const
    {
        // A message is no variant and has no tag, so its array is read from element 0. One that is
        // too short is refused here, before any member is read.
        if (value.is_object())
            return read_object(value, message);
        if (!value.is_array())
            return wrong(value, "struct Message");
        if (value.size() < 2)
            return fail("found " + counted(value.size(), "element") + ", expected struct Message with 2 elements");
        return read_array(value, 0, message, "struct Message");
    }

    template <typename... Kinds> Result<void> read_tagged(Json const& value, std::variant<Kinds...>& kind, std::string_view whole, Tags tags) const
    {
        if (!value.is_object() && !value.is_array())
            return wrong(value, "internally tagged enum " + std::string(whole));
        // In an empty array begin() is already end(), so it is reported as missing its tag, like
        // an object without "t".
        auto tag = value.is_object() ? value.find("t") : value.begin();
        if (tag == value.end())
            return missing("t", whole);

        // Names and readers are both laid out in the order of the variant's alternatives, so one
        // index serves for both. That order is also the meaning of a numeric tag: moving an
        // alternative changes what such numbers stand for.
        constexpr std::string_view names[] = { shape<Kinds>.name... };
        auto index = TRY(variant_index(*tag, names, tags));
        using ReadKind = Result<void> (*)(Json const&, std::variant<Kinds...>&, std::string_view);
        constexpr ReadKind readers[] = { read_kind<Kinds, std::variant<Kinds...>>... };
        return readers[index](value, kind, whole);
    }

    static Result<std::size_t> variant_index(Json const& tag, std::span<std::string_view const> names, Tags tags)
    {
        Reader reader { "t" };
        if (tag.is_string()) {
            auto const& name = tag.get_ref<std::string const&>();
            auto found = std::ranges::find(names, name);
            if (found == names.end())
                return fail("there is no variant " + quoted(name) + ", expected one of " + join({ names.begin(), names.end() }, ", "));
            return static_cast<std::size_t>(found - names.begin());
        }
        // The sign is tested before the number is fetched as unsigned, since -1 would otherwise
        // become a huge index.
        if (tags == Tags::Names || !tag.is_number_integer() || (!tag.is_number_unsigned() && tag.get<std::int64_t>() < 0))
            return reader.wrong(tag, "a variant identifier");
        auto index = tag.get<std::uint64_t>();
        // Indexes begin at 0: for a nested block 0 is Para and 14 is PageBreak, while 15 is
        // refused.
        if (index >= names.size())
            return reader.wrong(tag, "variant index 0 <= i < " + std::to_string(names.size()));
        return index;
    }

    template <typename Kind, typename Variant> static Result<void> read_kind(Json const& value, Variant& kind, std::string_view whole)
    {
        // emplace discards what the variant held, so members that the value leaves out have their
        // defaults.
        auto& place = kind.template emplace<Kind>();
        if (value.is_object())
            return read_object(value, place);
        // Element 0 is the tag, so the members begin at 1.
        return read_array(value, 1, place, "struct variant " + std::string(whole) + "::" + std::string(shape<Kind>.name));
    }

    // Members come in the order of their names; those that the type doesn't have are passed over unread.
    template <typename T> static Result<void> read_object(Json const& object, T& record)
    {
        // The walk over the members can't be left early, so `result` keeps the first failure and
        // turns the remaining steps into nothing. Needed members are checked last, which means
        // that a wrong value is reported before a missing one.
        Result<void> result;
        for (auto const& [name, value] : object.items())
            each_member(record, [&](auto const& member, auto& place) {
                if (result && member.name == name)
                    result = Reader { member.name }.read(value, place);
            });
        each_member(record, [&](auto const& member, auto const&) {
            if (result && member.presence == Presence::Needed && !object.contains(member.name))
                result = missing(member.name, shape<T>.name);
        });
        return result;
    }

    // The members in their own order, from the element `first`; at the end those with a default may be left off.
    template <typename T> static Result<void> read_array(Json const& array, std::size_t first, T& record, std::string const& type)
    {
        Result<void> result;
        std::size_t position = 0;
        each_member(record, [&](auto const& member, auto& place) {
            if (!result)
                return;
            // `position` counts members and `first` skips the tag: in a tagged block the member 0
            // is the element 1. The message below counts without the tag.
            if (first + position < array.size())
                result = Reader { member.name }.read(array[first + position], place);
            else if (member.presence == Presence::Needed)
                result = fail("element " + std::to_string(position) + " is missing, expected " + type + " with " + counted(std::tuple_size_v<decltype(shape<T>.members)>, "element"));
            ++position;
        });
        // The subtraction can't wrap, as an array read from 1 has at least its tag. For a type of
        // two members a tagged array of four is refused: 4 - 1 = 3 is more than 2.
        if (result && array.size() - first > position)
            return fail("found " + counted(array.size() - first, "element") + ", but " + std::string(shape<T>.name) + " takes " + std::to_string(position));
        return result;
    }
};

}

Result<Blocks> read_blocks(Json const& value)
{
    if (!value.is_array())
        return Reader {}.wrong(value, "a sequence");
    // The blocks live here until all have been read, so a failure in the last one hands out none
    // of them. Only names are taken as tags at this outermost level.
    Blocks blocks(value.size());
    for (std::size_t i = 0; i < blocks.size(); ++i)
        TRY(Reader {}.read_tagged(value[i], blocks[i].kind, "Block", Tags::Names));
    return blocks;
}

}
