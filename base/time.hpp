// Points in time as texts. All are UTC.
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

std::chrono::sys_seconds now();
std::string utc_time_text(std::chrono::sys_seconds time); // 2026-03-01T09:30:00Z
std::optional<std::chrono::sys_seconds> read_utc_time(std::string_view text);
std::string date_text(std::chrono::sys_seconds time); // 2026-03-01

}
