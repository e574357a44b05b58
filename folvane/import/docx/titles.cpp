#include "folvane/import/docx.hpp"

#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/title_notes.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::docx {

namespace {

template <typename List> void move_all(List& from, List& to)
{
    std::ranges::move(from, std::back_inserter(to));
    from.clear();
}

}

void move_attachments_out_of_titles(ir::Blocks& blocks, std::uint8_t split_level)
{
    ir::Blocks moved, below_title;
    moved.reserve(blocks.size());
    Attachments waiting;
    auto const set_down_pictures = [&] { move_all(waiting.pictures, below_title); };
    auto const end_section = [&] {
        set_down_pictures();
        title_notes::hang(std::exchange(waiting.notes, {}), below_title);
        move_all(below_title, moved);
    };

    bool follows_title = true; // the file's name is the title of what stands before the first heading
    for (auto& block : blocks) {
        auto* heading = std::get_if<ir::Heading>(&block.kind);
        auto const is_title = heading && heading->level <= split_level;
        auto const is_subtitle = heading && heading->level == split_level + 1 && follows_title;
        if (is_title)
            end_section();
        if (is_title || is_subtitle)
            take_attachments(heading->c, waiting);
        else
            set_down_pictures();
        follows_title = is_title;
        (is_title ? moved : below_title).push_back(std::move(block));
    }
    end_section();
    blocks = std::move(moved);
}

}
