// Short paragraphs that lead to what follows, and so stay on its page: the name above a speech in verse, “He wrote:” above
// a letter.
#pragma once

#include "folvane/ir.hpp"

#include <set>
#include <string>

namespace folvane::lead_ins {

enum class LeadIn {
    None,
    Sentence, // it ends in a colon
    Name, // it stands above verse, or is such a name again above prose
};

class LeadIns { // of one section
public:
    explicit LeadIns(ir::Blocks const& blocks);
    LeadIn of(ir::Block const& block) const;

private:
    std::set<std::string> names_;
};

}
