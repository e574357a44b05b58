// The paragraphs of a copy's chapter become blocks again.
#include "base/common_run.hpp"
#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "base/pictures.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/copy/refill.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <ranges>
#include <set>

namespace folvane::pass::copy {

namespace {

// Turns the paragraphs of a copy's chapter back into the book's blocks. blocks_of hands out a kept
// chapter as it is and otherwise makes a ChapterBuilder, which gathers neighbouring paragraphs of
// one block into a group and walks the groups in the copy's order. A group that came back whole
// and unchanged gives the author's own block; another has its block refilled with the copy's
// words. In a chapter that the book already has, blocks that were not sent, and pictures, are
// first aligned with the groups and then woven in between them.
bool is_picture(ir::Block const& block)
{
    return std::holds_alternative<ir::Image>(block.kind) || std::holds_alternative<ir::Plate>(block.kind);
}
// The first source where a block has more than one, and an empty string where it has none.
std::string source_of(ir::Block const& picture)
{
    Texts sources;
    ir::collect_picture_sources({ picture }, sources);
    return sources.empty() ? "" : sources.front();
}
bool has_words(render::docx::Paragraph const& paragraph) { return !seen_text(paragraph.lead, paragraph.words).empty(); }

// Told by exclusion, so a table counts, and so would a kind of block that is added to ir later.
bool holds_several(ir::Block const& block)
{
    return !std::holds_alternative<ir::Para>(block.kind) && !std::holds_alternative<ir::Heading>(block.kind)
        && !std::holds_alternative<ir::SceneBreak>(block.kind) && !is_picture(block);
}

// Words can be null, and then the lead alone makes the line.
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

struct Member {
    std::size_t number; // of the paragraph that it stands for, among those of the block
    // Refers into line_up.copy, so the LineUp has to outlive the groups. The reference also leaves
    // Member without assignment: erasing from the middle of a vector of them would not compile, so
    // parted_at builds new vectors.
    CopyParagraph const& paragraph;
};

// A block can have more than one group, if paragraphs of other blocks came between its own in the
// copy or a picture parts it.
struct Group {
    BlockPlace block; // the author's; the copy's for one that is new
    std::vector<Member> members = {}; // none for a picture without words
    std::size_t in_copy = 0; // the block there that it begins with

    // The file number BlockPlace::document marks a place in the copy's document instead of one in
    // the book's files.
    bool is_new() const { return block.file == BlockPlace::document; }
};

std::vector<Group> groups_of(LineUp const& line_up, CopyChapter const& chapter)
{
    // Looks past new paragraphs to the next one that has an origin, so that several new ones in a
    // row are judged by the same block.
    auto const block_behind = [&](std::size_t at) -> std::optional<BlockPlace> {
        for (; at < chapter.paragraphs.size(); ++at) {
            if (auto const& origin = line_up.copy[chapter.paragraphs[at]].origin)
                return line_up.sent[*origin].block;
        }
        return std::nullopt;
    };
    // A new paragraph between two of one block is part of that block, and so is one that is set like the last of them.
    auto const goes_on = [&](Group const& group, std::size_t at) {
        // The role helps at the end of a block. If a line is added behind the last one of a list,
        // the next origin lies in another block, but a role shared with that last line keeps the
        // new line in the list.
        auto const role = line_up.copy[chapter.paragraphs[at]].written.role;
        auto const is_set_alike = role != Role::Body && role != Role::Heading && role == group.members.back().paragraph.written.role;
        return !group.is_new() && holds_several(line_up.block(group.block)) && (is_set_alike || block_behind(at) == group.block);
    };

    std::vector<Group> groups;
    for (std::size_t at = 0; at < chapter.paragraphs.size(); ++at) {
        auto const& paragraph = line_up.copy[chapter.paragraphs[at]];
        if (!paragraph.origin && !groups.empty() && goes_on(groups.back(), at)) {
            auto& members = groups.back().members;
            members.push_back({ members.back().number, paragraph });
            continue;
        }
        // Both branches are lvalues of one base type, so model is the paragraph itself and not a
        // copy. Its block is read without a test: what the chapter lists must have one, or its
        // origin must.
        auto const& model = paragraph.origin ? static_cast<Paragraph const&>(line_up.sent[*paragraph.origin]) : paragraph;
        if (groups.empty() || groups.back().block != *model.block)
            groups.push_back({ .block = *model.block, .in_copy = paragraph.block->at });
        // Lines that changed places within the block are written in their new order.
        auto& members = groups.back().members;
        members.push_back({ members.empty() ? model.number : std::max(model.number, members.back().number), paragraph });
    }
    return groups;
}

// True if the members are exactly the sent paragraphs of the block, unchanged and in order. With
// 4, 5 and 6 sent for a block, the origins 4, 5, 6 pass; 5, 6 fails because 4 is of the block too,
// and 4, 5 fails at the last line because 6 is. The group must have members.
bool stands(LineUp const& line_up, Group const& group)
{
    auto next = group.members.front().paragraph.origin;
    if (!next || (*next > 0 && line_up.sent[*next - 1].block == group.block))
        return false;
    for (auto const& [number, paragraph] : group.members) {
        if (!paragraph.stands || paragraph.origin != next)
            return false;
        ++*next;
    }
    return *next == line_up.sent.size() || line_up.sent[*next].block != group.block;
}

// The book is kept as Markdown, where words from a word processor can read back as something else.
// So the blocks are written, read again and compared, and add falls back to plain words if they
// differ.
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
            // Comes last, when marks and line breaks no longer set neighbouring pieces apart.
            styled_text::join_neighbours(pieces);
            line = styled_text::inlines_of(pieces);
        }
    }
}

