// The menu bar in GTK's terms: a model of labels, and an action for each item.
#pragma once

#include "folvane-app/platform.hpp"
#include "folvane-app/platform/main_loop.hpp"

#include <gtk/gtk.h>

namespace folvane::app {

Owned<GMenuModel> make_menu_model(MenuBar const& menu);
void add_menu_actions(GtkApplication* application, MenuBar const& menu, std::function<void(MenuItem const&)> const& choose);

// GTK leaves the focus in the bar when a menu closes, and takes it there when the pointer only passes over the bar.
// After this call the window's content has it whenever no menu is open.
void return_focus_from_menus(GtkWindow* window);

void set_menu_tick(GtkApplication* application, std::string const& menu_id, bool ticked);
void add_to_menu_label(GMenuModel* bar, std::string const& menu_id, std::string const& words); // in place of what was added before
void show_about(GtkWindow* parent);

}
