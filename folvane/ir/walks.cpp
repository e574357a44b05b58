/*
 * Walks the tree of the book model by following the shape tables, so that a type with a table
 * needs no code of its own here. One walk calls back for blocks and inlines, and the visits to
 * blocks, inlines and pictures are thin layers over it. Replacing inlines has a recursion of its
 * own, because it rebuilds the lists it goes through. The functions at the end find the name and
 * the words that go with a block.
 */
#include "folvane/ir/shapes.hpp"

#include <algorithm>
#include <functional>
#include <iterator>

namespace folvane::ir {

namespace {

// Only a plain vector type matches, not a const one, which is why walk takes the const off before
// it asks.
template <typename T> inline constexpr bool is_list = false;
template <typename T> inline constexpr bool is_list<std::vector<T>> = true;
template <typename T> inline constexpr bool is_optional = false;
template <typename T> inline constexpr bool is_optional<std::optional<T>> = true;

// Goes through everything that a value of the model holds. Whatever is neither a block nor an inline only leads there.
template <typename Value, typename OnBlock, typename OnInline> void walk(Value& value, OnBlock const& on_block, OnInline const& on_inline)
{
    using T = std::remove_cv_t<Value>;
    // Takes any number of values, so it serves as the visitor of a variant and for single members
    // alike.
    auto go_on = [&](auto&... inner) { (walk(inner, on_block, on_inline), ...); };
    if constexpr (std::is_same_v<T, Block>) {
        // The block is handed over before its contents. If the visitor changes its kind, the walk
        // goes on into the new kind.
        on_block(value);
        std::visit(go_on, value.kind);
    } else if constexpr (std::is_same_v<T, Inline>) {
        on_inline(value);
        std::visit(go_on, value.kind);
    } else if constexpr (Shaped<T>)
        each_member(value, [&](auto const&, auto& member) { go_on(member); });
    else if constexpr (is_list<T>)
        for (auto& inner : value)
            go_on(inner);
    else if constexpr (is_optional<T>)
        if (value)
            go_on(*value);
}

constexpr auto pass_over = [](auto const&) {};

// Strings, numbers and other types that fit no branch end the descent.
template <typename Value> void replace_in(Value& value, std::function<std::optional<Inlines>(Inline const&)> const& replacement)
{
    auto go_on = [&](auto&... inner) { (replace_in(inner, replacement), ...); };
    // Must be asked before is_list, or a list of inlines would be taken for any other list and
    // nothing in it replaced.
    if constexpr (std::is_same_v<Value, Inlines>) {
        Inlines runs;
        for (auto& run : value) {
            // What comes in as a replacement isn't looked at again, so it may hold the very thing
            // it replaces without an endless loop. With B replaced by X and Y, the runs A, B, C
            // become A, X, Y, C; an empty list removes B.
            if (auto others = replacement(run)) {
                std::ranges::move(*others, std::back_inserter(runs));
                continue;
            }
            // Has to come before the move below, while the run still holds its contents.
            std::visit(go_on, run.kind);
            runs.push_back(std::move(run));
        }
        value = std::move(runs);
    } else if constexpr (std::is_same_v<Value, Block>)
        std::visit(go_on, value.kind);
    else if constexpr (Shaped<Value>)
        each_member(value, [&](auto const&, auto& member) { go_on(member); });
    else if constexpr (is_list<Value>)
        for (auto& inner : value)
            go_on(inner);
    else if constexpr (is_optional<Value>)
        if (value)
            go_on(*value);
}

// Works on const and changeable trees alike, since the callbacks take whatever `walk` gives them.
// Pictures in captions, cells and notes are reached too.
template <typename Tree, typename Visit> void walk_pictures(Tree& tree, Visit const& visit)
{
    auto on_block = [&](auto& block) {
        if (auto* image = std::get_if<Image>(&block.kind))
            visit(image->src);
        else if (auto* plate = std::get_if<Plate>(&block.kind))
            visit(plate->src);
    };
    auto on_inline = [&](auto& run) {
        if (auto* image = std::get_if<InlineImage>(&run.kind))
            visit(image->src);
    };
    walk(tree, on_block, on_inline);
}

// The result refers to the map, which must outlive it. Each source is looked up once: with a to b
// and b to c in the map, a becomes b, not c.
auto replacing(std::map<std::string, std::string> const& new_sources)
{
    return [&](std::string& source) {
        if (auto found = new_sources.find(source); found != new_sources.end())
            source = found->second;
    };
}

// A picture used twice is listed twice.
auto appending(std::vector<std::string>& sources)
{
    return [&](std::string const& source) { sources.push_back(source); };
}

}

void replace_inlines(Blocks& blocks, std::function<std::optional<Inlines>(Inline const&)> const& replacement) { replace_in(blocks, replacement); }

void visit_blocks(Blocks const& blocks, std::function<void(Block const&)> const& visit) { walk(blocks, visit, pass_over); }
// The visitor may change the block it is given, but must not add to or remove from a list that is
// being walked.
void visit_blocks(Blocks& blocks, std::function<void(Block&)> const& visit) { walk(blocks, visit, pass_over); }
void visit_inlines(Blocks const& blocks, std::function<void(Inline const&)> const& visit) { walk(blocks, pass_over, visit); }
void visit_inlines(Blocks& blocks, std::function<void(Inline&)> const& visit) { walk(blocks, pass_over, visit); }

void visit_pictures(Blocks& blocks, std::function<void(std::string& source)> const& visit) { walk_pictures(blocks, visit); }
void visit_pictures_in_inlines(Inlines& inlines, std::function<void(std::string& source)> const& visit) { walk_pictures(inlines, visit); }
void collect_picture_sources(Blocks const& blocks, std::vector<std::string>& sources) { walk_pictures(blocks, appending(sources)); }
void rewrite_picture_sources(Blocks& blocks, std::map<std::string, std::string> const& new_sources) { walk_pictures(blocks, replacing(new_sources)); }

// Null means that the block has no name. The pointer leads into the block itself, so it ends with
// the block or its name.
std::string const* name_of(Block const& block)
{
    // Takes the optional by reference, since the address of a copy would be dead on return.
    auto const named = [](std::optional<std::string> const& name) { return name ? &*name : nullptr; };
    if (auto const* image = std::get_if<Image>(&block.kind))
        return named(image->label);
    if (auto const* plate = std::get_if<Plate>(&block.kind))
        return named(plate->label);
    auto const* table = std::get_if<Table>(&block.kind);
    return table ? named(table->id) : nullptr;
}

// Without as_const this would call itself forever. The block came in as changeable, so the const
// may be taken off again.
std::string* name_of(Block& block) { return const_cast<std::string*>(name_of(std::as_const(block))); }

// A caption goes before the alternative text, even if it holds no words.
std::string words_for(Block const& block)
{
    auto const of_picture = [](auto const& picture) { return picture.caption ? plain_text(*picture.caption) : picture.alt; };
    if (auto const* image = std::get_if<Image>(&block.kind))
        return of_picture(*image);
    if (auto const* plate = std::get_if<Plate>(&block.kind))
        return of_picture(*plate);
    auto const* table = std::get_if<Table>(&block.kind);
    return table && table->caption ? plain_text(*table->caption) : "";
}

// Adds to the map without clearing it, so it can be called for one section after another. If a
// name occurs twice, the later section wins.
void map_labels_to_section(Blocks const& blocks, std::string const& section_id, std::map<std::string, std::string>& sections)
{
    visit_blocks(blocks, [&](Block const& block) {
        if (auto const* name = name_of(block))
            sections[*name] = section_id;
    });
}

}
