/*
 * Reads a PDF once into a File and hands it to each check of a fixed table, then gathers their
 * sentences, each under its check's topic. If the tail of the file cannot be read, no check runs
 * and that is the single finding.
 */
#include "folvane/render/conforms.hpp"

#include "folvane/render/conforms/checks.hpp"

namespace folvane::render::conforms {

namespace {

struct Check {
    std::string_view topic;
    Messages (*run)(File const&);
};

// Findings come out in this order. Several checks may share a topic, as the three on colour do.
constexpr Check checks[] = {
    { "version", check_version },
    { "encryption", check_encryption },
    { "metadata", check_metadata },
    { "trapping", check_trapping },
    { "standard", check_claim },
    { "intent", check_printing_condition },
    { "trim", check_page_boxes },
    { "fonts", check_fonts },
    { "colour", check_picture_colours },
    { "colour", check_page_colours },
    { "colour", check_managed_colour },
    { "transparency", check_transparency },
    { "actions", check_actions },
};

}

std::vector<Nonconformity> check_pdfx(std::string_view bytes, PdfxStandard standard)
{
    auto tail = read_pdf_tail(bytes);
    if (!tail)
        return { { "this is not a PDF we can read: " + tail.error().message, "file" } };
    File file { *std::move(tail), standard };
    // An object that cannot be read stays in the list with an empty text, in which the checks find
    // no keys.
    for (auto const& [number, offset] : file.tail.objects)
        file.objects.emplace_back(number, object_text(file.tail, number).value_or(""));

    std::vector<Nonconformity> findings;
    for (auto const& [topic, run] : checks) {
        for (auto& message : run(file))
            findings.push_back({ std::move(message), topic });
    }
    return findings;
}

}
