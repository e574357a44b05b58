/*
 * Rewrites the content of a page and its forms without the words that are set invisibly, then
 * shortens the lists of typefaces to match. TextFilter reads each rewritten stream twice: first to
 * collect the typefaces in use, then, told of them, to pass on what is needed. One pass cannot do,
 * because a typeface is chosen before the text that shows whether it is used. Forms come before
 * the page, since some of them borrow the page's typefaces, and keep_only comes last in each case.
 */
#include "pdf_builder/interchange/embed/unseen_text.hpp"

#include "pdf_builder/interchange/embed/needs.hpp"

#include <algorithm>
#include <optional>
#include <qpdf/Pl_String.hh>
#include <set>
#include <string>
#include <vector>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using Names = std::set<std::string>;
using QPDFToken = QPDFTokenizer::Token;

// A typeface can be in both sets; keep_only asks for drawn first, so it then stays whole.
struct Faces {
    Names drawn, spaces; // those in which something shows, and those that set spaces

    // Takes a copy because merging sets moves entries out of the argument, and the caller may
    // still need its own.
    void merge(Faces other)
    {
        drawn.merge(other.drawn);
        spaces.merge(other.spaces);
    }
};

// Finds the typefaces in which something is set. When it is told them, it passes on only what they are needed for.
class TextFilter : public QPDFObjectHandle::TokenFilter {
public:
    explicit TextFilter(std::optional<Faces> kept = {})
        : kept_(std::move(kept))
    {
    }

    void handleToken(QPDFToken const& token) override
    {
        // Operands precede their operator, so everything is held until the operator tells whether
        // it is wanted.
        held_.push_back(token);
        if (token.getType() == QPDFTokenizer::tt_inline_image)
            write_held();
        if (token.getType() != QPDFTokenizer::tt_word)
            return;
        constexpr std::string_view showing[] = { "Tj", "TJ", "'", "\"" };
        auto const word = token.getValue();
        auto is_needed = true;
        // Typeface and text mode belong to the saved graphics state. In "/F1 9 Tf q 3 Tr (a) Tj Q
        // (b) Tj" the a is dropped, while b is kept, because Q brings back the mode from before. A
        // Q without its q changes nothing.
        if (word == "q")
            outer_.push_back(state_);
        else if (word == "Q" && !outer_.empty()) {
            state_ = outer_.back();
            outer_.pop_back();
        } else if (word == "Tr")
            state_.draws = operand(QPDFTokenizer::tt_integer) != "3";
        else if (word == "Tf") {
            state_.face = operand(QPDFTokenizer::tt_name);
            // Choosing a typeface that is not kept must go too, or the content would name one that
            // keep_only takes off the list.
            is_needed = !kept_ || kept_->drawn.contains(state_.face) || kept_->spaces.contains(state_.face);
        } else if (std::ranges::count(showing, word)) {
            is_needed = state_.draws;
            if (is_needed)
                (shows_spaces() ? faces.spaces : faces.drawn).insert(state_.face);
        }
        if (is_needed)
            write_held();
        else if (word == "'" || word == "\"") // they begin a line first
            write("\nT*");
        // For an unwanted operator, this is what drops it together with its operands.
        held_.clear();
    }

    // Whatever follows the last operator would be lost without this.
    void handleEOF() override { write_held(); }

    Faces faces;

private:
    struct State {
        std::string face = {};
        bool draws = true;
    };

    // Gives the first held token of that type, so "/F1 12 Tf" asked for a name yields /F1; without
    // one the result is empty.
    std::string operand(QPDFTokenizer::token_type_e type) const
    {
        auto const found = std::ranges::find(held_, type, &QPDFToken::getType);
        return found == held_.end() ? "" : found->getValue();
    }

    // Numbers and brackets do not matter, so "[( ) -250 ( )] TJ" shows only spaces, while "(a b)
    // Tj" does not. An empty string counts as spaces.
    bool shows_spaces() const
    {
        return std::ranges::all_of(held_, [](QPDFToken const& token) { return token.getType() != QPDFTokenizer::tt_string || token.getValue().find_first_not_of(' ') == std::string::npos; });
    }

    void write_held()
    {
        for (auto const& token : held_)
            writeToken(token);
        held_.clear();
    }

    std::optional<Faces> kept_;
    State state_;
    std::vector<State> outer_;
    std::vector<QPDFToken> held_; // since the last operator
};

