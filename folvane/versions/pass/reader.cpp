#include "folvane/versions/pass/reader.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/links.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <array>
#include <ranges>
#include <set>
#include <span>
#include <unordered_set>

namespace folvane::pass {

namespace {

// ---- What was changed between two texts, wherever it stands ----

Texts paragraphs_of(std::span<ir::Section const> chapters)
{
    Texts paragraphs;
    for (auto const& chapter : chapters) {
        paragraphs.push_back(chapter.title.value_or(""));
        diff::paragraph_texts(chapter.blocks, paragraphs);
    }
    return paragraphs;
}

// A text as runs of words, across its paragraphs: whatever is changed, added, cut or moved breaks some of them.
class Runs {
public:
    explicit Runs(written_book::WrittenBook const& book)
        : Runs(paragraphs_of(book.book.sections))
    {
    }
    explicit Runs(Texts const& paragraphs)
    {
        constexpr std::size_t length = 4;
        Keys words { 0 }; // an end of the text is a neighbour like any other
        for (auto const& paragraph : paragraphs) {
            for (auto const word : words_of(paragraph))
                words.push_back(fnv1a_64(word));
        }
        words.push_back(0);
        for (std::size_t at = 0; at < words.size(); ++at) {
            std::uint64_t run = 0;
            for (auto word = at; word < std::min(at + length, words.size()); ++word)
                run = run * 0x100000001b3 + words[word];
            in_order_.push_back(run);
        }
        all_.insert(in_order_.begin(), in_order_.end());
    }

    Keys const& in_order() const { return in_order_; }
    std::array<std::uint64_t, 2> around(std::span<std::uint64_t const> place) const // the runs before and behind it
    {
        auto const first = static_cast<std::size_t>(place.data() - in_order_.data()), end = first + place.size();
        return { in_order_[first > 0 ? first - 1 : first], in_order_[std::min(end, in_order_.size() - 1)] };
    }
    bool has(std::uint64_t run) const { return all_.contains(run); }
    std::size_t count(std::span<std::uint64_t const> runs) const
    {
        return static_cast<std::size_t>(std::ranges::count_if(runs, [&](std::uint64_t run) { return has(run); }));
    }

private:
    Keys in_order_;
    std::unordered_set<std::uint64_t> all_;
};

// The places of a text that others do not have, each with its runs.
std::vector<std::span<std::uint64_t const>> places_unknown_to(Runs const& text, auto const& is_known)
{
    std::vector<std::span<std::uint64_t const>> places;
    std::span const runs = text.in_order();
    for (std::size_t first = 0, end = 0; first < runs.size(); first = end + 1) {
        for (end = first; end < runs.size() && !is_known(runs[end]);)
            ++end;
        if (end > first)
            places.push_back(runs.subspan(first, end - first));
    }
    return places;
}

std::unordered_set<std::uint64_t> runs_beside(Runs const& text, auto const& is_wanted)
{
    std::unordered_set<std::uint64_t> beside;
    auto const& runs = text.in_order();
    for (std::size_t at = 0; at < runs.size(); ++at) {
        if (!is_wanted(runs[at]))
            continue;
        beside.insert(runs[at > 0 ? at - 1 : at]);
        beside.insert(runs[std::min(at + 1, runs.size() - 1)]);
    }
    return beside;
}

struct Changes {
    std::uint64_t places = 0, missing = 0; // of which the copy has none
};

// What a later text changed in an earlier one, and where the copy reads as at first again.
Changes changes_taken_back(Runs const& was, Runs const& now, Runs const& copy)
{
    auto const places = places_unknown_to(was, [&](std::uint64_t run) { return now.has(run); });
    auto const reads_as_at_first = [&](auto const& runs) { return copy.count(runs) * 2 > runs.size(); };
    return { places.size(), static_cast<std::uint64_t>(std::ranges::count_if(places, reads_as_at_first)) };
}

// What stands in a text and in none of the earlier ones, and where the copy knows nothing of it.
Changes news_missing(Runs const& text, std::vector<Runs> const& earlier, Runs const& copy)
{
    auto const is_known = [&](std::uint64_t run) { return std::ranges::any_of(earlier, [&](Runs const& one) { return one.has(run); }); };
    auto const places = places_unknown_to(text, is_known);
    auto const is_missing = [&](auto const& runs) { return copy.count(runs) * 4 < runs.size(); };
    return { places.size(), static_cast<std::uint64_t>(std::ranges::count_if(places, is_missing)) };
}

// ---- Readers ----

bool have_one_in_common(Texts const& names, Texts const& others)
{
    return std::ranges::any_of(names, [&](std::string const& name) {
        return std::ranges::any_of(others, [&](std::string const& other) { return equals_ignoring_ascii_case(trim(name), trim(other)); });
    });
}

// What word processors sign with where nobody told them a name, or where they take personal data out.
bool are_nobodys(Texts const& names)
{
    static Texts const nobodys { "Author", "Autor", "Auteur", "Autore", "Unknown Author", "Unbekannter Autor", "Auteur inconnu", "Autor desconocido", "Autore sconosciuto",
        "Onbekende auteur", "Microsoft Office User" };
    return std::ranges::all_of(names, [](std::string const& name) { return have_one_in_common({ name }, nobodys); });
}

class ReaderFinder {
public:
    ReaderFinder(project::Project const& project, vcs::Repo const& repo, ReturnedCopy const& copy)
        : project_(project)
        , repo_(repo)
        , copy_(copy)
        , sent_runs_(*copy.sent)
        , copy_runs_(*copy.theirs)
        , unmarked_runs_(copy.unmarked)
    {
    }

