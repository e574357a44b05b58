// Texts that nobody can guess, made of the 64 characters A-Z a-z 0-9 - _.
#pragma once

#include <cstddef>
#include <string>

namespace folvane {

std::string random_text(std::size_t length);

}
