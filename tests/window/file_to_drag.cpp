// Stands in for a file manager: a small window in the corner of the screen, out of which the named file can be dragged.
// It prints a line once it is there.
#include <cstdio>
#include <gtk/gtk.h>

int main(int count, char** arguments)
{
    if (count != 2)
        return 2;
    gtk_init();
    auto* file = g_file_new_for_path(arguments[1]);
    auto* source = gtk_drag_source_new();
    gtk_drag_source_set_content(source, gdk_content_provider_new_typed(GDK_TYPE_FILE_LIST, gdk_file_list_new_from_array(&file, 1)));

    auto* window = gtk_window_new();
    gtk_window_set_decorated(GTK_WINDOW(window), FALSE);
    gtk_window_set_default_size(GTK_WINDOW(window), 100, 100);
    gtk_widget_add_controller(window, GTK_EVENT_CONTROLLER(source));
    auto const say_so = +[](GtkWidget*, GdkFrameClock*, gpointer) -> gboolean {
        std::puts("shown");
        std::fflush(stdout);
        return G_SOURCE_REMOVE;
    };
    gtk_widget_add_tick_callback(window, say_so, nullptr, nullptr);
    gtk_window_present(GTK_WINDOW(window));
    for (;;)
        g_main_context_iteration(nullptr, TRUE);
}
