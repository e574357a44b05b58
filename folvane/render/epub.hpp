// The book as an ebook and as one page of HTML.
#pragma once

#include <string>
#include <string_view>

namespace folvane::render::epub {

// A text as a literal inside a script of a page. It can't end the script.
std::string js_string(std::string_view text);

}
