// ThreadSanitizer can't see into the compiled part of oneTBB and would report every task as a race. In its build these
// headers stand in for the few things of the library that the program uses, made of what the sanitizer understands.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <deque>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace tbb {

class task_group;

namespace stand_in {

struct Job {
    task_group* group;
    std::function<void()> work;
};

class Pool {
public:
    static Pool& the()
    {
        static Pool pool;
        return pool;
    }
    ~Pool()
    {
        {
            std::lock_guard const guard(lock);
            ends_ = true;
        }
        changed.notify_all();
    }

    std::mutex lock; // guards all jobs and the groups' counts
    std::condition_variable changed;
    std::deque<Job> jobs;

private:
    Pool()
    {
        for (auto i = 0; i < 6; ++i)
            threads_.emplace_back([this] { work(); });
    }
    inline void work();

    bool ends_ = false;
    std::vector<std::jthread> threads_; // the last member: they end before the others go
};

}

class task_group {
public:
    task_group() = default;
    task_group(task_group const&) = delete;
    ~task_group() { wait_for_all(); }

    template <typename Work> void run(Work&& work)
    {
        auto& pool = stand_in::Pool::the();
        {
            std::lock_guard const guard(pool.lock);
            ++left_;
            pool.jobs.push_back({ this, std::forward<Work>(work) });
        }
        pool.changed.notify_one();
    }

    // Works on its own jobs meanwhile, as the library does within an isolated region.
    void wait()
    {
        wait_for_all();
        if (auto const failure = std::exchange(failure_, nullptr))
            std::rethrow_exception(failure);
    }

    // Drops the jobs that nobody has begun.
    void cancel()
    {
        auto& pool = stand_in::Pool::the();
        std::lock_guard const guard(pool.lock);
        left_ -= std::erase_if(pool.jobs, [&](stand_in::Job const& job) { return job.group == this; });
        pool.changed.notify_all();
    }

    void finish(stand_in::Job job) // runs it without the lock
    {
        auto& pool = stand_in::Pool::the();
        std::exception_ptr failure;
        try {
            job.work();
        } catch (...) {
            failure = std::current_exception();
        }
        job.work = nullptr;
        std::lock_guard const guard(pool.lock);
        if (failure && !failure_)
            failure_ = failure;
        --left_;
        pool.changed.notify_all();
    }

private:
    void wait_for_all()
    {
        auto& pool = stand_in::Pool::the();
        std::unique_lock guard(pool.lock);
        while (left_ > 0) {
            auto own = pool.jobs.begin();
            while (own != pool.jobs.end() && own->group != this)
                ++own;
            if (own == pool.jobs.end()) {
                pool.changed.wait(guard);
                continue;
            }
            auto job = std::move(*own);
            pool.jobs.erase(own);
            guard.unlock();
            finish(std::move(job));
            guard.lock();
        }
    }

    std::size_t left_ = 0; // jobs not finished
    std::exception_ptr failure_ = nullptr;
};

inline void stand_in::Pool::work()
{
    std::unique_lock guard(lock);
    while (true) {
        changed.wait(guard, [&] { return ends_ || !jobs.empty(); });
        if (ends_)
            return;
        auto job = std::move(jobs.front());
        jobs.pop_front();
        guard.unlock();
        job.group->finish(std::move(job));
        guard.lock();
    }
}

}
