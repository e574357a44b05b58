/*
 * Settles what an output holds and how its parts are addressed. The constructor picks the
 * sections, works out the texts of references, and then notes for each anchor the first section
 * that holds it. Addresses are computed from a section's position in that list, so they can be
 * asked for before the section is written. The ids handed out are tracked for one document at a
 * time: begin_document has to come before the first id of each.
 */
#include "folvane/render/epub/writer.hpp"

#include "base/directions.hpp"
#include "base/language.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"
#include "folvane/render/epub/addresses.hpp"

namespace folvane::render::epub {

namespace {

typst_gen::TextsById texts_of_references(ir::Book const& book, Design const& design, typst_gen::SectionList sections, ShownPictures const& pictures)
{
    // The list came by value, so the writer's own keeps the sections that are erased here.
    std::erase_if(sections, [](auto const* section) { return !shows_its_blocks(*section); });
    return typst_gen::reference_texts(book, design, sections, [&](std::string_view source) { return pictures.contains(source); });
}

}

typst_gen::SectionList sections_of(ir::Book const& book, Output output)
{
    typst_gen::SectionList sections;
    // The result points into book.sections, which must not grow or move while the list is in use.
    for (auto const& section : book.sections)
        if (section.in_ebook || (section.in_print && output == Output::OnePage))
            sections.push_back(&section);
    std::ranges::stable_partition(sections, [&](auto const* section) { return typst_gen::opens_the_book(book, *section); }); // as in print
    return sections;
}

bool shows_its_blocks(ir::Section const& section) { return section.kind != ir::SectionKind::HalfTitle && section.kind != ir::SectionKind::TitlePage && section.kind != ir::SectionKind::Contents; }

std::vector<std::string> pictures_in_the_text(typst_gen::SectionList const& sections)
{
    std::vector<std::string> sources;
    for (auto const* section : sections)
        if (shows_its_blocks(*section))
            ir::collect_picture_sources(section->blocks, sources);
    return sources;
}

// Members are set in the order of their declaration, which matters here: reference_texts needs
// sections, and it must read pictures before pictures_ takes them over.
XhtmlWriter::XhtmlWriter(ir::Book const& book, Design const& design, Output output, ShownPictures pictures, std::size_t first_number)
    : book(book)
    , design(design)
    , output(output)
    , sections(sections_of(book, output))
    , reference_texts(texts_of_references(book, design, sections, pictures))
    , pictures_(std::move(pictures))
    , first_number_(first_number)
{
    for (std::size_t position = 0; position < sections.size(); ++position)
        collect_anchors(position);
    // Ids of which element_id leaves nothing have all landed under the empty name, to which no
    // link can lead.
    anchors_.erase("");
}

void XhtmlWriter::collect_anchors(std::size_t position)
{
    auto const& section = *sections[position];
    // try_emplace keeps the first holder of a name. A section enters its own id before those of
    // its blocks.
    anchors_.try_emplace(element_id(section.id), position);
    if (!shows_its_blocks(section))
        return;
    ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
        auto const* image = std::get_if<ir::Image>(&block.kind);
        auto const* plate = std::get_if<ir::Plate>(&block.kind);
        // A picture that isn't shown gets no anchor, so anchor_address gives nothing for it
        // instead of an address without a target.
        auto const is_left_out = (image && !picture(image->src)) || (plate && !picture(plate->src));
        if (auto const* name = ir::name_of(block); name && !is_left_out)
            anchors_.try_emplace(element_id(*name), position);
    });
}

ShownPicture const* XhtmlWriter::picture(std::string_view source) const
{
    auto const found = pictures_.find(source);
    return found == pictures_.end() ? nullptr : &found->second;
}

bool XhtmlWriter::begins_document(std::size_t position) const
{
    if (position == 0 || theme::flag(design, "epub.page_break_before_chapter"))
        return true;
    // Only a chapter right behind another chapter runs on: after a part and two chapters, the
    // first chapter begins a document and the second joins it. Position 0 has returned above, so
    // there is always one before.
    auto const is_chapter = [&](std::size_t at) { return ir::is_body_matter(sections[at]->kind) && !ir::is_part_or_book(sections[at]->kind); };
    return !is_chapter(position) || !is_chapter(position - 1);
}

std::string XhtmlWriter::document_name(std::size_t position) const
{
    // The walk ends at position 0 at the latest. If section 3 runs on from section 2 and
    // first_number_ is 1, both are in document 003, and section 4 may begin 005: the numbers can
    // have gaps.
    while (!begins_document(position))
        --position;
    return member_name(three_digits(position + first_number_) + "-" + sections[position]->id) + ".xhtml";
}

std::string XhtmlWriter::section_address(std::size_t position) const
{
    auto const place = anchor_of(element_id(sections[position]->id));
    if (output != Output::Ebook)
        return place;
    // A link to the start of a document needs no anchor, but a section further down does.
    return document_name(position) + (begins_document(position) ? "" : place);
}

std::optional<std::string> XhtmlWriter::anchor_address(std::string_view id) const
{
    auto const anchor = anchors_.find(element_id(id));
    if (anchor == anchors_.end())
        return {};
    return (output == Output::Ebook ? document_name(anchor->second) : "") + anchor_of(anchor->first);
}

void XhtmlWriter::begin_document()
{
    ids_.clear();
    if (theme::text(design, "page.notes") != "end")
        note_count = 0;
}

std::string XhtmlWriter::id_attribute(std::string_view id)
{
    auto const fit = element_id(id);
    return !fit.empty() && ids_.insert(fit).second ? " id=\"" + xml_escape(fit) + "\"" : "";
}

std::string XhtmlWriter::own_id(std::string const& wanted)
{
    // The anchors of the whole book are avoided, not just the ids given out so far, because the
    // book's own element may follow later in the document.
    return *ids_.insert(free_name(wanted, [&](std::string const& id) { return anchors_.contains(id) || ids_.contains(id); })).first;
}

void XhtmlWriter::reserve_id(std::string const& id)
{
    // The book loses this id: links to it find nothing, and id_attribute leaves it out in this
    // document. A call before begin_document would lose the reservation, since that clears ids_.
    anchors_.erase(id);
    ids_.insert(id);
}

// Judged after escaping, since that is the form in which a document holds the text.
bool is_blank(std::string_view text) { return trim(xml_escape(text)).empty(); }

std::string_view title_of(ir::Metadata const& meta) { return is_blank(meta.title) ? "Untitled" : trim_end(meta.title); }

std::string language_of(ir::Metadata const& meta) { return is_blank(meta.language) ? "en" : replace_all(trim(meta.language), "_", "-"); }

std::string_view direction_attribute(ir::Metadata const& meta) { return is_right_to_left(language_of(meta)) ? R"( dir="rtl")" : ""; }

std::string_view direction_of_paragraph(ir::Metadata const& meta, ir::Inlines const& words)
{
    // In an English book a Hebrew paragraph gets "rtl", in a Hebrew book an English one gets
    // "ltr", and one that agrees with its book gets nothing.
    auto const book_runs_from_right = is_right_to_left(language_of(meta));
    auto const from_right = runs_from_right(ir::plain_text(words), book_runs_from_right);
    if (from_right == book_runs_from_right)
        return {};
    return from_right ? R"( dir="rtl")" : R"( dir="ltr")";
}

std::string_view direction_of_code(ir::Metadata const& meta) { return is_right_to_left(language_of(meta)) ? R"( dir="ltr")" : ""; }

}
