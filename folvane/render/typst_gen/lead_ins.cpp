#include "folvane/render/typst_gen/lead_ins.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

namespace folvane::render::typst_gen {

static std::string text_of(ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return paragraph ? std::string(trim(ir::plain_text(paragraph->c))) : std::string();
}

LeadIns::LeadIns(ir::Blocks const& blocks)
{
    constexpr std::size_t longest_name = 40;
    for (std::size_t i = 1; i < blocks.size(); ++i) {
        if (!std::holds_alternative<ir::Verse>(blocks[i].kind))
            continue;
        if (auto name = text_of(blocks[i - 1]); !name.empty() && character_count(name) <= longest_name)
            names_.insert(std::move(name));
    }
}

LeadIn LeadIns::of(ir::Block const& block) const
{
    constexpr std::size_t longest_sentence = 80;
    auto const text = text_of(block);
    if (names_.contains(text))
        return LeadIn::Name;
    return text.ends_with(':') && character_count(text) <= longest_sentence ? LeadIn::Sentence : LeadIn::None;
}

}
