/*
 * Sets texts letter by letter, or spreads them to a wanted length, by widths that the caller's
 * measure finds. A first walk through the drawing gathers the words to be measured into a second
 * drawing, for which measure is called once. A later walk takes the widths by number and changes
 * the tree, so both must meet the same texts, pieces and words in the same order. Where letters
 * are set singly, a pen goes through the pieces of the text and finds a place for each letter,
 * which then becomes a text of its own with a matrix.
 */
#include "base/drawing/words.hpp"

#include "base/directions.hpp"
#include "base/drawing/path.hpp"
#include "base/drawing/styles.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numbers>
#include <optional>
#include <set>
#include <string_view>
#include <utility>

namespace folvane::drawing {

namespace {

constexpr std::string_view places[] = { "x", "y", "dx", "dy", "rotate" };
// text_like leaves these out of the style: the pen has worked the places into each letter, and an
// id must not be repeated on every one.
constexpr std::string_view about_places[] = { "x", "y", "dx", "dy", "rotate", "id", "class", "transform", "text-anchor", "textLength", "lengthAdjust", "startOffset", "href", "xlink:href" };
constexpr std::string_view of_the_whole[] = { "clip-path", "filter", "mask", "opacity" }; // said once for all letters of a text

using Path = std::vector<svg::Node const*>; // the outermost first

// ---- What stands in a text ----

struct Piece { // words of one look
    Path path; // from the text down to the span that holds them
    std::vector<Styles> styles; // of each of these
    std::string words;
};

// Letters that join, as Arabic ones do, stay together.
std::vector<std::string> letters_of(Piece const& piece)
{
    // An odd level runs from right to left. One such part keeps the whole piece together, which
    // then counts as a single letter and takes one place from a list.
    auto const runs_from_right = std::ranges::any_of(parts_by_direction(Utf16Text(piece.words), false), [](PartByDirection const& part) { return part.level % 2 == 1; });
    if (runs_from_right)
        return { piece.words };
    auto const letters = graphemes_of(piece.words);
    return { letters.begin(), letters.end() };
}

// ---- What is done with it ----

enum class Setting {
    AsItIs,
    Spread,
    LetterByLetter,
};

// x="10 20" counts but x="10" doesn't, as one number only says where the text begins. A single
// angle is enough if it isn't zero, since it turns each letter by itself.
bool has_places_for_letters(svg::Node const& node)
{
    return node.name == "textPath" || std::ranges::any_of(numbers_in(node.attribute("rotate")), [](double angle) { return angle != 0; })
        || std::ranges::any_of(places, [&](std::string_view name) { return numbers_in(node.attribute(name)).size() > 1; })
        || std::ranges::any_of(node.children, has_places_for_letters);
}

bool has_places(svg::Node const& node)
{
    return std::ranges::any_of(places, [&](std::string_view name) { return !node.attribute(name).empty(); }) || std::ranges::any_of(node.children, has_places);
}

Setting setting_of(svg::Node const& text)
{
    if (has_places_for_letters(text))
        return Setting::LetterByLetter;
    // A child with a place of its own would start anew there, while spread adds up all pieces as
    // one line.
    auto const can_be_spread = length_in_units(text.attribute("textLength")) && std::ranges::none_of(text.children, has_places);
    return can_be_spread ? Setting::Spread : Setting::AsItIs;
}

void declare(std::string& style, std::string_view name, std::string_view value) { style.append(name).append(":").append(value).append(";"); }

// A text for itself that looks like this piece. All that style sheets say of it is written down, as they may name the
// elements that it stood in.
svg::Node text_like(Piece const& piece, std::string words)
{
    svg::Node node { "", std::move(words) };
    // Built from the words outwards, so the last turn wraps everything in the text element. A
    // textPath on the way becomes a tspan.
    for (auto level = piece.path.size(); level-- > 0;) {
        svg::Node outer { level == 0 ? "text" : "tspan" };
        std::string style;
        for (auto const& [name, value] : piece.styles[level]) {
            if (name.starts_with("xml:"))
                outer.set(name, value);
            if (name.contains(':') || std::ranges::count(about_places, name))
                continue;
            // The group around the letters carries these. With an opacity of 0.5 said on both,
            // only 0.25 of each letter would be left.
            auto const is_said_before = level == 0 && std::ranges::count(of_the_whole, name);
            declare(style, name, !is_said_before ? std::string_view(value) : name == "opacity" ? "1"
                                                                                               : "none");
        }
        // The pen moves letters for their anchor itself; "middle" here would shift each of them
        // once more.
        outer.set("style", style + "text-anchor:start");
        outer.children.push_back(std::move(node));
        node = std::move(outer);
    }
    node.set("xml:space", "preserve");
    return node;
}

// ---- How wide letters are ----

// Only ink can be measured, so each letter stands between two bars, to which no typeface moves it closer.
constexpr std::string_view post = "|";

using Widths = std::map<std::string, double>; // "" is first: what stands around each letter

// The set holds each word once and in a fixed order, with "" in front: the letters of "hello" give
// "", "e", "h", "l" and "o". Asking and taking both go through it, so their numbers agree.
std::set<std::string> measured_words(Piece const& piece, Setting setting)
{
    std::set<std::string> words { "" };
    if (setting == Setting::Spread)
        words.insert(piece.words);
    else
        std::ranges::copy(letters_of(piece), std::inserter(words, words.end()));
    return words;
}

// ---- Where letters stand ----

struct Letter {
    // Points into the pieces of letters_of_text, which must outlive the letter.
    Piece const* piece;
    std::string text;
    double width;
    svg::Node const* track; // along which it is set, or none
    Point at; // along the track, and below it
    double ems_below; // which only librsvg can measure
    double angle;
};

class Pen {
public:
    // Pieces must come in the order of the text, as the place and the counts of letters carry on
    // from one to the next.
    void set(Piece const& piece, std::map<svg::Node const*, double> const& starts, Widths const& widths)
    {
        for (auto const* node : piece.path)
            enter(*node);
        for (auto const& letter : letters_of(piece)) {
            auto const on_path = std::ranges::find(piece.path, "textPath", &svg::Node::name);
            auto const* track = on_path == piece.path.end() ? nullptr : *on_path;
            auto const start = track ? starts.at(track) : 0;
            auto const x = given(piece, "x"), y = given(piece, "y");
            // A new stretch begins with this letter, so the one before is moved for its anchor
            // first, while it still ends with its own last letter.
            if (x || (y && !track) || track != track_)
                end_stretch();
            if (track != track_)
                at_ = { start, 0 };
            track_ = track;
            // On a track, x counts from the start offset and y is passed over, though dy still
            // moves the letter off the line.
            at_ = { x ? start + *x : at_.x, y && !track ? *y : at_.y };
            at_.x += given(piece, "dx").value_or(0);
            at_.y += given(piece, "dy").value_or(0);
            letters_.push_back({ &piece, letter, widths.at(letter), track, at_, ems_below_, given(piece, "rotate").value_or(0) });
            at_.x += letters_.back().width;
            // Counted in each element around the letter, and only after its places were looked up,
            // so that the first letter has number 0 in the text as well as in its span.
            for (auto const* node : piece.path)
                ++letters_in_[node];
        }
    }

