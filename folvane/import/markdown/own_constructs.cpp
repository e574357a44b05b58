/*
 * Finds verse, divisions between ":::" lines, captions, names, widths and plates in blocks that
 * have already been read. find_own_constructs runs the steps in a fixed order: paragraphs become
 * verse, fence lines gather blocks into divisions, and then a caption or marker is taken in by the
 * block before it. take_caption, take_width and take_marker decide that last step: they change the
 * block and return true, or leave it as it was and return false. Source lines and note labels move
 * along with the blocks.
 */
#include "folvane/import/markdown/own_constructs.hpp"

#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <iterator>
#include <utility>

namespace folvane::import::markdown {

namespace {

constexpr std::string_view fence = ":::";

ir::Para* paragraph_of(WalkedBlock& block) { return std::get_if<ir::Para>(&block.block.kind); }

void append(std::vector<std::string>& labels, std::vector<std::string>& more) { std::ranges::move(more, std::back_inserter(labels)); }

// ---- Divisions ----

struct Division {
    std::string name;
    std::optional<ir::Inlines> title;
    std::vector<std::string> title_notes;
    Lines lines;
    std::vector<WalkedBlock> blocks = {};
};

// Reads "::: aside The Storm" as the name "aside" and the title "The Storm". The title is cut from
// the runs and not from the plain text, so its styles and notes stay.
Division opened_by(WalkedBlock& fence_line)
{
    auto const& inlines = paragraph_of(fence_line)->c;
    auto text = ir::plain_text(inlines);
    auto words = words_of(trim(text).substr(fence.size()));
    auto name = words.empty() ? std::string_view() : words.front();
    auto behind_fence = after_prefix(inlines, fence);
    auto title = behind_fence ? after_prefix(*behind_fence, name) : std::nullopt;
    auto& notes = fence_line.notes;
    // Relies on labels in reading order: those of the title come last, and the ones before them
    // are dropped. Without a title all of them go.
    notes.erase(notes.begin(), notes.end() - static_cast<std::ptrdiff_t>(title ? count_notes(*title) : 0));
    return { lower_case(name), std::move(title), std::move(notes), fence_line.source.lines };
}

// Reads the paragraph without a check, so is_fence_line may be set only on blocks that hold one.
bool is_closing_fence(WalkedBlock& block) { return block.is_fence_line && trim(ir::plain_text(paragraph_of(block)->c)) == fence; }

// The words of a block that was written as a paragraph, whatever it has been taken for.
std::optional<ir::Inlines> take_message(WalkedBlock& block)
{
    // find_verse leaves the typed runs here, so a message line that was taken for verse can still
    // be said.
    if (block.paragraph)
        return std::move(block.paragraph);
    auto paragraph = paragraph_of(block);
    return paragraph ? std::optional(std::move(paragraph->c)) : std::nullopt;
}

// A list or a table cannot be said. It parts the conversation in two and stands between them.
std::vector<SourcedBlock> conversation(Division division)
{
    std::vector<SourcedBlock> found;
    auto messages = [&]() -> SourcedBlock& {
        if (found.empty() || !std::holds_alternative<ir::Messages>(found.back().block.kind))
            found.push_back({ { ir::Messages {} }, { division.lines } });
        return found.back();
    };
    // A scene break of the style "blank" is passed over and doesn't part the messages around it.
    for (auto& block : division.blocks) {
        if (auto message = take_message(block)) {
            auto& said = messages();
            std::get<ir::Messages>(said.block.kind).items.push_back(split_message_line(std::move(*message)));
            said.source.parts.push_back(std::move(block.source));
            append(said.notes, block.notes);
        } else if (auto scene_break = std::get_if<ir::SceneBreak>(&block.block.kind); !scene_break || scene_break->style != "blank")
            found.push_back({ std::move(block.block), { division.lines }, std::move(block.notes) });
    }
    // A division with nothing to show still gives one empty conversation.
    if (found.empty())
        messages();
    return found;
}

std::vector<SourcedBlock> division_blocks(Division division)
{
    if (division.name == "messages")
        return conversation(std::move(division));

    ir::Blocks blocks;
    Source source { division.lines };
    std::vector<std::string> notes;
    auto name = division.name == "centre" ? "center" : division.name;
    auto is_aligned = name == "left" || name == "center" || name == "right";
    // Names that are not known here make an aside, the one kind that keeps a title. For the others
    // the title is dropped, and its notes with it.
    auto has_title = !is_aligned && name != "written";
    if (has_title)
        notes = std::move(division.title_notes);
    for (auto& block : division.blocks) {
        // Inside a division a picture takes widths, but no names or plates.
        take_markers(block, take_width);
        append(blocks, source.parts, std::move(block.block), std::move(block.source));
        append(notes, block.notes);
    }
    ir::Block made;
    if (is_aligned)
        made.kind = ir::Aligned { std::move(name), std::move(blocks) };
    else if (!has_title)
        made.kind = ir::Written { std::move(blocks) };
    else
        made.kind = ir::Aside { std::move(name), std::move(division.title), std::move(blocks) };
    return { { std::move(made), std::move(source), std::move(notes) } };
}

// Divisions do not nest: the first closing line ends the one that is open, and a further opening line is text.
std::vector<SourcedBlock> close_divisions(std::vector<WalkedBlock> blocks)
{
    std::vector<SourcedBlock> found;
    std::optional<Division> open;
    auto close = [&] { std::ranges::move(division_blocks(*std::exchange(open, {})), std::back_inserter(found)); };
    for (auto& block : blocks) {
        // Comes before the block is sorted, so that the closing line counts as part of the
        // division too.
        if (open)
            open->lines.end = std::max(open->lines.end, block.source.lines.end);
        // With no division open, a closing line reaches the last branch and stays a paragraph.
        if (!open && block.is_fence_line && !is_closing_fence(block))
            open = opened_by(block);
        else if (open && is_closing_fence(block))
            close();
        else if (open)
            open->blocks.push_back(std::move(block));
        else {
            take_markers(block, take_marker);
            found.push_back({ std::move(block.block), std::move(block.source), std::move(block.notes) });
        }
    }
    // A division that is never closed reaches to the end of the document's blocks.
    if (open)
        close();
    return found;
}

// ---- Verse, captions, names and plates ----

void find_verse(std::vector<WalkedBlock>& blocks)
{
    for (auto& block : blocks) {
        auto paragraph = block.has_literal_bar ? nullptr : paragraph_of(block);
        if (auto verse = paragraph ? verse_of(*paragraph) : std::nullopt) {
            // verse_of made copies, so the runs can be moved out. This must happen before kind is
            // replaced, which destroys the paragraph.
            block.paragraph = std::move(paragraph->c);
            block.block.kind = std::move(*verse);
        }
    }
}

// Lets the block before each paragraph take it in.
void join_to_block_before(std::vector<SourcedBlock>& blocks, TakeParagraph take)
{
    std::vector<SourcedBlock> kept;
    kept.reserve(blocks.size());
    for (auto& block : blocks) {
        auto paragraph = std::get_if<ir::Para>(&block.block.kind);
        // The last kept block stays in reach after it has taken a paragraph, so "{width=40%}" and
        // "{#harbour}" in a row both go to the same picture.
        if (!paragraph || kept.empty() || !take(kept.back().block, *paragraph)) {
            kept.push_back(std::move(block));
            continue;
        }
        kept.back().source.lines.end = block.source.lines.end;
        append(kept.back().notes, block.notes);
    }
    blocks = std::move(kept);
}

bool is_name(std::string_view text)
{
    auto characters = characters_of(text);
    return !text.empty() && std::ranges::all_of(characters, [](char32_t character) { return is_letter_or_digit(character) || std::u32string_view(U"-_:").contains(character); });
}

// The first name stands. A second one is refused, and join_to_block_before then keeps its
// paragraph.
bool set_once(std::optional<std::string>& name, std::string_view new_name)
{
    if (name)
        return false;
    name = new_name;
    return true;
}

}

std::vector<SourcedBlock> find_own_constructs(std::vector<WalkedBlock> walked)
{
    // A ">" alone shows nothing, and parts no table from its name.
    std::erase_if(walked, [](WalkedBlock const& block) {
        auto const* quote = std::get_if<ir::BlockQuote>(&block.block.kind);
        return quote && quote->blocks.empty() && !quote->attribution;
    });
    // Must run before close_divisions, which does not pass has_literal_bar on.
    find_verse(walked);
    auto blocks = close_divisions(std::move(walked));
    // Captions go first, so that a marker written under a caption then stands next to its table.
    join_to_block_before(blocks, take_caption);
    join_to_block_before(blocks, take_marker);
    return blocks;
}

// Wraps each marker in a paragraph, so that it is treated like one typed below the picture. The
// answer isn't used: a marker that doesn't fit has no effect.
void take_markers(WalkedBlock& picture, TakeParagraph take)
{
    for (auto const& marker : picture.markers)
        take(picture.block, { .c = { { ir::Str { marker } } } });
}

// Keeps blocks and parts equally long, one source for each block. A width taken in by the picture
// before adds neither, and only stretches that picture's lines.
void append(ir::Blocks& blocks, std::vector<Source>& parts, ir::Block block, Source source)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    if (paragraph && !blocks.empty() && take_width(blocks.back(), *paragraph)) {
        parts.back().lines.end = source.lines.end;
        return;
    }
    blocks.push_back(std::move(block));
    parts.push_back(std::move(source));
}

