// Scanners lay the words of a letter over its picture, so that they can be searched. No ink is drawn, so their typeface is not
// in the file. Other programs list typefaces that no word of the page is set in.
#pragma once

#include <qpdf/QPDFPageObjectHelper.hh>

namespace folvane::pdf_builder::interchange::embed {

// Takes such words from the page, and such typefaces from its resources. A page that holds all its typefaces stays as it is.
void forget_unseen_text(QPDFPageObjectHelper page, QPDFObjectHandle resources);

}
