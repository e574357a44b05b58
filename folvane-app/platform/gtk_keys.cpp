#include "folvane-app/platform/gtk_keys.hpp"

#include <algorithm>

namespace folvane::app {

namespace {

constexpr struct {
    guint key;
    int modifiers;
} harmful_keys[] = {
    { GDK_KEY_F7, 0 }, // hides the field's cursor; GTK 4.8 ends the program when that should blink
    { GDK_KEY_Insert, 0 }, // each letter takes the next one away, and only the cursor's shape tells of it
    { GDK_KEY_KP_Insert, 0 },
    { GDK_KEY_Menu, 0 }, // the field's own menu, which keeps the keyboard
    { GDK_KEY_F10, GDK_SHIFT_MASK },
    { GDK_KEY_period, GDK_CONTROL_MASK }, // a choice of emojis for the field, which keeps it, too
    { GDK_KEY_semicolon, GDK_CONTROL_MASK },
    { GDK_KEY_backslash, GDK_CONTROL_MASK }, // select nothing: the text has no cursor any more
    { GDK_KEY_a, GDK_CONTROL_MASK | GDK_SHIFT_MASK },
};

// The locks don't count, and neither does the Shift that a sign needs on this keyboard. A partial match would be the key of
// another layout: who has a second one may write "v" there.
bool is_harmful(GdkEvent* event)
{
    return std::ranges::any_of(harmful_keys, [&](auto const& row) { return gdk_key_event_matches(event, row.key, GdkModifierType(row.modifiers)) == GDK_KEY_MATCH_EXACT; });
}

// An input method has a use for some of them: F7 turns the word that is being written into katakana.
gboolean leave_to_input_method(GtkEventControllerKey* keys, guint, guint, GdkModifierType, WebKitWebView* page)
{
    auto* event = gtk_event_controller_get_current_event(GTK_EVENT_CONTROLLER(keys));
    if (!is_harmful(event))
        return GDK_EVENT_PROPAGATE;
    webkit_input_method_context_filter_key_event(webkit_web_view_get_input_method_context(page), event);
    return GDK_EVENT_STOP;
}

}

void keep_keys_from_harm(WebKitWebView* page)
{
    auto* keys = gtk_event_controller_key_new();
    gtk_event_controller_set_propagation_phase(keys, GTK_PHASE_CAPTURE);
    g_signal_connect(keys, "key-pressed", G_CALLBACK(leave_to_input_method), page);
    gtk_widget_add_controller(GTK_WIDGET(page), keys);
}

}
