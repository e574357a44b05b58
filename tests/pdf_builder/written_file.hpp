// Finished files, and what other programs find in them.
#pragma once

#include "pdf_builder/document.hpp"
#include "tests/temporary_folder.hpp"

#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

// Tests of what other programs see need these programs.
#define SKIP_WITHOUT(program)                                        \
    if (std::system("command -v " program " > /dev/null 2>&1") != 0) \
    GTEST_SKIP() << "This needs the program “" program "”."

namespace folvane::pdf_builder {

// A file that people can read, in plain colours.
inline configure::SerializeSettings readable_settings() { return { .readable_content = true, .compress_streams = false, .write_xmp = false }; }

inline std::string finished(document::Document document)
{
    auto file = std::move(document).finish();
    EXPECT_TRUE(file) << "the document ended with the error " << (file ? 0 : file.error().index());
    return file.value_or("");
}

// The file of one page with what `draw` puts on its surface.
inline std::string drawn(auto draw, configure::SerializeSettings settings = readable_settings(), Size size = { 200, 100 })
{
    document::Document document(std::move(settings));
    auto page = document.start_page_with(page::PageSettings::of_size(size));
    draw(page.surface());
    page.finish();
    return finished(std::move(document));
}

// What the command prints about the file, whose name stands for “FILE”.
inline std::string output_of(std::string command, std::string const& file, TemporaryFolder const& folder = {})
{
    auto path = folder.write("file.pdf", file).string();
    command.replace(command.find("FILE"), 4, path);
    std::string output;
    auto* pipe = popen((command + " 2>&1").c_str(), "r");
    for (int byte; (byte = std::fgetc(pipe)) != EOF;)
        output += static_cast<char>(byte);
    pclose(pipe);
    return output;
}

}
