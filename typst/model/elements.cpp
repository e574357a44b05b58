/*
 * Turns the arguments of a call or a set rule into a typed element or a shared Change, and reads
 * elements back as dictionaries, hashes and depths. Both directions walk the rows of
 * parameters<T>. A call goes through an ElementTable's function pointer to filled, where a Dealer
 * hands arguments to the rows in table order, leftovers are refused and settle fills in what
 * follows from other fields. Hashes and depths build on those stored in child nodes, so children
 * have to be measured before the node that holds them.
 */
#include "typst/model/elements.hpp"

#include "base/hash.hpp"
#include "base/match.hpp"
#include "typst/model/fields.hpp"
#include "typst/model/file_path.hpp"
#include "typst/model/parameters.hpp"

#include <algorithm>
#include <array>
#include <tuple>
#include <type_traits>

namespace folvane::typst {

namespace {

using namespace element;
using namespace parameter_tables;

// What follows from other fields once all arguments are read.
void settle(auto&) { }
// An above or below that was given wins over spacing. When spacing is empty too, both stay empty.
// This runs for set rules as well as calls, since filled settles both.
void settle(Block& block)
{
    block.above = block.above ? block.above : block.spacing;
    block.below = block.below ? block.below : block.spacing;
}
// With x at 4pt and left at 1pt, left stays 1pt and right becomes 4pt; y does the same for top and
// bottom.
void settle(Pad& pad)
{
    for (auto side : { &Pad::left, &Pad::right })
        pad.*side = pad.*side ? pad.*side : pad.x;
    for (auto side : { &Pad::top, &Pad::bottom })
        pad.*side = pad.*side ? pad.*side : pad.y;
}
// A link without a body shows its address. A target that is a label or a location has no text to
// show, so its body stays empty.
void settle(Link& link)
{
    auto const* address = std::get_if<Text>(&link.target);
    if (link.body->empty() && address)
        link.body = make_text(*address);
}
void settle(element::Image& image) { image.path = Text(file_path(main_file, image.path)); }
void settle(List& list)
{
    // The item points into the node that child holds, so its body is copied into a new Content
    // before child is overwritten. Children that aren't a ListItem stay as they are.
    for (auto& child : list.items)
        if (auto const* item = child->as<ListItem>())
            child = Content(item->body);
}
void settle(Enum& list)
{
    for (auto& child : list.items)
        if (auto const* item = child->as<EnumItem>())
            child = Content(item->body);
}
// Afterwards each child is a cell, a header or a line, so loose content needs no case of its own
// later. The new cell takes the child's span, which keeps messages pointing at what was written.
void settle(element::Table& table)
{
    for (auto& child : table.children)
        if (!child->as<TableCell>() && !child->as<TableHeader>() && !child->as<TableLine>())
            child = make_content(TableCell { child }, child->span);
}
// A body that is a table overrides whatever kind the figure had; with other bodies the kind stays.
void settle(Figure& figure)
{
    if (figure.body->as<element::Table>())
        figure.kind = FigureKind::Table;
}

// Changes one ASCII letter, so “the page” becomes “The page”; text that starts with any other byte
// comes back as it was.
std::string capitalized(std::string_view noun)
{
    std::string text(noun);
    if (!text.empty() && text[0] >= 'a' && text[0] <= 'z')
        text[0] = static_cast<char>(text[0] - 'a' + 'A');
    return text;
}

// Deals the arguments of a call out to the rows of a table.
class Dealer {
public:
    // Keeps a reference to the arguments and a view of the noun, so both must outlive the dealer.
    // taken_ starts with one false for each argument, and finish looks for those still false.
    Dealer(Arguments const& arguments, std::string_view noun)
        : arguments_(arguments)
        , noun_(noun)
        , taken_(arguments.items.size())
    {
        for (auto const& item : arguments.items)
            unnamed_ += item.name.empty();
    }

    // How many of the optional places are filled: what the required ones leave.
    void count(std::size_t required) { optional_ = unnamed_ > required ? unnamed_ - required : 0; }

