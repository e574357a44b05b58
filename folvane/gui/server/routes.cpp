/*
 * Turns one API request into one reply. answer_api_request runs route_api_request inside the frame
 * of answer_through; the token is checked first, then the method picks one of two constant tables,
 * and choose_route looks up the path in it. The handler found there reads its arguments through
 * Fields and calls the function that does the work, whose result becomes JSON, a picture, a
 * download or a page. Errors travel back as results and become error replies in the frame, as do
 * exceptions. The lookup relies on both tables being sorted by path.
 */
#include "folvane/gui/server/routes.hpp"
#include "base/faults.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/borrowed_pages.hpp"
#include "folvane/gui/server/changes.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/review.hpp"
#include "folvane/gui/server/state.hpp"

#include <algorithm>
#include <array>

namespace folvane::gui::server {

namespace {

// The type that a call returns picks the overload, which is how one ROUTE macro can serve JSON,
// pictures and downloads alike. An error leaves through TRY before a reply is made.
Result<ApiReply> answer(Result<Json> value)
{
    return json_reply(TRY(std::move(value)));
}

Result<ApiReply> answer(Result<Picture> picture)
{
    // The binding goes by the order of the fields in Picture, not by their names, so a change of
    // that order must be followed here.
    auto [bytes, content_type] = TRY(std::move(picture));
    return bytes_reply(std::move(bytes), content_type);
}

Result<ApiReply> answer(Result<BuiltFile> file)
{
    // Bound by position as well: bytes, then name, then content type.
    auto [bytes, name, content_type] = TRY(std::move(file));
    return download_reply(std::move(bytes), name, content_type);
}

// A text of the query that counts as absent when it is empty.
std::optional<std::string> filled(std::optional<std::string> text) { return text && text->empty() ? std::nullopt : text; }

// One request as its route reads it.
struct Fields {
    // Only a reference, so a Fields must not outlive the request it was made from.
    ApiRequest const& request;

    // The book can be changed through a const Fields, because the request merely points at it. The
    // pointer is followed without a test, so it has to be set before a request is routed.
    BookContext& book() const { return *request.context; }
    Json const& body() const { return request.body; }
    // The readers from here to choices look in the JSON body, which the POST routes use. The asked
    // readers further down look in the query string, which the GET routes use.
    std::string text(std::string_view key, std::string_view fallback = "") const { return text_field(request.body, key, fallback); }
    std::optional<std::string> maybe_text(std::string_view key) const { return optional_text_field(request.body, key); }
    bool flag(std::string_view key, bool fallback) const { return flag_field(request.body, key, fallback); }
    std::vector<std::string> texts(std::string_view key) const { return string_list_field(request.body, key); }
    // A body without choices counts as one with an empty object, so the functions called need no
    // case of their own for it.
    Json choices() const { return value_field(request.body, "choices", Json::object()); }

