#include "folvane/import/docx/body_walk.hpp"

#include "base/length.hpp"
#include "base/text.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/symbols.hpp"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace folvane::import::docx {

constexpr std::int64_t units_per_inch = 914'400; // in which Word measures drawings

BodyWalk::Rule const* BodyWalk::rule_for(std::string_view element)
{
    static constexpr Rule rules[] = {
        { "w:p", &BodyWalk::begin_paragraph, &BodyWalk::end_paragraph },
        { "w:pStyle", &BodyWalk::take_paragraph_property },
        { "w:numId", &BodyWalk::take_paragraph_property },
        { "w:ilvl", &BodyWalk::take_paragraph_property },
        { "w:framePr", &BodyWalk::take_paragraph_property },
        { "w:outlineLvl", &BodyWalk::take_paragraph_property },
        { "w:jc", &BodyWalk::take_paragraph_property },
        { "w:pageBreakBefore", &BodyWalk::take_paragraph_property },
        { "w:sectPr", &BodyWalk::end_section },
        { "w:type", &BodyWalk::take_section_type },
        { "w:spacing", &BodyWalk::take_paragraph_property },
        { "w:pBdr" },
        { "w:bottom", &BodyWalk::take_border },
        { "w:left", &BodyWalk::take_border },
        { "w:top", &BodyWalk::take_border },

        { "w:r", &BodyWalk::begin_run, &BodyWalk::end_run },
        { "w:rPr" },
        { "w:rStyle", &BodyWalk::take_run_property },
        { "w:b", &BodyWalk::take_run_property },
        { "w:i", &BodyWalk::take_run_property },
        { "w:smallCaps", &BodyWalk::take_run_property },
        { "w:u", &BodyWalk::take_run_property },
        { "w:strike", &BodyWalk::take_run_property },
        { "w:vertAlign", &BodyWalk::take_run_property },
        { "w:sz", &BodyWalk::take_run_property },
        { "w:vanish", &BodyWalk::take_run_property },
        { "w:lang", &BodyWalk::take_run_property },
        { "w:hyperlink", &BodyWalk::begin_link, &BodyWalk::end_link },

        { "w:t", nullptr, &BodyWalk::end_text },
        { "w:delText", nullptr, &BodyWalk::end_text },
        { "m:t", nullptr, &BodyWalk::end_text },
        { "w:tab", &BodyWalk::take_tab },
        { "w:ptab", &BodyWalk::take_tab },
        { "w:br", &BodyWalk::take_break },
        { "w:cr", &BodyWalk::take_break },
        { "w:noBreakHyphen", &BodyWalk::take_hyphen },
        { "w:sym", &BodyWalk::take_symbol },
        { "v:rect", &BodyWalk::take_rule },
        { "wp:inline", &BodyWalk::begin_drawing, &BodyWalk::end_drawing },
        { "wp:anchor", &BodyWalk::begin_drawing, &BodyWalk::end_drawing },
        { "wp:extent", &BodyWalk::take_extent },
        { "v:shape", &BodyWalk::begin_older_drawing, &BodyWalk::end_drawing },
        { "a:blip", &BodyWalk::take_picture },
        { "v:imagedata", &BodyWalk::take_picture },
        { "w:footnoteReference", &BodyWalk::take_note },
        { "w:endnoteReference", &BodyWalk::take_note },

        { "w:fldChar", &BodyWalk::take_field_mark },
        { "w:instrText", nullptr, &BodyWalk::end_instruction },
        { "w:delInstrText", nullptr, &BodyWalk::end_instruction },
        { "w:fldSimple", &BodyWalk::begin_simple_field, &BodyWalk::end_simple_field },

        { "w:sdt", &BodyWalk::begin_control },
        { "w:showingPlcHdr", &BodyWalk::take_prompt },
        { "w:sdtContent", &BodyWalk::begin_control_content },
        { "w:ruby", nullptr, &BodyWalk::end_ruby },
        { "w:rt", &BodyWalk::begin_reading_aid, &BodyWalk::end_reading_aid },

        { "w:ins", &BodyWalk::begin_change, &BodyWalk::end_change },
        { "w:del", &BodyWalk::begin_change, &BodyWalk::end_change },
        { "w:moveTo", &BodyWalk::begin_change, &BodyWalk::end_change },
        { "w:moveFrom", &BodyWalk::begin_change, &BodyWalk::end_change },
        { "w:pPrChange", &BodyWalk::skip }, // these five hold the properties of before a change
        { "w:rPrChange", &BodyWalk::skip },
        { "w:sectPrChange", &BodyWalk::skip },
        { "w:trPrChange", &BodyWalk::skip },
        { "w:tcPrChange", &BodyWalk::skip },
        { "w:commentRangeStart", &BodyWalk::anchor_comment },
        { "w:commentRangeEnd", &BodyWalk::end_comment_range },
        { "w:commentReference", &BodyWalk::anchor_comment },

        { "mc:AlternateContent", &BodyWalk::begin_alternatives, &BodyWalk::end_alternatives },
        { "mc:Choice", &BodyWalk::begin_alternative },
        { "mc:Fallback", &BodyWalk::begin_alternative },

        { "w:tbl", &BodyWalk::begin_table, &BodyWalk::end_table },
        { "w:tr", &BodyWalk::take_table_part },
        { "w:trPr" },
        { "w:tblHeader", &BodyWalk::take_head },
        { "w:gridBefore", &BodyWalk::take_table_part },
        { "w:tc", &BodyWalk::take_table_part, &BodyWalk::end_cell },
        { "w:gridSpan", &BodyWalk::take_table_part },
    };
    static auto const by_element = [] {
        std::unordered_map<std::string_view, Rule const*> all;
        for (auto const& rule : rules)
            all.emplace(rule.element, &rule);
        return all;
    }();
    auto const found = by_element.find(element);
    return found == by_element.end() ? nullptr : found->second;
}

