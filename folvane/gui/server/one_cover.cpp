/*
 * Reads from the project's config which picture the printed cover shows, and checks a picture
 * before it may become the front.
 */
#include "folvane/gui/server/one_cover.hpp"

#include "base/files.hpp"
#include "base/pictures.hpp"
#include "folvane/project/details.hpp"

namespace folvane::gui::server {

std::optional<PrintedCover> printed_cover(project::Project const& project, ir::Metadata const& meta)
{
    auto const* table = toml_member<TomlTable>(project.config, "cover");
    if (!table)
        return std::nullopt;
    // A whole sheet goes first: when there is one, "front" is not looked at.
    if (auto const sheet = project::cover_kind(*table))
        return PrintedCover { .picture = sheet->path, .is_whole_sheet = true };
    auto const* front = toml_member<std::string>(*table, "front");
    if (!front)
        return std::nullopt;
    auto const file = project.root / *front;
    // The ebook's cover is compared as a full path, so the front is resolved before that. If this
    // fails, the joined path is compared as it is.
    return PrintedCover { .picture = *front, .is_ebooks = meta.cover == files::canonicalize(file).value_or(file).string() };
}

Result<std::string> picture_for_print(project::Project const& project, std::string const& picture)
{
    if (picture.empty())
        return fail("Choose the picture for the front of the cover.");
    auto const file = files::inside(project.root, picture);
    if (!file || !files::is_file(*file))
        return fail("The cover has to be a picture inside the book, not " + picture);
    // The bytes decide the format, not the file's extension.
    auto const format = picture_format(files::read(*file).value_or(""));
    if (format != PictureFormat::Png && format != PictureFormat::Jpeg)
        return fail("A cover picture has to be a PNG or a JPEG. " + picture + " is neither.");
    // Forward slashes on every platform, so the name does not depend on the computer.
    return file->lexically_relative(project.root).generic_string();
}

}
