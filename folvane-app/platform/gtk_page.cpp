#include "folvane-app/platform/gtk_page.hpp"

#include "base/json.hpp"

#include <chrono>
#include <libsoup/soup.h>
#include <nlohmann/json.hpp>
#include <utility>
#include <vector>

namespace folvane::app {

namespace {

Result<Json> json_of(JSCValue* value)
{
    char* text = jsc_value_to_json(value, 0);
    if (!text) // undefined
        return Json(nullptr);
    auto json = parse_json(text);
    g_free(text);
    return json;
}

struct OpenAnswer {
    MainThreadRef<WebKitScriptMessageReply> reply;
    std::string json;
};

// The web view takes an answer for a value of the context that it uses at that moment, and begins a new one after ten quiet
// seconds. A value of any other, be it the message's, ends the program later. So the page is asked first: what it says is
// of the right one.
void send_value(WebKitWebView* page, OpenAnswer answer)
{
    auto const on_said = +[](GObject* source, GAsyncResult* result, gpointer data) {
        std::unique_ptr<OpenAnswer> const open(static_cast<OpenAnswer*>(data));
        Owned<JSCValue> const said(webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(source), result, nullptr));
        if (!said) // the page is gone
            return;
        Owned<JSCValue> const value(jsc_value_new_from_json(jsc_value_get_context(said.get()), open->json.c_str()));
        webkit_script_message_reply_return_value(open->reply.get(), value.get());
    };
    webkit_web_view_evaluate_javascript(page, "0", -1, nullptr, nullptr, nullptr, on_said, new OpenAnswer(std::move(answer)));
}

struct Commands {
    WebKitWebView* page;
    PageMaker::Command run;
};

// A message is { name, arguments }; the reply may come from any thread.
gboolean take_command(WebKitUserContentManager*, JSCValue* message, WebKitScriptMessageReply* reply, Commands* commands)
{
    MainThreadRef const page(WEBKIT_WEB_VIEW(g_object_ref(commands->page)));
    MainThreadRef const open(webkit_script_message_reply_ref(reply), webkit_script_message_reply_unref);
    auto const answer = [page, open](Result<Json> value) {
        post([page, open, value = std::move(value)] {
            if (value)
                send_value(page.get(), { open, json_text(*value) });
            else
                webkit_script_message_reply_return_error_message(open.get(), value.error().message.c_str());
        });
    };
    auto const json = json_of(message);
    if (!json || !json->is_object())
        answer(fail("This is no command."));
    else
        commands->run(json->value("name", ""), json->value("arguments", Json::object()), answer);
    return TRUE;
}

bool is_ours(char const* address) { return g_str_has_prefix(address, "folvane:") || g_str_equal(address, "about:blank"); }

// Neither a pressed link nor a dropped file ever takes the place of the page.
gboolean decide_policy(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, gpointer)
{
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE)
        return FALSE;
    auto* action = webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION && is_ours(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action))))
        webkit_policy_decision_use(decision);
    else
        webkit_policy_decision_ignore(decision);
    return TRUE;
}

// Of the web view's own menu, only what concerns words helps an author. "Reload" or "Open Frame in New Window" do not.
gboolean decide_menu(WebKitWebView*, WebKitContextMenu* menu, WebKitHitTestResult* place, gpointer)
{
    // Whoever chooses something in these two menus within it has no keyboard in the text afterwards.
    for (auto at = webkit_context_menu_get_n_items(menu); at-- > 0;) {
        auto* item = webkit_context_menu_get_item_at_position(menu, at);
        auto const action = webkit_context_menu_item_get_stock_action(item);
        if (action == WEBKIT_CONTEXT_MENU_ACTION_FONT_MENU || action == WEBKIT_CONTEXT_MENU_ACTION_UNICODE)
            webkit_context_menu_remove(menu, item);
    }
    return !webkit_hit_test_result_context_is_editable(place) && !webkit_hit_test_result_context_is_selection(place);
}

// A page whose process died is loaded again, but not for ever.
class Reloads {
public:
    bool may_reload()
    {
        auto const now = std::chrono::steady_clock::now();
        std::erase_if(times_, [&](auto time) { return now - time > std::chrono::minutes(1); });
        times_.push_back(now);
        return times_.size() <= 2;
    }

private:
    std::vector<std::chrono::steady_clock::time_point> times_;
};

void reload(WebKitWebView* page, WebKitWebProcessTerminationReason, Reloads* reloads)
{
    if (reloads->may_reload())
        webkit_web_view_reload(page);
}

template <typename Kept> void connect_with(gpointer object, char const* signal, GCallback callback, Kept* kept)
{
    g_signal_connect_data(
        object, signal, callback, kept, [](gpointer data, GClosure*) { delete static_cast<Kept*>(data); }, G_CONNECT_DEFAULT);
}

