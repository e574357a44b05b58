// A novel takes some hundred megabytes while it is set. The system hands memory out in pages of 4 kB, the first time that
// each is written to, and that may cost as much as the work itself. In pages of 2 MB it costs next to nothing.
#pragma once

namespace folvane {

// To be called early in main, by a program that sets a book and ends: what it has taken once, it keeps.
void use_large_pages();

}
