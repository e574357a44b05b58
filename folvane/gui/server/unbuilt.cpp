// Requests that the page already makes and nobody answers yet. Whoever builds one takes its line out of here.
#include "folvane/gui/server/publishing.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

std::unexpected<Error> not_yet() { return fail("Folvane cannot do this yet."); }

}

// Publishing

}
