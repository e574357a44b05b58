#include "folvane/import/docx/package.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/xml.hpp"

namespace folvane::import::docx {

std::string Relationships::member_of(Relationship const& relationship) const
{
    auto const path = relationship.target.starts_with('/') ? relationship.target : folder + relationship.target;
    std::vector<std::string> steps;
    for (auto const step : split(path, "/")) {
        if (step == ".." && !steps.empty())
            steps.pop_back();
        else if (step != ".." && step != "." && !step.empty())
            steps.emplace_back(step);
    }
    return join(steps, "/");
}

Result<Package> Package::open(std::string_view bytes)
{
    auto archive = TRY(in_context("not a .docx archive", zip::Reader::open(bytes)));
    return Package { std::move(archive), Allowance(bytes.size()) };
}

Result<std::string> Package::bytes_of(std::string const& member)
{
    auto bytes = archive.read(member, allowance.left());
    if (bytes)
        allowance.spend(bytes->size());
    else if (bytes.error().code == std::errc::file_too_large)
        allowance.spend(allowance.left() + 1);
    TRY(allowance.check());
    return bytes;
}

std::optional<std::string> Package::part_text(std::string const& member)
{
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    auto text = bytes_of(member);
    if (!text || !is_utf8(*text))
        return std::nullopt;
    if (text->starts_with(byte_order_mark))
        text->erase(0, byte_order_mark.size());
    return *std::move(text);
}

Result<std::string> Package::text_with_words(std::string const& member)
{
    auto text = part_text(member);
    TRY(allowance.check());
    if (!text && archive.contains(member))
        return fail(member + " is damaged");
    return std::move(text).value_or("");
}

// Word on the web gives it other names than the usual one.
std::optional<std::string> Package::main_part()
{
    if (std::string usual = "word/document.xml"; archive.contains(usual))
        return usual;
    auto const relationships = relationships_of("");
    for (auto const& [id, relationship] : relationships.by_id)
        if (relationship.type.ends_with("/officeDocument"))
            return relationships.member_of(relationship);
    return std::nullopt;
}

Relationships Package::relationships_of(std::string const& part)
{
    auto const name_begins = part.rfind('/') + 1;
    Relationships relationships { .folder = part.substr(0, name_begins) };
    auto const take = [&](Element const& element) {
        if (element.name == "Relationship" && element.attribute("Id") && element.attribute("Target"))
            relationships.by_id[element.text("Id")] = { element.text("Type"), element.text("Target"), element.attribute("TargetMode") == "External" };
    };
    static_cast<void>(read_xml(part_text(relationships.folder + "_rels/" + part.substr(name_begins) + ".rels").value_or(""), { take }));
    return relationships;
}

}
