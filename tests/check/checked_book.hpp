// A small book that is sound until a test spoils it, and its findings as lines of text.
#pragma once

#include "base/pictures.hpp"
#include "base/text.hpp"
#include "folvane/release/check.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>

namespace folvane::check {

using Lines = std::vector<std::string>;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

enum class Tint {
    Grey,
    Red
};

inline std::string png(std::uint32_t width, std::uint32_t height, Tint tint = Tint::Grey)
{
    auto const channels = tint == Tint::Grey ? 1 : 3;
    Pixels pixels { .size = { width, height }, .channels = channels, .samples = std::vector<std::uint8_t>(width * height * channels) };
    pixels.samples[0] = 255;
    return write_png(pixels, Packing::Quick).value();
}

inline std::string words(std::size_t count) { return join(std::vector<std::string>(count, "word"), " ") + "\n\n"; }

// "level where: message | hint @ source -> fix"
inline Lines lines_from(Findings const& findings)
{
    constexpr char const* levels[] = { "error ", "warn ", "note " };
    Lines lines;
    for (auto const& [level, where, message, hint, source, rule, fix] : findings)
        lines.push_back(levels[static_cast<int>(level)] + where + ": " + message + " | " + hint + (source ? " @ " + *source : "")
            + (rule ? " = " + *rule : "") + (fix ? " -> " + *fix : ""));
    return lines;
}

struct CheckedBook : TemporaryFolder {
    CheckedBook()
    {
        static auto const cover = png(1000, 1600);
        write("cover.png", cover);
        say("");
        write_chapter("");
    }

    // The rest of the book file, behind a sound [book] table.
    void say(std::string const& toml) const
    {
        write("book.toml", "[book]\ntitle = 'The Long Road'\nauthor = 'A. Writer'\ndescription = 'A walk.'\ncover = 'cover.png'\n" + toml);
    }

    void write_chapter(std::string const& more) const { write("manuscript/01-storm.md", "# The Storm\n\n" + words(50) + more); }

    // What no manuscript can bring about is done to the loaded book.
    Lines findings(
        std::function<void(ir::Book&)> const& change = [](ir::Book&) {}, KnownPages pages = {}) const
    {
        auto const project = project::open(path).value();
        auto book = project::load_book(project).value();
        change(book);
        return lines_from(check_all(project, book, project::load_design(project).value(), pages));
    }
};

}
