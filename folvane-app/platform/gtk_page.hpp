// The web views in the windows: the scheme that serves their pages, the commands that the pages send, and what a page may
// do. Everything here runs on the main thread.
#pragma once

#include "folvane-app/platform.hpp"
#include "folvane-app/platform/main_loop.hpp"

#include <webkit/webkit.h>

namespace folvane::app {

class PageMaker {
public:
    using Command = std::function<void(std::string name, Json arguments, std::function<void(Result<Json>)> answer)>;

    // What pages store lies in the data folder. Under automation a test's driver asks for the page that is open.
    PageMaker(Path const& data_folder, bool is_automated, std::function<WebKitWebView*()> open_page);

    void serve(char const* scheme, std::function<void(WebKitURISchemeRequest*)> answer);
    WebKitWebView* make(Command command);
    void check_spelling(std::vector<std::string> const& dictionaries); // none: not at all

    // What pages store is written by another process, which drops what it has not read when a page ends.
    // Calls back once it has caught up, or after five seconds without it.
    void when_all_is_stored(std::function<void()> then);

private:
    void allow_automation();

    Owned<WebKitWebContext> context_;
    Owned<WebKitNetworkSession> session_;
    bool is_automated_;
    std::function<WebKitWebView*()> open_page_;
};

// Reads the request with its body, and sends the answer whenever it comes, from any thread.
void read_request(WebKitURISchemeRequest* request, std::string window, std::function<void(PageRequest, std::function<void(PageAnswer)>)> const& handle);

void run_in_page(WebKitWebView* page, std::string const& script, std::function<void(Result<Json>)> done);

}
