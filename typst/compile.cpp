#include "typst/compile.hpp"

namespace folvane::typst {

struct Caches { };

SharedWork::SharedWork()
    : caches_(std::make_shared<Caches>())
{
}

std::expected<Document, std::vector<Diagnostic>> compile(World const&)
{
    return std::unexpected(std::vector<Diagnostic> { { {}, "Folvane can't typeset yet." } });
}

}
