// Where a book's history lies. A book may come from anybody, and git's library would follow whatever its files name: so it
// gets to see a repository only after it was looked at here.
#pragma once

#include "folvane/versions/vcs/git.hpp"

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {

using Path = std::filesystem::path;

struct Place {
    Path work_tree; // the folder that holds ".git"
    Path store; // mostly that ".git"; HEAD and the index lie there
    Path common_store; // the same, unless several work trees share one history
    std::vector<Path> other_objects = {}; // folders of further objects
    std::vector<Path> elsewhere = {}; // all that is no ".git" of this work tree, and is written to or read from
};

// The nearest folder above that keeps a history, or this one itself. None: nothing there is a repository.
Result<std::optional<Place>> find_place(Path const& folder);

std::optional<std::string> read_note(Path const& file); // in which git names something, on a line or a few

bool is_allowed(Place const& place); // it lies in the work tree, or the author said that it may lie elsewhere

Result<std::vector<Path>> check_plain(Place const& place); // nothing in it is a link, a pipe or a device; gives its locks

Result<ObjectStore> open_objects(Place const& place); // none of which is believed

// The settings of the repository itself, by names such as "user.name". Of what git would do with them only this much is
// wanted: nothing is included, and sections that name something, such as a remote place, are left out.
using Settings = std::map<std::string, std::string, std::less<>>;
Settings read_settings(std::string_view text);
Result<Settings> own_settings(Path const& common_store);
bool is_on(Settings const& settings, std::string_view name);

}
