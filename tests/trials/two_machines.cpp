// One book on two machines: Ann and Ben write in it, each in a window of their own, and a synchroniser carries files between
// their folders. It is late, brings them one after another, gives them new times, writes some in place, and leaves conflicted
// copies where both have changed one. Or it leaves the history alone, and they also work with git's own tools. What was ever saved
// has to stay in a chapter, in a conflicted copy or in a version.
//
//   trial_two_machines [FIRST SEED] [SEEDS] [ROUNDS]
//
// It prints which words were lost in which round of which seed; the seed alone repeats it. With FOLVANE_TRIAL=1 it also
// prints what everybody did.
#include "base/files.hpp"
#include "base/json.hpp"
#include "base/scratch_folder.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/versions/vcs.hpp"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <iostream>
#include <nlohmann/json.hpp>
#include <random>
#include <set>
#include <span>

namespace folvane {
namespace {

namespace fs = std::filesystem;
using gui::server::answer_api_request;
using gui::server::BookContext;

bool is_talking = false;
void say(std::string const& what)
{
    if (is_talking)
        std::cout << "  " << what << std::endl;
}

// All chance in a trial is drawn from one of these, so a seed repeats a trial only while the draws
// keep their number and order. One more draw anywhere changes all that follows it.
class Chance {
public:
    explicit Chance(unsigned seed)
        : random_(seed)
    {
    }
    std::size_t below(std::size_t end) { return random_() % end; } // the same everywhere, unlike a distribution's
    bool one_in(std::size_t count) { return below(count) == 0; }
    // The list must have something in it, since below(0) would divide by zero. What comes back is
    // a reference into the list, so the list has to outlive its use.
    template <typename List> auto& of(List& list) { return list[below(list.size())]; }

private:
    std::mt19937 random_;
};

// ---- Words that can be told apart ----

class Words {
public:
    // Both authors draw on one count, so no number is given out twice. If the 42nd word is Ann's
    // it is "Ann00042": the name and five digits, eight characters in all, which is the shape
    // for_each_in() looks for.
    std::string next(std::string const& author)
    {
        auto const number = std::to_string(++count_);
        return author + std::string(5 - number.size(), '0') + number;
    }
    // Takes in every word of the text, the other author's too, since whoever saves a chapter
    // answers for all that is in it. Words already known change nothing.
    void saved(std::string_view text)
    {
        for_each_in(text, [&](std::string const& word) { saved_.insert(word); });
    }
    std::set<std::string> const& all_saved() const { return saved_; }
    // A lost word is dropped once it has been reported, or each later round would report it again.
    void forget(std::string const& word) { saved_.erase(word); }

    static void for_each_in(std::string_view text, auto const& use)
    {
        // Five digits must follow the name, so the "Ann" of "Ann Ott" in book.toml is passed over.
        // The length is checked first, so that a name at the very end of a text is not taken for a
        // word.
        for (auto const author : { "Ann", "Ben" })
            for (auto at = text.find(author); at != text.npos; at = text.find(author, at + 1))
                if (at + 8 <= text.size() && std::ranges::all_of(text.substr(at + 3, 5), [](char digit) { return digit >= '0' && digit <= '9'; }))
                    use(std::string(text.substr(at, 8)));
    }

private:
    int count_ = 0;
    std::set<std::string> saved_;
};

std::string const others_chapter = "other/manuscript/1.md"; // of another book in the same repository

// ---- A machine: a folder, and a window on it that does what the page does ----

class Machine {
public:
    Machine(std::string author, fs::path folder, Chance& chance, Words& words)
        : author(std::move(author))
        , folder(std::move(folder))
        , chance_(chance)
        , words_(words)
    {
        // The parameter of the same name has been moved from by now, hence this->. The folder has
        // to exist already, or canonical() throws.
        window_->folder = fs::canonical(this->folder);
        window_->window_token = "token";
    }

    std::string const author;
    fs::path const folder;
    fs::path others_folder = {}; // none: nobody uses git by hand

