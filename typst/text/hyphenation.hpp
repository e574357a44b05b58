// Where words may be divided at the end of a line, by the patterns of their language.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

struct _HyphenDict;

namespace folvane::typst {

constexpr std::size_t shortest_start = 2, shortest_end = 3; // letters of a divided word that stay, and that go to the next line

class Hyphenation {
public:
    // Null for a language without patterns. The first call for a language reads them; any thread may ask.
    static Hyphenation const* of(std::string_view language, std::string_view region);

    // Adds the bytes of the word before which it may be divided, each moved on by `offset`. The word consists of letters.
    void divide(std::string_view word, std::uint32_t offset, std::vector<std::uint32_t>& places) const;

private:
    Hyphenation(std::string_view patterns, bool without_accents);
    _HyphenDict* file_; // never freed: it serves until the program ends
    _HyphenDict* patterns_; // the part of it that divides words
    bool without_accents_; // they know only the bare letters
};

}