    std::vector<Letter> letters()
    {
        end_stretch();
        return std::move(letters_);
    }

private:
    void enter(svg::Node const& node)
    {
        // An element is entered again with each of its pieces, but its dy may count only once. Two
        // spans with a dy of 1em and 1.2em stand 1 and then 2.2 ems below.
        auto const is_new = letters_in_.try_emplace(&node).second;
        if (is_new && !node.attribute("y").empty())
            ems_below_ = 0;
        auto const numbers = numbers_in(node.attribute("dy"));
        if (is_new && !numbers.empty() && node.attribute("dy").ends_with("em"))
            ems_below_ += numbers.front();
    }

    // The innermost element that has a place for its letter of this number.
    std::optional<double> given(Piece const& piece, std::string_view name)
    {
        for (auto node = piece.path.rbegin(); node != piece.path.rend(); ++node) {
            // Numbers are parsed once for each element and name. A list that ends in "em" stays
            // empty, so that 1.2em isn't taken for 1.2 units; enter adds up those of dy.
            auto const [list, is_new] = lists_.try_emplace({ *node, name });
            if (is_new && !(*node)->attribute(name).ends_with("em"))
                list->second = numbers_in((*node)->attribute(name));
            auto const index = letters_in_[*node];
            if (index < list->second.size())
                return list->second[index];
            // The last angle holds for all letters after it: rotate="0 30" turns those of "abc" by
            // 0, 30 and 30.
            if (name == "rotate" && !list->second.empty())
                return list->second.back();
        }
        return std::nullopt;
    }