    // Another book, or a letter that quotes a paragraph of this one. A copy has a good part of one chapter at least, as it went
    // out or as it last came back.
    Result<bool> is_another_text(Pass const& asked) const
    {
        if (sent_runs_.in_order().size() < 20) // words: too few to know a book by
            return false;
        return !is_copy_of(*copy_.sent) && !is_copy_of(*TRY(book_at(line_name(repo_, asked.name))));
    }

    // The one that was asked for comes first.
    Result<std::vector<Pass>> passes_with_this_document(Pass const& asked) const
    {
        std::vector<Pass> passes { asked };
        for (auto const& slug : TRY(open_passes(repo_))) {
            auto pass = TRY(load_pass(project_.root, slug));
            auto const start = version_that_went_out(repo_, pass);
            if (slug != slug_of(asked.name) && start && *start == copy_.start)
                passes.push_back(std::move(pass));
        }
        return passes;
    }

    Result<bool> has_copies(Pass const& pass) const { return TRY(vcs::resolve_version(repo_, line_name(repo_, pass.name))) != copy_.start; }

    Result<bool> can_be_next_of(Pass const& pass) const
    {
        if (!TRY(has_copies(pass)))
            return true;
        if (is_signed_by_others(pass))
            return (are_nobodys(pass.signs_as) || are_nobodys(copy_.signatures)) && TRY(has_all_changes_of(pass));
        auto const is_signed_alike = have_one_in_common(pass.signs_as, copy_.signatures);
        if (is_signed_alike && !are_nobodys(copy_.signatures) && copy_.saved_as == pass.document) // whatever became of the earlier changes
            return true;
        // A few are taken back by whoever made them. Half of them stand in no copy of another reader, but by chance.
        auto const changes = changes_taken_back(sent_runs_, TRY(runs_of(line_name(repo_, pass.name))), copy_runs_);
        return changes.missing == 0 || changes.missing * 2 < changes.places + (is_signed_alike ? 1 : 0);
    }

    bool is_signed_by_others(Pass const& pass) const
    {
        return !pass.signs_as.empty() && !copy_.signatures.empty() && !have_one_in_common(pass.signs_as, copy_.signatures);
    }

