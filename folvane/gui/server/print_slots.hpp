// What the print check and the comparison of printing costs will keep for a window.
#pragma once

namespace folvane::gui::server {

struct PrintResult { };
struct CostSweep { };

}
