#include "folvane-app/platform/dictionaries.hpp"

#include "base/text.hpp"

#include <algorithm>
#include <array>
#include <enchant.h>

namespace folvane::app {

std::vector<std::string> installed_dictionaries()
{
    std::vector<std::string> names;
    auto const note = +[](char const* tag, char const*, char const*, char const*, void* found) { static_cast<std::vector<std::string>*>(found)->push_back(tag); };
    auto* broker = enchant_broker_init();
    enchant_broker_list_dicts(broker, note, &names);
    enchant_broker_free(broker);
    std::ranges::sort(names);
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

std::optional<std::string> best_dictionary(std::string_view language, std::vector<std::string> const& installed, std::string_view desktop_language)
{
    auto const spoken = std::string(language.substr(0, language.find_first_of("_-")));
    auto const is_spoken = [&](std::string_view name) { return name.substr(0, name.find('_')) == spoken; };
    auto country = spoken; // "de_DE", "fr_FR"
    std::ranges::transform(country, country.begin(), [](char letter) { return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter; });
    auto const at_home = spoken == "en" ? std::string("en_US") : spoken + "_" + country;
    auto const desktops = is_spoken(desktop_language) ? std::string(desktop_language.substr(0, desktop_language.find('.'))) : std::string();
    for (auto const& wanted : std::array { replace_all(language, "-", "_"), desktops, at_home, spoken }) {
        if (std::ranges::binary_search(installed, wanted))
            return wanted;
    }
    auto const any = std::ranges::find_if(installed, is_spoken);
    return any == installed.end() ? std::nullopt : std::optional(*any);
}

}