    // Words between two given places are centred on the first, or end there, all together, as is said where they begin.
    void end_stretch()
    {
        if (stretch_ < letters_.size()) {
            auto const anchor = letters_[stretch_].piece->path.back()->attribute("text-anchor");
            auto const before = anchor == "middle" ? 0.5 : anchor == "end" ? 1
                                                                           : 0; // the share that stands before its place
            // A stretch that begins at 100 and is 40 wide moves back by 20, to 80, for "middle",
            // and by 40, to 60, for "end".
            auto const shift = before * (letters_.back().at.x + letters_.back().width - letters_[stretch_].at.x);
            for (; stretch_ < letters_.size(); ++stretch_)
                letters_[stretch_].at.x -= shift;
        }
    }

    Point at_;
    double ems_below_ = 0;
    svg::Node const* track_ = nullptr;
    std::vector<Letter> letters_;
    std::size_t stretch_ = 0; // the first letter of the last one
    std::map<svg::Node const*, std::size_t> letters_in_;
    std::map<std::pair<svg::Node const*, std::string_view>, std::vector<double>> lists_;
};

Transform turned(double degrees)
{
    auto const angle = degrees * std::numbers::pi / 180;
    return { .sx = std::cos(angle), .kx = -std::sin(angle), .ky = std::sin(angle), .sy = std::cos(angle) };
}

class LetterPlacer {
public:
    LetterPlacer(svg::Node& root, Measure const& measure)
        : sheets_(root)
    {
        svg::Node const span { "tspan" };
        of_any_span_ = sheets_.styles_of(Path { &span });
        auto const texts = texts_to_measure(root);
        if (asked_ == 0)
            return;
        // There must be a width for each id from "w0" on, in that order, as next_widths takes them
        // by their index.
        widths_ = measure(svg::write(texts), asked_);
        // A text may name a path that comes after it, so the whole drawing is searched before the
        // first letter is placed.
        find_tracks(root);
        place(root);
    }

private:
    // The drawing with nothing in it but its style sheets and these texts.
    svg::Node texts_to_measure(svg::Node const& node)
    {
        around_.push_back(&node);
        // The elements around a text come along with their attributes, since it may inherit its
        // typeface and size from them.
        svg::Node copy { node.name, {}, node.attributes };
        for (auto const& child : node.children) {
            if (child.name == "text")
                add_texts_to_measure(child, copy.children);
            else if (child.name == "style")
                copy.children.push_back(child);
            else if (auto inner = texts_to_measure(child); !inner.children.empty())
                copy.children.push_back(std::move(inner));
        }
        around_.pop_back();
        return copy;
    }

    void add_texts_to_measure(svg::Node const& text, std::vector<svg::Node>& texts)
    {
        auto const setting = setting_of(text);
        for (auto const& piece : setting == Setting::AsItIs ? std::vector<Piece> {} : pieces_of(text)) {
            for (auto const& words : measured_words(piece, setting)) {
                texts.push_back(text_like(piece, std::string(post) + words + std::string(post)));
                texts.back().set("id", "w" + std::to_string(asked_++));
            }
        }
    }

    std::vector<Piece> pieces_of(svg::Node const& text)
    {
        std::vector<Piece> pieces;
        collect_pieces(text, { {}, {}, {} }, pieces);
        return pieces;
    }

