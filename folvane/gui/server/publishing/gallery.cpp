// The opening of the book's first chapter, set in every built-in style.
#include "base/scratch_folder.hpp"
#include "folvane/design.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/pages_preview.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// Takes the first section of kind Chapter, passing over what stands before it. The sample gets a
// copy, so cutting it down leaves the book as it was. A book without a chapter gives a sample with
// no sections, which set_samples checks for.
ir::Book opening_of(ir::Book const& book)
{
    constexpr std::uint64_t words_for_a_page = 320;
    ir::Book sample { book.meta };
    if (auto const chapter = std::ranges::find(book.sections, ir::SectionKind::Chapter, &ir::Section::kind); chapter != book.sections.end()) {
        sample.sections.push_back(*chapter);
        keep_opening(sample.sections.front(), words_for_a_page);
    }
    return sample;
}

Result<std::vector<design::GallerySample>> set_samples(std::vector<std::string> const& styles, ir::Book const& sample, Design const& design,
    Path const& book_folder)
{
    auto const writing = sample.sections.empty() ? design::Writing::NoChapter : design::Writing::HasChapter;
    // With black ink the pictures are set from grey copies. Any other ink uses the sample as it
    // is.
    if (theme::text(design, "page.ink") != "black")
        return design::theme_gallery(styles, sample, book_folder, writing);
    // `scratch` is a local of this function so that it lasts until theme_gallery has returned,
    // because the grey copies are put in its folder.
    auto const scratch = TRY(scratch_folder("gallery", "grey"));
    auto const grey = TRY(separate::grey_copies(sample, book_folder, scratch.path()));
    // The sample may now point into two folders, so the root passed here has to hold both the
    // book's and the scratch one.
    return design::theme_gallery(styles, grey, book_folder, writing, render::pdf::common_root(book_folder, scratch.path()));
}

}

Result<Json> get_gallery(BookContext& context, std::vector<std::string> const& only)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));
    auto styles = theme::builtin_names();
    // An empty `only` means every built-in style. A name in it that is not built in adds nothing,
    // since names are only taken away here.
    if (!only.empty())
        std::erase_if(styles, [&](auto const& name) { return std::ranges::find(only, name) == only.end(); });

    auto samples = TRY(set_samples(styles, opening_of(*book), design, project.root));
    design::sort_gallery(samples);
    auto views = Json::array();
    // Not const, because each picture is moved out. `samples` must not be used for its pictures
    // after this loop.
    for (auto& sample : samples) {
        views.push_back({
            { "category", sample.category },
            { "category_label", design::theme_category_label(sample.category) },
            { "description", sample.description },
            { "display", sample.display },
            { "svg", std::move(sample.svg) },
            { "theme", sample.theme },
            { "trouble", sample.trouble },
        });
    }
    return Json { { "now", project::theme_name(project) }, { "samples", std::move(views) } };
}

}
