// A typesetter that knows only numbered lines. It takes the same fixes as the real one and lays out real pages with all
// their marks, so the steps of balancing can be tried without an engine.
#pragma once

#include "folvane/render/pdf.hpp"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace folvane::render::pdf {

struct ToyChapter {
    std::string id;
    std::vector<int> paragraphs; // the lines of each; a picture is so many below 0 high
    std::vector<int> with_note = {}; // places of the paragraphs whose first line calls a note of one line
};

class Toy {
public:
    explicit Toy(std::vector<ToyChapter> chapters);

    SettingInputs inputs() { return { .book = &book, .measure_cache = &cache, .design = &design, .typesetter = &typesetter }; }
    std::vector<std::string> labels() const; // of the layouts so far

    ir::Book book;
    Design design;
    ChapterMeasureCache cache;
    Typesetter typesetter;

private:
    struct Log;
    std::shared_ptr<Log> log_;
    std::vector<ToyChapter> chapters_;
};

}
