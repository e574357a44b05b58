// The two halves of setting a book: its source is written, then laid out and measured. Between them a source can be
// looked up that was set before.
#pragma once

#include "folvane/render/pdf.hpp"

namespace folvane::render::pdf {

std::string write_source(SettingInputs const& inputs, LayoutFixes const& fixes);
Result<Setting> set_source(SettingInputs const& inputs, LayoutFixes fixes, std::string source, std::string_view label);

}
