// What the check finds in the book as it stands on disk.
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/findings.hpp"
#include "folvane/gui/server/publishing.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

// The check sets no pages itself. It looks the page count up under the fingerprint of this book,
// style name and design, which is why all of them are loaded first, and then hands the result on
// to the checks.
Result<Json> get_check(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const book = TRY(current_book(context, project));
    auto const design = TRY(project::load_design(project));

    auto const pages = known_page_count(*context.print_result, project::fingerprint(*book, project::theme_name(project), design));
    auto findings = Json::array();
    for (auto const& finding : check::check_all(project, *book, design, pages))
        findings.push_back(finding_setting_name(finding));
    return Json { { "findings", std::move(findings) } };
}

}
