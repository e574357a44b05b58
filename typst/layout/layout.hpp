// Lays out a document: content becomes pages, in rounds, until what the text says about its own pages is true.
#pragma once

#include "typst/caches.hpp"
#include "typst/compile.hpp"
#include "typst/layout/pages.hpp"

#include <expected>
#include <memory>
#include <vector>

namespace folvane::typst {

class Layout {
public:
    Layout(World const& world, Caches& caches, std::uint64_t source);

    // Composes the text from its first section to its last, each flowing onto pages as soon as it is complete.
    void compose(Content const& text);
    // Gives the pages their order and numbers. From then on they are what answers are taken from.
    void number_pages();
    // Runs all code again whose answers pages may have changed, and sets anew what now says something else. False when
    // everything has stayed as it was.
    bool ask_again();
    // Adds heads and folios.
    std::expected<Document, std::vector<Diagnostic>> finish();

private:
    void recompose(std::size_t index);
    void carry_on_from(std::size_t index);
    enum class Change {
        None,
        Invisible,
        Visible
    };
    Change ask(Section& section, Question& question);
    void update_records();

    Workshop workshop_;
    Answers answers_;
    std::vector<std::unique_ptr<Section>> sections_ = {};
    std::vector<PlannedPage> planned_ = {};
    std::vector<Page> pages_ = {};
};

}