// As wide as this typeface's own space, and it shows nothing.
QPDFObjectHandle space_of(QPDFObjectHandle face, QPDF* pdf)
{
    constexpr int space = ' ';
    auto name = face.getKey("/BaseFont"); // those that every viewer has may come without widths
    auto const is_called = [&](std::string_view part) { return name.isName() && name.getName().find(part) != std::string::npos; };
    auto width = QPDFObjectHandle::newInteger(is_called("Courier") ? 600 : is_called("Helvetica") ? 278
                                                                                                  : 250);
    auto first = face.getKey("/FirstChar"), widths = face.getKey("/Widths");
    // Widths begin at the code in FirstChar: when that is 30, the space is the third entry, at
    // index 2. When it is 33, the list has no space and the width chosen above stays.
    if (first.isInteger() && widths.isArray() && first.getIntValueAsInt() <= space && space - first.getIntValueAsInt() < widths.getArrayNItems())
        width = widths.getArrayItem(space - first.getIntValueAsInt());
    // The matrix scales by a thousandth, the unit of the widths in simple fonts, so the width can
    // be taken over unchanged.
    auto blank = QPDFObjectHandle::parse("<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[0.001 0 0 0.001 0 0]/FirstChar 32/LastChar 32"
                                         "/Encoding<</Type/Encoding/Differences[32/space]>>/Resources<<>>>>");
    auto shapes = QPDFObjectHandle::newDictionary(), all_widths = QPDFObjectHandle::newArray();
    // The width may be a reference, which a content stream cannot hold, so the number itself is
    // written. No drawing operator follows it.
    shapes.replaceKey("/space", QPDFObjectHandle::newStream(pdf, width.unparseResolved() + " 0 d0"));
    all_widths.appendItem(width);
    blank.replaceKey("/CharProcs", shapes);
    blank.replaceKey("/Widths", all_widths);
    return blank;
}

// Others may use the same list of typefaces, so it is changed in a copy.
void keep_only(QPDFObjectHandle resources, Faces const& kept, QPDF* pdf)
{
    auto faces = resources.getKey("/Font").shallowCopy();
    if (!faces.isDictionary())
        return;
    // The map is a copy, so names can be removed from the dictionary during the loop.
    for (auto [name, face] : faces.getDictAsMap()) {
        if (kept.drawn.contains(name))
            continue;
        if (!kept.spaces.contains(name))
            faces.removeKey(name);
        else if (face.isDictionary() && !is_named(face.getKey("/Subtype"), "/Type0") && !needs_of(face).missing_fonts.empty()) // there, two bytes are a letter
            faces.replaceKey(name, space_of(face, pdf));
    }
    resources.replaceKey("/Font", faces);
}

// Forms within the page. One without resources of its own uses those of the page.
class Forms {
public:
    void clean(QPDFObjectHandle resources, int depth = 0)
    {
        auto objects = resources.getKey("/XObject");
        if (depth > deepest_nesting || !objects.isDictionary())
            return;
        for (auto [name, form] : objects.getDictAsMap()) {
            // Each form is rewritten once, however many names lead to it, which also ends forms
            // that contain each other.
            if (!form.isStream() || !is_named(form.getDict().getKey("/Subtype"), "/Form") || !seen_.insert(form.getObjGen()).second)
                continue;
            TextFilter search;
            form.filterAsContents(&search);
            auto own = form.getDict().getKey("/Resources");
            if (!own.isDictionary()) {
                // Its names point into the page's list, so the page has to keep these typefaces;
                // the form's content stays as it is.
                set_with_page.merge(search.faces);
                continue;
            }
            clean(own, depth + 1);
            std::string content;
            Pl_String pipeline("form", nullptr, content);
            TextFilter filter(search.faces);
            form.filterAsContents(&filter, &pipeline);
            // The collected bytes are already unpacked, so the old filter and its parameters must
            // go.
            form.replaceStreamData(content, QPDFObjectHandle::newNull(), QPDFObjectHandle::newNull());
            // Other forms may share this dictionary, and keep_only writes into the one it is
            // given.
            own = own.shallowCopy();
            keep_only(own, search.faces, form.getOwningQPDF());
            form.getDict().replaceKey("/Resources", own);
        }
    }

    Faces set_with_page;

private:
    std::set<QPDFObjGen> seen_;
};

}

// Changes the page's content and the resources handed in, but does not set /Resources on the page.
// Whoever uses the page afterwards has to go by the resources passed here.
void forget_unseen_text(QPDFPageObjectHelper page, QPDFObjectHandle resources)
{
    if (needs_of(resources).missing_fonts.empty())
        return;
    Forms forms;
    forms.clean(resources);
    TextFilter search;
    page.filterContents(&search);
    auto faces = std::move(search.faces);
    // Must precede the second pass and keep_only, or forms without resources would lose their
    // typefaces.
    faces.merge(forms.set_with_page);

    std::string content;
    Pl_String pipeline("page", nullptr, content);
    TextFilter filter(faces);
    page.filterContents(&filter, &pipeline);
    auto object = page.getObjectHandle();
    // The content may have been an array of streams; the filter has joined them, and one new
    // stream takes their place.
    object.replaceKey("/Contents", QPDFObjectHandle::newStream(object.getOwningQPDF(), content));
    keep_only(resources, faces, object.getOwningQPDF());
}

}