// Those of the copy are not in the book's folder.
void drop_pictures(ir::Blocks& blocks, std::map<std::string, std::string> const& of_copy)
{
    // The run is emptied and not erased, so the list that is being visited keeps its length.
    // Pictures whose source is not among the copy's media stay.
    ir::visit_inlines(blocks, [&](ir::Inline& run) {
        if (auto const* picture = std::get_if<ir::InlineImage>(&run.kind); picture && of_copy.contains(picture->src))
            run = { ir::Str {} };
    });
}

// ---- The chapter ----

class ChapterBuilder {
public:
    // Keeps references to the line-up and to the project's root, so both must outlive the builder.
    // groups_ is made from chapter_ and therefore has to stay declared after it.
    ChapterBuilder(LineUp const& line_up, std::size_t number, project::Project const& project)
        : line_up_(line_up)
        , book_folder_(project.root)
        , title_level_(project::split_level(project))
        , number_(number)
        , chapter_(line_up.chapters[number])
        , groups_(groups_of(line_up, chapter_))
    {
    }

    // Walks the groups in the copy's order while next walks the author's blocks, and puts in what
    // was not sent as it passes. Needs chapter_.chapter, and can run once, since it moves the
    // result out.
    ir::Blocks of_old_chapter()
    {
        auto const& own = line_up_.book.chapters[*chapter_.chapter];
        std::span const written = line_up_.book.files[own.file].blocks;
        add_heading(written.subspan(own.first, own.behind_heading - own.first));
        // Has to come before groups_in_place, which takes the candidates for pictures from unsent_
        // and removes those that are gone.
        find_unsent(own);
        // Without a clear stretch no picture gets a group. They then remain in unsent_ and are
        // placed by the author's order, so none is lost for being unclear.
        if (auto const stretch = stretch_in_copy(); stretch && shows_pictures(written.subspan(own.first, own.end - own.first)))
            add_picture_groups(*stretch);
        // Holds indices into groups_, so no group may be added or removed from here on.
        auto const in_place = groups_in_place(own);

        auto next = own.behind_heading;
        for (std::size_t at = 0; at < groups_.size(); ++at) {
            // A group that was moved doesn't pull next along, or blocks far from it would be put
            // in ahead of time. With blocks 5 to 8 of which 6 was not sent, the group of 7 takes
            // next over 5, which is passed by, and 6, which is added.
            for (; in_place.contains(at) && next < groups_[at].block.at; ++next)
                add_if_unsent({ own.file, next });
            // The copy shows on which side of a picture a paragraph was put, even where it can't be told which picture it is.
            if (!has_picture_groups_ && follows_picture(groups_[at])) {
                // next stays where it is, and done_ keeps the later passes from adding these
                // blocks again.
                for (BlockPlace ahead { own.file, next }; ahead.at < own.end && (unsent_.contains(ahead) || done_.contains(ahead)); ++ahead.at)
                    add_if_unsent(ahead);
            }
            // A group without members is a picture. One in place has had its block set to the
            // author's by groups_in_place; another was moved or is new, and add_picture finds out
            // which.
            if (!groups_[at].members.empty())
                add(groups_[at]);
            else if (in_place.contains(at))
                add_if_unsent(groups_[at].block);
            else
                add_picture(at);
        }
        for (; next < own.end; ++next)
            add_if_unsent({ own.file, next });
        return std::move(blocks_);
    }

