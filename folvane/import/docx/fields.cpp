#include "folvane/import/docx/fields.hpp"

#include "base/text.hpp"

#include <utility>

namespace folvane::import::docx {

bool is_generated_list_field(std::string_view instruction)
{
    auto const name = ascii_lower_case(trim(instruction));
    return name.starts_with("toc") || name.starts_with("toa") || name.starts_with("index") || name.starts_with("bibliography");
}

bool FieldEnds::ever_ends(std::size_t begins_at)
{
    if (!ending_) {
        ending_.emplace();
        std::vector<std::size_t> open;
        auto const start = [&](Element const& element) {
            auto const mark = element.name == "w:fldChar" ? element.attribute("w:fldCharType") : std::nullopt;
            if (element.name == body_element_)
                open.clear();
            else if (mark == "begin")
                open.push_back(element.place);
            else if (mark == "end" && !open.empty()) {
                ending_->insert(open.back());
                open.pop_back();
            }
        };
        static_cast<void>(read_xml(xml_, { start })); // a fault is for the walk to tell
    }
    return ending_->contains(begins_at);
}

void Fields::take_mark(Element const& mark)
{
    auto const kind = mark.attribute("w:fldCharType");
    if (kind == "begin")
        return open_.push_back({ mark.place });
    if (open_.empty())
        return;
    auto& field = open_.back();
    if (kind == "separate" && !field.hides) {
        field.hides = is_generated_list_field(std::exchange(field.instruction, {})) && ends_.ever_ends(field.begins_at);
        hiding_ += field.hides;
    } else if (kind == "end") {
        hiding_ -= field.hides;
        open_.pop_back();
    }
}

void Fields::add_to_instruction(std::string_view text)
{
    if (!open_.empty())
        open_.back().instruction += text;
}

}
