#include "folvane/render/page_marks.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::pdf {

namespace {

bool is_blank(typst::Frame const& frame);

bool is_blank_item(typst::Item const& item)
{
    if (auto const* group = std::get_if<typst::Group>(&item.kind))
        return is_blank(*group->frame);
    return std::holds_alternative<typst::LinkItem>(item.kind) || std::holds_alternative<typst::MarkItem>(item.kind)
        || std::holds_alternative<typst::TagItem>(item.kind);
}

bool is_blank(typst::Frame const& frame) { return std::ranges::all_of(frame.items, is_blank_item); }

// The next page, like this one but with nothing on it. Blank pages of one size share their frame.
typst::Page blank_page_after(typst::Page const& page, std::vector<typst::Page> const& pages)
{
    auto blank = page;
    ++blank.number;
    auto const& size = page.frame->size;
    for (auto known = pages.rbegin(); known != pages.rend(); ++known) {
        if (known->frame->size == size && known->frame->items.empty()) {
            blank.frame = known->frame;
            return blank;
        }
    }
    blank.frame = std::make_shared<typst::Frame const>(typst::Frame { size });
    return blank;
}

ir::Section const* section_of(ir::Book const& book, std::string_view id)
{
    auto const found = std::ranges::find(book.sections, id, &ir::Section::id);
    return found == book.sections.end() ? nullptr : &*found;
}

bool begins_on_the_right(Piece const& piece, SettingInputs const& inputs)
{
    auto const* first = piece.empty() ? nullptr : section_of(*inputs.book, piece.front());
    if (!first)
        return false;
    return ir::is_part_or_book(first->kind) || theme::text(*inputs.design, "chapter.starts_on") == "recto";
}

// The pages before the text begins: front matter, or the blank sheet that puts a piece on the left.
std::size_t pages_before_body(Setting const& setting, SettingInputs const& inputs)
{
    for (auto const& [page, id] : query_marks(setting.measures.marks, page_marks::starts)) {
        auto const* section = section_of(*inputs.book, id);
        if (section && !typst_gen::opens_the_book(*inputs.book, *section))
            return page - 1;
    }
    return 0;
}

Result<Setting> set_piece(SettingInputs const& inputs, LayoutFixes& fixes, bool balancing, SourceTarget const& target)
{
    if (balancing)
        fixes = { .widow_cost = fixes.widow_cost, .orphan_cost = fixes.orphan_cost };
    auto setting = TRY(in_context("setting the piece of this book that begins at page " + std::to_string(inputs.first_page) + " (" + std::to_string(inputs.chapter_ids.size()) + " sections)",
        set_book(inputs, fixes, "piece")));
    keep_source(target, setting.source);
    if (balancing) {
        TRY(balance(setting, inputs, target));
        fixes = setting.fixes;
    }
    return setting;
}

}

Result<typst::Document> set_in_pieces(SettingInputs const& inputs, std::vector<Piece> const& pieces, std::vector<LayoutFixes>& fixes, bool balancing, std::optional<Path> const& keep_sources_beside)
{
    fixes.resize(pieces.size());
    typst::Document book;
    auto piece_inputs = inputs;
    piece_inputs.first_page = 1;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        piece_inputs.chapter_ids = pieces[i];
        auto const first_page = piece_inputs.first_page;
        auto const setting = TRY(set_piece(piece_inputs, fixes[i], balancing, { keep_sources_beside, i }));
        auto const& pages = setting.document.pages;
        if (i == 0)
            book.info = setting.document.info;

        auto const begins_on_the_left = first_page % 2 == 0;
        if (begins_on_the_left && (pages.empty() || !is_blank(*pages.front().frame)))
            return fail("the piece of this book beginning at page " + std::to_string(first_page)
                + " was set without the blank sheet that puts it on the left-hand side of the paper. This is a fault in Folvane rather than in the book.");
        auto const before_body = pages_before_body(setting, inputs);
        if (i == 0)
            piece_inputs.front_pages = before_body;
        auto next_page = first_page + pages.size() - before_body;
        book.pages.insert(book.pages.end(), pages.begin() + begins_on_the_left, pages.end());

        if (i + 1 < pieces.size() && next_page % 2 == 0 && begins_on_the_right(pieces[i + 1], inputs)) {
            if (pages.empty())
                return fail("a piece of this book came out with no pages");
            book.pages.push_back(blank_page_after(pages.back(), book.pages));
            ++next_page;
        }
        piece_inputs.first_page = next_page;
    }
    return book;
}

LayoutFixes merge_piece_fixes(LayoutFixes merged, std::vector<LayoutFixes> const& pieces)
{
    for (auto const& piece : pieces) {
        for (auto const& [id, lines] : piece.chapter_lines)
            merged.chapter_lines.insert_or_assign(id, lines);
        for (auto const& [id, page] : piece.contents_pages)
            merged.contents_pages.insert_or_assign(id, page);
        merged.notes_lift = std::fmax(merged.notes_lift, piece.notes_lift);
        merged.widow_cost = merged.widow_cost ? merged.widow_cost : piece.widow_cost;
        merged.orphan_cost = merged.orphan_cost ? merged.orphan_cost : piece.orphan_cost;
    }
    return merged;
}

}