void BodyWalk::start(Element const& element)
{
    if (skipped_depth_ > 0) {
        ++skipped_depth_;
        return;
    }
    auto const* rule = rule_for(element.name);
    if (rule && rule->start)
        (this->*rule->start)(element);
    if (skipped_depth_ == 0)
        rules_.push_back(rule);
}

void BodyWalk::end()
{
    if (skipped_depth_ > 0) {
        --skipped_depth_;
        return;
    }
    auto const* rule = rules_.back();
    rules_.pop_back();
    if (rule && rule->end)
        (this->*rule->end)();
}

void BodyWalk::text(std::string_view characters)
{
    auto const* rule = rules_.empty() || skipped_depth_ > 0 ? nullptr : rules_.back();
    if (rule && (rule->end == &BodyWalk::end_text || rule->end == &BodyWalk::end_instruction))
        text_ += characters;
}

// Only the end of a section says how it began.
ir::Blocks BodyWalk::finish() &&
{
    auto blocks = std::move(builder_).finish();
    for (auto& [position, standing] : records_.lines)
        standing.opens_page = standing.opens_page || (standing.opens_section > 0 && !continuous_sections_.contains(standing.opens_section));
    return blocks;
}

std::string_view BodyWalk::parent() const { return rules_.empty() || !rules_.back() ? "" : rules_.back()->element; }

// What ends inside a paragraph stands in a text box.
void BodyWalk::deliver(Item item)
{
    if (auto* host = paragraph())
        host->boxed.push_back(std::move(item));
    else if (auto* around = table())
        around->add(std::move(item));
    else
        builder_.add(std::move(item));
}

void BodyWalk::begin_paragraph(Element const& element)
{
    allowance_.spend(sizeof(Item));
    open_.emplace_back(OpenParagraph {});
    paragraph()->read.comments = std::exchange(comments_between_paragraphs_, {});
    if (auto const id = element.attribute("w14:paraId"))
        records_.last_paragraph_id = *id;
}

void BodyWalk::take_paragraph_property(Element const& property)
{
    constexpr std::size_t longest_id = 1000; // it is copied for each piece that the paragraph is cut into
    if (auto* open = paragraph(); open && property.value().value_or("").size() <= longest_id)
        open->take_property(property);
}

void BodyWalk::end_section(Element const&)
{
    ++sections_;
    if (auto* open = paragraph()) {
        open->read.standing.next_section = sections_ + 1;
        open->read.standing.section_opens_page = true;
    }
}

void BodyWalk::take_section_type(Element const& type)
{
    if (type.value() != "continuous")
        return;
    continuous_sections_.insert(sections_);
    if (auto* open = paragraph())
        open->read.standing.section_opens_page = false;
}

// Word draws such a line where somebody types "---" or "***" and Enter. With one at its left it is a box around the text.
void BodyWalk::take_border(Element const& border)
{
    auto const style = border.value().value_or("none");
    auto* open = paragraph();
    if (!open || parent() != "w:pBdr" || style == "none" || style == "nil")
        return;
    auto& drawn = open->read.standing;
    (border.name == "w:bottom" ? drawn.line_below : border.name == "w:top" ? drawn.line_above
                                                                           : drawn.is_boxed)
        = true;
}

