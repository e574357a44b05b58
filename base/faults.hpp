// Where a fault ends. Every request and every thread of a window catches everything at its own top: an exception that
// left a thread would end the program, with all open windows and the words in them.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace folvane {

// Called in a catch clause: what was thrown goes to the error stream.
void log_fault(std::string_view doing) noexcept;

// On a thread of its own, for which nobody waits. `doing` names the work in the log.
void in_background(std::string doing, std::move_only_function<void()> work);
int jobs_in_background(); // that have not ended yet, or not let go of what they held

}
