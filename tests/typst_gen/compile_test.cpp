#include "folvane/render/pdf.hpp"
#include "tests/typst_gen/small_books.hpp"
#include "tests/typst_gen/whole_book.hpp"

namespace folvane::render::typst_gen {
namespace {

std::filesystem::path const data = FOLVANE_SOURCE "/tests/data/typst";

class Styles : public testing::TestWithParam<std::string> { };

TEST_P(Styles, SetTheWholeBook)
{
    auto const theme = theme::load(GetParam());
    ASSERT_TRUE(theme);
    for (auto const& book : { whole_book(), hebrew_book(), whole_book_of("\"] #x() \\ <a> // {} $*_") }) {
        auto const document = pdf::compile_book(generate({ book, *theme, data, data }), data, data, "test");
        EXPECT_TRUE(document) << full_text(document.error());
    }
}

INSTANTIATE_TEST_SUITE_P(All, Styles, testing::ValuesIn(theme::builtin_names()), [](auto const& style) { return replace_all(style.param, "-", "_"); });

}
}
