// All that a release depends on, in one answer: how the book is made, what stands in its way, and the two editions. It never
// waits for the book to be set.
#include "base/length.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/findings.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/built_files.hpp"
#include "folvane/gui/server/publishing/production.hpp"
#include "folvane/gui/server/publishing/readiness.hpp"
#include "folvane/printing/ink.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

using check::Finding;
using check::Level;

// The page count has three states: an error when the book could not be set, an empty optional
// while it is being set, and a number once it is done. Readers of `pages` have to tell the first
// two apart.
struct PrintEdition {
    press::Production production;
    bool has_colour;
    Result<std::optional<std::uint64_t>> pages; // none while the book is being set

    // False after a failed setting too, so a book that can't be set doesn't look as if it were
    // still under way.
    bool is_being_set() const { return pages && !*pages; }

    // While the pages are being set this is empty as well, so no refusal means that none is known
    // yet, not that the book can be printed.
    std::optional<std::string> refusal() const // why there can be no printed book
    {
        // The error has to be asked first, because the line below unwraps the result and then the
        // optional inside it.
        if (!pages)
            return pages.error().message;
        return *pages ? production_line(production, **pages, has_colour) : std::nullopt;
    }
};

std::optional<double> finite_price(project::Project const& project) // a book file may say "nan"
{
    // A missing price becomes NAN, so that one test turns away a missing, a "nan" and an infinite
    // price alike.
    auto const price = press::list_price(project).value_or(NAN);
    return std::isfinite(price) ? std::optional(price) : std::nullopt;
}

// ---- How the book is made ----

struct SetupRow {
    // `what` is the key under which setup_view looks the row up, and the name that the page gets.
    std::string_view what, label;
    std::string_view at = {}; // where it is decided, if not on the screen itself
};
// The order here is the order of the answer. A key for which setup_view has no row is passed over.
constexpr SetupRow setup_rows[] = {
    { "provider", "Printed by" },
    { "market", "Sold in" },
    { "binding", "Binding" },
    { "trim", "Trim", "design:page.trim" },
    { "paper", "Paper" },
    { "ink", "Ink", "design:page.ink" },
    { "bleed", "Bleed", "design:page.bleed" },
    { "price", "List price" },
};

Json choice_row(ProductionValue const& made)
{
    auto options = Json::array();
    // A value that the press doesn't list still has to appear as the current one, so it goes
    // first, with itself as its label.
    if (std::ranges::count(made.choices, made.value, &press::Choice::value) == 0)
        options.push_back({ { "label", made.value }, { "value", made.value } });
    for (auto const& [value, label] : made.choices)
        options.push_back({ { "label", label }, { "value", value } });
    Json row { { "chosen", !made.assumed }, { "options", options }, { "value", made.value } };
    // With no choices the value itself is the one option. With one choice that is another value
    // there are two options, and no "only".
    if (options.size() == 1)
        row["only"] = made.value;
    return row;
}

std::string bleed_text(Design const& design)
{
    // Zero or less reads "No". Otherwise the length is shown as the design writes it, not as the
    // number that was compared.
    return theme::length(design, "page.bleed").number > 0 ? "Yes, " + std::string(theme::text(design, "page.bleed")) : "No";
}

Json setup_view(PrintEdition const& print, Design const& design, std::optional<double> const& price)
{
    auto const own_row = [](std::string const& value) { return Json { { "chosen", true }, { "value", value } }; };
    // The map gathers rows from two sources by key, and the table above puts them in order.
    // std::less<> lets a string_view look one up.
    std::map<std::string, Json, std::less<>> rows {
        { "trim", own_row(print.production.trim) },
        { "ink", own_row(press::ink_label(print.production, print.has_colour)) },
        { "bleed", own_row(bleed_text(design)) },
        { "price", own_row(price ? fixed_decimals(*price, 2) : "") },
    };
    // Set on the price row even when there is no price, whose value is then an empty text.
    rows["price"]["money"] = true;
    // These come second, so a production value with the key of a row above would replace that row.
    for (auto const& made : production_values(print.production, print.has_colour))
        rows[made.key] = choice_row(made);

    auto setup = Json::array();
    for (auto const& [what, label, at] : setup_rows) {
        auto const found = rows.find(what);
        // Such a row is left out of the answer altogether, without an empty entry in its place.
        if (found == rows.end())
            continue;
        auto& row = setup.emplace_back(found->second);
        row["what"] = what;
        row["label"] = label;
        if (!at.empty())
            row["at"] = at;
    }
    return setup;
}

// ---- The two editions ----

Json print_view(PrintEdition const& print, Json const& setup)
{
    // The names are bound by position, so they have to follow the order of the fields in
    // PrintEdition.
    auto const& [production, has_colour, pages] = print;
    auto const rates = press::rates_line(production, has_colour);
    // The page count given to print_spec is 0, since nothing but the paper is taken from its
    // answer.
    Json view {
        { "assumed", Json::array() },
        { "currency", rates.currency },
        { "ink", press::ink_label(production, has_colour) },
        { "paper", press::print_spec(production, 0, has_colour).paper },
        { "rates", rates.line },
        { "setting", print.is_being_set() },
        { "setup", setup },
        { "trim", production.trim },
    };
    // Reading "chosen" from a const row needs the key to be there: own_row and choice_row both
    // write it.
    for (auto const& row : setup)
        if (row["chosen"] == false)
            view["assumed"].push_back(row["what"]);

    // Here a failed setting and one under way are the same: there is no number to show. The
    // refusal below tells them apart.
    auto const count = pages.value_or(std::nullopt);
    if (count)
        view["pages"] = *count;
    // At most one of "refused", "a_copy" and "unpriced" is given. A refused book gets no estimate,
    // and while the pages are being set all three are missing.
    if (auto const refusal = print.refusal()) {
        view["refused"] = *refusal;
    } else if (count) {
        if (auto const price = press::estimate(production, *count, has_colour))
            view["a_copy"] = price->cost;
        else
            view["unpriced"] = price.error().message;
    }
    return view;
}