    // It has the copy's pictures too.
    ir::Blocks of_new_chapter()
    {
        // There is no old heading to keep, so a chapter without a title gets none.
        add_heading({});
        auto const& document = line_up_.document.blocks;
        auto next = chapter_.title ? line_up_.copy[*chapter_.title].block->at + 1 : 0;
        // Stops at the first block with words. So the last call, whose limit is the document's
        // end, takes just the pictures that follow the last group directly and none from behind
        // later text.
        auto const add_pictures_before = [&](std::size_t end) {
            for (; next < end && std::ranges::none_of(render::docx::paragraphs_of(document[next]), has_words); ++next) {
                if (is_picture(document[next]))
                    blocks_.push_back(document[next]);
            }
        };
        for (auto const& group : groups_) {
            // The author's own picture comes with its caption, below.
            auto const has_own_picture = !group.is_new() && is_picture(line_up_.block(group.block)) && group.in_copy > next;
            // With a caption at block 8 the walk ends before 7, where its picture stands; else the
            // picture would come twice, from the copy and with the author's block.
            add_pictures_before(has_own_picture ? group.in_copy - 1 : group.in_copy);
            add(group);
            next = group.members.back().paragraph.block->at + 1;
        }
        add_pictures_before(document.size());
        return std::move(blocks_);
    }

private:
    void add_heading(std::span<ir::Block const> old)
    {
        auto const title = title_of(line_up_, chapter_);
        auto const old_title = chapter_.chapter ? line_up_.book.book.sections[*chapter_.chapter].title.value_or("") : "";
        // A title that looks the same keeps the author's blocks with their markup. A changed one
        // becomes a single plain run in a copy of the old heading, which keeps its level; a title
        // that was emptied leaves a heading without words.
        if (seen_text(title, nullptr) == seen_text(old_title, nullptr) || (old.empty() && title.empty())) {
            blocks_.assign(old.begin(), old.end());
            return;
        }
        auto heading = old.empty() ? ir::Heading { .level = level_of_neighbour() } : std::get<ir::Heading>(old.front().kind);
        heading.c = title.empty() ? ir::Inlines {} : ir::Inlines { { ir::Str { title } } };
        blocks_.push_back({ std::move(heading) });
    }

    // In some books the chapters stand below parts. A new one is what the chapter before it is.
    std::uint8_t level_of_neighbour() const
    {
        // The test comes before the decrement takes effect, so for chapter 2 the loop sees 1 and 0
        // and ends without wrapping. New chapters are passed over, and so are those without
        // blocks, whose first block can't be read.
        for (auto number = number_; number-- > 0;) {
            auto const& before = line_up_.chapters[number].chapter;
            auto const has_words = before && line_up_.book.chapters[*before].first < line_up_.book.chapters[*before].end;
            auto const* heading = has_words ? std::get_if<ir::Heading>(&line_up_.book.file_of(*before).blocks[line_up_.book.chapters[*before].first].kind) : nullptr;
            // If the chapter before begins with a heading of level 3 and files are split at level
            // 2, the new one gets 2.
            if (heading)
                return std::min(heading->level, title_level_); // a smaller one is a title only where its file begins
        }
        return 1;
    }

    // Whether each picture of the copy can be told from those in lists and titles. A table keeps its own.
    static bool shows_pictures(std::span<ir::Block const> written)
    {
        // One block that fails settles it for the whole chapter. A Para passes only if each of its
        // paragraphs has words.
        return std::ranges::none_of(written, [](ir::Block const& block) {
            Texts sources;
            ir::collect_picture_sources({ block }, sources);
            auto const is_running_text = std::holds_alternative<ir::Para>(block.kind) && std::ranges::all_of(render::docx::paragraphs_of(block), has_words);
            return !sources.empty() && !is_picture(block) && !is_running_text && !std::holds_alternative<ir::Table>(block.kind);
        });
    }

