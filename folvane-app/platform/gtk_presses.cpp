#include "folvane-app/platform/gtk_presses.hpp"

#include <gtk/gtk.h>
#include <utility>
#include <vector>

namespace folvane::app {

namespace {

constexpr guint longest_wait = 5000; // milliseconds: a page that hangs tells of no press

class Presses {
public:
    Presses() = default;
    Presses(Presses const&) = delete;
    ~Presses()
    {
        stop_waiting();
        for (auto* event : held_)
            gdk_event_unref(event);
    }

    // Gives whether the event stays here.
    bool take(GdkEvent* event)
    {
        auto const type = gdk_event_get_event_type(event);
        auto const is_key = type == GDK_KEY_PRESS || type == GDK_KEY_RELEASE;
        auto const is_button = type == GDK_BUTTON_PRESS || type == GDK_BUTTON_RELEASE;
        if ((is_key && timer_) || (is_button && !held_.empty())) {
            held_.push_back(gdk_event_ref(event));
            return true;
        }
        if (type == GDK_BUTTON_PRESS) {
            stop_waiting();
            auto const on_time = +[](gpointer self) {
                static_cast<Presses*>(self)->timer_ = 0;
                static_cast<Presses*>(self)->let_go();
            };
            timer_ = g_timeout_add_once(longest_wait, on_time, this);
        }
        return false;
    }

    // They come by here again, and a press among them holds back those behind it.
    void let_go()
    {
        stop_waiting();
        for (auto* event : std::exchange(held_, {})) {
            gdk_display_put_event(gdk_event_get_display(event), event);
            gdk_event_unref(event);
        }
    }

private:
    void stop_waiting()
    {
        if (auto const timer = std::exchange(timer_, 0))
            g_source_remove(timer);
    }

    std::vector<GdkEvent*> held_;
    guint timer_ = 0; // while a press is on its way to the page
};

}

void keep_keys_behind_presses(WebKitWebView* page)
{
    auto* messages = webkit_web_view_get_user_content_manager(page);
    auto* presses = new Presses;
    g_object_set_data_full(G_OBJECT(messages), "folvane-presses", presses, [](gpointer held) { delete static_cast<Presses*>(held); });

    auto* events = gtk_event_controller_legacy_new();
    gtk_event_controller_set_propagation_phase(events, GTK_PHASE_CAPTURE);
    auto const on_event = +[](GtkEventController*, GdkEvent* event, Presses* self) -> gboolean { return self->take(event); };
    g_signal_connect(events, "event", G_CALLBACK(on_event), presses);
    gtk_widget_add_controller(GTK_WIDGET(page), events);

    webkit_user_content_manager_register_script_message_handler(messages, "pressed", nullptr);
    auto const on_message = +[](WebKitUserContentManager*, JSCValue*, Presses* self) { self->let_go(); };
    g_signal_connect(messages, "script-message-received::pressed", G_CALLBACK(on_message), presses);
    // A page hears only of one of the two when another button counts as held, or when it has taken the pointer for itself.
    constexpr auto tell = "for (const kind of ['pointerdown', 'mousedown']) addEventListener(kind, () => webkit.messageHandlers.pressed.postMessage(0), true)";
    auto* script = webkit_user_script_new(tell, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
    webkit_user_content_manager_add_script(messages, script);
    webkit_user_script_unref(script);
}

}
