// A small book in a folder of its own, and a window's state for it. The window's threads run only if it is opened.
#pragma once

#include "base/files.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "tests/temporary_folder.hpp"
#include "tests/wait_until.hpp"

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

    // What is still being set runs to its end. It must not meet the end of the test program.
    ~SmallBook()
    {
        close_book_context(*context);
        wait_for_jobs();
    }

    void open_window() { context = open_book_context(folder.path).value(); }

    void write(std::string const& name, std::string_view text) const
    {
        folder.write(name, text);
    }

    ApiReply get(std::string path, std::string_view query = "") const
    {
        return answer_api_request({ .path = std::move(path), .query = parse_query(query), .token = window_token(*context), .context = context });
    }

    ApiReply post(std::string path, std::string_view body = "") const
    {
        return answer_api_request({ .is_post = true, .path = std::move(path), .token = window_token(*context), .context = context, .body = read_body(body) });
    }

    TemporaryFolder folder;
    std::shared_ptr<BookContext> context = std::make_shared<BookContext>();
};

}
