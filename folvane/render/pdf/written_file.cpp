#include "base/files.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>

namespace folvane::render::pdf {

namespace {

constexpr std::string_view name_characters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789#+-";

template <typename Seen> void for_each_place(std::string_view bytes, std::string_view word, Seen seen)
{
    for (auto at = bytes.find(word); at != bytes.npos; at = bytes.find(word, at + word.size()))
        seen(at + word.size());
}

void add_once(std::vector<std::string>& names, std::string_view name)
{
    if (!name.empty() && std::ranges::find(names, name) == names.end())
        names.emplace_back(name);
}

}

Result<std::string> export_pages(typst::Document const& document, std::string_view source, pdf_export::convert::PdfExportOptions const& options)
{
    auto bytes = pdf_export::convert::export_document(document, options);
    if (!bytes)
        return fail(diagnostics_text("writing the PDF failed:", bytes.error(), source, Hints::Shown));
    return *std::move(bytes);
}

// A face that the file holds in part is named "ABCDEF+Name", and each of those has its font program.
std::vector<std::string> missing_font_files(Path const& path)
{
    auto const file = files::read(path);
    if (!file)
        return {};

    std::vector<std::string> missing, subset_tags;
    for_each_place(*file, "/BaseFont", [&](std::size_t at) {
        auto const near = std::string_view(*file).substr(at, 128);
        auto const slash = near.find('/');
        if (slash == near.npos)
            return;
        auto const rest = near.substr(slash + 1);
        auto const name = rest.substr(0, rest.find_first_not_of(name_characters));
        if (auto const plus = name.find('+'); plus == 6)
            add_once(subset_tags, name.substr(0, plus));
        else
            add_once(missing, name);
    });
    std::size_t programs = 0;
    for_each_place(*file, "/FontFile", [&](std::size_t) { ++programs; });
    if (subset_tags.size() > programs)
        missing.push_back(std::to_string(subset_tags.size() - programs) + " of " + std::to_string(subset_tags.size()) + " subsetted faces");
    return missing;
}

}
