// What becomes of a document: a file, or the reasons why not.
#pragma once

#include "base/text.hpp"
#include "pdf_export/convert.hpp"
#include "tests/pdf_export/by_hand.hpp"
#include "tests/pdf_export/rendered_page.hpp"

#include <gmock/gmock.h>

namespace folvane::pdf_export {

using pdf_builder::output_of;
using pdf_builder::configure::PdfALevel;
using pdf_builder::configure::PdfVersion;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The page has no numbering, no fill and no document information; a test that needs them sets them
// on the result.
inline typst::Document page_with(std::vector<typst::Item> items, Size paper = { 200, 100 })
{
    return { .pages = { { .frame = shared(typst::Frame { paper, std::move(items) }) } } };
}

// Uncompressed by default, so that tests can search for operators. A failed export is reported but
// doesn't stop the test, which goes on with an empty string.
inline std::string exported(typst::Document const& document, convert::PdfExportOptions const& options = { .compress = false })
{
    auto const file = convert::export_document(document, options);
    EXPECT_TRUE(file) << file.error().at(0).message;
    return file.value_or("");
}

// "7: the message | a hint" for each, by where its span begins.
inline std::vector<std::string> refusals(typst::Document const& document, convert::PdfExportOptions const& options)
{
    auto const file = convert::export_document(document, options);
    std::vector<std::string> lines;
    // A document that is exported without errors gives an empty list. Of several hints just the
    // first is shown.
    for (auto const& [span, message, hints] : file ? std::vector<typst::Diagnostic>() : file.error())
        lines.push_back(std::to_string(span.begin) + ": " + message + (hints.empty() ? "" : " | " + hints.front()));
    return lines;
}

// The path is relative, so the tests have to run from the top folder of the source. A missing file
// throws.
inline std::string fixture(std::string const& name) { return files::read("tests/data/pictures/" + name).value(); }
// There is one piece more than there are matches: "a,b,c" split at the comma gives 3, so the count
// is 2.
inline std::size_t count_of(std::string const& text, std::string_view part) { return split(text, part).size() - 1; }

// Collapsing comes first, as it turns line breaks into the plain spaces that are then removed.
// Texts can so be compared wherever a program broke the lines.
inline std::string without_spaces(std::string const& text) { return replace_all(collapse_whitespace(text), " ", ""); }

}
