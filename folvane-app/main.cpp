#include "folvane-app/application.hpp"
#include "folvane-app/platform/gtk.hpp"

#include <cstdlib>

int main(int argument_count, char** arguments)
{
    auto const platform = folvane::app::gtk_platform(argument_count, arguments);
    auto const status = folvane::app::Application(*platform).run();
    // Typesets may still be under way, and must not meet statics that are gone.
    std::_Exit(status);
}
