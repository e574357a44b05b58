// The first half of reading: lines become a tree of blocks, and what links and notes refer to is collected. The text of
// a block is not looked into before all of its chapter is known.
#pragma once

#include "folvane/import/markdown/events.hpp"
#include "folvane/import/markdown/references.hpp"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::markdown {

struct Block {
    struct Document { };
    struct Rule { }; // a thematic break
    using Kind = std::variant<Document, Rule, Container>;

    Kind kind;
    Place place = {};
    std::string text = {}; // of a leaf, without the margins of the containers around it; lines end in line feeds. Of an item: its mark
    std::vector<std::unique_ptr<Block>> children = {};
    bool is_tight = true; // a list without empty lines between its blocks
    std::size_t depth = 0; // how many containers are open, itself included

    template <typename T> T* as()
    {
        auto container = std::get_if<Container>(&kind);
        return container ? std::get_if<T>(container) : nullptr;
    }
    template <typename T> T const* as() const { return const_cast<Block*>(this)->as<T>(); }
};

struct BlockTree {
    std::unique_ptr<Block> document;
    References references;
};
BlockTree read_block_tree(std::string_view text); // in UTF-8

}
