// Gathers the text of one paragraph while its elements come in. Spaces at its ends and beside forced line ends vanish, and
// several in a row count as one.
#pragma once

#include "typst/layout/children.hpp"
#include "typst/model/styles.hpp"

#include <cstddef>
#include <vector>

namespace folvane::typst {

class TextCollector {
public:
    void add_text(Text const& text, Styles const& styles);
    void add_space(Styles const& styles);
    void add_break(bool justify, Styles const& styles);
    void add_gap(Gap gap, Styles const& styles);
    void add_inset(Inset inset, Styles const& styles);
    void add_rider(Rider rider);

    bool empty() const { return pieces_.empty(); }
    bool has_ink() const { return has_ink_; } // more than spaces and marks
    // The styles of the paragraph itself: those of its first ink, with the text style of most of its words.
    Styles styles() const;

    struct Gathered {
        decltype(Paragraph::pieces) pieces;
        std::vector<AnchoredRider> riders;
    };
    Gathered take(); // and begins anew

private:
    enum class Last {
        Nothing, // where a space would vanish
        Ink,
        Space
    };
    void add_ink(Styles const& styles);
    void drop_space();
    void count(std::size_t length, TextStyle const* style);

    struct Share {
        TextStyle const* style;
        std::size_t length;
    };
    decltype(Paragraph::pieces) pieces_ = {};
    std::vector<AnchoredRider> riders_ = {};
    Last last_ = Last::Nothing;
    std::size_t space_ = 0; // the piece that holds the last space
    bool has_ink_ = false;
    Styles first_ = {};
    std::vector<Share> shares_ = {};
};

}