    std::string asked(std::string_view key) const { return query_text(request.query, key); }
    // Tells a missing key from one that was given. Where an empty value should count as missing
    // too, the result is passed through filled.
    std::optional<std::string> maybe_asked(std::string_view key) const { return query_value(request.query, key); }
    std::vector<std::string> list_asked(std::string_view key) const { return query_list(request.query, key); }
};

Result<ApiReply> build(Fields const& in)
{
    return answer(build_book(in.book(), in.texts("formats"), in.maybe_text("store")));
}

// One path serves two kinds of order. As soon as "front" names anything, "files" and "reset" are
// ignored: a body with front ["a"] and files ["b"] sets the front order alone.
Result<ApiReply> order(Fields const& in)
{
    auto const front = in.texts("front");
    return answer(front.empty() ? set_order(in.book(), in.texts("files"), in.flag("reset", false)) : set_front_order(in.book(), front));
}

Result<ApiReply> suggestion(Fields const& in)
{
    // "reopen" goes before "keep", and "keep" is true when absent. So a body with just an id keeps
    // the suggestion, keep false discards it, and reopen true with keep false still reopens it.
    auto const choice = in.flag("reopen", false) ? SuggestionChoice::Reopen : in.flag("keep", true) ? SuggestionChoice::Keep
                                                                                                    : SuggestionChoice::Discard;
    return answer(settle_suggestion(in.book(), in.text("id"), choice));
}

Result<ApiReply> start_review(Fields const& in)
{
    // The name is trimmed first and then passed through filled, so an editor made of blanks alone
    // becomes no editor at all. The other order would let an empty name through.
    auto const editor = trimmed_text_field(in.body(), "editor");
    return answer(start_pass(in.book(), in.text("pass"), filled(editor), in.text("about")));
}

Result<ApiReply> preview(Fields const& in)
{
    // "at" and "fit" count as absent when they are empty, while "theme", "device", "source" and
    // "round" are handed on as they came. The initialisers have to stay in the order in which
    // PreviewQuestion declares its fields, or this won't compile.
    PreviewQuestion const question {
        .theme = in.maybe_asked("theme"),
        .device = in.maybe_asked("device"),
        .source = in.maybe_asked("source"),
        .at = filled(in.maybe_asked("at")),
        .alone = query_flag(in.request.query, "alone"),
        .fit = filled(in.maybe_asked("fit")),
        .round = in.maybe_asked("round"),
    };
    // The reply is a page and not JSON, so it doesn't go through answer. If the preview fails, TRY
    // returns its error before there is a page to put a nonce on.
    return add_page_nonce(html_reply(TRY(get_preview(in.book(), question))));
}

// The handler is a plain function pointer, which lets the tables be constants. A lambda stored
// here can't capture anything; what it needs must come in through Fields.
struct Route {
    std::string_view path;
    Result<ApiReply> (*handle)(Fields const&);
};

// The call is not made where the table lists it. It becomes the body of a lambda without captures
// and runs anew for each request, with "in" naming that request's Fields. Commas in the call do no
// harm as long as they stand inside its parentheses.
#define ROUTE(path, call)                                                       \
    Route                                                                       \
    {                                                                           \
        path, [](Fields const& in) -> Result<ApiReply> { return answer(call); } \
    }

// A new path has to go in at its sorted place, and the count in the assertion below has to rise
// with it. Characters are compared one by one and a shorter path goes before a longer one that
// begins with it, so "/api/blocks" stands before "/api/blocks/keep-mine". A second argument to
// text or flag is the value for an absent key: a dismissal without "aside" sets the question
// aside.
constexpr std::array post_routes {
    ROUTE("/api/blocks", save_blocks(in.book(), in.text("path"), value_field(in.body(), "blocks"), in.maybe_text("revision"), in.flag("pasted", false) ? NewWords::SomePasted : NewWords::Typed)),
    ROUTE("/api/blocks/keep-mine", keep_mine(in.book(), in.text("path"), value_field(in.body(), "blocks"))),
    ROUTE("/api/branch", start_line(in.book(), in.text("name"), in.maybe_text("from"), in.flag("record", false))),
    Route { "/api/build", build },
    ROUTE("/api/carry", carry_font(in.book(), in.body())),
    ROUTE("/api/chapter/join", join_chapter(in.book(), in.text("path"))),
    ROUTE("/api/chapter/new", new_chapter(in.book(), ir::SectionKind::Chapter, in.text("title"))),
    ROUTE("/api/chapter/remove", remove_chapter(in.book(), in.text("path"))),
    ROUTE("/api/chapter/split", split_chapter(in.book(), in.text("path"), count_field(in.body(), "at"), in.text("title"))),
    ROUTE("/api/comment", add_comment(in.book(), in.body())),
    ROUTE("/api/cover/declare", declare_cover(in.book(), in.text("front"), in.text("paper", "cream"))),
    ROUTE("/api/cover/wrap", cover_wrap(in.book(), CoverWrap::Build)),
    ROUTE("/api/design", set_design(in.book(), in.body())),
    ROUTE("/api/design/action", design_action(in.book(), in.body())),
    ROUTE("/api/element/kind", set_element_kind(in.book(), in.text("path"), in.text("kind"))),
    ROUTE("/api/element/new", new_element(in.book(), in.text("kind", "chapter"), in.text("title"))),
    ROUTE("/api/file", save_file(in.book(), in.text("path"), in.maybe_text("content"))),
    ROUTE("/api/history/allow", allow_history(in.book(), in.text("folder"))),
    ROUTE("/api/history/start", start_history(in.book())),
    ROUTE("/api/import/about", import_about(in.body())),
    ROUTE("/api/import/guess", import_guess(in.book(), in.body())),
    ROUTE("/api/media/add", add_media(in.book(), in.body())),
    ROUTE("/api/meta", set_meta(in.book(), in.body())),
    ROUTE("/api/new", new_book(in.book(), in.body())),
    Route { "/api/order", order },
    ROUTE("/api/page", set_page(in.book(), in.body())),
    ROUTE("/api/pass/answer", answer_question(in.book(), in.text("pass"), in.text("id"), in.text("answer"))),
    ROUTE("/api/pass/decide", decide_suggestions(in.book(), in.body())),
    ROUTE("/api/pass/describe", describe_pass(in.book(), in.body())),
    ROUTE("/api/pass/dismiss", dismiss_question(in.book(), in.text("pass"), in.text("id"), in.flag("aside", true))),
    ROUTE("/api/production", set_production(in.book(), in.body())),
    ROUTE("/api/reuse/borrow", borrow(in.book(), in.body())),
    ROUTE("/api/reuse/detach", detach_borrowed(in.book(), in.body())),
    ROUTE("/api/reuse/teaser", make_teaser(in.book(), in.body())),
    ROUTE("/api/reuse/update", update_borrowed(in.book(), in.body())),
    ROUTE("/api/reveal", reveal_path(in.book(), in.text("what", "build"))),
    ROUTE("/api/review/apply", apply_review(in.book(), in.body())),
    ROUTE("/api/review/bring-in", bring_in_review(in.book(), in.body())),
    ROUTE("/api/review/catch-up", catch_up_review(in.book(), in.body())),
    ROUTE("/api/review/checks", check_pass(in.book(), in.text("pass"), in.choices())),
    ROUTE("/api/review/finish", finish_pass(in.book(), in.text("pass"), in.choices())),
    ROUTE("/api/review/give-up", give_up_review(in.book(), in.body())),
    Route { "/api/review/start", start_review },
    ROUTE("/api/save", save_version(in.book(), in.text("message"))),
    ROUTE("/api/settings", set_settings(in.book(), in.body())),
    Route { "/api/suggestion", suggestion },
    ROUTE("/api/switch", switch_line(in.book(), in.text("branch"))),
};

// Sorted like the table above, but searched on its own, so a path may stand in both:
// "/api/cover/wrap" shows the wrap here and builds it there. A request for changes that names no
// wait gets the longest one.
constexpr std::array get_routes {
    ROUTE("/api/blocks", get_blocks(in.book(), in.asked("path"))),
    ROUTE("/api/built", get_built(in.book())),
    ROUTE("/api/changes", get_changes(in.book(), query_number(in.request.query, "since", 0), query_number(in.request.query, "wait", longest_wait.count()))),
    ROUTE("/api/chapter", get_chapter_history(in.book(), in.asked("source"))),
    ROUTE("/api/check", get_check(in.book())),
    ROUTE("/api/cost", get_cost(in.book(), in.list_asked("trims"), in.list_asked("sizes"), query_flag(in.request.query, "colour"))),
    ROUTE("/api/cover", get_cover(in.book())),
    ROUTE("/api/cover/wrap", cover_wrap(in.book(), CoverWrap::Show)),
    ROUTE("/api/design", get_design(in.book())),
    ROUTE("/api/design/changes", get_design_changes(in.book())),
    ROUTE("/api/diff", get_diff(in.book(), in.maybe_asked("from"), in.maybe_asked("to"), in.maybe_asked("source"))),
    ROUTE("/api/download", download_built(in.book(), in.asked("path"))),
    ROUTE("/api/file", get_file(in.book(), in.asked("path"))),
    ROUTE("/api/gallery", get_gallery(in.book(), in.list_asked("only"))),
    ROUTE("/api/history", get_history(in.book(), query_number(in.request.query, "limit", 30))),
    ROUTE("/api/import", get_import(in.book())),
    ROUTE("/api/media", get_media(in.book(), in.asked("path"))),
    ROUTE("/api/media/list", list_media(in.book())),
    ROUTE("/api/page", get_page(in.book(), in.asked("kind"))),
    ROUTE("/api/pass", get_pass(in.book(), in.asked("name"))),
    ROUTE("/api/passes", get_passes(in.book())),
    Route { "/api/preview", preview },
    ROUTE("/api/preview/ready", preview_ready(in.book(), in.maybe_asked("theme"))),
    ROUTE("/api/project-files", get_project_files(in.book(), in.asked("accepts"))),
    ROUTE("/api/publish", get_publish(in.book())),
    ROUTE("/api/reuse", get_reuse(in.book())),
    ROUTE("/api/reuse/drift", get_drift(in.book(), in.asked("page"))),
    ROUTE("/api/reuse/lendable", get_lendable(in.book(), in.asked("book"))),
    ROUTE("/api/review", get_review(in.book())),
    ROUTE("/api/review/plan", get_review_plan(in.book(), in.asked("pass"))),
    ROUTE("/api/review/suggestions", get_review_suggestions(in.book(), in.asked("document"))),
    ROUTE("/api/search", search_book(in.book(), in.asked("q"))),
    ROUTE("/api/spreads", get_spreads(in.book())),
    ROUTE("/api/state", get_state(in.book())),
    ROUTE("/api/stats", get_stats(in.book())),
    ROUTE("/api/suggestions", get_suggestions(in.book(), in.asked("source"))),
    ROUTE("/api/version", get_version(in.book(), in.asked("rev"))),
};

#undef ROUTE

// A route is found by halving the table.
static_assert(post_routes.size() == 47 && std::ranges::is_sorted(post_routes, {}, &Route::path));
// In a table out of order the search would miss paths that are listed, so the order is checked
// while compiling. The fixed sizes make an added or dropped route show up here.
static_assert(get_routes.size() == 37 && std::ranges::is_sorted(get_routes, {}, &Route::path));

Result<ApiReply> choose_route(std::span<Route const> routes, ApiRequest const& request)
{
    // This finds the first path that is not less than the one asked for, which need not be equal
    // to it: "/api/blo" lands on "/api/blocks".
    auto const route = std::ranges::lower_bound(routes, std::string_view(request.path), {}, &Route::path);
    // The end has to be ruled out first, since there is no route there to read a path from. A near
    // miss is then turned away by the comparison.
    if (route == routes.end() || route->path != request.path)
        return error_reply("not found", 404);
    // The Fields made here lives until the handler has returned, which is as long as its reference
    // is needed.
    return route->handle({ request });
}

}

std::vector<std::string_view> served_paths(Method method)
{
    // The views point into the constant tables, so they stay valid after the vector is gone.
    std::vector<std::string_view> paths;
    auto const add = [&](Route const& route) { paths.push_back(route.path); };
    if (method == Method::Post)
        std::ranges::for_each(post_routes, add);
    else
        std::ranges::for_each(get_routes, add);
    return paths;
}

Result<ApiReply> route_api_request(ApiRequest const& request)
{
    // A token that came with the request itself goes before "t" in the query. If the first is
    // present but wrong, the second is not tried.
    auto const token = request.token ? request.token : query_value(request.query, "t");
    // This comes before the lookup, so a request without the right token gets 403 even for a path
    // that doesn't exist.
    if (!token || *token != request.context->window_token)
        return error_reply("This request does not come from this book's window. Open the book again.", 403);
    // Whatever is not a POST is looked up among the GET routes.
    return request.is_post ? choose_route(post_routes, request) : choose_route(get_routes, request);
}

ApiReply answer_through(Result<ApiReply> (*route)(ApiRequest const&), ApiRequest const& request)
{
    // Two kinds of failure end here. An error that a route returned keeps its own message; an
    // exception is logged with the path, and the caller gets the general reply below. The route is
    // a parameter, so the frame can be tried with one that throws.
    try {
        auto reply = route(request);
        return reply ? *std::move(reply) : error_reply(reply.error());
    } catch (...) {
        log_fault("answering " + request.path);
    }
    // Reached only after an exception, since both outcomes of the route return from inside the
    // try.
    return error_reply("Folvane hit a bug reading this (" + request.path + "). Nothing was written. The details are in the log.", 400);
}

ApiReply answer_api_request(ApiRequest const& request) { return answer_through(route_api_request, request); }

}
