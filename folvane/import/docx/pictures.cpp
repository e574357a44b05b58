#include "folvane/import/docx/pictures.hpp"

#include "base/drawing.hpp"
#include "base/pictures.hpp"

#include <set>

namespace folvane::import::docx {

namespace {

bool can_be_printed(std::string_view file) { return picture_format(file) || file.starts_with("%PDF-") || drawing::begins_as_svg(file); }

ir::Str stand_in(std::string const& member) { return { "[picture: " + member.substr(member.rfind('/') + 1) + "]" }; }

}

Result<void> collect_pictures(Package& package, ImportedDocument& document)
{
    std::set<std::string> shown, printable;
    ir::visit_pictures(document.blocks, [&](std::string const& member) { shown.insert(member); });
    for (auto const& member : package.archive.names()) {
        TRY(package.archive.can_open(member));
        if (member.ends_with('/') || !(member.starts_with("word/media/") || shown.contains(member)))
            continue;
        auto bytes = TRY(package.bytes_of(member));
        if (can_be_printed(bytes))
            printable.insert(member);
        document.media[member] = std::move(bytes);
    }
    if (shown.empty())
        return {};

    ir::visit_blocks(document.blocks, [&](ir::Block& block) {
        if (auto const* picture = std::get_if<ir::Image>(&block.kind); picture && !printable.contains(picture->src))
            block = { ir::Para { .c = { { stand_in(picture->src) } } } };
    });
    ir::visit_inlines(document.blocks, [&](ir::Inline& run) {
        if (auto const* picture = std::get_if<ir::InlineImage>(&run.kind); picture && !printable.contains(picture->src))
            run = { stand_in(picture->src) };
    });
    ir::visit_pictures(document.blocks, [&](std::string const&) { ++document.report.images; });
    return {};
}

}
