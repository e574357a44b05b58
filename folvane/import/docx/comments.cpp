#include "folvane/import/docx/comments.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/walk.hpp"
#include "folvane/import/docx/xml.hpp"

#include <algorithm>
#include <limits>

namespace folvane::import::docx {

namespace {

// Which comment answers which, by the ids of their paragraphs.
ById<std::string> read_parents(std::string_view xml)
{
    ById<std::string> parents;
    auto const take = [&](Element const& element) {
        if (element.name == "w15:commentEx" && !element.text("w15:paraId").empty())
            parents[upper_case(element.text("w15:paraId"))] = upper_case(element.text("w15:paraIdParent"));
    };
    static_cast<void>(read_xml(xml, { take }));
    return parents;
}

std::string_view thread_of(std::string_view para_id, ById<std::string> const& parents)
{
    constexpr int most_hops = 32; // ends a circle
    auto first = para_id;
    for (int hops = 0; hops < most_hops; ++hops) {
        auto const* parent = find_by_id(parents, first);
        if (!parent || parent->empty() || *parent == para_id)
            break;
        first = *parent;
    }
    return first == para_id ? "" : first;
}

std::string words_in(ir::Blocks const& blocks)
{
    std::vector<std::string> paragraphs;
    ir::visit_blocks(blocks, [&](ir::Block const& block) {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        if (auto const text = paragraph ? ir::plain_text(paragraph->c) : ""; !trim(text).empty())
            paragraphs.emplace_back(trim(text));
    });
    return join(paragraphs, " ");
}

}

Result<std::vector<ImportedComment>> read_comments(Package& package, CommentAnchors const& anchors)
{
    auto const xml = TRY(package.text_with_words("word/comments.xml"));
    std::vector<ImportedComment> comments;
    if (xml.empty())
        return comments;

    auto const parents = read_parents(package.part_text("word/commentsExtended.xml").value_or(""));
    auto const take = [&](Body& body) {
        auto const has_id = body.attributes.contains("w:id");
        ImportedComment comment { body.attributes["w:id"], body.attributes["w:author"], body.attributes["w:date"], words_in(body.blocks) };
        if (!has_id || comment.text.empty())
            return;
        comment.para_id = upper_case(body.records.last_paragraph_id);
        comment.thread = thread_of(comment.para_id, parents);
        if (auto const* anchor = anchors.find(comment.id)) {
            comment.chapter = anchor->chapter;
            comment.about = collapse_whitespace(anchor->range_text);
            comment.passage = anchor->paragraph;
        }
        package.allowance.spend(comment.thread.size() + comment.chapter.size() + comment.about.size() + comment.passage.size());
        comments.push_back(std::move(comment));
    };
    TRY(walk_bodies(xml, "w:comment", {}, package.allowance, take));

    std::ranges::stable_sort(comments, {}, [&](ImportedComment const& comment) {
        auto const* anchor = anchors.find(comment.id);
        return anchor ? anchor->order : std::numeric_limits<std::uint64_t>::max();
    });
    return comments;
}

}