    // Whether the window would miss all of the words that this text lacks, since they were written in it a moment ago.
    bool would_miss(std::string const& file, std::string_view before, std::string_view after) const
    {
        auto would = file == file_;
        auto const at_opening = json_text(at_opening_), written = json_text(written_);
        // A word missing from the new text is excused only if it was saved here since the chapter
        // was opened. With Ann00007 there at the opening and Ann00009 saved since, a text without
        // Ann00009 would be noticed, but one without Ann00007 would not, and the answer is false.
        Words::for_each_in(before, [&](std::string const& word) { would &= after.contains(word) || (written.contains(word) && !at_opening.contains(word)); });
        return would;
    }

    // What the window shows is not lost yet: it hears of a change within a second, and asks.
    std::string on_screen() const { return json_text(blocks_); }

    void do_something()
    {
        // Of sixteen equal draws two open a chapter, one adds by phone, one changes the chapters,
        // one the history, three only look, and the other eight write.
        switch (chance_.below(16)) {
        case 0:
        case 1:
            open_another();
            break;
        case 2:
            add_by_phone();
            break;
        case 3:
            change_chapters();
            break;
        case 4:
            change_history();
            break;
        case 5:
        case 6:
        case 7:
            look();
            break;
        default:
            write();
            // Two times in three what was written is saved at once. Otherwise it stays unsaved, so
            // that files can arrive under a window with open changes.
            if (chance_.below(3))
                save();
        }
    }

    // The window hears that files have changed. While one is being written this is all that happens.
    void look()
    {
        ask("/api/state");
        if (file_.empty())
            return;
        auto const answer = ask("/api/blocks", "path=" + file_);
        if (answer.contains("error") || answer["blocks"].empty() || answer["revision"] == revision_) // an empty one is still being written
            return;
        // Unsaved words, or saved ones that the disk no longer has, must not be replaced silently.
        // The question stays open, and write() does nothing, until save() has it answered. Without
        // either, the new text simply takes the place of the old.
        if (is_dirty_ || lacks_what_was_written(answer["blocks"]))
            is_asked_ = true;
        else
            show(answer);
    }

    void finish()
    {
        look();
        save();
    }

    // What the author is refused once all has arrived, though nothing stands in the way.
    std::string refusals()
    {
        // A braced list is evaluated from left to right, so the version is recorded before the
        // history and the state are asked for.
        auto const all = { tell("/api/save", { { "message", "In the end" } }), ask("/api/history"), ask("/api/state") };
        std::string texts;
        for (auto const& answer : all)
            texts += answer.value("error", "");
        return texts;
    }

private:
    Json request(std::string path, std::string const& query, std::optional<Json> const& body)
    {
        auto const reply = answer_api_request({ .is_post = body.has_value(), .path = path, .query = gui::server::parse_query(query), .token = "token", .context = window_, .body = body.value_or(Json()) });
        // A reply that is no JSON is turned into an error like any other, so callers need to look
        // only for "error".
        auto answer = parse_json(reply.body).value_or(Json { { "error", "no JSON" } });
        if (answer.contains("error"))
            say(author + " " + path + " refused: " + answer["error"].get<std::string>());
        return answer;
    }
    Json ask(std::string path, std::string const& query = "") { return request(std::move(path), query, std::nullopt); }
    Json tell(std::string path, Json const& body) { return request(std::move(path), "", body); }

    // A refusal gives an empty list. Callers have to check for that before they let chance choose
    // a chapter.
    std::vector<std::string> chapters()
    {
        auto const state = ask("/api/state");
        return state.contains("files") ? state["files"].get<std::vector<std::string>>() : std::vector<std::string> {};
    }

    bool is_listed(std::string const& file)
    {
        auto const all = chapters();
        return std::ranges::find(all, file) != all.end();
    }

    // Makes the answer the new ground for comparison: nothing counts as written here since,
    // nothing is unsaved and no question is open. Unsaved blocks are dropped, so callers must have
    // settled them before.
    void show(Json const& answer)
    {
        blocks_ = at_opening_ = answer["blocks"];
        revision_ = answer["revision"];
        written_ = nullptr;
        is_dirty_ = is_asked_ = false;
    }

