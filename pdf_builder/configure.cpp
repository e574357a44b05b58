/*
 * Decides whether a problem in a document breaks PDF/A or PDF/UA, and names versions and
 * standards. The answers come from constant tables: the problem, or the kind of trouble with an
 * attached file, picks the row, and the PDF/A level picks the column. Enum values serve as the
 * indices, so an enum and its tables have to change together.
 */
#include "pdf_builder/configure.hpp"

#include "base/match.hpp"

namespace folvane::pdf_builder::configure {

namespace {

struct Rule {
    Problem problem;
    std::string_view pdf_a; // "x" where the level forbids it, in the order of PdfALevel
    bool pdf_ua;
};

// NoLanguage reads "x.x..x.....": the marks at 0, 2 and 5 are A1a, A2a and A3a, so those three
// levels want a language and the others don't.
constexpr Rule rules[] = {
    //                              1a 1b 2a 2b 2u 3a 3b 3u 4 4f 4e
    { Problem::StringTooLong, /*      */ "xxxxxxxx...", false },
    { Problem::NameTooLong, /*        */ "xxxxxxxx...", false },
    { Problem::ArrayTooLong, /*       */ "xx.........", false },
    { Problem::DictionaryTooLarge, /* */ "xx.........", false },
    { Problem::RealTooLarge, /*       */ "xx.........", false },
    { Problem::TooManyObjects, /*     */ "xxxxxxxx...", false },
    { Problem::NestingTooDeep, /*     */ "xxxxxxxx...", false },
    { Problem::PostScriptFunction, /* */ "xxxxxxxx...", false },
    { Problem::NoCmykProfile, /*      */ "xxxxxxxxxxx", false },
    { Problem::SpotColorConflict, /*  */ "..xxxxxxxxx", false },
    { Problem::UndisplayableText, /*  */ "x.xxxxxxxxx", true },
    { Problem::NoCodepoint, /*        */ "x.x.xx.xxxx", true },
    { Problem::DisallowedCodepoint, /**/ "..x.xx.xxxx", true },
    { Problem::PrivateUseCodepoint, /**/ "..x..x..xxx", false },
    { Problem::RestrictedFontLicense, /**/ "xxxxxxxxxxx", true },
    { Problem::NoLanguage, /*         */ "x.x..x.....", false },
    { Problem::NoTitle, /*            */ "...........", true },
    { Problem::NoAltText, /*          */ "x.x..x.....", true },
    { Problem::NoHeadingTitle, /*     */ "...........", true },
    { Problem::NoOutline, /*          */ "...........", true },
    { Problem::NoAnnotationAltText, /**/ "x.x..x.....", true },
    { Problem::NoDate, /*             */ "xxxxxxxxxxx", false },
    { Problem::TransparencyUsed, /*   */ "xx.........", false },
    { Problem::SmoothImage, /*        */ "xxxxxxxxxxx", false },
    { Problem::AttachedFile, /*       */ "...........", false }, // its four kinds follow below
    { Problem::NoTags, /*             */ "x.x..x.....", true },
    { Problem::EmbeddedPdf, /*        */ "xxxxxxxxxxx", true },
    { Problem::VersionTooLow, /*      */ "...........", true },
};

// In the order of AttachedFileProblem; the check at compile time doesn't cover these rows. Present
// is marked at 0 to 4 and at 8: a mere attachment breaks parts 1 and 2 and plain A-4, while part
// 3, 4f and 4e accept it.
constexpr Rule attached_file_rules[] = {
    { Problem::AttachedFile, /* Present       */ "xxxxx...x..", false },
    { Problem::AttachedFile, /* NoDate        */ ".....xxx...", false },
    { Problem::AttachedFile, /* NoDescription */ ".....xxxx..", true },
    { Problem::AttachedFile, /* NoMediaType   */ ".....xxx...", false },
};

// A row out of place or of the wrong length stops the build, which keeps the lookup by level
// within the string. It walks the rows and not the enum, so a Problem added at the end needs its
// row added by hand.
constexpr bool each_rule_stands_at_its_problem()
{
    for (std::size_t i = 0; i < std::size(rules); ++i)
        if (rules[i].problem != static_cast<Problem>(i) || rules[i].pdf_a.size() != 11)
            return false;
    return true;
}
static_assert(each_rule_stands_at_its_problem());

// The detail goes before the problem. An AttachedFile without its kind ends at the row that
// forbids nothing.
Rule const& rule_for(ValidationError const& error)
{
    if (auto const* kind = std::get_if<AttachedFileProblem>(&error.detail))
        return attached_file_rules[static_cast<std::size_t>(*kind)];
    return rules[static_cast<std::size_t>(error.problem)];
}

}

std::string_view display_name(PdfVersion version)
{
    constexpr std::string_view names[] = { "PDF 1.4", "PDF 1.5", "PDF 1.6", "PDF 1.7", "PDF 2.0" };
    return names[static_cast<std::size_t>(version)];
}

// Cuts "PDF " off, so "PDF 1.7" gives "1.7". The view points into a literal and stays valid.
std::string_view digits(PdfVersion version) { return display_name(version).substr(4); }

std::string_view display_name(Validator validator)
{
    constexpr std::string_view levels[] = { "PDF/A-1a", "PDF/A-1b", "PDF/A-2a", "PDF/A-2b", "PDF/A-2u", "PDF/A-3a", "PDF/A-3b", "PDF/A-3u", "PDF/A-4", "PDF/A-4f", "PDF/A-4e" };
    // std::visit wants one return type from all cases, so the literal is wrapped in a view as
    // well.
    auto name = Match {
        [&](PdfALevel level) { return levels[static_cast<std::size_t>(level)]; },
        [](PdfUa1) { return std::string_view("PDF/UA-1"); },
    };
    return std::visit(name, validator);
}

// TransparencyUsed at A1b finds an x in column 1 and returns A1b; at A2b column 3 has a dot and
// nothing is returned. Without any standard everything is allowed.
std::optional<Validator> prohibits(bool pdf_ua, std::optional<PdfALevel> pdf_a, ValidationError const& error)
{
    auto const& rule = rule_for(error);
    if (pdf_ua && rule.pdf_ua)
        return PdfUa1 {};
    if (pdf_a && rule.pdf_a[static_cast<std::size_t>(*pdf_a)] == 'x')
        return *pdf_a;
    return std::nullopt;
}

// Asks about a made-up NoTags error, so the table stays the one place for this rule: true for
// PDF/UA and for 1a, 2a and 3a.
bool needs_tags(bool pdf_ua, std::optional<PdfALevel> pdf_a) { return prohibits(pdf_ua, pdf_a, { Problem::NoTags }).has_value(); }

}
