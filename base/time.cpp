#include "base/time.hpp"

#include "base/number.hpp"

namespace folvane {

std::chrono::sys_seconds now() { return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()); }

std::string date_text(std::chrono::sys_seconds time)
{
    std::chrono::year_month_day date(std::chrono::floor<std::chrono::days>(time));
    return zero_padded(static_cast<unsigned>(static_cast<int>(date.year())), 4) + "-" + zero_padded(static_cast<unsigned>(date.month()), 2) + "-" + zero_padded(static_cast<unsigned>(date.day()), 2);
}

std::string utc_time_text(std::chrono::sys_seconds time)
{
    std::chrono::hh_mm_ss clock(time - std::chrono::floor<std::chrono::days>(time));
    auto two = [](auto count) { return zero_padded(static_cast<unsigned>(count.count()), 2); };
    return date_text(time) + "T" + two(clock.hours()) + ":" + two(clock.minutes()) + ":" + two(clock.seconds()) + "Z";
}

std::optional<std::chrono::sys_seconds> read_utc_time(std::string_view text)
{
    constexpr std::string_view form = "0000-00-00T00:00:00Z";
    if (text.size() != form.size())
        return std::nullopt;
    for (std::size_t at = 0; at < form.size(); ++at)
        if (form[at] == '0' ? text[at] < '0' || text[at] > '9' : text[at] != form[at])
            return std::nullopt;

    using namespace std::chrono;
    auto part = [&](std::size_t at, std::size_t count) { return static_cast<int>(*read_unsigned(text.substr(at, count))); };
    year_month_day date(year(part(0, 4)), month(static_cast<unsigned>(part(5, 2))), day(static_cast<unsigned>(part(8, 2))));
    auto hour = part(11, 2), minute = part(14, 2), second = part(17, 2);
    if (!date.ok() || hour > 23 || minute > 59 || second > 59)
        return std::nullopt;
    return sys_days(date) + hours(hour) + minutes(minute) + seconds(second);
}

}
