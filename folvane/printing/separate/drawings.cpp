#include "folvane/printing/separate.hpp"
#include "pdf_builder/document.hpp"

namespace folvane::separate {

namespace {

using drawing::Drawing;

// Among pixels nobody can tell type and lines from surfaces. So what is nearly black in them becomes black before.
Result<std::shared_ptr<Drawing const>> with_black_type(Drawing const& drawing)
{
    using pdf_builder::interchange::embed::SourcePdf;
    auto const source = TRY(SourcePdf::read(std::make_shared<std::string const>(TRY(drawing::to_pdf(drawing, drawing::size(drawing))))));
    auto const size = source.page_size(0);
    pdf_builder::document::Document document({ .pdf_version = pdf_builder::configure::PdfVersion::Pdf20, .greys_in_black_ink = true, .type_alone_in_black_ink = true });
    auto page = document.start_page_with(pdf_builder::page::PageSettings::of_size(size));
    page.surface().draw_pdf_page(source, size, 0);
    page.finish();
    auto pdf = std::move(document).finish();
    return pdf ? drawing::read(std::make_shared<std::string const>(*std::move(pdf))) : fail("Its page can't be copied.");
}

}

Result<Pixels> rasterise_drawing(std::string file, rasterise::Options const& options)
{
    constexpr int as_black = 60; // how much letters may change that were nearly black
    auto print = options;
    print.filters = rasterise::filters_in(file);
    auto const is_redrawn_sharply = print.filters == 0 && rasterise::masks_in(file) == 0; // in a PDF of ours these are coarse pixels
    auto const drawn = TRY(in_context("reading the drawing", drawing::read(std::make_shared<std::string const>(std::move(file)))));
    auto const black = is_redrawn_sharply ? with_black_type(*drawn) : drawn;
    if (drawing::is_svg(*drawn)) // its lines were never wider, on a screen either
        print.fine_lines = drawing::FineLines::AsWideAsTheyAre;
    // On the way, other things may have changed too: a layer that was switched off is there again.
    auto const is_alike = black && rasterise::look_alike(*drawn, **black, print.page, as_black);
    auto pixels = rasterise::draw(is_alike ? **black : *drawn, print);
    return pixels || !black ? pixels : rasterise::draw(**black, print); // a damaged page may be readable again
}

}
