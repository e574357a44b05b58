/*
 * Rewrites a parsed SVG tree so that a renderer which lacks some newer features can still draw it.
 * make_plain and make_readable each build a Plainer, whose constructor walks the tree from the
 * root down; an element gets its own copy of Around with what it inherits, and changes are written
 * into the tree itself. Both resolve names, origins, strokes of fixed width and WebP pictures,
 * while shadows, baselines, white space and turned photographs are rewritten for librsvg alone.
 * is_plain and is_readable work on the raw text, so they may call for a rewrite that changes
 * nothing.
 */
#include "base/drawing/plain.hpp"

#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "base/drawing/path.hpp"
#include "base/drawing/styles.hpp"
#include "base/number.hpp"
#include "base/pictures.hpp"
#include "base/svg/css.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <span>

namespace folvane::drawing {

namespace {

using svg::find_outside_brackets;

constexpr std::string_view webp = "data:image/webp;base64,", photograph = "data:image/jp"; // "jpeg", "jpg"

// The picture that lies in a link, or its beginning.
std::string file_in(std::string_view link, std::size_t longest = std::string_view::npos)
{
    // A link without a comma counts as data from its start, because npos + 1 is 0. The data ends
    // at a quotation mark, since holds_turned_photograph passes the whole rest of the document.
    auto const data = link.substr(std::min(link.find(',') + 1, link.size()));
    std::string letters;
    for (char const letter : data.substr(0, std::min(longest, data.find_first_of("\"'"))))
        if (static_cast<unsigned char>(letter) > ' ') // programs break these lines
            letters += letter;
    // Four letters make three bytes, so a beginning that was cut anywhere is shortened to whole
    // groups: 10 letters become 8.
    letters.resize(letters.size() / 4 * 4);
    return decode_base64(letters).value_or("");
}

// A phone notes how it was held, and all browsers turn the picture by that. librsvg doesn't.
bool lies_on_its_side(std::string_view photograph_link)
{
    constexpr std::size_t usual_head = 350'000; // the notes stand in front of the picture
    auto const info = picture_info(file_in(photograph_link, usual_head));
    // A picture whose head can't be read counts as upright.
    return info && info->orientation != 1;
}

// In ems below the line that letters stand on. Browsers ask the typeface; these suit most.
struct Baseline {
    std::string_view name;
    // Positive values move the words down: "central" at a type size of 20 lowers them by 7.
    double below;
};
constexpr Baseline baselines[] = { { "central", 0.35 }, { "middle", 0.26 }, { "hanging", 0.75 }, { "mathematical", 0.46 }, { "text-before-edge", 0.93 }, { "text-top", 0.93 },
    { "before-edge", 0.93 }, { "text-after-edge", -0.23 }, { "text-bottom", -0.23 }, { "after-edge", -0.23 }, { "ideographic", -0.23 } };

// What an element takes from those around it.
struct Around {
    // Copies of Around share this map, so it isn't changed in place: learn_names puts a new one
    // here, and siblings don't see each other's names.
    std::shared_ptr<Styles const> names = std::make_shared<Styles>(); // "--ink": "#123"
    std::string baseline = {}, anchor = "start", stroke_width = "1";
    double scale = 1;
    bool keeps_white_space = false;
};

// Web browsers show one space where a text has white space between its words, however that is spread over lines and spans.
// librsvg takes it away at the ends of each.
class WhiteSpace {
public:
    // Takes one text element per object, since follows_space_ and last_ run on across its spans.
    // The space at the very end goes only now, when it is known which text is the last; "preserve"
    // then protects the spaces that are left.
    void settle(svg::Node& text, bool is_kept)
    {
        go_through(text, is_kept);
        if (last_ && last_->text.ends_with(' ') && !last_is_kept_)
            last_->text.pop_back();
        text.set("xml:space", "preserve");
    }

