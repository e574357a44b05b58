// The record of a pass as a TOML file.
#include "folvane/versions/pass.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

// ---- Writing ----

std::string value_text(bool flag) { return flag ? "true" : "false"; }
// A count is read back as a signed 64-bit number, so one above that range could not be loaded
// again. That is why save_pass checks taken and left before this text is written.
std::string value_text(std::uint64_t count) { return std::to_string(count); }

// Text with a line break goes between triple quotes, any other between single ones. The break put
// right after the opening triple quotes is dropped by TOML when it reads the value, so the text
// does not gain an empty first line.
std::string value_text(std::string const& text)
{
    Texts lines;
    for (auto const line : split(text, "\n")) {
        // Each line is escaped on its own so that the breaks between lines stay real breaks in the
        // file. Cutting one character off either end relies on toml_text putting exactly one quote
        // there.
        auto const in_quotes = toml_text({ valid_utf8(line) });
        lines.push_back(in_quotes.substr(1, in_quotes.size() - 2));
    }
    // An empty text ends up as a bare pair of quotes, whether split gives no line or one empty
    // line.
    return lines.size() > 1 ? "\"\"\"\n" + join(lines, "\n") + "\"\"\"" : "\"" + join(lines, "") + "\"";
}

std::string value_text(Texts const& texts)
{
    // None or one stays on the line of its key, two or more get a line each. TOML allows the comma
    // after the last item.
    if (texts.size() < 2)
        return "[" + (texts.empty() ? "" : value_text(texts.front())) + "]";
    std::string list = "[\n";
    for (auto const& text : texts)
        list += "    " + value_text(text) + ",\n";
    return list + "]";
}

// The type of the value picks the overload. A string literal would become a bool here, since a
// pointer converts to bool before it converts to std::string, so pass a std::string. The key is
// written as it stands and has to be a valid TOML key already.
std::string line(std::string const& key, auto const& value) { return key + " = " + value_text(value) + "\n"; }
// Leaving the key out loses nothing, since a missing text is read as an empty one.
std::string line_if_filled(std::string const& key, std::string const& text) { return text.empty() ? "" : line(key, text); }
// Only for an empty list: where there are tables, their double-bracket headers define the key, and
// TOML refuses a key that is defined twice.
std::string line_if_none(std::string const& key, auto const& tables) { return tables.empty() ? key + " = []\n" : ""; }

std::string query_text(Query const& query)
{
    // Plain keys belong to the last header above them, so all those of the query have to be
    // written before the first of its messages.
    auto text = "\n[[queries]]\n" + line("id", query.id) + line("author", query.author) + line("raised", query.raised);
    text += line("chapter", query.chapter) + line("about", query.about) + line("passage", query.passage) + line("text", query.text);
    text += line_if_none("messages", query.messages) + line_if_filled("answer", query.answer);
    text += line("answered", query.answered) + line("sent", query.sent) + line("dismissed", query.dismissed);
    text += line_if_filled("stands_in", query.stands_in);
    for (auto const& turn : query.messages) {
        text += "\n[[queries.messages]]\n" + line("who", turn.who) + line("mine", turn.mine) + line("at", turn.at);
        text += line("text", turn.text) + line("sent", turn.sent);
    }
    return text;
}

std::string record_text(Pass const& pass)
{
    // The keys of the pass itself come before any header. One that was added after [decisions] or
    // a later header would be read as a member of that table.
    auto text = line("name", pass.name) + line("editor", pass.editor) + line("about", pass.about) + line("document", pass.document);
    text += line("sent_at", pass.sent_at) + line("read_in", pass.read_in) + line("base", pass.base) + line("head", pass.head);
    text += line("taken", pass.taken) + line("left", pass.left) + line_if_filled("given_up", pass.given_up);
    text += line_if_filled("draft", pass.draft) + line_if_filled("answers_to", pass.answers_to) + line_if_filled("held", pass.held);
    text += line("covered", pass.covered) + (pass.signs_as.empty() ? "" : line("signs_as", pass.signs_as))
        + (pass.held_before.empty() ? "" : line("held_before", pass.held_before)) + (pass.comes_in_parts ? line("comes_in_parts", true) : "")
        + line_if_none("queries", pass.queries);
    if (!pass.decisions.empty())
        text += "\n[decisions]\n";
    // These ids come from data, unlike the fixed keys elsewhere, so toml_key has to make them fit
    // to stand as keys.
    for (auto const& [id, taken] : pass.decisions)
        text += line(toml_key(id), taken);
    if (auto const& landed = pass.landed) {
        text += "\n[landed]\n" + line("at", landed->at) + line("on", landed->on) + line("from_editor", landed->from_editor);
        text += line("kept", landed->kept) + line("chose_mine", landed->chose_mine) + line("chose_theirs", landed->chose_theirs);
    }
    for (auto const& place : pass.answered)
        text += "\n[[answered]]\n" + line("at", place.at) + line("cut", place.cut) + line("text", place.text);
    for (auto const& query : pass.queries)
        text += query_text(query);
    return text;
}

