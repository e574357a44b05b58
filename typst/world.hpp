// What the engine sees of the outside: the source, files by their names, and faces. The program makes a world for each compile.
#pragma once

#include "base/result.hpp"
#include "typst/font.hpp"
#include "typst/picture_file.hpp"

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::typst {

class World {
public:
    virtual ~World() = default;
    virtual std::string_view main() const = 0; // the text of "/book.typ"
    virtual Result<std::shared_ptr<std::string const>> file(std::string_view path) const = 0; // "/figs/map.png"; on any thread
    virtual Result<PictureFile> picture(std::string_view path) const
    {
        auto bytes = TRY(file(path));
        return PictureFile(std::move(bytes));
    }
    virtual FontBook const& book() const = 0;
    virtual std::shared_ptr<Font const> font(std::size_t index) const = 0; // of the font book; null when it can't be loaded
    virtual std::optional<std::chrono::year_month_day> today(std::optional<std::int64_t> offset_seconds) const = 0; // no book asks
};

}
