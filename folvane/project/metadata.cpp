#include "folvane/project/details.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

using ir::Metadata;

template <typename T> using Member = T Metadata::*;
struct Field {
    std::string_view key;
    std::variant<Member<std::string>, Member<std::optional<std::string>>, Member<std::vector<std::string>>, Member<std::optional<double>>, Member<std::optional<std::int64_t>>> member;
};
constexpr Field fields[] = {
    { "title", &Metadata::title },
    { "price", &Metadata::price },
    { "subtitle", &Metadata::subtitle },
    { "author", &Metadata::author },
    { "authors", &Metadata::authors },
    { "series", &Metadata::series },
    { "series_index", &Metadata::series_index },
    { "publisher", &Metadata::publisher },
    { "imprint_logo", &Metadata::imprint_logo },
    { "isbn", &Metadata::isbn },
    { "language", &Metadata::language },
    { "published", &Metadata::published },
    { "copyright_year", &Metadata::copyright_year },
    { "copyright_holder", &Metadata::copyright_holder },
    { "description", &Metadata::description },
    { "keywords", &Metadata::keywords },
    { "cover", &Metadata::cover },
    { "uid", &Metadata::uid },
};

// ---- Values of one kind ----

std::string description(TomlValue const& value)
{
    auto describe = Match {
        [](std::string const& text) { return "string " + quoted(text); },
        [](TomlDate const& date) { return "string " + quoted(date.text); },
        [&](std::int64_t) { return "integer `" + toml_text(value) + "`"; },
        [&](double) { return "floating point `" + toml_text(value) + "`"; },
        [&](bool) { return "boolean `" + toml_text(value) + "`"; },
        [](TomlArray const&) { return std::string("sequence"); },
        [](TomlTable const&) { return std::string("map"); },
    };
    return std::visit(describe, value.kind);
}

std::unexpected<Error> wrong_kind(TomlValue const& found, std::string const& wanted) { return fail("invalid type: " + description(found) + ", expected " + wanted + "\n"); }

Result<void> read_value(TomlValue const& value, std::string& text)
{
    if (auto const* date = std::get_if<TomlDate>(&value.kind))
        text = date->text;
    else if (auto const* string = std::get_if<std::string>(&value.kind))
        text = *string;
    else
        return wrong_kind(value, "a string");
    return {};
}

Result<void> read_value(TomlValue const& value, double& number)
{
    if (auto const* whole = std::get_if<std::int64_t>(&value.kind))
        number = static_cast<double>(*whole);
    else if (auto const* real = std::get_if<double>(&value.kind))
        number = *real;
    else
        return wrong_kind(value, "f64");
    return {};
}

Result<void> read_value(TomlValue const& value, std::int64_t& number)
{
    auto const* whole = std::get_if<std::int64_t>(&value.kind);
    if (!whole)
        return wrong_kind(value, "i64");
    number = *whole;
    return {};
}

Result<void> read_value(TomlValue const& value, std::vector<std::string>& texts)
{
    auto const* items = std::get_if<TomlArray>(&value.kind);
    if (!items)
        return wrong_kind(value, "a sequence");
    for (auto const& item : *items)
        TRY(read_value(item, texts.emplace_back()));
    return {};
}

template <typename T> Result<void> read_value(TomlValue const& value, std::optional<T>& member) { return read_value(value, member.emplace()); }

// ---- The tables ----

Result<void> check_keys(TomlTable const& book)
{
    std::vector<std::string> unknown;
    for (auto const& [key, value] : book)
        if (std::ranges::find(fields, key, &Field::key) == std::end(fields))
            unknown.push_back(key);
    return unknown.empty() ? Result<void> {} : fail("unknown [book] keys: " + join(unknown, ", "));
}

Result<void> read_fields(TomlTable const& book, Metadata& meta)
{
    for (auto const& [key, value] : book) {
        auto const& field = *std::ranges::find(fields, key, &Field::key);
        auto read = std::visit([&, &value = value](auto member) { return read_value(value, meta.*member); }, field.member);
        if (!read)
            return fail(read.error().message + "in `" + key + "`\n");
    }
    return {};
}

Result<void> read_contributors(TomlTable const& book_file, Metadata& meta)
{
    auto const* entries = toml_member<TomlArray>(book_file, "contributors");
    if (!entries)
        return {};
    for (auto const& entry : *entries) {
        auto const* table = std::get_if<TomlTable>(&entry.kind);
        auto text = [&](std::string_view key) { return std::string(trim(table ? optional_text(*table, key).value_or("") : "")); };
        auto name = text("name");
        auto role = text("role");
        if (name.empty())
            return fail("a [[contributors]] entry has no name");
        meta.contributors.push_back({ .name = std::move(name), .role = role.empty() ? "contributor" : std::move(role) });
    }
    return {};
}

}

constexpr std::string_view nobody = "Anonymous"; // of a book that names no author

Result<Metadata> read_metadata(Project const& project)
{
    Metadata meta { .title = "Untitled", .author = std::string(nobody) };
    if (auto found = project.config.find("book"); found != project.config.end()) {
        auto const* book = std::get_if<TomlTable>(&found->second.kind);
        if (!book)
            return in_context("reading [book]", Result<Metadata>(wrong_kind(found->second, "struct Metadata")));
        TRY(check_keys(*book));
        TRY(in_context("reading [book]", read_fields(*book, meta)));
    }
    TRY(read_contributors(project.config, meta));

    if (!meta.cover)
        if (auto front = cover_front(project))
            meta.cover = front->string();
    if (meta.cover) {
        auto const cover = find_named(project.root, *meta.cover).value_or(project.root / *meta.cover);
        meta.cover = files::canonicalize(cover).value_or(cover).string();
    }
    if (!meta.uid) {
        auto const author = meta.author == nobody && !meta.authors.empty() ? join(meta.authors, " ") : meta.author;
        meta.uid = "urn:folvane:" + ir::slugify(meta.title, "section") + "-" + ir::slugify(author, "section");
    }
    return meta;
}

}