// The runs are split at the breaks, and one line without a bar in front makes the whole no verse.
// "| Home" gives "Home", "|   far" keeps two of its blanks, and a lone "|" gives an empty line.
std::optional<ir::Verse> verse_of(ir::Para const& paragraph)
{
    auto begins_with_bar = [](ir::Inlines const& line) {
        auto first = line.empty() ? nullptr : std::get_if<ir::Str>(&line.front().kind);
        return first && trim_start(first->v).starts_with('|');
    };
    if (!begins_with_bar(paragraph.c))
        return {};
    ir::Verse verse { { {} } };
    for (auto const& run : paragraph.c) {
        if (std::holds_alternative<ir::Break>(run.kind))
            verse.lines.emplace_back();
        else
            verse.lines.back().push_back(run);
    }
    if (!std::ranges::all_of(verse.lines, begins_with_bar))
        return {};
    for (auto& line : verse.lines) {
        auto& words = std::get<ir::Str>(line.front().kind).v;
        auto text = trim_start(words);
        // The new string is made before the assignment, because text is a view into words.
        words = std::string(text.substr(text.starts_with("| ") ? 2 : 1));
        if (words.empty())
            line.erase(line.begin());
    }
    return verse;
}

bool take_caption(ir::Block& before, ir::Para const& paragraph)
{
    auto table = std::get_if<ir::Table>(&before.kind);
    if (!table || table->caption)
        return false;
    table->caption = after_prefix(paragraph.c, "Table:");
    return table->caption.has_value();
}

