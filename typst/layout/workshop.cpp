/*
 * Keeps the mistakes and label places that threads share, each behind its own lock. A label's
 * location comes from its name alone, so `of` and `take` agree on it in whichever order they are
 * called.
 */
#include "typst/layout/workshop.hpp"

#include "base/hash.hpp"

#include <algorithm>
#include <tuple>
#include <utility>

namespace folvane::typst {

void Mistakes::add(Diagnostic diagnostic)
{
    std::lock_guard const guard(lock_);
    found_.push_back(std::move(diagnostic));
}

std::vector<Diagnostic> Mistakes::take()
{
    std::lock_guard const guard(lock_);
    auto const place = [](Diagnostic const& mistake) { return std::tie(mistake.span.begin, mistake.span.end, mistake.message); };
    // Equal mistakes have to be neighbours for `unique` to find them, so both steps compare by the
    // same key.
    std::ranges::sort(found_, {}, place);
    auto const repeated = std::ranges::unique(found_, {}, place);
    found_.erase(repeated.begin(), repeated.end());
    return std::exchange(found_, {});
}

namespace {

// Apart from the numbers of other elements, which are given out section by section.
std::uint64_t number_of(std::string const& label)
{
    constexpr auto label_bit = std::uint64_t { 1 } << 62;
    // The shift clears the two highest bits, so these numbers run from 2^62 up to just below 2^63.
    return label_bit | fnv1a_64(label) >> 2;
}

}

Location LabelPlaces::of(std::string const& label, std::uint64_t source)
{
    std::lock_guard const guard(lock_);
    // A place already taken stays so; a new one is noted as empty, for `without_element` to
    // report.
    places_.try_emplace(label);
    return { source, number_of(label) };
}

std::optional<Location> LabelPlaces::take(std::string const& label, std::uint64_t element, std::uint64_t source)
{
    std::lock_guard const guard(lock_);
    auto& taken_by = places_[label];
    // The lowest number wins, whatever the order of calls: if 12 holds the label and 7 asks, 7
    // gets it, and 12 gets none when it asks again. The holder itself may ask repeatedly.
    if (taken_by && *taken_by < element)
        return std::nullopt;
    taken_by = element;
    return Location { source, number_of(label) };
}

void LabelPlaces::give_back(std::uint64_t first_element, std::uint64_t end)
{
    std::lock_guard const guard(lock_);
    // `end` itself is not included. The label stays in the map, so it counts as without an element
    // until one takes it again.
    for (auto& [label, taken_by] : places_)
        if (taken_by && *taken_by >= first_element && *taken_by < end)
            taken_by.reset();
}

std::vector<Location> LabelPlaces::without_element(std::uint64_t source) const
{
    std::lock_guard const guard(lock_);
    std::vector<Location> left;
    for (auto const& [label, taken_by] : places_)
        if (!taken_by)
            left.push_back({ source, number_of(label) });
    return left;
}

}
