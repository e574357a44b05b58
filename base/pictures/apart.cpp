// Pictures are decoded beside the program: see base/apart.hpp.
#include "base/apart.hpp"
#include "base/pictures/codecs.hpp"

namespace folvane {

namespace {

struct Shape {
    PixelSize size;
    int channels, bits;
};

template <Result<Pixels> (*read)(std::string_view file)> Result<apart::Found> found(apart::Given const& given)
{
    auto pixels = TRY(read(given.front()));
    Shape const shape { pixels.size, pixels.channels, pixels.bits };
    return apart::Found { std::string(apart::bytes_of(shape)), std::move(pixels.samples) };
}

Result<apart::Found> found_whole(apart::Given const& given)
{
    TRY(check_data(given.front()));
    return apart::Found {};
}

Result<Pixels> pixels_of(Result<apart::Found> found)
{
    auto [text, samples] = TRY(std::move(found));
    auto const [size, channels, bits] = apart::value_of<Shape>(text);
    return Pixels { size, channels, bits, std::move(samples) };
}

}

Result<void> check_whole(std::string_view file)
{
    TRY(apart::run(found_whole, { file }));
    return {};
}

Result<Pixels> read_pixels(std::string_view file) { return pixels_of(apart::run(found<decode>, { file })); }
Result<Pixels> read_upright_pixels(std::string_view file) { return pixels_of(apart::run(found<decode_upright>, { file })); }

}
