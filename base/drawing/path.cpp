/*
 * Reads the small languages inside SVG attributes: lists of numbers, lengths, transforms and path
 * data. A Scanner walks over the text and hands out numbers, flags and letters; lines_of_path
 * turns them into points, with curves and arcs cut into short straight pieces. Track puts those
 * points through a transform and notes how far along each piece ends, so that at can search for a
 * distance later. Text that can't be read isn't reported as an error: it ends a list, counts as
 * zero in a path, or gives no length.
 */
#include "base/drawing/path.hpp"

#include "base/number.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <numbers>

namespace folvane::drawing {

namespace {

constexpr double degree = std::numbers::pi / 180;

// Numbers may follow each other without anything between them, as in "1-2.5.5".
class Scanner {
public:
    explicit Scanner(std::string_view text)
        : rest_(text)
    {
    }

    // When no number is there, only separators are used up, so a caller may try something else.
    // "1-2.5.5" gives 1, then -2.5, then .5, since from_chars stops at a sign or point that can't
    // belong.
    std::optional<double> number()
    {
        skip_separators();
        // from_chars takes a minus but no plus, so a leading plus is passed over here.
        auto const text = rest_.substr(rest_.starts_with('+') ? 1 : 0);
        double value = 0;
        auto const [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
        if (error != std::errc() || !std::isfinite(value))
            return std::nullopt;
        rest_.remove_prefix(static_cast<std::size_t>(end - rest_.data()));
        return value;
    }

    double number_or_zero() { return number().value_or(0); }

    bool flag() // one digit, perhaps with the next number right behind it
    {
        skip_separators();
        auto const is_set = rest_.starts_with('1');
        // Whatever stands here is used up, even if it is neither 0 nor 1. In "0110" two flags take
        // 0 and 1, and the next number is 10.
        rest_.remove_prefix(rest_.empty() ? 0 : 1);
        return is_set;
    }

    std::optional<char> letter()
    {
        skip_separators();
        if (rest_.empty() || !std::isalpha(static_cast<unsigned char>(rest_.front())))
            return std::nullopt;
        auto const found = rest_.front();
        rest_.remove_prefix(1);
        return found;
    }

    bool is_at_number()
    {
        skip_separators();
        return !rest_.empty() && std::string_view("+-.0123456789").contains(rest_.front());
    }

private:
    void skip_separators() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t\r\n,"), rest_.size())); }

    std::string_view rest_;
};

Point operator+(Point a, Point b) { return { a.x + b.x, a.y + b.y }; }
Point operator-(Point a, Point b) { return { a.x - b.x, a.y - b.y }; }
Point operator*(double factor, Point a) { return { factor * a.x, factor * a.y }; }

constexpr int pieces_of_a_curve = 24; // no letter is so long that it would show

using Points = std::vector<Point>;

// Bernstein's formula for a cubic curve from a to d. The line must hold a already, so the pieces
// start at 1; the last has t = 1 and lands on d.
void add_curve(Points& line, Point a, Point b, Point c, Point d)
{
    for (int piece = 1; piece <= pieces_of_a_curve; ++piece) {
        auto const t = double(piece) / pieces_of_a_curve, u = 1 - t;
        line.push_back(u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d);
    }
}

// From its two ends to its centre, as the specification of SVG works it out.
void add_arc(Points& line, Point from, Size radius, double turn, bool is_large, bool is_clockwise, Point to)
{
    auto const cosine = std::cos(turn * degree), sine = std::sin(turn * degree);
    auto const half = 0.5 * (from - to);
    Point const mid { cosine * half.x + sine * half.y, -sine * half.x + cosine * half.y };
    auto rx = std::abs(radius.width), ry = std::abs(radius.height);
    // SVG draws an ellipse without width or height as a straight line. Equal ends would make off
    // zero, by which the code below divides.
    if (rx == 0 || ry == 0 || from == to)
        return line.push_back(to);
    // Radii too small to reach both ends grow together until they just do. Ends 10 apart with a
    // radius of 2 give a reach of 2.5, and so a radius of 5.
    if (auto const reach = std::hypot(mid.x / rx, mid.y / ry); reach > 1)
        rx *= reach, ry *= reach;
    auto const off = rx * rx * mid.y * mid.y + ry * ry * mid.x * mid.x;
    auto const distance = (is_large == is_clockwise ? -1 : 1) * std::sqrt(std::max(0.0, rx * rx * ry * ry / off - 1));
    Point const centre { distance * rx * mid.y / ry, -distance * ry * mid.x / rx };
    auto const start = std::atan2((mid.y - centre.y) / ry, (mid.x - centre.x) / rx);
    auto sweep = std::atan2((-mid.y - centre.y) / ry, (-mid.x - centre.x) / rx) - start;
    // The difference of two angles may run the wrong way round. For a clockwise arc, -90 degrees
    // becomes 270, which ends at the same point.
    if (is_clockwise != (sweep > 0))
        sweep += (is_clockwise ? 2 : -2) * std::numbers::pi;
    auto const middle = 0.5 * (from + to) + Point { cosine * centre.x - sine * centre.y, sine * centre.x + cosine * centre.y };
    for (int piece = 1; piece <= 2 * pieces_of_a_curve; ++piece) {
        auto const angle = start + sweep * piece / (2 * pieces_of_a_curve);
        Point const round { rx * std::cos(angle), ry * std::sin(angle) };
        line.push_back(middle + Point { cosine * round.x - sine * round.y, sine * round.x + cosine * round.y });
    }
}

std::vector<Points> lines_of_path(std::string_view data)
{
    std::vector<Points> lines;
    Scanner scanner(data);
    Point at, control; // the last control point, which smooth curves reflect
    for (auto letter = scanner.letter(); letter;) {
        auto const is_relative = std::islower(static_cast<unsigned char>(*letter));
        auto const command = static_cast<char>(std::toupper(static_cast<unsigned char>(*letter)));
        auto const origin = is_relative ? at : Point {};
        // With a small letter, every point of one command counts from where that command began,
        // not from the point read before it.
        auto const point = [&] {
            auto const x = scanner.number_or_zero();
            return origin + Point { x, scanner.number_or_zero() };
        };
        if (command == 'M' || lines.empty())
            lines.push_back({ at });
        auto& line = lines.back();
        auto const start = at;
        auto const reflected = start + (start - control);
        if (command == 'M')
            line = { point() };
        else if (command == 'L')
            line.push_back(point());
        else if (command == 'H')
            line.push_back({ origin.x + scanner.number_or_zero(), at.y });
        else if (command == 'V')
            line.push_back({ at.x, origin.y + scanner.number_or_zero() });
        else if (command == 'C' || command == 'S') {
            auto const first = command == 'C' ? point() : reflected;
            control = point();
            add_curve(line, start, first, control, point());
        } else if (command == 'Q' || command == 'T') {
            control = command == 'Q' ? point() : reflected;
            auto const end = point();
            // A quadratic curve as a cubic one: each inner point lies two thirds of the way from
            // an end to the control point. Ends 0 and 6 with control 3 give 2 and 4.
            add_curve(line, start, start + 2.0 / 3 * (control - start), end + 2.0 / 3 * (control - end), end);
        } else if (command == 'A') {
            auto const rx = scanner.number_or_zero(), ry = scanner.number_or_zero(), turn = scanner.number_or_zero();
            auto const is_large = scanner.flag(), is_clockwise = scanner.flag();
            add_arc(line, start, { rx, ry }, turn, is_large, is_clockwise, point());
        } else if (command == 'Z')
            line.push_back(line.front());
        else
            break;
        at = line.back();
        // With the control point on the current point, reflected comes out as start itself in the
        // next round.
        if (!std::string_view("CSQT").contains(command))
            control = at;
        // Numbers without a new letter repeat the command, except after Z, which takes none. "M0 0
        // 10 0 10 10" is one move and two lines.
        if (command == 'Z' || !scanner.is_at_number())
            letter = scanner.letter();
        else if (command == 'M') // more points are lines
            letter = is_relative ? 'l' : 'L';
    }
    return lines;
}

}

std::vector<double> numbers_in(std::string_view list)
{
    std::vector<double> numbers;
    Scanner scanner(list);
    for (auto number = scanner.number(); number; number = scanner.number())
        numbers.push_back(*number);
    return numbers;
}

// "12pt" gives 12 * 96 / 72 = 16. "50%" and "2em" give none, as do an empty text and "1-2", which
// holds two numbers.
std::optional<double> length_in_units(std::string_view length)
{
    struct Unit {
        std::string_view name;
        double units;
    };
    constexpr Unit known[] = { { "", 1 }, { "px", 1 }, { "pt", 96.0 / 72 }, { "pc", 16 }, { "in", 96 }, { "mm", 96 / 25.4 }, { "cm", 96 / 2.54 } };
    length = trim(length);
    auto const end = std::min(length.find_first_not_of("+-.0123456789"), length.size());
    auto const numbers = numbers_in(length.substr(0, end));
    auto const unit = std::ranges::find(known, length.substr(end), &Unit::name);
    return numbers.size() == 1 && unit != std::end(known) ? std::optional(numbers.front() * unit->units) : std::nullopt;
}

// The inner one acts on a point first, then the outer.
Transform combined(Transform const& outer, Transform const& inner)
{
    return {
        .sx = outer.sx * inner.sx + outer.kx * inner.ky,
        .kx = outer.sx * inner.kx + outer.kx * inner.sy,
        .ky = outer.ky * inner.sx + outer.sy * inner.ky,
        .sy = outer.ky * inner.kx + outer.sy * inner.sy,
        .tx = outer.sx * inner.tx + outer.kx * inner.ty + outer.tx,
        .ty = outer.ky * inner.tx + outer.sy * inner.ty + outer.ty,
    };
}

// Each step is put inside those to its left: "translate(10 20) scale(2)" takes (1, 1) to (2, 2)
// and then to (12, 22).
Transform transform_of(std::string_view list)
{
    Transform all;
    for (auto open = list.find('('); open != list.npos; open = list.find('(')) {
        auto const close = list.find(')', open);
        auto const name = trim(list.substr(0, open)); // perhaps with a comma before it
        // The units have to go, since numbers_in stops at the first letter and would read "10px,
        // 20px" as 10 alone.
        auto given = numbers_in(replace_all(replace_all(list.substr(open + 1, close - open - 1), "px", ""), "deg", ""));
        auto const count = given.size();
        // Missing numbers become 0, so the indexes below hold however few were given. count
        // remembers how many there were, because scale(2) means 2 both ways.
        given.resize(6);
        auto const angle = given[0] * degree;
        Transform step;
        if (name.ends_with("translate"))
            step = { .tx = given[0], .ty = given[1] };
        else if (name.ends_with("scale"))
            step = { .sx = given[0], .sy = count > 1 ? given[1] : given[0] };
        else if (name.ends_with("rotate")) {
            step = { std::cos(angle), -std::sin(angle), std::sin(angle), std::cos(angle) };
            // Turning alone moves the centre, and the shift brings it back. rotate(90 10 0) sends
            // (10, 0) to (0, 10), so the shift is (10, -10).
            auto const [x, y] = applied(step, { given[1], given[2] });
            step.tx = given[1] - x, step.ty = given[2] - y;
        } else if (name.ends_with("skewX"))
            step = { .kx = std::tan(angle) };
        else if (name.ends_with("skewY"))
            step = { .ky = std::tan(angle) };
        else if (name.ends_with("matrix"))
            step = { given[0], given[2], given[1], given[3], given[4], given[5] };
        all = combined(all, step);
        // Without a closing bracket close is npos, and the whole rest goes.
        list.remove_prefix(std::min(close, list.size() - 1) + 1);
    }
    return all;
}

std::string written(Transform const& transform)
{
    auto const [sx, kx, ky, sy, tx, ty] = transform;
    std::string matrix = "matrix(";
    // SVG lists a matrix by columns, so ky comes before kx, unlike in Transform.
    for (auto const part : { sx, ky, kx, sy, tx })
        matrix += shortest_decimal(part) + ",";
    return matrix + shortest_decimal(ty) + ")";
}

Point applied(Transform const& transform, Point point)
{
    return { transform.sx * point.x + transform.kx * point.y + transform.tx, transform.ky * point.x + transform.sy * point.y + transform.ty };
}

Track::Track(std::string_view path_data, Transform const& transform)
{
    double length = 0;
    for (auto const& line : lines_of_path(path_data)) {
        for (std::size_t next = 1; next < line.size(); ++next) {
            auto const from = applied(transform, line[next - 1]), to = applied(transform, line[next]);
            auto const piece = std::hypot(to.x - from.x, to.y - from.y);
            // Steps without length are left out, because at divides by the length of a step.
            if (piece > 0)
                steps_.push_back({ from, to, length += piece });
        }
    }
}

Track::Place Track::at(double distance) const
{
    if (steps_.empty())
        return {};
    // The first step that ends at or beyond the distance. With steps that end at 10 and 14, a
    // distance of 12 lies halfway along the second: 1 - 2 / 4. Past the end the last step is
    // prolonged, and a negative distance runs backwards out of the first.
    auto step = std::ranges::lower_bound(steps_, distance, {}, &Step::end);
    step -= step == steps_.end() ? 1 : 0;
    auto const way = step->to - step->from;
    auto const share = 1 - (step->end - distance) / std::hypot(way.x, way.y);
    return { step->from + share * way, std::atan2(way.y, way.x) / degree };
}

}
