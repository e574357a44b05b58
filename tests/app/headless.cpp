/*
 * Stands in for the desktop: windows, ticks, questions and spelling languages are kept in memory,
 * and what a test does is passed to the callbacks that the application gave to run. The test and
 * the application's jobs use this state from different threads, so a mutex guards it. Callbacks
 * are called without the lock, because the application may call straight back into the platform. A
 * run lasts until quit is called.
 */
#include "tests/app/headless.hpp"

#include "base/faults.hpp"

#include <future>
#include <nlohmann/json.hpp>

namespace folvane::app {

int HeadlessPlatform::run(Callbacks callbacks)
{
    callbacks_ = std::move(callbacks);
    // Called before the lock is taken, since the application may open its window from here, and
    // that needs the same mutex.
    callbacks_.started(first_arguments, first_folder);
    std::unique_lock lock(mutex_);
    changed_.notify_all();
    // The flag is checked before waiting, so a quit that came during the start is not lost.
    changed_.wait(lock, [&] { return ends_; });
    return 0;
}

void HeadlessPlatform::quit()
{
    std::lock_guard const lock(mutex_);
    ends_ = true;
    changed_.notify_all();
}

PageAnswer HeadlessPlatform::request(PageRequest request)
{
    // The callback holds a reference to this local promise. That works because the function does
    // not return before the answer is there. The answer must come exactly once: without one the
    // test hangs, and a second would throw.
    std::promise<PageAnswer> answer;
    callbacks_.request(std::move(request), [&](PageAnswer value) { answer.set_value(std::move(value)); });
    return answer.get_future().get();
}

Result<Json> HeadlessPlatform::command(std::string window, std::string name, Json arguments)
{
    std::promise<Result<Json>> answer;
    callbacks_.command({ std::move(window), std::move(name), std::move(arguments) }, [&](Result<Json> value) { answer.set_value(std::move(value)); });
    return answer.get_future().get();
}

void HeadlessPlatform::start_again(std::vector<std::string> arguments, Path working_folder) { callbacks_.started(std::move(arguments), std::move(working_folder)); }
void HeadlessPlatform::choose_menu(std::string const& id) { callbacks_.menu_chosen(id); }
void HeadlessPlatform::press_close(std::string const& window) { callbacks_.close_wanted(window); }
void HeadlessPlatform::end_from_outside() { callbacks_.ended_from_outside(); }

std::map<std::string, HeadlessPlatform::Window> HeadlessPlatform::shown() const
{
    std::lock_guard const lock(mutex_);
    return windows_;
}

bool HeadlessPlatform::tick(std::string const& menu_id) const
{
    std::lock_guard const lock(mutex_);
    auto const found = ticks_.find(menu_id);
    return found != ticks_.end() && found->second;
}

std::vector<std::string> HeadlessPlatform::spelling() const
{
    std::lock_guard const lock(mutex_);
    return spelling_;
}

std::vector<std::string> HeadlessPlatform::questions() const
{
    std::lock_guard const lock(mutex_);
    return questions_;
}

Result<void> HeadlessPlatform::open_window(std::string label, std::string title, std::string address)
{
    std::lock_guard const lock(mutex_);
    // The label is copied as the key first, and only then moved into front_.
    windows_[label] = { std::move(title), std::move(address) };
    front_ = std::move(label);
    return {};
}

void HeadlessPlatform::set_title(std::string label, std::string title)
{
    std::lock_guard const lock(mutex_);
    windows_[label].title = std::move(title);
}

void HeadlessPlatform::go_to(std::string label, std::string address)
{
    std::lock_guard const lock(mutex_);
    windows_[label].address = std::move(address);
}

void HeadlessPlatform::close_window(std::string label)
{
    std::unique_lock lock(mutex_);
    windows_.erase(label);
    // The first label in the order of the map moves to the front: if “main” closes and “book-2”
    // and “book-3” remain, it is “book-2”.
    if (front_ == label)
        front_ = windows_.empty() ? "" : windows_.begin()->first;
    // Noted under the lock, as other threads may change the windows once it is released. Both the
    // callback and quit come after the unlock: quit takes the same mutex and would block forever.
    auto const was_last = windows_.empty();
    lock.unlock();
    callbacks_.closed(label);
    if (was_last)
        quit();
}

bool HeadlessPlatform::bring_forward(std::string label)
{
    std::lock_guard const lock(mutex_);
    if (!windows_.contains(label))
        return false;
    front_ = std::move(label);
    return true;
}

std::optional<std::string> HeadlessPlatform::front_window()
{
    std::lock_guard const lock(mutex_);
    // An empty label stands for no window at all.
    return front_.empty() ? std::nullopt : std::optional(front_);
}

std::vector<std::string> HeadlessPlatform::windows()
{
    std::lock_guard const lock(mutex_);
    std::vector<std::string> labels;
    for (auto const& [label, window] : windows_)
        labels.push_back(label);
    return labels;
}

void HeadlessPlatform::run_script(std::string label, std::string script, std::function<void(Result<Json>)> done)
{
    // The page answers in a job, as a real one would answer later. The label, script and callback
    // are moved into the job, so they outlive this call.
    in_background("running a script", [this, label = std::move(label), script = std::move(script), done = std::move(done)] { done(page(label, script)); });
}

void HeadlessPlatform::set_tick(std::string menu_id, bool ticked)
{
    std::lock_guard const lock(mutex_);
    ticks_[menu_id] = ticked;
}

void HeadlessPlatform::set_spelling(std::vector<std::string> languages)
{
    std::lock_guard const lock(mutex_);
    spelling_ = std::move(languages);
}

Result<Path> HeadlessPlatform::choose(PathQuestion)
{
    std::lock_guard const lock(mutex_);
    // An empty list plays a user who closes the dialog. Otherwise each question takes the next
    // choice from the front.
    if (choices.empty())
        return fail("cancelled");
    auto choice = std::move(choices.front());
    choices.pop_front();
    return choice;
}

bool HeadlessPlatform::ask(std::string, Question question)
{
    std::lock_guard const lock(mutex_);
    // Noted before the answer is looked up, so a test sees the question even when it has prepared
    // no answer. Without one the answer is no.
    questions_.push_back(std::move(question.reason));
    if (answers.empty())
        return false;
    auto const answer = answers.front();
    answers.pop_front();
    return answer;
}

}
