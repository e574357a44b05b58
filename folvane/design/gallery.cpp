/*
 * Sets the author's own sample in each named style and returns its first page as SVG.
 * theme_gallery runs the styles in parallel; sample_of loads one, takes the bleed off and lets
 * first_page compile and draw it. A style that doesn't load or compile puts its error into the
 * trouble of its own sample, and the others go on.
 */
#include "folvane/design.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"
#include "typst/svg.hpp"

#include <algorithm>
#include <tbb/parallel_for.h>

namespace folvane::design {

namespace {

using Path = std::filesystem::path;

// The trimmed page, without drop capitals: they would cost each style more than its whole page.
Result<std::string> first_page(Design const& design, ir::Book const& sample, Path const& book_folder, Path const& root_folder)
{
    render::typst_gen::TypstContext const context(sample, design, book_folder, root_folder, render::typst_gen::DropCapitals::Off);
    auto const document = TRY(render::pdf::compile_book(render::typst_gen::generate(context), root_folder, book_folder, "gallery"));
    if (document.pages.empty())
        return fail("that style set the page to nothing at all");
    return typst::draw_svg(document.pages.front());
}

GallerySample sample_of(std::string const& name, ir::Book const& book, Path const& book_folder, Path const& root_folder)
{
    GallerySample sample { .theme = name, .display = name, .description = {}, .category = "other", .svg = {}, .trouble = {} };
    auto design = theme::load(name);
    if (!design) {
        sample.trouble = design.error().message;
        return sample;
    }
    // Has to come before the page is compiled, since the picture shows the page as trimmed.
    theme::set_at_path(*design, "page.bleed", { "0in" });
    sample.display = theme::text(*design, "name");
    sample.description = theme::text(*design, "description");
    sample.category = theme::text(*design, "category");
    // A book without sections has nothing to set. The sample keeps its name and category, while
    // picture and trouble stay empty.
    if (book.sections.empty())
        return sample;
    if (auto page = first_page(*design, book, book_folder, root_folder))
        sample.svg = *std::move(page);
    else
        sample.trouble = page.error().message;
    return sample;
}

}

std::vector<GallerySample> theme_gallery(std::vector<std::string> const& names, ir::Book const& sample, Path const& book_folder,
    Writing writing, std::optional<Path> const& root_folder)
{
    typst::SharedWork const shared_work;
    std::vector<GallerySample> samples(names.size());
    // The vector has its full size before the loop and each task writes to its own index, so no
    // lock is needed and the order of the names holds.
    tbb::parallel_for(std::size_t { 0 }, names.size(), [&](std::size_t i) {
        render::pdf::CompileMemoPause const pause;
        samples[i] = sample_of(names[i], sample, book_folder, root_folder.value_or(book_folder));
        if (writing == Writing::NoChapter)
            samples[i].trouble = "There is no chapter to set yet. Write one, and every style will show it here.";
    });
    return samples;
}

void sort_gallery(std::vector<GallerySample>& samples)
{
    // Categories rank by their place in the theme list, not by their letters. Within one, the name
    // of the theme decides, not the one displayed.
    std::ranges::stable_sort(samples, [](GallerySample const& left, GallerySample const& right) {
        return std::pair(theme_category_position(left.category), std::string_view(left.theme)) < std::pair(theme_category_position(right.category), std::string_view(right.theme));
    });
}

}
