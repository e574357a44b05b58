// The final pages of the print edition: balanced, with the inside margin settled, whole or joined from pieces.
#pragma once

#include "folvane/printing/print.hpp"
#include "folvane/render/colours.hpp"
#include "folvane/render/pdf.hpp"

namespace folvane::print {

struct InsideMargin {
    double set = 0, used = 0; // inches
};

struct Layout {
    render::pdf::Setting setting; // of a book in pieces: their fixes merged, and no source
    InsideMargin margin;
};

Result<Layout> lay_out(render::pdf::SettingInputs inputs, std::uint64_t memory, render::Colours colours);

}
