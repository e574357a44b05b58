// The web view asks a text field of GTK's, which nobody sees, what a key does in the text. That field also acts by itself: there
// some keys end the program, and some take the keyboard away from the text. They never reach it. Input methods may use them; what
// is left does nothing.
#pragma once

#include <webkit/webkit.h>

namespace folvane::app {

void keep_keys_from_harm(WebKitWebView* page);

}
