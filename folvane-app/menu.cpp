/*
 * Describes the menu bar as values, a title and a list of items for each menu, and carries out
 * nothing itself. The program's own items have an id, by which a choice is told; the others have a
 * role, which says what they do. Three small helpers build the kinds of item that app_menu puts
 * together.
 */
#include "folvane-app/menu.hpp"

namespace folvane::app {

namespace {

MenuItem item(std::string id, std::string label, std::string accelerator = "") { return { .id = std::move(id), .label = std::move(label), .accelerator = std::move(accelerator) }; }
// The tick itself is set later through the platform, by this id, when a page sends its view_state.
MenuItem tick(std::string id, std::string label, std::string accelerator = "") { return { .id = std::move(id), .label = std::move(label), .accelerator = std::move(accelerator), .has_tick = true }; }
MenuItem does(MenuRole role, std::string label) { return { .role = role, .label = std::move(label) }; }

}

// The order here is the order shown. Application::choose_from_menu is given an id and no label, so
// a label can be reworded alone, but an id must change together with the code that answers it.
// Some are easily mixed up: "build" is Export… and "built" is Exports….
MenuBar app_menu()
{
    MenuItem const line { .role = MenuRole::Separator };
    return {
        { "File",
            { item("new-book", "New Book…", "CmdOrCtrl+N"), item("open-book", "Open Book…", "CmdOrCtrl+O"), line, item("save", "Save", "CmdOrCtrl+S"),
                item("build", "Export…", "CmdOrCtrl+Shift+E"), line, item("built", "Exports…"), item("reveal-build", "Reveal Exports in Finder"),
                item("reveal-review", "Reveal Review Folder"), line, does(MenuRole::CloseWindow, "Close Window"), line, does(MenuRole::Quit, "Exit") } },
        { "Edit",
            { does(MenuRole::Undo, "Undo"), does(MenuRole::Redo, "Redo"), line, does(MenuRole::Cut, "Cut"), does(MenuRole::Copy, "Copy"), does(MenuRole::Paste, "Paste"),
                does(MenuRole::SelectAll, "Select All") } },
        { "Book",
            { item("book-details", "Book Details…"), item("search", "Find in the Book…", "CmdOrCtrl+F"), line, item("design", "Style…", "CmdOrCtrl+Alt+D"), line,
                item("publish", "Publish", "CmdOrCtrl+Alt+K"), item("check", "Preflight…"), item("words", "Word Count…"), item("cost", "Print Cost…"),
                item("wrap", "Print Cover…"), line, item("passes", "Editorial Passes…"), item("versions", "Versions…"), item("borrowed", "Linked Sections…") } },
        { "View",
            { tick("comments", "Comments", "CmdOrCtrl+Alt+C"), tick("preview", "Book Preview", "CmdOrCtrl+Alt+P"), tick("spelling", "Check Spelling"), line,
                item("reset-view", "Reset Pane Widths") } },
        { "Window", { does(MenuRole::Minimize, "Minimize"), does(MenuRole::Maximize, "Maximize") } },
        { "Help", { does(MenuRole::About, "About Folvane") } },
    };
}

}
