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

// The focus also moves while one menu closes and its neighbour opens. Taken away in between, it would close that one too,
// and the pointer over the bar would open it again: so this waits until GTK is done.
void focus_content_after(guint milliseconds, GtkWindow* window)
{
    auto const focus_content = +[](gpointer held) {
        Owned<GtkWindow> const owner(GTK_WINDOW(held));
        auto* content = gtk_window_get_child(owner.get());
        if (content && gtk_window_get_focus(owner.get()) != content && !has_open_menu(GTK_WIDGET(owner.get())))
            gtk_widget_grab_focus(content);
    };
    g_timeout_add_once(milliseconds, focus_content, g_object_ref(window));
}

void return_focus_when_closed(GtkWidget* menu)
{
    constexpr auto mark = "folvane-returns-focus";
    if (g_object_get_data(G_OBJECT(menu), mark))
        return;
    g_object_set_data(G_OBJECT(menu), mark, menu);
    auto const on_closed = +[](GtkPopover* closed, gpointer) {
        if (auto* window = gtk_widget_get_root(GTK_WIDGET(closed)))
            focus_content_after(0, GTK_WINDOW(window)); // the neighbour is open by then
    };
    g_signal_connect(menu, "closed", G_CALLBACK(on_closed), nullptr);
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
    auto const on_moved = +[](GtkWindow* changed, GParamSpec*, gpointer) {
        constexpr auto had_it = "folvane-had-focus";
        auto* focus = gtk_window_get_focus(changed);
        auto* content = gtk_window_get_child(changed);
        auto const was_in_content = g_object_get_data(G_OBJECT(changed), had_it) == content;
        g_object_set_data(G_OBJECT(changed), had_it, focus);
        if (auto* menu = focus ? gtk_widget_get_ancestor(focus, GTK_TYPE_POPOVER) : nullptr)
            return_focus_when_closed(menu); // the page's own menu too
        else if (focus != content)
            focus_content_after(was_in_content ? 0 : 150, changed); // from the page the pointer brought it; from a menu, the next may be about to open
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
