// Pictures are decoded beside the program: see base/apart.hpp.
#include "base/apart.hpp"
#include "base/pictures/codecs.hpp"
#include "base/scaled_inks.hpp"

namespace folvane {

namespace {

struct Shape {
    PixelSize size;
    int channels, bits;
};

Result<apart::Found> packed(Result<Pixels> read)
{
    auto pixels = TRY(std::move(read));
    Shape const shape { pixels.size, pixels.channels, pixels.bits };
    return apart::Found { std::string(apart::bytes_of(shape)), std::move(pixels.samples) };
}

template <Result<Pixels> (*read)(std::string_view file)> Result<apart::Found> found(apart::Given const& given) { return packed(read(given.front())); }

Result<apart::Found> found_small(apart::Given const& given) { return packed(decode_small(given.front(), apart::value_of<std::uint32_t>(given[1]))); }

Result<apart::Found> found_scaled_inks(apart::Given const& given)
{
    return apart::Found { TRY(scale_inks(given.front(), apart::value_of<std::uint32_t>(given[1]), apart::value_of<int>(given[2]))) };
}

Result<apart::Found> found_colour(apart::Given const& given)
{
    auto const has_colour = TRY(find_colour(given.front(), apart::value_of<int>(given[1])));
    return apart::Found { std::string(apart::bytes_of(has_colour)) };
}

Result<apart::Found> found_whole(apart::Given const& given)
{
    TRY(check_data(given.front()));
    return apart::Found {};
}

std::uint64_t bytes_of_samples(std::string_view file)
{
    auto const info = picture_info(file).value_or(PictureInfo {});
    return std::uint64_t { info.size.width } * info.size.height * static_cast<std::uint64_t>(info.channels * info.bits / 8);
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

Result<Pixels> read_small_pixels(std::string_view file, std::uint32_t longest_side)
{
    return pixels_of(apart::run(found_small, { file, apart::bytes_of(longest_side) }));
}

Result<std::string> scaled_in_inks(std::string_view jpeg, std::uint32_t longest_side, int quality)
{
    return TRY(apart::run(found_scaled_inks, { jpeg, apart::bytes_of(longest_side), apart::bytes_of(quality) })).text;
}

Result<bool> has_colour(std::string_view file, int widest_grey)
{
    auto const found = TRY(apart::run(found_colour, { file, apart::bytes_of(widest_grey) }));
    return apart::value_of<bool>(found.text);
}

Result<Pixels> read_pixels(std::string_view file) { return pixels_of(apart::run(found<decode>, { file }, bytes_of_samples(file))); }
Result<Pixels> read_upright_pixels(std::string_view file) { return pixels_of(apart::run(found<decode_upright>, { file }, bytes_of_samples(file))); }

}
