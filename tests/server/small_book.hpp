// A small book in a folder of its own, and a window's state for it without the window's threads.
#pragma once

#include "folvane/base/files.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "tests/temporary_folder.hpp"

namespace folvane::gui::server {

class SmallBook {
public:
    SmallBook()
    {
        write("book.toml", "[book]\ntitle = \"The Long Road\"\nauthor = \"A. Writer\"\n");
        write("manuscript/01-storm.md", "# The Storm\n\nIt was late.\n");
        write("manuscript/02-morning.md", "The sun rose over the hills and all was still in town.\n");
        context->folder = files::canonicalize(folder.path).value();
        context->window_token = "token";
    }

    void write(std::string const& name, std::string_view text) const
    {
        folder.write(name, text);
    }

    ApiReply get(std::string path, std::string_view query = "") const
    {
        return answer_api_request({ .path = std::move(path), .query = parse_query(query), .token = "token", .context = context });
    }

    ApiReply post(std::string path, std::string_view body = "") const
    {
        return answer_api_request({ .is_post = true, .path = std::move(path), .token = "token", .context = context, .body = read_body(body) });
    }

    TemporaryFolder folder;
    std::shared_ptr<BookContext> context = std::make_shared<BookContext>();
};

}
