// The faces that a style names, and the one that steps in for a character which none of them has.
#pragma once

#include "typst/model/text_style.hpp"
#include "typst/world.hpp"

#include <cstddef>
#include <memory>

namespace folvane::typst {

enum class Presentation {
    Text,
    Emoji
};

class Faces {
public:
    // The first one may be another than the style names.
    Faces(World const& world, TextStyle const& style, std::shared_ptr<Font const> first = nullptr)
        : world_(&world)
        , style_(&style)
    {
        if (first)
            named_.push_back(std::move(first));
    }

    // Puts the first named face that has this letter before all others.
    void prefer(char32_t letter);

    // The face to try after `tried` others for text that begins with this character: first the named ones in their order,
    // then whichever has the character, for an emoji rather one in colour. Null when none has it.
    std::shared_ptr<Font const> next(std::size_t tried, char32_t character, Presentation presentation = Presentation::Text);
    bool is_named(std::size_t tried) const { return tried < named_.size(); }

private:
    void look_up(std::string_view family);

    World const* world_;
    TextStyle const* style_;
    std::vector<std::shared_ptr<Font const>> named_; // found so far
    std::size_t looked_up_ = 0; // names of the style
};

}