// ---- Reading ----

// The members of one table. The first fault is kept, and refuses the whole record.
struct Fields {
    TomlTable const& table;
    // Shared by the Fields of all nested tables of one record, so a fault deep in a message still
    // reaches read_record. The string has to outlive them.
    std::string& fault;

    void refuse(std::string why) const { fault = fault.empty() ? std::move(why) : fault; }

    template <typename T> T const* as(TomlValue const& value, std::string const& key) const
    {
        auto const* held = std::get_if<T>(&value.kind);
        if (!held)
            refuse("invalid type for field `" + key + "`");
        return held;
    }
    // Null means either that the key is missing, which is no fault, or that its type is wrong,
    // which is noted as one.
    template <typename T> T const* find(std::string const& key) const
    {
        auto const found = table.find(key);
        return found == table.end() ? nullptr : as<T>(found->second, key);
    }
    // Gives the empty value on a wrong type too, so that reading can go on. The noted fault
    // refuses the record in the end.
    template <typename T> T get(std::string const& key) const
    {
        auto const* value = find<T>(key);
        return value ? *value : T {};
    }
    template <typename T> std::vector<T> list(std::string const& key) const
    {
        std::vector<T> items;
        for (auto const& item : get<TomlArray>(key)) {
            if (auto const* held = as<T>(item, key))
                items.push_back(*held);
        }
        return items;
    }

    bool flag(std::string const& key) const { return get<bool>(key); }
    std::string text(std::string const& key) const { return get<std::string>(key); }
    Texts texts(std::string const& key) const { return list<std::string>(key); }
    // The key has to be there, but its text may be empty.
    std::string needed_text(std::string const& key) const
    {
        if (!table.contains(key))
            refuse("missing field `" + key + "`");
        return text(key);
    }
    std::uint64_t count(std::string const& key) const
    {
        auto const number = get<std::int64_t>(key);
        // Without this, -1 would turn into 18446744073709551615 by the cast below.
        if (number < 0)
            refuse("invalid value for field `" + key + "`");
        return static_cast<std::uint64_t>(number);
    }
};

// Makes messages out of the single text and answer of a query that has none. With the text "Which
// year?", the answer "1912" and sent false, it gives two: the author's, marked as sent, and mine,
// not yet sent. Blank ones give no message.
void make_conversation(Query& query)
{
    if (!trim(query.text).empty())
        query.messages.push_back({ .who = query.author, .at = query.raised, .text = query.text, .sent = true });
    if (!trim(query.answer).empty())
        query.messages.push_back({ .who = "", .mine = true, .at = query.answered, .text = query.answer, .sent = query.sent });
}

Query read_query(Fields const& in)
{
    Query query {
        .id = in.needed_text("id"),
        .author = in.text("author"),
        .raised = in.text("raised"),
        .chapter = in.text("chapter"),
        .about = in.text("about"),
        .passage = in.text("passage"),
        .text = in.needed_text("text"),
        .answer = in.text("answer"),
        .answered = in.text("answered"),
        .sent = in.flag("sent"),
        .dismissed = in.flag("dismissed"),
        .stands_in = in.text("stands_in"),
    };
    for (auto const& table : in.list<TomlTable>("messages")) {
        Fields const turn { table, in.fault };
        query.messages.push_back({
            .who = turn.needed_text("who"),
            .mine = turn.flag("mine"),
            .at = turn.text("at"),
            .text = turn.needed_text("text"),
            .sent = turn.flag("sent"),
        });
    }
    // Only without messages of its own, or text and answer would be added to them again on each
    // load. Once saved, the made messages are in the record and this is skipped.
    if (query.messages.empty())
        make_conversation(query);
    return query;
}

Landing read_landing(Fields const& in)
{
    return {
        .at = in.needed_text("at"),
        .on = in.needed_text("on"),
        .from_editor = in.texts("from_editor"),
        .kept = in.texts("kept"),
        .chose_mine = in.texts("chose_mine"),
        .chose_theirs = in.texts("chose_theirs"),
    };
}

