// Stands in for what manages the machine's shutdowns. It prints a line when a program wants them to wait for it, says that the machine
// goes down when it gets SIGUSR1, and ends when that program lets it.
#include <cstdio>
#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <glib-unix.h>

namespace {

constexpr auto name = "org.freedesktop.login1", path = "/org/freedesktop/login1", manager = "org.freedesktop.login1.Manager";
constexpr auto description = "<node><interface name='org.freedesktop.login1.Manager'><method name='Inhibit'>"
                             "<arg type='s' direction='in'/><arg type='s' direction='in'/><arg type='s' direction='in'/><arg type='s' direction='in'/>"
                             "<arg type='h' direction='out'/></method></interface></node>";

GMainLoop* loop = nullptr;

// The program holds one end of a pipe. The other one tells when it is closed.
void hold(GDBusConnection*, char const*, char const*, char const*, char const*, GVariant* wish, GDBusMethodInvocation* call, gpointer)
{
    char const *what = nullptr, *how = nullptr;
    g_variant_get(wish, "(&s&s&s&s)", &what, nullptr, nullptr, &how);
    int ends[2];
    g_unix_open_pipe(ends, FD_CLOEXEC, nullptr);
    auto const on_end = +[](int, GIOCondition, gpointer) -> gboolean {
        g_main_loop_quit(loop);
        return G_SOURCE_REMOVE;
    };
    g_unix_fd_add(ends[0], G_IO_HUP, on_end, nullptr);
    auto* given = g_unix_fd_list_new_from_array(&ends[1], 1);
    g_dbus_method_invocation_return_value_with_unix_fd_list(call, g_variant_new("(h)", 0), given);
    g_object_unref(given); // and our copy of that end
    std::printf("%s: %s\n", what, how);
    std::fflush(stdout);
}

gboolean shut_down(gpointer bus)
{
    g_dbus_connection_emit_signal(G_DBUS_CONNECTION(bus), nullptr, path, manager, "PrepareForShutdown", g_variant_new("(b)", TRUE), nullptr);
    return G_SOURCE_CONTINUE;
}

}

int main()
{
    auto* bus = g_bus_get_sync(G_BUS_TYPE_SYSTEM, nullptr, nullptr);
    if (!bus)
        return 1;
    loop = g_main_loop_new(nullptr, FALSE);
    GDBusInterfaceVTable const calls = { .method_call = hold, .get_property = nullptr, .set_property = nullptr, .padding = {} };
    g_dbus_connection_register_object(bus, path, g_dbus_node_info_new_for_xml(description, nullptr)->interfaces[0], &calls, nullptr, nullptr, nullptr);
    g_bus_own_name_on_connection(bus, name, G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr, nullptr, nullptr);
    g_unix_signal_add(SIGUSR1, shut_down, bus);
    g_main_loop_run(loop);
}
