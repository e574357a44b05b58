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

// Stored queries keep this name, and is_near and has_chapter compare it with a name made here
// again. So both sides must go through this function: the book's own name for a chapter that it
// knows, the copy's title for a new one.
std::string name_of(LineUp const& line_up, CopyChapter const& chapter)
{
    return chapter.chapter ? line_up.book.name_of(*chapter.chapter) : title_of(line_up, chapter);
}

// The reader tells the words of a comment's paragraph, and the heading above it. Comments come in the order of the text.
std::vector<Place> places_of(LineUp const& line_up, std::vector<ImportedComment> const& comments)
{
    // Both lists run beside line_up.copy, one entry for each paragraph. A paragraph that no
    // chapter holds keeps an empty name.
    Texts chapters(line_up.copy.size()), headings;
    for (auto const& chapter : line_up.chapters) {
        auto const name = name_of(line_up, chapter);
        for (auto const paragraph : chapter.paragraphs)
            chapters[paragraph] = name;
        if (chapter.title)
            chapters[*chapter.title] = name;
    }
    // The heading carries over from one paragraph to the next, and a level 1 heading stands under
    // itself. Paragraphs before the first heading get an empty one.
    for (std::string heading; auto const& paragraph : line_up.copy)
        headings.push_back(heading = paragraph.is_heading_of_level_1 ? paragraph.seen : heading);

    std::vector<Place> places;
    // Each search starts at the paragraph last found, not behind it, so that two comments on one
    // paragraph both find it. When a paragraph "Yes." stands at 3 and at 9 and the comment before
    // was placed at 5, the next one on "Yes." goes to 9.
    std::size_t last = 0;
    for (auto const& comment : comments) {
        auto const passage = seen_text(comment.passage, nullptr), heading = seen_text(comment.chapter, nullptr);
        auto const find = [&](auto const& fits) {
            auto at = last;
            while (at < headings.size() && !fits(at))
                ++at;
            return at;
        };
        // Words and heading together come first, as the same words can stand in several chapters.
        // Without such a match, the words alone decide.
        auto at = find([&](std::size_t at) { return line_up.copy[at].seen == passage && headings[at] == heading; });
        if (at == headings.size())
            at = find([&](std::size_t at) { return line_up.copy[at].seen == passage; });
        if (at < headings.size()) {
            places.push_back({ at, chapters[at] });
            last = at;
            continue;
        }
        // The words are nowhere from here on, so just the chapter can be told: that of the first
        // paragraph under the same heading. Here last stays as it is, since no paragraph was found
        // to go on from. If the heading is missing too, the comment's own chapter text is kept.
        at = find([&](std::size_t at) { return headings[at] == heading; });
        places.push_back({ std::nullopt, at < headings.size() ? chapters[at] : comment.chapter });
    }
    return places;
}

// The book knows a paragraph by its running text.
std::string without_notes(std::string text, LineUp const& line_up, std::optional<std::size_t> place)
{
    // A paragraph that stands as it was sent takes its notes from what was printed, another one
    // from its own words in the copy. Without a place, or with nothing printed, there are no
    // words, and the text comes back unchanged.
    ir::Inlines words;
    if (place) {
        auto const& paragraph = line_up.copy[*place];
        auto const* printed = paragraph.stands ? line_up.sent[*paragraph.origin].printed : &paragraph.words;
        words = printed ? *printed : ir::Inlines {};
    }
    // The typography changes the words before the notes are read from them, so that each note is
    // looked for in the form that the typography gives it.
    ir::Blocks printed { { ir::Para { .c = std::move(words) } } };
    import::typography::apply_to_blocks(printed, line_up.book.typography);
    ir::visit_inlines(std::as_const(printed), [&](ir::Inline const& run) {
        // A note is cut out together with the space before it: where the note's written text is
        // "[See p. 4]", "He left. [See p. 4] Then" becomes "He left. Then".
        if (std::holds_alternative<ir::Note>(run.kind))
            text = replace_all(text, " " + collapse_whitespace(render::docx::written_text({ run }, line_up.references)), "");
    });
    return text;
}

// ---- Conversations ----

bool has_same_words(std::string_view one, std::string_view other) { return seen_text(one, nullptr) == seen_text(other, nullptr); }

struct Opening { // a comment that opens a thread
    // A reference, not a copy: the list of imported comments must outlive the opening.
    ImportedComment const& comment;
    Place place;
    std::string about, passage; // as the book has them
};

