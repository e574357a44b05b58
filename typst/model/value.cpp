/*
 * Stores the values that code works with: lists and dictionaries share their storage until one of
 * them is changed, and hashing and comparing cover each kind of value. A change first looks for
 * other owners and copies the storage when there are some, so they go on seeing the old contents.
 * Hashes are folded together part by part with mixed, down through nested values, and equality
 * rests largely on them. A dictionary remembers its hash, so the path to changing it also has to
 * forget that hash.
 */
#include "typst/model/value.hpp"

#include "base/hash.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/unicode.hpp"
#include "typst/model/content.hpp"
#include "typst/model/elements.hpp"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cmath>
#include <unordered_map>

namespace folvane::typst {

namespace {

// In the order of the kinds that Value holds, since Value::type takes the name at the index of the
// kind. A new kind needs its name at the same place.
constexpr std::string_view type_names[] = { "none", "auto", "bool", "int", "float", "length", "ratio", "relative", "fraction", "angle", "color", "stroke",
    "alignment", "direction", "str", "content", "array", "dictionary", "function", "arguments", "label", "selector", "location", "counter", "state", "regex",
    "type", "module" };

// Whether nobody else holds the same, so that it may be changed. The fence pairs with the release of the last other owner.
template <typename T> bool sole_owner(std::shared_ptr<T> const& held)
{
    if (held.use_count() != 1)
        return false;
    std::atomic_thread_fence(std::memory_order_acquire);
    return true;
}

// 0.0 and -0.0 compare equal but differ in their bits, so both are hashed as 0.0.
std::uint64_t hash_of(double number) { return std::bit_cast<std::uint64_t>(number == 0 ? 0.0 : number); }
std::uint64_t hash_of(Length length) { return mixed(hash_of(length.points), hash_of(length.em)); }
std::uint64_t hash_of(std::string_view text) { return siphash_64(text); }
std::uint64_t hash_of(Color const& color)
{
    auto hash = mixed(static_cast<std::uint64_t>(color.space), hash_of(color.alpha));
    for (auto part : color.parts)
        hash = mixed(hash, hash_of(part));
    return hash;
}

}

std::uint64_t mixed(std::uint64_t before, std::uint64_t next)
{
    // The rotation touches the earlier hash alone, which makes the order of the two count. The
    // multiplication carries low bits upwards, and the shift after it brings high bits back down.
    auto value = (std::rotl(before, 23) ^ next) * 0x9e3779b97f4a7c15;
    return value ^ value >> 29;
}

Array::Array(std::vector<Value> items)
    : items_(std::make_shared<std::vector<Value>>(std::move(items)))
{
}

std::vector<Value> const& Array::items() const
{
    // An array made without items has no storage and reads as this empty list.
    static std::vector<Value> const nothing;
    return items_ ? *items_ : nothing;
}

// The reference leads into the storage itself. A copy of the array made while it is in use would
// share later writes, so finish writing before the array is copied.
std::vector<Value>& Array::change()
{
    if (!items_ || !sole_owner(items_))
        items_ = std::make_shared<std::vector<Value>>(items());
    return *items_;
}

// Long dictionaries have an index: a book may name a gap for each of its paragraphs.
struct Dictionary::Entries {
    std::vector<Entry> list = {};
    std::unordered_map<std::string_view, std::size_t> index = {}; // into the texts of the keys; empty while the list is short
    std::atomic<std::uint64_t> hash = 0; // 0: not known yet

    static constexpr std::size_t short_length = 16;

    Entries() = default;
    // The hash stays 0 in the copy, since own makes copies in order to change them.
    Entries(Entries const& other)
        : list(other.list)
        , index(other.index) // the keys share their texts, so the views stay good
    {
    }

    Entry const* find(std::string_view key) const
    {
        if (list.size() > short_length) {
            auto const found = index.find(key);
            return found == index.end() ? nullptr : &list[found->second];
        }
        auto const found = std::ranges::find(list, key, [](Entry const& entry) { return entry.key.view(); });
        return found == list.end() ? nullptr : &*found;
    }

