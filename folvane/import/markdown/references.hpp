// Addresses, titles and labels as links and their definitions write them, and what a chapter defines for all of its text.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace folvane::import::markdown {

struct LinkTarget {
    std::string address, title;
};

class References {
public:
    // Of two definitions with one label the first counts.
    void define_link(std::string_view label, LinkTarget target);
    void define_note(std::string_view label);

    // Null without a definition. Each use copies the address, so a small file could ask for gigabytes: when a chapter has had
    // far more than any author's, null too.
    LinkTarget const* link(std::string_view label) const;
    void know_every_note() { knows_every_note_ = true; } // for a text without the rest of its chapter

    bool has_notes() const { return knows_every_note_ || !notes_.empty(); }
    std::string const* note(std::string_view label) const; // the label as its first definition spells it

private:
    std::unordered_map<std::string, LinkTarget> links_;
    std::unordered_map<std::string, std::string> notes_;
    bool knows_every_note_ = false;
    std::size_t mutable bytes_handed_out_ = 0;
};

// These read at `at` and move it behind what they have read. Where nothing fits, it stays.
std::optional<std::string> read_address(std::string_view text, std::size_t& at);
std::optional<std::string> read_title(std::string_view text, std::size_t& at);
// "(images/my kitchen.png)": no address has blanks, but the name of a file does, and many type it so. A title may follow.
std::optional<LinkTarget> read_picture_file(std::string_view text, std::size_t& at);
std::optional<std::string_view> read_link_label(std::string_view text, std::size_t& at); // in brackets
std::optional<std::string_view> read_note_label(std::string_view text, std::size_t& at); // "[^label]"
void skip_blanks(std::string_view text, std::size_t& at); // and up to one line end

// `[label]: address "title"` at the start of a paragraph. False when there is none.
bool read_link_definition(std::string_view text, std::size_t& at, References& references);

// Takes backslashes away and puts characters in for their references.
std::string unescape(std::string_view text);

constexpr bool is_ascii_punctuation(char byte)
{
    return (byte >= '!' && byte <= '/') || (byte >= ':' && byte <= '@') || (byte >= '[' && byte <= '`') || (byte >= '{' && byte <= '~');
}
constexpr bool is_blank(char byte) { return byte == ' ' || byte == '\t'; }

}