void BodyWalk::end_paragraph()
{
    auto ended = std::move(*paragraph());
    open_.pop_back();
    records_.comment_anchors.add_to_open_ranges(" ", allowance_);
    deliver({ std::move(ended.read) });
    for (auto& item : ended.boxed)
        deliver(std::move(item));
}

void BodyWalk::begin_run(Element const&)
{
    if (auto* open = paragraph())
        open->begin_run();
}

// Outside a run they are those of the paragraph's mark.
void BodyWalk::take_run_property(Element const& property)
{
    if (auto* open = paragraph(); open && open->is_in_run() && parent() == "w:rPr")
        open->take_run_property(property, context_.run_styles);
}

void BodyWalk::end_run()
{
    if (auto* open = paragraph())
        open->end_run();
}

// A link to a bookmark has no address. The book has no bookmarks, so its words are text like any other.
void BodyWalk::begin_link(Element const& link)
{
    auto const* relationship = find_by_id(context_.relationships.by_id, link.attribute("r:id"));
    auto* open = paragraph();
    if (!open || !relationship || !allowance_.spend(relationship->target.size()))
        return;
    auto const place_on_page = link.text("w:anchor");
    open->begin_link(relationship->target + (place_on_page.empty() ? "" : "#" + place_on_page));
}

void BodyWalk::end_link()
{
    if (auto* open = paragraph())
        open->end_link();
}

// The open paragraph, unless what comes now is hidden or cut.
OpenParagraph* BodyWalk::taker() { return hides() || !lets_stand(changes_, context_.decided_changes) ? nullptr : paragraph(); }

bool BodyWalk::hides() const { return fields_.hides() || (paragraph() && paragraph()->is_hidden()); }

void BodyWalk::take_text(std::string_view text)
{
    auto* open = paragraph();
    if (!open || text.empty() || hides())
        return;
    if (taker() && open->needs_space_before(text))
        take_text(" ");
    if (!trim_start(text).empty())
        ++given_;
    allowance_.spend(open->add_piece(text, changes_));
    if (!taker())
        return;
    records_.comment_anchors.add_to_open_ranges(text, allowance_);
    records_.languages[open->language()] += text.size();
    allowance_.spend(open->add_text(text));
}

void BodyWalk::take_inline(ir::Inline run)
{
    ++given_;
    if (auto* open = taker())
        allowance_.spend(open->add(std::move(run)));
}

void BodyWalk::end_text()
{
    if (is_in_reading_aid_)
        reading_aid_ += text_;
    else
        take_text(text_);
    text_.clear();
}

// Outside a run it is a tab stop.
void BodyWalk::take_tab(Element const&)
{
    if (auto* open = paragraph(); open && open->is_in_run())
        take_text(" ");
}

void BodyWalk::take_break(Element const& element)
{
    auto* open = paragraph();
    if (!open || hides())
        return;
    if (element.attribute("w:type") == "page") {
        if (taker())
            open->break_page();
        return;
    }
    allowance_.spend(open->add_piece(" ", changes_));
    if (!taker())
        return;
    records_.comment_anchors.add_to_open_ranges(" ", allowance_);
    allowance_.spend(open->add({ ir::Break {} }));
}

void BodyWalk::take_symbol(Element const& symbol) { take_text(symbol_text(symbol.text("w:font"), symbol.text("w:char"))); }

void BodyWalk::take_rule(Element const& shape)
{
    if (auto* open = taker(); open && shape.attribute("o:hr") == "t")
        open->read.standing.rule = true;
}

void BodyWalk::begin_drawing(Element const& drawing) { drawing_ = { .stands_beside_text = drawing.name == "wp:anchor" }; }

void BodyWalk::take_extent(Element const& extent)
{
    drawing_.width = whole_number(extent.attribute("cx")).value_or(0);
    drawing_.height = whole_number(extent.attribute("cy")).value_or(0);
}

// “width:123pt;height:2in”
void BodyWalk::begin_older_drawing(Element const& shape)
{
    drawing_ = {};
    for (auto const declaration : split(shape.attribute("style").value_or(""), ";")) {
        auto const colon = std::min(declaration.find(':'), declaration.size());
        auto const length = read_length(declaration.substr(std::min(colon + 1, declaration.size())), LengthUnit::Ems);
        auto const name = trim(declaration.substr(0, colon));
        if (length && length->is_on_paper() && (name == "width" || name == "height"))
            (name == "width" ? drawing_.width : drawing_.height) = std::llround(std::clamp(length->inches(), 0.0, 100.0) * units_per_inch);
    }
}