    // A "preserve" of its own or a white-space that begins with "pre" keeps the spaces. Otherwise
    // the surroundings decide, unless "default" is stated.
    static bool is_kept_in(svg::Node const& node, bool around)
    {
        auto const stated = node.attribute("xml:space");
        Styles styles;
        add_declarations(node.attribute("style"), styles);
        return stated == "preserve" || (around && stated != "default") || styles["white-space"].starts_with("pre");
    }

private:
    void go_through(svg::Node& node, bool is_kept)
    {
        // Titles and descriptions aren't shown, so their letters mustn't count as words. They go
        // before the loop, because erasing later could move the node that last_ points to.
        std::erase_if(node.children, [](svg::Node const& child) { return child.name == "title" || child.name == "desc"; });
        for (auto& child : node.children) {
            if (!child.name.empty()) {
                go_through(child, is_kept_in(child, is_kept));
                // Removed only after is_kept_in has read it, so that the one attribute that settle
                // sets holds for the spans too.
                std::erase_if(child.attributes, [](auto const& attribute) { return attribute.first == "xml:space"; });
                continue;
            }
            std::string words;
            for (char const character : child.text) {
                auto const is_space = std::string_view(" \t\r\n").contains(character);
                // Of several spaces the first stays, even across tags: "a \n" followed by a span
                // with " b" becomes "a " and "b". Where white space is kept, each character of it
                // becomes one plain space.
                if (!is_space || is_kept || !follows_space_)
                    words += is_space ? ' ' : character;
                follows_space_ = is_space;
            }
            child.text = std::move(words);
            if (!child.text.empty())
                last_ = &child, last_is_kept_ = is_kept;
        }
    }

    bool follows_space_ = true; // also at the start, where none is shown
    svg::Node* last_ = nullptr;
    bool last_is_kept_ = false;
};

enum class Renderer {
    Librsvg,
    Browser
};

// The result looks into styles or otherwise and copies nothing, so both must outlive it.
std::string_view value_of(Styles const& styles, std::string_view name, std::string_view otherwise = {})
{
    auto const found = styles.find(name);
    return found == styles.end() || found->second == "inherit" ? otherwise : std::string_view(found->second);
}

// "var(--ink, black)" and "light-dark(black, white)", which a page always takes the first of.
std::string resolved(std::string_view value, Styles const& names)
{
    constexpr std::string_view named = "var(", for_screens = "light-dark(";
    auto const longest = value.size() + 1000; // names that stand for names could grow without end
    std::string text(value);
    // The search starts again from the front after each replacement, since a value may itself hold
    // a var(). It gives up once the text has grown by 1000 letters.
    for (auto at = std::min(text.find(named), text.find(for_screens)); at != text.npos && text.size() < longest; at = std::min(text.find(named), text.find(for_screens))) {
        auto const open = text.find('(', at) + 1, close = find_outside_brackets(text, ")", open);
        auto const inside = std::string_view(text).substr(open, close - open);
        // Commas in inner brackets mustn't split: "light-dark(rgb(1, 2, 3), white)" stands for
        // "rgb(1, 2, 3)".
        auto const comma = find_outside_brackets(inside, ",");
        auto const first = trim(inside.substr(0, comma)), second = trim(inside.substr(std::min(comma + 1, inside.size())));
        auto const known = names.find(first);
        // A copy, because first and second look into text, which the replacement changes.
        auto const meant = std::string(text.compare(at, named.size(), named) != 0 ? first : known == names.end() ? second
                                                                                                                 : std::string_view(known->second));
        text.replace(at, std::min(close + 1, text.size()) - at, meant);
    }
    return text;
}

class Plainer {
public:
    Plainer(svg::Node& root, Renderer renderer)
        : sheets_(root)
        , renderer_(renderer)
    {
        auto const box = numbers_in(root.attribute("viewBox"));
        auto const width = length_in_units(root.attribute("width")), height = length_in_units(root.attribute("height"));
        // The size in the drawing's own units, against which origins are measured. With a viewBox
        // 100 wide and a width of 200, the scale below starts at 2.
        page_ = box.size() == 4 ? Size { box[2], box[3] } : Size { width.value_or(0), height.value_or(0) };
        Around around;
        if (width && page_.width > 0)
            around.scale = *width / page_.width;
        go_through(root, around);
    }

private:
    // around comes by value, so what an element changes reaches its children but not its siblings.
    // Names are learned before values are resolved, as an element may use its own. The list of
    // children may only be rebuilt before the loop, because path_ points into it during the loop.
    void go_through(svg::Node& node, Around around)
    {
        path_.push_back(&node);
        auto styles = sheets_.styles_of(path_);
        learn_names(styles, around);
        for (auto& [name, value] : styles) {
            // Written to both places: to the node for the renderer, and to styles for the steps
            // below.
            if (value.contains("var(") || value.contains("light-dark("))
                set_style(node, name, value = resolved(value, *around.names));
        }
        around.stroke_width = value_of(styles, "stroke-width", around.stroke_width);
        turn_about_its_origin(node, styles);
        // Taken from the transform as stated, since turning about an origin adds only a shift,
        // which leaves the scale alone.
        around.scale *= scale_of(value_of(styles, "transform"));
        // A stroke of 2 under a scale of 4 is written as 0.5, which the scale brings back to 2. A
        // scale of 0 can't be divided by.
        if (value_of(styles, "vector-effect") == "non-scaling-stroke" && around.scale > 0) {
            set_style(node, "stroke-width", shortest_decimal(length_in_units(around.stroke_width).value_or(1) / around.scale));
            set_style(node, "vector-effect", "none !important"); // of which browsers and newer versions of librsvg know
        }
        if (node.name == "image")
            rewrite_picture(node);
        // This comes before the children are walked, so that names in the new feFlood are resolved
        // too.
        if (renderer_ == Renderer::Librsvg && node.name == "filter")
            spell_out_shadows(node);
        if (renderer_ == Renderer::Librsvg)
            prepare_words(node, styles, around);

        for (auto& child : node.children)
            if (!child.name.empty() && child.name != "style")
                go_through(child, around);
        // This comes after the loop, so that spans put in here aren't walked themselves.
        if (node.name == "text" && renderer_ == Renderer::Librsvg)
            lower_words(node, around.baseline);
        path_.pop_back();
    }

