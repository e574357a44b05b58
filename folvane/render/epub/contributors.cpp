/*
 * Answers questions about contributors' roles from one fixed table, which pairs each role's name
 * with a code and a printed label.
 */
#include "folvane/render/epub/contributors.hpp"

#include "folvane/render/epub.hpp"

namespace folvane::render::epub {

namespace {

struct Role {
    std::string_view name, relator_code, label;
};

// The order of the rows is the order in which contributor_roles lists the names.
constexpr Role roles[] = {
    { "editor", "edt", "Editor" },
    { "translator", "trl", "Translator" },
    { "illustrator", "ill", "Illustrator" },
    { "photographer", "pht", "Photographer" },
    { "designer", "bkd", "Designer" },
    { "narrator", "nrt", "Narrator" },
    { "foreword", "aui", "Author of the foreword" },
    { "introduction", "win", "Writer of the introduction" },
    { "contributor", "ctb", "Contributor" },
};

}

// An unknown role gives no code here, while contributor_label falls back to "Contributor". The
// views point into constant text and stay valid.
std::optional<std::string_view> relator_code(std::string_view role)
{
    auto const* row = std::ranges::find(roles, role, &Role::name);
    return row == std::end(roles) ? std::nullopt : std::optional(row->relator_code);
}

std::vector<std::string> contributor_roles()
{
    std::vector<std::string> names;
    for (auto const& role : roles)
        names.emplace_back(role.name);
    return names;
}

std::string_view contributor_label(std::string_view role)
{
    auto const* row = std::ranges::find(roles, role, &Role::name);
    return row == std::end(roles) ? "Contributor" : row->label;
}

}