Json ebook_view(ExportedFile const* file, std::optional<double> const& price)
{
    auto view = Json::object();
    if (file)
        view["bytes"] = file->bytes;
    // Without a price there is no royalty. Without a file the sale is worked out for 0 bytes, so
    // there are figures before the first export.
    if (price) {
        auto const sale = press::ebook_earnings(*price, file ? file->bytes : 0);
        view["royalty"] = { { "at_seventy", sale.at_seventy }, { "at_thirty_five", sale.at_thirty_five }, { "price", sale.price } };
    }
    return view;
}

// ---- What only the set book and its file can show ----

void check_printable(PrintEdition const& print, check::Findings& found)
{
    auto const refusal = print.refusal();
    if (!refusal)
        return;
    // A failed setting has to leave here: its message is the error's own and need not hold the "
    // ink: " that is searched for below.
    if (!print.pages) {
        auto const message = "The book could not be set for print: " + *refusal;
        return found.push_back({ .level = Level::Error, .where = "print", .message = message, .fix = "" });
    }

    // Every refusal begins with the product and its ink, and would lead to the ink.
    constexpr std::string_view before_the_reason = " ink: ";
    // Cuts off all up to and including the marker. In "X ink: too long" it stands at 1 and is 6
    // characters long, so the reason starts at 7: "too long". This relies on production_line
    // writing the marker into each refusal.
    auto const reason = refusal->substr(refusal->find(before_the_reason) + before_the_reason.size());
    found.push_back({
        .level = Level::Error,
        .where = "print",
        .message = *refusal,
        .hint = "Change the trim, the type size or how the book is made.",
        .rule = print_cost_line(print.production, print.has_colour),
        .fix = fix_by_words("print", reason),
    });
}

void check_fonts_carried(ExportedFile const* pdf, check::Findings& found)
{
    // The fonts of a stale PDF are not judged, and with no PDF there is nothing to look into.
    if (!pdf || pdf->stale)
        return;
    if (auto const missing = render::pdf::missing_font_files(pdf->file); !missing.empty())
        found.push_back({
            .level = Level::Error,
            .where = "print",
            .message = "Fonts not carried in the PDF: " + join(missing, ", ") + ".",
            .hint = "Export again. If it stays, choose another typeface.",
            .rule = "Print-on-demand: every font must be embedded",
            .fix = "design:fonts.body",
        });
}

// An ebook needs none, and no export makes one.
void check_cover_made(Exports const& exports, std::vector<std::string> const& formats, check::Findings& found)
{
    if (std::ranges::count(formats, "pdf") > 0 && !exports.has(formats::Format::Cover))
        found.push_back({
            .level = Level::Note,
            .where = "cover",
            .message = "The printed book has no cover yet.",
            .hint = "A printer wants it as a file of its own, one sheet with the spine in the middle.",
            .fix = "wrap:",
        });
}

}

// Gathers the project, design and book, any of which ends the request if it fails. A failed page
// count does not: it stays inside `print` and comes out as a finding and a refusal.
Result<Json> get_publish(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(current_book(context, project));

    auto const fingerprint = project::fingerprint(*book, project::theme_name(project), design);
    PrintEdition const print {
        press::production_settings(project, design),
        ink::book_has_colour(*book, project.root),
        print_page_count(context.print_result, { book, project.root, design, fingerprint }),
    };
    auto const exports = list_exports(project, *book, design);
    // Null when there is no such export. Both ebook_view and the readiness groups take that as a
    // size not yet known.
    auto const* ebook = exports.find(formats::built_file_name(book->meta.title, formats::Format::Ebook));
    auto const price = finite_price(project);

    // One list that the three checks below add to. The counts and the groups in the answer are
    // made from it, so a new check belongs before the answer is built.
    auto findings = check::check_all(project, *book, design, print.pages.value_or(std::nullopt));
    check_printable(print, findings);
    check_fonts_carried(exports.find(formats::built_file_name(book->meta.title, formats::Format::PrintFile)), findings);

    auto const exported_formats = formats::usual_exports(project);
    check_cover_made(exports, exported_formats, findings);

    return Json {
        { "ebook", ebook_view(ebook, price) },
        { "errors", std::ranges::count(findings, Level::Error, &Finding::level) },
        { "exports",
            { { "any", !exports.files.empty() }, { "changed", exports.changed() }, { "formats", exported_formats }, { "missing", exports.missing },
                { "stale", exports.stale() } } },
        { "items", findings.size() },
        { "print", print_view(print, setup_view(print, design, price)) },
        { "ready", readiness_groups(findings, { .page_count = print.is_being_set(), .ebook_size = !ebook }) },
    };
}

}
