#include "folvane/import/docx/numbering.hpp"

#include "folvane/import/docx/xml.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// A numbering names an abstract one, which it may share with others, and may set a start of its own.
class NumberingReader {
public:
    void take(Element const& element)
    {
        if (element.name == "w:abstractNum") {
            abstract_ = element.attribute("w:abstractNumId") ? &abstracts_[element.text("w:abstractNumId")] : nullptr;
            numbering_ = nullptr;
            is_outermost_ = false;
        } else if (element.name == "w:num") {
            numbering_ = element.attribute("w:numId") ? &numberings_[element.text("w:numId")] : nullptr;
            abstract_ = nullptr;
            is_outermost_ = false;
        } else if (element.name == "w:lvl" || element.name == "w:lvlOverride")
            is_outermost_ = element.attribute("w:ilvl") == "0";
        else if (element.name == "w:abstractNumId" && numbering_ && element.value())
            numbering_->abstract_id = element.text("w:val");
        else if (auto* level = abstract_ ? abstract_ : numbering_; level && is_outermost_)
            take_property(element, *level);
    }

    ById<ListKind> kinds() const
    {
        ById<ListKind> kinds;
        for (auto const& [id, own] : numberings_) {
            if (!own.abstract_id)
                continue;
            auto const* found = find_by_id(abstracts_, own.abstract_id);
            auto const shared = found ? *found : Definition {};
            kinds[id].ordered = own.ordered.value_or(shared.ordered.value_or(false));
            kinds[id].start = std::max<std::int64_t>(1, own.start.value_or(shared.start.value_or(1)));
        }
        return kinds;
    }

private:
    struct Definition {
        std::optional<bool> ordered = {};
        std::optional<std::int64_t> start = {};
        std::optional<std::string> abstract_id = {};
    };

    void take_property(Element const& property, Definition& definition) const
    {
        if (property.name == "w:numFmt")
            definition.ordered = property.value() != "bullet" && property.value() != "none";
        else if (auto const start = whole_number(property.value()); start && property.name == (abstract_ ? "w:start" : "w:startOverride"))
            definition.start = start;
    }

    ById<Definition> abstracts_, numberings_;
    Definition *abstract_ = nullptr, *numbering_ = nullptr; // at most one is being read
    bool is_outermost_ = false;
};

}

ById<ListKind> read_numbering(std::string_view xml)
{
    NumberingReader reader;
    static_cast<void>(read_xml(xml, { [&](Element const& element) { reader.take(element); } }));
    return reader.kinds();
}

}