// Matches comments with stored queries in three steps that must keep their order: open_threads for
// those that open a thread, reply for the answers, forget_deleted at the end. The first two note
// in met_ what the copy still shows, and the last drops what is not noted there. The records can't
// be empty, as new queries go into the first one.
class Conversations {
public:
    Conversations(std::vector<Pass>& records, LineUp const& line_up)
        : records_(records)
        , line_up_(line_up)
    {
        std::vector<render::docx::DocxQuery> queries;
        for (std::size_t record = 0; record < records.size(); ++record) {
            for (std::size_t query = 0; query < records[record].queries.size(); ++query) {
                // Queries are held by their indexes, not by pointers, because add_query can make
                // the vector move its elements. It appends, so these indexes stay right until
                // forget_deleted erases.
                known_.push_back({ record, query });
                queries.push_back(place_of(records[record].queries[query], line_up.book.typography));
            }
        }
        // One anchor for each query, in the same order, so that anchors_[at] belongs to
        // known_[at].
        anchors_ = render::docx::anchors_of(line_up.book.book.sections, queries);
    }

    Texts writers; // of the comments that did not go out

    // Editors write "Rep." in many places. So the comments that are surely known from an earlier copy find their questions first.
    void open_threads(std::vector<Opening> const& openings)
    {
        auto const has_words = [](Query const& query, Opening const& opening) { return has_same_words(query.text, opening.comment.text); };
        // Two empty dates would be equal but prove nothing, so a comment without a date never
        // matches by time.
        auto const is_of_that_time
            = [](Query const& query, Opening const& opening) { return !opening.comment.date.empty() && query.raised == opening.comment.date; };
        auto const is_there = [](Query const& query, Opening const& opening) { return query.about == opening.about && query.passage == opening.passage; };
        // Without a date on the comment, the same or a reworded passage is enough. With one, the
        // date has already failed to match by the time this is tried, so the words commented on
        // and the chapter must agree too.
        auto const is_near = [](Query const& query, Opening const& opening) {
            auto const is_same_passage = query.passage == opening.passage || proposals::is_reworded(query.passage, opening.passage);
            return is_same_passage && (opening.comment.date.empty() || (query.about == opening.about && query.chapter == opening.place.chapter));
        };
        std::vector<std::optional<Thread>> threads(openings.size());
        // Each test goes over all the openings before a weaker one is tried. Otherwise the first
        // "Rep." could take, by a loose match, the query that a later "Rep." fits exactly.
        auto const find_those = [&](auto const& fits) {
            for (std::size_t at = 0; at < openings.size(); ++at) {
                if (!threads[at])
                    threads[at] = thread_of_earlier_copy(openings[at], fits);
            }
        };
        find_those([&](auto const& query, auto const& opening) { return has_words(query, opening) && is_of_that_time(query, opening) && is_there(query, opening); });
        find_those([&](auto const& query, auto const& opening) { return has_words(query, opening) && is_of_that_time(query, opening); });
        find_those([&](auto const& query, auto const& opening) { return has_words(query, opening) && is_near(query, opening); });
        find_those([&](auto const& query, auto const& opening) { return is_of_that_time(query, opening) && is_there(query, opening); }); // reworded
        // Openings are handled just now, when the earlier copy's queries are claimed. What has no
        // thread yet is looked for among the conversations that went out, or becomes a new query.
        for (std::size_t at = 0; at < openings.size(); ++at)
            open_thread(openings[at], threads[at]);
    }

    void reply(ImportedComment const& comment, Place const& place)
    {
        auto const found = threads_.find(comment.thread);
        // The comment it answers is not in the copy, or had no id to be found by. So the reply
        // opens a thread of its own rather than being lost.
        if (found == threads_.end())
            return open_threads({ opening(comment, place) });
        auto& thread = found->second;
        auto& query = query_of(thread);
        // Words that the conversation already holds add no second message; they just move the
        // place behind which the next new reply may go.
        if (auto const known = turn_of(query, comment.text)) {
            thread.last_turn = std::max(thread.last_turn, *known);
            return;
        }
        // Word writes local time and calls it UTC: so a time never puts a reply before what it follows in the copy.
        auto at = std::min(thread.last_turn + 1, query.messages.size());
        // With messages of 10:00, 12:00 and 14:00 and last_turn 0, a reply of 13:00 starts at
        // index 1, passes 12:00 and goes in at index 2. If last_turn were 2, it would go to index
        // 3, behind the message of 14:00. A reply without a date goes to the end.
        while (at < query.messages.size() && (comment.date.empty() || query.messages[at].at <= comment.date))
            ++at;
        auto const author = trim(line_up_.book.book.meta.author);
        auto const is_mine = !author.empty() && equals_ignoring_ascii_case(author, trim(comment.author));
        query.messages.insert(query.messages.begin() + std::ptrdiff_t(at),
            { .who = comment.author, .mine = is_mine, .at = comment.date, .text = comment.text, .sent = true });
        thread.last_turn = at;
        // A new word from somebody other than the author opens a dismissed query again; the
        // author's own reply leaves it as it is.
        if (!is_mine) {
            query.dismissed = false;
            add_writer(comment);
        }
    }

