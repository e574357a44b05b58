// Answers what code in the text asks about its place, the pages and the rest of the document.
#pragma once

#include "typst/layout/stage.hpp"
#include "typst/model/surroundings.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace folvane::typst {

class Asker final : public Surroundings {
public:
    Asker(Stage& stage, Styles const& styles, Location here)
        : stage_(stage)
        , styles_(styles)
        , here_(here)
    {
    }
    bool asked_here() const { return asked_here_; }

    Styles styles() const override { return styles_; }
    Size measure(Content const& content, std::optional<double> width) override;
    Location here() override;
    PagePosition position(Location location) override;
    std::optional<std::string> page_numbering(Location location) override;
    std::vector<Content> query(Selector const& selector) override;
    Value state(State const& state) override;
    Value final_state(State const& state) override;
    std::vector<std::int64_t> counter(Counter const& counter) override;
    std::vector<std::int64_t> counter_at(Counter const& counter, Location location) override;

private:
    Places const& places();

    Stage& stage_;
    Styles styles_;
    Location here_;
    bool asked_here_ = false;
};

// Tries out several texts in turn, with their lines broken. Notes and the like are numbered as they will be on the page; when
// the trial ends, no marks and no steps are left.
class Trial {
public:
    explicit Trial(Stage& stage)
        : stage_(stage)
        , last_element_(stage.record.last_element)
        , bookmark_(stage.record.ledger.bookmark())
    {
    }
    ~Trial();
    Trial(Trial const&) = delete;
    Trial& operator=(Trial const&) = delete;

    Children set(Content const& content, Styles const& styles, Region region);

private:
    Stage& stage_;
    std::uint64_t last_element_;
    Ledger::Bookmark bookmark_;
};

Children try_out(Stage& stage, Content const& content, Styles const& styles, Region region); // one text alone

}
