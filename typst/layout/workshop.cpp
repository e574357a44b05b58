#include "typst/layout/workshop.hpp"

#include "typst/introspection/places.hpp"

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
    std::ranges::sort(found_, {}, place);
    auto const repeated = std::ranges::unique(found_, {}, place);
    found_.erase(repeated.begin(), repeated.end());
    return std::exchange(found_, {});
}

namespace {

// Apart from the numbers of other elements, which are given out section by section.
constexpr std::uint64_t label_bit = std::uint64_t { 1 } << 62;

}

Location LabelPlaces::of(std::string const& label, std::uint64_t source)
{
    std::lock_guard const guard(lock_);
    auto const number = label_bit | places_.size();
    return { source, places_.try_emplace(label, Place { number }).first->second.number };
}

std::optional<Location> LabelPlaces::take(std::string const& label, std::uint64_t element, std::uint64_t source)
{
    std::lock_guard const guard(lock_);
    auto const number = label_bit | places_.size();
    auto& place = places_.try_emplace(label, Place { number }).first->second;
    if (place.element && *place.element < element)
        return std::nullopt;
    place.element = element;
    return Location { source, place.number };
}

void LabelPlaces::give_back(std::uint64_t first_element, std::uint64_t end)
{
    std::lock_guard const guard(lock_);
    for (auto& [label, place] : places_)
        if (place.element && *place.element >= first_element && *place.element < end)
            place.element.reset();
}

std::vector<Location> LabelPlaces::without_element(std::uint64_t source) const
{
    std::lock_guard const guard(lock_);
    std::vector<Location> left;
    for (auto const& [label, place] : places_)
        if (!place.element)
            left.push_back({ source, place.number });
    return left;
}

}