void send_answer(WebKitURISchemeRequest* request, PageAnswer const& answer)
{
    auto* bytes = g_bytes_new(answer.body.data(), answer.body.size());
    Owned<GInputStream> const stream(g_memory_input_stream_new_from_bytes(bytes));
    g_bytes_unref(bytes);
    Owned<WebKitURISchemeResponse> const response(webkit_uri_scheme_response_new(stream.get(), static_cast<gint64>(answer.body.size())));
    webkit_uri_scheme_response_set_status(response.get(), answer.status, nullptr);
    auto* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE); // the response takes them over
    auto const is_picture = std::ranges::any_of(answer.headers, [](auto const& header) { return header.first == "Content-Type" && header.second.starts_with("image/"); });
    for (auto const& [name, value] : answer.headers) {
        if (!is_picture || name != "Cache-Control") // else the web view would read and unpack a picture anew for each frame that shows it
            soup_message_headers_append(headers, name.c_str(), value.c_str());
        if (name == "Content-Type")
            webkit_uri_scheme_response_set_content_type(response.get(), value.c_str());
    }
    webkit_uri_scheme_response_set_http_headers(response.get(), headers);
    webkit_uri_scheme_request_finish_with_response(request, response.get());
}

// For a call that two events race for. Each holds one of these, and hands it in here.
using FirstCall = std::shared_ptr<std::function<void()>>;
void call_if_first(gpointer held)
{
    std::unique_ptr<FirstCall> const call(static_cast<FirstCall*>(held));
    if (auto const work = std::exchange(**call, nullptr))
        work();
}

struct OpenRequest {
    PageRequest request;
    std::function<void(PageRequest)> handle;
    std::function<void(PageAnswer)> answer;
};

void hand_over(OpenRequest* open)
{
    open->handle(std::move(open->request));
    delete open;
}

// Pages that the preview has shown are let go only when the web process looks for what it no longer needs. Of itself it does
// that at a gigabyte, every half minute.
WebKitWebContext* make_context()
{
    auto* pressure = webkit_memory_pressure_settings_new();
    webkit_memory_pressure_settings_set_memory_limit(pressure, 2000); // megabytes; nothing is ended there
    webkit_memory_pressure_settings_set_strict_threshold(pressure, 0.7);
    webkit_memory_pressure_settings_set_conservative_threshold(pressure, 0.25);
    webkit_memory_pressure_settings_set_poll_interval(pressure, 10);
    auto* context = WEBKIT_WEB_CONTEXT(g_object_new(WEBKIT_TYPE_WEB_CONTEXT, "memory-pressure-settings", pressure, nullptr));
    webkit_memory_pressure_settings_free(pressure);
    return context;
}

}

PageMaker::PageMaker(Path const& data_folder, bool is_automated, std::function<WebKitWebView*()> open_page)
    : context_(make_context())
    , session_(webkit_network_session_new((data_folder / "web").c_str(), (data_folder / "web-cache").c_str()))
    , is_automated_(is_automated)
    , open_page_(std::move(open_page))
{
    if (is_automated_)
        allow_automation();
}

void PageMaker::allow_automation()
{
    webkit_web_context_set_automation_allowed(context_.get(), TRUE);
    auto const on_started = +[](WebKitWebContext*, WebKitAutomationSession* session, PageMaker* self) {
        auto* info = webkit_application_info_new();
        webkit_application_info_set_name(info, "Folvane");
        webkit_automation_session_set_application_info(session, info);
        webkit_application_info_unref(info);
        auto const give_page = +[](WebKitAutomationSession*, PageMaker* maker) -> WebKitWebView* { return maker->open_page_(); };
        g_signal_connect(session, "create-web-view", G_CALLBACK(give_page), self);
    };
    g_signal_connect(context_.get(), "automation-started", G_CALLBACK(on_started), this);
}

void PageMaker::check_spelling(std::vector<std::string> const& dictionaries)
{
    std::vector<char const*> names;
    for (auto const& dictionary : dictionaries)
        names.push_back(dictionary.c_str());
    names.push_back(nullptr);
    webkit_web_context_set_spell_checking_languages(context_.get(), names.data());
    webkit_web_context_set_spell_checking_enabled(context_.get(), !dictionaries.empty());
}

void PageMaker::serve(char const* scheme, std::function<void(WebKitURISchemeRequest*)> answer)
{
    auto* security = webkit_web_context_get_security_manager(context_.get());
    webkit_security_manager_register_uri_scheme_as_secure(security, scheme);
    webkit_security_manager_register_uri_scheme_as_cors_enabled(security, scheme);
    auto const on_request = +[](WebKitURISchemeRequest* request, gpointer data) { (*static_cast<std::function<void(WebKitURISchemeRequest*)>*>(data))(request); };
    auto const forget = +[](gpointer data) { delete static_cast<std::function<void(WebKitURISchemeRequest*)>*>(data); };
    webkit_web_context_register_uri_scheme(context_.get(), scheme, on_request, new std::function<void(WebKitURISchemeRequest*)>(std::move(answer)), forget);
}

