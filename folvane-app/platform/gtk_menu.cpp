#include "folvane-app/platform/gtk_menu.hpp"

#include "base/text.hpp"

namespace folvane::app {

namespace {

// What the desktop does itself has no id, and takes its label's letters for one.
std::string action_name(MenuItem const& item)
{
    std::string name = item.id;
    for (char letter : item.label) {
        if (item.id.empty() && g_ascii_isalpha(letter))
            name += g_ascii_tolower(letter);
    }
    return "menu-" + name;
}

std::string accelerator_of(MenuItem const& item)
{
    std::string keys;
    for (auto part : split(item.accelerator, "+")) {
        if (part == "CmdOrCtrl")
            keys += "<Control>";
        else if (part == "Shift" || part == "Alt")
            keys += "<" + std::string(part) + ">";
        else
            keys += ascii_lower_case(part);
    }
    return keys;
}

struct Choice { // what an action does
    MenuItem item;
    std::function<void(MenuItem const&)> choose;
};

// GTK builds the bar from the model, and hands out none of its parts.
bool has_open_menu(GtkWidget* widget)
{
    if (GTK_IS_POPOVER(widget))
        return gtk_widget_get_visible(widget);
    for (auto* child = gtk_widget_get_first_child(widget); child; child = gtk_widget_get_next_sibling(child)) {
        if (has_open_menu(child))
            return true;
    }
    return false;
}

// The focus also moves while one menu closes and its neighbour opens, so this waits until GTK is done.
void focus_content_soon(GtkWindow* window)
{
    post([window = MainThreadRef(GTK_WINDOW(g_object_ref(window)))] {
        auto* content = gtk_window_get_child(window.get());
        if (content && gtk_window_get_focus(window.get()) != content && !has_open_menu(GTK_WIDGET(window.get())))
            gtk_widget_grab_focus(content);
    });
}

}

Owned<GMenuModel> make_menu_model(MenuBar const& menu)
{
    auto* bar = g_menu_new();
    for (auto const& [label, items] : menu) {
        Owned<GMenu> const submenu(g_menu_new());
        Owned<GMenu> section(g_menu_new());
        auto const finish_section = [&] {
            g_menu_append_section(submenu.get(), nullptr, G_MENU_MODEL(section.get()));
            section.reset(g_menu_new());
        };
        for (auto const& item : items) {
            if (item.role == MenuRole::Separator)
                finish_section();
            else
                g_menu_append(section.get(), item.label.c_str(), ("app." + action_name(item)).c_str());
        }
        finish_section();
        g_menu_append_submenu(bar, ("_" + label).c_str(), G_MENU_MODEL(submenu.get())); // Alt and its first letter open it
    }
    return Owned<GMenuModel>(G_MENU_MODEL(bar));
}

void add_menu_actions(GtkApplication* application, MenuBar const& menu, std::function<void(MenuItem const&)> const& choose)
{
    for (auto const& [label, items] : menu) {
        for (auto const& item : items) {
            if (item.role == MenuRole::Separator)
                continue;
            auto const name = action_name(item);
            // Choosing an item with a tick doesn't tick it: the page answers with what it shows now.
            Owned<GSimpleAction> const action(
                item.has_tick ? g_simple_action_new_stateful(name.c_str(), nullptr, g_variant_new_boolean(FALSE)) : g_simple_action_new(name.c_str(), nullptr));
            auto const on_activate = +[](GSimpleAction*, GVariant*, gpointer data) {
                auto const* choice = static_cast<Choice*>(data);
                choice->choose(choice->item);
            };
            auto const forget = +[](gpointer data, GClosure*) { delete static_cast<Choice*>(data); };
            g_signal_connect_data(action.get(), "activate", G_CALLBACK(on_activate), new Choice { item, choose }, forget, G_CONNECT_DEFAULT);
            g_action_map_add_action(G_ACTION_MAP(application), G_ACTION(action.get()));

            if (auto const keys = accelerator_of(item); !keys.empty()) {
                char const* const accelerators[] = { keys.c_str(), nullptr };
                gtk_application_set_accels_for_action(application, ("app." + name).c_str(), accelerators);
            }
        }
    }
}

void return_focus_from_menus(GtkWindow* window)
{
    auto const on_moved = +[](GtkWindow* changed, GParamSpec*, gpointer) { focus_content_soon(changed); };
    g_signal_connect(window, "notify::focus-widget", G_CALLBACK(on_moved), nullptr);
}

void set_menu_tick(GtkApplication* application, std::string const& menu_id, bool ticked)
{
    auto* action = g_action_map_lookup_action(G_ACTION_MAP(application), ("menu-" + menu_id).c_str());
    if (action && g_action_get_state_type(action))
        g_simple_action_set_state(G_SIMPLE_ACTION(action), g_variant_new_boolean(ticked));
}

void show_about(GtkWindow* parent)
{
    gtk_show_about_dialog(parent, "program-name", "Folvane", "version", FOLVANE_VERSION " (v" FOLVANE_VERSION ")", "comments", "Beautiful books from plain text.", "copyright",
        "© The Folvane founders", nullptr);
}

}
