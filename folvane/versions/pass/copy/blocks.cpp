// The paragraphs of a copy's chapter become blocks again.
#include "base/common_run.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/copy/refill.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <set>

namespace folvane::pass::copy {

namespace {

bool is_picture(ir::Block const& block)
{
    return std::holds_alternative<ir::Image>(block.kind) || std::holds_alternative<ir::Plate>(block.kind);
}
bool has_words(render::docx::Paragraph const& paragraph) { return !seen_text(paragraph.lead, paragraph.words).empty(); }

bool holds_several(ir::Block const& block)
{
    return !std::holds_alternative<ir::Para>(block.kind) && !std::holds_alternative<ir::Heading>(block.kind)
        && !std::holds_alternative<ir::SceneBreak>(block.kind) && !is_picture(block);
}

ir::Inlines with_lead(render::docx::Paragraph const& paragraph)
{
    auto words = paragraph.words ? *paragraph.words : ir::Inlines {};
    if (!paragraph.lead.empty())
        words.insert(words.begin(), { ir::Str { paragraph.lead } });
    return words;
}

// Pictures, page breaks and empty lines: nothing of them is lined up, so they stay.
void keep_wordless(ir::Block const& block, Fillings& fillings)
{
    auto const paragraphs = render::docx::paragraphs_of(block);
    for (std::size_t number = 0; number < paragraphs.size(); ++number) {
        if (!has_words(paragraphs[number]))
            fillings[number] = { with_lead(paragraphs[number]) };
    }
}

// ---- Paragraphs that make one block ----

struct Group {
    ir::Block const* block; // the author's; the copy's for one that is new
    bool is_new;
    std::vector<std::pair<std::size_t, CopyParagraph const*>> paragraphs = {}; // each with the number of the one that it stands for
};

std::vector<Group> groups_of(LineUp const& line_up, CopyChapter const& chapter)
{
    auto const block_behind = [&](std::size_t at) -> ir::Block const* {
        for (; at < chapter.paragraphs.size(); ++at) {
            if (auto const& origin = line_up.copy[chapter.paragraphs[at]].origin)
                return line_up.sent[*origin].block;
        }
        return nullptr;
    };
    // A new paragraph between two of one block is part of that block, and so is one that is set like the last of them.
    auto const goes_on = [&](Group const& group, std::size_t at) {
        auto const role = line_up.copy[chapter.paragraphs[at]].written.role;
        auto const is_set_alike = role != Role::Body && role != Role::Heading && role == group.paragraphs.back().second->written.role;
        return !group.is_new && holds_several(*group.block) && (is_set_alike || block_behind(at) == group.block);
    };

    std::vector<Group> groups;
    for (std::size_t at = 0; at < chapter.paragraphs.size(); ++at) {
        auto const& paragraph = line_up.copy[chapter.paragraphs[at]];
        if (!paragraph.origin && !groups.empty() && goes_on(groups.back(), at)) {
            groups.back().paragraphs.emplace_back(groups.back().paragraphs.back().first, &paragraph);
            continue;
        }
        auto const& model = paragraph.origin ? static_cast<Paragraph const&>(line_up.sent[*paragraph.origin]) : paragraph;
        if (groups.empty() || groups.back().block != model.block)
            groups.push_back({ model.block, !paragraph.origin });
        // Lines that changed places within the block are written in their new order.
        auto& members = groups.back().paragraphs;
        members.emplace_back(members.empty() ? model.number : std::max(model.number, members.back().first), &paragraph);
    }
    return groups;
}

bool stands(LineUp const& line_up, Group const& group)
{
    auto next = group.paragraphs.front().second->origin;
    if (!next || (*next > 0 && line_up.sent[*next - 1].block == group.block))
        return false;
    for (auto const& [number, paragraph] : group.paragraphs) {
        if (!paragraph->stands || paragraph->origin != (*next)++)
            return false;
    }
    return *next == line_up.sent.size() || line_up.sent[*next].block != group.block;
}

bool markdown_holds(ir::Blocks const& blocks)
{
    return chapter::says_the_same(blocks, import::markdown::read(render::markdown::blocks_to_markdown(blocks)));
}

// Words, notes and pictures stay.
void drop_styles(Fillings& fillings)
{
    for (auto& [number, lines] : fillings) {
        for (auto& line : lines) {
            auto pieces = styled_text::flatten(line);
            std::ranges::for_each(pieces, [](auto& piece) { piece.marks.clear(); });
            styled_text::breaks_to_spaces(pieces);
            styled_text::join_neighbours(pieces);
            line = styled_text::inlines_of(pieces);
        }
    }
}

// Those of the copy are not in the book's folder.
void drop_pictures(ir::Blocks& blocks, std::map<std::string, std::string> const& of_copy)
{
    ir::visit_inlines(blocks, [&](ir::Inline& run) {
        if (auto const* picture = std::get_if<ir::InlineImage>(&run.kind); picture && of_copy.contains(picture->src))
            run = { ir::Str {} };
    });
}

// ---- The chapter ----

class ChapterBuilder {
public:
    ChapterBuilder(LineUp const& line_up, CopyChapter const& chapter)
        : line_up_(line_up)
        , chapter_(chapter)
        , groups_(groups_of(line_up, chapter))
    {
    }

