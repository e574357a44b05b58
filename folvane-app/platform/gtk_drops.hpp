// Files that are dragged onto a window. The web view shows a page neither their names nor their bytes, and would write
// their addresses into the text. So the window takes such a drag itself, and tells the page: see web/src/shell/drags.ts.
#pragma once

#include <gtk/gtk.h>
#include <webkit/webkit.h>

namespace folvane::app {

void hand_dragged_files_to(WebKitWebView* page, GtkWindow* window);

}
