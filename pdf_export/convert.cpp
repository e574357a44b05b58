#include "pdf_export/convert.hpp"

namespace folvane::pdf_export::convert {

std::expected<std::string, std::vector<typst::Diagnostic>> export_document(typst::Document const&, PdfExportOptions const&)
{
    return std::unexpected(std::vector<typst::Diagnostic> { { {}, "Folvane can't write PDF files yet." } });
}

}
