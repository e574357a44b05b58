// Takes a book folder to what is made of it:
//   render_book BOOK_FOLDER [--style NAME] [--source FILE]
// --style takes another design than the book's own, --source writes the book as one typeset source.
#include "folvane/base/files.hpp"
#include "folvane/project.hpp"
#include "folvane/render/typst_gen.hpp"

#include <iostream>

using namespace folvane;

namespace {

struct Order {
    std::string book_folder;
    std::optional<std::string> style = {}, source = {};
};

std::optional<Order> read_order(std::vector<std::string> const& arguments)
{
    Order order;
    for (std::size_t at = 0; at < arguments.size(); ++at) {
        auto const& argument = arguments[at];
        auto* value = argument == "--style" ? &order.style : argument == "--source" ? &order.source : nullptr;
        if (value && at + 1 < arguments.size())
            *value = arguments[++at];
        else if (!value && order.book_folder.empty() && !argument.starts_with("--"))
            order.book_folder = argument;
        else
            return {};
    }
    return order.book_folder.empty() ? std::nullopt : std::optional(order);
}

Result<void> write_files(Order const& order)
{
    auto const project = TRY(project::open(order.book_folder));
    auto const book = TRY(project::load_book(project));
    auto const theme = TRY(project::load_theme(project, order.style));
    if (order.source)
        TRY(in_context("writing " + *order.source, files::write(*order.source, render::typst_gen::generate({ book, theme, project.root, project.root }))));
    return {};
}

}

int main(int count, char** values)
{
    auto const order = read_order({ values + 1, values + count });
    if (!order) {
        std::cerr << "render_book BOOK_FOLDER [--style NAME] [--source FILE]\n";
        return 2;
    }
    auto const done = write_files(*order);
    if (!done)
        std::cerr << full_text(done.error()) << "\n";
    return done ? 0 : 1;
}
