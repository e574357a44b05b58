#include "folvane/versions/pass.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/ir.hpp"

namespace folvane::pass {

std::string line_name(std::string_view pass_name) { return "review/" + ir::slugify(pass_name, "pass"); }

bool document_modified(std::filesystem::path const& book_folder, std::string_view document, std::uint64_t moment)
{
    constexpr std::uint64_t nanoseconds_in_a_millisecond = 1'000'000;
    return !trim(document).empty() && moment != 0 && files::stamp(book_folder / "review" / document) / nanoseconds_in_a_millisecond > moment;
}

}
