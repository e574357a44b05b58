/*
 * Fills the descriptive fields of a Metadata object through calls that can be chained. Titles,
 * subjects, creators, authors and keywords pass through on_one_line() first, and empty input there
 * leaves the field as it was. The document identifier and the language tag are stored unchanged,
 * even when empty.
 */
#include "pdf_builder/metadata.hpp"

#include "base/unicode.hpp"

namespace folvane::pdf_builder::metadata {

namespace {

// The archive standards compare what two places of the file say, and one of them can't hold all that is typed.
std::string on_one_line(std::string_view text)
{
    std::string line;
    for (auto const character : characters_of(text)) {
        if (character == '\t' || character == '\n' || character == '\r')
            line += ' ';
        else if (!is_control(character))
            append_character(line, character);
    }
    return line;
}

void set(std::optional<std::string>& field, std::string_view text)
{
    // Tested after the cleaning: a text made up of dropped control characters leaves the field
    // alone, while a single "\n" is stored as " ".
    if (auto line = on_one_line(text); !line.empty())
        field = std::move(line);
}

void set(std::optional<std::vector<std::string>>& field, std::vector<std::string> texts)
{
    for (auto& text : texts)
        text = on_one_line(text);
    // Only the length of the list counts here; an entry that became empty keeps its place.
    if (!texts.empty())
        field = std::move(texts);
}

}

Metadata& Metadata::with_title(std::string text)
{
    set(title, text);
    return *this;
}

Metadata& Metadata::with_subject(std::string text)
{
    set(subject, text);
    return *this;
}

Metadata& Metadata::with_creator(std::string text)
{
    set(creator, text);
    return *this;
}

Metadata& Metadata::with_authors(std::vector<std::string> names)
{
    set(authors, std::move(names));
    return *this;
}

Metadata& Metadata::with_keywords(std::vector<std::string> words)
{
    set(keywords, std::move(words));
    return *this;
}

Metadata& Metadata::with_document_id(std::string text)
{
    document_id = std::move(text);
    return *this;
}

Metadata& Metadata::with_language(std::string tag)
{
    language = std::move(tag);
    return *this;
}

}
