/*
 * Keeps the values of counters and states as a list of entries and replays it to tell what held at
 * some element. start_ holds the values before the first entry, now_ those after the last. Entries
 * must be added in ascending order of elements, since the replays stop at the first one beyond
 * their goal.
 */
#include "typst/introspection/ledger.hpp"

#include <utility>

namespace folvane::typst {

std::string ledger_key(Counter const& counter)
{
    // The letter keeps equal names of different kinds apart; "s" for states isn't among these.
    constexpr char kinds[] = { 'p', 'f', 'i', 't', 'c' };
    return kinds[static_cast<std::size_t>(counter.kind)] + std::string(counter.name.view());
}

std::string ledger_key(State const& state)
{
    return "s" + std::string(state.key.view());
}

void Ledger::enter(Entry const& entry, Values& values)
{
    if (entry.value) {
        values.insert_or_assign(entry.key, *entry.value);
        return;
    }
    auto& value = values.try_emplace(entry.key, std::int64_t { 0 }).first->second;
    // A step from a missing value or one that is no whole number counts from 0 and gives 1.
    auto const* count = value.as<std::int64_t>();
    value = (count ? *count : 0) + 1;
}

void Ledger::set(std::uint64_t element, std::string key, Value value)
{
    enter(entries_.emplace_back(Entry { element, std::move(key), std::move(value) }), now_);
}

void Ledger::step(std::uint64_t element, std::string key)
{
    enter(entries_.emplace_back(Entry { element, std::move(key) }), now_);
}

Value const* Ledger::now(std::string_view key) const
{
    auto const found = now_.find(key);
    return found == now_.end() ? nullptr : &found->second;
}

std::optional<Value> Ledger::before(std::string_view key, std::uint64_t element) const
{
    Values values;
    if (auto const found = start_.find(key); found != start_.end())
        values.insert(*found);
    for (auto const& entry : entries_) {
        // Leaves out the element's own entries, while values_up_to includes them: with steps at 3
        // and 7, the count before 7 is 1, up to 7 it is 2.
        if (entry.element >= element)
            break;
        if (entry.key == key)
            enter(entry, values);
    }
    return values.empty() ? std::nullopt : std::optional(values.begin()->second);
}

Ledger::Values Ledger::values_up_to(std::uint64_t element) const
{
    auto values = start_;
    for (auto const& entry : entries_) {
        if (entry.element > element)
            break;
        enter(entry, values);
    }
    return values;
}

std::int64_t Ledger::count(std::string_view key) const
{
    auto const* value = now(key);
    auto const* count = value ? value->as<std::int64_t>() : nullptr;
    return count ? *count : 0;
}

bool Ledger::exchange(std::size_t entry, Value value)
{
    auto& old = entries_.at(entry).value;
    if (old && equal(*old, value))
        return false;
    old = std::move(value);
    // Later steps may build on the changed value, so everything is replayed from the same start.
    restart(std::exchange(start_, {}));
    return true;
}

void Ledger::restart(Values start)
{
    start_ = std::move(start);
    now_ = start_;
    for (auto const& entry : entries_)
        enter(entry, now_);
}

void Ledger::go_back(Bookmark bookmark)
{
    // No replay is needed, but the bookmark must stem from the same start and the same earlier
    // entries.
    now_ = std::move(bookmark.now);
    entries_.resize(bookmark.size);
}

}
