// SHA-256, by which other programs name files.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <string>

namespace folvane {

Result<std::string> sha256_of_file(std::filesystem::path const& file); // 64 digits in lower case

}
