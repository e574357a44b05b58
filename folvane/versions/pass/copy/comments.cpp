// The comments of a copy join the conversations. Many of them went out with the document, and must not come back as new.
#include "base/text.hpp"
#include "folvane/versions/pass/carried.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/copy/words.hpp"

#include <algorithm>
#include <set>

namespace folvane::pass::copy {

namespace {

using import::docx::ImportedComment;

// ---- Where a comment stands ----

struct Place {
    std::optional<std::size_t> paragraph = {}; // of the copy; none on a picture, or in a paragraph that was cut
    std::string chapter = {};
};

// The reader tells the words of a comment's paragraph, and the heading above it. Comments come in the order of the text.
std::vector<Place> places_of(LineUp const& line_up, std::vector<ImportedComment> const& comments)
{
    Texts chapters(line_up.copy.size()), headings;
    for (auto const& chapter : line_up.chapters) {
        auto const name = chapter.chapter ? line_up.book.name_of(*chapter.chapter) : title_of(line_up, chapter);
        for (auto const paragraph : chapter.paragraphs)
            chapters[paragraph] = name;
        if (chapter.title)
            chapters[*chapter.title] = name;
    }
    for (std::string heading; auto const& paragraph : line_up.copy)
        headings.push_back(heading = paragraph.is_heading_of_level_1 ? paragraph.seen : heading);

    std::vector<Place> places;
    std::size_t last = 0;
    for (auto const& comment : comments) {
        auto const passage = seen_text(comment.passage, nullptr), heading = seen_text(comment.chapter, nullptr);
        auto const find = [&](auto const& fits) {
            auto at = last;
            while (at < headings.size() && !fits(at))
                ++at;
            return at;
        };
        auto at = find([&](std::size_t at) { return line_up.copy[at].seen == passage && headings[at] == heading; });
        if (at == headings.size())
            at = find([&](std::size_t at) { return line_up.copy[at].seen == passage; });
        if (at < headings.size()) {
            places.push_back({ at, chapters[at] });
            last = at;
            continue;
        }
        at = find([&](std::size_t at) { return headings[at] == heading; });
        places.push_back({ std::nullopt, at < headings.size() ? chapters[at] : comment.chapter });
    }
    return places;
}

// The book knows a paragraph by its running text.
std::string without_notes(std::string text, LineUp const& line_up, std::optional<std::size_t> place)
{
    ir::Inlines words;
    if (place) {
        auto const& paragraph = line_up.copy[*place];
        auto const* printed = paragraph.stands ? line_up.sent[*paragraph.origin].printed : &paragraph.words;
        words = printed ? *printed : ir::Inlines {};
    }
    ir::Blocks printed { { ir::Para { .c = std::move(words) } } };
    import::typography::apply_to_blocks(printed, line_up.book.typography);
    ir::visit_inlines(std::as_const(printed), [&](ir::Inline const& run) {
        if (std::holds_alternative<ir::Note>(run.kind))
            text = replace_all(text, " " + collapse_whitespace(render::docx::written_text({ run }, line_up.references)), "");
    });
    return text;
}

// ---- Conversations ----

bool has_same_words(std::string_view one, std::string_view other) { return seen_text(one, nullptr) == seen_text(other, nullptr); }

std::string id_for(ImportedComment const& comment, Place const& place) { return id_of({ place.chapter, comment.about, comment.text }); }

class Conversations {
public:
    Conversations(std::vector<Pass>& records, LineUp const& line_up)
        : records_(records)
        , line_up_(line_up)
    {
        std::vector<render::docx::DocxQuery> queries;
        for (std::size_t record = 0; record < records.size(); ++record) {
            for (std::size_t query = 0; query < records[record].queries.size(); ++query) {
                known_.push_back({ record, query });
                queries.push_back(place_of(records[record].queries[query], line_up.book.typography));
            }
        }
        anchors_ = render::docx::anchors_of(line_up.book.book.sections, queries);
    }

    std::string editor; // of the first comment that did not go out

    void open_thread(ImportedComment const& comment, Place const& place)
    {
        auto thread = thread_of_earlier_copy(comment, place);
        auto const is_theirs = thread || !(thread = thread_that_went_out(comment, place));
        if (!thread)
            thread = add_query(comment, place);
        if (is_theirs) {
            name_editor(comment);
            is_met_.insert(thread->query);
            auto& query = query_of(*thread);
            query.about = without_notes(comment.about, line_up_, place.paragraph);
            query.passage = without_notes(comment.passage, line_up_, place.paragraph);
        }
        if (!comment.para_id.empty())
            threads_.emplace(comment.para_id, *thread);
    }