// "{width=40%}"
static std::optional<std::uint32_t> width_of(std::string_view marker)
{
    constexpr std::string_view start = "{width=", end = "%}";
    if (!marker.starts_with(start) || !marker.ends_with(end) || marker.size() < start.size() + end.size())
        return std::nullopt;
    // "{width=40%}" has 11 bytes, so 11 - 7 - 2 = 2 of them are the number, 40. Zero and anything
    // above 100 are refused.
    auto const percent = read_unsigned(marker.substr(start.size(), marker.size() - start.size() - end.size()));
    return percent && *percent >= 1 && *percent <= 100 ? std::optional(static_cast<std::uint32_t>(*percent)) : std::nullopt;
}

bool take_width(ir::Block& before, ir::Para const& paragraph)
{
    auto* image = std::get_if<ir::Image>(&before.kind);
    // A paragraph that is taken in disappears, so one that holds a picture or a note is refused.
    if (!image || image->width || holds_picture_or_note(paragraph.c))
        return false;
    auto const typed = ir::plain_text(paragraph.c);
    image->width = width_of(trim(typed));
    return image->width.has_value();
}

// "![The harbour](harbour.jpg)[^1]"
static std::optional<ir::Block> figure_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    auto const* picture = paragraph && !paragraph->c.empty() ? std::get_if<ir::InlineImage>(&paragraph->c.front().kind) : nullptr;
    auto const is_note = [](ir::Inline const& run) { return std::holds_alternative<ir::Note>(run.kind); };
    // A picture alone passes, as all_of is true for nothing. Words behind it leave the paragraph
    // as it is.
    if (!picture || !std::all_of(paragraph->c.begin() + 1, paragraph->c.end(), is_note))
        return {};
    auto caption = paragraph->c;
    caption.front() = { ir::Str { picture->alt } };
    return { { ir::Image { .src = picture->src, .alt = picture->alt, .caption = std::move(caption) } } };
}

