#include "folvane-app/platform/gtk.hpp"

#include "base/text.hpp"
#include "folvane-app/platform/dictionaries.hpp"
#include "folvane-app/platform/ending.hpp"
#include "folvane-app/platform/gtk_drops.hpp"
#include "folvane-app/platform/gtk_keys.hpp"
#include "folvane-app/platform/gtk_menu.hpp"
#include "folvane-app/platform/gtk_page.hpp"
#include "folvane-app/platform/gtk_turns.hpp"
#include "folvane-app/platform/main_loop.hpp"

#include <algorithm>
#include <gtk/gtk.h>
#include <iostream>
#include <map>
#include <webkit/webkit.h>

namespace folvane::app {

namespace {

constexpr auto identifier = "org.folvane.Folvane";

class GtkPlatform : public Platform {
public:
    GtkPlatform(int argument_count, char** arguments)
        : arguments_(arguments, arguments + argument_count)
        , data_folder_(Path(g_get_user_data_dir()) / identifier)
    {
    }

    int run(Callbacks callbacks) override;
    void quit() override
    {
        post([this] { g_application_quit(G_APPLICATION(application_.get())); });
    }

    Result<void> open_window(std::string label, std::string title, std::string address) override;
    void set_title(std::string label, std::string title) override;
    void go_to(std::string label, std::string address) override;
    void close_window(std::string label) override;
    void try_close(std::string label) override;
    bool bring_forward(std::string label) override;
    std::optional<std::string> front_window() override;
    std::vector<std::string> windows() override;
    void run_script(std::string label, std::string script, std::function<void(Result<Json>)> done) override;
    void undo(std::string label) override { edit(std::move(label), WEBKIT_EDITING_COMMAND_UNDO); }
    void redo(std::string label) override { edit(std::move(label), WEBKIT_EDITING_COMMAND_REDO); }
    void set_menu(MenuBar menu) override { menu_ = std::move(menu); }
    void set_tick(std::string menu_id, bool ticked) override;
    void set_spelling(std::vector<std::string> languages) override;
    Result<Path> choose(PathQuestion question) override;
    bool ask(std::string label, Question question) override;
    Result<void> show_in_file_manager(Path path) override;
    Path data_folder() override { return data_folder_; }

private:
    struct Window {
        GtkWindow* window = nullptr;
        WebKitWebView* page = nullptr;
    };

    // These run on the main thread only.
    void start();
    void follow_desktop_colours();
    Window* window_of(std::string_view label);
    std::string label_of(GtkWindow const* window) const;
    void answer_request(WebKitURISchemeRequest* request);
    void do_menu_item(MenuItem const& item);
    void edit(std::string label, char const* command);