    // What the editor has deleted is asked no more. An answer of the author's stays, and so does what it answers. But many send a
    // clean copy too, or the first chapters alone: without any of their earlier comments, it is only what they were about that can be gone.
    void forget_deleted()
    {
        // Queries added from this copy are in met_ as well, since open_thread enters them, so they
        // are never taken for deleted ones.
        auto const is_known = [&](Thread const& thread) { return met_.contains({ thread.record, thread.query }); };
        auto const is_clean = std::ranges::none_of(known_, is_known);
        auto const is_deleted = [&](std::size_t record, std::size_t query) {
            auto const& one = records_[record].queries[query];
            auto const is_missing = one.stands_in == own_slug() && !met_.contains({ record, query }) && std::ranges::none_of(one.messages, &Message::mine);
            // A chapter that the copy lacks says nothing about its comments, so they stay. In a
            // clean copy the passage must be gone too: if "He left." still stands there, the query
            // about it is kept.
            return is_missing && has_chapter(one.chapter) && (!is_clean || !has_passage(one.passage));
        };
        for (std::size_t record = 0; record < records_.size(); ++record) {
            auto& queries = records_[record].queries;
            // Backwards, because erasing shifts the later queries, which are judged already. The
            // earlier ones keep the indexes that met_ knows them by.
            for (auto query = queries.size(); query-- > 0;) {
                if (is_deleted(record, query))
                    queries.erase(queries.begin() + std::ptrdiff_t(query));
            }
        }
    }

    Opening opening(ImportedComment const& comment, Place const& place) const
    {
        return { comment, place, without_notes(comment.about, line_up_, place.paragraph), without_notes(comment.passage, line_up_, place.paragraph) };
    }

private:
    struct Thread {
        std::size_t record, query;
        std::size_t last_turn = 0; // of those that the copy has shown so far
    };

    bool has_chapter(std::string const& name) const
    {
        return std::ranges::any_of(line_up_.chapters, [&](CopyChapter const& one) { return name_of(line_up_, one) == name; });
    }
    bool has_passage(std::string const& passage) const
    {
        auto const seen = seen_text(passage, nullptr);
        // An empty passage counts as present, so a clean copy never removes a query that has none.
        return seen.empty() || std::ranges::any_of(line_up_.copy, [&](CopyParagraph const& one) { return one.seen == seen || proposals::is_reworded(one.seen, seen); });
    }

    Query& query_of(Thread const& thread) const { return records_[thread.record].queries[thread.query]; }
    std::string own_slug() const { return slug_of(records_.front().name); }

    void open_thread(Opening const& opening, std::optional<Thread> thread)
    {
        auto const& comment = opening.comment;
        // False just when the comment matches a conversation that went out; true for one known
        // from an earlier copy and for one that is new. The assignment inside runs only if no
        // thread was given.
        auto const is_theirs = thread || !(thread = thread_that_went_out(comment, opening.place));
        if (!thread)
            thread = add_query(opening);
        met_[{ thread->record, thread->query }].insert(thread->last_turn);
        // Taken after add_query, which may move the queries and leave an older reference dangling.
        auto& query = query_of(*thread);
        // Marks the query as standing in this copy's document, whichever record holds it. When a
        // later copy is read, forget_deleted looks at those with this mark alone.
        query.stands_in = own_slug();
        if (is_theirs) {
            add_writer(comment);
            query.about = opening.about;
            query.passage = opening.passage;
            query.text = comment.text; // perhaps in other words than before
            if (!query.messages.empty())
                query.messages.front().text = comment.text;
        }
        // Replies name their thread by this id. If two comments share one, the first keeps it.
        if (!comment.para_id.empty())
            threads_.emplace(comment.para_id, *thread);
    }

    void add_writer(ImportedComment const& comment)
    {
        if (auto const name = trim(comment.author); !name.empty())
            writers.emplace_back(name);
    }

    static std::optional<std::size_t> turn_of(Query const& query, std::string_view text)
    {
        auto const found = std::ranges::find_if(query.messages, [&](Message const& turn) { return has_same_words(turn.text, text); });
        return found == query.messages.end() ? std::nullopt : std::optional(static_cast<std::size_t>(found - query.messages.begin()));
    }