// Any question about the storage will do: its answer shows that the process is at work.
void PageMaker::when_all_is_stored(std::function<void()> then)
{
    auto const call = std::make_shared<std::function<void()>>(std::move(then));
    auto const on_answer = +[](GObject*, GAsyncResult*, gpointer held) { call_if_first(held); };
    auto* storage = webkit_network_session_get_website_data_manager(session_.get());
    webkit_website_data_manager_fetch(storage, WEBKIT_WEBSITE_DATA_LOCAL_STORAGE, nullptr, on_answer, new FirstCall(call));
    g_timeout_add_once(5000, call_if_first, new FirstCall(call));
}

WebKitWebView* PageMaker::make(Command command)
{
    Owned<WebKitUserContentManager> const messages(webkit_user_content_manager_new());
    webkit_user_content_manager_register_script_message_handler_with_reply(messages.get(), "shell", nullptr);
    auto* page = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context_.get(), "network-session", session_.get(), "user-content-manager", messages.get(),
        "is-controlled-by-automation", is_automated_, nullptr));
    connect_with(messages.get(), "script-message-with-reply-received::shell", G_CALLBACK(take_command), new Commands { page, std::move(command) });
    auto* settings = webkit_web_view_get_settings(page);
    webkit_settings_set_javascript_can_access_clipboard(settings, TRUE);
    webkit_settings_set_enable_back_forward_navigation_gestures(settings, FALSE);
    g_signal_connect(page, "decide-policy", G_CALLBACK(decide_policy), nullptr);
    g_signal_connect(page, "context-menu", G_CALLBACK(decide_menu), nullptr);
    connect_with(page, "web-process-terminated", G_CALLBACK(reload), new Reloads);
    return page;
}

void read_request(WebKitURISchemeRequest* request, std::string window, std::function<void(PageRequest, std::function<void(PageAnswer)>)> const& handle)
{
    MainThreadRef const kept(WEBKIT_URI_SCHEME_REQUEST(g_object_ref(request)));
    auto const answer = [kept](PageAnswer value) { post([kept, value = std::move(value)] { send_answer(kept.get(), value); }); };

    PageRequest read { .window = std::move(window), .method = webkit_uri_scheme_request_get_http_method(request), .address = webkit_uri_scheme_request_get_uri(request) };
    auto* headers = webkit_uri_scheme_request_get_http_headers(request);
    if (auto const* token = headers ? soup_message_headers_get_one(headers, "X-Folvane-Token") : nullptr)
        read.token = token;
    auto* open = new OpenRequest { std::move(read), [handle, answer](PageRequest whole) { handle(std::move(whole), answer); }, answer };

    GInputStream* body = webkit_uri_scheme_request_get_http_body(request);
    if (!body)
        return hand_over(open);
    Owned<GOutputStream> const bytes(g_memory_output_stream_new_resizable());
    auto const on_read = +[](GObject* source, GAsyncResult* result, gpointer data) {
        auto* waiting = static_cast<OpenRequest*>(data);
        if (g_output_stream_splice_finish(G_OUTPUT_STREAM(source), result, nullptr) < 0) {
            waiting->answer({ .status = 400, .body = "The request broke off." });
            delete waiting;
            return;
        }
        auto* memory = G_MEMORY_OUTPUT_STREAM(source);
        waiting->request.body.assign(static_cast<char const*>(g_memory_output_stream_get_data(memory)), g_memory_output_stream_get_data_size(memory));
        hand_over(waiting);
    };
    g_output_stream_splice_async(bytes.get(), body, G_OUTPUT_STREAM_SPLICE_CLOSE_SOURCE, G_PRIORITY_DEFAULT, nullptr, on_read, open);
    g_object_unref(body);
}

void run_in_page(WebKitWebView* page, std::string const& script, std::function<void(Result<Json>)> done)
{
    auto const on_done = +[](GObject* source, GAsyncResult* result, gpointer data) {
        std::unique_ptr<std::function<void(Result<Json>)>> const finished(static_cast<std::function<void(Result<Json>)>*>(data));
        GError* error = nullptr;
        Owned<JSCValue> const value(webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(source), result, &error));
        if (value) {
            (*finished)(json_of(value.get()));
            return;
        }
        std::string const reason = error ? error->message : "The page gave no answer.";
        g_clear_error(&error);
        (*finished)(fail(reason));
    };
    webkit_web_view_call_async_javascript_function(page, script.data(), static_cast<gssize>(script.size()), nullptr, nullptr, nullptr, nullptr, on_done,
        new std::function<void(Result<Json>)>(std::move(done)));
}

}
