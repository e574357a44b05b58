#include "folvane-app/platform/ending.hpp"

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <semaphore.h>
#include <thread>

namespace folvane::app {

namespace {

constexpr std::chrono::seconds longest_end { 20 };

sem_t is_ended;
sigset_t endings;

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
}

void let_children_be_ended() { ::pthread_sigmask(SIG_UNBLOCK, &endings, nullptr); }

}
