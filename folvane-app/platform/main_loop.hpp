// GTK and every WebKit object belong to the main thread. Work for them is posted there; whoever needs its result waits.
#pragma once

#include <exception>
#include <functional>
#include <future>
#include <glib-object.h>
#include <glib.h>
#include <memory>
#include <type_traits>

namespace folvane::app {

struct Unref {
    void operator()(gpointer object) const { g_object_unref(object); }
};
template <typename Object> using Owned = std::unique_ptr<Object, Unref>;

inline bool is_on_main_thread() { return g_main_context_is_owner(g_main_context_default()); }

// Runs the work on the main thread, a little later.
void post(std::function<void()> work);

// A reference that other threads may carry, to an object that only the main thread may touch. Whichever thread drops the
// last copy, the object is released on the main one.
template <typename Object> class MainThreadRef {
public:
    template <typename Release = Unref>
    explicit MainThreadRef(Object* taken_over, Release release = {})
        : object_(taken_over, [release](Object* last) { post([release, last] { release(last); }); })
    {
    }

    Object* get() const { return object_.get(); } // on the main thread only

private:
    std::shared_ptr<Object> object_;
};

// Runs the work on the main thread and gives what it gives.
template <typename Work> std::invoke_result_t<Work> on_main_thread(Work work)
{
    if (is_on_main_thread())
        return work();
    std::promise<std::invoke_result_t<Work>> result;
    post([&] {
        if constexpr (std::is_void_v<std::invoke_result_t<Work>>) {
            work();
            result.set_value();
        } else {
            result.set_value(work());
        }
    });
    return result.get_future().get();
}

}
