// Short paragraphs that lead to what follows, and so stay on its page: the name above a speech in verse, “He wrote:” above
// a letter.
#pragma once

#include "folvane/ir.hpp"

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::lead_ins {

enum class LeadIn {
    None,
    Sentence, // it ends in a colon
    Name, // it stands above verse, or is such a name again above prose; where all are in capitals, so is any other
};

// “BERTRAM (aside).” names Bertram. Any other text is given back as it stands.
std::string_view without_direction(std::string_view name);

class LeadIns { // of one section
public:
    explicit LeadIns(ir::Blocks const& blocks);
    LeadIn of(ir::Block const& block) const;
    bool is_play() const { return names_.size() > 1; }

private:
    std::set<std::string, std::less<>> names_;
    bool in_capitals_ = false; // all of these
};

// What a block is in a play. Prose belongs to a speech until somebody else speaks, or something happens on the stage.
enum class Part {
    None,
    Name,
    Verse, // right below a name
    Prose,
    Direction, // in italics or brackets, below prose
};
std::vector<Part> parts_of_play(ir::Blocks const& blocks, LeadIns const& leading);

}
