#include "folvane/versions/pass/copy/line_up.hpp"

#include "base/hash.hpp"
#include "folvane/versions/pass/copy/links.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <map>

namespace folvane::pass::copy {

namespace {

// ---- The paragraphs of both sides ----

void add_sent(written_book::WrittenBook const& book, std::size_t number, std::vector<SentParagraph>& sent)
{
    auto const& section = book.book.sections[number];
    auto const& chapter = book.chapters[number];
    auto const& written = book.file_of(number).blocks;
    auto const add = [&](ir::Block const* block, std::size_t place, render::docx::Paragraph paragraph, ir::Inlines const* printed) {
        if (auto seen = seen_text(paragraph.lead, printed); !seen.empty())
            sent.push_back({ { block, place, std::move(paragraph), std::move(seen) }, number, printed });
    };
    if (section.title)
        add(nullptr, 0, { Role::Heading, nullptr, nullptr, *section.title }, nullptr);
    for (auto at = chapter.behind_heading; at < chapter.body && section.title; ++at) {
        if (std::holds_alternative<ir::Heading>(written[at].kind))
            add(&written[at], 0, { Role::Heading, &written[at], nullptr, section.subtitle.value_or("") }, nullptr);
    }
    for (auto at = chapter.body; at < chapter.end; ++at) {
        auto paragraphs = render::docx::paragraphs_of(written[at]);
        auto const printed = render::docx::paragraphs_of(section.blocks[at - chapter.body]);
        for (std::size_t place = 0; place < paragraphs.size(); ++place)
            add(&written[at], place, std::move(paragraphs[place]), printed[place].words);
    }
}

std::vector<CopyParagraph> copy_paragraphs(ir::Blocks const& blocks)
{
    std::vector<CopyParagraph> copy;
    for (auto const& block : blocks) {
        auto paragraphs = render::docx::paragraphs_of(block);
        for (std::size_t place = 0; place < paragraphs.size(); ++place) {
            if (auto seen = seen_text(paragraphs[place].lead, paragraphs[place].words); !seen.empty())
                copy.push_back({ { &block, place, std::move(paragraphs[place]), std::move(seen) } });
        }
    }
    return copy;
}

// ---- Whole paragraphs ----

void link_paragraphs(LineUp& line_up)
{
    auto const keys_of = [](auto const& paragraphs) {
        Keys keys;
        for (auto const& paragraph : paragraphs)
            keys.push_back(fnv1a_64(paragraph.seen));
        return keys;
    };
    Links links;
    link(keys_of(line_up.sent), keys_of(line_up.copy), 1, links);
    for (std::size_t at = 0; at < links.size(); ++at) {
        if (!links[at])
            continue;
        line_up.copy[at].origin = links[at];
        line_up.copy[at].sources = { *links[at] };
        line_up.copy[at].stands = true;
    }
}

// ---- The words of the others ----

// One side of the book as a row: the words of each paragraph that is in question, and one item for every paragraph's end.
struct Row {
    std::vector<Words> paragraphs;
    std::vector<Word*> words = {}; // none for an end
    std::vector<std::size_t> ends = {};
    Keys keys = {};

    void close(std::uint64_t key_of_ends)
    {
        for (std::size_t number = 0; number < paragraphs.size(); ++number) {
            for (auto& word : paragraphs[number]) {
                word.paragraph = number;
                words.push_back(&word);
                keys.push_back(fnv1a_64(word.seen));
            }
            ends.push_back(words.size());
            words.push_back(nullptr);
            keys.push_back(key_of_ends);
        }
    }
};

std::size_t letters_in(Words const& words, auto const& counts)
{
    std::size_t letters = 0;
    for (auto const& word : words)
        letters += counts(word) ? word.seen.size() : 0;
    return letters;
}

// A new paragraph shares a "the" or a comma with any that was cut near it.
void unlink_chance(Words& words)
{
    constexpr std::size_t sure_run = 4;
    if (letters_in(words, std::mem_fn(&Word::source)) * 5 >= letters_in(words, [](Word const&) { return true; }) * 2)
        return;
    for (std::size_t first = 0, end = 0; first < words.size(); first = end) {
        for (end = first + 1; end < words.size() && words[end - 1].source && words[end - 1].source + 1 == words[end].source;)
            ++end;
        for (auto at = first; at < end && end - first < sure_run; ++at) {
            if (words[at].source && !words[at].source->note)
                words[at].source = nullptr;
        }
    }
}

// The editor can't cut a picture within a paragraph by cutting the word beside it.
void hand_pictures_on(Words& words)
{
    styled_text::Pieces homeless;
    Word* last = nullptr;
    for (auto& word : words) {
        if (word.kind == Word::Kind::InNote)
            continue;
        if (word.is_taken) {
            word.before.insert(word.before.begin(), homeless.begin(), homeless.end());
            homeless.clear();
            last = &word;
            continue;
        }
        for (auto const* pieces : { &word.before, &word.pieces, &word.behind })
            add_pictures(*pieces, homeless);
    }
    if (last)
        last->behind.insert(last->behind.end(), homeless.begin(), homeless.end());
}

// The reader parts a paragraph at two line breaks, and an editor may part one within a note.
bool goes_on(Words const& words, Words const& next)
{
    auto const* last = words.empty() ? nullptr : words.back().source;
    auto const* first = next.empty() ? nullptr : next.front().source;
    if (!last || !first)
        return false;
    auto const breaks = std::ranges::count(first->before, styled_text::Piece::Kind::Break, &styled_text::Piece::kind);
    return (last->note && last->note == first->note) || (last + 1 == first && breaks > 1);
}

void find_origin(CopyParagraph& paragraph, Words const& words)
{
    std::map<std::size_t, std::size_t> letters;
    for (auto const& word : words) {
        if (word.source)
            letters[word.source->paragraph] += word.source->note ? 0 : word.seen.size();
    }
    for (auto const& [source, count] : letters) {
        paragraph.sources.push_back(source);
        if (!paragraph.origin || count > letters[*paragraph.origin])
            paragraph.origin = source;
    }
}

class WordLineUp {
public:
    explicit WordLineUp(LineUp& line_up)
        : line_up_(line_up)
        , sent_ { std::vector<Words>(line_up.sent.size()) }
        , copy_ { std::vector<Words>(line_up.copy.size()) }
    {
        cut_into_words();
        link_words();
    }

