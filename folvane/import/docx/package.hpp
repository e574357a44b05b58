// A Word document is a ZIP archive of XML parts and pictures, which name each other through relationships.
#pragma once

#include "base/result.hpp"
#include "base/zip.hpp"
#include "folvane/import/docx/allowance.hpp"

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::docx {

template <typename Value> using ById = std::map<std::string, Value, std::less<>>;

template <typename Value> Value const* find_by_id(ById<Value> const& values, std::optional<std::string_view> id)
{
    auto const found = id ? values.find(*id) : values.end();
    return found == values.end() ? nullptr : &found->second;
}

struct Relationship {
    std::string type, target;
    bool is_external = false;
};

struct Relationships {
    std::string folder = {}; // of the part that has them: "word/"
    ById<Relationship> by_id = {};

    std::string member_of(Relationship const& relationship) const; // its target as a path inside the archive
};

struct Package {
    zip::Reader archive;
    Allowance allowance;

    static Result<Package> open(std::string_view bytes); // they must outlive the package

    Result<std::string> bytes_of(std::string const& member);
    std::optional<std::string> part_text(std::string const& member); // none when it is missing, damaged or not UTF-8
    Result<std::string> text_with_words(std::string const& member); // may be missing, but must not be damaged

    std::optional<std::string> main_part();
    Relationships relationships_of(std::string const& part); // as far as they can be read
};

}
