/*
 * Works out the styles in force at each place in the content and hands the content out element by
 * element with them. A change copies the outer style, overwrites what it sets and swaps the copy
 * for the table's one equal object, so outer styles stay untouched and siblings don't affect each
 * other. Walk does this for set and show rules on its way down; the caller then asks rule_for for
 * a show rule, has shown build the replacement and enters it into the same walk. Pointers in
 * Styles are good only while the StyleTable and its TextStyles live.
 */
#include "typst/model/styles.hpp"

#include "base/language.hpp"
#include "base/match.hpp"
#include "typst/model/surroundings.hpp"

#include <algorithm>
#include <map>
#include <mutex>
#include <unordered_set>

namespace folvane::typst {

namespace {

template <typename T> void set(T& field, std::optional<T> const& setting)
{
    if (setting)
        field = *setting;
}

void apply(TextSettings const& settings, TextStyle& style)
{
    set(style.families, settings.font);
    // Em adds up through nesting: 1.2em inside 10 pt gives 12, and once more inside that 14.4. A
    // negative result becomes 0.
    if (settings.size)
        style.size = std::max(0.0, settings.size->at(style.size));
    if (settings.weight)
        style.face.weight = static_cast<int>(settings.weight->value);
    if (settings.style)
        style.face.italic = *settings.style == Slant::Italic;
    set(style.fill, settings.fill);
    set(style.tracking, settings.tracking);
    set(style.top_edge, settings.top_edge);
    set(style.bottom_edge, settings.bottom_edge);
    // Language and region change together: "de-CH" sets the region to "CH", and a plain "de"
    // clears it, so that no region from outside stays with a new language.
    if (settings.language) {
        style.language = primary_subtag(*settings.language);
        auto const end = settings.language->find_first_of("-_");
        style.region = end == std::string::npos ? "" : settings.language->substr(end + 1);
    }
    // The field is itself optional, so `set` can't deduce its type; the test keeps an empty
    // setting from erasing the choice made outside.
    if (settings.hyphenate)
        style.hyphenate = settings.hyphenate;
    set(style.number_type, settings.number_type);
    set(style.number_width, settings.number_width);
    set(style.capitals, settings.capitals);
}

void apply(CostSettings const& settings, Costs& costs)
{
    // A negative cost counts as 0; an empty one keeps what held outside.
    auto const set_cost = [](double& cost, std::optional<Ratio> setting) { cost = setting ? std::max(0.0, setting->value) : cost; };
    set_cost(costs.widow, settings.widow);
    set_cost(costs.orphan, settings.orphan);
    set_cost(costs.runt, settings.runt);
    set_cost(costs.hyphenation, settings.hyphenation);
}

void apply(ParagraphSettings const& settings, ParagraphStyle& style)
{
    set(style.justify, settings.justify);
    set(style.leading, settings.leading);
    set(style.spacing, settings.spacing);
    set(style.first_line_indent, settings.first_line_indent);
    set(style.hanging_indent, settings.hanging_indent);
    set(style.sticky, settings.sticky);
}

void apply(BlockSettings const& settings, BlockStyle& style)
{
    style.above = settings.above ? settings.above : style.above;
    style.below = settings.below ? settings.below : style.below;
}

// The axes merge separately: a setting with only a horizontal part leaves the vertical one from
// outside in place.
void apply(Alignment setting, BlockStyle& style)
{
    style.alignment.horizontal = setting.horizontal ? setting.horizontal : style.alignment.horizontal;
    style.alignment.vertical = setting.vertical ? setting.vertical : style.alignment.vertical;
}

std::size_t hash_of(Length length) { return mixed(Value(length).hash(), 0); }

struct Hash { // what seldom tells two styles apart may be left out
    // Hanging indent, stickiness and costs are left out; styles that differ only there collide and
    // are told apart by ==. Whatever is hashed must also take part in ==.
    std::size_t operator()(ParagraphStyle const& style) const
    {
        return mixed(mixed(hash_of(style.leading), hash_of(style.spacing)), mixed(hash_of(style.first_line_indent.amount), style.justify));
    }
    std::size_t operator()(BlockStyle const& style) const
    {
        // An empty `above` hashes like a zero length, yet the two remain different styles under
        // ==.
        return mixed(hash_of(style.above.value_or(Length {})), mixed(hash_of(style.below.value_or(Length {})), Value(style.alignment).hash()));
    }
};

}

// Gives out raw pointers to its entries. That works because these containers keep entries at their
// address when they grow, and nothing is erased.
struct StyleTable::Kept {
    std::mutex lock; // guards the three below, never what they hold: that doesn't change
    std::unordered_set<ParagraphStyle, Hash> paragraphs;
    std::unordered_set<BlockStyle, Hash> blocks;
    // Keyed by addresses. Each entry owns its Change, so that address can't be reused by another
    // one while the key stands.
    std::map<std::pair<Change const*, ActiveRule const*>, ActiveRule> rules;