    void reword()
    {
        std::vector<Word const*> notes;
        for (auto const* word : sent_.words) {
            if (word && word->kind == Word::Kind::NoteOpens)
                notes.push_back(word);
        }
        std::vector<CopyParagraph> whole;
        for (std::size_t at = 0; at < line_up_.copy.size(); ++at) {
            auto& paragraph = whole.emplace_back(std::move(line_up_.copy[at]));
            auto& words = copy_.paragraphs[at];
            for (; at + 1 < line_up_.copy.size() && goes_on(words, copy_.paragraphs[at + 1]); ++at) {
                copy_.paragraphs[at + 1].front().is_spaced = true;
                std::ranges::move(copy_.paragraphs[at + 1], std::back_inserter(words));
            }
            if (paragraph.stands)
                continue;
            find_origin(paragraph, words);
            paragraph.words = reworded(words, notes);
        }
        line_up_.copy = std::move(whole);
    }

private:
    void cut_into_words()
    {
        std::vector<bool> stands(line_up_.sent.size());
        for (std::size_t at = 0; at < line_up_.copy.size(); ++at) {
            auto const& paragraph = line_up_.copy[at];
            if (paragraph.stands)
                stands[*paragraph.origin] = true;
            else
                copy_.paragraphs[at] = words_of(paragraph.written.lead, paragraph.written.words, paragraph.written.words);
        }
        for (std::size_t at = 0; at < stands.size(); ++at) {
            auto const& paragraph = line_up_.sent[at];
            if (!stands[at] && !paragraph.is_title() && paragraph.written.role != Role::SceneBreak)
                sent_.paragraphs[at] = words_of(paragraph.written.lead, paragraph.written.words, paragraph.printed);
        }
        sent_.close(0);
        copy_.close(1);
    }

    void link_words()
    {
        Links links(copy_.words.size());
        for (std::size_t at = 0; at < line_up_.copy.size(); ++at) {
            if (line_up_.copy[at].stands)
                links[copy_.ends[at]] = sent_.ends[*line_up_.copy[at].origin];
        }
        link(sent_.keys, copy_.keys, 4, links);
        for (std::size_t at = 0; at < links.size(); ++at) {
            if (copy_.words[at] && links[at])
                copy_.words[at]->source = sent_.words[*links[at]];
        }
        std::ranges::for_each(copy_.paragraphs, unlink_chance);
        for (auto const* word : copy_.words) {
            if (word && word->source)
                word->source->is_taken = true;
        }
        std::ranges::for_each(sent_.paragraphs, hand_pictures_on);
    }

    LineUp& line_up_;
    Row sent_, copy_;
};

// ---- Paragraphs of which no word is left ----

bool may_come_back_as(Role sent, Role role)
{
    constexpr Role unmarked[]
        = { Role::VerseLine, Role::Caption, Role::CodeLine, Role::TableCaption, Role::Written, Role::Aligned, Role::Aside };
    return sent == role || (role == Role::Body && std::ranges::find(unmarked, sent) != std::end(unmarked));
}

// A new paragraph in the very place of one that is gone is that one, written anew.
void link_by_place(LineUp& line_up)
{
    std::vector<bool> is_there(line_up.sent.size());
    for (auto const& paragraph : line_up.copy) {
        for (auto const source : paragraph.sources)
            is_there[source] = true;
    }
    std::optional<std::size_t> next = 0;
    for (auto& paragraph : line_up.copy) {
        auto const* gone = next && *next < is_there.size() && !is_there[*next] ? &line_up.sent[*next] : nullptr;
        if (!paragraph.origin && gone && !gone->is_title() && !paragraph.is_heading_of_level_1()
            && may_come_back_as(gone->written.role, paragraph.written.role)) {
            paragraph.origin = next;
            paragraph.sources = { *next };
            is_there[*next] = true;
        }
        next = paragraph.origin ? std::optional(paragraph.sources.back() + 1) : std::nullopt;
    }
}

}

bool Paragraph::is_heading_of_level_1() const
{
    auto const* heading = block ? std::get_if<ir::Heading>(&block->kind) : nullptr;
    return heading && heading->level == 1;
}

LineUp line_up(written_book::WrittenBook const& book, import::docx::ImportedDocument const& document)
{
    LineUp line_up { book, document };
    for (std::size_t chapter = 0; chapter < book.chapters.size(); ++chapter)
        add_sent(book, chapter, line_up.sent);
    line_up.copy = copy_paragraphs(document.blocks);
    link_paragraphs(line_up);
    WordLineUp(line_up).reword();
    link_by_place(line_up);
    line_up.chapters = chapters_of(line_up);
    return line_up;
}

}
