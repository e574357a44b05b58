// Requests about editors' passes: what was sent out, what came back, and the decisions on it.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/gui/server/answers.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {
// Named here without its definition, which is enough for the reference that pass_stages takes.
struct Repo;
}

namespace folvane::gui::server {

struct BookContext;
using Path = std::filesystem::path;

// Where one open pass stands, for the history's view; without one, that the author is drafting.
Json pass_stages(Path const& book_folder, vcs::Repo const& repo, std::optional<std::string> const& name);

Result<Json> get_review(BookContext& context);
Result<Json> get_review_plan(BookContext& context, std::string_view pass);
// Reads the marks in a returned document without deciding on any of them; a document that isn't
// there is an error.
Result<Json> get_review_suggestions(BookContext& context, std::string_view document);
Result<Json> get_passes(BookContext& context);
Result<Json> get_pass(BookContext& context, std::string_view name);
Result<Json> get_suggestions(BookContext& context, std::string_view source);

Result<Json> add_comment(BookContext& context, Json const& body);
Result<Json> answer_question(BookContext& context, std::string_view pass, std::string_view id, std::string_view answer);
Result<Json> dismiss_question(BookContext& context, std::string_view pass, std::string_view id, bool aside);
Result<Json> decide_suggestions(BookContext& context, Json const& body);
Result<Json> describe_pass(BookContext& context, Json const& body);

Result<Json> start_pass(BookContext& context, std::string_view pass, std::optional<std::string> const& editor, std::string_view about);
Result<Json> check_pass(BookContext& context, std::string_view pass, Json const& choices);
Result<Json> finish_pass(BookContext& context, std::string_view pass, Json const& choices);
Result<Json> give_up_review(BookContext& context, Json const& body);
// Reads whatever copies are still unread. The body may name a "pass" and say "whose" its first
// unread copy is.
Result<Json> catch_up_review(BookContext& context, Json const& body);
// Takes the file's "name" and its "data" in base64, and optionally "pass" and "whose". The answer
// may be a doubt about whose copy it is; the copy is then not kept, and has to be sent again with
// "whose".
Result<Json> bring_in_review(BookContext& context, Json const& body);
// Takes the "document", "decisions" by suggestion id and "answers" by question id. It refuses when
// the book stands on another line of work than the pass's draft.
Result<Json> apply_review(BookContext& context, Json const& body);

enum class SuggestionChoice {
    Reopen,
    Keep,
    Discard
};
Result<Json> settle_suggestion(BookContext& context, std::string_view id, SuggestionChoice choice);

}
