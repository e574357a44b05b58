#include "folvane/large_pages.hpp"

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>
#include <tbb/task_scheduler_observer.h>
#include <unistd.h>
#include <utility>

namespace folvane {

namespace {

constexpr std::uintptr_t large_page = 2 << 20;
constexpr std::uintptr_t heap_size = 64 << 20; // of each thread but the first; a heap begins at a multiple of it

void* block_of(std::size_t size)
{
    void* block = nullptr;
    return ::posix_memalign(&block, alignof(std::max_align_t), size) == 0 ? block : nullptr; // compilers leave a needless “new” out
}

void ask_for_large_pages(std::uintptr_t begin, std::uintptr_t end)
{
    if (begin < end)
        ::madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE); // without them all goes on as ever
    block_of(large_page); // stays unused: the first large page has begun in small ones
}

class Workers : public tbb::task_scheduler_observer {
public:
    Workers() { observe(true); }

    void on_scheduler_entry(bool is_worker) override
    {
        thread_local auto is_known = false;
        if (!is_worker || std::exchange(is_known, true))
            return;
        auto const heap = reinterpret_cast<std::uintptr_t>(block_of(1)) / heap_size * heap_size;
        ask_for_large_pages(heap, heap + heap_size);
    }
};

}

void use_large_pages()
{
    constexpr int room = 256 << 20, largest_block = 32 << 20;
    ::mallopt(M_TOP_PAD, room); // heaps grow by so much, as a large page must lie in them as a whole
    ::mallopt(M_MMAP_THRESHOLD, largest_block);
    auto const begin = reinterpret_cast<std::uintptr_t>(::sbrk(0));
    std::free(block_of(1 << 20)); // more than there is, so that the heap grows now
    ask_for_large_pages((begin / large_page + 1) * large_page, reinterpret_cast<std::uintptr_t>(::sbrk(0)));
    static Workers const workers;
}

}
