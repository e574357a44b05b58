/*
 * Resizes pictures with a Lanczos filter and cuts rectangles out of them. shares_along works out
 * beforehand which old pixels a new one draws on and how strongly, for columns and rows alike.
 * resampled then mixes old rows into one row of floats at the old width, and mixes that across the
 * columns, writing the new samples strictly in order.
 */
#include "base/blank_samples.hpp"
#include "base/pictures.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace folvane {

namespace {

constexpr double radius = 3;

double lanczos(double distance)
{
    auto const sinc = [](double x) { return x == 0 ? 1 : std::sin(std::numbers::pi * x) / (std::numbers::pi * x); };
    return std::abs(distance) < radius ? sinc(distance) * sinc(distance / radius) : 0;
}

// What one new pixel takes of the old ones in its row or column.
struct Shares {
    // The old pixel that weights[0] belongs to; the others follow without gaps.
    std::size_t first;
    std::vector<float> weights = {};
};

std::vector<Shares> shares_along(std::uint32_t old_length, std::uint32_t new_length)
{
    auto const step = static_cast<double>(old_length) / new_length;
    auto const widening = std::max(step, 1.0); // or fine lines would fall between the new pixels
    std::vector<Shares> all;
    for (std::uint32_t position = 0; position < new_length; ++position) {
        // Going from 100 to 50, position 10 has its centre at 21 and reaches 6 either way: old
        // pixels 15 to 26, so 12 weights. At the edges of the picture the reach is cut off.
        auto const centre = (position + 0.5) * step;
        auto const end = std::min<std::size_t>(static_cast<std::size_t>(std::ceil(centre + radius * widening)), old_length);
        auto& [first, weights] = all.emplace_back(static_cast<std::size_t>(std::max(centre - radius * widening, 0.0)));
        for (auto old = first; old < end; ++old)
            weights.push_back(static_cast<float>(lanczos((static_cast<double>(old) + 0.5 - centre) / widening)));
        // The weights must add up to 1, else an even area would change in brightness, above all at
        // the edges where some are cut off.
        auto const sum = std::accumulate(weights.begin(), weights.end(), 0.0f);
        for (auto& weight : weights)
            weight /= sum;
    }
    return all;
}

void mix_rows(Pixels const& pixels, Shares const& shares, std::vector<float>& mixed)
{
    std::ranges::fill(mixed, 0.0f);
    auto const* sample = pixels.samples.data() + shares.first * mixed.size();
    // sample isn't set back between weights: mixed is as long as one old row, so it runs on into
    // the next.
    for (auto const weight : shares.weights)
        for (auto& sum : mixed)
            sum += weight * *sample++;
}

}

// A row at a time, so that no picture of the size in between is ever held.
Pixels resampled(Pixels const& pixels, PixelSize size)
{
    if (pixels.bits != 8)
        return resampled(to_8_bits(pixels), size);
    auto const channels = static_cast<std::size_t>(pixels.channels);
    auto const columns = shares_along(pixels.size.width, size.width);
    Pixels result { size, pixels.channels, 8, blank_samples(std::size_t { size.width } * size.height * channels) };

    auto* sample = result.samples.data();
    std::vector<float> mixed(pixels.size.width * channels);
    for (auto const& row : shares_along(pixels.size.height, size.height)) {
        mix_rows(pixels, row, mixed);
        for (auto const& [first, weights] : columns) {
            for (std::size_t channel = 0; channel < channels; ++channel) {
                // The cast cuts off fractions, so a half is added to round. Negative weights can
                // push the sum outside 0 to 255, hence the clamp.
                auto sum = 0.5f;
                for (std::size_t i = 0; i < weights.size(); ++i)
                    sum += weights[i] * mixed[(first + i) * channels + channel];
                *sample++ = static_cast<std::uint8_t>(std::clamp(sum, 0.0f, 255.0f));
            }
        }
    }
    return result;
}

// The rectangle must lie within the picture, as rows are found by offset alone. Whole pixels are
// copied as bytes, so the depth stays.
Pixels cropped(Pixels const& pixels, std::uint32_t left, std::uint32_t top, PixelSize size)
{
    auto const pixel_length = static_cast<std::size_t>(pixels.channels * pixels.bits / 8);
    Pixels result { size, pixels.channels, pixels.bits };
    result.samples.reserve(std::size_t { size.width } * size.height * pixel_length);
    for (std::size_t y = top; y < top + size.height; ++y) {
        auto const* row = pixels.samples.data() + (y * pixels.size.width + left) * pixel_length;
        result.samples.insert(result.samples.end(), row, row + size.width * pixel_length);
    }
    return result;
}

}
