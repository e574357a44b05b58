#include "folvane/project/conflicted_copies.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "base/zip.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/ir.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/word_documents.hpp"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>
#include <tbb/parallel_for.h>
#include <unordered_map>

namespace folvane::project {

namespace {

// ---- Names ----

// How words for a copy and for a conflict begin, in the languages that systems speak.
constexpr std::string_view words_for_copies[] = { "copy", "copi", "cópi", "còpi", "kopi", "kopy", "kópi", "másolat", "копи", "копі", "αντίγραφ", "副本", "複本", "拷贝", "拷貝",
    "コピー", "사본", "bản sao", "salinan", "koopia", "afrit", "עותק", "نسخة", "duplic", "duplik", "conf(", "safebackup" };
constexpr std::string_view words_for_conflicts[] = { "confli", "konfli", "конфл", "冲突", "衝突", "競合", "충돌" };

bool says_any(std::string_view added, std::span<std::string_view const> words)
{
    auto const folded = folded_name(added);
    return std::ranges::any_of(words, [&](std::string_view word) { return folded.contains(word); });
}

// "one - Copy (2)", "Copy of one", "one (Kopie)", "one_ANNA_2026_Conflict"
bool says_copy(std::string_view added) { return says_any(added, words_for_copies) || says_any(added, words_for_conflicts); }

// Some names say so themselves. Such a file stays a copy when its original is gone or was written anew.
std::optional<std::string> original_name(std::string_view copy)
{
    // "chapter (Anna's conflicted copy 2026-12-01).md", "chapter (Copie en conflit de Léa 2026-12-01).md"
    auto const open = copy.rfind(" ("), close = copy.find(')', std::min(open, copy.size()));
    auto const added = copy.substr(std::min(open, copy.size()), close - open);
    if (open != copy.npos && open > 0 && close != copy.npos && says_any(added, words_for_conflicts) && says_any(added, words_for_copies))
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
    auto const is_letter = [](char byte) { return (byte | 0x20) >= 'a' && (byte | 0x20) <= 'z'; };
    return (is_digit(before) && is_digit(behind)) || (is_letter(before) && is_letter(behind));
}

// A name to which something may have been added.
struct NameWithin {
    std::string name;
    std::string_view behind = {}, before = {}; // what was added; one of them
};
std::vector<NameWithin> names_within(std::string_view name)
{
    auto const stem = name.substr(0, name.rfind('.')), extension = name.substr(stem.size());
    std::vector<NameWithin> names;
    for (std::size_t at = 1; at < stem.size(); ++at) {
        if (is_within_a_word(stem[at - 1], stem[at]))
            continue;
        auto const first = stem.substr(0, at), second = stem.substr(at);
        names.push_back({ .name = std::string(first).append(extension), .behind = second });
        names.push_back({ .name = std::string(second).append(extension), .before = first });
    }
    return names;
}

// "one 2", "one (2)"
bool is_count(std::string_view added)
{
    auto const digits = std::ranges::count_if(added, [](char byte) { return byte >= '0' && byte <= '9'; });
    return (added.starts_with(' ') || added.starts_with('(')) && digits > 0 && digits < 3 && added.find_first_not_of(" ()0123456789") == added.npos;
}

// "one-LAPTOP", "one-DESKTOP-8KQ2", "one-Annas-MacBook-Pro"
bool is_machine(std::string_view added)
{
    auto const is_capital = [](char byte) { return byte >= 'A' && byte <= 'Z'; };
    auto const is_in_capitals = std::ranges::all_of(added, [&](char byte) { return is_capital(byte) || byte == '-' || (byte >= '0' && byte <= '9'); });
    return added.size() > 2 && added[0] == '-' && (added.contains("Mac") || (is_in_capitals && is_capital(added[1])));
}

// The names that the original of a file may have, if synchronisers or file managers give their copies such a name. What could be
// a name that this program gives its own chapters is none.
std::vector<std::string> names_of_original(std::string_view name)
{
    auto const stem = name.substr(0, name.rfind('.')), extension = name.substr(stem.size());
    std::vector<std::string> names;
    if (stem == ir::slugify(stem, ""))
        return names;
    for (auto& [original, behind, before] : names_within(name)) {
        if (!extension.empty() && behind.starts_with(extension)) // "one.md (1).md"
            behind.remove_prefix(extension.size());
        if (says_copy(behind) || says_copy(before) || is_count(behind) || is_machine(behind))
            names.push_back(std::move(original));
    }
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
    return is_word_document(file) ? text_of_word_document(bytes) : bytes.substr(import::markdown::length_of_metadata(bytes));
}

bool is_part_of_word(char32_t character)
{
    if (character >= 0x80)
        return is_letter_or_digit(character);
    return ((character | 0x20) >= 'a' && (character | 0x20) <= 'z') || (character >= '0' && character <= '9');
}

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
        auto const is_part = is_part_of_word(character);
        if (is_part)
            word = (word + character) * factor;
        if (!is_part || character >= first_without_spaces)
            end_word();
    }
    end_word();
    std::ranges::sort(runs);
    return runs;
}