    // Where a chapter of the copy ends and the next begins, if no title says so. A picture there could be of either.
    std::optional<std::size_t> border_behind(std::size_t number) const
    {
        // For the copy's first chapter the caller's number_ - 1 wraps to the largest value. The
        // first test catches it before number + 1 could wrap to 0 and pass.
        if (number >= line_up_.chapters.size() || number + 1 >= line_up_.chapters.size())
            return std::nullopt;
        auto const &one = line_up_.chapters[number], &next = line_up_.chapters[number + 1];
        // The border can be told only between chapters that are neighbours in the book as well,
        // and that both have paragraphs in the copy to measure from.
        if (!one.chapter || next.chapter != *one.chapter + 1 || one.paragraphs.empty() || next.paragraphs.empty())
            return std::nullopt;
        auto const has_words_in = [](ir::Block const& block) { return std::ranges::any_of(render::docx::paragraphs_of(block), has_words); };
        // Goes through the blocks up to the first with words and fails if a picture comes before
        // that or is that block. The chapter in front is walked from its end, the one behind from
        // its start, so both sides of the border are looked at.
        auto const is_clear = [&](auto blocks) {
            for (auto const& block : blocks) {
                if (is_picture(block))
                    return false;
                if (has_words_in(block))
                    break;
            }
            return true;
        };
        auto const body_of = [&](std::size_t chapter) {
            auto const& place = line_up_.book.chapters[chapter];
            return std::span(line_up_.book.file_of(chapter).blocks).subspan(place.body, place.end - place.body);
        };
        auto const last = line_up_.copy[one.paragraphs.back()].block->at, first = line_up_.copy[next.paragraphs.front()].block->at;
        auto const& document = line_up_.document.blocks;
        // last < first also keeps the range valid, as the copy may have the paragraphs in another
        // order. With last 11 and first 12, block 11 alone is searched and 12 is the border.
        auto const is_free = last < first && std::none_of(document.begin() + std::ptrdiff_t(last), document.begin() + std::ptrdiff_t(first), is_picture)
            && is_clear(body_of(*one.chapter) | std::views::reverse) && is_clear(body_of(*next.chapter));
        return is_free ? std::optional(first) : std::nullopt;
    }

    // The blocks of the copy among which its pictures are this chapter's.
    struct Stretch {
        // end is the first block that no longer belongs to it.
        std::size_t first, end;
    };
    std::optional<Stretch> stretch_in_copy() const
    {
        auto const& titles = line_up_.book.book.sections;
        // Begins behind its own title, or at the document's start for the book's first chapter if
        // it is still the copy's first, or else at a border that can be told without a title.
        auto const first = chapter_.title ? std::optional(line_up_.copy[*chapter_.title].block->at + 1) : number_ == 0 && *chapter_.chapter == 0 ? std::optional<std::size_t>(0)
                                                                                                                                                 : border_behind(number_ - 1);
        // Kept chapters are not built from the copy, so they can't mark where this one ends.
        auto next = number_ + 1;
        while (next < line_up_.chapters.size() && line_up_.chapters[next].kept)
            ++next;
        auto const is_last = next == line_up_.chapters.size();
        // A title must follow both in the book and in the copy, unless nothing follows there. If
        // one is missing, a picture near the end could be of either chapter, and border_behind
        // decides.
        auto const has_border = (*chapter_.chapter + 1 == titles.size() || titles[*chapter_.chapter + 1].title) && (is_last || line_up_.chapters[next].title);
        auto const end = !has_border ? border_behind(number_) : is_last ? line_up_.document.blocks.size()
                                                                        : std::optional(line_up_.copy[*line_up_.chapters[next].title].block->at);
        // The chapter's own title stands just before first and so isn't counted. Another title
        // within the stretch makes it unusable.
        auto const is_behind = [&](CopyChapter const& other) { return other.title && first && end && line_up_.copy[*other.title].block->at >= *first && line_up_.copy[*other.title].block->at < *end; };
        auto const is_one_chapter = std::ranges::none_of(line_up_.chapters, is_behind); // those of parts are put among others
        return first && end && *first <= *end && is_one_chapter ? std::optional(Stretch { *first, *end }) : std::nullopt;
    }

    // A picture can stand between the halves of a paragraph.
    std::vector<Group>::iterator parted_at(std::size_t picture, std::vector<Group>::iterator behind)
    {
        // Expects the first group that begins behind the picture. With one paragraph cut into
        // blocks 4 and 6 and the picture at 5, the group before keeps 4, a new one takes 6, and
        // that one is returned, so that the picture can go in front of it. The insertion makes
        // older iterators into groups_ invalid.
        if (behind == groups_.begin() || !std::holds_alternative<ir::Para>(line_up_.block(std::prev(behind)->block).kind))
            return behind;
        auto& members = std::prev(behind)->members;
        auto const half = std::ranges::find_if(members, [&](Member const& member) { return member.paragraph.block->at > picture; });
        if (half == members.end())
            return behind;
        Group rest { .block = std::prev(behind)->block, .members = { half, members.end() }, .in_copy = half->paragraph.block->at };
        members = { members.begin(), half };
        return groups_.insert(behind, std::move(rest));
    }

