// The menu bar in GTK's terms: a model of labels, and an action for each item.
#pragma once

#include "folvane-app/platform.hpp"
#include "folvane-app/platform/main_loop.hpp"

#include <gtk/gtk.h>

namespace folvane::app {

Owned<GMenuModel> make_menu_model(MenuBar const& menu);
void add_menu_actions(GtkApplication* application, MenuBar const& menu, std::function<void(MenuItem const&)> const& choose);

// GTK gives the keys to any item of the bar that the pointer enters. After this call only open menus take them, and the
// window's content has them again as soon as the last one closes.
void keep_focus_in_content(GtkWindow* window);

void set_menu_tick(GtkApplication* application, std::string const& menu_id, bool ticked);
void add_to_menu_label(GMenuModel* bar, std::string const& menu_id, std::string const& words); // in place of what was added before
void show_about(GtkWindow* parent);

}
