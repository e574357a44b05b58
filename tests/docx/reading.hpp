// What a document reads as, in a few lines of Markdown.
#pragma once

#include "base/text.hpp"
#include "folvane/import/docx.hpp"
#include "folvane/render/markdown.hpp"
#include "tests/word_document.hpp"

namespace folvane::import::docx {

// Blocks are parted by " / ". Of a refusal it is the sentence.
inline std::string outline_of(Result<ImportedDocument> document)
{
    if (!document)
        return full_text(document.error());
    for (auto& block : document->blocks)
        if (auto* heading = std::get_if<ir::Heading>(&block.kind))
            heading->id.clear();
    return replace_all(trim(render::markdown::blocks_to_markdown(document->blocks)), "\n\n", " / ");
}

}
