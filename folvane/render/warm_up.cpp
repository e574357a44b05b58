/*
 * Reads a book's fonts and the word patterns of its language on a thread of its own, which the
 * caller gets to hold.
 */
#include "folvane/render/warm_up.hpp"

#include "base/faults.hpp"
#include "base/toml.hpp"
#include "folvane/render/pdf.hpp"
#include "typst/patterns.hpp"

namespace folvane::render {

std::jthread warm_up(project::Project const& project)
{
    auto const* book = toml_member<TomlTable>(project.config, "book");
    auto const* language = book ? toml_member<std::string>(*book, "language") : nullptr;
    // Folder and language are copied into the thread, which may outlive `project`.
    return std::jthread([folder = project.root, language = language ? *language : "en"] {
        try {
            if (auto const fonts = pdf::book_fonts(folder)) // what is wrong with a font, the layout says
                (void)(*fonts)->book();
            typst::read_patterns(language);
        } catch (...) {
            // An exception that left the thread would end the whole program.
            log_fault("preparing the first layout");
        }
    });
}

}