void BodyWalk::take_picture(Element const& element)
{
    auto const* relationship = find_by_id(context_.relationships.by_id, element.attribute(element.name == "a:blip" ? "r:embed" : "r:id"));
    if (!relationship || relationship->is_external || !allowance_.spend(context_.relationships.folder.size() + relationship->target.size()))
        return;
    constexpr std::int64_t several_lines = units_per_inch / 2, usual_text_width = 5'760'000, as_wide_as_usual = 75;
    // One picture may be a sign among words here and large there.
    auto member = context_.relationships.member_of(*relationship) + size_follows + std::to_string(drawing_.width) + "x" + std::to_string(drawing_.height);
    auto const width = drawing_.width / (usual_text_width / 100);
    if (width >= 1 && width < as_wide_as_usual)
        records_.picture_widths[member] = static_cast<std::uint32_t>(width);
    if (drawing_.height > several_lines)
        records_.large_pictures.insert(member);
    if (!drawing_.stands_beside_text)
        return take_inline({ ir::InlineImage { std::move(member), "" } });
    ++given_;
    if (auto* open = taker(); open && allowance_.spend(sizeof(ir::Block)))
        open->read.standing.pictures_beside.push_back(std::move(member));
}

void BodyWalk::take_note(Element const& reference)
{
    auto const id = reference.attribute("w:id");
    auto const* blocks = find_by_id(reference.name == "w:endnoteReference" ? context_.endnotes : context_.footnotes, id);
    if (id && allowance_.spend(blocks ? memory_of(*blocks) : 0))
        take_inline({ ir::Note { blocks ? *blocks : ir::Blocks {} } });
}

// "Click here to enter text."
void BodyWalk::begin_control_content(Element const& content)
{
    if (std::exchange(shows_prompt_, false))
        skip(content);
}

// It is told before the word that it stands above.
void BodyWalk::begin_reading_aid(Element const&)
{
    is_in_reading_aid_ = true;
    reading_aid_.clear();
}

void BodyWalk::end_ruby()
{
    if (!reading_aid_.empty())
        take_text("(" + std::exchange(reading_aid_, {}) + ")");
}

void BodyWalk::begin_change(Element const& element)
{
    changes_.push_back({ element.text("w:id"), element.text("w:author"), element.name == "w:ins" || element.name == "w:moveTo" });
    if (auto* open = paragraph(); open && !open->is_in_run() && parent() == "w:rPr" && allowance_.spend(sizeof(ChangeMark)))
        open->read.changes_of_mark.push_back(changes_.back());
    if (auto* open = table(); open && parent() == "w:trPr" && allowance_.spend(sizeof(ChangeMark)))
        open->change_row(changes_.back());
}

void BodyWalk::anchor_comment(Element const& element)
{
    if (!element.attribute("w:id") || !allowance_.spend(sizeof(CommentAnchor)))
        return;
    auto const id = element.text("w:id");
    records_.comment_anchors.make(id);
    if (element.name == "w:commentRangeStart")
        records_.comment_anchors.open_range(id);
    (paragraph() ? paragraph()->read.comments : comments_between_paragraphs_).insert(id);
}

// The first choice counts. The fallback steps in when that gave nothing: so Word writes emoji.
void BodyWalk::begin_alternative(Element const& element)
{
    if (alternatives_.empty())
        return;
    auto& alternatives = alternatives_.back();
    if (element.name == "mc:Choice" ? std::exchange(alternatives.has_chosen, true) : given_ != alternatives.given_before)
        skip(element);
}

void BodyWalk::take_table_part(Element const& element)
{
    auto* open = table();
    auto const columns = std::min<std::size_t>(number_up_to(0xFFFFFFFF, element.value()).value_or(0), OpenTable::most_columns);
    if (!open || !allowance_.spend((2 + columns) * 2 * sizeof(Items)))
        return;
    if (element.name == "w:tr")
        open->begin_row();
    else if (element.name == "w:tc")
        open->begin_cell();
    else if (element.name == "w:gridBefore")
        open->skip_columns(columns);
    else
        open->span_columns(columns);
}

void BodyWalk::take_head(Element const& property)
{
    if (auto* open = table(); open && on_off_value(property))
        open->make_head();
}

void BodyWalk::end_cell()
{
    if (auto* open = table())
        open->end_cell();
}

void BodyWalk::end_table()
{
    auto ended = std::move(table()->read);
    open_.pop_back();
    deliver({ std::move(ended) });
}

}
