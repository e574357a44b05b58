// Keys that are struck after a press reach the page after it. The web view would let them overtake: it holds a press back
// until the page has been drawn for the last move of the pointer, which takes a busy machine a second, and the letters would
// be written where the caret was before. So keys wait here until the page has seen the press.
#pragma once

#include <webkit/webkit.h>

namespace folvane::app {

void keep_keys_behind_presses(WebKitWebView* page);

}
