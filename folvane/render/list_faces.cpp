#include "folvane/render/list_faces.hpp"

#include "base/faults.hpp"
#include "folvane/render/pdf.hpp"

namespace folvane::render {

std::jthread list_faces(std::filesystem::path book_folder)
{
    return std::jthread([folder = std::move(book_folder)] {
        try {
            if (auto const fonts = pdf::book_fonts(folder)) // what is wrong with a font, the layout says
                (void)(*fonts)->book();
        } catch (...) {
            log_fault("listing the fonts");
        }
    });
}

}
