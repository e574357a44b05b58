#include "pdf_builder/metadata.hpp"

namespace folvane::pdf_builder::metadata {

namespace {

void set(auto& field, auto value)
{
    if (!value.empty())
        field = std::move(value);
}

}

Metadata& Metadata::with_title(std::string text)
{
    set(title, std::move(text));
    return *this;
}

Metadata& Metadata::with_subject(std::string text)
{
    set(subject, std::move(text));
    return *this;
}

Metadata& Metadata::with_creator(std::string text)
{
    set(creator, std::move(text));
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
