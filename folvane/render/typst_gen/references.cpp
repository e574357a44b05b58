#include "folvane/render/typst_gen/references.hpp"

#include "base/text.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

namespace {

using IsShown = std::function<bool(std::string_view picture)>;

struct Captioned {
    ir::Inlines const& caption;
    std::optional<std::string> const& id;
    std::optional<std::string_view> picture; // none for a table
};

}

static void visit_captioned(ir::Section const& section, std::function<void(Captioned const&)> const& visit)
{
    ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
        if (auto const* image = std::get_if<ir::Image>(&block.kind); image && image->caption)
            visit({ *image->caption, image->label, image->src });
        if (auto const* table = std::get_if<ir::Table>(&block.kind); table && table->caption)
            visit({ *table->caption, table->id, {} });
    });
}

static bool count(Captioned const& captioned, IsShown const& is_shown, CaptionCounts& counts)
{
    if (!captioned.picture)
        return ++counts.tables;
    return is_shown(*captioned.picture) && ++counts.figures;
}

TextsById reference_texts(ir::Book const& book, Design const& design, SectionList const& shown, IsShown const& is_shown)
{
    // What has no number is called by its title, caption or description.
    TextsById texts;
    for (auto const& section : book.sections) {
        texts[section.id] = section.title ? *section.title : contents_label(book.meta.language, design, section);
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            if (auto const* name = ir::name_of(block))
                texts[*name] = ir::words_for(block);
        });
    }
    std::erase_if(texts, [](auto const& entry) { return trim(entry.second).empty(); });
    auto const& words = locale_words(book.meta.language);
    CaptionCounts counts;
    Ids numbered; // of two with one name, links lead to the first
    for (auto const* section : shown) {
        visit_captioned(*section, [&](Captioned const& captioned) {
            if (count(captioned, is_shown, counts) && captioned.id && numbered.insert(*captioned.id).second)
                texts[*captioned.id] = captioned.picture ? filled("{} {}", words.figure, counts.figures) : filled("{} {}", words.table, counts.tables);
        });
    }
    return texts;
}

CaptionCounts printed_captions(TypstContext const& context, SectionList const& sections)
{
    CaptionCounts counts;
    auto const is_shown = [&](std::string_view picture) { return picture_path(context, picture).has_value(); };
    for (auto const* section : sections) {
        if (prints_its_blocks(*section))
            visit_captioned(*section, [&](Captioned const& captioned) { count(captioned, is_shown, counts); });
    }
    return counts;
}

std::string supplement(std::string_view word)
{
    return word == "Figure" || word == "Table" ? "" : filled(", supplement: {}", typst_string(word));
}

TextsById reference_sections(std::vector<ir::Section> const& sections)
{
    TextsById holders;
    for (auto const& section : sections) {
        holders[section.id] = section.id;
        ir::map_labels_to_section(section.blocks, section.id, holders);
    }
    return holders;
}

Ids anchor_targets(std::vector<ir::Section> const& sections)
{
    Ids targets;
    for (auto const& section : sections) {
        ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
            auto const* link = std::get_if<ir::Link>(&run.kind);
            if (link && link->href.starts_with('#'))
                targets.insert(link->href.substr(1));
        });
    }
    return targets;
}

}
