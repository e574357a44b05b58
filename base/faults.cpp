#include "base/faults.hpp"

#include <exception>
#include <iostream>
#include <thread>

namespace folvane {

void log_fault(std::string_view doing) noexcept
{
    try {
        std::cerr << "Fault while " << doing << ": ";
        throw;
    } catch (std::exception const& fault) {
        std::cerr << fault.what() << std::endl;
    } catch (...) {
        std::cerr << "something that is no exception was thrown" << std::endl;
    }
}

void in_background(std::string doing, std::move_only_function<void()> work)
{
    std::thread([doing = std::move(doing), work = std::move(work)]() mutable {
        try {
            work();
        } catch (...) {
            log_fault(doing);
        }
    }).detach();
}

}
