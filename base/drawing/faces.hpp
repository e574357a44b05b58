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

// A typeface that lies in a drawing, under the name that the drawing has for it.
struct NamedFace {
    std::string family;
    std::shared_ptr<std::string const> file;
};

class Faces {
public:
    Faces(std::vector<std::shared_ptr<std::string const>> own, Installed installed, std::vector<NamedFace> named = {});
    ~Faces();

    FcConfig* config() const; // made when it is first asked for
    std::vector<std::shared_ptr<std::string const>> const& own() const { return own_; }
    Installed installed() const { return installed_; }

private:
    std::vector<std::shared_ptr<std::string const>> own_;
    Installed installed_;
    std::vector<NamedFace> named_;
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
