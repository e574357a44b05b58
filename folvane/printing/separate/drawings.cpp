#include "folvane/printing/separate.hpp"

namespace folvane::separate {

Result<Pixels> rasterise_drawing(std::string file, rasterise::Options const& options)
{
    auto print = options;
    print.filters = rasterise::filters_in(file);
    auto const drawn = TRY(in_context("reading the drawing", drawing::read(std::make_shared<std::string const>(std::move(file)))));
    return rasterise::draw(*drawn, print);
}

}