    // Required, body and rest rows take unnamed values in order, an optional row does so while
    // optional_ is above zero, and a named row searches by name. With an optional row before a
    // required one, a single value skips the optional place and reaches the required one; two
    // values fill both.
    template <typename T> Outcome<void> deal(std::string_view name, Given given, T& field)
    {
        // Tested at compile time, because the loop below can't compile for a field that isn't a
        // list.
        if constexpr (requires { field.emplace_back(); }) {
            // Takes all unnamed values that are left, so unnamed rows after this one would find
            // nothing. No values at all is fine and leaves the list as it was.
            if (given == Given::Rest) {
                while (auto const* argument = next())
                    if (!read_item(*argument, field))
                        return wrong(*argument, name, Field<T>::takes);
                return {};
            }
        }
        auto const* argument = given == Given::Named ? named(name) : given == Given::Optional && optional_ == 0 ? nullptr
                                                                                                                : next();
        // Counted down when a place was really filled, so the values set aside for required rows
        // are still there when their turn comes.
        if (given == Given::Optional && argument)
            --optional_;
        // A named or optional row without an argument is no error: the field keeps the default it
        // was built with.
        if (!argument && (given == Given::Required || given == Given::Body))
            return std::unexpected(Diagnostic { arguments_.span, capitalized(noun_) + " needs its " + std::string(name) + ": " + std::string(Field<T>::takes) + "." });
        if (argument && !read_field(argument->value, field))
            return wrong(*argument, name, Field<T>::takes);
        return {};
    }

    // Means something after all rows have been dealt. The first argument that no row took is
    // reported: a named one as an unknown setting, an unnamed one as a value too many.
    Outcome<void> finish() const
    {
        auto const left = std::ranges::find(taken_, false) - taken_.begin();
        if (left == std::ssize(taken_))
            return {};
        auto const& argument = arguments_.items[static_cast<std::size_t>(left)];
        if (argument.name.empty())
            return std::unexpected(Diagnostic { argument.span, capitalized(described(argument.value)) + " is one value too many for " + std::string(noun_) + "." });
        return std::unexpected(Diagnostic { argument.span, capitalized(noun_) + " has no setting “" + std::string(argument.name) + "”." });
    }

private:
    // The entry is added first and read in place. If reading fails, the half-read entry stays,
    // which does no harm because the whole element is then dropped.
    template <typename T> static bool read_item(Argument const& argument, std::vector<T>& field) { return read_field(argument.value, field.emplace_back()); }

    std::unexpected<Diagnostic> wrong(Argument const& argument, std::string_view name, std::string_view takes) const
    {
        return std::unexpected(Diagnostic { argument.span,
            "The " + std::string(name) + " of " + std::string(noun_) + " must be " + std::string(takes) + ", not " + described(argument.value) + "." });
    }

    // Runs through all arguments instead of stopping at the first match, so repeated names are all
    // marked as taken and finish doesn't complain about the earlier ones.
    Argument const* named(std::string_view name) // the last one of that name
    {
        Argument const* found = nullptr;
        for (std::size_t i = 0; i < taken_.size(); ++i)
            if (arguments_.items[i].name.view() == name)
                found = &arguments_.items[i], taken_[i] = true;
        return found;
    }

    // next_ moves forward and doesn't go back, so each unnamed value is handed out once, in the
    // order written. Named arguments are passed over and left for named().
    Argument const* next()
    {
        for (; next_ < taken_.size(); ++next_)
            if (arguments_.items[next_].name.empty())
                return taken_[next_] = true, &arguments_.items[next_++];
        return nullptr;
    }