    // Looks only at words saved here since the chapter was opened. Opened with Ann00001 and saved
    // with Ann00001 and Ann00002, a text with Ann00001 alone lacks something; one with Ann00002
    // alone does not, since the other may have taken Ann00001 out. Unsaved words are not looked
    // at: is_dirty_ stands for those.
    bool lacks_what_was_written(Json const& theirs) const
    {
        auto const before = json_text(at_opening_), there = json_text(theirs);
        auto lacks = false;
        Words::for_each_in(json_text(written_), [&](std::string const& word) { lacks |= !before.contains(word) && !there.contains(word); });
        return lacks;
    }

    bool open(std::string const& file)
    {
        // The chapter that is open is saved first, because show() would drop its unsaved words. If
        // that fails, or the new one cannot be edited, the window stays where it was.
        if (!file_.empty() && !save())
            return false;
        auto const answer = ask("/api/blocks", "path=" + file);
        if (answer.contains("error") || !answer["editable"].get<bool>())
            return false;
        file_ = file;
        show(answer);
        return true;
    }

    void open_another()
    {
        if (auto const all = chapters(); !all.empty() && open(chance_.of(all)))
            say(author + " opens " + file_);
    }

    // A paragraph of its own, or words behind one that is there.
    void write()
    {
        if (file_.empty())
            open_another();
        // No chapter could be opened, or a question is open. Words typed over an open question
        // would only add to what has to be settled.
        if (file_.empty() || is_asked_)
            return;
        auto const words = words_.next(author) + " went on.";
        // Keeps new text behind the first block. With three blocks the draw gives 1 to 4 and the
        // limit makes that 1, 2, 3 or 3, so the end is twice as likely as any other place. An
        // empty chapter gives 0.
        auto const at = std::min(1 + chance_.below(blocks_.size() + 1), blocks_.size());
        Json const run { { "t", "Str" }, { "v", " " + words } };
        if (at < blocks_.size() && blocks_[at]["t"] == "Para" && chance_.one_in(3))
            blocks_[at]["c"].push_back(run);
        else
            blocks_.insert(blocks_.begin() + static_cast<std::ptrdiff_t>(at), Json { { "t", "Para" }, { "c", { { { "t", "Str" }, { "v", words } } } } });
        is_dirty_ = true;
        say(author + " writes " + words.substr(0, 8) + " in " + file_);
    }

    // Gives whether nothing is unsaved then.
    bool save()
    {
        // Looking first turns a change on disk into a new text on screen or into a question,
        // before anything is written over it.
        look();
        if (is_asked_)
            return answer_question();
        if (file_.empty() || !is_dirty_)
            return true;
        // The revision tells the server which text these blocks were made from, so that it can
        // answer with a conflict if the file has moved on.
        auto const answer = tell("/api/blocks", { { "path", file_ }, { "blocks", blocks_ }, { "revision", revision_ } });
        // A chapter that is no longer listed is treated like a conflict, so that its words are
        // written again. Any other error leaves the blocks unsaved, and save() gives false.
        if (answer.contains("conflict") || (answer.contains("error") && !is_listed(file_))) {
            is_asked_ = true;
            return answer_question();
        }
        return is_saved(answer);
    }

    bool is_saved(Json const& answer)
    {
        if (!answer.contains("saved"))
            return false;
        revision_ = answer["revision"];
        written_ = blocks_;
        is_dirty_ = is_asked_ = false;
        // Only from here on do the words have to be found again. It must come after the server has
        // confirmed them, or a refused save would be counted as a loss.
        words_.saved(json_text(blocks_));
        say(author + " saved " + file_);
        return true;
    }

    // A careful author, who takes the other text only where it has all that was saved here.
    bool answer_question()
    {
        auto const answer = ask("/api/blocks", "path=" + file_);
        // The text on disk is taken only if it can be read and has every word saved here since the
        // opening, and then only half of the time. Words not yet saved may go with it, since
        // nobody was promised those.
        if (!answer.contains("error") && !lacks_what_was_written(answer["blocks"]) && chance_.one_in(2)) {
            say(author + " takes what is on disk of " + file_);
            show(answer);
            return true;
        }
        say(author + " keeps the words in " + file_);
        return is_saved(tell("/api/blocks/keep-mine", { { "path", file_ }, { "blocks", blocks_ } }));
    }