// How many runs both have. What counts is the shorter text: either may have grown since.
struct Common {
    std::size_t runs, of_shorter;
    bool is_over(std::size_t percent) const { return 100 * runs > percent * of_shorter + 750; } // a few lines may well begin alike
    bool is_all() const { return runs > 0 && runs == of_shorter; }
};
Common common_of(Runs const& runs, Runs const& others)
{
    Runs common;
    std::ranges::set_intersection(runs, others, std::back_inserter(common));
    return { common.size(), std::min(runs.size(), others.size()) };
}

// Of a text, the lines that the other doesn't have. Empty ones never count.
struct OwnLines {
    std::string text;
    std::string answers = {}; // the same, each without what begins a line of the other: "**Where were you born?** By the sea."
    std::size_t count = 0;
    bool are_few_of(OwnLines const& all) const { return 3 * count < all.count && 3 * text.size() < all.text.size(); }
};
OwnLines own_lines(std::string_view text, std::string_view other)
{
    std::set<std::string_view> known { "" };
    for (auto const line : lines_of(other))
        known.insert(trim_end(line)); // editors add or take spaces there
    auto const common_beginning = [](std::string_view one, std::string_view two) { return static_cast<std::size_t>(std::ranges::mismatch(one, two).in1 - one.begin()); };
    OwnLines own;
    for (auto const with_spaces : lines_of(text)) {
        auto const line = trim_end(with_spaces);
        auto const next = known.lower_bound(line);
        if (next != known.end() && *next == line)
            continue;
        auto const beginning = std::max(common_beginning(line, *std::prev(next)), next == known.end() ? 0 : common_beginning(line, *next));
        own.text.append(line) += '\n';
        own.answers.append(line.substr(beginning)) += '\n';
        ++own.count;
    }
    return own;
}

// Chapters that are only planned may well have one title.
bool has_only_titles(std::string_view text)
{
    constexpr std::size_t longest = 500;
    return text.size() < longest && std::ranges::all_of(import::markdown::read(text), [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); });
}

// Two chapters by one author share hardly any of these runs, while an old copy still has a third of them after a hard revision.
// Chapters that were made from one form share its lines, and what the author filled in is another text.
bool have_one_text(std::string_view text, std::string_view other)
{
    constexpr std::size_t fewest_answers = 3;
    if (has_only_titles(text) || has_only_titles(other))
        return false;
    auto const common = common_of(runs_of_words(text), runs_of_words(other));
    if (common.is_all() || !common.is_over(25))
        return common.is_all();
    auto const own = own_lines(text, other), others = own_lines(other, text);
    if (own.are_few_of(own_lines(text, "")) || others.are_few_of(own_lines(other, "")))
        return true;
    auto const are_answers = std::min(own.count, others.count) >= fewest_answers && !common_of(runs_of_words(own.answers), runs_of_words(others.answers)).is_over(25);
    return !are_answers && common_of(runs_of_words(own.text), runs_of_words(others.text)).is_over(25);
}

// A window lists its manuscript all day.
bool have_one_text(StampedFile const& file, StampedFile const& other)
{
    constexpr std::size_t most_known = 100'000;
    static std::mutex mutex; // of what is known
    static std::unordered_map<std::uint64_t, bool> known;

    auto const key = fnv1a_64(file.path.string(), fnv1a_64(other.path.string(), other.stamp) + file.stamp);
    {
        std::lock_guard const lock(mutex);
        if (auto const found = known.find(key); found != known.end())
            return found->second;
    }
    auto const is_one = have_one_text(text_of(file.path), text_of(other.path));
    std::lock_guard const lock(mutex);
    if (known.size() >= most_known)
        known.clear();
    known[key] = is_one;
    return is_one;
}

// ---- Both ----

using FilesByName = std::unordered_map<std::string, StampedFile const*>; // by folder and folded name

std::string key_of(Path const& folder, std::string_view name) { return folder.string() + "/" + folded_name(name); }

FilesByName files_by_name(std::span<StampedFile const> files)
{
    FilesByName by_name;
    for (auto const& file : files)
        by_name.emplace(key_of(file.path.parent_path(), file.path.filename().string()), &file);
    return by_name;
}

std::optional<Path> original_of(StampedFile const& file, FilesByName const& files)
{
    auto const folder = file.path.parent_path();
    auto const name = file.path.filename().string();
    for (auto const& original : names_of_original(name))
        if (auto const found = files.find(key_of(folder, original)); found != files.end() && have_one_text(file, *found->second))
            return found->second->path;
    auto const original = original_name(name);
    return original ? std::optional(folder / *original) : std::nullopt;
}

}

bool is_called_after(std::string_view name, std::string_view original)
{
    return std::ranges::any_of(names_within(name), [&](NameWithin const& one) { return folded_name(one.name) == folded_name(original); });
}

