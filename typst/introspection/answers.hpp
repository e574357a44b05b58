// Answers about the whole document: what it holds, where that stood in the last layout, and what was counted up to any place.
#pragma once

#include "typst/introspection/places.hpp"
#include "typst/introspection/record.hpp"

#include <cstdint>
#include <string_view>
#include <vector>

namespace folvane::typst {

class Answers {
public:
    explicit Answers(std::uint64_t source)
        : source_(source)
    {
    }
    void set_places(Places places) { places_ = std::move(places); }
    void set_records(std::vector<Record const*> records) { records_ = std::move(records); } // in the order of the document

    Places const& places() const { return places_; }
    std::vector<Content> query(Selector const& selector) const; // in the order of the document, each with its location
    Value const* final_value(std::string_view key) const; // null: never set
    std::optional<Value> value_before(std::string_view key, Location location) const;

private:
    std::uint64_t number_of(Location location) const;

    std::uint64_t source_;
    Places places_ = {};
    std::vector<Record const*> records_ = {};
};

// Numbers of elements: those of one record lie in a range of their own, so that setting it anew changes no others.
constexpr std::uint64_t numbers_of_record = std::uint64_t { 1 } << 32;

}