    // Whether a conversation that went out at the anchor may come back at a paragraph of the copy.
    bool is_at(render::docx::Anchor const& anchor, std::size_t place) const
    {
        // The anchor counts blocks from the chapter's body, the sent paragraphs count them within
        // the file: with a body at 5, block 2 of the anchor is block 7 of the file. An anchor
        // without a block means the chapter as a whole, and its first sent paragraph stands for
        // it.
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
        // Three ways to agree: the paragraph was made from the sent one, it reads the same, or it
        // is the title of the chapter that the anchor means as a whole.
        return is_source || sent->seen == paragraph.seen || (!anchor.block && std::ranges::any_of(line_up_.chapters, is_its_title));
    }

    std::optional<Thread> thread_of_earlier_copy(Opening const& opening, auto const& fits)
    {
        auto const& queries = records_.front().queries;
        for (std::size_t at = 0; at < queries.size(); ++at) {
            auto const& query = queries[at];
            // The emplace must come last, for it claims the query: it succeeds once, so no two
            // comments get the same one. The 0 is the opening message, the turn that an opening
            // comment shows.
            if (!query.is_note() && query.author == opening.comment.author && fits(query, opening) && met_.emplace(std::pair(0, at), Turns { 0 }).second)
                return Thread { 0, at };
        }
        return std::nullopt;
    }

    std::optional<Thread> thread_that_went_out(ImportedComment const& comment, Place const& place) const
    {
        // A mark put before a question that is still open is no part of its words, and the stored
        // message is compared without it.
        auto const words = std::string_view(comment.text).substr(comment.text.starts_with(still_open) ? still_open.size() : 0);
        for (std::size_t at = 0; at < known_.size(); ++at) {
            auto const turn = turn_of(query_of(known_[at]), words);
            // Some programs make a comment of each reply. But the same words elsewhere are another question.
            auto const met = met_.find({ known_[at].record, known_[at].query });
            // If a conversation of two messages comes back as two separate comments, the first
            // takes turn 0 and the second turn 1. A third with the words of turn 0 finds it taken
            // and looks further.
            auto const is_met = turn && met != met_.end() && met->second.contains(*turn);
            if (turn && !is_met && (!place.paragraph || is_at(anchors_[at], *place.paragraph)))
                return Thread { known_[at].record, known_[at].query, *turn };
        }
        return std::nullopt;
    }

    Thread add_query(Opening const& opening)
    {
        auto const& comment = opening.comment;
        auto& queries = records_.front().queries;
        auto const id_with = [&](std::string_view number) { return id_of({ opening.place.chapter, comment.about, comment.text + std::string(number) }); };
        auto id = id_with("");
        // The id must be unique in the record. A second comment with the same words at the same
        // place gets its id from the text with " 2" added, a third with " 3".
        for (auto number = 2; std::ranges::find(queries, id, &Query::id) != queries.end(); ++number)
            id = id_with(" " + std::to_string(number));
        // The fields about and passage stay empty here; open_thread fills them right after, as it
        // does for each comment that did not go out.
        queries.push_back({
            .id = id,
            .author = comment.author,
            .raised = comment.date,
            .chapter = opening.place.chapter,
            .text = comment.text,
            .messages = { { .who = comment.author, .at = comment.date, .text = comment.text, .sent = true } },
        });
        return { 0, queries.size() - 1 };
    }

    std::vector<Pass>& records_;
    LineUp const& line_up_;
    std::vector<Thread> known_; // before this copy
    std::vector<render::docx::Anchor> anchors_; // of those
    using Turns = std::set<std::size_t>;
    // The turns are indexes into the query's messages. An entry also bars the query from being
    // claimed again by thread_of_earlier_copy.
    std::map<std::pair<std::size_t, std::size_t>, Turns> met_; // by record and query: what the copy still has as comments
    std::map<std::string, Thread> threads_; // by the id of the comment that opens it
};

}

Texts bring_in(std::vector<Pass>& records, LineUp const& line_up)
{
    auto const& comments = line_up.document.comments;
    auto const places = places_of(line_up, comments);
    Conversations conversations(records, line_up);
    std::vector<Opening> openings;
    for (std::size_t at = 0; at < comments.size(); ++at) {
        if (comments[at].thread.empty())
            openings.push_back(conversations.opening(comments[at], places[at]));
    }
    // All openings go before any reply, since a reply finds its thread through the ids that they
    // leave behind, even if it comes earlier in the list.
    conversations.open_threads(openings);
    for (std::size_t at = 0; at < comments.size(); ++at) {
        if (!comments[at].thread.empty())
            conversations.reply(comments[at], places[at]);
    }
    // This must be last: a query whose comment had not been handled yet would look deleted, and
    // erasing makes the stored indexes stale.
    conversations.forget_deleted();
    return std::move(conversations.writers);
}

}