    std::vector<std::string> arguments_;
    Path data_folder_;
    Callbacks callbacks_;
    MenuBar menu_;
    Owned<GtkApplication> application_;
    std::unique_ptr<PageMaker> pages_;
    std::map<std::string, Window, std::less<>> windows_;
};

// — Life —

int GtkPlatform::run(Callbacks callbacks)
{
    callbacks_ = std::move(callbacks);
    if (!gtk_init_check()) {
        std::cerr << "failed to start Folvane: There is no display to show a window on.\n";
        return 1;
    }
    application_.reset(gtk_application_new(identifier, G_APPLICATION_HANDLES_COMMAND_LINE));
    g_signal_connect_swapped(application_.get(), "startup", G_CALLBACK(+[](GtkPlatform* self) { self->start(); }), this);
    // A later start hands its arguments to the first process, and ends.
    auto const on_command_line = +[](GApplication*, GApplicationCommandLine* line, GtkPlatform* self) -> int {
        int count = 0;
        char** words = g_application_command_line_get_arguments(line, &count);
        std::vector<std::string> const arguments(words + std::min(count, 1), words + count);
        g_strfreev(words);
        auto const* folder = g_application_command_line_get_cwd(line);
        self->callbacks_.started(arguments, folder ? folder : "/");
        return 0;
    };
    g_signal_connect(application_.get(), "command-line", G_CALLBACK(on_command_line), this);

    std::vector<char*> words;
    for (auto& argument : arguments_)
        words.push_back(argument.data());
    return g_application_run(G_APPLICATION(application_.get()), static_cast<int>(words.size()), words.data());
}

void GtkPlatform::start()
{
    when_ended_from_outside([this] { post([this] { callbacks_.ended_from_outside(); }); });
    // The first window is made a moment later, on another thread's word.
    g_application_hold(G_APPLICATION(application_.get()));
    auto const is_automated = std::ranges::find(arguments_, "--automation") != arguments_.end();
    pages_ = std::make_unique<PageMaker>(data_folder_, is_automated, [this] {
        while (windows_.empty()) // a driver may ask before that
            g_main_context_iteration(nullptr, TRUE);
        auto const front = front_window();
        auto* window = window_of(front.value_or("main"));
        return window ? window->page : nullptr;
    });
    pages_->serve("folvane", [this](WebKitURISchemeRequest* request) { answer_request(request); });
    gtk_application_set_menubar(application_.get(), make_menu_model(menu_).get());
    add_menu_actions(application_.get(), menu_, [this](MenuItem const& item) { do_menu_item(item); });
    follow_desktop_colours();
}

void GtkPlatform::follow_desktop_colours()
{
    auto* source = g_settings_schema_source_get_default();
    auto* schema = source ? g_settings_schema_source_lookup(source, "org.gnome.desktop.interface", TRUE) : nullptr;
    if (!schema)
        return;
    if (g_settings_schema_has_key(schema, "color-scheme")) {
        static Owned<GSettings> const settings(g_settings_new("org.gnome.desktop.interface"));
        auto const follow = +[](GSettings* changed, char const*, gpointer) {
            char* scheme = g_settings_get_string(changed, "color-scheme");
            g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", g_str_equal(scheme, "prefer-dark"), nullptr);
            g_free(scheme);
        };
        g_signal_connect(settings.get(), "changed::color-scheme", G_CALLBACK(follow), nullptr);
        follow(settings.get(), nullptr, nullptr);
    }
    g_settings_schema_unref(schema);
}

// — Windows —

GtkPlatform::Window* GtkPlatform::window_of(std::string_view label)
{
    auto const found = windows_.find(label);
    return found == windows_.end() ? nullptr : &found->second;
}

std::string GtkPlatform::label_of(GtkWindow const* window) const
{
    for (auto const& [label, entry] : windows_) {
        if (entry.window == window)
            return label;
    }
    return {};
}

Result<void> GtkPlatform::open_window(std::string label, std::string title, std::string address)
{
    on_main_thread([&] {
        auto* window = GTK_WINDOW(gtk_application_window_new(application_.get()));
        gtk_application_window_set_show_menubar(GTK_APPLICATION_WINDOW(window), TRUE);
        gtk_window_set_title(window, title.c_str());
        gtk_window_set_default_size(window, 1280, 860);
        gtk_widget_set_size_request(GTK_WIDGET(window), 900, 600);

        auto* page = pages_->make([this, label](std::string name, Json arguments, std::function<void(Result<Json>)> answer) {
            callbacks_.command({ label, std::move(name), std::move(arguments) }, std::move(answer));
        });
        gtk_window_set_child(window, GTK_WIDGET(page));
        hand_dragged_files_to(page, window);
        keep_turns(window, page);
        keep_keys_from_harm(page);
        // The page has its say first, so pressing the window's button closes nothing yet.
        auto const on_close = +[](GtkWindow* pressed, GtkPlatform* self) -> gboolean {
            self->callbacks_.close_wanted(self->label_of(pressed));
            return TRUE;
        };
        g_signal_connect(window, "close-request", G_CALLBACK(on_close), this);
        auto const on_page_closed = +[](WebKitWebView* closed, GtkPlatform* self) { self->close_window(self->label_of(GTK_WINDOW(gtk_widget_get_root(GTK_WIDGET(closed))))); };
        g_signal_connect(page, "close", G_CALLBACK(on_page_closed), this);

        if (windows_.empty())
            g_application_release(G_APPLICATION(application_.get())); // from here on the windows keep the program alive
        windows_[label] = { window, page };
        webkit_web_view_load_uri(page, address.c_str());
        gtk_window_present(window);
        gtk_widget_grab_focus(GTK_WIDGET(page));
        keep_focus_in_content(window);
    });
    return {};
}

void GtkPlatform::set_title(std::string label, std::string title)
{
    on_main_thread([&] {
        if (auto* window = window_of(label))
            gtk_window_set_title(window->window, title.c_str());
    });
}

void GtkPlatform::go_to(std::string label, std::string address)
{
    on_main_thread([&] {
        if (auto* window = window_of(label))
            webkit_web_view_load_uri(window->page, address.c_str());
    });
}

void GtkPlatform::close_window(std::string label)
{
    on_main_thread([&] {
        auto* window = window_of(label);
        if (!window)
            return;
        gtk_widget_set_visible(GTK_WIDGET(window->window), FALSE);
        // Words that could not be saved are among what the page stores last.
        pages_->when_all_is_stored([this, label] {
            auto entry = windows_.extract(label);
            if (entry.empty())
                return;
            gtk_window_destroy(entry.mapped().window);
            callbacks_.closed(label);
        });
    });
}

void GtkPlatform::try_close(std::string label)
{
    on_main_thread([&] {
        if (auto* window = window_of(label))
            webkit_web_view_try_close(window->page);
    });
}

bool GtkPlatform::bring_forward(std::string label)
{
    return on_main_thread([&] {
        auto* window = window_of(label);
        if (window)
            gtk_window_present(window->window);
        return window != nullptr;
    });
}

std::optional<std::string> GtkPlatform::front_window()
{
    return on_main_thread([&]() -> std::optional<std::string> {
        // While a menu is open no window need have the focus.
        auto const label = label_of(gtk_application_get_active_window(application_.get()));
        return label.empty() ? std::nullopt : std::optional(label);
    });
}

std::vector<std::string> GtkPlatform::windows()
{
    return on_main_thread([&] {
        std::vector<std::string> labels;
        for (auto const& [label, window] : windows_)
            labels.push_back(label);
        return labels;
    });
}

// — Pages —

void GtkPlatform::answer_request(WebKitURISchemeRequest* request)
{
    auto const* page = webkit_uri_scheme_request_get_web_view(request);
    std::string window;
    for (auto const& [label, entry] : windows_) {
        if (entry.page == page)
            window = label;
    }
    read_request(request, window, [this](PageRequest read, std::function<void(PageAnswer)> answer) { callbacks_.request(std::move(read), std::move(answer)); });
}

void GtkPlatform::run_script(std::string label, std::string script, std::function<void(Result<Json>)> done)
{
    post([this, label = std::move(label), script = std::move(script), done = std::move(done)] {
        if (auto* window = window_of(label))
            run_in_page(window->page, script, done);
        else
            done(fail("There is no such window."));
    });
}

void GtkPlatform::edit(std::string label, char const* command)
{
    post([this, label = std::move(label), command] {
        if (auto* window = window_of(label))
            webkit_web_view_execute_editing_command(window->page, command);
    });
}

void GtkPlatform::set_spelling(std::vector<std::string> languages)
{
    auto const installed = installed_dictionaries();
    std::vector<std::string> dictionaries, unknown;
    for (auto const& language : languages) {
        if (auto dictionary = best_dictionary(language, installed, g_get_language_names()[0]))
            dictionaries.push_back(*std::move(dictionary));
        else
            unknown.push_back(language);
    }
    post([this, dictionaries = std::move(dictionaries), unknown = std::move(unknown)] {
        pages_->check_spelling(dictionaries);
        add_to_menu_label(gtk_application_get_menubar(application_.get()), "spelling", unknown.empty() ? "" : " (no dictionary for “" + join(unknown, "”, “") + "”)");
    });
}

// — Menu —

void GtkPlatform::do_menu_item(MenuItem const& item)
{
    auto const label = front_window();
    auto* window = label ? window_of(*label) : nullptr;
    switch (item.role) {
    case MenuRole::Page:
        return callbacks_.menu_chosen(item.id);
    case MenuRole::Undo:
        return callbacks_.menu_chosen("undo");
    case MenuRole::Redo:
        return callbacks_.menu_chosen("redo");
    case MenuRole::Quit:
        return callbacks_.menu_chosen("quit");
    case MenuRole::About:
        return show_about(window ? window->window : nullptr);
    case MenuRole::Separator:
        return;
    default:
        break;
    }
    if (!window)
        return;
    switch (item.role) {
    case MenuRole::CloseWindow:
        return callbacks_.close_wanted(*label);
    case MenuRole::Cut:
        return edit(*label, WEBKIT_EDITING_COMMAND_CUT);
    case MenuRole::Copy:
        return edit(*label, WEBKIT_EDITING_COMMAND_COPY);
    case MenuRole::Paste:
        return edit(*label, WEBKIT_EDITING_COMMAND_PASTE);
    case MenuRole::SelectAll:
        return edit(*label, WEBKIT_EDITING_COMMAND_SELECT_ALL);
    case MenuRole::Minimize:
        return gtk_window_minimize(window->window);
    case MenuRole::Maximize:
        return gtk_window_is_maximized(window->window) ? gtk_window_unmaximize(window->window) : gtk_window_maximize(window->window);
    default:
        return;
    }
}

void GtkPlatform::set_tick(std::string menu_id, bool ticked)
{
    post([this, menu_id = std::move(menu_id), ticked] { set_menu_tick(application_.get(), menu_id, ticked); });
}

// — Dialogs —

Result<Path> GtkPlatform::choose(PathQuestion question)
{
    std::promise<std::optional<std::string>> chosen;
    post([&] {
        auto* window = window_of(question.window);
        auto const action = question.kind == PathQuestion::Kind::Folder ? GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER : GTK_FILE_CHOOSER_ACTION_OPEN;
        auto* dialog = gtk_file_chooser_native_new(question.title.c_str(), window ? window->window : nullptr, action, nullptr, nullptr);
        gtk_native_dialog_set_modal(GTK_NATIVE_DIALOG(dialog), TRUE);
        if (!question.extensions.empty()) {
            auto* filter = gtk_file_filter_new();
            gtk_file_filter_set_name(filter, question.filter_name.c_str());
            for (auto const& extension : question.extensions)
                gtk_file_filter_add_suffix(filter, extension.c_str());
            gtk_file_chooser_add_filter(GTK_FILE_CHOOSER(dialog), filter);
            g_object_unref(filter);
        }
        auto const on_response = +[](GtkNativeDialog* answered, int response, std::promise<std::optional<std::string>>* result) {
            std::optional<std::string> path;
            if (response == GTK_RESPONSE_ACCEPT) {
                Owned<GFile> const file(gtk_file_chooser_get_file(GTK_FILE_CHOOSER(answered)));
                if (char* name = file ? g_file_get_path(file.get()) : nullptr) {
                    path = name;
                    g_free(name);
                }
            }
            g_object_unref(answered);
            result->set_value(std::move(path));
        };
        g_signal_connect(dialog, "response", G_CALLBACK(on_response), &chosen);
        gtk_native_dialog_show(GTK_NATIVE_DIALOG(dialog));
    });
    auto path = chosen.get_future().get();
    if (!path)
        return fail("cancelled");
    return Path(*std::move(path));
}

bool GtkPlatform::ask(std::string label, Question question)
{
    std::promise<bool> answer;
    post([&] {
        auto* window = window_of(label);
        auto* parent = window ? window->window : nullptr;
        auto* dialog = gtk_message_dialog_new(parent, GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "%s", question.title.c_str());
        gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(dialog), "%s", question.reason.c_str());
        gtk_window_set_title(GTK_WINDOW(dialog), parent ? gtk_window_get_title(parent) : "Folvane");
        gtk_widget_set_margin_top(gtk_message_dialog_get_message_area(GTK_MESSAGE_DIALOG(dialog)), 18);
        gtk_dialog_add_button(GTK_DIALOG(dialog), question.yes.c_str(), GTK_RESPONSE_YES);
        gtk_dialog_add_button(GTK_DIALOG(dialog), question.no.c_str(), GTK_RESPONSE_NO);
        gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_NO);
        auto const on_response = +[](GtkDialog* answered, int response, std::promise<bool>* result) {
            gtk_window_destroy(GTK_WINDOW(answered));
            result->set_value(response == GTK_RESPONSE_YES);
        };
        g_signal_connect(dialog, "response", G_CALLBACK(on_response), &answer);
        gtk_window_present(GTK_WINDOW(dialog));
    });
    return answer.get_future().get();
}

