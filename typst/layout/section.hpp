// The document falls into sections, at page breaks of its own text: a chapter is one. Sections share no page, so each is
// composed by itself, and again by itself when an answer that its text has asked for changes.
#pragma once

#include "typst/layout/composer.hpp"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace folvane::typst {

struct PageStyle {
    Size size = { 595.28, 841.89 };
    // Relative to the page. None: the margins that a page of this size has by default.
    std::optional<double> top = {}, bottom = {}, inside = {}, outside = {};
    bool bound_on_right = false;
    std::optional<Color> fill = {};
    Content header = {}, footer = {};
    std::string numbering = {};
    BaselineGrid grid = {}; // without a line, each page ends as it comes

    double margin(std::optional<double> const& side) const { return side.value_or(std::min(size.width, size.height) * 2.5 / 21); }
    Size text_area() const { return { size.width - margin(inside) - margin(outside), size.height - margin(top) - margin(bottom) }; }
};

struct ParityBreak { // the next page is an odd or an even one, if need be after a blank page with these settings
    element::Parity to = {};
    std::shared_ptr<PageStyle const> style = {};
    Styles styles = {};
};

struct PageRun { // one flow over pages that share their settings
    std::vector<ParityBreak> breaks = {}; // in front of it
    std::shared_ptr<PageStyle const> style = {};
    Styles styles = {}; // of the page itself, its heads and notes
    Children children = {};
    std::uint64_t begins_after = 0; // the number of the last element before it
    bool empty = false; // nothing but marks: it makes no page
    std::vector<DealtPage> pages = {};
    // Page ends depend on which pages face each other. Where no break says on which side the run begins, that shows only when
    // all runs are dealt. So `pages` then begin on the right, and these on the left.
    std::vector<DealtPage> pages_from_left = {};

    std::vector<DealtPage> const& pages_from(Hand hand) const { return hand == Hand::Left && !pages_from_left.empty() ? pages_from_left : pages; }
};

struct Opening { // where a section begins, and the settings that are then in force
    Walk walk;
    std::shared_ptr<PageStyle const> style = std::make_shared<PageStyle>();
    Styles styles = {};
    std::vector<ParityBreak> breaks = {};
};

struct Section {
    Opening opening;
    // It ends with this page break of its text, however much of it is then to be seen. None: at the end of the text, or,
    // when it is composed for the first time, with the first break that ends a page.
    std::optional<std::size_t> last_break = {};
    Record record = {};
    std::map<std::string, Value> relied_on = {}; // what its text has read of the sections before it
    std::vector<std::unique_ptr<PageRun>> runs = {};
    DocumentSettings document = {};
};

// Composes a section from its opening on. Each run of pages is handed over as soon as it is complete. Gives the opening of
// the next section, or none at the end.
enum class Composing {
    New,
    Again
}; // up to the same place as before
std::optional<Opening> compose_section(
    Section& section, Composing composing, Workshop& workshop, Answers const& answers, std::function<void(PageRun&)> const& complete);

// Breaks the text of the run into lines, and these into pages.
void deal_run(PageRun& run, Workshop& workshop);

}
