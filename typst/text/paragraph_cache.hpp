// Broken paragraphs, kept from one compile to the next. The steps that balance a book set it many times over with
// other gaps; its lines stay the same, and are taken from here.
#pragma once

#include "typst/text/paragraph.hpp"

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace folvane::typst {

class ParagraphCache {
public:
    // To be called once by each compile. What wasn't used while the book was set eight times is dropped. The longest
    // source counts as the book, and shorter ones as parts of it: chapters set alone don't push it out.
    void begin_compile(std::size_t source_size);

    // The lines of an equal paragraph of this width, set from the same faces, or those that `make` gives. No lock is held
    // meanwhile: two threads may make the same lines, and both then get those of the faster one.
    std::shared_ptr<BrokenParagraph const> lines(Paragraph const& paragraph, double width, FontBook const& book, std::function<BrokenParagraph()> const& make);

private:
    struct Entry {
        Paragraph paragraph;
        double width;
        std::uint64_t font_book; // its number
        std::shared_ptr<BrokenParagraph const> lines;
        std::uint64_t last_used; // in which setting of the book
    };
    struct Part {
        std::mutex lock; // guards the entries
        std::unordered_multimap<std::uint64_t, Entry> entries; // by the hash of the paragraph
    };

    std::array<Part, 64> parts_;
    std::atomic<std::uint64_t> books_ = 0; // how often the book was set
    std::mutex clock_lock_; // guards the two sizes
    std::size_t longest_source_ = 0, set_since_ = 0; // the latter since the book was last counted
};

}