    // Another program, which knows no window.
    void add_by_phone()
    {
        auto const all = chapters();
        if (all.empty())
            return;
        auto const file = folder / (chance_.one_in(4) ? others_chapter : chance_.of(all));
        // The whole file is read and written back with a line more, without a revision, so the
        // window learns of it only by looking. The text is counted only if the writing succeeded.
        auto const text = files::read(file).value_or("") + "\n" + words_.next(author) + " was added by phone.\n";
        if (files::write(file, text))
            words_.saved(text);
        say(author + " adds to " + file.filename().string() + " by phone");
    }

    void change_chapters()
    {
        auto const all = chapters();
        // What is unsaved must be on disk first, since the window lets go of its chapter below. If
        // it cannot be saved, the chapters stay as they are.
        if (all.empty() || !save())
            return;
        auto const& file = chance_.of(all);
        switch (chance_.below(5)) {
        case 0:
            tell("/api/chapter/new", { { "title", "What " + words_.next(author) + " did" } });
            break;
        case 1:
            tell("/api/chapter/split", { { "path", file }, { "at", 2 + chance_.below(3) }, { "title", "Later" } });
            break;
        case 2:
            tell("/api/chapter/join", { { "path", file } });
            break;
        case 3:
            tell("/api/chapter/remove", { { "path", file } });
            break;
        default:
            auto order = all;
            // Moves the first chapter to the end: 1, 2, 3 becomes 2, 3, 1.
            std::ranges::rotate(order, order.begin() + 1);
            tell("/api/order", { { "files", order } });
        }
        say(author + " changes which chapters there are");
        // The chapter that was open may be gone or be called otherwise now, so the next write()
        // opens one afresh.
        file_.clear();
    }

    // With git at hand half of the calls go to use_git(). Of the rest two in three record a
    // version, one in six makes a branch, and one in six switches to a branch if the history names
    // one. Like change_chapters() it saves first and lets go of the chapter afterwards, since the
    // files may be different ones then.
    void change_history()
    {
        if (!save())
            return;
        auto const name = words_.next(author);
        if (!others_folder.empty() && chance_.one_in(2)) {
            use_git();
        } else if (chance_.below(3)) {
            tell("/api/save", { { "message", name } });
        } else if (chance_.one_in(2)) {
            tell("/api/branch", { { "name", name }, { "record", true } });
        } else if (auto const history = ask("/api/history"); history.contains("branches") && !history["branches"].empty()) {
            tell("/api/switch", { { "branch", chance_.of(history["branches"]) } });
        }
        say(author + " changes the history");
        file_.clear();
    }

    // The braces send the output of the whole command away, also where it joins several with &&,
    // and nothing runs if the folder cannot be entered. Only the first command gets its "git "
    // here; further ones have to bring their own. The path stands in single quotes, so it must not
    // contain one.
    bool git(std::string const& command) const { return std::system(("cd '" + folder.string() + "' && { git " + command + "; } >/dev/null 2>&1").c_str()) == 0; }

    void use_git()
    {
        // Ends in two dashes, to which "no-rebase" or "rebase" is added below. The other machine's
        // folder serves as the remote, and its HEAD is what is pulled.
        auto const pull = "pull --no-edit '" + others_folder.string() + "' HEAD --";
        // Some of these are meant to fail at times, as when there are not that many versions to go
        // back to. Going back leaves no branch checked out until something like "switch main"
        // follows.
        std::vector<std::string> const commands { "add -A && git commit -m 'By hand'", "checkout HEAD~" + std::to_string(1 + chance_.below(3)), "switch main", pull + "no-rebase", pull + "rebase" };
        auto const& command = chance_.of(commands);
        say(author + " types git " + command + (git(command) ? "" : ", which fails"));
        finish_what_git_began();
    }

