#include "folvane/project/conflicted_copies.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "base/zip.hpp"
#include "folvane/project/word_documents.hpp"

#include <algorithm>
#include <memory>
#include <mutex>
#include <optional>
#include <tbb/parallel_for.h>
#include <unordered_map>

namespace folvane::project {

namespace {

// ---- Names ----

// Some names say so themselves. Such a file stays a copy when its original is gone or was written anew.
std::optional<std::string> original_name(std::string_view copy)
{
    // "chapter (Anna's conflicted copy 2026-12-01).md"
    auto const open = copy.rfind(" ("), close = copy.find(')', std::min(open, copy.size()));
    if (open != copy.npos && open > 0 && close != copy.npos && ascii_lower_case(copy.substr(open, close - open)).contains("conflicted copy"))
        return std::string(copy.substr(0, open)) + std::string(copy.substr(close + 1));
    // "chapter.sync-conflict-20261201-101500-ABCDEFG.md"
    auto const mark = copy.rfind(".sync-conflict-");
    if (mark == copy.npos || mark == 0)
        return std::nullopt;
    auto const end = copy.find('.', mark + 1);
    return std::string(copy.substr(0, mark)) + (end == copy.npos ? "" : std::string(copy.substr(end)));
}

// "Chapter 10" is not called after "Chapter 1", nor "storms" after "storm".
bool is_within_a_word(char before, char behind)
{
    auto const is_digit = [](char byte) { return byte >= '0' && byte <= '9'; };
    auto const is_letter = [](char byte) { return byte >= 'a' && byte <= 'z'; };
    return (is_digit(before) && is_digit(behind)) || (is_letter(before) && is_letter(behind));
}

// The names to which something may have been added, behind or before. All are folded.
std::vector<std::string> names_within(std::string_view name)
{
    auto const stem = name.substr(0, name.rfind('.')), extension = name.substr(stem.size());
    std::vector<std::string> names;
    for (std::size_t at = 1; at < stem.size(); ++at)
        if (!is_within_a_word(stem[at - 1], stem[at]))
            for (auto const part : { stem.substr(0, at), stem.substr(at) })
                names.emplace_back(part).append(extension);
    return names;
}

// ---- Texts ----

std::string text_of_word_document(std::string const& bytes)
{
    constexpr std::size_t most_bytes = 100'000'000;
    auto const document = zip::Reader::open(bytes);
    auto const xml = document ? document->read("word/document.xml", most_bytes).value_or("") : "";
    std::string text;
    for (std::size_t at = 0; at < xml.size();) { // a word may be in several pieces, a paragraph's end divides two
        auto const tag = std::min(xml.find('<', at), xml.size());
        text.append(xml, at, tag - at);
        text += xml.compare(tag, 6, "</w:p>") == 0 ? "\n" : "";
        at = std::min(xml.find('>', tag), xml.size() - 1) + 1;
    }
    return text;
}

std::string text_of(Path const& file)
{
    auto bytes = files::read(file).value_or("");
    return is_word_document(file) ? text_of_word_document(bytes) : bytes;
}

bool is_ascii_letter(char32_t character) { return (character | 0x20) >= 'a' && (character | 0x20) <= 'z'; }

// Each word with the two before it, as a number, sorted. Where words are written without spaces, each character is one.
using Runs = std::vector<std::uint64_t>;
Runs runs_of_words(std::string_view text)
{
    constexpr char32_t first_without_spaces = 0x2E80;
    constexpr std::uint64_t factor = 0x100000001b3;
    Runs runs;
    std::uint64_t word = 0, last = 0, before_last = 0;
    auto const end_word = [&] {
        if (word == 0)
            return;
        runs.push_back((before_last * factor + last) * factor + word);
        before_last = std::exchange(last, std::exchange(word, 0));
    };
    for (std::size_t at = 0; at < text.size();) {
        auto const character = next_character(text, at);
        auto const is_part = is_ascii_letter(character) || is_letter_or_digit(character);
        if (is_part)
            word = (word + character) * factor;
        if (!is_part || character >= first_without_spaces)
            end_word();
    }
    end_word();
    std::ranges::sort(runs);
    return runs;
}

// Two chapters that were only begun may well begin alike.
bool has_only_titles(std::string_view text)
{
    return std::ranges::all_of(lines_of(text), [](std::string_view line) { return line.starts_with('#') || trim(line).empty(); });
}

// None where there is too little to tell.
Runs runs_of_file(Path const& file)
{
    auto const text = text_of(file);
    return has_only_titles(text) ? Runs {} : runs_of_words(text);
}

// Of the shorter one: either may have grown since.
bool have_mostly_one_text(Runs const& runs, Runs const& others)
{
    Runs common;
    std::ranges::set_intersection(runs, others, std::back_inserter(common));
    return 2 * common.size() > std::min(runs.size(), others.size());
}

std::uint64_t state_of(StampedFile const& file) { return fnv1a_64(file.path.string(), file.stamp); }

// Hundreds of chapters may be called after one: "chapter-2.md", "chapter-3.md" …
std::shared_ptr<Runs const> runs_of_original(StampedFile const& file)
{
    static std::mutex mutex; // of the last one
    static std::uint64_t last = 0;
    static std::shared_ptr<Runs const> runs;
    std::lock_guard const lock(mutex);
    if (auto const state = state_of(file); !runs || last != state) {
        runs = std::make_shared<Runs const>(runs_of_file(file.path));
        last = state;
    }
    return runs;
}

// A window lists its manuscript all day.
bool is_copy_of(StampedFile const& file, StampedFile const& original)
{
    constexpr std::size_t most_known = 100'000;
    static std::mutex mutex; // of what is known
    static std::unordered_map<std::uint64_t, bool> known;

    auto const key = fnv1a_64(file.path.string(), state_of(original) + file.stamp);
    {
        std::lock_guard const lock(mutex);
        if (auto const found = known.find(key); found != known.end())
            return found->second;
    }
    auto const is_copy = have_mostly_one_text(runs_of_file(file.path), *runs_of_original(original));
    std::lock_guard const lock(mutex);
    if (known.size() >= most_known)
        known.clear();
    known[key] = is_copy;
    return is_copy;
}

using Originals = std::unordered_map<std::string, StampedFile const*>; // by folder and folded name

std::optional<Path> original_of(StampedFile const& file, std::string const& folded, Originals const& originals)
{
    auto const folder = file.path.parent_path();
    for (auto const& name : names_within(folded))
        if (auto const found = originals.find(folder.string() + "/" + name); found != originals.end() && is_copy_of(file, *found->second))
            return found->second->path;
    auto const name = original_name(file.path.filename().string());
    return name ? std::optional(folder / *name) : std::nullopt;
}

}

bool is_called_after(std::string_view name, std::string_view original)
{
    auto const names = names_within(folded_name(name));
    return std::ranges::find(names, folded_name(original)) != names.end();
}

std::vector<ConflictedCopy> copies_among(std::span<StampedFile const> files)
{
    Originals originals;
    std::vector<std::string> names;
    for (auto const& file : files) {
        names.push_back(folded_name(file.path.filename().string()));
        originals.emplace(file.path.parent_path().string() + "/" + names.back(), &file);
    }

    std::vector<std::optional<Path>> found(files.size());
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) { found[i] = original_of(files[i], names[i], originals); });
    std::vector<ConflictedCopy> copies;
    for (std::size_t i = 0; i < files.size(); ++i)
        if (found[i])
            copies.push_back({ files[i].path, *std::move(found[i]) });
    return copies;
}

bool is_conflicted_name(std::string_view name) { return original_name(name).has_value(); }

std::string conflicted_name(std::string_view original, std::string_view date)
{
    auto const end = original.rfind('.');
    auto const stem = original.substr(0, end);
    return std::string(stem) + " (conflicted copy " + std::string(date) + ")" + (end == original.npos ? "" : std::string(original.substr(end)));
}

}