Result<Pass> read_record(Path const& file)
{
    auto const table = TRY(parse_toml(TRY(files::read_to_string(file))));
    // Has to outlive every Fields below, as they hold a reference to it.
    std::string fault;
    Fields const in { table, fault };
    Pass pass {
        .name = in.needed_text("name"),
        .editor = in.text("editor"),
        .about = in.text("about"),
        .document = in.text("document"),
        .sent_at = in.text("sent_at"),
        .read_in = in.text("read_in"),
        .base = in.text("base"),
        .head = in.text("head"),
        .taken = in.count("taken"),
        .left = in.count("left"),
    };
    for (auto const& [id, value] : in.get<TomlTable>("decisions")) {
        if (auto const* taken = in.as<bool>(value, id))
            pass.decisions[id] = *taken;
    }
    // Without the table, landed stays unset, which record_text takes as a reason to write no
    // [landed].
    if (auto const* landed = in.find<TomlTable>("landed"))
        pass.landed = read_landing({ *landed, fault });
    pass.given_up = in.text("given_up");
    pass.covered = in.texts("covered");
    pass.draft = in.text("draft");
    pass.signs_as = in.texts("signs_as");
    pass.answers_to = in.text("answers_to");
    pass.held = in.text("held");
    pass.held_before = in.texts("held_before");
    pass.comes_in_parts = in.flag("comes_in_parts");
    for (auto const& table : in.list<TomlTable>("answered")) {
        Fields const place { table, fault };
        pass.answered.push_back({ .at = place.count("at"), .cut = place.count("cut"), .text = place.text("text") });
    }
    for (auto const& query : in.list<TomlTable>("queries"))
        pass.queries.push_back(read_query({ query, fault }));
    // Has to stay behind the last read: until here, faulty members have only been replaced by
    // empty values, and a fault noted later would go unseen.
    if (!fault.empty())
        return fail(fault);
    return pass;
}

}

std::string slug_of(std::string_view name) { return ir::slugify(name, "pass"); }

std::string id_of(std::initializer_list<std::string_view> texts)
{
    std::string all;
    // The zero byte marks where each text ends, so "ab", "c" and "a", "bc" are hashed as different
    // input.
    for (auto const text : texts)
        all.append(text).append(1, '\0');
    return hex_16(fnv1a_64(all));
}

// Names with the same slug share one record.
Path record_path(Path const& book_folder, std::string_view name) { return book_folder / "passes" / (slug_of(name) + ".toml"); }

Result<Pass> load_pass(Path const& book_folder, std::string_view name)
{
    auto const path = record_path(book_folder, name);
    auto const file = TRY(files::inside(book_folder, path));
    // A pass without a record is no failure: it comes back with nothing but its name.
    auto pass = files::exists(file) ? TRY(in_context("reading " + path.string(), read_record(file))) : Pass {};
    // A record keeps its own spelling of the name as long as that leads to the same file.
    // Otherwise the name asked for wins, so that save_pass writes to the file this was read from.
    if (pass.name.empty() || slug_of(pass.name) != slug_of(name))
        pass.name = name;
    return pass;
}

Result<std::vector<Pass>> list_passes(Path const& book_folder)
{
    Texts names;
    // A folder that cannot be read counts as having no passes, but a single record that cannot be
    // read fails the whole list.
    for (auto const& file : files::read_dir(book_folder / "passes").value_or(std::vector<Path> {})) {
        if (file.extension() == ".toml")
            names.push_back(valid_utf8(file.stem().string()));
    }
    // The order of a folder listing is not fixed; sorting makes the result the same each time.
    std::ranges::sort(names);
    std::vector<Pass> passes;
    for (auto const& name : names) {
        auto pass = TRY(load_pass(book_folder, name));
        passes.push_back(std::move(pass));
    }
    return passes;
}

// Does not call keep: that is up to the owner of the changes, who can add others to them first.
Result<void> save_pass(Path const& book_folder, Pass const& pass, FileChanges& changes)
{
    constexpr std::uint64_t largest_count = std::numeric_limits<std::int64_t>::max();
    if (std::max(pass.taken, pass.left) > largest_count)
        return in_context("writing the pass record", Result<void>(fail("a count is too large")));
    return changes.write(record_path(book_folder, pass.name), record_text(pass));
}

Result<void> save_pass(Path const& book_folder, Pass const& pass)
{
    FileChanges changes(book_folder);
    // A failure returns here, before keep is reached.
    TRY(save_pass(book_folder, pass, changes));
    changes.keep();
    return {};
}

}
