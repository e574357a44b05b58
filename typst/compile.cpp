#include "typst/compile.hpp"

#include "base/hash.hpp"
#include "typst/caches.hpp"
#include "typst/eval/evaluate.hpp"
#include "typst/layout/layout.hpp"

#include <tbb/task_arena.h>

#include <mutex>

namespace folvane::typst {

namespace {

// The caches live as long as somebody uses them.
std::shared_ptr<Caches> caches_in_use()
{
    static std::mutex lock; // guards the pointer
    static std::weak_ptr<Caches> in_use;
    std::lock_guard const guard(lock);
    auto caches = in_use.lock();
    if (!caches)
        in_use = caches = std::make_shared<Caches>();
    return caches;
}

constexpr int most_rounds = 5;

}

SharedWork::SharedWork()
    : caches_(caches_in_use())
{
}

std::expected<Document, std::vector<Diagnostic>> compile(World const& world)
{
    auto const text = evaluate(world);
    if (!text)
        return std::unexpected(text.error());

    auto const caches = caches_in_use();
    caches->paragraphs.begin_compile(world.main().size());
    Layout layout(world, *caches, fnv1a_64(world.main()));
    // A thread that waits takes up other work, but only of this layout: work of another one might wait for this thread.
    return tbb::this_task_arena::isolate([&] {
        layout.compose(*text);
        layout.number_pages();
        for (auto round = 1; round < most_rounds && layout.ask_again(); ++round) { }
        return layout.finish();
    });
}

}
