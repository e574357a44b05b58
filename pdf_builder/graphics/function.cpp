/*
 * Turns the steps of a gradient into PDF function objects. write_stops_function interpolates
 * between neighbouring steps and joins the pieces with a stitching function, for shadings that
 * hand over one number from 0 to 1. write_postscript_function has Calculator write one program
 * that takes x and y, finds the parameter, folds it back between the ends and picks the segment.
 * Both pad the steps to reach from 0 to 1 and need at least one step.
 */
#include "pdf_builder/graphics/function.hpp"

#include "pdf_builder/content.hpp"
#include "pdf_builder/serialize.hpp"

#include <cmath>

namespace folvane::pdf_builder::graphics::function {

namespace {

using chunk_container::Slot;
using gradient::PostScript;
using object::Array;
using object::Dictionary;

// With an exponent of 1 the result is C0 + x * (C1 - C0), a straight line. The offsets are not
// looked at: x has to run from 0 to 1 between the two steps, which the caller's Domain or Encode
// sees to.
object::Ref write_exponential_function(serialize::SerializeContext& context, Step const& from, Step const& to)
{
    auto ref = context.new_ref();
    Dictionary function {
        { "FunctionType", 2 },
        { "Range", unit_ranges(from.values.size()) },
        { "C0", Array(from.values.begin(), from.values.end()) },
        { "C1", Array(to.values.begin(), to.values.end()) },
        { "Domain", unit_ranges(1) },
        { "N", 1 },
    };
    context.chunks.shared(Slot::Functions).write(ref, function);
    return ref;
}

// Each step is one more choice inside a choice, and viewers follow about a hundred.
Steps thinned(Steps steps)
{
    // The caller adds a step at either end, so 97 become 99 steps and 98 nested choices. With 194
    // steps the stride is 2, and steps 0, 2, 4 up to 192 are kept.
    constexpr std::size_t most = 97;
    if (steps.size() <= most)
        return steps;
    Steps kept;
    auto stride = static_cast<float>(steps.size()) / most;
    for (float at = 0; static_cast<std::size_t>(std::lround(at)) < steps.size(); at += stride)
        kept.push_back(steps[static_cast<std::size_t>(std::lround(at))]);
    return kept;
}

// A program finds x and y on the stack, and leaves the values of that point there.
class Calculator {
public:
    explicit Calculator(PostScript const& program)
        : program_(program)
    {
    }

    // Leaves the parameter on the stack and tests it against the end of each segment in turn; the
    // next test sits in the else branch of the one before. The code is moved out at the end, so a
    // Calculator serves once.
    content::Operators written(Steps const& steps) &&
    {
        code_.write("{");
        find_parameter();
        spread();
        for (std::size_t i = 1; i < steps.size(); ++i) {
            code_.bytes() += "dup ";
            code_.write("le {", position(steps[i]));
            interpolate(steps[i - 1], steps[i]);
            code_.write("} {");
        }
        // Reached when the parameter lies beyond the last position: the last colour goes on.
        answer(steps.back());
        for (std::size_t i = 1; i < steps.size(); ++i)
            code_.write("} ifelse");
        code_.bytes() += '}';
        return std::move(code_);
    }

private:
    float position(Step const& step) const { return program_.min + (program_.max - program_.min) * step.offset; }

    void find_parameter()
    {
        if (program_.kind == PostScript::Kind::Linear)
            return code_.write("pop");
        // Leaves y - cy below x - cx, the order in which atan wants them; it answers in degrees
        // from 0 to 360. An x distance within 0.0001 of zero becomes 0.0001, so atan never gets
        // two zeros.
        code_.write("sub exch", program_.cy);
        code_.write("sub", program_.cx);
        code_.write("dup dup 0.0001 lt exch -0.0001 gt and {pop 0.0001} if atan"); // the very centre has no angle
    }