    // A large picture comes back beside the text that it went out in.
    bool lacks_pictures(Group const& group) const
    {
        // Only the block where the group begins is looked at. If this holds, add_picture_groups
        // takes a picture beside the paragraph for the one from its text and makes no group for
        // it.
        if (group.is_new() || !std::holds_alternative<ir::Para>(line_up_.block(group.block).kind))
            return false;
        Texts sent, there;
        ir::collect_picture_sources({ line_up_.block(group.block) }, sent);
        ir::collect_picture_sources({ line_up_.document.blocks[group.in_copy] }, there);
        return !sent.empty() && there.empty();
    }

    void add_picture_groups(Stretch const& stretch)
    {
        auto const& document = line_up_.document.blocks;
        auto group = groups_.begin();
        for (auto at = stretch.first; at < stretch.end; ++at) {
            if (!is_picture(document[at]))
                continue;
            // Goes on from the last group found, since the pictures are met in rising order.
            group = std::find_if(group, groups_.end(), [&](Group const& one) { return one.in_copy > at; });
            group = parted_at(at, group);
            auto const is_above_caption = group != groups_.end() && group->in_copy == at + 1 && !group->is_new() && is_picture(line_up_.block(group->block));
            auto const was_in_text = (group != groups_.end() && lacks_pictures(*group)) || (group != groups_.begin() && lacks_pictures(*std::prev(group)));
            // insert returns the new group, and the step behind it leads back to the group that
            // follows the picture. The old iterator can't be used after the insertion.
            if (!is_above_caption && !was_in_text)
                group = groups_.insert(group, { .block = { BlockPlace::document, at }, .in_copy = at }) + 1;
        }
        // Set even if no picture was found: in a clear stretch that means that those sent are
        // gone, and groups_in_place treats them so.
        has_picture_groups_ = true;
    }

    // A word processor renames pictures and may save them anew, so any of them can be any other: their places tell. Where one of two
    // is missing, it is the one whose file isn't there, or rather one that may never have gone out.
    std::set<std::size_t> groups_in_place(written_book::Chapter const& own)
    {
        // A match of words outweighs 333 matches of pictures, which give 999 at most. So the text
        // fixes the alignment, and pictures choose among the places that it leaves.
        constexpr unsigned words = 1000, same_picture = 3, sent_picture = 2, picture = 1;
        std::map<BlockPlace, unsigned> pictures;
        for (auto const& [place, has_lost_caption] : unsent_)
            if (has_picture_groups_ && is_picture(line_up_.block(place)))
                pictures[place] = place_of_picture(place) ? sent_picture : picture;
        std::set<std::pair<BlockPlace, std::size_t>> is_same;
        // A group with words fits its own block alone, while a picture of the copy fits any
        // candidate. is_same is read by reference: it is empty in the first run, and what
        // same_pictures finds counts in the second.
        auto const weight = [&](std::size_t block, std::size_t group) {
            BlockPlace const place { own.file, own.behind_heading + block };
            if (!groups_[group].members.empty())
                return groups_[group].block == place ? words : 0U;
            auto const found = pictures.find(place);
            if (found == pictures.end())
                return 0U;
            return is_same.contains({ place, group }) ? same_picture : found->second;
        };
        auto const find_common = [&] { return common_run(own.end - own.behind_heading, groups_.size(), weight, same_picture, 25'000'000); };
        auto common = find_common();
        if (common)
            is_same = same_pictures(own, *common, pictures);
        if (!is_same.empty())
            common = find_common();
        std::set<std::size_t> in_place;
        if (!common) {
            // Without an alignment the picture groups are dropped and nothing counts as in place.
            // The author's pictures are still in unsent_ then and come back through the walk in
            // of_old_chapter.
            std::erase_if(groups_, [](Group const& group) { return group.members.empty(); });
            has_picture_groups_ = false;
            return {};
        }
        for (auto const& [block, group] : *common) {
            in_place.insert(group);
            // The group gets the author's place, from which of_old_chapter adds the block, and the
            // picture leaves the map, so that the ones left over there are those that found no
            // partner.
            if (groups_[group].members.empty())
                pictures.erase(groups_[group].block = { own.file, own.behind_heading + block });
        }
        // Left over and surely sent means removed or moved: it leaves unsent_, so that it isn't
        // put back, and waits in gone_ for add_picture. One that may not have gone out stays in
        // unsent_ and so in the book.
        for (auto const& [place, weight_of_it] : pictures) {
            if (weight_of_it == sent_picture) {
                unsent_.erase(place);
                gone_.push_back(place);
            }
        }
        return in_place;
    }

