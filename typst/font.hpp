// Faces, and the book in which the engine looks them up.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct hb_font_t;

namespace folvane::typst {

struct FontStyle {
    bool italic = false;
    int weight = 400;
    double stretch = 1;
    bool operator==(FontStyle const&) const = default;
};

struct FontInfo { // enough to choose a face without opening its file
    std::string family;
    FontStyle style = {};
    std::vector<std::pair<char32_t, char32_t>> coverage = {}; // first and last character of each run, sorted
    bool monospaced = false;
};

struct Font { // one object for each face: equal pointers, same face
    std::shared_ptr<std::string const> file;
    std::uint32_t face = 0;
    FontInfo info = {};
    double units_per_em = 1000;
    std::shared_ptr<hb_font_t> shaper = {}; // immutable, for every thread
};

std::shared_ptr<Font const> read_font(std::shared_ptr<std::string const> file, std::uint32_t face); // null: no usable face
std::optional<FontInfo> read_font_info(std::string_view file, std::uint32_t face); // what the font will say of itself

class FontBook { // made once for a list of faces, then shared by all worlds that have them
public:
    explicit FontBook(std::vector<FontInfo> faces);
    std::vector<FontInfo> const& faces() const { return faces_; }
    // Books made apart have different numbers, copies the same one. What was worked out with one book holds for its number.
    std::uint64_t number() const { return number_; }

    // The nearest face of a family: slant first, then stretch, then weight. Between equals the first in the list.
    std::optional<std::size_t> find(std::string_view family, FontStyle style) const;
    // The nearest face of all that have a character.
    std::optional<std::size_t> find_for(char32_t character, FontStyle style) const;

private:
    std::vector<FontInfo> faces_;
    std::map<std::string, std::vector<std::size_t>, std::less<>> families_; // by names in lower case
    std::uint64_t number_;
};

}
