#include "folvane/import/docx/anchors.hpp"

#include "base/text.hpp"

namespace folvane::import::docx {

void CommentAnchors::close_range(std::string const& id)
{
    if (auto const found = anchors_.find(id); found != anchors_.end())
        open_.erase(&found->second);
}

void CommentAnchors::add_to_open_ranges(std::string_view text, Allowance& allowance)
{
    if (allowance.spend(open_.size() * (text.size() + sizeof(CommentAnchor*))))
        for (auto* anchor : open_)
            anchor->range_text += text;
}

void CommentAnchors::place(std::set<std::string> const& ids, std::string_view paragraph, std::string const& chapter, Allowance& allowance)
{
    if (ids.empty() || !allowance.spend(ids.size() * (sizeof(CommentAnchor) + paragraph.size() + chapter.size())))
        return;
    auto const words = collapse_whitespace(paragraph);
    for (auto const& id : ids) {
        auto& anchor = anchors_.at(id);
        if (anchor.paragraph.empty())
            anchor.paragraph = words;
        anchor.chapter = chapter;
    }
}

}
