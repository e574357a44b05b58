/*
 * Turns the differences between a chapter as it was sent and the editor's copy into slots, finds
 * these in the author's chapter, and works out splices that switch a slot to its new or old side.
 * items_of() reduces blocks to keys, slots_of() pairs both copies, and Places::find() fills
 * in_order_ and anywhere_, which forward() and backward() read. Slots point into the item lists,
 * so those must outlive them and the Places made from them. A splice that removes and puts nothing
 * means that nothing is left to do; no value means that the place does not fit.
 */
#include "folvane/versions/suggest/slots.hpp"

#include "base/common_run.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"

#include <algorithm>

namespace folvane::suggest {

namespace {

Result<std::vector<CommonItem>> line_up(std::size_t before, std::size_t now, auto const& weight, std::uint32_t sure)
{
    auto common = common_run(before, now, weight, sure, 100'000'000);
    // Passed on as an error, since an empty run would look like a chapter in which everything was
    // changed.
    if (!common)
        return fail("a chapter has too many paragraphs to be compared with your editor's");
    return *std::move(common);
}

ir::Blocks as_printed(ir::Block const& block, import::typography::Typography typography)
{
    ir::Blocks blocks { block };
    import::typography::apply_to_blocks(blocks, typography);
    return blocks;
}

// An item holds only a position, so it must come with the chapter that it was read from. The
// pointer keeps the whole book alive.
std::shared_ptr<ir::Block const> block_of(Item const& item, ChapterIn const& in)
{
    return { in.book, &in.book->file_of(in.chapter).blocks[item.at] };
}

// The paragraphs of both sides take each other's places in turn. Other blocks that the editor cut or added do not land.
void add_hunk(std::span<Item const> removed, std::span<Item const> added, std::optional<std::size_t> follows, std::vector<Slot>& slots)
{
    // For two removed paragraphs around a scene break and one added, the first is paired with the
    // added one, the break with itself and the second with nothing. Added paragraphs left over get
    // slots without an old side.
    auto next = added.begin();
    auto const next_added = [&]() -> Item const* {
        next = std::find_if(next, added.end(), [](Item const& item) { return !item.passage.empty(); });
        return next == added.end() ? nullptr : &*next++;
    };
    for (auto const& item : removed)
        slots.push_back({ &item, item.passage.empty() ? &item : next_added(), follows });
    while (auto const* item = next_added())
        slots.push_back({ nullptr, item, follows });
}

}

std::vector<Item> items_of(written_book::WrittenBook const& book, std::size_t number, import::typography::Typography typography)
{
    auto const& chapter = book.chapters[number];
    auto const& written = book.file_of(number).blocks;
    auto const passage_of = [](ir::Block const& block) { return collapse_whitespace(ir::plain_text(std::get<ir::Para>(block.kind).c)); };
    std::vector<Item> items;
    for (auto at = chapter.behind_heading; at < chapter.end; ++at) {
        std::string passage;
        if (at >= chapter.body && std::holds_alternative<ir::Para>(written[at].kind)) {
            // The read book has its passages ready in its own typography, counted from the start
            // of the body. For another typography the written block is printed anew.
            passage = typography == book.typography ? passage_of(book.book.sections[number].blocks[at - chapter.body])
                                                    : passage_of(as_printed(written[at], typography).front());
        }
        // Without words the kind of block is the key, so two scene breaks are equal however they
        // are marked.
        auto const key = passage.empty() ? written[at].kind.index() : fnv1a_64(passage);
        items.push_back({ at, std::move(passage), key });
    }
    return items;
}

Result<std::vector<Slot>> slots_of(std::vector<Item> const& was, std::vector<Item> const& now)
{
    // A scene break or a quotation stays where the author has it, so a paragraph that passed one has moved.
    auto const weight = [&](std::size_t one, std::size_t other) { return was[one].key != now[other].key ? 0U : 2U + was[one].passage.empty(); };
    // Equal paragraphs weigh 2 and other equal blocks 3, so where a paragraph and a break have
    // crossed, the break stays in the run.
    auto common = TRY(line_up(was.size(), now.size(), weight, 2));
    // An end mark, so that what follows the last common item becomes a hunk too. The loop must
    // leave before it reads an item there.
    common.push_back({ was.size(), now.size() });

    std::vector<Slot> slots;
    std::optional<std::size_t> follows;
    CommonItem next { 0, 0 };
    // With A B C sent and A X C returned, the pairs are 0-0, 2-2 and the end mark 3-3. The slots
    // are A, then B against X, which follows slot 0, then C.
    for (auto const& [one, other] : common) {
        add_hunk(std::span(was).subspan(next.before, one - next.before), std::span(now).subspan(next.now, other - next.now), follows, slots);
        next = { one + 1, other + 1 };
        if (one == was.size())
            break;
        if (!was[one].passage.empty())
            follows = slots.size();
        slots.push_back({ &was[one], &was[one] });
    }
    return slots;
}

Result<Places> Places::find(std::vector<Slot> const& slots, ChapterIn was, ChapterIn now, ChapterIn mine)
{
    Places places;
    places.slots_ = slots;
    places.was_ = std::move(was);
    places.now_ = std::move(now);
    places.mine_ = std::move(mine);
    // Read in the typography of the copy that was sent, or the keys could not be compared.
    auto const& items = places.items_ = items_of(*places.mine_.book, places.mine_.chapter, places.was_.book->typography);

    // Among equal paragraphs the decisions tell which is which.
    auto const weight = [&](std::size_t slot, std::size_t item) {
        auto const is = [&](Item const* side) { return side && side->key == items[item].key; };
        return is(slots[slot].expected()) ? 4U : 3U * (is(slots[slot].was) || is(slots[slot].now));
    };
    auto const common = TRY(line_up(slots.size(), items.size(), weight, 4));
    places.in_order_.resize(slots.size());
    std::vector<bool> is_known(items.size());
    for (auto const& [slot, item] : common) {
        places.in_order_[slot] = item;
        is_known[item] = true;
    }
    // What the author has moved within the chapter.
    places.anywhere_ = places.in_order_;
    // Only the expected side is accepted out of order, for the other one weighs 3. Marking the
    // item keeps it from serving two slots.
    for (std::size_t slot = 0; slot < slots.size(); ++slot) {
        for (std::size_t item = 0; item < items.size() && !places.anywhere_[slot]; ++item) {
            if (is_known[item] || weight(slot, item) < 4)
                continue;
            places.anywhere_[slot] = item;
            is_known[item] = true;
        }
    }
    return places;
}

std::optional<Splice> Places::forward(std::size_t slot) const
{
    auto const& [was, now, follows, taken] = slots_[slot];
    if (!anywhere_[slot]) {
        // An old paragraph that is missing while strangers stand in its place is taken as
        // rewritten, and the author's words are left alone.
        auto const [first, end] = strangers_at(slot);
        auto const is_rewritten = was && taken != true && first < end;
        if (is_rewritten || !is_followed(slot))
            return std::nullopt;
    }
    return splice(slot, { was, was_ }, { now, now_ });
}

std::optional<Splice> Places::backward(std::size_t slot) const
{
    auto back = splice(slot, { slots_[slot].now, now_ }, { slots_[slot].was, was_ });
    // Only a paragraph that is put back where nothing is removed goes on to have its scene breaks
    // restored.
    if (!back || back->removes || back->puts.empty())
        return back;
    if (is_lost_break(slot - 1, slot + 1))
        back->puts.insert(back->puts.begin(), block_of(*slots_[slot - 1].was, was_));
    if (is_lost_break(slot + 1, slot - 1))
        back->puts.push_back(block_of(*slots_[slot + 1].was, was_));
    return back;
}

// A scene break that is only an empty line needs a paragraph on both sides, and goes when one of them is cut.
// Either slot may lie outside the chapter.
bool Places::is_lost_break(std::size_t slot, std::size_t behind_cut) const
{
    if (slot >= slots_.size() || !slots_[slot].was || in_order_[slot])
        return false;
    auto const* next = behind_cut < slots_.size() ? slots_[behind_cut].expected() : nullptr;
    return *block_of(*slots_[slot].was, was_) == ir::Block { ir::SceneBreak { "blank" } } && (!next || next->passage.empty());
}

std::optional<Splice> Places::splice(std::size_t slot, Version from, Version to) const
{
    Splice splice { { mine_.book, &mine_.book->file_of(mine_.chapter) } };
    auto const* own = anywhere_[slot] ? &items_[*anywhere_[slot]] : nullptr;
    // A slot without an item agrees with a side that has none. If only the target agrees, the
    // change is there already and the splice goes back with just its file.
    auto const says = [&](Version const& side) { return own && side.item ? own->key == side.item->key : !own && !side.item; };
    if (says(to) && !says(from))
        return splice;
    if (!says(from))
        return std::nullopt;

    if (own) { // its notes and styles too must be those that the editor saw
        auto const &mine = *block_of(*own, mine_), &seen = *block_of(*from.item, from.in);
        auto const typography = mine_.book->typography;
        if (mine != seen && !chapter::says_the_same(as_printed(mine, typography), as_printed(seen, typography)))
            return std::nullopt;
    }
    splice.at = own ? own->at : place_for(slot);
    splice.removes = own != nullptr;
    if (to.item)
        splice.puts.push_back(block_of(*to.item, to.in));
    return splice;
}

// The author's items that stand where an empty slot is, and that no slot knows.
std::pair<std::size_t, std::size_t> Places::strangers_at(std::size_t slot) const
{
    auto const is_found = [](std::optional<std::size_t> const& item) { return item.has_value(); };
    auto const here = in_order_.begin() + std::ptrdiff_t(slot);
    // With slot 1 at item 3 and slot 3 at item 6, slot 2 gets 4 and 6, the end not included.
    // Without a found neighbour the range reaches to the chapter's edge.
    auto const before = std::find_if(std::reverse_iterator(here), in_order_.rend(), is_found);
    auto const behind = std::find_if(here, in_order_.end(), is_found);
    return { before == in_order_.rend() ? 0 : **before + 1, behind == in_order_.end() ? items_.size() : **behind };
}

// Behind the slots before it. Those that the author has rewritten are among the strangers.
std::size_t Places::place_for(std::size_t slot) const
{
    auto [item, end] = strangers_at(slot);
    // A rewritten slot before this one uses up one stranger: with items 4 and 5 there and one such
    // slot, the place is before item 5. A slot found elsewhere left nothing here and does not
    // count.
    for (auto before = slot; before-- > 0 && !in_order_[before] && item < end;)
        item += slots_[before].expected() && !anywhere_[before];
    return item < items_.size() ? items_[item].at : mine_.book->chapters[mine_.chapter].end;
}

// A slot that follows no paragraph can go in without this condition.
bool Places::is_followed(std::size_t slot) const { return !slots_[slot].follows || anywhere_[*slots_[slot].follows]; }

}
