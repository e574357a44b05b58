// Layouts that a print render keeps belong to its own thread. A thread that waits for parallel work takes up tasks of
// others meanwhile, so each task switches the memo off and puts it back.
#pragma once

#include "typst/document.hpp"

#include <deque>
#include <filesystem>
#include <memory>
#include <string>

namespace folvane::render::pdf {

struct KeptLayout {
    std::string source;
    std::filesystem::path root_folder, book_folder;
    typst::Document document;
};
using CompileMemo = std::deque<KeptLayout>;

class CompileMemoPause {
public:
    CompileMemoPause();
    ~CompileMemoPause();
    CompileMemoPause(CompileMemoPause const&) = delete;
    CompileMemoPause& operator=(CompileMemoPause const&) = delete;

private:
    std::unique_ptr<CompileMemo> paused_;
};

}
