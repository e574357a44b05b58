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

// Runs before the next key, but not while GTK still tells everybody of the last change: a page that hears of two at once takes
// no more letters.
gboolean focus_content(gpointer held)
{
    Owned<GtkWindow> const window(GTK_WINDOW(held));
    if (auto* content = gtk_window_get_child(window.get()); content && !gtk_window_get_focus(window.get()))
        gtk_widget_grab_focus(content);
    return G_SOURCE_REMOVE;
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

void keep_focus_in_content(GtkWindow* window)
{
    for (auto* part = gtk_widget_get_first_child(GTK_WIDGET(window)); part; part = gtk_widget_get_next_sibling(part)) {
        if (!GTK_IS_POPOVER_MENU_BAR(part))
            continue;
        for (auto* item = gtk_widget_get_first_child(part); item; item = gtk_widget_get_next_sibling(item))
            gtk_widget_set_focusable(item, FALSE);
    }
    auto const on_moved = +[](GtkWindow* changed, GParamSpec*, gpointer) {
        if (!gtk_window_get_focus(changed))
            g_idle_add_full(G_PRIORITY_HIGH, focus_content, g_object_ref(changed), nullptr);
    };
    g_signal_connect(window, "notify::focus-widget", G_CALLBACK(on_moved), nullptr);
}

void set_menu_tick(GtkApplication* application, std::string const& menu_id, bool ticked)
{
    auto* action = g_action_map_lookup_action(G_ACTION_MAP(application), ("menu-" + menu_id).c_str());
    if (action && g_action_get_state_type(action))
        g_simple_action_set_state(G_SIMPLE_ACTION(action), g_variant_new_boolean(ticked));
}

void add_to_menu_label(GMenuModel* bar, std::string const& menu_id, std::string const& words)
{
    constexpr auto first_label = "folvane-label";
    auto const text_of = [](GMenuModel* section, int item, char const* name) {
        char* text = nullptr;
        g_menu_model_get_item_attribute(section, item, name, "s", &text);
        std::string const copy = text ? text : "";
        g_free(text);
        return copy;
    };
    for (int menu = 0; menu < g_menu_model_get_n_items(bar); ++menu) {
        Owned<GMenuModel> const items(g_menu_model_get_item_link(bar, menu, G_MENU_LINK_SUBMENU));
        for (int part = 0; items && part < g_menu_model_get_n_items(items.get()); ++part) {
            Owned<GMenuModel> const section(g_menu_model_get_item_link(items.get(), part, G_MENU_LINK_SECTION));
            for (int at = 0; section && at < g_menu_model_get_n_items(section.get()); ++at) {
                auto const action = text_of(section.get(), at, G_MENU_ATTRIBUTE_ACTION);
                if (action != "app.menu-" + menu_id)
                    continue;
                auto const shown = text_of(section.get(), at, G_MENU_ATTRIBUTE_LABEL), kept = text_of(section.get(), at, first_label);
                auto const label = kept.empty() ? shown : kept;
                if (shown == label + words)
                    return;
                Owned<GMenuItem> const item(g_menu_item_new((label + words).c_str(), action.c_str()));
                g_menu_item_set_attribute(item.get(), first_label, "s", label.c_str());
                g_menu_remove(G_MENU(section.get()), at);
                g_menu_insert_item(G_MENU(section.get()), at, item.get());
                return;
            }
        }
    }
}

void show_about(GtkWindow* parent)
{
    gtk_show_about_dialog(parent, "program-name", "Folvane", "version", FOLVANE_VERSION " (v" FOLVANE_VERSION ")", "comments", "Beautiful books from plain text.", "copyright",
        "© The Folvane founders", nullptr);
}

}
