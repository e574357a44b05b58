// Where the proposals of one copy stand in the author's book.
#pragma once

#include "folvane/versions/proposals.hpp"
#include "folvane/versions/suggest.hpp"

#include <functional>
#include <span>

namespace folvane::suggest {

class Places {
public:
    Places(proposals::Steps const& steps, written_book::WrittenBook const& sent, written_book::Shared mine);

    std::optional<Edits> forward(std::size_t step) const;
    std::optional<Edits> backward(std::size_t step) const;

    std::string source(std::size_t step) const; // the file's name; empty when its whole chapter is gone
    std::string own_words(std::size_t step) const; // of the author, where a paragraph was rewritten
    std::string moving_words(std::size_t step) const; // of a paragraph that moves, as it stands today; empty when it is gone

private:
    enum class Side {
        Was,
        Now,
    };
    static Side other(Side side) { return side == Side::Was ? Side::Now : Side::Was; }
    struct Standing { // a step that the author's book has
        Side side;
        std::vector<std::size_t> parts; // its places there; none for a paragraph that one side has not
    };
    struct Gap { // where a step would stand that has no part in the author's book
        std::size_t at; // the part before it, or behind it when it is the first
        bool is_behind;
        std::size_t strangers = 0; // parts there that no step knows
        std::size_t lost = 0; // paragraphs before the step that are not found either

        std::size_t first_stranger() const { return is_behind ? at + 1 : at - strangers; }
    };

    void pair_titles(written_book::WrittenBook const& sent);
    void find_steps();
    void find_reworded_moves();
    void look_for(std::function<Side(std::size_t)> const& side_of);
    std::optional<Standing> standing(Side side, std::span<std::optional<std::size_t> const> found, std::vector<bool> const& is_linked) const;
    std::optional<Gap> gap(std::size_t step) const;
    std::optional<std::size_t> moving_part(std::size_t step) const;
    std::optional<Edit> edit(std::size_t step, Side to) const;
    std::optional<Edits> edits(std::size_t step, Side to) const;
    bool is_lost_break(std::size_t step, std::size_t behind_cut) const;
    proposals::Parts const& parts_on(std::size_t step, Side side) const;
    std::shared_ptr<written_book::File const> file_of(std::size_t part) const;

    proposals::Steps const& steps_;
    written_book::Shared mine_;
    import::typography::Typography typography_;
    proposals::Parts parts_; // of the author's book
    std::vector<std::optional<std::size_t>> chapters_; // for each title among them, the chapter that went out
    std::vector<bool> is_known_; // for each of them, whether it belongs to a step
    std::vector<std::optional<Standing>> standing_; // for each step; none where the author has rewritten it
};

}
