#include "typst/text/faces.hpp"

namespace folvane::typst {

namespace {

constexpr std::string_view last_family = "Libertinus Serif"; // where a list has no known family

}

std::shared_ptr<Font const> Faces::next(std::size_t tried, char32_t character)
{
    auto const add = [&](std::string_view family) {
        if (auto const index = world_->book().find(family, style_->face))
            if (auto font = world_->font(*index))
                named_.push_back(std::move(font));
    };
    while (named_.size() <= tried && looked_up_ < style_->families.size())
        add(style_->families[looked_up_++]);
    if (named_.empty())
        add(last_family);
    if (tried < named_.size())
        return named_[tried];
    auto const index = world_->book().find_for(character, style_->face);
    return index ? world_->font(*index) : nullptr;
}

}
