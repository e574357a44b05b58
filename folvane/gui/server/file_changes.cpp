#include "folvane/gui/server/file_changes.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

namespace folvane::gui::server {

Result<void> FileChanges::create(Path const& file, std::string_view text)
{
    TRY(in_context("writing " + file.string(), files::create(file, text)));
    steps_.push_back({ file, [file] { return files::remove_file(file).has_value(); } });
    return {};
}

Result<void> FileChanges::rewrite(Path const& file, std::string_view text)
{
    auto const old_text = TRY(in_context("reading " + file.string(), files::read(file)));
    if (text == old_text)
        return {};
    TRY(in_context("writing " + file.string(), files::write(file, text)));
    steps_.push_back({ file, [file, old_text] { return files::write(file, old_text).has_value(); } });
    return {};
}

Result<void> FileChanges::move(Path const& from, Path const& to)
{
    auto const folder = to.parent_path();
    auto const is_new_folder = !files::is_dir(folder);
    auto const remove_folder = [folder, is_new_folder] {
        std::error_code holds_something;
        if (is_new_folder)
            std::filesystem::remove(folder, holds_something);
    };
    TRY(in_context("making " + folder.string(), files::create_dir_all(folder)));
    if (auto const moved = in_context("moving " + from.string() + " to " + to.string(), files::rename(from, to)); !moved) {
        remove_folder();
        return moved;
    }
    steps_.push_back({ to, [from, to, remove_folder] {
                          auto const is_back = !files::exists(from) && files::rename(to, from);
                          remove_folder();
                          return is_back;
                      } });
    return {};
}

std::vector<std::filesystem::path> FileChanges::undo()
{
    // Stops at the first step that stays: words that can't go back to where they were must not be taken from where they are.
    while (!steps_.empty() && steps_.back().undo())
        steps_.pop_back();
    std::vector<Path> left;
    for (auto const& step : steps_)
        left.push_back(step.file);
    steps_.clear();
    return left;
}

Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges&)> const& change)
{
    std::lock_guard const lock(context.editing);
    FileChanges changes;
    auto result = change(changes);
    if (result) {
        changes.keep();
    } else if (auto const left = changes.undo(); !left.empty()) {
        std::vector<std::string> names;
        for (auto const& file : left)
            names.push_back(file.lexically_relative(context.folder).generic_string());
        result = in_context("Folvane had to stop halfway and could not put everything back. All words are still there, in " + join(names, " and ") + ". What went wrong", std::move(result));
    }
    forget_loaded(context);
    return result;
}

}
