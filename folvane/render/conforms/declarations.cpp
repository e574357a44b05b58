/*
 * Checks what a PDF declares about itself: its version, encryption, document information, the
 * standard it claims, its printing condition and the actions in its catalog. The helpers
 * document_information and output_intent find the dictionaries or fail with a sentence fit for the
 * author. When the document information cannot be had, check_metadata reports it while
 * check_trapping and check_claim stay silent, so that one cause gives one finding.
 */
#include "base/unicode.hpp"
#include "folvane/render/conforms/checks.hpp"

namespace folvane::render::conforms {

namespace {

// The words are part of a sentence: check_metadata puts them after "and", check_actions after "the
// file".
struct KeyAndWords {
    char const *key, *words;
};

bool says_something(std::string_view text, std::string_view key)
{
    auto const value = value_of(text, key);
    // "()" and "<>" are the two ways in which a PDF writes an empty string, so a key with either
    // is there but says nothing.
    return !value.empty() && value != "()" && value != "<>";
}

Result<std::string_view> document_information(File const& file)
{
    if (!file.tail.info)
        return fail("the file has no document information at all");
    auto const info = object_dictionary(file.tail, *file.tail.info);
    return info ? info : fail("the file's document information cannot be read");
}

Result<std::string_view> output_intent(File const& file)
{
    auto const catalog = object_dictionary(file.tail, file.tail.root);
    if (!catalog)
        return fail("the file's catalog cannot be read");
    auto const intents = key_value(*catalog, "/OutputIntents");
    if (!intents)
        return fail("the file names no printing condition, so its inks mean nothing in particular");
    // The array may point to its intents, as in "[12 0 R]", or hold them in place. A reference is
    // looked for first, and a dictionary in place is taken when there is none. Further intents are
    // not examined.
    if (auto const number = first_reference(*intents)) {
        auto const intent = object_dictionary(file.tail, *number);
        return intent ? intent : fail("the file's printing condition cannot be read");
    }
    if (auto const intent = first_dictionary(*intents))
        return *intent;
    return fail("the file's /OutputIntents is empty");
}

std::string without_parentheses(std::string value)
{
    value.erase(0, value.find_first_not_of("()"));
    // For a value of nothing but parentheses the erase above has emptied the text. The search then
    // gives npos, npos + 1 wraps round to 0, and the result is empty.
    return value.substr(0, value.find_last_not_of("()") + 1);
}

}

Messages check_version(File const& file)
{
    constexpr std::string_view wanted = "%PDF-1.4";
    if (file.tail.bytes.starts_with(wanted))
        return {};
    // A file of "%PDF-1.7" is quoted just so. The bytes may be anything, so they are made valid
    // UTF-8 before they go into a message.
    return { "the file says it is " + valid_utf8(file.tail.bytes.substr(0, wanted.size())) + ", and PDF/X:2003 is built on PDF 1.4" };
}

Messages check_encryption(File const& file)
{
    // A PDF commonly names its encryption in the trailer, outside the numbered objects, so the
    // whole file is searched.
    if (!file.tail.bytes.contains("/Encrypt"))
        return {};
    return { "the file is encrypted, and a press cannot open what it cannot read" };
}

Messages check_metadata(File const& file)
{
    constexpr KeyAndWords wanted[] = {
        { "/Title", "a press names a job by its title" },
        { "/CreationDate", "a press records when a file was made" },
        { "/ModDate", "a press records when a file last changed" },
    };
    auto const info = document_information(file);
    if (!info)
        return { info.error().message };
    Messages messages;
    for (auto const& [key, reason] : wanted) {
        if (!says_something(*info, key))
            messages.push_back(std::string(key) + " is missing or empty, and " + reason);
    }
    return messages;
}

Messages check_trapping(File const& file)
{
    auto const info = document_information(file);
    if (!info)
        return {};
    if (!find_key(*info, "/Trapped"))
        return { "/Trapped is missing, so the press does not know whether the file is trapped" };
    // PDF itself also knows /Unknown, which is refused here like any other value.
    auto const trapped = value_of(*info, "/Trapped");
    if (trapped.starts_with("/True") || trapped.starts_with("/False"))
        return {};
    return { "/Trapped is " + trapped + ", and PDF/X takes /True or /False only" };
}

Messages check_claim(File const& file)
{
    auto const info = document_information(file);
    if (!info)
        return {};
    Messages messages;
    auto const compare = [&](std::string const& key) {
        auto const claim = without_parentheses(value_of(*info, key));
        // A key that is not there is no mismatch. The missing version is reported once, below, and
        // a missing GTS_PDFXConformance is not reported at all.
        if (find_key(*info, key) && claim != file.standard_name())
            messages.push_back(key + " says " + claim + " and this file was made as " + file.standard_name());
    };
    if (!find_key(*info, "GTS_PDFXVersion"))
        messages.push_back("GTS_PDFXVersion is missing, so the file does not say which standard it claims");
    compare("GTS_PDFXVersion");
    if (file.takes_inks_only())
        compare("GTS_PDFXConformance");
    return messages;
}

Messages check_printing_condition(File const& file)
{
    auto const intent = output_intent(file);
    if (!intent)
        return { intent.error().message };
    Messages messages;
    if (!intent->contains("/GTS_PDFX"))
        messages.push_back("the printing condition is not a /GTS_PDFX one, which is the only kind PDF/X reads");
    // Without an identifier there is nothing to call the condition by, so the question after it is
    // put only when there is one. Either a registry or a profile carried in the file then
    // satisfies it.
    if (!says_something(*intent, "/OutputConditionIdentifier"))
        messages.push_back("the printing condition has no identifier, so nothing says what press it is for");
    else if (!says_something(*intent, "/RegistryName") && !intent->contains("/DestOutputProfile"))
        messages.push_back("the condition " + value_of(*intent, "/OutputConditionIdentifier") + " is neither in a registry the file names nor carried in it");
    return messages;
}

Messages check_actions(File const& file)
{
    constexpr KeyAndWords forbidden[] = {
        { "/OpenAction", "does something when it is opened" },
        { "/AA", "has an action attached to it" },
        { "/JavaScript", "carries JavaScript" },
        { "/EmbeddedFiles", "carries other files inside it" },
    };
    // A catalog that cannot be read counts as empty here, because check_printing_condition already
    // reports it.
    auto const catalog = object_dictionary(file.tail, file.tail.root).value_or("");
    Messages messages;
    for (auto const& [key, phrase] : forbidden) {
        if (find_key(catalog, key))
            messages.push_back("the file " + std::string(phrase) + ", which PDF/X does not allow");
    }
    return messages;
}

}
