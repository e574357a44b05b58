#include "folvane-app/platform/gtk_drops.hpp"

#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/unicode.hpp"

#include <nlohmann/json.hpp>

namespace folvane::app {

namespace {

using nlohmann::json;

constexpr std::uintmax_t most_bytes = 200'000'000; // of one drop: a film is neither a manuscript nor a cover

void tell(WebKitWebView* page, json const& drag)
{
    auto const script = "window.folvaneDrag?.(" + drag.dump() + ")";
    webkit_web_view_evaluate_javascript(page, script.c_str(), -1, nullptr, nullptr, nullptr, nullptr, nullptr);
}

json drag_at(GtkDropTarget* target, WebKitWebView* page, double x, double y)
{
    gtk_widget_translate_coordinates(gtk_event_controller_get_widget(GTK_EVENT_CONTROLLER(target)), GTK_WIDGET(page), x, y, &x, &y);
    return { { "x", x }, { "y", y } };
}

json files_in(GSList const* list)
{
    auto read = json::array();
    for (auto room = most_bytes; list; list = list->next) {
        auto const* name = g_file_peek_path(G_FILE(list->data));
        files::Path const path = name ? name : "";
        std::error_code no_size;
        if (std::filesystem::file_size(path, no_size) > room || no_size)
            continue;
        if (auto const bytes = files::read(path)) {
            room -= std::min<std::uintmax_t>(room, bytes->size());
            read.push_back({ { "name", valid_utf8(path.filename().string()) }, { "data", encode_base64(*bytes) } });
        }
    }
    return read;
}

// The web view never ends a drag of its own, so the picture of the dragged words would stand over the text until the next.
void hide_picture_once_dropped(GdkDrag* drag)
{
    constexpr auto mark = "folvane-hides-picture";
    if (g_object_get_data(G_OBJECT(drag), mark))
        return;
    g_object_set_data(G_OBJECT(drag), mark, drag);
    g_signal_connect(drag, "drop-performed", G_CALLBACK(+[](GdkDrag* dropped, gpointer) { gdk_drag_drop_done(dropped, TRUE); }), nullptr);
}

// Never a drag that began in a page of ours: by naming a file in it, the page could read any.
gboolean accepts(GtkDropTarget*, GdkDrop* drop, gpointer)
{
    if (auto* ours = gdk_drop_get_drag(drop))
        hide_picture_once_dropped(ours);
    auto* formats = gdk_drop_get_formats(drop);
    auto const is_link = gdk_content_formats_contain_mime_type(formats, "_NETSCAPE_URL");
    return !gdk_drop_get_drag(drop) && !is_link && gdk_content_formats_contain_mime_type(formats, "text/uri-list");
}

GdkDragAction moved(GtkDropTarget* target, double x, double y, WebKitWebView* page)
{
    tell(page, drag_at(target, page, x, y));
    return GDK_ACTION_COPY;
}

void left(GtkDropTarget*, WebKitWebView* page) { tell(page, nullptr); }

gboolean dropped(GtkDropTarget* target, GValue const* value, double x, double y, WebKitWebView* page)
{
    auto drag = drag_at(target, page, x, y);
    drag["files"] = files_in(static_cast<GSList const*>(g_value_get_boxed(value)));
    tell(page, drag);
    return TRUE;
}

}

void hand_dragged_files_to(WebKitWebView* page, GtkWindow* window)
{
    auto* target = gtk_drop_target_new(GDK_TYPE_FILE_LIST, GDK_ACTION_COPY);
    gtk_event_controller_set_propagation_phase(GTK_EVENT_CONTROLLER(target), GTK_PHASE_CAPTURE);
    g_signal_connect(target, "accept", G_CALLBACK(accepts), nullptr);
    g_signal_connect_object(target, "motion", G_CALLBACK(moved), page, G_CONNECT_DEFAULT);
    g_signal_connect_object(target, "leave", G_CALLBACK(left), page, G_CONNECT_DEFAULT);
    g_signal_connect_object(target, "drop", G_CALLBACK(dropped), page, G_CONNECT_DEFAULT);
    gtk_widget_add_controller(GTK_WIDGET(window), GTK_EVENT_CONTROLLER(target));
}

}
