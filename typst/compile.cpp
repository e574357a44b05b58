#include "typst/compile.hpp"

#include "typst/caches.hpp"

namespace folvane::typst {

SharedWork::SharedWork()
    : caches_(std::make_shared<Caches>())
{
}

std::expected<Document, std::vector<Diagnostic>> compile(World const&)
{
    return std::unexpected(std::vector<Diagnostic> { { {}, "Folvane can't typeset yet." } });
}

}
