/*
 * Rethrows the exception being handled to learn its type, then writes one line about it; outside a
 * catch clause the rethrow would end the program.
 */
#include "folvane/gui/server/faults.hpp"

#include <exception>
#include <iostream>

namespace folvane::gui::server {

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

}
