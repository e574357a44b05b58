// A memoir with photographs, such as a family makes from its phones and cameras. The same numbers give the same bytes. Small
// pictures do for tests; of full size it shows what a book of photographs asks of the machine.
#pragma once

#include "base/files.hpp"
#include "base/pictures.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <string>
#include <tbb/parallel_for.h>

namespace folvane::photo_book {

struct Size {
    unsigned photographs = 150;
    double least_megapixels = 12, most_megapixels = 24;
};

// Slopes of colour with the grain of a sensor on them: without it the JPEG would weigh a tenth of a camera's. An old print
// from a scanner is grey, and stored in colour like the others.
inline Pixels view(PixelSize size, unsigned number, bool is_old_print)
{
    std::minstd_rand random(number + 1);
    constexpr std::size_t grain_length = 1 << 16;
    std::vector<std::uint8_t> grain(grain_length + size.width * 3);
    for (auto& speck : grain)
        speck = static_cast<std::uint8_t>((random() >> 8) % 15);

    Pixels pixels { .size = size, .channels = 3, .samples = std::vector<std::uint8_t>(std::size_t { size.width } * size.height * 3) };
    auto* sample = pixels.samples.data();
    std::array<unsigned, 3> const tint { number * 37 % 90, number * 53 % 90, number * 71 % 90 };
    for (unsigned y = 0; y < size.height; ++y) {
        auto const* speck = &grain[(random() >> 8) % grain_length];
        auto const down = y * 100 / size.height;
        for (unsigned x = 0; x < size.width; ++x) {
            auto const light = down + x * 50 / size.width + ((x / 97 + y / 61) % 5 == 0 ? 12 : 0);
            for (std::size_t channel = 0; channel < 3; ++channel, ++speck)
                *sample++ = static_cast<std::uint8_t>(light + (is_old_print ? speck[-static_cast<std::ptrdiff_t>(channel)] : tint[channel] + *speck));
        }
    }
    return pixels;
}

// What a camera writes before the picture: how it was held, and notes of its own.
inline std::string with_camera_notes(std::string jpeg, int orientation)
{
    constexpr std::size_t length = 24'000;
    std::string notes("\xFF\xE1\0\0Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\0\0\0", 36);
    notes[2] = static_cast<char>(length >> 8);
    notes[3] = static_cast<char>(length & 0xFF);
    notes[29] = static_cast<char>(orientation);
    notes.resize(length + 2);
    return jpeg.insert(2, notes);
}

inline std::string photograph(unsigned number, Size const& book)
{
    auto const steps = (number * 7) % 12;
    auto const megapixels = book.least_megapixels + (book.most_megapixels - book.least_megapixels) * steps / 11;
    auto const height = static_cast<std::uint32_t>(std::sqrt(megapixels * 1e6 * 3 / 4));
    constexpr int turned_right = 6;
    auto const is_old_print = number % 10 == 9;
    auto jpeg = write_jpeg(view({ height / 3 * 4, height }, number, is_old_print), 90).value();
    return with_camera_notes(std::move(jpeg), number % 5 == 2 ? turned_right : 1);
}

inline std::string paragraph(std::minstd_rand& random)
{
    constexpr std::string_view words[] = { "grandmother", "kept", "the", "letters", "in", "a", "tin", "box", "under", "stairs", "and", "we", "were", "never", "told",
        "who", "had", "written", "them", "until", "summer", "when", "river", "came", "up", "to", "garden", "wall", "my", "brother", "carried", "it", "out", "of", "house" };
    std::string text = "That year";
    for (auto count = 60 + (random() >> 8) % 80; count > 0; --count)
        text += " " + std::string(words[(random() >> 8) % std::size(words)]);
    return text + ".\n\n";
}

// Five photographs a chapter, each with a caption and some text around it.
inline void write(files::Path const& folder, Size const& size)
{
    constexpr unsigned in_a_chapter = 5;
    auto const put = [&](std::string const& name, std::string_view contents) { files::write_inside(folder, name, contents).value(); };
    put("book.toml", "[book]\ntitle = \"The House by the River\"\nauthor = \"Ada Wells\"\nlanguage = \"en\"\n\n[build]\nmanuscript = [\"manuscript/*.md\"]\n");

    std::minstd_rand random(1);
    std::string chapter;
    for (unsigned number = 0; number < size.photographs; ++number) {
        if (number % in_a_chapter == 0)
            chapter = "# Summer " + std::to_string(number / in_a_chapter + 1) + "\n\n";
        auto const name = std::to_string(number + 1);
        chapter += paragraph(random) + paragraph(random) + "![By the river, " + name + "](photographs/" + name + ".jpg)\n\n" + paragraph(random) + paragraph(random);
        if ((number + 1) % in_a_chapter == 0 || number + 1 == size.photographs)
            put("manuscript/" + std::to_string(100 + number / in_a_chapter) + ".md", chapter);
    }
    tbb::parallel_for(0u, size.photographs, [&](unsigned number) { put("photographs/" + std::to_string(number + 1) + ".jpg", photograph(number, size)); });
}

}
