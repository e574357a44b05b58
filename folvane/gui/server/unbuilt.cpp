// Requests that the page already makes and nobody answers yet. Whoever builds one takes its line out of here.
#include "folvane/gui/server/publishing.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

std::unexpected<Error> not_yet() { return fail("Folvane cannot do this yet."); }

}

// Publishing
Result<Json> get_publish(BookContext&) { return not_yet(); }
Result<Json> get_built(BookContext&) { return not_yet(); }
Result<Json> build_book(BookContext&, std::vector<std::string> const&, std::optional<std::string> const&) { return not_yet(); }
Result<BuiltFile> download_built(BookContext&, std::string_view) { return not_yet(); }

}
