// From a source text to laid-out pages.
#pragma once

#include "typst/document.hpp"
#include "typst/world.hpp"

#include <expected>
#include <memory>
#include <string>
#include <vector>

namespace folvane::typst {

struct Diagnostic {
    Span span;
    std::string message;
    std::vector<std::string> hints = {};
};

std::expected<Document, std::vector<Diagnostic>> compile(World const& world); // every error it finds, in the order of their places

// What compiles take over from one another, above all broken paragraphs. All that run share it, and it is gone as soon as
// none runs and none of these lives. Whoever sets a book several times holds one from the first compile to the last.
class SharedWork {
public:
    SharedWork();

private:
    std::shared_ptr<struct Caches> caches_;
};

}
