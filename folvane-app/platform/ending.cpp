#include "folvane-app/platform/ending.hpp"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <gio/gio.h>
#include <gio/gunixfdlist.h>
#include <semaphore.h>
#include <thread>

namespace folvane::app {

namespace {

constexpr std::chrono::seconds longest_end { 20 };

sem_t is_ended;
sigset_t endings;

void on_shutdown(GDBusConnection*, char const*, char const*, char const*, char const*, GVariant* said, gpointer)
{
    gboolean begins = FALSE;
    g_variant_get(said, "(b)", &begins);
    if (begins)
        ::sem_post(&is_ended);
}

// When the machine goes down, the desktop may be gone before a page has saved, and takes the program along. So the machine is asked to
// wait until this program has ended; it does for some seconds. Where nobody manages shutdowns, nothing happens.
void delay_shutdowns()
{
    constexpr auto name = "org.freedesktop.login1", path = "/org/freedesktop/login1", manager = "org.freedesktop.login1.Manager";
    auto* bus = g_bus_get_sync(G_BUS_TYPE_SYSTEM, nullptr, nullptr); // kept until the end, like the lock
    if (!bus)
        return;
    g_dbus_connection_set_exit_on_close(bus, FALSE);
    g_dbus_connection_signal_subscribe(bus, name, manager, "PrepareForShutdown", path, nullptr, G_DBUS_SIGNAL_FLAGS_NONE, on_shutdown, nullptr, nullptr);
    auto* request = g_variant_new("(ssss)", "shutdown", "Folvane", "The last words need to be saved", "delay");
    static GUnixFDList* lock = nullptr;
    auto* answer = g_dbus_connection_call_with_unix_fd_list_sync(bus, name, path, manager, "Inhibit", request, nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, &lock, nullptr, nullptr);
    if (answer)
        g_variant_unref(answer);
}

}

void when_ended_from_outside(std::function<void()> save_and_end)
{
    ::sem_init(&is_ended, 0, 0);
    ::sigemptyset(&endings);
    for (int const signal : { SIGTERM, SIGHUP, SIGINT }) {
        if (std::signal(signal, [](int) { ::sem_post(&is_ended); }) == SIG_IGN)
            std::signal(signal, SIG_IGN); // "nohup" outlives the terminal
        else
            ::sigaddset(&endings, signal);
    }
    std::thread([save_and_end = std::move(save_and_end)] {
        while (::sem_wait(&is_ended) != 0) { }
        save_and_end();
        std::this_thread::sleep_for(longest_end);
        std::_Exit(EXIT_FAILURE);
    }).detach();
    // Threads and processes that are made from here on take this over. The thread above hears for all.
    ::pthread_sigmask(SIG_BLOCK, &endings, nullptr);
    std::thread(delay_shutdowns).detach(); // the answer may take a while
}

void let_children_be_ended() { ::pthread_sigmask(SIG_UNBLOCK, &endings, nullptr); }

}
