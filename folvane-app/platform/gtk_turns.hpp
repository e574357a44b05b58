// Keys and presses act in the order in which the author made them. The web view lets them overtake each other: it holds a
// press back until the page has been drawn for the last move of the pointer, and passes on one key after the other, each when
// the page is done with the one before. On a busy machine both take a second. Letters would be written where the caret was
// before the press, or choose from the menu that a later press has opened. So each waits here until the page has seen the other.
#pragma once

#include <webkit/webkit.h>

namespace folvane::app {

void keep_turns(GtkWindow* window, WebKitWebView* page);

}
