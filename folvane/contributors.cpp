/*
 * Looks up a contributor's role in one table, which holds its catalogue code and the words for a
 * title page in six languages. relator_code and title_page_lines both search it through find_role,
 * but an unknown role gives no code in the first and the words of "contributor" in the second. The
 * label follows the book's language, with English for those the table lacks.
 */
#include "folvane/contributors.hpp"

#include "base/language.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::contributors {

namespace {

struct Labels { // each reads on into the name
    std::string_view en, de, fr, es, ar, he;
};

struct Role {
    std::string_view name, code;
    Labels labels;
};

// The labels are filled in by position, so each row must keep the order of the fields in Labels.
constexpr Role roles[] = {
    { "editor", "edt", { "Editor", "Herausgegeben von", "Édité par", "Edición de", "تحرير", "עריכה:" } },
    { "translator", "trl", { "Translator", "Übersetzt von", "Traduit par", "Traducción de", "ترجمة", "תרגום:" } },
    { "illustrator", "ill", { "Illustrator", "Illustriert von", "Illustré par", "Ilustraciones de", "رسوم", "איורים:" } },
    { "photographer", "pht", { "Photographer", "Fotografien von", "Photographies :", "Fotografías de", "تصوير", "צילומים:" } },
    { "designer", "bkd", { "Designer", "Gestaltet von", "Mis en pages par", "Diseño de", "تصميم", "עיצוב:" } },
    { "narrator", "nrt", { "Narrator", "Gelesen von", "Lu par", "Narración de", "بصوت", "קריינות:" } },
    { "foreword", "aui", { "Author of the foreword", "Mit einem Vorwort von", "Préfacé par", "Prólogo de", "تقديم", "הקדמה:" } },
    { "introduction", "win", { "Writer of the introduction", "Mit einer Einleitung von", "Introduction :", "Introducción de", "مدخل بقلم", "מבוא:" } },
    { "contributor", "ctb", { "Contributor", "Unter Mitwirkung von", "Avec le concours de", "Con la colaboración de", "بمشاركة", "בהשתתפות" } },
};

// Compares exactly, capitals included, and gives null for an unknown role.
Role const* find_role(std::string_view name)
{
    auto const* role = std::ranges::find(roles, name, &Role::name);
    return role == std::end(roles) ? nullptr : role;
}

std::string_view label_in(std::string_view language, Labels const& labels)
{
    // Pairs each subtag with the field to read; "iw" is the older code for Hebrew.
    constexpr std::pair<std::string_view, std::string_view Labels::*> languages[] = {
        { "de", &Labels::de }, { "fr", &Labels::fr }, { "es", &Labels::es }, { "ar", &Labels::ar }, { "he", &Labels::he }, { "iw", &Labels::he }
    };
    auto const subtag = primary_subtag(language);
    for (auto const& [known, label] : languages)
        if (subtag == known)
            return labels.*label;
    return labels.en;
}

}

std::optional<std::string_view> relator_code(std::string_view role)
{
    auto const* known = find_role(role);
    return known ? std::optional(known->code) : std::nullopt;
}

std::vector<std::string> known_roles()
{
    std::vector<std::string> names;
    for (auto const& role : roles)
        names.emplace_back(role.name);
    return names;
}

std::vector<std::string> title_page_lines(ir::Metadata const& meta)
{
    std::vector<std::string> lines;
    for (auto const& [name, role] : meta.contributors) {
        auto const* known = find_role(role);
        // The row "contributor" must stay in the table, as its pointer is used here without a
        // check.
        auto const& labels = (known ? known : find_role("contributor"))->labels;
        // Trimming only decides whether there is a name; the line takes it as it was written.
        if (!trim(name).empty())
            lines.push_back(std::string(label_in(meta.language, labels)) + " " + name);
    }
    return lines;
}

}
