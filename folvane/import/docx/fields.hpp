// Fields are what Word works out itself. Most show words of the text, which stay. The lists that it generates (contents, index,
// bibliography) are no part of the manuscript, and are hidden.
#pragma once

#include "folvane/import/docx/xml.hpp"

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::docx {

bool is_generated_list_field(std::string_view instruction);

// A list whose end has got lost would hide the rest of the book. To know of it takes a look ahead, made once and only when asked.
class FieldEnds {
public:
    FieldEnds(std::string_view xml, std::string_view body_element)
        : xml_(xml)
        , body_element_(body_element)
    {
    }

    bool ever_ends(std::size_t begins_at);

private:
    std::string_view xml_, body_element_;
    std::optional<std::set<std::size_t>> ending_;
};

class Fields {
public:
    explicit Fields(FieldEnds& ends)
        : ends_(ends)
    {
    }

    void take_mark(Element const& mark); // a field's begin, the start of what it shows, or its end
    void add_to_instruction(std::string_view text);
    void begin_simple(Element const& field) { simple_.push_back(hides() || is_generated_list_field(field.text("w:instr"))); }
    void end_simple() { simple_.pop_back(); }

    bool hides() const { return hiding_ > 0 || (!simple_.empty() && simple_.back()); }

private:
    struct Field {
        std::size_t begins_at;
        std::string instruction = {};
        bool hides = false;
    };

    FieldEnds& ends_;
    std::vector<Field> open_;
    std::size_t hiding_ = 0; // of those
    std::vector<bool> simple_; // the fields that are one element: whether all is hidden inside
};

}