    // The key must be new, which Dictionary::insert sees to. A double would not enter the index,
    // whose size would then fall behind the list.
    void add(Entry entry)
    {
        list.push_back(std::move(entry));
        if (list.size() <= short_length)
            return;
        // The 17th entry finds the index empty and brings in all 17 keys; later calls add the one
        // new key.
        for (auto i = index.size(); i < list.size(); ++i)
            index.emplace(list[i].key.view(), i);
    }
};

std::vector<Dictionary::Entry> const& Dictionary::entries() const
{
    static std::vector<Entry> const nothing;
    return entries_ ? entries_->list : nothing;
}

std::size_t Dictionary::size() const { return entries().size(); }

Value const* Dictionary::find(std::string_view key) const
{
    auto const* entry = entries_ ? entries_->find(key) : nullptr;
    return entry ? &entry->value : nullptr;
}

Dictionary::Entries& Dictionary::own()
{
    if (!entries_)
        entries_ = std::make_shared<Entries>();
    else if (!sole_owner(entries_))
        entries_ = std::make_shared<Entries>(*entries_);
    // The caller writes after this returns, so the hash must not be asked for again until that
    // write is done.
    entries_->hash = 0;
    return *entries_;
}

void Dictionary::insert(Text key, Value value)
{
    // A missing key makes change return null without copying, so the storage is made or copied at
    // most once here.
    if (auto* old = change(key))
        *old = std::move(value);
    else
        own().add({ std::move(key), std::move(value) });
}

// Write through the pointer before the next insert, copy or hash of this dictionary: an insert may
// move the list, a copy would share the write, and a hash remembered in between would no longer
// fit.
Value* Dictionary::change(std::string_view key)
{
    auto const* entry = entries_ ? entries_->find(key) : nullptr;
    if (!entry)
        return nullptr;
    // Kept as a number, because own may replace the list that entry points into. The copy has the
    // same order, so the place still holds.
    auto const place = entry - entries_->list.data();
    return &own().list[place].value;
}

std::uint64_t Dictionary::hash() const
{
    // Two threads may both find 0 and do the work, but they store the same number. A hash that
    // comes out as 0 is worked out again at each call.
    if (entries_ && entries_->hash != 0)
        return entries_->hash;
    auto hash = std::uint64_t { size() };
    for (auto const& entry : entries())
        hash = mixed(mixed(hash, hash_of(entry.key.view())), entry.value.hash());
    if (entries_)
        entries_->hash = hash;
    return hash;
}

bool Selector::matches(Content const& content) const
{
    // An empty list of alternatives matches nothing. An element is recognised by the address of
    // its table, and content without a label name matches no label, not even an empty one.
    return std::ranges::any_of(alternatives, [&](auto const& alternative) {
        if (auto const* label = std::get_if<Label>(&alternative))
            return !content->label.name.empty() && content->label == *label;
        return std::get<Kind>(alternative).element == &table_of(*content);
    });
}

Type Value::type() const { return { type_names[kind_.index()] }; }

std::uint64_t Value::hash() const
{
    // These parts may coincide: none, auto, false and 0 all give 0. The index of the kind, mixed
    // in at the end, tells them apart.
    auto content = Match {
        [](None) { return std::uint64_t { 0 }; },
        [](Auto) { return std::uint64_t { 0 }; },
        [](bool value) { return std::uint64_t { value }; },
        [](std::int64_t value) { return static_cast<std::uint64_t>(value); },
        [](double value) { return hash_of(value); },
        [](Length value) { return hash_of(value); },
        [](Ratio value) { return hash_of(value.value); },
        [](Relative const& value) { return mixed(hash_of(value.ratio), hash_of(value.length)); },
        [](Fraction value) { return hash_of(value.value); },
        [](Angle value) { return hash_of(value.degrees); },
        [](Color const& value) { return hash_of(value); },
        [](StrokeSetting const& value) {
            // Unset parts go in as 1 and not as their defaults, so a stroke that spells out 1 pt
            // is another value than one that leaves it out.
            return mixed(value.color ? hash_of(*value.color) : 1, value.thickness ? hash_of(*value.thickness) : 1);
        },
        [](Alignment value) {
            // Each axis has its own byte, 0 when it is not given: center with bottom is 3 << 8 | 3
            // = 771, center alone 768.
            return static_cast<std::uint64_t>(value.horizontal ? 1 + int(*value.horizontal) : 0) << 8 | std::uint64_t(value.vertical ? 1 + int(*value.vertical) : 0);
        },
        [](Direction value) { return static_cast<std::uint64_t>(value); },
        [](Text const& value) { return hash_of(value.view()); },
        [](Content const& value) { return value->hash; },
        [](Array const& value) {
            auto hash = std::uint64_t { value.items().size() };
            for (auto const& item : value.items())
                hash = mixed(hash, item.hash());
            return hash;
        },
        [](Dictionary const& value) { return value.hash(); },
        [](Function const& value) { return value.code->hash(); },
        [](Arguments const& value) {
            auto hash = std::uint64_t { value.items.size() };
            // Spans are left out, so the same arguments written at two places in the source hash
            // alike.
            for (auto const& item : value.items)
                hash = mixed(mixed(hash, hash_of(item.name.view())), item.value.hash());
            return hash;
        },
        [](Label const& value) { return hash_of(value.name.view()); },
        [](Selector const& value) {
            auto hash = std::uint64_t { value.alternatives.size() };
            for (auto const& alternative : value.alternatives) {
                auto const* kind = std::get_if<Selector::Kind>(&alternative);
                hash = mixed(hash, hash_of(kind ? kind->element->name : std::get<Label>(alternative).name.view()));
            }
            return hash;
        },
        [](Location value) { return mixed(value.source, value.number); },
        [](Counter const& value) { return mixed(static_cast<std::uint64_t>(value.kind), hash_of(value.name.view())); },
        [](State const& value) { return mixed(hash_of(value.key.view()), value.start->hash()); },
        [](Pattern const& value) { return hash_of(value.source.view()); },
        [](Type value) { return hash_of(value.name); },
        [](Module const& value) { return hash_of(value.name); },
    };
    return mixed(kind_.index(), visit(content));
}

bool equal(Value const& left, Value const& right)
{
    // Picks the whole number from one side and the real one from the other, whichever way round
    // they stand. Two numbers of the same kind leave one pointer null and are compared further
    // down.
    auto const* whole = left.is<std::int64_t>() ? left.as<std::int64_t>() : right.as<std::int64_t>();
    auto const* real = left.is<double>() ? left.as<double>() : right.as<double>();
    if (whole && real)
        return static_cast<double>(*whole) == *real;
    if (left.type() != right.type())
        return false;
    if (auto const* text = left.as<Text>())
        return *text == *right.as<Text>();
    // From here on the hash decides, so whatever should tell two values of one kind apart has to
    // go into Value::hash.
    return left.hash() == right.hash();
}

}
