// What all parts of one compile share. Any thread may use it.
#pragma once

#include "typst/caches.hpp"
#include "typst/compile.hpp"
#include "typst/layout/flow.hpp"
#include "typst/layout/pictures.hpp"
#include "typst/model/styles.hpp"
#include "typst/world.hpp"

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace folvane::typst {

// Gathers what is wrong with a book. The list is the same however the work was shared out.
class Mistakes {
public:
    void add(Diagnostic diagnostic);
    std::vector<Diagnostic> take(); // in the order of their places, each once

private:
    std::mutex lock_; // guards the list
    std::vector<Diagnostic> found_ = {};
};

// Links know where their label stands before it is met: the first element that carries it takes the place kept for it.
class LabelPlaces {
public:
    Location of(std::string const& label, std::uint64_t source);
    std::optional<Location> take(std::string const& label, std::uint64_t element, std::uint64_t source); // none: an earlier one has it
    void give_back(std::uint64_t first_element, std::uint64_t end); // those elements are made anew
    std::vector<Location> without_element(std::uint64_t source) const;

private:
    std::mutex mutable lock_; // guards the places
    std::map<std::string, std::optional<std::uint64_t>> places_ = {}; // the element that has taken each
};

struct Workshop {
    World const& world;
    Caches& caches;
    StyleTable styles;
    std::uint64_t source; // a hash of the main source
    Pictures pictures;
    Mistakes mistakes = {};
    LabelPlaces labels = {};
    CrampedPages cramped_pages = {};
};

}