    static void prepare_words(svg::Node& node, Styles const& styles, Around& around)
    {
        // The baseline comes from the element or those around it; a text that finds none there
        // takes alignment-baseline instead.
        around.baseline = value_of(styles, "dominant-baseline", node.name == "text" && around.baseline.empty() ? value_of(styles, "alignment-baseline") : around.baseline);
        if (styles.contains("dominant-baseline")) // newer versions of librsvg would lower the words once more
            set_style(node, "dominant-baseline", "auto !important");
        around.anchor = value_of(styles, "text-anchor", around.anchor);
        around.keeps_white_space = WhiteSpace::is_kept_in(node, around.keeps_white_space);
        if (node.name == "text" || node.name == "textPath" || node.name == "tspan")
            node.set("text-anchor", around.anchor);
        // One call at the text settles the spans below it as well, so they need none of their own.
        if (node.name == "text")
            WhiteSpace().settle(node, around.keeps_white_space);
        if (node.name == "switch") {
            std::erase_if(node.children, [](svg::Node const& child) { return child.name == "foreignObject"; });
            node.name = "g";
        }
    }

    // The newest kind of shadow, in the steps that it is short for. Without it the whole shape would be missing.
    static void spell_out_shadows(svg::Node& filter)
    {
        std::vector<svg::Node> steps;
        for (auto& step : filter.children) {
            if (step.name != "feDropShadow") {
                steps.push_back(std::move(step));
                continue;
            }
            auto const attribute = [&](std::string_view name, std::string_view otherwise) { return step.attribute(name).empty() ? std::string(otherwise) : std::string(step.attribute(name)); };
            // The nearest element before this step, past any text between them, since a shadow
            // without "in" works on the result of the step before.
            auto const before = std::ranges::find_if(steps.rbegin(), steps.rend(), [](svg::Node const& one) { return !one.name.empty(); });
            // The count of steps grows with each shadow, which keeps the names of two shadows in
            // one filter apart.
            auto const number = std::to_string(steps.size()), shape = "shape" + number, shadow = "shadow" + number;
            if (before != steps.rend() && before->attribute("result").empty())
                before->set("result", shape);
            // Copied before the steps below are added, which may move what before points to.
            auto const in = attribute("in", before == steps.rend() ? "SourceGraphic" : before->attribute("result"));
            svg::Node flood { "feFlood" };
            for (std::string_view const name : { "class", "flood-color", "flood-opacity", "style" })
                if (!step.attribute(name).empty())
                    flood.set(name, std::string(step.attribute(name)));
            // Blur the shape, shift it, cut a flood of colour to that form, then lay the shape
            // over it. Steps without "in" take the result of the one before. The last step keeps
            // the result name of the old one, so later steps still find it.
            steps.push_back({ "feGaussianBlur", {}, { { "in", in }, { "stdDeviation", attribute("stdDeviation", "2") } } });
            steps.push_back({ "feOffset", {}, { { "dx", attribute("dx", "2") }, { "dy", attribute("dy", "2") }, { "result", shadow } } });
            steps.push_back(std::move(flood));
            steps.push_back({ "feComposite", {}, { { "in2", shadow }, { "operator", "in" }, { "result", shadow } } });
            steps.push_back({ "feMerge", {}, { { "result", attribute("result", shadow) } }, { { "feMergeNode", {}, { { "in", shadow } } }, { "feMergeNode", {}, { { "in", in } } } } });
        }
        filter.children = std::move(steps);
    }