    // Where as many came back between two paragraphs as went out, each is the one in its place, whatever a word processor made of it.
    // Only the others are compared: for that they are made as they went out, and that takes a while.
    std::set<std::pair<BlockPlace, std::size_t>> same_pictures(written_book::Chapter const& own, std::vector<CommonItem> const& common, std::map<BlockPlace, unsigned> const& sent)
    {
        std::set<std::pair<BlockPlace, std::size_t>> same;
        std::vector<BlockPlace> unsure;
        std::vector<std::size_t> unsure_in_copy;
        auto next = sent.begin();
        std::size_t group = 0;
        // Takes the pictures of both sides up to the next matched text. Two sent and two back are
        // paired in order; if two were sent and one is back, all three go to the unsure ones.
        auto const add_until = [&](BlockPlace end, std::size_t end_in_copy) {
            std::vector<BlockPlace> here;
            std::vector<std::size_t> in_copy;
            for (; next != sent.end() && next->first < end; ++next)
                here.push_back(next->first);
            for (; group < end_in_copy; ++group)
                if (groups_[group].members.empty())
                    in_copy.push_back(group);
            for (std::size_t at = 0; at < here.size() && here.size() == in_copy.size(); ++at)
                same.emplace(here[at], in_copy[at]);
            if (here.size() == in_copy.size())
                return;
            std::ranges::copy(here, std::back_inserter(unsure));
            std::ranges::copy(in_copy, std::back_inserter(unsure_in_copy));
        };
        for (auto const& [block, one] : common)
            if (!groups_[one].members.empty())
                add_until({ own.file, own.behind_heading + block }, one);
        // The stretch behind the last matched text has no match to close it.
        add_until({ own.file, own.end }, groups_.size());
        // An empty set makes groups_in_place keep its first alignment, as there is nothing that a
        // comparison could settle.
        if (unsure.empty() || unsure_in_copy.empty())
            return {};

        // Compares across stretches too. file is tested first because two empty optionals would be
        // equal.
        for (auto const place : unsure) {
            for (auto const one : unsure_in_copy)
                if (auto const& file = picture_as_sent(place); file && file_in_copy(one) == file)
                    same.emplace(place, one);
        }
        return same;
    }

    // None where it may not have gone out.
    std::optional<Path> place_of_picture(BlockPlace place) const
    {
        // The source counts from the folder of the chapter's file, not from that of the book. A
        // file that is missing, can't be read or has no known format gives none.
        auto const file = files::inside(book_folder_, Path(line_up_.book.files[place.file].name).parent_path() / source_of(line_up_.block(place)));
        auto const bytes = file && files::is_file(*file) ? files::read(*file) : fail("");
        return bytes && (picture_format(*bytes) || (book_pictures::is_made_of_lines(*file) && size_on_screen(*file))) ? std::optional(*file) : std::nullopt;
    }

    std::optional<std::string> const& picture_as_sent(BlockPlace place)
    {
        // The entry is made before the file is looked for, so a picture without one is remembered
        // as well and not tried again. References into the map stay valid when more are added.
        auto const [found, is_new] = as_sent_.try_emplace(place);
        auto const file = is_new ? place_of_picture(place) : std::nullopt;
        if (file) {
            found->second = book_pictures::is_made_of_lines(*file) ? screen::drawn_as_png(*file, book_folder_) : screen::small_copy(*file);
            if (!found->second)
                found->second = files::read(*file).value_or("");
        }
        return found->second;
    }

    std::string source_in_copy(std::size_t group) const { return source_of(line_up_.document.blocks[groups_[group].in_copy]); }

    // The view points into the document's media and is good for as long as the line-up is.
    std::optional<std::string_view> file_in_copy(std::size_t group) const
    {
        auto const file = line_up_.document.media.find(source_in_copy(group));
        return file == line_up_.document.media.end() ? std::nullopt : std::optional<std::string_view>(file->second);
    }

    // One that the editor moved is the author's own; of a new one only the name is known.
    void add_picture(std::size_t group)
    {
        auto const file = file_in_copy(group);
        auto const is_it = [&](BlockPlace place) { return file && picture_as_sent(place) == file; };
        // Looks for a neighbour that stands for the block next to the lost picture: one from block
        // 9 fits if the group before is of 8 or the group behind is of 10. For group 0 the index
        // before it wraps and fails the size test.
        auto const is_beside = [&](BlockPlace place) {
            auto const has = [&](std::size_t other, std::size_t at) { return other < groups_.size() && groups_[other].block == BlockPlace { place.file, at }; };
            return has(group - 1, place.at - 1) || has(group + 1, place.at + 1);
        };
        // Equal bytes are the surer sign, so a neighbour counts only if no lost picture has them.
        auto found = std::ranges::find_if(gone_, is_it);
        if (found == gone_.end())
            found = std::ranges::find_if(gone_, is_beside);
        if (found == gone_.end())
            return blocks_.push_back({ ir::Image { .src = Path(source_in_copy(group)).filename().string() } });
        blocks_.push_back(line_up_.block(*found));
        // Taken out, so that a second picture in the copy can't become the same block again.
        gone_.erase(found);
    }