    Arguments const& arguments_;
    std::string_view noun_;
    std::vector<bool> taken_;
    // The number of unnamed arguments, the optional places still to be filled, and the index where
    // next() goes on searching.
    std::size_t unnamed_ = 0, optional_ = 0, next_ = 0;
};

enum class Purpose {
    Call,
    Set
};

// Any error gives up the partly filled element, so the fields may be left in any state by a failed
// read.
template <typename T> Outcome<T> filled(Arguments const& arguments, Purpose purpose)
{
    T element;
    constexpr auto const& table = parameters<T>;
    Dealer dealer(arguments, table.noun);
    // A set rule has no body, so its body row neither counts as required nor receives a value.
    auto const is_needed = [&](auto const& row) { return row.given == Given::Required || (row.given == Given::Body && purpose == Purpose::Call); };
    // The sum starts at a std::size_t zero, so a table without rows works and the booleans add up
    // as sizes. Three unnamed values with one required row leave two for optional places.
    dealer.count(std::apply([&](auto const&... row) { return (std::size_t { 0 } + ... + is_needed(row)); }, table.rows));

    Outcome<void> outcome;
    // Returning true means go on. A skipped row takes nothing, so naming a Never row in a call
    // ends in finish as an unknown setting.
    auto const deal = [&](auto const& row) {
        if (row.given == Given::Never || (purpose == Purpose::Set && row.given == Given::Body))
            return true;
        outcome = dealer.deal(row.name, row.given, element.*row.member);
        return outcome.has_value();
    };
    // The && fold deals rows from left to right and stops at the first failure, so outcome still
    // holds that error afterwards.
    std::apply([&](auto const&... row) { (void)(deal(row) && ...); }, table.rows);
    if (outcome)
        outcome = dealer.finish();
    if (!outcome)
        return std::unexpected(std::move(outcome).error());
    // Comes last because it compares fields that may have been given in any order.
    settle(element);
    return element;
}

template <typename T> Outcome<Value> call_element(Arguments const& arguments)
{
    auto element = TRY(filled<T>(arguments, Purpose::Call));
    return Value(make_content(AnyElement(std::move(element)), arguments.span));
}

// Text has no node of its own here: the call gives its body wrapped in Styled, or the bare body
// when it is the one argument and there is nothing to change.
template <> Outcome<Value> call_element<TextCall>(Arguments const& arguments)
{
    auto text = TRY(filled<TextCall>(arguments, Purpose::Call));
    if (arguments.items.size() == 1)
        return Value(text.body);
    // Moves just the TextSettings base out of text, so text.body is still whole when the next line
    // moves it.
    auto change = std::make_shared<Change const>(static_cast<TextSettings&&>(text));
    return Value(make_content(Styled { std::move(change), std::move(text.body) }, arguments.span));
}

// Keeps the Settings base of the element and drops the rest.
template <typename T, typename Settings> Outcome<std::shared_ptr<Change const>> set_element(Arguments const& arguments)
{
    auto element = TRY(filled<T>(arguments, Purpose::Set));
    return std::make_shared<Change const>(static_cast<Settings&&>(element));
}

Outcome<std::shared_ptr<Change const>> set_align(Arguments const& arguments)
{
    auto align = TRY(filled<Align>(arguments, Purpose::Set));
    return std::make_shared<Change const>(AlignSettings { align.alignment });
}

// Quotation marks are settled before a source is written.
Outcome<std::shared_ptr<Change const>> set_nothing(Arguments const&) { return nullptr; }

// By default an element can be called but has no settings. The specialisations below add a set
// function or take the call away; they must come before tables_of first uses them.
template <typename T> constexpr ElementTable element_table { parameters<T>.name, parameters<T>.noun, &call_element<T>, nullptr };
// find_element and ElementFunction read the name and noun given here, while messages from filled
// take the noun from parameters<T>.
template <> constexpr ElementTable element_table<TextCall> { "text", "the text", &call_element<TextCall>, &set_element<TextCall, TextSettings> };
template <> constexpr ElementTable element_table<Par> { "par", "a paragraph", &call_element<Par>, &set_element<Par, ParagraphSettings> };
template <> constexpr ElementTable element_table<Block> { "block", "a block", &call_element<Block>, &set_element<Block, BlockSettings> };
template <> constexpr ElementTable element_table<Align> { "align", "an alignment", &call_element<Align>, &set_align };
template <> constexpr ElementTable element_table<PageCall> { "page", "the page", nullptr, &set_element<PageCall, PageSettings> };
template <> constexpr ElementTable element_table<DocumentCall> { "document", "the document", nullptr, &set_element<DocumentCall, DocumentSettings> };
// A set rule for this one succeeds with a null change, so whoever calls set has to expect null
// besides an error.
template <> constexpr ElementTable element_table<SmartQuote> { "smartquote", "quotation marks", &call_element<SmartQuote>, &set_nothing };

// A run of text answers with the same name as the text function. This is a copy with its own
// address, and it isn't in the list below.
template <> constexpr ElementTable element_table<TextRun> = element_table<TextCall>;

template <typename... T> constexpr std::array<ElementTable const*, sizeof...(T)> tables_of = { &element_table<T>... };

// What the source can name. Marks of layout's own and what only methods make are not here.
constexpr auto named = tables_of<TextCall, LineBreak, ParagraphBreak, SmartQuote, Emph, Strong, Underline, Strike, Super, Sub, SmallCaps, Raw, Link,
    Footnote, FootnoteEntry, Metadata, Layout, Par, Initial, VerticalSpace, HorizontalSpace, PageBreak, PageCall, DocumentCall, Block, Box, Align, Pad, Stack, Grid,
    Place, Move, Rotate, element::Line, Polygon, Circle, element::Rect, CurveMove, CurveLine, CurveCubic, CurveClose, element::Curve, element::Image, ListItem, List, EnumItem, Enum, TableCell,
    TableHeader, TableLine, element::Table, Figure, FigureCaption>;

class ElementFunction : public Callable {
public:
    explicit ElementFunction(ElementTable const& table)
        : table_(table)
    {
    }
    Outcome<Value> call(Arguments arguments, Caller) const override
    {
        // Elements such as page have settings but can't be placed as content, so the message shows
        // the set rule to write instead.
        if (!table_.call)
            return std::unexpected(Diagnostic { arguments.span, "Write “set " + std::string(table_.name) + "(…)” to change " + std::string(table_.noun) + "." });
        return table_.call(arguments);
    }
    // Field<Selector> asks for this to tell an element's function from other functions.
    ElementTable const* element() const override { return &table_; }
    std::string_view name() const override { return table_.name; }
    std::uint64_t hash() const override { return siphash_64(table_.name); }

private:
    ElementTable const& table_;
};

// Calls `take` with the name and field of each row that speaks of this object: settings have all rows but the body.
template <typename T> void each_field(auto const& table, T const& object, auto&& take)
{
    auto const visit = [&](auto const& row) {
        // A member pointer declared in a derived class can't be applied to its base, so such a row
        // is dropped at compile time when the object is just the settings.
        if constexpr (std::is_invocable_v<decltype(row.member), T const&>)
            take(row.name, object.*row.member);
    };
    std::apply([&](auto const&... row) { (visit(row), ...); }, table.rows);
}

// Nothing but an empty optional counts as left out. For a nested optional that is the outer one,
// so an explicit none is still reported.
bool left_out(auto const&) { return false; }
template <typename T> bool left_out(std::optional<T> const& field) { return !field; }

template <typename T> Dictionary fields_of(auto const& table, T const& object)
{
    Dictionary fields;
    each_field(table, object, [&](std::string_view name, auto const& field) {
        if (!left_out(field))
            fields.insert(name, write_field(field));
    });
    return fields;
}

// The table that speaks of a change's settings.
template <typename T> constexpr auto settings_table = nullptr;
template <> constexpr auto settings_table<TextSettings> = parameters<TextCall>;
template <> constexpr auto settings_table<ParagraphSettings> = parameters<Par>;
template <> constexpr auto settings_table<BlockSettings> = parameters<Block>;
// The row points straight at AlignSettings::alignment, so each_field can apply it to the settings
// that set_align builds.
template <> constexpr auto settings_table<AlignSettings> = Parameters("align", "an alignment", Row { "alignment", &AlignSettings::alignment });
template <> constexpr auto settings_table<PageSettings> = parameters<PageCall>;
template <> constexpr auto settings_table<DocumentSettings> = parameters<DocumentCall>;

// Declared ahead because hashing a change hashes its fields, and a field can itself be a change.
template <typename T> std::uint64_t hash_of_fields(auto const& table, T const& object);

std::uint64_t hash_of(Change const& change)
{
    auto const kind = Match {
        [](ShowRule const& rule) {
            // A show rule holds either a change or a value to apply; the selector is mixed in with
            // both, so equal effects on different selectors are told apart.
            auto const* settings = std::get_if<std::shared_ptr<Change const>>(&rule.what);
            return mixed(Value(rule.selector).hash(), settings ? hash_of(**settings) : std::get<Value>(rule.what).hash());
        },
        []<typename T>(T const& settings) { return hash_of_fields(settings_table<T>, settings); },
    };
    return mixed(change.kind.index(), std::visit(kind, change.kind));
}

// The pointer must not be null.
std::uint64_t hash_of(std::shared_ptr<Change const> const& change) { return hash_of(*change); }
// Uses the hash stored in the node instead of walking down again, so the child must have been
// measured.
std::uint64_t hash_of(Content const& content) { return content->hash; }
std::uint64_t hash_of(std::vector<Content> const& children)
{
    auto hash = std::uint64_t { children.size() };
    for (auto const& child : children)
        hash = mixed(hash, child->hash);
    return hash;
}
// Other fields hash as the value that code would read from them, so two fields that write the same
// value hash the same.
template <typename T> std::uint64_t hash_of(T const& field) { return write_field(field).hash(); }

template <typename T> std::uint64_t hash_of_fields(auto const& table, T const& object)
{
    std::uint64_t hash = 0;
    // Unlike in fields_of, empty optionals take part, so objects of one type go through the same
    // number of steps.
    each_field(table, object, [&](std::string_view, auto const& field) { hash = mixed(hash, hash_of(field)); });
    return hash;
}

// Fields that hold no content add no depth.
std::uint32_t depth_of(auto const&) { return 0; }
std::uint32_t depth_of(Content const& content) { return content->depth; }
std::uint32_t depth_of(std::optional<Content> const& content) { return content ? depth_of(*content) : 0; }
std::uint32_t depth_of(std::vector<Content> const& children)
{
    std::uint32_t depth = 0;
    for (auto const& child : children)
        depth = std::max(depth, child->depth);
    return depth;
}
// Looks no further than the value itself: content inside an array or a dictionary isn't counted.
std::uint32_t depth_of(Value const& value) { return value.is<Content>() ? depth_of(*value.as<Content>()) : 0; }

}

ElementTable const& table_of(Node const& node)
{
    return node.element.visit([]<typename T>(T const&) -> ElementTable const& { return element_table<T>; });
}

std::span<ElementTable const* const> named_elements() { return named; }

ElementTable const* find_element(std::string_view name)
{
    // The projection is applied through each pointer in the list and compares its name; the first
    // match wins.
    auto const found = std::ranges::find(named, name, &ElementTable::name);
    return found == named.end() ? nullptr : *found;
}

// The function keeps a reference to the table, so the table must outlive it, as the constants
// above do.
Function element_function(ElementTable const& table) { return { std::make_shared<ElementFunction const>(table) }; }

Dictionary fields(Content const& content)
{
    auto fields = content->element.visit([]<typename T>(T const& element) { return fields_of(parameters<T>, element); });
    if (!content->label.name.empty())
        fields.insert("label", content->label);
    return fields;
}

std::optional<Value> field(Content const& content, std::string_view name)
{
    // Stays empty for an unknown name and for a field that was left out. Just the matching row is
    // written out as a value, which spares building the whole dictionary.
    std::optional<Value> found;
    content->element.visit([&]<typename T>(T const& element) {
        each_field(parameters<T>, element, [&](std::string_view row, auto const& field) {
            if (row == name && !left_out(field))
                found = write_field(field);
        });
    });
    if (name == "label" && !content->label.name.empty())
        found = content->label;
    return found;
}

Dictionary fields(Change const& change)
{
    auto const kind = Match {
        [](ShowRule const&) { return Dictionary(); },
        []<typename T>(T const& settings) { return fields_of(settings_table<T>, settings); },
    };
    return std::visit(kind, change.kind);
}

// Run it again after changing the element or label, since both results are stored rather than
// worked out when asked for.
void measure_node(Node& node)
{
    node.element.visit([&]<typename T>(T const& element) {
        // The index of the element's type is mixed in, so two types with equal fields don't simply
        // share the hash of those fields.
        node.hash = mixed(node.element.index(), hash_of_fields(parameters<T>, element));
        node.depth = 1;
        // A node without content in its fields has depth 1; one whose deepest child has depth 2
        // gets 3.
        each_field(parameters<T>, element, [&](std::string_view, auto const& field) { node.depth = std::max(node.depth, depth_of(field) + 1); });
    });
    if (!node.label.name.empty())
        node.hash = mixed(node.hash, siphash_64(node.label.name));
    if (node.as<element::Image>()) // each knows its place on the page, so that complaints about it find it in the source
        node.hash = mixed(node.hash, std::uint64_t { node.span.begin } << 32 | node.span.end);
}

}
