#include "base/apart.hpp"
#include "base/drawing.hpp"
#include "folvane-app/application.hpp"
#include "folvane-app/build_command.hpp"
#include "folvane-app/platform/gtk.hpp"
#include "folvane/large_pages.hpp"

#include <cstdlib>
#include <iostream>

int main(int argument_count, char** arguments)
{
    folvane::apart::start(folvane::drawing::list_usual_faces);

    std::vector<std::string> const words(arguments + 1, arguments + argument_count);
    if (folvane::app::is_build_command(words)) { // needs no display
        folvane::use_large_pages();
        return folvane::app::run_build_command(words, std::cout, std::cerr);
    }

    // Here, since a later start hands its book to the process that it finds, and has a terminal of its own.
    std::error_code unknown;
    if (auto const named = folvane::app::check_arguments(words, std::filesystem::current_path(unknown)); !named)
        std::cerr << folvane::app::for_a_terminal(full_text(named.error())) << std::endl;

    auto const platform = folvane::app::gtk_platform(argument_count, arguments);
    folvane::app::Application application(*platform);
    auto const status = application.run();
    // Work may still be under way, and must not meet what is gone.
    std::_Exit(status);
}
