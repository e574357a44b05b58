// The short lines of a document. Any of them may be a title; each says in several ways whether it is one.
#pragma once

#include "folvane/import/docx/draft.hpp"
#include "folvane/title_number.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

namespace folvane::import::docx {

struct ShortLine {
    struct Number {
        title_number::Counts counts;
        std::uint32_t value;
        bool has_title; // "1. The Ferry"
    };

    std::size_t position; // among the blocks
    std::string text;
    std::uint8_t level = 0; // of its heading style; 0 without one
    Standing standing; // as far as it differs from the text's
    bool is_larger = false, follows_gap = false;
    bool names_page = false; // "Prologue"
    bool is_speech = false, is_sentence = false, asks = false;
    bool is_within_chapter = false; // "1.1 Tools" below "1. Wood"
    std::optional<Number> number = {};

    bool names_part() const { return number && (number->counts == title_number::Counts::Parts || number->counts == title_number::Counts::Books); }
    bool says_chapter() const { return number && number->counts == title_number::Counts::Chapters; }
    bool is_bare_number() const { return number && number->counts == title_number::Counts::Unsaid && !number->has_title; }
    bool is_prominent() const { return is_larger || standing.is_bold; }
    bool stands_out() const { return is_prominent() || standing.is_centred || standing.opens_page; }
    bool opens_page() const { return standing.opens_page; }
    bool is_set_off() const { return opens_page() || follows_gap; }
    bool reads_like_title() const { return level > 0 || (!is_sentence && !is_speech && !is_within_chapter); }
    auto look() const { return std::tuple(standing.size, standing.is_bold, standing.is_centred); }
};

class ShortLines {
public:
    explicit ShortLines(Draft const& draft);

    std::vector<ShortLine> const& lines() const { return lines_; }
    bool has_pages() const { return has_pages_; } // more than one
    std::size_t scenes_behind_gaps() const { return scenes_behind_gaps_; }

    // Words of the text: what is marked as a title may be doesn't count, or a list of contents would have the shortest chapters.
    std::uint64_t words() const { return before_.back().text; }
    std::uint64_t words_between(std::size_t first_block, std::size_t end) const { return before_[end].text - before_[first_block].text; }
    std::uint64_t all_words_between(std::size_t first_block, std::size_t end) const { return before_[end].all - before_[first_block].all; }
    std::uint64_t words_below(std::size_t line) const; // up to the next line that says a number
    bool has_sentences(std::size_t first_block, std::size_t end) const { return before_[end].sentences > before_[first_block].sentences; } // no line of verse, which reads like a title
    bool has_pictures(std::size_t first_block, std::size_t end) const { return before_[end].pictures > before_[first_block].pictures; }
    std::uint64_t lines_between(std::size_t first_block, std::size_t end) const { return before_[end].lines - before_[first_block].lines; }
    std::size_t blocks() const { return before_.size() - 1; }

private:
    struct Words {
        std::uint64_t all = 0, text = 0, sentences = 0, pictures = 0, lines = 0;
    };
    void measure_text(Draft const& draft);
    bool follows_gap(Draft const& draft, std::size_t position) const;
    void add(Draft const& draft, std::size_t position, std::string text, std::uint8_t level);

    std::vector<ShortLine> lines_;
    std::vector<Words> before_ { {} }; // each block
    bool has_pages_ = false;
    std::size_t scenes_behind_gaps_ = 0;
    std::uint32_t text_size_ = 0, usual_gap_ = 0;
    bool text_is_centred_ = false, text_is_bold_ = false;
};

}
