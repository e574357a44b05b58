/*
 * Finds the picture that an image element names and sets it as a frame in the size that the
 * element asks for. Composer::set gets it through Pictures::read, which keeps results by path;
 * behind that lies the shared cache, which keeps them by file identity. Only when neither has the
 * picture does read_picture turn to the file itself.
 */
#include "typst/layout/pictures.hpp"

#include "base/drawing.hpp"
#include "base/pictures.hpp"
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace folvane::typst {

namespace {

template <typename T> Result<T> for_picture(std::string const& path, Result<T> result)
{
    if (!result)
        return fail("The picture “" + path + "” can't be read. " + result.error().message);
    return result;
}

// Pixels become points of 1/72 inch: 1500 pixels at 300 dots per inch give 1500 * 72 / 300 = 360
// points. Without a stated density, a pixel is one point.
Size printed_size(PixelSize upright, std::optional<double> dots_per_inch)
{
    auto const points = 72 / dots_per_inch.value_or(72);
    return { upright.width * points, upright.height * points };
}

Result<Picture> read_picture(PictureFile const& file, std::string const& path)
{
    // A file that has a head gives its size without its bytes being read here.
    if (auto const& head = file.head())
        return Picture { std::make_shared<Image const>(Image { file }), printed_size(head->size, head->dots_per_inch) };
    auto const bytes = TRY(for_picture(path, file.read()));
    // Bytes of no known picture format are taken for a drawing, which brings its own size instead
    // of pixels and a density.
    if (!picture_format(*bytes)) {
        auto drawing = TRY(for_picture(path, drawing::read(bytes)));
        auto const size = drawing::size(*drawing);
        return Picture { std::make_shared<Image const>(Image { file, std::move(drawing) }), size };
    }
    auto const info = TRY(for_picture(path, picture_info(*bytes)));
    return Picture { std::make_shared<Image const>(Image { file }), printed_size(upright(info.size, info.orientation), info.dots_per_inch) };
}

// The largest or smallest size of these proportions that lies in the room or covers it.
Size fitted(Size picture, Size room, element::Fit fit)
{
    if (fit == element::Fit::Stretch || picture.width <= 0 || picture.height <= 0)
        return room;
    // A picture of 400 by 200 in a room of 100 by 100 has x = 0.25 and y = 0.5: Contain gives 100
    // by 50, Cover 200 by 100.
    auto const x = room.width / picture.width, y = room.height / picture.height;
    auto const scale = fit == element::Fit::Cover ? std::max(x, y) : std::min(x, y);
    return { picture.width * scale, picture.height * scale };
}

}

Result<Picture> Pictures::read_anew(std::string const& path)
{
    auto const file = TRY(world_.picture(path));
    return cache_.picture(file, [&] { return read_picture(file, path); });
}

Result<Picture> Pictures::read(std::string const& path)
{
    {
        std::lock_guard const guard(lock_);
        if (auto const found = pictures_.find(path); found != pictures_.end())
            return found->second;
    }
    // The map keeps failures as well, so a path that can't be read gives the same error later
    // without another try. The shared cache, in contrast, stores nothing when a read fails.
    auto picture = read_anew(path);
    std::lock_guard const guard(lock_);
    return pictures_.try_emplace(path, std::move(picture)).first->second;
}

void Composer::set(element::Image const& image)
{
    auto const picture = stage_.workshop.pictures.read(std::string(image.path.view()));
    if (!picture) {
        stage_.workshop.mistakes.add({ content_->span, picture.error().message });
        return;
    }
    auto const own = picture->size;
    auto const room = Size { region_.width, region_.height };
    auto size = Size {};
    if (image.width && image.height)
        size = { in_width(*image.width), in_height(*image.height) };
    else if (image.height)
        size = fitted(own, { endless, in_height(*image.height) }, element::Fit::Contain);
    else { // as wide as stated, but never so high that no heading or text would find room on its page
        auto const highest = std::min(room.height, stage_.text_area.height * 5 / 6);
        size = fitted(own, { image.width ? in_width(*image.width) : std::min(own.width, room.width), highest }, element::Fit::Contain);
    }

    // Only with both sides stated can the picture differ from its box. If Cover makes it larger,
    // `at` turns negative and it sticks out evenly on both sides.
    auto const shown = image.width && image.height ? fitted(own, size, image.fit) : size;
    auto const at = Point { (size.width - shown.width) / 2, (size.height - shown.height) / 2 };
    auto frame = Frame { size, { { at, ImageItem { picture->image, shown, content_->span } } } };
    // The 0.01 keeps rounding from counting as sticking out.
    if (shown.width > size.width + 0.01 || shown.height > size.height + 0.01) {
        auto const corners = Curve {
            { Segment::Kind::Move, { Point { 0, 0 } } },
            { Segment::Kind::Line, { Point { size.width, 0 } } },
            { Segment::Kind::Line, { Point { size.width, size.height } } },
            { Segment::Kind::Line, { Point { 0, size.height } } },
            { Segment::Kind::Close },
        };
        auto inner = std::make_shared<Frame const>(std::move(frame));
        frame = Frame { size, { { {}, Group { std::move(inner), {}, corners } } } };
    }
    add_frame({ std::make_shared<Frame const>(std::move(frame)) });
}

}
