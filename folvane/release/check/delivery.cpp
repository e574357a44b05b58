// What the files that were built last weigh: an ebook pays for it with each sale, and a printer takes only so much.
#include "base/files.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/printing/printer.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/release/formats.hpp"

#include <cmath>

namespace folvane::check {

// Weighs the print file and the ebook that lie in the output folder, against the printer's limits
// and against what the ebook earns. The print file comes first and has its own method, because a
// missing ebook ends the rest of check_delivery. Both files are found by the name that the book's
// title gives them, so one built under an earlier title is not looked at.
static void check_print_file(Project const& project, ir::Metadata const& meta, Findings& found)
{
    auto const name = formats::built_file_name(meta.title, formats::Format::PrintFile);
    // A print file that isn't there weighs 0, which is over no limit, so it needs no case of its
    // own.
    auto const bytes = static_cast<std::int64_t>(files::size(project::output_folder(project) / name).value_or(0));
    auto const profile = printer::load_printer_profile(project);
    auto const megabytes = [](std::int64_t bytes) { return fixed_decimals(static_cast<double>(bytes) / (1024 * 1024), 0); };
    // The empty fix says that there is no setting to send the author to.
    auto const say = [&](Level level, std::string const& message) {
        found.push_back({ .level = level, .where = "print", .message = message, .hint = "Pictures are almost always what the weight is.", .fix = "" });
    };
    // A file over the printer's limit gets the error alone, even if it is over the advised weight
    // as well. Either limit may be unset, and is then passed over.
    if (profile.file.most_bytes && bytes > *profile.file.most_bytes)
        say(Level::Error, filled("The print file “{}” has {} MB, and {} takes no more than {} MB.", name, megabytes(bytes), profile.name, megabytes(*profile.file.most_bytes)));
    else if (profile.file.prefer_bytes && bytes > *profile.file.prefer_bytes)
        say(Level::Note, filled("The print file “{}” has {} MB. {} advises staying below {} MB.", name, megabytes(bytes), profile.name, megabytes(*profile.file.prefer_bytes)));
}

void check_delivery(Project const& project, ir::Metadata const& meta, Findings& found)
{
    check_print_file(project, meta, found);

    constexpr double usual_price = 4.99, delivery_worth_a_word = 0.15;
    auto const ebook = project::output_folder(project) / formats::built_file_name(meta.title, formats::Format::Ebook);
    auto const bytes = files::size(ebook);
    if (!bytes || !files::is_file(ebook))
        return;

    // A price that is missing or not a finite number gives way to the usual one, and the findings
    // then name 4.99 as the price.
    auto const listed = press::list_price(project);
    auto const sale = press::ebook_earnings(listed && std::isfinite(*listed) ? *listed : usual_price, *bytes);
    auto const money = [](double amount) { return fixed_decimals(amount, 2); };
    auto const megabytes = fixed_decimals(sale.megabytes, 1);
    // Once the lower royalty pays more, that is the only finding. Otherwise delivery is mentioned
    // from 0.15 a sale: 0.15 gives a note, 0.14 gives nothing.
    if (sale.at_seventy < sale.at_thirty_five)
        found.push_back({ Level::Warn, "delivery", filled("At {} the 35% royalty pays more than the 70% one.", money(sale.price)),
            filled("This ebook is {} MB, and Amazon takes ${} of delivery out of every 70% sale: ${} against ${}. "
                   "Lighter pictures, or a higher price, changes which side of the line this book is on.",
                megabytes, money(sale.delivery), money(sale.at_seventy), money(sale.at_thirty_five)) });
    else if (sale.delivery >= delivery_worth_a_word)
        found.push_back({ Level::Note, "delivery", filled("Delivery takes ${} out of every 70% sale.", money(sale.delivery)),
            filled("This ebook is {} MB, charged per megabyte. At ${} a copy that leaves ${}. Pictures are almost always what the weight is.",
                megabytes, money(sale.price), money(sale.at_seventy)) });
}

}
