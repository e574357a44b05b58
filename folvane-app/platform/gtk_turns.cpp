/*
 * Keeps key and button events in order on their way to the web view by holding back the ones that
 * would overtake. Events reach take on the window before the page's widget sees them, and it lets
 * them through or queues them. A press that is away holds keys back, and unanswered keys hold back
 * presses and shortcuts. The page's message, the answer to a small script or the timer then calls
 * go_on, which puts the queue back into GDK, so each event runs through take again.
 */
#include "folvane-app/platform/gtk_turns.hpp"

#include <algorithm>
#include <utility>
#include <vector>

namespace folvane::app {

namespace {

constexpr guint longest_wait = 15000; // milliseconds: a page that hangs tells of nothing

bool is_key(GdkEvent* event)
{
    auto const type = gdk_event_get_event_type(event);
    return type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE;
}

bool is_button(GdkEvent* event)
{
    auto const type = gdk_event_get_event_type(event);
    return type == GDK_BUTTON_PRESS || type == GDK_BUTTON_RELEASE;
}

// A menu or a screen takes the letters that come after it.
bool may_open_something(GdkEvent* event)
{
    auto const type = gdk_event_get_event_type(event);
    // A lambda, so that the key value is read only once the type is known to be a key press.
    auto const is_shortcut = [&] { return gdk_event_get_modifier_state(event) & (GDK_CONTROL_MASK | GDK_ALT_MASK) || gdk_key_event_get_keyval(event) == GDK_KEY_F10; };
    return type == GDK_BUTTON_PRESS || (type == GDK_KEY_PRESS && is_shortcut());
}

class Turns {
public:
    explicit Turns(WebKitWebView* page)
        : page_(page)
    {
    }
    Turns(Turns const&) = delete;
    ~Turns()
    {
        // A timer left running would call into the deleted object.
        stop_timer();
        for (auto* event : held_)
            gdk_event_unref(event);
    }

    // Gives whether the event stays here.
    bool take(GdkEvent* event)
    {
        // The pointer's moves wait only behind a held button event, or a drag would reach the page
        // before its press. Other moves pass freely.
        auto const is_drag = gdk_event_get_event_type(event) == GDK_MOTION_NOTIFY && std::ranges::any_of(held_, is_button);
        if (!is_key(event) && !is_button(event) && !is_drag)
            return false;
        // Once one event waits, later keys and buttons wait behind it, even those that could go by
        // themselves.
        if (!held_.empty() || must_wait(event)) {
            held_.push_back(gdk_event_ref(event));
            // A running timer is left alone, so a stream of held events can't put off the moment
            // when waiting ends.
            if (!timer_)
                start_timer();
            return true;
        }
        if (is_key(event)) {
            ++keys_away_;
            ask_page();
        }
        return false;
    }

    void press_goes_to_page()
    {
        // Called from the page's own controller, after take has let the press through. Keys are
        // held from here until press_arrived or the timer.
        press_is_away_ = true;
        start_timer();
    }

    void press_arrived()
    {
        press_is_away_ = false;
        go_on();
    }

private:
    // Plain letters don't wait for earlier letters: with two keys unanswered, a third letter
    // passes, while a press or Ctrl with a letter waits.
    bool must_wait(GdkEvent* event) const { return (is_key(event) && press_is_away_) || (keys_away_ > 0 && may_open_something(event)); }

    // The web view sends a key when the page is done with the one before. So each answer is about one more of them.
    void ask_page()
    {
        // One script is under way at a time. After three quick keys the count is 3, and the
        // answers, each asking for the next, take it to 2, 1 and 0.
        if (std::exchange(is_asked_, true))
            return;
        auto const on_answer = +[](GObject*, GAsyncResult*, gpointer data) {
            auto* self = static_cast<Turns*>(data);
            self->is_asked_ = false;
            // The timer may have set the count to 0 while a script was still out, and its late
            // answer must not make it negative.
            self->keys_away_ = std::max(self->keys_away_ - 1, 0);
            if (self->keys_away_ > 0)
                self->ask_page();
            self->go_on();
        };
        webkit_web_view_evaluate_javascript(page_, "0", -1, nullptr, nullptr, nullptr, on_answer, this);
    }

