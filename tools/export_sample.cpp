// Writes three documents that show what the PDF export can do beyond a book: paints.pdf, tagged.pdf and archive.pdf.
//   export_sample FOLDER
#include "tests/pdf_export/samples.hpp"

#include <filesystem>
#include <iostream>

using namespace folvane;
namespace samples = pdf_export::samples;

namespace {

Result<void> write(samples::Sample const& sample, std::filesystem::path const& path)
{
    auto const bytes = pdf_export::convert::export_document(sample.document, sample.options);
    return bytes ? files::write(path, *bytes) : fail(bytes.error().front().message);
}

Result<void> write_all(std::filesystem::path const& folder)
{
    std::error_code ignored; // writing says what is wrong
    std::filesystem::create_directories(folder, ignored);
    TRY(write(samples::paints(), folder / "paints.pdf"));
    TRY(write(samples::tagged(), folder / "tagged.pdf"));
    return write(samples::archive(), folder / "archive.pdf");
}

}

int main(int count, char** arguments)
{
    auto const written = count == 2 ? write_all(arguments[1]) : fail("Usage: export_sample FOLDER");
    if (!written)
        std::cerr << full_text(written.error()) << '\n';
    return written ? 0 : 1;
}