    // Blocks of which the editor saw no word, and pictures whose captions are gone.
    void find_unsent(written_book::Chapter const& own)
    {
        std::set<BlockPlace> sent, in_copy;
        for (auto const& paragraph : line_up_.sent) {
            if (paragraph.block && paragraph.chapter == chapter_.chapter)
                sent.insert(*paragraph.block);
        }
        // Covers the whole copy and not just this chapter, so a caption that was moved to another
        // chapter doesn't count as gone.
        for (auto const& paragraph : line_up_.copy) {
            if (paragraph.origin && line_up_.sent[*paragraph.origin].block)
                in_copy.insert(*line_up_.sent[*paragraph.origin].block);
        }
        for (BlockPlace place { own.file, own.behind_heading }; place.at < own.end; ++place.at) {
            // A text block whose paragraphs were all deleted was sent and is no picture. It isn't
            // noted here, and so it leaves the book.
            if (!sent.contains(place) || (is_picture(line_up_.block(place)) && !in_copy.contains(place)))
                unsent_.emplace(place, sent.contains(place));
        }
    }

    void add_if_unsent(BlockPlace place)
    {
        auto const found = unsent_.find(place);
        // A place that isn't in unsent_ ends the test before the insertion. Otherwise a block that
        // was merely passed by would be marked as done, and add would leave out its wordless
        // paragraphs.
        if (found == unsent_.end() || !done_.insert(place).second)
            return;
        auto const& block = line_up_.block(place);
        Fillings fillings;
        keep_wordless(block, fillings);
        auto const has_lost_caption = found->second;
        // With a lost caption just the wordless paragraphs go into the block again, so the picture
        // stays and its caption doesn't.
        std::ranges::move(has_lost_caption ? refilled(block, fillings) : ir::Blocks { block }, std::back_inserter(blocks_));
    }

    bool follows_picture(Group const& group) const
    {
        return group.in_copy > 0 && is_picture(line_up_.document.blocks[group.in_copy - 1]);
    }

    // What its style makes of a paragraph: a subheading of some level, or running text, which has level 0. Programs that lose the
    // styles lose those of titles, too.
    std::optional<std::uint8_t> level_in_copy(Group const& group, CopyParagraph const& paragraph) const
    {
        // None means that the copy says nothing about the level, and restyle then leaves the block
        // alone.
        if (!chapter_.chapter || group.is_new() || group.block.at < line_up_.book.chapters[*chapter_.chapter].body)
            return std::nullopt;
        auto const* heading = std::get_if<ir::Heading>(&line_up_.document.blocks[paragraph.block->at].kind);
        if (heading)
            return heading->level > 1 ? std::optional(heading->level) : std::nullopt;
        // Running text counts as a sign only if the chapter's title still has its heading style.
        // Else a program that drops styles would turn the subheadings into paragraphs.
        auto const has_styles = chapter_.title && line_up_.copy[*chapter_.title].written.role == Role::Heading;
        return has_styles && paragraph.written.role == Role::Body ? std::optional<std::uint8_t>(0) : std::nullopt;
    }

    // A word processor gives a paragraph the style of the one above it when that one is cut, or joined to it.
    bool has_style_from_above(CopyParagraph const& paragraph, std::uint8_t level) const
    {
        auto const is_gone = [&](std::size_t place) { return std::ranges::find(line_up_.copy, std::optional(place), &CopyParagraph::origin) == line_up_.copy.end(); };
        // Walks up over sent paragraphs that are missing from the copy and stops at a title or at
        // one that is still there. If a subheading of level 2 was joined to the text below it,
        // that text comes back with level 2, finds it here and stays running text. A new paragraph
        // starts at 0 and finds nothing.
        for (auto above = paragraph.origin.value_or(0); above-- > 0 && !line_up_.sent[above].is_title() && is_gone(above);) {
            auto const* heading = std::get_if<ir::Heading>(&line_up_.block(*line_up_.sent[above].block).kind);
            if ((heading ? heading->level : 0) == level)
                return true;
        }
        return false;
    }

