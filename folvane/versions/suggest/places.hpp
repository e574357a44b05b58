// Where the proposals of one copy stand in the author's book.
#pragma once

#include "folvane/versions/proposals.hpp"
#include "folvane/versions/suggest.hpp"

#include <functional>
#include <span>

namespace folvane::suggest {

class Places {
public:
    // Those of others are read only where something in the author's book asks for them.
    Places(proposals::Steps const& steps, written_book::WrittenBook const& sent, written_book::Shared mine, std::function<OtherChanges()> read_others);

    std::optional<Edits> forward(std::size_t step) const;
    std::optional<Edits> backward(std::size_t step) const;

    enum class Side {
        Was,
        Now,
    };
    // What the place says today, or would say: with whatever the author or another editor has changed in it since.
    std::string words(std::size_t step, Side side) const;
    std::string own_words(std::size_t step) const; // where it was rewritten, and has no side any more
    std::vector<std::size_t> moved_with(std::size_t step) const; // the steps that it tells of
    // Of a paragraph that moves with the author's words, since the editor changed the same ones on the way; else empty.
    std::string words_that_stay(std::size_t step) const;
    std::string const& whose_words(std::size_t step) const { return whose_[step]; } // if they are another editor's
    std::string source(std::size_t step) const; // the file's name; empty when its whole chapter is gone

private:
    using Blocks = std::vector<std::shared_ptr<ir::Block const>>;
    static Side other(Side side) { return side == Side::Was ? Side::Now : Side::Was; }
    struct Standing { // a step that the author's book has
        Side side;
        std::vector<std::size_t> parts; // its places there; none for a paragraph that one side has not
        bool is_mixed = false; // they are paragraphs of both sides, or not all of one
        std::shared_ptr<ir::Block const> as_other_side = {}; // where another editor has changed it: what it becomes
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
    void find_lone_lines(std::function<Side(std::size_t)> const& side_of);
    void find_mixed(std::size_t step);
    void find_reworded_moves();
    void find_changed_by_others(std::size_t step);
    std::string who_made(ir::Block const& mine, proposals::Part const& seen);
    void look_for(std::function<Side(std::size_t)> const& side_of);
    std::optional<Standing> standing(Side side, std::span<std::optional<std::size_t> const> found, std::vector<bool> const& is_linked) const;
    std::optional<Gap> gap(std::size_t step) const;
    std::optional<std::size_t> other_half(std::size_t step) const { return steps_[step].moved_to ? steps_[step].moved_to : steps_[step].moved_from; }
    std::optional<std::size_t> half_with_words(std::size_t step) const;
    std::optional<Blocks> blocks(std::size_t step, Side side) const;
    std::optional<Edit> edit(std::size_t step, Side to) const;
    std::optional<Edits> edits(std::size_t step, Side to) const;
    bool is_lost_break(std::size_t step, std::size_t behind_cut) const;
    proposals::Parts const& parts_on(std::size_t step, Side side) const;
    std::shared_ptr<written_book::File const> file_of(std::size_t part) const;

    proposals::Steps const& steps_;
    std::function<OtherChanges()> read_others_;
    std::optional<OtherChanges> others_;
    std::optional<proposals::Wordings> where_others_changed_;
    written_book::Shared mine_;
    import::typography::Typography typography_;
    proposals::Parts parts_; // of the author's book
    std::vector<std::optional<std::size_t>> chapters_; // for each title among them, the chapter that went out
    std::map<std::size_t, std::size_t> wordless_; // chapters that went out, and those of the author's that are an empty file today
    std::vector<bool> is_known_; // for each of them, whether it belongs to a step
    std::vector<std::optional<Standing>> standing_; // for each step; none where the author has rewritten it
    std::vector<std::string> whose_; // for each step: the editor whose words stand there
};

}
