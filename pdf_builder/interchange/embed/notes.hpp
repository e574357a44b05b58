// Lines and words that somebody added to a PDF file, and what is filled into its forms. Viewers lay them over the page.
#pragma once

#include <cstddef>
#include <qpdf/QPDF.hh>
#include <span>

namespace folvane::pdf_builder::interchange::embed {

// Makes those of these pages a part of them.
void draw_notes_on_pages(QPDF& pdf, std::span<std::size_t const> pages);

}
