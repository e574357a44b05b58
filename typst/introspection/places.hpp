// Where everything stood in the last layout. Code in the text asks it; before the first layout all stands at the top of
// page 1.
#pragma once

#include "typst/document.hpp"
#include "typst/model/surroundings.hpp"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace folvane::typst {

// Elements are numbered in the order in which they are met. Those of a page's own, in its head or folio, have numbers that
// tell their page.
constexpr std::uint64_t page_bit = std::uint64_t { 1 } << 63;
constexpr int bits_in_page = 20;
constexpr std::uint64_t first_number_of_page(std::uint64_t page) { return page_bit | page << bits_in_page; }

class Places {
public:
    Places() = default;
    // `inked` says for each page whether something stands in its text area.
    Places(std::span<Page const> pages, std::vector<bool> const& inked);

    PagePosition position(Location location) const;
    std::optional<std::string> numbering(Location location) const;
    std::int64_t page_number(Location location) const; // as counted, not as printed

    // The pages that show something though no counted paragraph begins there.
    std::vector<std::size_t> const& pages_without_paragraph() const { return without_paragraph_; }

private:
    struct PageFacts {
        std::string numbering;
        std::uint64_t number = 1;
    };
    std::vector<PageFacts> pages_ = {};
    std::unordered_map<std::uint64_t, PagePosition> positions_ = {};
    std::vector<std::size_t> without_paragraph_ = {};
};

}