    // An editor makes a subheading of running text, or the other way round.
    // The document has no styles for small subheadings: other programs save those as running text.
    void restyle(ir::Blocks& blocks, Group const& group) const
    {
        constexpr std::uint8_t smallest_with_style = 3;
        // Blocks and members are paired by position, which holds only if there are as many of one
        // as of the other. Several lines that make a single block are therefore not restyled.
        for (std::size_t at = 0; at < blocks.size() && blocks.size() == group.members.size(); ++at) {
            auto const& paragraph = group.members[at].paragraph;
            auto const level = level_in_copy(group, paragraph);
            auto* heading = std::get_if<ir::Heading>(&blocks[at].kind);
            auto* para = std::get_if<ir::Para>(&blocks[at].kind);
            // Running text counts as level 0 on both sides of the comparison.
            if (!level || (heading ? heading->level : 0) == *level || has_style_from_above(paragraph, *level))
                continue;
            // The words are copied into the new block first, as para points into the block that is
            // replaced.
            if (para)
                blocks[at] = { ir::Heading { .level = *level, .c = ir::Inlines(para->c) } };
            else if (heading && *level == 0 && heading->level <= smallest_with_style)
                blocks[at] = { ir::Para { .c = ir::Inlines(heading->c) } };
            else if (heading && *level > 0)
                heading->level = *level;
        }
    }

    void add(Group const& group)
    {
        auto const& block = line_up_.block(group.block);
        // Noted for both ways below, since a block that stands must not be put in again either.
        auto const is_first = done_.insert(group.block).second;
        if (stands(line_up_, group)) {
            ir::Blocks own { block };
            restyle(own, group);
            return blocks_.push_back(std::move(own.front()));
        }

        Fillings fillings;
        // If a block was parted, its first group alone takes the wordless paragraphs, or a picture
        // in it would come twice. A new block keeps them only in a new chapter, as a chapter of
        // the book takes no pictures from the copy.
        auto const has_own_pictures = group.is_new() ? !chapter_.chapter : is_first;
        if (has_own_pictures)
            keep_wordless(block, fillings);
        // A paragraph that came back unchanged is taken as the author wrote it, even if others of
        // its block were edited.
        for (auto const& [number, paragraph] : group.members)
            fillings[number].push_back(paragraph.stands ? with_lead(line_up_.sent[*paragraph.origin].written) : paragraph.words);
        auto blocks = refilled(block, fillings);
        if (!markdown_holds(blocks)) {
            drop_styles(fillings);
            blocks = refilled(block, fillings);
        }
        restyle(blocks, group);
        if (chapter_.chapter)
            drop_pictures(blocks, line_up_.document.media);
        for (auto& one : blocks) // the reader names every heading
            if (auto* heading = std::get_if<ir::Heading>(&one.kind); heading && group.is_new())
                heading->id.clear();
        std::ranges::move(blocks, std::back_inserter(blocks_));
    }

    LineUp const& line_up_;
    Path const& book_folder_; // as it went out
    std::uint8_t title_level_;
    std::size_t number_; // among the copy's chapters
    CopyChapter const& chapter_;
    std::vector<Group> groups_;
    std::map<BlockPlace, bool> unsent_; // and whether it had a caption
    std::set<BlockPlace> done_;
    // False also after a failed alignment; of_old_chapter then goes by follows_picture.
    bool has_picture_groups_ = false;
    std::vector<BlockPlace> gone_; // pictures that the copy hasn't got there
    std::map<BlockPlace, std::optional<std::string>> as_sent_; // those that were compared
    ir::Blocks blocks_;
};

}

// For a kept chapter the title is read from its first block and is empty if that is no heading.
// Otherwise an unchanged title is taken in the author's wording and a changed one in the copy's,
// each with its whitespace collapsed.
std::string title_of(LineUp const& line_up, CopyChapter const& chapter)
{
    if (chapter.kept) {
        auto const* heading = chapter.kept->empty() ? nullptr : std::get_if<ir::Heading>(&chapter.kept->front().kind);
        return heading ? collapse_whitespace(ir::plain_text(heading->c)) : "";
    }
    if (!chapter.title)
        return "";
    auto const& title = line_up.copy[*chapter.title];
    return collapse_whitespace(ir::plain_text(with_lead(title.stands ? line_up.sent[*title.origin].written : title.written)));
}

// The number counts the chapters of the copy, not those of the book. Each call makes its own
// builder, since a builder gives its blocks away.
ir::Blocks blocks_of(LineUp const& line_up, std::size_t chapter, project::Project const& project)
{
    if (auto const& kept = line_up.chapters[chapter].kept)
        return *kept;
    ChapterBuilder builder(line_up, chapter, project);
    return line_up.chapters[chapter].chapter ? builder.of_old_chapter() : builder.of_new_chapter();
}

}
