// What the text counts and sets, in order: each step of a counter and each new value of a state, with the number of the
// element that did it. A ledger belongs to one stretch of the document and begins with what the one before it left.
#pragma once

#include "typst/model/value.hpp"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::typst {

std::string ledger_key(Counter const& counter); // no counter shares its key with a state
std::string ledger_key(State const& state);

class Ledger {
public:
    using Values = std::map<std::string, Value, std::less<>>;

    Ledger() = default;
    explicit Ledger(Values start)
        : start_(std::move(start))
        , now_(start_)
    {
    }

    void set(std::uint64_t element, std::string key, Value value);
    void step(std::uint64_t element, std::string key);

    Value const* now(std::string_view key) const; // null: never set
    std::optional<Value> before(std::string_view key, std::uint64_t element) const; // without what this element or a later one did
    Values values_up_to(std::uint64_t element) const; // what this element has done included
    std::int64_t count(std::string_view key) const; // of a counter, now
    Values const& start() const { return start_; }
    Values const& end() const { return now_; }

    // Puts another value in the place of one that was set before; gives whether that changed anything.
    bool exchange(std::size_t entry, Value value);
    std::size_t size() const { return entries_.size(); }
    // Begins with other values and counts everything again.
    void restart(Values start);

    // Forgets what has come since: a trial leaves no trace.
    struct Bookmark {
        Values now;
        std::size_t size = 0;
    };
    Bookmark bookmark() const { return { now_, entries_.size() }; }
    void go_back(Bookmark bookmark);

private:
    struct Entry {
        std::uint64_t element = 0;
        std::string key;
        std::optional<Value> value = {}; // none: one step further
    };
    static void enter(Entry const& entry, Values& values);

    Values start_ = {}, now_ = {};
    std::vector<Entry> entries_ = {};
};

}