// A paragraph with just a picture is tried as a figure on the side, and replaces the block only if
// the figure takes the marker; otherwise it stays within the text. The inner call gets an
// ir::Image, so it goes no deeper.
bool take_marker(ir::Block& before, ir::Para const& paragraph)
{
    if (auto figure = figure_of(before)) {
        auto const is_marked = take_marker(*figure, paragraph);
        if (is_marked)
            before = *std::move(figure);
        return is_marked;
    }
    if (take_width(before, paragraph))
        return true;
    auto table = std::get_if<ir::Table>(&before.kind);
    auto image = std::get_if<ir::Image>(&before.kind);
    auto plate = std::get_if<ir::Plate>(&before.kind);
    if ((!table && !image && !plate) || holds_picture_or_note(paragraph.c))
        return false;
    auto typed = ir::plain_text(paragraph.c);
    auto marker = trim(typed);
    if (image && marker == "{.plate}") {
        // The plate is built from the image's parts before the assignment destroys that image.
        before.kind = ir::Plate { std::move(image->src), std::move(image->alt), std::move(image->caption), std::move(image->label) };
        return true;
    }
    // In "{#harbour}", 10 bytes long, the 10 - 3 = 7 from the third on are the name. The first two
    // tests ensure at least 3 bytes, so the length cannot wrap below zero.
    if (!marker.starts_with("{#") || !marker.ends_with('}') || !is_name(marker.substr(2, marker.size() - 3)))
        return false;
    return set_once(table ? table->id : plate ? plate->label
                                              : image->label,
        marker.substr(2, marker.size() - 3));
}

namespace {

// "**Mr. Smith:** Thank you." In bold letters anything before a colon is a name.
std::optional<ir::Message> said_by_bold_name(ir::Inlines& inlines)
{
    auto const* bold = inlines.empty() ? nullptr : std::get_if<ir::Strong>(&inlines.front().kind);
    auto const* name = bold && bold->c.size() == 1 ? std::get_if<ir::Str>(&bold->c.front().kind) : nullptr;
    // The first colon must also be the last character. The size is tested before that, since in an
    // empty string both sides would be npos.
    if (!name || name->v.size() < 2 || name->v.find(':') != name->v.size() - 1)
        return {};
    // Copies the name before the erase destroys its run. Until here inlines is unchanged, so
    // split_message_line can go on with it after a refusal.
    ir::Message message { name->v.substr(0, name->v.size() - 1), {} };
    inlines.erase(inlines.begin());
    if (auto* words = inlines.empty() ? nullptr : std::get_if<ir::Str>(&inlines.front().kind); words && words->v.starts_with(' ')) {
        words->v.erase(0, 1);
        if (words->v.empty())
            inlines.erase(inlines.begin());
    }
    message.c = std::move(inlines);
    return message;
}

}

// "Anna: Hello" gives the speaker "Anna" and the words "Hello". Without bold letters a speaker has
// at most 32 characters and 3 words and none of the marks listed below, so in a plain "Mr. Smith:
// Hello" the full stop leaves the whole line as words without a speaker.
ir::Message split_message_line(ir::Inlines inlines)
{
    if (auto message = said_by_bold_name(inlines))
        return std::move(*message);
    constexpr std::size_t longest_speaker = 32, most_words = 3;
    auto first = inlines.empty() ? nullptr : std::get_if<ir::Str>(&inlines.front().kind);
    auto colon = first ? first->v.find(": ") : std::string::npos;
    if (colon == std::string::npos)
        return { {}, std::move(inlines) };
    auto speaker = first->v.substr(0, colon);
    auto length = character_count(speaker);
    if (length == 0 || length > longest_speaker || words_of(speaker).size() > most_words || speaker.find_first_of("!,.;?:") != speaker.npos)
        return { {}, std::move(inlines) };
    first->v.erase(0, colon + 2);
    if (first->v.empty())
        inlines.erase(inlines.begin());
    return { std::move(speaker), std::move(inlines) };
}

// Looks for the prefix in the plain text, then cuts as many bytes from the runs. For "Table:
// Ships" and "Table:" the text has 12 bytes and the rest 5, so 7 are cut, even if they are spread
// over several runs. Without the prefix, or with nothing behind it, there is no result.
std::optional<ir::Inlines> after_prefix(ir::Inlines const& inlines, std::string_view prefix)
{
    auto text = ir::plain_text(inlines);
    auto head = trim_start(text);
    if (!head.starts_with(prefix))
        return {};
    auto rest = trim_start(head.substr(prefix.size()));
    auto cut = text.size() - rest.size(); // bytes that stand before the rest, at the start of the run

    ir::Inlines kept;
    for (auto const& run : inlines) {
        auto words = std::get_if<ir::Str>(&run.kind);
        // A run that isn't plain words is kept whole and ends the cutting, also when bytes are
        // left to cut.
        if (cut == 0 || !words) {
            kept.push_back(run);
            cut = 0;
        } else if (words->v.size() > cut)
            kept.push_back({ ir::Str { words->v.substr(std::exchange(cut, 0)) } });
        else
            cut -= words->v.size();
    }
    return kept.empty() ? std::nullopt : std::optional(std::move(kept));
}

}
