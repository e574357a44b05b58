/*
 * Turns files into the short texts that Git LFS records for them, and finds the stored file that
 * such a text names. Both directions share place_of and the repository's common folder, so all its
 * work trees use one store. A text is recognised by its size and its first line before anything in
 * it is read.
 */
#include "folvane/versions/vcs/large_files.hpp"

#include "base/files.hpp"
#include "base/sha256.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>
#include <unistd.h>

namespace folvane::vcs {

namespace {

constexpr std::string_view start = "version https://git-lfs.github.com/spec/v1\n";
constexpr std::string_view before_id = "oid sha256:";
constexpr std::uint64_t longest_text = 1024;

// An id that begins with "abcd" lies at lfs/objects/ab/cd/ under its full name.
Path place_of(std::string const& id) { return Path("lfs/objects") / id.substr(0, 2) / id.substr(2, 2) / id; }

// The name is free for whoever comes first with all of the file.
Result<void> keep(Path const& store, Path const& file, std::string const& id)
{
    auto const place = TRY(files::inside(store, place_of(id)));
    if (files::exists(place))
        return {};
    TRY(files::create_dir_all(place.parent_path()));
    // The copy grows under a name with the process number, so that two programs don't write into
    // one file. Only the rename gives it the name that others look for.
    auto const unfinished = Path(place.string() + "." + std::to_string(::getpid()));
    std::error_code fault;
    std::filesystem::copy_file(file, unfinished, std::filesystem::copy_options::overwrite_existing, fault);
    if (!fault)
        std::filesystem::rename(unfinished, place, fault);
    return fault ? fail(Error { .message = fault.message(), .code = fault }) : Result<void> {};
}

}

bool stands_for_large_file(std::string_view bytes) { return bytes.size() < longest_text && bytes.starts_with("version https://git-lfs.github.com/spec/"); }

std::string text_for_large_file(git_repository* repository, git_oid const& recorded)
{
    // The size is asked first, so that a large blob is not loaded only to be turned down. A fault
    // also gives an empty text.
    auto const size = size_of_file(repository, recorded);
    auto text = size && *size < longest_text ? bytes_of_file(repository, recorded).value_or("") : "";
    return stands_for_large_file(text) ? text : "";
}

std::optional<Path> large_file_behind(git_repository* repository, std::string_view text)
{
    constexpr std::size_t digits = 64;
    auto const at = stands_for_large_file(text) ? text.find(before_id) : text.npos;
    // When nothing was found, both cuts give an empty id, which the length check refuses.
    // Otherwise the 11 characters of "oid sha256:" are skipped and up to 64 are taken.
    auto const id = std::string(text.substr(std::min(at, text.size()))).substr(at == text.npos ? 0 : before_id.size(), digits);
    if (id.size() != digits || id.find_first_not_of("0123456789abcdef") != id.npos)
        return std::nullopt;
    auto const place = files::inside(git_repository_commondir(repository), place_of(id));
    return place && files::is_file(*place) ? std::optional(*place) : std::nullopt;
}

Result<std::string> text_for_large_file(git_repository* repository, Path const& file, Objects objects)
{
    auto const size = TRY(files::size(file));
    if (size < longest_text)
        if (auto text = TRY(files::read(file)); text.empty() || stands_for_large_file(text)) // it has not come to this machine
            return text;
    auto const id = TRY(sha256_of_file(file));
    // The file is stored before its text is handed out, so a failed copy gives no text. With
    // another value the text is only worked out, as for a comparison.
    if (objects == Objects::Store)
        TRY(keep(git_repository_commondir(repository), file, id));
    return std::string(start) + std::string(before_id) + id + "\nsize " + std::to_string(size) + "\n";
}

}