    // The events come by here again, and a press among them holds back the keys behind it.
    void go_on()
    {
        // The front alone decides, since whatever is behind it has to wait for it anyway.
        if (!held_.empty() && must_wait(held_.front()))
            return;
        if (!press_is_away_)
            stop_timer();
        // The queue is emptied first, because take holds back everything while it has entries. The
        // unref gives back the reference that take took.
        for (auto* event : std::exchange(held_, {})) {
            gdk_display_put_event(gdk_event_get_display(event), event);
            gdk_event_unref(event);
        }
    }

    void start_timer()
    {
        stop_timer();
        auto const on_time = +[](gpointer data) {
            auto* self = static_cast<Turns*>(data);
            // The source ends by itself after this call, so its number is cleared before go_on
            // reaches stop_timer. With both waits given up, nothing keeps the front back.
            self->timer_ = 0;
            self->press_is_away_ = false;
            self->keys_away_ = 0;
            self->go_on();
        };
        timer_ = g_timeout_add_once(longest_wait, on_time, this);
    }

    void stop_timer()
    {
        if (auto const timer = std::exchange(timer_, 0))
            g_source_remove(timer);
    }

    WebKitWebView* page_;
    std::vector<GdkEvent*> held_;
    bool press_is_away_ = false; // on its way to the page
    // Counts key events let through and not yet answered, releases as well as presses.
    int keys_away_ = 0;
    bool is_asked_ = false;
    guint timer_ = 0; // while something is waited for
};

void listen(gpointer widget, gboolean (*on_event)(GtkEventController*, GdkEvent*, Turns*), Turns* turns)
{
    auto* events = gtk_event_controller_legacy_new();
    // In the capture phase the window's controller runs before those of the widgets inside it, and
    // a TRUE from it keeps the event from them.
    gtk_event_controller_set_propagation_phase(events, GTK_PHASE_CAPTURE);
    g_signal_connect(events, "event", G_CALLBACK(on_event), turns);
    gtk_widget_add_controller(GTK_WIDGET(widget), events);
}

}

void keep_turns(GtkWindow* window, WebKitWebView* page)
{
    auto* messages = webkit_web_view_get_user_content_manager(page);
    auto* turns = new Turns(page);
    // The content manager owns the object and deletes it when it is itself finalized.
    g_object_set_data_full(G_OBJECT(messages), "folvane-turns", turns, [](gpointer held) { delete static_cast<Turns*>(held); });

    auto const on_any = +[](GtkEventController*, GdkEvent* event, Turns* self) -> gboolean { return self->take(event); };
    listen(window, on_any, turns);
    auto const on_page = +[](GtkEventController*, GdkEvent* event, Turns* self) -> gboolean {
        // Listening on the page's widget leaves out presses elsewhere in the window, such as on a
        // title bar, for which no message would come.
        if (gdk_event_get_event_type(event) == GDK_BUTTON_PRESS)
            self->press_goes_to_page();
        return FALSE;
    };
    listen(page, on_page, turns);

    webkit_user_content_manager_register_script_message_handler(messages, "pressed", nullptr);
    auto const on_message = +[](WebKitUserContentManager*, JSCValue*, Turns* self) { self->press_arrived(); };
    g_signal_connect(messages, "script-message-received::pressed", G_CALLBACK(on_message), turns);
    // A page hears only of one of the two when another button counts as held, or when it has taken the pointer for itself.
    constexpr auto tell = "for (const kind of ['pointerdown', 'mousedown']) addEventListener(kind, () => webkit.messageHandlers.pressed.postMessage(0), true)";
    // Added at document start and listening in the capture phase, the script hears of a press
    // before handlers further down in the page can stop it.
    auto* script = webkit_user_script_new(tell, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(messages, script);
    webkit_user_script_unref(script);
}

}