    static void learn_names(Styles const& styles, Around& around)
    {
        constexpr std::string_view mark = "--";
        auto const first = styles.lower_bound(mark);
        if (first == styles.end() || !first->first.starts_with(mark))
            return;
        auto names = std::make_shared<Styles>(*around.names);
        for (auto name = first; name != styles.end() && name->first.starts_with(mark); ++name)
            (*names)[name->first] = resolved(name->second, *around.names);
        around.names = std::move(names);
    }

    // Added at the end, where it counts more than an earlier declaration of the same name in this
    // attribute.
    static void set_style(svg::Node& node, std::string_view name, std::string_view value)
    {
        auto const before = std::string(node.attribute("style"));
        node.set("style", before + (before.empty() ? "" : ";") + std::string(name) + ":" + std::string(value));
    }

    // The root of the factor by which areas grow: scale(2 8) gives 4, and a rotation gives 1.
    static double scale_of(std::string_view transform)
    {
        auto const [sx, kx, ky, sy, tx, ty] = transform_of(transform);
        return std::sqrt(std::abs(sx * sy - kx * ky));
    }

    // Moves the origin to 0, transforms and moves back, all in one matrix. scale(2) about (10, 10)
    // becomes a scale of 2 with a shift of (-10, -10), which leaves that point in place.
    void turn_about_its_origin(svg::Node& node, Styles const& styles) const
    {
        auto const origin = words_of(value_of(styles, "transform-origin"));
        auto const transform = std::string(value_of(styles, "transform"));
        if (origin.empty() || transform.empty() || transform == "none")
            return;
        auto const box = value_of(styles, "transform-box") == "fill-box" ? box_of(node) : Box { {}, page_ };
        // A place along one side of the box: "50%" of a box that starts at 20 and is 40 long is
        // 40. A length that length_in_units can't tell counts as the start.
        auto const along = [](std::string_view place, double start, double length) {
            if (place.ends_with('%'))
                return start + length * read_decimal(place.substr(0, place.size() - 1)).value_or(0) / 100;
            return place == "left" || place == "top" ? start : place == "right" || place == "bottom" ? start + length
                : place == "center"                                                                  ? start + length / 2
                                                                                                     : start + length_in_units(place).value_or(0);
        };
        auto const x = along(origin[0], box.at.x, box.size.width), y = along(origin.size() > 1 ? origin[1] : "center", box.at.y, box.size.height);
        auto const matrix = written(combined(combined({ .tx = x, .ty = y }, transform_of(transform)), { .tx = -x, .ty = -y }));
        node.set("transform", matrix); // which would count more than the style
        set_style(node, "transform", matrix);
        // The matrix holds the origin already, so a browser that knows of origins mustn't apply it
        // again. The name carries a whole declaration in front, so one call writes two.
        if (renderer_ == Renderer::Browser) // which may know of origins, or not
            set_style(node, "transform-origin:0 0;transform-box", "view-box");
    }

