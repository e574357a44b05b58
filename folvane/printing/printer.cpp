/*
 * Turns a printer's name or path into a PrinterProfile, and answers from it what a book's design
 * and files need. The text is found among the carried ones or on disk, parsed as TOML and read
 * table by table into structs, whose member defaults stand in for most of what the text leaves
 * out. A book's profile name comes from its [cover] table, then from its print service, and else
 * is "generic". Failures travel up as Results, except in load_printer_profile, which puts the
 * generic profile in place of one that doesn't load.
 */
#include "folvane/printing/printer.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>

namespace folvane::printer {

namespace {

using render::PdfxStandard;
using render::standard_name;

constexpr std::string_view generic = "generic";
// Each name is also the stem of a carried file: "generic" is read from printers/generic.toml. A
// name added here needs such a file, as profile_text takes its value without a check.
constexpr std::string_view built_in[] = { generic, "kdp-paperback", "ingramspark-paperback", "lulu-paperback" };

bool is_built_in(std::string_view name) { return std::ranges::find(built_in, name) != std::end(built_in); }

Result<std::string> profile_text(std::string const& name_or_path)
{
    // Built-in names come first, so a file that happens to be called "generic" can't take the
    // place of the carried text.
    if (is_built_in(name_or_path))
        return std::string(carried_file("printers/" + name_or_path + ".toml").value());
    if (files::is_file(name_or_path))
        return in_context("reading " + name_or_path, files::read_to_string(name_or_path));
    return fail("no printer profile called " + quoted(name_or_path) + ". Folvane has " + join(profile_names(), ", ") + ", or give the path to one.");
}

// A value of the wrong type counts as absent.
template <typename T> std::optional<T> value(TomlValue const& document, std::string_view key)
{
    // The key is a dotted path, such as "geometry.bleed". The type must match exactly, as get_if
    // converts nothing.
    auto const* found = theme::value_at_path(document, key);
    auto const* typed = found ? std::get_if<T>(&found->kind) : nullptr;
    return typed ? std::optional(*typed) : std::nullopt;
}

// What the field holds beforehand is the fallback, so it must be set before the call. A profile
// without a name thus keeps its id as its name.
template <typename T> void take(TomlValue const& document, std::string_view key, T& field) { field = value<T>(document, key).value_or(field); }

// TOML tells 300 from 300.0, and value<double> finds only the second. So a whole number is tried
// first and widened, and either spelling gives the same resolution.
std::optional<double> number(TomlValue const& document, std::string_view key)
{
    auto const whole = value<std::int64_t>(document, key);
    return whole ? std::optional(static_cast<double>(*whole)) : value<double>(document, key);
}

// Lengths are read from strings. A bare 0.125 without quotes is of the wrong type and counts as
// absent.
std::optional<double> length(TomlValue const& document, std::string_view key) { return read_inches(value<std::string>(document, key).value_or("")); }

// Both or nothing: half a pair is dropped. The keys must come in the order of the members of Pair,
// so the safe distance before the spine for NarrowSpine, and the width before the height for
// Extent.
template <typename Pair> std::optional<Pair> pair_of_lengths(TomlValue const& document, std::string_view first_key, std::string_view second_key)
{
    auto const first = length(document, first_key), second = length(document, second_key);
    return first && second ? std::optional(Pair { *first, *second }) : std::nullopt;
}

Result<Geometry> read_geometry(TomlValue const& document, std::string const& id)
{
    auto const bleed = length(document, "geometry.bleed");
    // The one length without a fallback. Geometry's own 0 would look like a printer that wants no
    // bleed.
    if (!bleed)
        return fail("printer profile " + id + " says no [geometry] bleed");
    // Lends the defaults of the struct, so that they stand in one place: without geometry.safe the
    // result has 0.25.
    Geometry const usual;
    return Geometry {
        .bleed = *bleed,
        .safe = length(document, "geometry.safe").value_or(usual.safe),
        .spine_safe = length(document, "geometry.spine_safe").value_or(usual.spine_safe),
        .spine_allowance = length(document, "geometry.spine_allowance").value_or(usual.spine_allowance),
        .spine_safe_under = pair_of_lengths<NarrowSpine>(document, "geometry.spine_safe_under", "geometry.spine_safe_under_spine"),
    };
}

Result<PdfxStandard> standard_called(std::string_view name, std::string const& id)
{
    // Compares with the names that standard_name gives, so a profile must spell a standard exactly
    // so, capitals included.
    for (auto const standard : { PdfxStandard::X1a, PdfxStandard::X3, PdfxStandard::None }) {
        if (standard_name(standard) == name)
            return standard;
    }
    return fail("printer profile " + id + " asks for " + quoted(name) + ", and Folvane writes "
        + std::string(standard_name(PdfxStandard::X1a)) + " or " + std::string(standard_name(PdfxStandard::X3)));
}

Result<FileRules> read_file_rules(TomlValue const& document, std::string const& id)
{
    FileRules file;
    take(document, "file.format", file.format);
    take(document, "file.colour", file.colour);
    file.standard = value<std::string>(document, "file.standard");
    // Unlike file.standard, which is kept unchecked as free text, this must be a standard that we
    // know. When it is absent, the default goes through the same lookup by its own name and comes
    // back as X3.
    file.write = TRY(standard_called(value<std::string>(document, "file.write").value_or(std::string(standard_name(file.write))), id));
    file.resolution = number(document, "file.resolution").value_or(file.resolution);
    file.finest_photograph = number(document, "file.finest_photograph").value_or(file.finest_photograph);
    file.most_bytes = value<std::int64_t>(document, "file.most_bytes");
    file.prefer_bytes = value<std::int64_t>(document, "file.prefer_bytes");
    return file;
}

std::optional<Barcode> read_barcode(TomlValue const& document)
{
    // The table counts by being there: an empty [barcode] gives a Barcode with nothing reserved,
    // and no table gives none at all.
    if (!theme::value_at_path(document, "barcode"))
        return std::nullopt;
    return Barcode {
        .placed_by_the_printer = value<bool>(document, "barcode.placed_by_the_printer").value_or(false),
        .reserve = pair_of_lengths<Extent>(document, "barcode.reserve_width", "barcode.reserve_height"),
    };
}

// Each part falls back by itself, so a profile may name only what differs from the default intent.
// The path of an ICC file has no default and stays empty.
NamedIntent read_intent(TomlValue const& document)
{
    auto const usual = render::pdfx::default_output_intent();
    return {
        .identifier = value<std::string>(document, "intent.identifier").value_or(usual.identifier),
        .registry = value<std::string>(document, "intent.registry").value_or(usual.registry),
        .condition = value<std::string>(document, "intent.condition").value_or(usual.condition),
        .profile = value<std::string>(document, "intent.profile"),
    };
}

// The two parts of a book get different profiles only where the product of its print service names
// one for the inside.
enum class For {
    Cover,
    Pages,
};

// A service that is only assumed has no say.
std::optional<std::string> profile_of_print_service(project::Project const& project, For part)
{
    auto const design = project::load_design(project);
    if (!design)
        return std::nullopt;
    auto const production = press::production_settings(project, *design);
    // The settings have a provider even when nobody picked one; only a pick listed in chosen
    // counts.
    if (std::ranges::count(production.chosen, "provider") == 0)
        return std::nullopt;
    auto const service = press::press_of(production);
    auto const* product = service ? press::find_product((*service)->products, production.binding) : nullptr;
    if (!product)
        return std::nullopt;
    // A product without a profile for the inside uses that of its cover for the pages too.
    return part == For::Pages && product->inside ? product->inside : product->cover;
}

std::string profile_name(project::Project const& project, For part)
{
    // A printer named here holds for the cover and the pages alike, and the print service isn't
    // asked.
    auto const* cover = toml_member<TomlTable>(project.config, "cover");
    if (auto const* named = cover ? toml_member<std::string>(*cover, "printer") : nullptr)
        return *named;
    return profile_of_print_service(project, part).value_or(std::string(generic));
}

}

std::vector<std::string> profile_names() { return { std::begin(built_in), std::end(built_in) }; }

Result<PrinterProfile> parse_printer_profile(std::string_view name_or_path)
{
    std::string const id(name_or_path);
    auto const text = TRY(profile_text(id));
    auto table = TRY(in_context("printer profile " + id + " is not valid TOML", parse_toml(text)));
    TomlValue const document { std::move(table) };

    PrinterProfile profile { .id = id, .name = id };
    profile.geometry = TRY(read_geometry(document, id));
    profile.file = TRY(read_file_rules(document, id));
    take(document, "name", profile.name);
    take(document, "binding", profile.binding);
    take(document, "source", profile.source);
    take(document, "read_on", profile.read_on);
    take(document, "certain", profile.certain);
    take(document, "page.bleed_edges", profile.page.bleed_edges);
    // Negative numbers become 0 before the cast, as -1 would else wrap round to the largest
    // unsigned number and keep text off every spine. Without the key, the default of 79 stays.
    if (auto const pages = value<std::int64_t>(document, "spine.text_minimum_pages"))
        profile.spine.text_minimum_pages = static_cast<std::uint64_t>(std::max<std::int64_t>(*pages, 0));
    profile.barcode = read_barcode(document);
    profile.intent = read_intent(document);
    profile.notes = string_list(value<TomlArray>(document, "notes").value_or(TomlArray {}));
    return profile;
}

Result<PrinterProfile> load_profile_from(std::filesystem::path const& book_folder, std::string_view name)
{
    // A file in the book folder is handed on by its full path, which then becomes the profile's
    // id. An absolute name replaces the folder when joined, so it works as well. Any other name
    // goes on unchanged, to be found as a built-in or a path, or to fail with the list of names.
    auto const in_the_book = book_folder / name;
    return parse_printer_profile(!is_built_in(name) && files::is_file(in_the_book) ? in_the_book.string() : std::string(name));
}

std::string profile_name_for_book(project::Project const& project) { return profile_name(project, For::Cover); }

PrinterProfile load_printer_profile(project::Project const& project)
{
    auto profile = load_profile_from(project.root, profile_name(project, For::Pages));
    // The call to value() relies on the carried generic text being valid TOML with a [geometry]
    // bleed.
    return profile ? *std::move(profile) : parse_printer_profile(generic).value();
}

Design design_for_press(project::Project const& project, Design design)
{
    // Only "auto" leaves the edges to the printer. With any other setting the design comes back as
    // it was, and no profile is loaded.
    if (theme::text(design, "page.bleed_edges") == "auto")
        theme::set_at_path(design, "page.bleed_edges", { load_printer_profile(project).page.bleed_edges });
    return design;
}

std::optional<std::string> colour_warning(PrinterProfile const& profile)
{
    auto const& file = profile.file;
    // Nothing to warn of when the printer doesn't insist on inks, or when the file is written as
    // X1a. A profile with "CMYK" and X3 gets the sentence.
    if (!equals_ignoring_ascii_case(file.colour, "cmyk") || file.write == PdfxStandard::X1a)
        return std::nullopt;
    auto const written = file.write == PdfxStandard::None ? "an ordinary PDF" : std::string(standard_name(file.write)) + ", in managed colour rather than ink";
    return profile.name + " asks for CMYK" + (file.standard ? " and " + *file.standard : "") + ". Folvane writes " + written
        + ". Send the file only if the printer has said it will take it.";
}

Result<TrimSize> page_trim(Design const& design)
{
    if (auto const written = theme::unreadable_trim(design))
        return fail("The trim size “" + std::string(*written) + "” can't be read. Write it like 5.5x8.5in, 148x210mm or A5.");
    return theme::trim(design);
}

}