    ir::Blocks of_old_chapter()
    {
        auto const& place = line_up_.book.chapters[*chapter_.chapter];
        std::span const written = line_up_.book.file_of(*chapter_.chapter).blocks;
        add_heading(written.subspan(place.first, place.behind_heading - place.first));
        auto const own = written.subspan(place.behind_heading, place.end - place.behind_heading);
        auto const in_place = groups_in_place(own);
        find_unsent(own);

        auto next = own.begin();
        for (std::size_t at = 0; at < groups_.size(); ++at) {
            for (; in_place.contains(at) && &*next < groups_[at].block; ++next)
                add_if_unsent(*next);
            // The copy shows on which side of a picture a paragraph was put.
            if (follows_picture(groups_[at])) {
                for (auto ahead = next; ahead != own.end() && (unsent_.contains(&*ahead) || done_.contains(&*ahead)); ++ahead)
                    add_if_unsent(*ahead);
            }
            add(groups_[at]);
        }
        for (; next != own.end(); ++next)
            add_if_unsent(*next);
        return std::move(blocks_);
    }

    // It has the copy's pictures too.
    ir::Blocks of_new_chapter()
    {
        add_heading({});
        auto const* next = chapter_.title ? line_up_.copy[*chapter_.title].block + 1 : line_up_.document.blocks.data();
        auto const add_pictures = [&](ir::Block const* end) {
            for (; next < end && std::ranges::none_of(render::docx::paragraphs_of(*next), has_words); ++next) {
                if (is_picture(*next))
                    blocks_.push_back(*next);
            }
        };
        for (auto const& group : groups_) {
            auto const* in_copy = group.paragraphs.front().second->block;
            add_pictures(in_copy - (!group.is_new && is_picture(*group.block) && in_copy > next));
            add(group);
            next = group.paragraphs.back().second->block + 1;
        }
        add_pictures(line_up_.document.blocks.data() + line_up_.document.blocks.size());
        return std::move(blocks_);
    }

private:
    void add_heading(std::span<ir::Block const> old)
    {
        auto const title = title_of(line_up_, chapter_);
        auto const old_title = chapter_.chapter ? line_up_.book.book.sections[*chapter_.chapter].title.value_or("") : "";
        if (seen_text(title, nullptr) == seen_text(old_title, nullptr) || (old.empty() && title.empty())) {
            blocks_.assign(old.begin(), old.end());
            return;
        }
        auto heading = old.empty() ? ir::Heading {} : std::get<ir::Heading>(old.front().kind);
        heading.c = title.empty() ? ir::Inlines {} : ir::Inlines { { ir::Str { title } } };
        blocks_.push_back({ std::move(heading) });
    }

    std::set<std::size_t> groups_in_place(std::span<ir::Block const> own) const
    {
        auto const weight = [&](std::size_t block, std::size_t group) { return groups_[group].block == &own[block] ? 1U : 0U; };
        std::set<std::size_t> in_place;
        for (auto const& item : common_run(own.size(), groups_.size(), weight, 1, 25'000'000).value_or(std::vector<CommonItem> {}))
            in_place.insert(item.now);
        return in_place;
    }

    // Blocks of which the editor saw no word, and pictures whose captions are gone.
    void find_unsent(std::span<ir::Block const> own)
    {
        std::set<ir::Block const*> sent, in_copy;
        for (auto const& paragraph : line_up_.sent) {
            if (paragraph.chapter == chapter_.chapter)
                sent.insert(paragraph.block);
        }
        for (auto const& paragraph : line_up_.copy) {
            if (paragraph.origin && line_up_.sent[*paragraph.origin].chapter == chapter_.chapter)
                in_copy.insert(line_up_.sent[*paragraph.origin].block);
        }
        for (auto const& block : own) {
            if (!sent.contains(&block) || (is_picture(block) && !in_copy.contains(&block)))
                unsent_.emplace(&block, sent.contains(&block));
        }
    }

    void add_if_unsent(ir::Block const& block)
    {
        auto const found = unsent_.find(&block);
        if (found == unsent_.end() || !done_.insert(&block).second)
            return;
        Fillings fillings;
        keep_wordless(block, fillings);
        auto const has_lost_caption = found->second;
        std::ranges::move(has_lost_caption ? refilled(block, fillings) : ir::Blocks { block }, std::back_inserter(blocks_));
    }

    bool follows_picture(Group const& group) const
    {
        auto const* in_copy = group.paragraphs.front().second->block;
        return in_copy > line_up_.document.blocks.data() && is_picture(*(in_copy - 1));
    }

    void add(Group const& group)
    {
        auto const is_first = done_.insert(group.block).second;
        if (stands(line_up_, group))
            return blocks_.push_back(*group.block);

        Fillings fillings;
        auto const has_own_pictures = group.is_new ? !chapter_.chapter : is_first;
        if (has_own_pictures)
            keep_wordless(*group.block, fillings);
        for (auto const& [number, paragraph] : group.paragraphs)
            fillings[number].push_back(paragraph->stands ? with_lead(line_up_.sent[*paragraph->origin].written) : paragraph->words);
        auto blocks = refilled(*group.block, fillings);
        if (!markdown_holds(blocks)) {
            drop_styles(fillings);
            blocks = refilled(*group.block, fillings);
        }
        if (chapter_.chapter)
            drop_pictures(blocks, line_up_.document.media);
        std::ranges::move(blocks, std::back_inserter(blocks_));
    }

    LineUp const& line_up_;
    CopyChapter const& chapter_;
    std::vector<Group> groups_;
    std::map<ir::Block const*, bool> unsent_; // and whether it had a caption
    std::set<ir::Block const*> done_;
    ir::Blocks blocks_;
};

}

std::string title_of(LineUp const& line_up, CopyChapter const& chapter)
{
    return chapter.title ? collapse_whitespace(ir::plain_text(with_lead(line_up.copy[*chapter.title].written))) : "";
}

ir::Blocks blocks_of(LineUp const& line_up, CopyChapter const& chapter)
{
    ChapterBuilder builder(line_up, chapter);
    return chapter.chapter ? builder.of_old_chapter() : builder.of_new_chapter();
}

}
