// What a page can't do by itself, it asks for by name: opening books, dialogs, the ticks of the menu. A failure is one
// plain text; "cancelled" means that the author closed a dialog.
#pragma once

#include "folvane-app/platform.hpp"
#include "folvane-app/windows.hpp"

namespace folvane::app {

struct CommandSurroundings {
    Platform& platform;
    BookWindows& windows;
};

// Takes as long as its dialog is open, so it never runs on the main thread.
Result<Json> run_command(CommandSurroundings const& surroundings, PageCommand const& command);

}
