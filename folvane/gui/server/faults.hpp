// Where a fault ends. Every request and every thread of a window catches everything at its own top: an exception that
// left a thread would end the program, with all open windows and the words in them.
#pragma once

#include <string_view>

namespace folvane::gui::server {

// Called in a catch clause: what was thrown goes to the error stream.
void log_fault(std::string_view doing) noexcept;

}
