// What one stretch of the document holds for those who ask: its elements by number, what it counted, and the code whose
// answers may change with the pages.
#pragma once

#include "typst/introspection/ledger.hpp"
#include "typst/model/content.hpp"
#include "typst/model/styles.hpp"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

struct MetElement { // one that a query finds
    std::uint64_t number = 0; // by which it lies among the others; its location may be that of its label
    Content content = {}; // with its location
    std::shared_ptr<Mark> mark = {}; // where it stands; its value may still change
};

// Code in the text that asked about places or about the whole document. It is run again after each layout.
struct Question {
    Function code;
    Styles styles;
    Location here;
    Span span;
    std::uint64_t shown = 0; // the hash of what it gave

    // When it gave nothing to see: what it set, each in its order. That is exchanged without a new layout.
    struct Invisible {
        enum class Kind {
            Element,
            Entry
        } kind; // of the ledger
        std::size_t index = 0;
    };
    bool is_visible = false;
    std::optional<Diagnostic> failure = {}; // of the last time that it was run
    std::vector<Invisible> invisible = {};
};

// The parts of content that shows nothing: metadata, states and counters. None when there is anything to see.
std::optional<std::vector<Content>> invisible_parts(Content const& content);

struct Record {
    std::uint64_t last_element = 0; // its number
    Ledger ledger = {};
    std::vector<MetElement> elements = {};
    std::vector<std::uint64_t> paragraphs = {}; // the counted ones
    std::vector<Question> questions = {};
    std::set<std::string> read = {}; // states and counters whose values have gone into the text
    std::size_t questions_asked = 0; // about places and the whole, also in trials
};

}