    // Keeps both texts but one book file, and then types what the refusal says, until git has come to its end.
    void finish_what_git_began()
    {
        // Each turn tries to record a version and follows the commands the refusal quotes. It ends
        // when none is quoted, whether the version was recorded or refused for another reason. The
        // limit keeps a refusal that repeats itself from holding up the trial for good.
        for (int tries = 0; tries < 20; ++tries) {
            auto const refusal = tell("/api/save", { { "message", "After git" } }).value("error", "");
            auto const parts = split(refusal, "“git ");
            if (parts.size() < 2)
                return;
            git("diff --name-only --diff-filter=U -- book.toml | xargs -r git checkout --ours --");
            // Takes out only the lines with conflict marks, so both texts stay, one after the
            // other. Files are chosen by the opening or closing marks, so a row of equals signs in
            // any other file is left alone.
            git("grep -lE '^(<<<<<<<|>>>>>>>)' | xargs -r sed -i -E '/^(<<<<<<<|=======|>>>>>>>)/d'");
            // The first part is what stands before the first command. A refusal like "First “git
            // add -A”, then “git commit”" gives "add -A" and "commit", each cut off at its closing
            // quotation mark. The editor is set to "true", which ends at once and leaves git's own
            // message, so no command waits for somebody to type.
            for (auto const part : std::span(parts).subspan(1))
                git("-c core.editor=true " + std::string(part.substr(0, part.find("”"))));
        }
    }

    Chance& chance_;
    Words& words_;
    std::shared_ptr<BookContext> window_ = std::make_shared<BookContext>();
    std::string file_;
    // What is shown, what was shown when the chapter was opened or last taken from disk, what was
    // last saved since then (null if nothing was), and the revision that the next save builds on.
    Json blocks_, at_opening_, written_, revision_;
    bool is_dirty_ = false, is_asked_ = false;
};

// ---- The synchroniser ----

class Synchroniser {
public:
    Synchroniser(Machine& ann, Machine& ben, Chance& chance, bool carries_history)
        : machines_ { &ann, &ben }
        , chance_(chance)
        , carries_history_(carries_history)
    {
    }

    // Some of what differs, in any order. git's objects are called otherwise each time, so chance may not choose among them.
    void carry_some()
    {
        auto names = differing();
        // The objects end up behind the other names and are carried all together or not at all, so
        // the number of draws does not depend on them. When they are left for later, a branch can
        // arrive before the objects it points to.
        auto const objects = std::ranges::partition(names, [](std::string const& name) { return !name.starts_with(".git/objects/"); });
        if (chance_.one_in(2))
            std::ranges::for_each(objects, [&](std::string const& name) { carry(name); });
        names.erase(objects.begin(), objects.end());
        for (auto count = chance_.below(8); count > 0 && !names.empty(); --count) {
            auto const place = names.begin() + static_cast<std::ptrdiff_t>(chance_.below(names.size()));
            // Carried before it is erased, since the place refers into the list.
            carry(*place);
            names.erase(place);
        }
    }

    void carry_all()
    {
        // Carrying can leave conflicted copies and lets the windows look, so the list is made anew
        // after each pass. It ends only when both folders have exactly what is remembered.
        for (auto names = differing(); !names.empty(); names = differing())
            for (auto const& name : names)
                carry(name);
    }

private:
    using Bytes = std::optional<std::string>;

    Bytes bytes_at(int side, std::string const& name) const
    {
        auto const read = files::read(machines_[side]->folder / name);
        return read ? Bytes(*read) : std::nullopt;
    }

    void list(fs::path const& root, std::set<std::string>& names) const
    {
        for (fs::recursive_directory_iterator entry(root), end; entry != end; ++entry) {
            // Stops at the .git folder itself, so that each machine keeps a history of its own and
            // only the book's files travel.
            if (!carries_history_ && entry->path().filename() == ".git")
                entry.disable_recursion_pending();
            else if (entry->is_regular_file())
                names.insert(entry->path().lexically_relative(root).string());
        }
    }

    std::vector<std::string> differing() const
    {
        std::set<std::string> names;
        for (auto const* machine : machines_)
            list(machine->folder, names);
        // A file that has gone from both folders is found only through what is remembered of it.
        for (auto const& [name, bytes] : known_)
            names.insert(name);
        std::vector<std::string> differing;
        for (auto const& name : names) {
            auto const known = known_.find(name);
            // At first nothing is remembered, so every file counts as differing though both have
            // the same. carry() then only remembers it. Until that has happened, a change on one
            // side looks like a change on both.
            auto const both = known == known_.end() ? Bytes() : Bytes(known->second);
            if (bytes_at(0, name) != both || bytes_at(1, name) != both)
                differing.push_back(name);
        }
        return differing;
    }

