#include "base/text.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"

namespace folvane::render::typst_gen {

// Styles say "Part {n}". In a book of another language its own word stands there; all that an author made up stays.
static std::string format_in(std::string_view language, std::string_view format)
{
    auto const& english = locale_words("en");
    auto const& words = locale_words(language);
    for (auto const word : { &LocaleWords::chapter, &LocaleWords::part, &LocaleWords::book })
        if (format == std::string(english.*word) + " {n}")
            return std::string(words.*word) + " {n}";
    return std::string(format);
}

NumberLabel section_number_label(std::string_view language, Design const& design, ir::Section const& section)
{
    if (!section.numbered)
        return {};
    std::string const kind(ir::opening_word(section.kind));
    auto const format = format_in(language, theme::text(design, kind + ".number_format"));
    auto const style = number_style_for(theme::text(design, kind + ".number_style"), language);
    auto const label = format_number(section.number, style, format);
    if (label.empty() || !ir::is_part_or_book(section.kind) || trim(format) != "{n}")
        return { label, label };
    auto const words = locale_words(language);
    return { label, std::string(section.kind == ir::SectionKind::Part ? words.part : words.book) + " " + label };
}

SectionName number_and_title(std::string_view language, Design const& design, ir::Section const& section)
{
    auto const number = section_number_label(language, design, section);
    auto title = section.title.value_or("");
    if (equals_ignoring_ascii_case(title, number.with_title) || equals_ignoring_ascii_case(title, number.alone))
        title.clear();
    if (number.alone.empty() && title.empty())
        title = "Untitled";
    return { number.alone, title };
}

std::string contents_label(std::string_view language, Design const& design, ir::Section const& section)
{
    auto const [label, title] = number_and_title(language, design, section);
    if (label.empty() || title.empty())
        return label + title;
    return ir::is_part_or_book(section.kind) ? label + ": " + title : title;
}

}