    struct Box {
        Point at;
        Size size;
    };

    // Of simple shapes, which are those that programs turn so.
    static Box box_of(svg::Node const& node)
    {
        auto const number = [&](std::string_view name) { return length_in_units(node.attribute(name)).value_or(0); };
        if (node.name != "circle" && node.name != "ellipse")
            return { { number("x"), number("y") }, { number("width"), number("height") } };
        // A circle has r and an ellipse has rx and ry, so the sums fit both. A circle at 50 with a
        // radius of 10 spans 40 to 60.
        Size const radius { number("rx") + number("r"), number("ry") + number("r") };
        return { { number("cx") - radius.width, number("cy") - radius.height }, { 2 * radius.width, 2 * radius.height } };
    }

    void rewrite_picture(svg::Node& image) const
    {
        constexpr int quality = 95;
        for (auto& [name, value] : image.attributes) {
            auto const is_turned = renderer_ == Renderer::Librsvg && value.starts_with(photograph) && lies_on_its_side(value);
            // The ending matches href and xlink:href alike.
            if (!name.ends_with("href") || !(is_turned || value.starts_with(webp)))
                continue;
            auto const pixels = is_turned ? read_upright_pixels(file_in(value)) : read_pixels(file_in(value));
            auto const file = !pixels ? fail("") : is_turned ? write_jpeg(*pixels, quality)
                                                             : write_png(*pixels, Packing::Quick);
            // If reading or writing failed, the link stays as it was.
            if (file)
                value = (is_turned ? "data:image/jpeg;base64," : "data:image/png;base64,") + encode_base64(*file);
        }
    }

    // Where words begin at a height of their own, the first of them go down, and the others follow.
    static void lower_words(svg::Node& text, std::string_view baseline)
    {
        // A baseline that isn't in the table, or an empty one, leaves the words where they are.
        auto const known = std::ranges::find(baselines, baseline, &Baseline::name);
        if (known != std::end(baselines))
            lower(text, shortest_decimal(known->below) + "em", true);
    }

    // begins says that the next words start at a height of their own. Only they need a dy, as the
    // letters after them go on at that height; a child with its own y starts anew. The result
    // tells the caller whether such words are still to come.
    static bool lower(svg::Node& node, std::string const& below, bool begins)
    {
        for (auto& child : node.children) {
            if (!child.name.empty())
                begins = lower(child, below, begins || !child.attribute("y").empty());
            else if (begins && !trim(child.text).empty()) {
                // An element that has a dy keeps it, and a new span carries the shift.
                if (node.attribute("dy").empty())
                    node.set("dy", below);
                else
                    child = { "tspan", {}, { { "dy", below } }, { std::move(child) } };
                begins = false;
            }
        }
        return begins;
    }

