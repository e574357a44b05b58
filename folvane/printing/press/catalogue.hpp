// The text of a catalogue, as records.
#pragma once

#include "folvane/printing/press.hpp"

namespace folvane::press {

// The name is what the press was asked for by: refusals say it, and it stands in for a missing id or name.
Result<Press> read_catalogue(std::string const& name, std::string_view catalogue);

}
