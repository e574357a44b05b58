#include "folvane/base/files.hpp"
#include "tests/typst_gen/small_books.hpp"
#include "tests/typst_gen/whole_book.hpp"

namespace folvane::render::typst_gen {
namespace {

std::filesystem::path const data = FOLVANE_SOURCE "/tests/data/typst";

std::string without_comments(std::string_view source)
{
    std::string code;
    for (auto line : lines_of(source)) {
        if (!trim(line).starts_with("//"))
            code.append(line) += '\n';
    }
    return code;
}

struct Sample {
    std::string_view name, style, overlay;
    ir::Book (*book)();
};
void PrintTo(Sample const& sample, std::ostream* out) { *out << sample.name; }

class WholeBook : public testing::TestWithParam<Sample> { };

// When a source changes on purpose, read the difference as carefully as code, then copy the new file over the old one.
TEST_P(WholeBook, KeepsItsSource)
{
    auto const overlay = design(GetParam().overlay);
    auto const theme = theme::load(GetParam().style, &overlay);
    ASSERT_TRUE(theme);
    auto const book = GetParam().book();
    auto const source = generate({ book, *theme, data, data });

    auto const name = std::string(GetParam().name) + ".typ";
    auto const expected = files::read(data / name);
    auto const written = std::filesystem::path(FOLVANE_BUILD) / "typst_gen" / name;
    if (!expected || without_comments(*expected) != without_comments(source)) {
        ASSERT_TRUE(files::create_dir_all(written.parent_path()) && files::write(written, source));
        FAIL() << "Compare " << (data / name) << " with " << written << ".";
    }
}

INSTANTIATE_TEST_SUITE_P(Designs, WholeBook,
    testing::Values(Sample { "noir", "noir", "", whole_book }, Sample { "quarto", "quarto", "", whole_book }, Sample { "signal", "signal", "", whole_book },
        Sample { "end-notes", "athenaeum", "type.grid = false\npage.notes = 'end'\nchapter.opener = 'raised'", whole_book },
        Sample { "hebrew", "athenaeum", "", hebrew_book }),
    [](auto const& sample) { return replace_all(sample.param.name, "-", "_"); });

}
}
