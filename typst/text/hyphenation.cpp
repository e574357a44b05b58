#include "typst/text/hyphenation.hpp"

#include "base/carried.hpp"
#include "base/internal_fault.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <hyphen.h>
#include <mutex>
#include <string>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf8.h>
#include <vector>

namespace folvane::typst {

namespace {

// A language has the file of its name, and a region may have its own. These share one with others.
constexpr struct {
    std::string_view language, region, file;
} shared_files[] = {
    { "bs", "", "sr" },
    { "en", "AU", "en-GB" },
    { "en", "IE", "en-GB" },
    { "en", "IN", "en-GB" },
    { "en", "NZ", "en-GB" },
    { "en", "ZA", "en-GB" },
    { "nb", "", "no" },
    { "nn", "", "no" },
    { "sh", "", "sr" },
};

struct PatternFile {
    std::string_view name, patterns;
    std::once_flag read;
    Hyphenation const* hyphenation = nullptr;
};

std::vector<PatternFile> pattern_files()
{
    constexpr std::string_view folder = "hyphenation/", ending = ".dic";
    auto carried = carried_folder(folder);
    std::erase_if(carried, [&](CarriedFile const& file) { return !file.name.ends_with(ending); });
    std::vector<PatternFile> files(carried.size());
    for (std::size_t i = 0; i < files.size(); ++i) {
        files[i].name = carried[i].name.substr(folder.size(), carried[i].name.size() - folder.size() - ending.size());
        files[i].patterns = carried[i].bytes;
    }
    return files;
}

constexpr std::size_t shortest_word = shortest_start + shortest_end;
constexpr std::size_t longest_word = 90; // longer ones are no words, and would only cost time

// British patterns divide “star-ted” and “sur-roun-ded”. Only a doubled consonant parts there: “admit-ted”.
std::string without_torn_endings(std::string patterns)
{
    patterns += '\n';
    for (std::string const last : { "t", "d" })
        for (auto const before : std::string_view("bcdfghklmnprstvwxz"))
            if (before != last.front())
                patterns += std::string(1, before) + "8" + last + "ed.\n";
    return patterns;
}

UChar32 without_accent(UChar32 letter)
{
    auto status = U_ZERO_ERROR;
    std::array<UChar, 8> parts;
    auto const length = unorm2_getRawDecomposition(unorm2_getNFDInstance(&status), letter, parts.data(), parts.size(), &status);
    return U_SUCCESS(status) && length > 0 ? parts[0] : letter;
}

}

Hyphenation::Hyphenation(std::string_view patterns, bool without_accents)
    : without_accents_(without_accents)
{
    auto* file = fmemopen(const_cast<char*>(patterns.data()), patterns.size(), "r");
    file_ = patterns_ = file ? hnj_hyphen_load_file(file) : nullptr;
    if (file)
        std::fclose(file);
    if (!patterns_)
        throw InternalFault("The hyphenation patterns can't be read.");
    // libhyphen puts rules for written hyphens and apostrophes before patterns that know no compounds. Words that consist
    // of letters don't need them, and are divided in half the time.
    if (patterns_->nextlevel && patterns.find("\nNEXTLEVEL") == std::string_view::npos)
        patterns_ = patterns_->nextlevel;
}

Hyphenation const* Hyphenation::of(std::string_view language, std::string_view region)
{
    static auto files = pattern_files();
    auto const shared = std::ranges::find_if(shared_files, [&](auto const& row) { return row.language == language && (row.region.empty() || row.region == region); });
    auto const name = shared != std::end(shared_files) ? std::string(shared->file) : std::string(language) + "-" + std::string(region);
    auto file = std::ranges::find(files, name, &PatternFile::name);
    if (file == files.end())
        file = std::ranges::find(files, language, &PatternFile::name);
    if (file == files.end())
        return nullptr;

    std::call_once(file->read, [&] {
        file->hyphenation = new Hyphenation(name == "en-GB" ? without_torn_endings(std::string(file->patterns)) : std::string(file->patterns), language == "en");
    });
    return file->hyphenation;
}

void Hyphenation::divide(std::string_view word, std::uint32_t offset, std::vector<std::uint32_t>& places) const
{
    if (word.size() < shortest_word || word.size() > 4 * longest_word)
        return;
    // The patterns are in lower case. Where that takes another number of bytes, places are counted in letters.
    std::array<char, 4 * longest_word + 8> lower;
    std::array<std::uint32_t, longest_word + 1> starts; // of each letter in the word
    std::size_t letters = 0;
    std::int32_t size = 0;
    for (std::int32_t at = 0; at < static_cast<std::int32_t>(word.size()); ++letters) {
        if (letters == longest_word)
            return;
        starts[letters] = static_cast<std::uint32_t>(at);
        UChar32 letter;
        U8_NEXT_OR_FFFD(word.data(), at, static_cast<std::int32_t>(word.size()), letter);
        letter = letter < 0x80 ? (letter >= 'A' && letter <= 'Z' ? letter + 32 : letter) : u_tolower(letter);
        if (letter >= 0x80 && without_accents_)
            letter = without_accent(letter);
        U8_APPEND_UNSAFE(lower.data(), size, letter);
    }
    if (letters < shortest_word)
        return;

    std::array<char, lower.size() + 8> marks; // libhyphen fills what belongs to the word
    char** replaced = nullptr;
    int *replaced_at = nullptr, *replaced_length = nullptr;
    hnj_hyphen_hyphenate2(patterns_, lower.data(), size, marks.data(), nullptr, &replaced, &replaced_at, &replaced_length);
    for (std::size_t i = shortest_start; i + shortest_end <= letters; ++i)
        if ((marks[i - 1] & 1) && !(replaced && replaced[i - 1])) // a division that changes the spelling isn't made
            places.push_back(offset + starts[i]);

    if (replaced)
        for (std::int32_t i = 0; i < size; ++i)
            std::free(replaced[i]);
    std::free(replaced);
    std::free(replaced_at);
    std::free(replaced_length);
}

}
