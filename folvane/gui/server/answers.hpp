// What handlers give besides JSON.
#pragma once

#include <string>

namespace folvane::gui::server {

struct Picture {
    std::string bytes, content_type;
};

struct BuiltFile {
    std::string bytes, name, content_type;
};

}
