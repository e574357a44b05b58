// Faces that live in memory, as the libraries below librsvg can find them.
#pragma once

#include "base/drawing.hpp"

#include <fontconfig/fontconfig.h>
#include <memory>
#include <mutex>
#include <pango/pango.h>
#include <string>
#include <vector>

namespace folvane::drawing {

class Faces {
public:
    Faces(std::vector<std::shared_ptr<std::string const>> own, Installed installed);
    ~Faces();

    FcConfig* config() const; // made when it is first asked for
    std::vector<std::shared_ptr<std::string const>> const& own() const { return own_; }
    Installed installed() const { return installed_; }

private:
    std::vector<std::shared_ptr<std::string const>> own_;
    Installed installed_;
    mutable std::once_flag made_;
    mutable FcConfig* config_ = nullptr;
};

// While it lives, text that this thread draws uses these faces and no others.
class FacesInUse {
public:
    explicit FacesInUse(Faces const& faces);
    ~FacesInUse();
    FacesInUse(FacesInUse const&) = delete;

private:
    PangoFontMap* map_;
};

}
