// Copies a family of this computer into the book, which then looks the same on any other.
#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

using FontFiles = std::map<std::string, std::string>; // bytes by the file's name

// All files or none: one that forbids embedding would keep the whole book from being set.
Result<FontFiles> embeddable_files(std::string const& family)
{
    auto const is_this = [&](std::string const& name) { return lower_case(name) == lower_case(family); };
    if (std::ranges::any_of(render::pdf::bundled_families(), is_this))
        return fail(family + " comes with Folvane, so the book needs no copy of it.");

    FontFiles found;
    for (auto const& file : render::pdf::installed_files(family)) {
        auto bytes = TRY(in_context("reading font " + file.string(), files::read(file)));
        TRY(render::check_font_file_embeddable(bytes, file));
        found.try_emplace(file.filename().string(), std::move(bytes)); // of one that is installed twice, pages use the first too
    }
    if (found.empty())
        return fail(family + " is not installed on this computer.");
    return found;
}

}

Result<Json> carry_font(BookContext& context, Json const& body)
{
    auto const family = trimmed_text_field(body, "family");
    auto const font_files = TRY(embeddable_files(family));
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto names = Json::array();
        for (auto const& [name, bytes] : font_files) {
            auto const copy = TRY(files::inside(context.folder, Path("fonts") / name));
            if (!files::exists(copy))
                TRY(changes.create(copy, bytes));
            else if (files::read(copy) != bytes)
                return fail("fonts/" + name + " is another font of the same name. Rename that file first.");
            names.push_back(name);
        }
        return Json { { "family", family }, { "files", std::move(names) } };
    });
}

}
