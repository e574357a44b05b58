/*
 * Asks the Typst renderer for the "pdf" variant of a picture.
 */
#include "folvane/render/typst_gen.hpp"
#include "folvane/separate.hpp"

namespace folvane::separate {

Path print_picture(Path const& picture, Path const& book_folder) { return render::typst_gen::picture_variant(picture, "pdf", book_folder); }

}