// Most file managers can mark a file in its folder; elsewhere the folder is opened.
Result<void> GtkPlatform::show_in_file_manager(Path path)
{
    char* address = g_filename_to_uri(path.c_str(), nullptr, nullptr);
    if (!address)
        return fail("This path has no address.");
    std::string const uri(address);
    g_free(address);

    Owned<GDBusConnection> const bus(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
    if (bus) {
        char const* const uris[] = { uri.c_str(), nullptr };
        auto* reply = g_dbus_connection_call_sync(bus.get(), "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1", "org.freedesktop.FileManager1",
            std::filesystem::is_directory(path) ? "ShowFolders" : "ShowItems", g_variant_new("(^ass)", uris, ""), nullptr, G_DBUS_CALL_FLAGS_NONE, 5000, nullptr, nullptr);
        if (reply) {
            g_variant_unref(reply);
            return {};
        }
    }
    let_children_be_ended();
    GError* error = nullptr;
    char* folder = g_filename_to_uri((std::filesystem::is_directory(path) ? path : path.parent_path()).c_str(), nullptr, nullptr);
    auto const opened = g_app_info_launch_default_for_uri(folder, nullptr, &error);
    g_free(folder);
    if (opened)
        return {};
    std::string const reason = error ? error->message : "No file manager answered.";
    g_clear_error(&error);
    return fail(reason);
}

}

std::unique_ptr<Platform> gtk_platform(int argument_count, char** arguments) { return std::make_unique<GtkPlatform>(argument_count, arguments); }

}