static bool is_called_like_a_copy(std::string_view name, std::string_view original)
{
    return std::ranges::any_of(names_of_original(name), [&](std::string const& one) { return folded_name(one) == folded_name(original); });
}

std::vector<ConflictedCopy> copies_among(std::span<StampedFile const> files)
{
    auto const by_name = files_by_name(files);
    std::vector<std::optional<Path>> found(files.size());
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) { found[i] = original_of(files[i], by_name); });
    std::vector<ConflictedCopy> copies;
    for (std::size_t i = 0; i < files.size(); ++i)
        if (found[i])
            copies.push_back({ files[i].path, *std::move(found[i]) });
    return copies;
}

// "Salt (old).md" beside "Salt.md", however short it is. "Interview 2.md" says nothing: it may be the same form.
static std::vector<ChapterPair> versions_by_name(std::vector<Path> const& files, std::vector<Runs> const& runs)
{
    constexpr std::size_t a_line = 10;
    auto const says_version = [](NameWithin const& name) { return std::ranges::any_of(characters_of(name.behind.empty() ? name.before : name.behind), is_letter); };
    std::vector<std::string> names;
    std::unordered_map<std::string, std::size_t> by_name;
    for (std::size_t i = 0; i < files.size(); ++i) {
        names.push_back(folded_name(files[i].filename().string()));
        by_name.emplace(files[i].parent_path().string() + "/" + names.back(), i);
    }
    std::vector<ChapterPair> pairs;
    for (std::size_t i = 0; i < files.size(); ++i)
        for (auto const& original : names_within(names[i]))
            if (auto const found = by_name.find(files[i].parent_path().string() + "/" + original.name); found != by_name.end() && says_version(original)) {
                auto const both = common_of(runs[i], runs[found->second]);
                if ((both.runs > a_line && 2 * both.runs > both.of_shorter) || (both.is_all() && !has_only_titles(text_of(files[i]))))
                    pairs.push_back({ files[i], files[found->second] });
            }
    return pairs;
}

std::vector<ChapterPair> chapters_with_common_text(Project const& project)
{
    auto const files = manuscript_files(project).value_or(std::vector<Path> {});
    std::vector<Runs> runs(files.size());
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) {
        runs[i] = runs_of_words(text_of(files[i]));
        runs[i].erase(std::unique(runs[i].begin(), runs[i].end()), runs[i].end());
    });

    // One run in eight is enough to see which chapters are worth a closer look.
    auto const is_sample = [](std::uint64_t run) { return run >> 61 == 0; };
    std::vector<std::pair<std::uint64_t, std::size_t>> places; // of each run
    for (std::size_t i = 0; i < files.size(); ++i)
        for (auto const run : std::views::filter(runs[i], is_sample))
            places.emplace_back(run, i);
    std::ranges::sort(places);

    constexpr auto most_versions = 3; // what more chapters have is a form: the weeks of a workbook
    std::map<std::pair<std::size_t, std::size_t>, std::size_t> common;
    for (auto first = places.begin(); first != places.end();) {
        auto const end = std::find_if(first, places.end(), [&](auto const& place) { return place.first != first->first; });
        for (auto second = first; end - first <= most_versions && second != end; ++second)
            for (auto other = first; other != second; ++other)
                ++common[{ second->second, other->second }];
        first = end;
    }

    auto const is_called_after = [&](std::size_t file, std::size_t other) {
        return files[file].parent_path() == files[other].parent_path() && is_called_like_a_copy(files[file].filename().string(), files[other].filename().string());
    };
    constexpr std::size_t a_page = 200; // forms, refrains and mottos are shorter
    auto pairs = versions_by_name(files, runs);
    auto const is_known = [&, known = pairs](std::size_t file, std::size_t other) {
        return std::ranges::any_of(known, [&](ChapterPair const& pair) { return (pair.file == files[file] && pair.other == files[other]) || (pair.file == files[other] && pair.other == files[file]); });
    };
    for (auto const& [pair, count] : common) {
        auto const [file, other] = pair;
        if (100 * 8 * count < 5 * std::min(runs[file].size(), runs[other].size()))
            continue;
        auto const both = common_of(runs[file], runs[other]);
        if (both.runs <= a_page || !both.is_over(10) || is_known(file, other))
            continue;
        if (is_called_after(other, file))
            pairs.push_back({ files[other], files[file] });
        else if (both.is_over(50) || is_called_after(file, other))
            pairs.push_back({ files[file], files[other] });
    }
    return pairs;
}

bool is_conflicted_name(std::string_view name) { return original_name(name).has_value(); }

std::string conflicted_name(std::string_view original, std::string_view date)
{
    auto const end = original.rfind('.');
    auto const stem = original.substr(0, end);
    return std::string(stem) + " (conflicted copy " + std::string(date) + ")" + (end == original.npos ? "" : std::string(original.substr(end)));
}

}
