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

}

std::string made_fingerprint(formats::Format format, ir::Book const& book, Theme const& design)
{
    auto const& made = formats::row_of(format);
    auto hash = fnv1a_64(ir::book_to_json(book), fnv1a_64(made.name));
    for (auto const& group : design::GROUPS) {
        for (auto const& row : group.keys) {
            if (row.affects != design::Affects::Both && row.affects != made.settings)
                continue;
            hash = fnv1a_64(row.key, hash);
            if (auto const* value = theme::lookup(design, row.key))
                hash = fnv1a_64(toml_text(*value), hash);
        }
    }
    return hex_16(hash);
}

Json read_made_record(files::Path const& folder)
{
    return stored_record(folder);
}

void made_record(files::Path const& folder, std::string_view file_name, std::string_view text)
{
    static_cast<void>(files::create_dir_all(folder));
    auto const lock = FolderLock::take(folder);
    if (!lock)
        return;
    auto record = stored_record(folder);
    record[valid_utf8(file_name)] = text;
    static_cast<void>(files::write_inside(folder, record_name, record_text(record)));
}

}
