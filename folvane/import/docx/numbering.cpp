#include "folvane/import/docx/numbering.hpp"

#include "base/text.hpp"
#include "folvane/import/docx/xml.hpp"
#include "folvane/locale_words.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// A numbering names an abstract one, which it may share with others, and may set levels and starts of its own.
class NumberingReader {
public:
    void take(Element const& element)
    {
        if (element.name == "w:abstractNum") {
            abstract_ = element.attribute("w:abstractNumId") ? &abstracts_[element.text("w:abstractNumId")] : nullptr;
            numbering_ = nullptr;
            level_.reset();
        } else if (element.name == "w:num") {
            numbering_ = element.attribute("w:numId") ? &numberings_[element.text("w:numId")] : nullptr;
            abstract_ = nullptr;
            level_.reset();
        } else if (element.name == "w:lvl" || element.name == "w:lvlOverride")
            level_ = number_up_to(8, element.attribute("w:ilvl"));
        else if (element.name == "w:abstractNumId" && numbering_ && element.value())
            numbering_->abstract_id = element.text("w:val");
        else if (auto* definition = abstract_ ? abstract_ : numbering_; definition && level_)
            take_property(element, definition->levels.at(*level_));
    }

    ById<ListKind> kinds() const
    {
        ById<ListKind> kinds;
        for (auto const& [id, own] : numberings_) {
            if (!own.abstract_id)
                continue;
            auto const* found = find_by_id(abstracts_, own.abstract_id);
            auto const shared = found ? *found : Definition {};
            auto& kind = kinds[id];
            for (std::size_t i = 0; i < kind.levels.size(); ++i) {
                auto const &mine = own.levels[i], &theirs = shared.levels[i];
                auto& level = kind.levels[i];
                level.start = std::max<std::int64_t>(1, mine.start.value_or(theirs.start.value_or(1)));
                level.format = mine.format.value_or(theirs.format.value_or("bullet"));
                level.text = mine.text.value_or(theirs.text.value_or(""));
            }
            kind.ordered = kind.levels[0].format != "bullet" && kind.levels[0].format != "none";
            kind.start = kind.levels[0].start;
        }
        return kinds;
    }

private:
    struct Level {
        std::optional<std::string> format = {}, text = {};
        std::optional<std::int64_t> start = {};
    };
    struct Definition {
        std::array<Level, 9> levels = {};
        std::optional<std::string> abstract_id = {};
    };

    void take_property(Element const& property, Level& level) const
    {
        if (property.name == "w:numFmt")
            level.format = property.text("w:val");
        else if (property.name == "w:lvlText")
            level.text = property.text("w:val");
        else if (auto const start = whole_number(property.value()); start && property.name == (abstract_ ? "w:start" : "w:startOverride"))
            level.start = start;
    }

    ById<Definition> abstracts_, numberings_;
    Definition *abstract_ = nullptr, *numbering_ = nullptr; // at most one is being read
    std::optional<std::uint32_t> level_;
};

std::string written(std::int64_t number, std::string_view format)
{
    constexpr std::pair<std::string_view, std::string_view> styles[] = {
        { "upperRoman", "roman" }, { "lowerRoman", "roman-lower" }, { "cardinalText", "word" }, { "none", "none" }
    };
    auto const* found = std::ranges::find(styles, format, &std::pair<std::string_view, std::string_view>::first);
    auto const style = found == std::end(styles) ? "numeral" : found->second;
    auto const shown = static_cast<std::uint32_t>(std::clamp<std::int64_t>(number, 0, 9999));
    if (auto const letter = shown - 1; letter < 26 && format.ends_with("Letter"))
        return std::string(1, static_cast<char>((format == "upperLetter" ? 'A' : 'a') + letter));
    return format_number(shown, style, "{n}");
}

}

ById<ListKind> read_numbering(std::string_view xml)
{
    NumberingReader reader;
    static_cast<void>(read_xml(xml, { [&](Element const& element) { reader.take(element); } }));
    return reader.kinds();
}

std::string HeadingNumbers::next(std::string const& numbering, ListKind const& kind, std::size_t level)
{
    auto& counts = counts_[numbering];
    auto const first = [&](std::size_t i) { return kind.levels[i].start; };
    level = std::min(level, counts.size() - 1);
    counts[level] = counts[level] == 0 ? first(level) : counts[level] + 1;
    std::fill(counts.begin() + static_cast<std::ptrdiff_t>(level) + 1, counts.end(), 0);

    auto text = kind.levels[level].format == "bullet" ? "" : kind.levels[level].text;
    for (std::size_t i = 0; i <= level; ++i)
        text = replace_all(text, "%" + std::to_string(i + 1), written(std::max(counts[i], first(i)), kind.levels[i].format));
    return std::string(trim(text));
}

}
