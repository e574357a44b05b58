/*
 * Turns a printer's profile into the options that steer a render, and derives from them the
 * colours of the export and the ink profile. A printing condition named as a file is read and
 * checked while the options are made, so a file that fails either step yields no options at all.
 */
#include "base/files.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/printing/separate.hpp"

namespace folvane::print {

namespace pdfx = render::pdfx;

static Result<std::string> read_condition(Path const& file)
{
    auto profile = TRY(files::read(file));
    TRY(separate::check_profile(profile));
    return profile;
}

pdf_export::convert::Colours PrintOptions::colours() const
{
    using pdf_export::convert::Colours;
    return standard == render::PdfxStandard::None ? Colours::Managed : pdfx1a() ? Colours::InksOnly
                                                                                : Colours::ForPress;
}

// The view may point into these options, so they must outlive it.
std::string_view PrintOptions::ink_profile() const { return intent.profile ? *intent.profile : separate::carried_profile(); }

Result<PrintOptions> options_from_profile(printer::PrinterProfile const& profile, Path const& book_folder)
{
    auto const& named = profile.intent;
    PrintOptions options { { named.identifier, named.registry, named.condition }, profile.file.resolution, profile.file.finest_photograph, profile.file.write };
    if (named.profile) {
        // A relative path is taken from the book's folder; an absolute one replaces that folder.
        auto const file = book_folder / *named.profile;
        options.intent.profile = TRY(in_context("reading the printing condition " + file.string(), read_condition(file)));
    } else if (options.standard == render::PdfxStandard::X3 && named.identifier == pdfx::default_output_intent().identifier) {
        options.intent.profile = separate::carried_profile(); // managed colour needs one to be turned into inks
    }
    return options;
}

}