    StyleSheets sheets_;
    Renderer renderer_;
    Size page_;
    std::vector<svg::Node const*> path_;
};

}

// Drawings that were made from a PDF have a place for each letter.
static bool places_letters(std::string_view svg)
{
    constexpr std::size_t enough = 60;
    for (std::string_view const name : { " x=", " dx=", " y=", " dy=" }) {
        for (auto at = svg.find(name); at != svg.npos; at = svg.find(name, at + 1)) {
            // The quotation mark is skipped too, and a separator between two values is what
            // counts: "10 20" has one, "10" doesn't. The blank in each name keeps out "rx=" and
            // "cx=".
            auto const value = svg.substr(std::min(at + name.size() + 1, svg.size()), enough);
            if (trim(value.substr(0, value.find_first_of("\"'"))).find_first_of(", ") != value.npos)
                return true;
        }
    }
    return false;
}

// White space beside a tag, or more than one space.
static bool has_words_in_pieces(std::string_view svg)
{
    constexpr std::string_view begin = "<text", end = "</text";
    for (auto at = svg.find(begin); at != svg.npos; at = svg.find(begin, at + 1)) {
        // Without an end tag the count is larger than what is left, and substr takes the rest.
        auto const text = svg.substr(at, svg.find(end, at) - at);
        auto const words = text.substr(std::min(text.find('>'), text.size()));
        for (std::string_view const sign : { "> ", " <", "\n", "\r", "\t", "<title", "<desc" })
            if (words.contains(sign))
                return true;
    }
    return false;
}

static bool holds_turned_photograph(std::string_view svg)
{
    for (auto at = svg.find(photograph); at != svg.npos; at = svg.find(photograph, at + 1))
        if (lies_on_its_side(svg.substr(at)))
            return true;
    return false;
}

static bool has_any(std::string_view svg, std::span<std::string_view const> signs)
{
    return std::ranges::any_of(signs, [&](std::string_view sign) { return svg.contains(sign); });
}

bool is_readable(std::string_view svg)
{
    constexpr std::string_view signs[] = { "var(", "light-dark(", "transform-origin", "non-scaling-stroke", webp };
    return !has_any(svg, signs);
}

bool is_plain(std::string_view svg)
{
    // These are pieces of text, not parsed names: "-baseline" finds dominant-baseline and
    // alignment-baseline alike, and "rotate=" finds the attribute but not a rotate() in a
    // transform.
    constexpr std::string_view signs[] = { "-baseline", "textPath", "textLength", "@font-face", "rotate=", "<switch", "<animate", "<set ", "feDropShadow" };
    // The photographs come last, since they have to be decoded, while the other checks only search
    // the text.
    return is_readable(svg) && !has_any(svg, signs) && !places_letters(svg) && !has_words_in_pieces(svg) && !holds_turned_photograph(svg);
}

// The constructor does all the work, so the Plainer is needed no longer than this line.
void make_plain(svg::Node& root) { Plainer { root, Renderer::Librsvg }; }
void make_readable(svg::Node& root) { Plainer { root, Renderer::Browser }; }

static bool has_uneven_words(svg::Node const& node, Transform const& around)
{
    Styles styles(node.attributes.begin(), node.attributes.end());
    add_declarations(node.attribute("style"), styles);
    auto const transform = combined(around, transform_of(value_of(styles, "transform")));
    if (node.name == "text") {
        constexpr double unseen = 0.005;
        // The two unit vectors must come out equally long and at right angles, within half a
        // percent. scale(2 1) gives lengths of 2 and 1 and is uneven; a rotation gives 1 and 1
        // with a slant of 0.
        auto const [sx, kx, ky, sy, tx, ty] = transform;
        auto const across = std::hypot(sx, ky), down = std::hypot(kx, sy), slant = sx * kx + ky * sy;
        return std::abs(across - down) > unseen * down || std::abs(slant) > unseen * across * down;
    }
    return std::ranges::any_of(node.children, [&](svg::Node const& child) { return has_uneven_words(child, transform); });
}

bool has_uneven_words(std::string_view svg)
{
    // Shifts and rotations leave letters in shape, so a drawing with none of these signs needn't
    // be parsed. One that can't be parsed counts as even.
    if (!svg.contains("scale(") && !svg.contains("matrix(") && !svg.contains("skew"))
        return false;
    auto const root = svg::read(svg);
    return root && has_uneven_words(*root, {});
}

}
