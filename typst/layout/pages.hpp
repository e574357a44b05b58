// From flows to pages: blank ones for parity, numbers, margins, heads and folios.
#pragma once

#include "typst/layout/section.hpp"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace folvane::typst {

struct PlannedPage {
    std::shared_ptr<PageStyle const> style;
    Styles styles;
    DealtPage const* dealt = nullptr; // null: a blank one
    Section const* section = nullptr; // that it belongs to, or that follows it
    std::uint64_t begins_after = 0;
    std::uint64_t number = 1;
    PageRun const* left_over = nullptr; // marks at the end of the text, which no page has followed
};

std::vector<PlannedPage> plan_pages(std::vector<std::unique_ptr<Section>> const& sections);

// The page with its text, not yet its head and folio. Pages count from 1.
Page text_page(PlannedPage const& planned, std::size_t page);

// Puts head and folio into the margins, where they can't move the text.
void add_heads(Page& page, PlannedPage const& planned, std::size_t number, Workshop& workshop, Answers const& answers);

}
