// The menu bar, one for all windows. Choosing an item sends its id to the page in front, which has the same action in
// its own menus.
#pragma once

#include "folvane-app/platform.hpp"

namespace folvane::app {

MenuBar app_menu();

}