    void collect_pieces(svg::Node const& node, Piece piece, std::vector<Piece>& pieces)
    {
        around_.push_back(&node);
        piece.path.push_back(&node);
        piece.styles.push_back(sheets_.styles_of(around_));
        // Rules for tspan would reach it then. What the textPath doesn't say itself is therefore
        // inherited, and what it does say stays.
        if (node.name == "textPath") // which becomes a span
            for (auto const& [name, value] : of_any_span_)
                piece.styles.back().try_emplace(name, "inherit");
        for (auto const& child : node.children) {
            if (!child.name.empty())
                collect_pieces(child, piece, pieces);
            else if (!child.text.empty())
                pieces.push_back({ piece.path, piece.styles, child.text });
        }
        around_.pop_back();
    }

    Widths next_widths(Piece const& piece, Setting setting)
    {
        Widths widths;
        for (auto const& words : measured_words(piece, setting)) {
            // If "||" is 4 wide and "|W|" is 13, W is 9. The width of "" is found first, so it is
            // there for the others.
            auto const width = widths_[taken_++];
            widths[words] = words.empty() ? width : width - widths[""];
        }
        return widths;
    }

    void find_tracks(svg::Node const& node)
    {
        if (node.name == "path")
            tracks_.try_emplace(std::string(node.attribute("id")), Line { std::string(node.attribute("d")), transform_of(node.attribute("transform")) });
        std::ranges::for_each(node.children, [&](svg::Node const& child) { find_tracks(child); });
    }

    void place(svg::Node& node)
    {
        around_.push_back(&node);
        std::vector<svg::Node> children;
        for (auto& child : node.children) {
            auto const setting = child.name == "text" ? setting_of(child) : Setting::AsItIs;
            if (setting == Setting::LetterByLetter)
                place_letters_of(child, children);
            else {
                setting == Setting::Spread ? spread(child) : place(child);
                children.push_back(std::move(child));
            }
        }
        node.children = std::move(children);
        around_.pop_back();
    }

    // The letters stay together in a group, which is for the drawing what the text was: others show it again, and it is clipped
    // and faded as one. Where only shapes may stand there is none.
    void place_letters_of(svg::Node const& text, std::vector<svg::Node>& siblings)
    {
        around_.push_back(&text);
        auto const styles = sheets_.styles_of(around_);
        // Taken off before pieces are collected, as collect_pieces adds the text to the path
        // itself and expects the path to end with its parent.
        around_.pop_back();
        auto const given = styles.find("transform");
        auto const transform = given == styles.end() ? Transform {} : transform_of(given->second);
        if (around_.back()->name == "clipPath") {
            std::ranges::move(letters_of_text(text, transform), std::back_inserter(siblings));
            return;
        }

        svg::Node group { "g" };
        if (auto const id = text.attribute("id"); !id.empty())
            group.set("id", std::string(id));
        std::string style;
        around_.push_back(&group);
        for (auto const& [name, value] : sheets_.styles_of(around_)) // meant for other groups, or for the text itself
            if (name != "id")
                declare(style, name, "inherit");
        around_.pop_back();
        for (auto const name : of_the_whole)
            if (auto const own = styles.find(name); own != styles.end())
                declare(style, name, own->second);
        // Written as a style too, because a transform from a sheet would count more than the
        // attribute.
        if (given != styles.end()) {
            group.set("transform", written(transform));
            declare(style, "transform", written(transform));
        }
        if (!style.empty())
            group.set("style", std::move(style));
        // The group has the transform already, so it isn't passed on; in a clipPath there is no
        // group, and each letter gets it.
        group.children = letters_of_text(text, {});
        siblings.push_back(std::move(group));
    }

    void spread(svg::Node& text)
    {
        double width = 0;
        std::size_t letters = 0;
        for (auto const& piece : pieces_of(text)) {
            // The widths of all pieces are taken before the function can return. Otherwise the
            // next text would get those left over from this one.
            width += next_widths(piece, Setting::Spread).at(piece.words);
            letters += graphemes_of(piece.words).size();
        }
        auto const wanted = length_in_units(text.attribute("textLength")).value_or(0);
        if (width <= 0 || wanted <= 0 || letters < 2)
            return;
        // With a width of 80 and a wanted 120, scaling gives a share of 1.5; for x at 10, tx is
        // -5, so that 10 stays at 10. Spacing leaves the letters as they are: five of them have
        // four gaps, and each gets 40 / 4 = 10px more.
        if (text.attribute("lengthAdjust") == "spacingAndGlyphs") {
            auto const x = length_in_units(text.attribute("x")).value_or(0), share = wanted / width;
            text.set("transform", written(combined(transform_of(text.attribute("transform")), { .sx = share, .tx = x - share * x })));
        } else
            text.set("style", std::string(text.attribute("style")) + ";letter-spacing:" + shortest_decimal((wanted - width) / static_cast<double>(letters - 1)) + "px");
    }

