// Makes chapters of all that a Markdown chapter can hold, in the many ways in which an editor may put it.
#pragma once

#include "folvane/ir.hpp"

#include <cstdint>
#include <random>
#include <string_view>
#include <vector>

namespace folvane::chapter {

class RandomChapter {
public:
    explicit RandomChapter(std::uint32_t seed)
        : random_(seed)
    {
    }

    ir::Blocks blocks();
    void edit(ir::Blocks& blocks); // as an author may: something comes, goes, moves or gets more words

private:
    enum class Place {
        Chapter,
        Division,
        Inside,
        Note,
    };

    std::size_t number(std::size_t below) { return std::uniform_int_distribution<std::size_t>(0, below - 1)(random_); }
    bool chance(std::size_t one_in) { return number(one_in) == 0; }
    template <typename T> T const& any_of(std::vector<T> const& choices) { return choices[number(choices.size())]; }

    std::string text();
    ir::Inline run(std::size_t depth);
    ir::Inlines inlines(std::size_t depth = 3);
    ir::Inlines one_line(std::size_t depth = 3); // without breaks
    ir::Block block(Place place, std::size_t depth);
    ir::Blocks blocks(Place place, std::size_t depth, std::size_t most);
    ir::Block picture(Place place);
    ir::Block table(Place place);
    ir::Row row(std::size_t columns);

    std::mt19937 random_;
    bool is_in_note_ = false;
};

}
