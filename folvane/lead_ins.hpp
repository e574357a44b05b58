// Short paragraphs that lead to what follows, and so stay on its page: the name above a speech in verse, “He wrote:” above
// a letter, a subheading typed in bold. And a picture, above the paragraph that says what it shows.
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
    Name, // it stands above verse. Where people answer one another it is such a name above prose too; in a play whose names are in capitals, so is any other
};

// “BERTRAM (aside).” names Bertram. Any other text is given back as it stands.
std::string_view without_direction(std::string_view name);

// What is said does, and what is listed doesn't. Quotation marks and brackets may close behind it.
bool ends_sentence(std::string_view text);

// Whether somebody speaks again, at once or after an answer or two. Days, and the parts of a recipe, follow one another otherwise.
// `name_in` gives the name that a block holds, or nothing.
bool answer_one_another(ir::Blocks const& blocks, std::function<std::string(ir::Block const&)> const& name_in);

class LeadIns { // of one section
public:
    explicit LeadIns(ir::Blocks const& blocks);
    LeadIn of(ir::Block const& block) const; // one of those
    bool is_play() const { return names_.size() > 1 && answer_one_another_; }

private:
    std::set<std::string, std::less<>> names_;
    std::set<ir::Block const*> above_verse_;
    bool answer_one_another_ = false;
    bool in_capitals_ = false; // all names of a play
};

// “**Ingredients**”, with a text below it. One of several such lines belongs to a list, and one below a picture to that.
bool is_typed_subheading(ir::Blocks const& blocks, ir::Block const& block);

// In documents from Word that is an ordinary paragraph.
bool has_typed_caption(ir::Blocks const& blocks, ir::Block const& picture);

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