    std::vector<svg::Node> letters_of_text(svg::Node const& text, Transform const& around)
    {
        auto const pieces = pieces_of(text);
        std::map<svg::Node const*, Track> tracks;
        std::map<svg::Node const*, double> starts;
        for (auto const& piece : pieces) {
            for (auto const* node : piece.path) {
                if (node->name == "textPath" && !tracks.contains(node)) {
                    auto const& track = tracks.try_emplace(node, track_of(*node)).first->second;
                    auto const offset = node->attribute("startOffset");
                    auto const numbers = numbers_in(offset);
                    // "25%" of a track that is 200 long is 50; a number without the sign is taken
                    // as it is.
                    starts[node] = numbers.empty() ? 0 : numbers.front() * (offset.ends_with('%') ? track.length() / 100 : 1);
                }
            }
        }

        // One pen for the whole text, so that a piece goes on where the last one ended.
        Pen pen;
        for (auto const& piece : pieces)
            pen.set(piece, starts, next_widths(piece, Setting::LetterByLetter));

        std::vector<svg::Node> letters;
        for (auto const& letter : pen.letters()) {
            auto place = combined(around, { .tx = letter.at.x, .ty = letter.at.y });
            if (letter.track) {
                auto const& track = tracks.at(letter.track);
                // The track is asked for its point and angle under the middle of the letter, so
                // the middle decides whether the letter is on it at all.
                auto const middle = letter.at.x + letter.width / 2;
                if (middle < 0 || middle > track.length()) // browsers leave these out too
                    continue;
                auto const [at, angle] = track.at(middle);
                // Read from the right: the letter goes back by half its width and off the line by
                // its y, is turned with the track and is then carried to the point. One that is 10
                // wide begins 5 before it.
                place = combined(combined(combined(around, { .tx = at.x, .ty = at.y }), turned(angle)), { .tx = -letter.width / 2, .ty = letter.at.y });
            }
            // Spaces are dropped only here, after the pen has moved on by their width.
            if (trim(letter.text).empty())
                continue;
            letters.push_back(text_like(*letter.piece, letter.text));
            auto const matrix = written(combined(place, turned(letter.angle)));
            letters.back().set("transform", matrix);
            letters.back().set("style", std::string(letters.back().attribute("style")) + ";transform:" + matrix);
            // The size of the type isn't known here, so the ems are left for the renderer to turn
            // into units.
            if (letter.ems_below != 0)
                letters.back().set("dy", shortest_decimal(letter.ems_below) + "em");
        }
        return letters;
    }

    Track track_of(svg::Node const& words) const
    {
        auto link = trim(words.attribute("xlink:href"));
        link = link.empty() ? trim(words.attribute("href")) : link;
        // "#a" is looked up as "a", and the min keeps substr within an empty link. An id that
        // isn't found gives a track with an empty path.
        auto const found = tracks_.find(link.substr(std::min<std::size_t>(link.size(), 1)));
        return found == tracks_.end() ? Track("") : Track(found->second.path, found->second.transform);
    }

    StyleSheets sheets_;
    Styles of_any_span_;
    Path around_; // the element that is looked at
    // asked_ numbers the words in the first walk, and taken_ runs through the same numbers in the
    // second.
    std::size_t asked_ = 0, taken_ = 0;
    std::vector<double> widths_;
    struct Line {
        std::string path;
        Transform transform;
    };
    std::map<std::string, Line, std::less<>> tracks_; // by their ids
};

}

// The constructor does all the work, so the object can go at the end of the statement.
void place_letters(svg::Node& root, Measure const& measure) { LetterPlacer { root, measure }; }

}