    void carry(std::string const& name)
    {
        auto const known = known_.find(name);
        auto const before = known == known_.end() ? Bytes() : Bytes(known->second);
        // Read once, before anything is put anywhere. What is remembered in the end is what was
        // read here, so a later change shows up as a new difference.
        Bytes const now[] = { bytes_at(0, name), bytes_at(1, name) };
        if (now[0] != now[1]) {
            // Two different texts, both changed since they last agreed, are the only case that
            // needs a copy. If the text was "A" and one side has "B", "B" is brought to the other;
            // if one side has deleted "A" and the other still has it, the deletion is brought.
            if (now[0] != before && now[1] != before && now[0] && now[1])
                return keep_both(name, now);
            // What is gone on one side and changed on the other stays.
            auto const newer = now[0] == before || (!now[0] && now[1] != before) ? 1 : 0;
            put(1 - newer, name, now[newer]);
        }
        // The same choice as above, made again because this also runs when both sides are already
        // equal and nothing had to be put.
        remember(name, now[0] == before || (!now[0] && now[1] != before) ? now[1] : now[0]);
    }

    void keep_both(std::string const& name, Bytes const (&now)[2])
    {
        auto const winner = static_cast<int>(chance_.below(2));
        fs::path const file(name);
        auto const stem = file.stem().string(), extension = file.extension().string();
        auto const date = std::to_string(++copies_);
        // Now and then the loser's text is overwritten without a copy, but only where the loser's
        // window has the chapter open and would notice each missing word. Anywhere else the words
        // would be lost through no fault of the program under trial.
        if (chance_.one_in(4) && machines_[1 - winner]->would_miss(name, *now[1 - winner], *now[winner])) {
            say("too quick to see that " + machines_[1 - winner]->author + " has just saved " + name);
            put(1 - winner, name, now[winner]);
            return remember(name, now[winner]);
        }
        // The copy stays in the file's own folder under one of two styles of name. If Ben loses
        // 01-storm.md and it is the third copy, it is called "01-storm (Ben's conflicted copy
        // 3).md" or "01-storm.sync-conflict-20261227-3-ABCDEFG.md". The number goes up with each,
        // so no two copies get the same name.
        auto const beside = file.parent_path()
            / (chance_.one_in(2) ? stem + " (" + machines_[1 - winner]->author + "'s conflicted copy " + date + ")" + extension
                                 : stem + ".sync-conflict-20261227-" + date + "-ABCDEFG" + extension);
        say("both changed " + name + "; " + machines_[1 - winner]->author + "'s goes to " + beside.filename().string());
        for (int side : { 0, 1 }) {
            // The copy is put before the winner, so the losing text is already beside the chapter
            // when its own file is overwritten.
            put(side, beside.string(), now[1 - winner]);
            put(side, name, now[winner]);
        }
        remember(beside.string(), now[1 - winner]);
        remember(name, now[winner]);
    }

    // Gone on both sides and not known yet are the same state: no entry.
    void remember(std::string const& name, Bytes const& bytes)
    {
        if (bytes)
            known_[name] = *bytes;
        else
            known_.erase(name);
    }

