// The number that a title says itself: "Chapter One", "Kapitel 3: Der Brief", "Erstes Kapitel", "Part II", "4." The importer
// finds chapters by it, and no page says the same number a second time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::title_number {

enum class Counts {
    Chapters,
    Parts,
    Books,
    Unsaid
}; // the number stands without such a word

struct TitleNumber {
    Counts counts;
    std::uint32_t number;
    std::string_view title; // the words behind the number: "Der Brief"
    bool is_parted = false; // from those words by a mark
};

// Words such as "Chapter" are known in many languages, and some only in a text of their own. A number without one is read in the
// language of the book.
std::optional<TitleNumber> read(std::string_view title, std::string_view language = "en");

// While it lives, all titles that its thread reads stand in a text of that language.
class InTextOf {
public:
    explicit InTextOf(std::string_view language);
    ~InTextOf();
    InTextOf(InTextOf const&) = delete;
    InTextOf& operator=(InTextOf const&) = delete;

private:
    std::string outer_;
};

}