    // Two readers can correct one slip alike, but hardly more, and each has changes of their own.
    Result<bool> has_all_changes_of(Pass const& pass) const
    {
        auto const latest = TRY(runs_of(line_name(repo_, pass.name)));
        auto const kept = changes_taken_back(sent_runs_, latest, copy_runs_), own = news_missing(copy_runs_, { sent_runs_ }, latest);
        return kept.places > 1 && kept.missing == 0 && own.missing * 2 < own.places;
    }

    // One that was read before the latest, and says something else.
    Result<bool> is_older_of(Pass const& pass) const
    {
        auto const is_known = std::ranges::find(pass.held_before, copy_.held) != pass.held_before.end();
        return is_known && TRY(runs_of(line_name(repo_, pass.name))).in_order() != copy_runs_.in_order();
    }

    Result<Doubt> doubt_about(Pass const& pass) const
    {
        auto const latest = TRY(runs_of(line_name(repo_, pass.name)));
        auto const is_older = TRY(is_older_of(pass)) || copy_runs_.in_order() == sent_runs_.in_order();
        auto const is_in_copy = [&](std::uint64_t run) { return copy_runs_.has(run); };
        // Another reader's copy also has changes of its own.
        auto const lacks = is_older ? places_unknown_to(latest, is_in_copy).size() : changes_taken_back(sent_runs_, latest, copy_runs_).missing;
        return Doubt { .is_older = is_older, .lacks = lacks };
    }

    // A copy of an earlier round, or of another document that is out, has nothing of what the author wrote before this one
    // went out, and goes on there as it did then. The latest round after which something was written tells, however much the
    // editor has written since. What the copy before this one lacks, too, the author has been asked about.
    Result<std::optional<Doubt>> doubt_about_round(Pass const& asked) const
    {
        auto const latest = TRY(runs_of(line_name(repo_, asked.name)));
        auto rounds = TRY(list_passes(project_.root));
        std::ranges::sort(rounds, std::greater {}, &Pass::sent_at);
        for (auto const& round : rounds) {
            auto const texts = TRY(texts_of(round));
            if (texts.empty())
                continue;
            auto const is_known = [&](std::uint64_t run) { return std::ranges::any_of(texts, [&](Runs const& text) { return text.has(run); }); };
            auto const reads_as_then = [&](std::uint64_t run) { return !sent_runs_.has(run) && is_known(run); };
            auto beside_old_words = runs_beside(copy_runs_, reads_as_then);
            beside_old_words.merge(runs_beside(unmarked_runs_, reads_as_then));
            auto const written = places_unknown_to(sent_runs_, is_known);
            std::uint64_t has = 0, lacks = 0;
            for (auto const& place : written) {
                auto const is_in = [&](Runs const& text) { return text.count(place) * 4 >= place.size(); };
                if (is_in(copy_runs_) || is_in(unmarked_runs_))
                    ++has;
                else if (is_in(latest) && std::ranges::any_of(sent_runs_.around(place), [&](std::uint64_t run) { return beside_old_words.contains(run); }))
                    ++lacks;
            }
            if (lacks > has)
                return Doubt { .is_older = true, .lacks = lacks };
            if (!written.empty())
                break;
        }
        return std::nullopt;
    }

private:
    bool is_copy_of(written_book::WrittenBook const& book) const
    {
        // Some languages have no spaces: a paragraph of theirs is one word.
        auto const own = paragraphs_of(book.book.sections);
        Texts theirs;
        for (auto const& chapter : copy_.theirs->book.sections)
            diff::paragraph_texts(chapter.blocks, theirs);
        std::set<std::string_view> const known_paragraphs(own.begin(), own.end());
        if (std::ranges::count_if(theirs, [&](std::string const& text) { return known_paragraphs.contains(text); }) * 2 > std::ssize(theirs))
            return true;
        std::size_t known = 0;
        for (auto const& chapter : book.book.sections) {
            Runs const runs(paragraphs_of({ &chapter, 1 }));
            auto const found = std::max(copy_runs_.count(runs.in_order()), unmarked_runs_.count(runs.in_order()));
            known += found * 4 < runs.in_order().size() ? 0 : found;
        }
        return known * 10 >= copy_runs_.in_order().size();
    }