    void put(int side, std::string const& name, Bytes const& bytes)
    {
        auto& machine = *machines_[side];
        auto const file = machine.folder / name;
        // In keep_both() the winner's side has its text already. Nothing is written there, the
        // window is not made to look and no chance is drawn.
        if (bytes_at(side, name) == bytes)
            return;
        if (bytes)
            fs::create_directories(file.parent_path());
        // Objects are written without a draw, a look or a word, because their names and number
        // change from one run to the next and would spoil the repetition.
        if (name.starts_with(".git/objects/")) {
            std::ofstream(file, std::ios::binary) << bytes.value_or("");
            return;
        }
        say("brings " + name + " to " + machine.author + (bytes ? "" : ", as gone"));
        if (!bytes) {
            fs::remove(file);
        } else {
            if (chance_.one_in(3)) { // in place, and the window looks meanwhile
                // The file is cut at any length from nothing to the whole. The stream is closed at
                // the end of this statement, so the window really finds that beginning when it
                // looks.
                std::ofstream(file, std::ios::binary) << bytes->substr(0, chance_.below(bytes->size() + 1));
                machine.look();
                std::ofstream(file, std::ios::binary) << *bytes;
            } else {
                // The part file lies in the same folder, so that the renaming replaces the chapter
                // in one step. The window looks while the part file is still there and the old
                // text is in place.
                auto const arriving = file.parent_path() / (".~" + file.filename().string() + ".part");
                std::ofstream(arriving, std::ios::binary) << *bytes;
                machine.look();
                fs::rename(arriving, file);
            }
            // Up to 99,999 seconds back, more than a day, so a newer text can arrive with an older
            // time than the one it replaces.
            fs::last_write_time(file, fs::file_time_type::clock::now() - std::chrono::seconds(chance_.below(100'000)));
        }
    }

    Machine* machines_[2];
    Chance& chance_;
    bool carries_history_;
    std::map<std::string, std::string> known_; // what both had when they last agreed
    int copies_ = 0;
};

// ---- One trial ----

// Chapters, conflicted copies, and what was taken out.
std::string words_in_files(fs::path const& folder)
{
    std::string all;
    // A folder that cannot be opened as a book counts as having no words. They must then be on
    // screen or in a version.
    auto const project = project::open(folder);
    if (!project)
        return all;
    auto found = project::manuscript_files(*project).value_or(std::vector<fs::path> {});
    std::ranges::transform(project::conflicted_copies(*project), std::back_inserter(found), &project::ConflictedCopy::file);
    for (auto const& place : { folder / "removed", (folder / others_chapter).parent_path() })
        std::ranges::move(files::read_dir(place).value_or(std::vector<fs::path> {}), std::back_inserter(found));
    for (auto const& file : found)
        all += files::read(file).value_or("") + "\n";
    return all;
}

bool is_in_a_version(fs::path const& folder, std::string const& word)
{
    // Searches every commit that a local branch leads to. Without any commit, xargs starts
    // nothing. The word needs no quotes, since it is made of letters and digits only.
    auto const line = "cd '" + folder.string() + "' && git rev-list --branches 2>/dev/null | xargs -r git grep -q " + word + " 2>/dev/null";
    return std::system(line.c_str()) == 0;
}

class Trial {
public:
    // An odd seed has the synchroniser carry .git as well, and nobody types git commands. An even
    // seed keeps the histories apart and gives each machine the other's folder to pull from. Ann's
    // book has to be written before Ben's is copied from it, which the order of the members
    // ensures.
    Trial(fs::path const& scratch, unsigned seed)
        : chance_(seed)
        , ann_("Ann", write_book(scratch / "ann"), chance_, words_)
        , ben_("Ben", copied(scratch / "ann", scratch / "ben"), chance_, words_)
        , synchroniser_(ann_, ben_, chance_, seed % 2)
    {
        if (seed % 2 == 0) {
            ann_.others_folder = ben_.folder;
            ben_.others_folder = ann_.folder;
        }
    }

    // Gives how many words were lost, or requests refused in the end.
    int run(int rounds)
    {
        for (int round = 0; round < rounds; ++round) {
            say("round " + std::to_string(round));
            (chance_.one_in(2) ? ann_ : ben_).do_something();
            // While offline nothing is carried, so both sides drift apart and more conflicts come
            // at once. One round in twenty begins such a spell, of 0 to 19 further rounds.
            if (is_offline_ > 0)
                --is_offline_;
            else if (chance_.one_in(20))
                is_offline_ = static_cast<int>(chance_.below(20));
            else
                synchroniser_.carry_some();
            look_for_losses("round " + std::to_string(round), { &ann_, &ben_ });
        }
        // Several turns, because finishing on one side can write a chapter anew or leave a copy,
        // which the other then has to receive and answer in its turn.
        for (int time = 0; time < 4; ++time) {
            ann_.finish();
            synchroniser_.carry_all();
            ben_.finish();
            synchroniser_.carry_all();
        }
        for (auto* machine : { &ann_, &ben_ }) {
            // Who goes back to an older version with git takes the other along, and only one of them has the newer ones.
            auto const places = machine->others_folder.empty() ? std::vector<Machine*> { machine } : std::vector<Machine*> { &ann_, &ben_ };
            // Where the history is carried, each machine must have every word by itself in the
            // end, not just the two together as during the rounds.
            look_for_losses("the end, at " + machine->author + "'s", places);
            if (auto const refusals = machine->refusals(); !refusals.empty()) {
                std::cout << "REFUSED at " << machine->author << "'s: " << refusals << std::endl;
                ++lost_;
            }
        }
        return lost_;
    }

private:
    static fs::path write_book(fs::path const& folder)
    {
        auto const put = [&](std::string const& name, std::string_view text) {
            fs::create_directories((folder / name).parent_path());
            std::ofstream(folder / name) << text;
        };
        put("book.toml", "[book]\ntitle = \"Road\"\nauthor = \"Ann Ott\"\n");
        put("manuscript/01-storm.md", "# The Storm\n\nIt was late.\n\nNobody slept.\n");
        put("manuscript/02-calm.md", "# Die Stille über dem Fluß\n\nEs war früh, und schön.\n");
        put("manuscript/03-end.md", "# The End\n\nAll went home.\n");
        put("other/book.toml", "[book]\ntitle = \"Sea\"\nauthor = \"Ann Ott\"\n");
        put(others_chapter, "# The Sea\n\nIt was calm.\n");
        // Recorded before .gitignore is written, so the chapter and the other book are tracked
        // although they are ignored from then on. The other way round they might not be in the
        // first version.
        vcs::record_version(vcs::init_repository(folder).value(), "Start").value();
        put(".gitignore", "build/\nreview/\nmanuscript/01*\nother/\n"); // by now, and what is recorded stays so
        return folder;
    }

    // The copy includes .git, so both machines begin with the same history.
    static fs::path copied(fs::path const& from, fs::path const& to)
    {
        fs::copy(from, to, fs::copy_options::recursive);
        return to;
    }

    void look_for_losses(std::string const& when, std::vector<Machine*> const& places)
    {
        std::string all;
        for (auto const* machine : places)
            all += words_in_files(machine->folder) + machine->on_screen();
        // A copy, since forget() takes words out of the original while this loop runs.
        auto const saved = words_.all_saved();
        for (auto const& word : saved) {
            // The texts are searched first, because asking for a version starts git once for each
            // word and folder.
            auto const is_there = all.contains(word) || std::ranges::any_of(places, [&](auto const* machine) { return is_in_a_version(machine->folder, word); });
            if (is_there)
                continue;
            std::cout << "LOST " << word << " in " << when << std::endl;
            words_.forget(word);
            ++lost_;
        }
    }

    // Members are built in this order. The machines and the synchroniser keep references to chance
    // and words, and the synchroniser points to both machines, so each must come after what it
    // uses.
    Chance chance_;
    Words words_;
    Machine ann_, ben_;
    Synchroniser synchroniser_;
    int is_offline_ = 0; // for so many rounds
    int lost_ = 0;
};

int run_all(unsigned first, unsigned count, int rounds)
{
    auto const home = scratch_folder("trial", "home").value(); // git's library looks for it only once
    // Commits need a name and an address. With a home of its own, the trial does not depend on the
    // settings of whoever runs it.
    std::ofstream(home.path() / ".gitconfig") << "[user]\nname = Ann Ott\nemail = ann@example.org\n";
    setenv("HOME", home.path().c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.path().c_str(), 1);
    int wrong = 0;
    for (auto seed = first; seed < first + count; ++seed) {
        auto const scratch = scratch_folder("trial", std::to_string(seed)).value();
        std::cout << "seed " << seed << std::endl;
        // Counts books, not words: a seed with five losses adds one. The result becomes the exit
        // code, 0 only if no book went wrong.
        wrong += Trial(scratch.path(), seed).run(rounds) > 0;
    }
    std::cout << count << " books, " << wrong << " wrong" << std::endl;
    return wrong != 0;
}

}
}

int main(int argument_count, char** arguments)
{
    // Without arguments it is seed 0, one book and 200 rounds. An argument that does not begin
    // with a number makes stoul() throw.
    auto const number = [&](int at, unsigned usual) { return argument_count > at ? static_cast<unsigned>(std::stoul(arguments[at])) : usual; };
    folvane::is_talking = std::getenv("FOLVANE_TRIAL") != nullptr;
    return folvane::run_all(number(1, 0), number(2, 1), static_cast<int>(number(3, 200)));
}