    template <typename T> T const* shared(std::unordered_set<T, Hash>& styles, T const& style)
    {
        std::lock_guard const guard(lock);
        return &*styles.insert(style).first;
    }

    // The same change on top of the same older rules gives the same pointer, so Styles stay
    // comparable. Numbers count up along the chain from 1, which leaves 0 free for elements no
    // rule has touched.
    ActiveRule const* shared(std::shared_ptr<Change const> const& change, ActiveRule const* before)
    {
        std::lock_guard const guard(lock);
        return &rules.try_emplace({ change.get(), before }, ActiveRule { change, before, before ? before->number + 1 : 1 }).first->second;
    }
};

StyleTable::StyleTable(TextStyles& texts)
    : texts_(texts)
    , kept_(std::make_unique<Kept>())
{
}

// Defined here because deleting Kept needs its full type, which the header only declares.
StyleTable::~StyleTable() = default;

Styles StyleTable::standard()
{
    return { texts_.shared({}), kept_->shared(kept_->paragraphs, {}), kept_->shared(kept_->blocks, {}), nullptr };
}

Styles StyleTable::apply(std::shared_ptr<Change const> const& change, Styles const& outer)
{
    // A copy of the style outside, changed by the settings, and then the one object of all that are equal to it.
    auto const with = [&](auto const& settings, auto style) {
        // Qualified, since the bare name would find the member function and not the overloads
        // above.
        typst::apply(settings, style);
        return style;
    };
    Styles styles = outer;
    auto const kind = Match {
        [&](TextSettings const& settings) {
            styles.text = texts_.shared(with(settings, *outer.text));
            // Costs are set with the text but kept in the paragraph style, so one text setting can
            // replace two pointers.
            if (settings.costs) {
                auto paragraph = *outer.paragraph;
                typst::apply(*settings.costs, paragraph.costs);
                styles.paragraph = kept_->shared(kept_->paragraphs, paragraph);
            }
        },
        [&](ParagraphSettings const& settings) { styles.paragraph = kept_->shared(kept_->paragraphs, with(settings, *outer.paragraph)); },
        [&](BlockSettings const& settings) { styles.block = kept_->shared(kept_->blocks, with(settings, *outer.block)); },
        [&](AlignSettings const& settings) { styles.block = kept_->shared(kept_->blocks, with(settings.alignment, *outer.block)); },
        [&](ShowRule const&) { styles.rules = kept_->shared(change, outer.rules); },
        [](PageSettings const&) {},
        [](DocumentSettings const&) {},
    };
    std::visit(kind, change->kind);
    return styles;
}

Styles inner_styles(Content const& content, Styles const& outer, StyleTable& table)
{
    Styles styles = outer;
    auto const text = [&](auto change) {
        auto style = *outer.text;
        change(style);
        styles.text = table.texts().shared(style);
    };
    // Emphasis toggles, so emph inside emph is upright again. Strong adds 300 up to a limit: 400
    // becomes 700, and a second strong gives 900, not 1000. Align and par go through the table as
    // a Change, so they merge just as set rules do.
    auto const kind = Match {
        [&](element::Emph const&) { text([](TextStyle& style) { style.face.italic = !style.face.italic; }); },
        [&](element::Strong const&) { text([](TextStyle& style) { style.face.weight = std::min(style.face.weight + 300, 900); }); },
        [&](element::Underline const&) { text([](TextStyle& style) { style.underline = true; }); },
        [&](element::Strike const&) { text([](TextStyle& style) { style.strike = true; }); },
        [&](element::Super const&) { text([](TextStyle& style) { style.script = Script::Super; }); },
        [&](element::Sub const&) { text([](TextStyle& style) { style.script = Script::Sub; }); },
        [&](element::SmallCaps const&) { text([](TextStyle& style) { style.small_caps = true; }); },
        [&](element::Raw const&) { text([](TextStyle& style) { style.raw = true, style.hyphenate = false; }); },
        [&](element::Align const& align) { styles = table.apply(std::make_shared<Change const>(AlignSettings { align.alignment }), outer); },
        [&](element::Par const& par) { styles = table.apply(std::make_shared<Change const>(static_cast<ParagraphSettings const&>(par)), outer); },
        [](auto const&) {},
    };
    content->element.visit(kind);
    return styles;
}

Walk::Walk(Content content, Styles const& styles, StyleTable& table)
    : table_(&table)
{
    enter(std::move(content), styles);
}

void Walk::enter(Content content, Styles const& styles) { levels_.push_back({ std::move(content), styles }); }

Walk::Step Walk::next()
{
    // A level is left only when the walk goes on behind it, so that the content of the last step stays.
    while (!levels_.empty()) {
        auto& level = levels_.back();
        // Counts visits, and is raised first because a step leaves the function. In a sequence it
        // is the child's index; in a Styled, 0 and 1 mean the child is still to be entered and 2
        // that it is done; any other content is given at 0 and dropped at 1.
        auto const place = level.next++;
        if (auto const* sequence = level.content->as<element::Sequence>()) {
            if (place == sequence->children.size()) {
                levels_.pop_back();
                continue;
            }
            auto const& child = sequence->children[place];
            // Other children are given straight from the sequence; nested ones get their own
            // level. So a, (b, c), d comes out as a, b, c, d.
            if (!child->as<element::Sequence>() && !child->as<element::Styled>())
                return { &child, level.styles };
            enter(child, level.styles);
        } else if (auto const* styled = level.content->as<element::Styled>()) {
            auto const& change = styled->change->kind;
            // Reported on the first visit only; the second goes on to the child, so the caller
            // sees the setting before the content it governs.
            if (place == 0 && (std::holds_alternative<PageSettings>(change) || std::holds_alternative<DocumentSettings>(change)))
                return { &level.content, level.styles };
            if (place < 2) {
                level.next = 2;
                enter(styled->child, table_->apply(styled->change, level.styles));
            } else {
                levels_.pop_back();
            }
        } else if (place == 0) {
            return { &level.content, level.styles };
        } else {
            levels_.pop_back();
        }
    }
    return {};
}

ActiveRule const* rule_for(Content const& content, Styles const& styles)
{
    // With rules 1 to 3 in force and an element marked 2, rules 3 and 2 are passed over and 1 may
    // still match.
    auto const had_its_turn = [&](ActiveRule const& rule) { return content->shown != 0 && rule.number >= content->shown; };
    for (auto const* rule = styles.rules; rule; rule = rule->before)
        if (!had_its_turn(*rule) && rule->rule().selector.matches(content))
            return rule;
    return nullptr;
}

Outcome<Content> shown(ActiveRule const& rule, Content const& content, Surroundings& surroundings)
{
    // The mark goes on a copy, since other holders of this content must not see it.
    auto node = std::make_shared<Node>(*content);
    node->shown = rule.number;
    Content const element(std::move(node));

    auto const& what = rule.rule().what;
    // The walk will apply these settings and then meet the marked element again, where rule_for
    // skips this rule; unmarked, it would match for ever.
    if (auto const* settings = std::get_if<std::shared_ptr<Change const>>(&what))
        return make_content(element::Styled { *settings, element });
    auto const& value = std::get<Value>(what);
    auto const* function = value.as<Function>();
    if (!function)
        return display(value);
    // The function receives the marked element as its argument, so it can put it into its result
    // without setting off the same rule.
    return display(TRY((*function)({ .items = { { {}, element, {} } }, .span = content->span }, surroundings)));
}

}
