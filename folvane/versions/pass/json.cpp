// Records as the page gets them.
#include "folvane/versions/pass.hpp"

#include <nlohmann/json.hpp>

namespace folvane::pass {

Json pass_to_json(Pass const& pass)
{
    Json json {
        { "about", pass.about },
        { "base", pass.base },
        { "covered", pass.covered },
        { "document", pass.document },
        { "editor", pass.editor },
        { "head", pass.head },
        { "left", pass.left },
        { "name", pass.name },
        { "queries", query_list_to_json(pass.queries) },
        { "read_in", pass.read_in },
        { "sent_at", pass.sent_at },
        { "taken", pass.taken },
    };
    if (!pass.decisions.empty())
        json["decisions"] = pass.decisions;
    if (pass.landed)
        json["landed"] = landing_to_json(pass.landed);
    if (!pass.given_up.empty())
        json["given_up"] = pass.given_up;
    return json;
}

Json query_to_json(Query const& query)
{
    auto messages = Json::array();
    for (auto const& turn : query.messages)
        messages.push_back({ { "at", turn.at }, { "mine", turn.mine }, { "sent", turn.sent }, { "text", turn.text }, { "who", turn.who } });
    Json json {
        { "about", query.about },
        { "answered", query.answered },
        { "author", query.author },
        { "chapter", query.chapter },
        { "dismissed", query.dismissed },
        { "id", query.id },
        { "messages", std::move(messages) },
        { "passage", query.passage },
        { "raised", query.raised },
        { "sent", query.sent },
        { "text", query.text },
    };
    if (!query.answer.empty())
        json["answer"] = query.answer;
    return json;
}

Json query_list_to_json(std::vector<Query> const& queries)
{
    auto list = Json::array();
    for (auto const& query : queries)
        list.push_back(query_to_json(query));
    return list;
}

Json landing_to_json(std::optional<Landing> const& landing)
{
    if (!landing)
        return nullptr;
    return {
        { "at", landing->at },
        { "chose_mine", landing->chose_mine },
        { "chose_theirs", landing->chose_theirs },
        { "from_editor", landing->from_editor },
        { "kept", landing->kept },
        { "on", landing->on },
    };
}

}
