#include "folvane/release/build_records.hpp"

#include "base/files.hpp"
#include "base/folder_lock.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/design.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/tomledit.hpp"

#include <nlohmann/json.hpp>

namespace folvane::build_records {

namespace {

constexpr auto record_name = project::made_record_name;

Json stored_record(files::Path const& folder)
{
    auto const record = parse_json(files::read_to_string(folder / record_name).value_or(""));
    return record && record->is_object() ? *record : Json::object();
}

std::string record_text(Json const& record)
{
    std::vector<std::string> lines;
    for (auto const& [name, text] : record.items())
        lines.push_back("  " + json_text(name) + ": " + json_text(text));
    return "{\n" + join(lines, ",\n") + "\n}";
}

// A price stands in no file, and what only a shop shows stands in no printed book.
ir::Metadata details_in(formats::FormatRow const& made, ir::Metadata details)
{
    details.price = {};
    if (made.settings == design::Affects::Print) {
        details.description = {};
        details.keywords = {};
    }
    return details;
}

std::uint64_t with_design(std::uint64_t hash, formats::FormatRow const& made, Design const& design)
{
    for (auto const& group : design::GROUPS) {
        for (auto const& row : group.keys) {
            if (row.affects != design::Affects::Both && row.affects != made.settings)
                continue;
            hash = fnv1a_64(row.key, hash);
            if (auto const* value = theme::lookup(design, row.key))
                hash = fnv1a_64(toml_text(*value), hash);
        }
    }
    return hash;
}

std::string key_of_parts(std::string_view file_name) { return valid_utf8(file_name) + ": made from"; }

}

std::string made_fingerprint(formats::Format format, ir::Book const& book, Design const& design)
{
    auto const& made = formats::row_of(format);
    auto const text = ir::book_to_json({ details_in(made, book.meta), book.sections });
    return hex_16(with_design(fnv1a_64(text, fnv1a_64(made.name)), made, design));
}

std::string made_from(formats::Format format, ir::Book const& book, Design const& design)
{
    auto const& made = formats::row_of(format);
    auto const hash_of = [](ir::Book const& part) { return hex_16(fnv1a_64(ir::book_to_json(part))); };
    return hash_of({ {}, book.sections }) + " " + hash_of({ details_in(made, book.meta) }) + " " + hex_16(with_design(fnv1a_64(""), made, design));
}

std::vector<std::string> changed_since(Json const& record, std::string_view file_name, std::string_view made_from_now)
{
    constexpr std::string_view names[] = { "the text", "the book’s details", "the design" };
    auto const entry = record.find(key_of_parts(file_name));
    auto const then = words_of(entry != record.end() && entry->is_string() ? entry->get_ref<std::string const&>() : std::string_view());
    auto const now = words_of(made_from_now);
    std::vector<std::string> changed;
    for (std::size_t part = 0; part < std::size(names) && then.size() == now.size(); ++part)
        if (then[part] != now[part])
            changed.emplace_back(names[part]);
    return changed;
}

Json read_made_record(files::Path const& folder)
{
    return stored_record(folder);
}

void made_record(files::Path const& folder, std::string_view file_name, std::string_view text, std::string_view made_from)
{
    static_cast<void>(files::create_dir_all(folder));
    auto const lock = FolderLock::take(folder);
    if (!lock)
        return;
    auto record = stored_record(folder);
    record[valid_utf8(file_name)] = text;
    if (!made_from.empty())
        record[key_of_parts(file_name)] = made_from;
    static_cast<void>(files::write_inside(folder, record_name, record_text(record)));
}

}
