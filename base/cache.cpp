/*
 * Looks for an answer in memory, then on disk, and has it found out when neither has it. For a
 * file this happens twice: its path, time and size lead to a hash of its content, and that hash
 * together with the question leads to the answer. So a file whose state is known needn't be read,
 * and one with a new state but the same content keeps its answers.
 */
#include "base/cache.hpp"

#include "base/hash.hpp"
#include "base/random.hpp"

#include <cstdlib>
#include <fstream>
#include <map>
#include <mutex>

namespace folvane::cache {

namespace {

using files::Path;
using std::chrono::days;
using FileTime = std::filesystem::file_time_type;

constexpr days longest_unasked { 60 };

// A power cut may leave half a file. So an answer stands behind its own hash.
constexpr std::size_t hash_length = 16;

std::optional<Path> folder_of_answers()
{
    if (auto const* folder = std::getenv("FOLVANE_CACHE"))
        return *folder ? std::optional<Path>(folder) : std::nullopt;
    if (auto const* caches = std::getenv("XDG_CACHE_HOME"); caches && *caches)
        return Path(caches) / "folvane";
    auto const* home = std::getenv("HOME");
    return home && *home ? std::optional(Path(home) / ".cache" / "folvane") : std::nullopt;
}

void drop_the_unasked(Path const& folder)
{
    std::error_code ignored;
    for (auto const& entry : files::read_dir(folder).value_or(std::vector<Path> {})) {
        if (FileTime::clock::now() - std::filesystem::last_write_time(entry, ignored) > longest_unasked)
            std::filesystem::remove(entry, ignored);
    }
}

std::optional<std::string> stored(Path const& answer)
{
    auto bytes = files::read(answer);
    // An answer that is too short or doesn't match its hash counts as absent, so it is found out
    // again.
    if (!bytes || bytes->size() < hash_length || hex_16(siphash_64(std::string_view(*bytes).substr(hash_length))) != bytes->substr(0, hash_length))
        return std::nullopt;
    std::error_code ignored;
    // The time of the file tells drop_the_unasked when it was last wanted. Renewing it only after
    // a day spares most readings a write.
    if (auto const now = FileTime::clock::now(); now - std::filesystem::last_write_time(answer, ignored) > days(1))
        std::filesystem::last_write_time(answer, now, ignored);
    return bytes->substr(hash_length);
}

// It need not outlive a power cut, so nobody waits for the disk.
void store(Path const& answer, std::string_view text)
{
    static std::once_flag tidied;
    std::call_once(tidied, drop_the_unasked, answer.parent_path());
    if (!files::create_dir_all(answer.parent_path()))
        return;
    // The random ending keeps two writers apart. Renaming puts the finished file in place in one
    // step, so a reader doesn't meet one that is still being written.
    auto unfinished = answer;
    unfinished += "." + random_text(12);
    std::ofstream stream(unfinished, std::ios::binary);
    stream << hex_16(siphash_64(text)) << text;
    stream.close();
    std::error_code ignored;
    if (stream)
        std::filesystem::rename(unfinished, answer, ignored);
    else
        std::filesystem::remove(unfinished, ignored);
}

std::string answer_to(std::string const& question, std::function<Answer()> const& find_out)
{
    constexpr std::size_t longest_in_memory = 1'000;
    static std::mutex mutex; // of answers
    static std::map<Hash128, std::string> answers;

    auto const key = siphash_128(question);
    {
        std::lock_guard const lock(mutex);
        if (auto const known = answers.find(key); known != answers.end())
            return known->second;
    }
    auto const folder = folder_of_answers();
    auto const place = folder.value_or(Path {}) / (hex_16(key.high) + hex_16(key.low));
    auto text = folder ? stored(place) : std::nullopt;
    if (!text) {
        // No lock is held here, so find_out may take long or use the cache itself. Two threads may
        // find out the same thing at once; the first short answer to reach the map stays.
        auto answer = find_out();
        if (folder && answer.is_certain)
            store(place, answer.text);
        text = std::move(answer.text);
    }
    // Long answers stay out of memory. A short one goes in even if it is uncertain, so this run
    // doesn't ask again.
    if (text->size() > longest_in_memory)
        return *std::move(text);
    std::lock_guard const lock(mutex);
    return answers.try_emplace(key, *std::move(text)).first->second;
}

}

// The clock of a disk may tick slowly, so the size counts too.
std::string state_of(Path const& file)
{
    return std::to_string(files::stamp(file)) + " " + std::to_string(files::size(file).value_or(0)) + " " + file.string();
}

// A picture that was copied, moved or restored has a new state, and is still the same picture.
std::string about(Path const& file, std::string_view question, std::function<Answer()> const& find_out)
{
    auto const state = state_of(file);
    auto const content = answer_to(state, [&] {
        auto const bytes = files::read(file);
        // A file that can't be read is identified by its state instead, and the false mark keeps
        // that off the disk.
        auto const [low, high] = siphash_128(bytes.value_or(state));
        return Answer { hex_16(high) + hex_16(low), bytes.has_value() };
    });
    return answer_to(content + "\n" + std::string(question), find_out);
}

}