    void reply(ImportedComment const& comment, Place const& place)
    {
        auto const found = threads_.find(comment.thread);
        if (found == threads_.end())
            return open_thread(comment, place);
        auto& thread = found->second;
        auto& query = query_of(thread);
        if (auto const known = turn_of(query, comment.text)) {
            thread.last_turn = std::max(thread.last_turn, *known);
            return;
        }
        // Word writes local time and calls it UTC: so a time never puts a reply before what it follows in the copy.
        auto at = std::min(thread.last_turn + 1, query.messages.size());
        while (at < query.messages.size() && (comment.date.empty() || query.messages[at].at <= comment.date))
            ++at;
        auto const author = trim(line_up_.book.book.meta.author);
        auto const is_mine = !author.empty() && equals_ignoring_ascii_case(author, trim(comment.author));
        query.messages.insert(query.messages.begin() + std::ptrdiff_t(at),
            { .who = comment.author, .mine = is_mine, .at = comment.date, .text = comment.text, .sent = true });
        thread.last_turn = at;
        if (!is_mine) {
            query.dismissed = false;
            name_editor(comment);
        }
    }

private:
    struct Thread {
        std::size_t record, query;
        std::size_t last_turn = 0; // of those that the copy has shown so far
    };

    Query& query_of(Thread const& thread) const { return records_[thread.record].queries[thread.query]; }
    void name_editor(ImportedComment const& comment) { editor = editor.empty() ? std::string(trim(comment.author)) : editor; }

    static std::optional<std::size_t> turn_of(Query const& query, std::string_view text)
    {
        auto const found = std::ranges::find_if(query.messages, [&](Message const& turn) { return has_same_words(turn.text, text); });
        return found == query.messages.end() ? std::nullopt : std::optional(static_cast<std::size_t>(found - query.messages.begin()));
    }

    // Whether a conversation that went out at the anchor may come back at a paragraph of the copy.
    bool is_at(render::docx::Anchor const& anchor, std::size_t place) const
    {
        auto const& chapter = line_up_.book.chapters[anchor.section];
        auto const is_anchor = [&](SentParagraph const& one) {
            return anchor.block ? one.block == BlockPlace { chapter.file, chapter.body + *anchor.block } : one.chapter == anchor.section;
        };
        auto const sent = std::ranges::find_if(line_up_.sent, is_anchor);
        if (sent == line_up_.sent.end())
            return false;
        auto const& paragraph = line_up_.copy[place];
        auto const is_its_title = [&](CopyChapter const& one) { return one.chapter == anchor.section && one.title == place; };
        auto const is_source
            = std::ranges::find(paragraph.sources, static_cast<std::size_t>(sent - line_up_.sent.begin())) != paragraph.sources.end();
        return is_source || sent->seen == paragraph.seen || (!anchor.block && std::ranges::any_of(line_up_.chapters, is_its_title));
    }

    // By its id; or, where the words around it have changed since, by who wrote it, when and what.
    std::optional<Thread> thread_of_earlier_copy(ImportedComment const& comment, Place const& place) const
    {
        auto const& queries = records_.front().queries;
        std::optional<Thread> known;
        for (std::size_t at = 0; at < queries.size(); ++at) {
            auto const& query = queries[at];
            if (is_met_.contains(at) || query.is_note() || query.author != comment.author || !has_same_words(query.text, comment.text))
                continue;
            if (query.id == id_for(comment, place))
                return Thread { 0, at };
            auto const is_same = comment.date.empty() ? proposals::is_reworded(query.passage, comment.passage) : query.raised == comment.date;
            if (is_same && !known)
                known = Thread { 0, at };
        }
        return known;
    }

    std::optional<Thread> thread_that_went_out(ImportedComment const& comment, Place const& place) const
    {
        auto const words = std::string_view(comment.text).substr(comment.text.starts_with(still_open) ? still_open.size() : 0);
        for (std::size_t at = 0; at < known_.size(); ++at) {
            auto const turn = turn_of(query_of(known_[at]), words);
            if (turn && (!place.paragraph || is_at(anchors_[at], *place.paragraph)))
                return Thread { known_[at].record, known_[at].query, *turn };
        }
        return std::nullopt;
    }

    Thread add_query(ImportedComment const& comment, Place const& place)
    {
        auto& queries = records_.front().queries;
        auto const id = id_for(comment, place);
        auto const at = static_cast<std::size_t>(std::ranges::find(queries, id, &Query::id) - queries.begin());
        if (at == queries.size()) {
            queries.push_back({
                .id = id,
                .author = comment.author,
                .raised = comment.date,
                .chapter = place.chapter,
                .about = without_notes(comment.about, line_up_, place.paragraph),
                .text = comment.text,
                .messages = { { .who = comment.author, .at = comment.date, .text = comment.text, .sent = true } },
            });
        }
        return { 0, at };
    }

    std::vector<Pass>& records_;
    LineUp const& line_up_;
    std::vector<Thread> known_; // before this copy
    std::vector<render::docx::Anchor> anchors_; // of those
    std::set<std::size_t> is_met_; // the queries of the first record that this copy's own comments have
    std::map<std::string, Thread> threads_; // by the id of the comment that opens it
};

}

std::string bring_in(std::vector<Pass>& records, LineUp const& line_up)
{
    auto const& comments = line_up.document.comments;
    auto const places = places_of(line_up, comments);
    Conversations conversations(records, line_up);
    for (std::size_t at = 0; at < comments.size(); ++at) {
        if (comments[at].thread.empty())
            conversations.open_thread(comments[at], places[at]);
    }
    for (std::size_t at = 0; at < comments.size(); ++at) {
        if (!comments[at].thread.empty())
            conversations.reply(comments[at], places[at]);
    }
    return conversations.editor;
}

}
