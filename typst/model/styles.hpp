// The settings in force at one place, the walk through content that applies them, and show rules.
//
// Laying content out is one loop:
//
//     Walk walk(content, table.standard(), table);
//     while (auto const step = walk.next()) {                                // an element and its styles
//         if (auto const* rule = rule_for(*step.content, step.styles)) {     // `show link: …`
//             walk.enter(TRY(shown(*rule, *step.content, surroundings)), step.styles);
//         } else if (auto const* emph = step.content->as<element::Emph>()) { // and all that only changes styles
//             walk.enter(emph->body, inner_styles(*step.content, step.styles, table));
//         } else if (auto const* context = step.content->as<element::Context>()) {
//             walk.enter(display(TRY(context->code({}, surroundings))), step.styles);
//         } else … text, boxes, blocks
//     }
#pragma once

#include "typst/model/content.hpp"
#include "typst/model/settings.hpp"
#include "typst/model/text_style.hpp"
#include "typst/model/text_styles.hpp"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>

namespace folvane::typst {

struct ParagraphStyle { // em parts count the size of the text they are used on
    bool justify = false;
    Length leading = { 0, 0.65 }, spacing = { 0, 1.2 };
    FirstLineIndent first_line_indent = {};
    Length hanging_indent = {};
    bool sticky = false;
    Costs costs = {};
    bool operator==(ParagraphStyle const&) const = default;
};

struct BlockStyle {
    std::optional<Length> above = {}, below = {}; // of blocks that don't say it themselves
    Alignment alignment = { Horizontal::Start, Vertical::Top };
    bool operator==(BlockStyle const&) const = default;
};

struct ActiveRule { // one show rule in force, and those before it
    std::shared_ptr<Change const> change; // a ShowRule
    ActiveRule const* before = nullptr;
    std::uint32_t number = 1; // of rules in force here, itself included
    ShowRule const& rule() const { return std::get<ShowRule>(change->kind); }
};

struct Styles {
    TextStyle const* text = nullptr;
    ParagraphStyle const* paragraph = nullptr;
    BlockStyle const* block = nullptr;
    ActiveRule const* rules = nullptr; // the newest
    bool operator==(Styles const&) const = default;
};

// The styles and show rules of one compile. Equal styles are one object. Text styles come from the caches, since broken
// paragraphs outlive a compile. Any thread may use it.
class StyleTable {
public:
    explicit StyleTable(TextStyles& texts);
    ~StyleTable();
    Styles standard(); // before the source has said anything
    Styles apply(std::shared_ptr<Change const> const& change, Styles const& outer); // settings of page and document change nothing here
    TextStyles& texts() { return texts_; }

private:
    TextStyles& texts_;
    struct Kept;
    std::unique_ptr<Kept> kept_;
};

// The styles inside an element that changes them: emph, strong, underline, strike, super, sub, smallcaps, raw, align, par.
// For all others, those outside.
Styles inner_styles(Content const& content, Styles const& outer, StyleTable& table);

// Goes through content in the order of reading. Sequences and styles are taken apart on the way, without recursion.
class Walk {
public:
    struct Step {
        Content const* content = nullptr; // lives until the walk goes on. `set page` and `set document` are steps too: an
                                          // element::Styled, whose child comes next
        Styles styles = {};
        explicit operator bool() const { return content != nullptr; }
    };
    Walk(Content content, Styles const& styles, StyleTable& table);
    Step next(); // false at the end
    // Goes on with this content next, and then with what follows: the body of a link, what a rule or a context gave.
    void enter(Content content, Styles const& styles);

private:
    struct Level { // content whose children are being given, from `next` on
        Content content;
        Styles styles;
        std::size_t next = 0;
    };
    StyleTable* table_;
    std::deque<Level> levels_; // a step's content stays where it is while others are entered
};

// The newest show rule that speaks of this element and has not had its turn with it; null when there is none.
ActiveRule const* rule_for(Content const& content, Styles const& styles);

// What the rule makes of the element. The element inside it carries the rule's number (Node::shown), so that neither this
// rule nor a newer one takes it up again; an older one still may.
Outcome<Content> shown(ActiveRule const& rule, Content const& content, Surroundings& surroundings);

}
