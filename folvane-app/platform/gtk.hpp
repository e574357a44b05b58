// The desktop of Linux: GTK windows with WebKitGTK pages in them.
#pragma once

#include "folvane-app/platform.hpp"

#include <memory>

namespace folvane::app {

// The arguments are those of the program, its own name first.
std::unique_ptr<Platform> gtk_platform(int argument_count, char** arguments);

}
