/*
 * Sorts a book's findings into a fixed table of groups and describes how each group stands.
 * readiness_groups walks the table and hands the whole list to group_view, which keeps what
 * group_of assigns to its group, counts errors and warnings, and settles the state. A group
 * without findings counts as done unless the fact it waits for is still unknown.
 */
#include "folvane/gui/server/publishing/readiness.hpp"

#include "folvane/gui/server/findings.hpp"

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

struct Group {
    std::string_view label, why;
    std::array<std::string_view, 3> areas; // the `where` of its findings
    // Points at the flag of NotKnownYet that holds this group back; null when it waits for
    // nothing.
    bool NotKnownYet::*waits_for = nullptr;
    std::string_view unchecked_why = {};
};

constexpr Group groups[] = {
    { "Book details", "What a shop asks for: title, author, language, description.", { "metadata" } },
    { "Cover", "The picture for the ebook, and the sheet for the printer.", { "cover" } },
    { "The text", "Chapters, their order and their typography.", {} },
    { "Pictures", "There, described, and fit for print.", { "figures", "ink" } },
    { "The printed page", "Trim, margins, length and fonts.", { "print", "theme" }, &NotKnownYet::page_count,
        "The book is still being set." },
    { "Other books", "Your other titles, teasers and borrowed pages.", { "also_by", "teaser", "reuse" } },
    { "Ebook", "What its size takes out of a sale.", { "delivery" }, &NotKnownYet::ebook_size, "Its size is known once it is exported." },
};
// Chosen by position: if the table is reordered, this index has to follow.
constexpr auto const& takes_the_rest = groups[2];

Group const& group_of(check::Finding const& finding)
{
    // Unused places in `areas` are empty texts, so a finding with an empty `where` would match the
    // first group that has one. The next line sends it to the text instead.
    auto const* group = std::ranges::find_if(groups, [&](Group const& each) { return std::ranges::count(each.areas, finding.where) > 0; });
    return finding.where.empty() || group == std::end(groups) ? takes_the_rest : *group;
}

Json group_view(Group const& group, check::Findings const& all, NotKnownYet not_known)
{
    auto findings = Json::array();
    int errors = 0, warnings = 0;
    for (auto const& finding : all) {
        // Compares addresses, which works because both sides refer to elements of the table.
        if (&group_of(finding) != &group)
            continue;
        findings.push_back(finding_setting_name(finding));
        if (finding.level == check::Level::Error)
            ++errors;
        if (finding.level == check::Level::Warn)
            ++warnings;
    }
    Json view {
        { "errors", errors },
        { "findings", findings },
        { "items", findings.size() },
        { "label", group.label },
        { "state", "done" },
        { "warnings", warnings },
        { "why", group.why },
    };
    // Findings outweigh a missing fact: a group that still waits but has an error is "wrong", not
    // "unchecked".
    if (!findings.empty()) {
        view["state"] = errors > 0 ? "wrong" : "look";
    } else if (group.waits_for && not_known.*group.waits_for) {
        view["state"] = "unchecked";
        view["unchecked_why"] = group.unchecked_why;
    }
    return view;
}

}

Json readiness_groups(check::Findings const& findings, NotKnownYet not_known)
{
    auto views = Json::array();
    for (auto const& group : groups)
        views.push_back(group_view(group, findings, not_known));
    return views;
}

}