    // As it went out, and as it came back in the end.
    Result<std::vector<Runs>> texts_of(Pass const& round) const
    {
        std::vector<Runs> texts;
        auto const open_since = version_that_went_out(repo_, round).value_or("");
        for (auto const& version : { round.base, round.head, open_since }) {
            if (!version.empty() && version != copy_.start && vcs::resolve_version(repo_, version))
                texts.push_back(TRY(runs_of(version)));
        }
        return texts;
    }

    Result<written_book::Shared> book_at(std::string const& version) const
    {
        return written_book::at_version(repo_, project_, TRY(vcs::resolve_version(repo_, version)));
    }
    Result<Runs> runs_of(std::string const& version) const { return Runs(*TRY(book_at(version))); }

    project::Project const& project_;
    vcs::Repo const& repo_;
    ReturnedCopy const& copy_;
    Runs sent_runs_, copy_runs_, unmarked_runs_;
};

std::string free_name(project::Project const& project, vcs::Repo const& repo, std::string const& wanted)
{
    auto const is_taken = [&](std::string const& name) {
        return files::exists(record_path(project.root, name)) || vcs::has_line_of_work(repo, line_name(repo, name));
    };
    auto name = wanted;
    for (auto number = 2; is_taken(name); ++number)
        name = wanted + " " + std::to_string(number);
    return name;
}

}

Result<Reader> reader_of(project::Project const& project, vcs::Repo const& repo, Pass const& asked, ReturnedCopy const& copy, WhoseCopy whose)
{
    if (whose == WhoseCopy::SameReaders)
        return Reader { asked.name };
    ReaderFinder const finder(project, repo, copy);
    auto const is_said = whose == WhoseCopy::AnotherReaders;
    if (!is_said && TRY(finder.is_another_text(asked)))
        return Reader { .pass = asked.name, .doubt = Doubt { .is_another_text = true } };
    if (auto const doubt = is_said ? std::nullopt : TRY(finder.doubt_about_round(asked)))
        return Reader { .pass = asked.name, .doubt = doubt };
    auto const passes = TRY(finder.passes_with_this_document(asked));
    for (auto const& pass : passes | std::views::drop(is_said ? 1 : 0)) {
        if (!is_said && TRY(finder.is_older_of(pass)))
            return Reader { .pass = pass.name, .doubt = TRY(finder.doubt_about(pass)) };
        if (TRY(finder.can_be_next_of(pass)))
            return Reader { pass.name };
    }
    auto const is_by_others = std::ranges::all_of(passes, [&](Pass const& pass) { return finder.is_signed_by_others(pass); });
    if (!is_said && !is_by_others)
        return Reader { .pass = asked.name, .doubt = TRY(finder.doubt_about(asked)) };
    return Reader { .pass = free_name(project, repo, copy.signatures.empty() ? "Another reader" : copy.signatures.front()), .is_new = true };
}

Pass record_for_new_reader(Pass const& other, Reader const& reader, Texts const& signatures)
{
    return {
        .name = reader.pass,
        .editor = signatures.empty() ? "" : signatures.front(),
        .about = other.about,
        .sent_at = other.sent_at,
        .covered = other.covered,
        .draft = other.draft,
    };
}

Result<void> open_for_new_reader(vcs::Repo const& repo, Pass const& other, Reader const& reader, std::string const& start)
{
    TRY(note_pass_start(repo, reader.pass, { TRY(draft_of(repo, other)), start }));
    auto opened = vcs::create_line_of_work(repo, line_name(repo, reader.pass), start);
    if (!opened)
        remove_note(repo, reader.pass);
    return opened;
}

}