    // Brings the parameter back between the ends. Every other round of a reflected gradient runs backwards.
    void spread()
    {
        if (program_.spread_method == paint::SpreadMethod::Pad)
            return;
        // With length d = max - min, this counts the whole rounds n = floor((t - min) / d) and
        // keeps the rest. For min 10, max 30 and t 35, n is 1 and the rest 5: repeated gives 15,
        // reflected 10 + (20 - 5) = 25. The length may not be 0, which calculated() in
        // gradient.cpp rules out.
        code_.write("2 index 1 index sub dup 3 index div floor", program_.max - program_.min, program_.min);
        code_.write("exch 1 index 4 index mul sub exch cvi abs 2 mod 1 eq"); // to Ghostscript, "0 0 gt" is true
        code_.write(program_.spread_method == paint::SpreadMethod::Reflect ? "{2 index exch sub} if" : "pop");
        code_.write("add 3 1 roll pop pop");
    }

    void interpolate(Step const& from, Step const& to)
    {
        // Two steps at one place make a hard edge, and the division below would be by 0.
        if (position(from) == position(to))
            return answer(from);
        code_.write("sub", position(from));
        code_.write("sub div", position(to), position(from));
        // The fraction u lies under the values already worked out, so it is i places down when
        // value i is due. Each value becomes from + u * (to - from); the roll after the loop
        // brings u to the top to be dropped.
        for (std::size_t i = 0; i < from.values.size(); ++i) {
            code_.write("index", i);
            code_.write("exch", from.values[i]);
            code_.write("sub mul add", to.values[i], from.values[i]);
        }
        code_.write("roll pop", from.values.size() + 1, -1);
    }

    void answer(Step const& step)
    {
        code_.write("pop");
        code_.append(step.values);
    }

    PostScript const& program_;
    content::Operators code_;
};

}

Array unit_ranges(std::size_t count)
{
    Array ranges;
    for (std::size_t i = 0; i < count; ++i) {
        ranges.push_back(0);
        ranges.push_back(1);
    }
    return ranges;
}

// PDF wants both limits of x first, then both of y.
Array domain_of(PostScript const& program) { return { program.domain.left, program.domain.right, program.domain.top, program.domain.bottom }; }

object::Ref write_stops_function(serialize::SerializeContext& context, Steps steps)
{
    // A colour holds from the start to the first step and from the last step to the end. A single
    // step at 0 thus becomes two equal ones, so there are always at least two from here on.
    if (steps.front().offset != 0)
        steps.insert(steps.begin(), { 0, steps.front().values });
    if (steps.back().offset != 1)
        steps.push_back({ 1, steps.back().values });
    if (steps.size() == 2)
        return write_exponential_function(context, steps[0], steps[1]);

    auto ref = context.new_ref();
    Array functions, bounds;
    for (std::size_t i = 1; i < steps.size(); ++i) {
        functions.push_back(write_exponential_function(context, steps[i - 1], steps[i]));
        bounds.push_back(steps[i].offset);
    }
    // Bounds name only the inner borders, one fewer than the functions. Offsets 0, 0.3 and 1 give
    // two functions and the one bound 0.3.
    bounds.pop_back();
    Dictionary stitching {
        { "FunctionType", 3 },
        { "Domain", unit_ranges(1) },
        { "Range", unit_ranges(steps.front().values.size()) },
        { "Functions", functions },
        { "Bounds", bounds },
        { "Encode", unit_ranges(functions.size()) },
    };
    context.chunks.shared(Slot::Functions).write(ref, stitching);
    return ref;
}

object::Ref write_postscript_function(serialize::SerializeContext& context, PostScript const& program, Steps steps)
{
    steps = thinned(std::move(steps));
    // Added even if a step at 0 is there already: the first test then catches every parameter up
    // to min and answers with the first colour. Thinning comes first, so that it cannot drop these
    // ends.
    steps.insert(steps.begin(), { 0, steps.front().values });
    steps.push_back({ 1, steps.back().values });
    auto code = Calculator(program).written(steps);
    context.limits.merge(code.limits());

    auto ref = context.new_ref();
    Dictionary entries { { "Domain", domain_of(program) }, { "Range", unit_ranges(steps.front().values.size()) } };
    // A job of its own must not write into the chunk that the other functions share.
    context.write_text_stream(Slot::Shadings, ref, { { "FunctionType", 4 } }, std::move(code.bytes()), std::move(entries));
    return ref;
}

}
