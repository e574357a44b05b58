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

// Finds the typefaces in which something is drawn. When it is told them, it passes on only what they are needed for.
class TextFilter : public QPDFObjectHandle::TokenFilter {
public:
    explicit TextFilter(std::optional<Names> kept = {})
        : kept_(std::move(kept))
    {
    }

    void handleToken(QPDFToken const& token) override
    {
        held_.push_back(token);
        if (token.getType() == QPDFTokenizer::tt_inline_image)
            write_held();
        if (token.getType() != QPDFTokenizer::tt_word)
            return;
        constexpr std::string_view showing[] = { "Tj", "TJ", "'", "\"" };
        auto const word = token.getValue();
        auto is_needed = true;
        if (word == "q")
            outer_.push_back(state_);
        else if (word == "Q" && !outer_.empty()) {
            state_ = outer_.back();
            outer_.pop_back();
        } else if (word == "Tr")
            state_.draws = operand(QPDFTokenizer::tt_integer) != "3";
        else if (word == "Tf") {
            state_.face = operand(QPDFTokenizer::tt_name);
            is_needed = !kept_ || kept_->contains(state_.face);
        } else if (std::ranges::count(showing, word)) {
            is_needed = state_.draws;
            if (is_needed)
                drawn.insert(state_.face);
        }
        if (is_needed)
            write_held();
        else if (word == "'" || word == "\"") // they begin a line first
            write("\nT*");
        held_.clear();
    }

    void handleEOF() override { write_held(); }

    Names drawn;

private:
    struct State {
        std::string face = {};
        bool draws = true;
    };

    std::string operand(QPDFTokenizer::token_type_e type) const
    {
        auto const found = std::ranges::find(held_, type, &QPDFToken::getType);
        return found == held_.end() ? "" : found->getValue();
    }

    void write_held()
    {
        for (auto const& token : held_)
            writeToken(token);
        held_.clear();
    }

    std::optional<Names> kept_;
    State state_;
    std::vector<State> outer_;
    std::vector<QPDFToken> held_; // since the last operator
};

// Others may use the same list of typefaces, so it is changed in a copy.
void keep_only(QPDFObjectHandle resources, Names const& names)
{
    auto faces = resources.getKey("/Font").shallowCopy();
    if (!faces.isDictionary())
        return;
    for (auto const& [name, face] : faces.getDictAsMap())
        if (!names.contains(name))
            faces.removeKey(name);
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
            if (!form.isStream() || !is_named(form.getDict().getKey("/Subtype"), "/Form") || !seen_.insert(form.getObjGen()).second)
                continue;
            TextFilter search;
            form.filterAsContents(&search);
            auto own = form.getDict().getKey("/Resources");
            if (!own.isDictionary()) {
                drawn_with_page.merge(search.drawn);
                continue;
            }
            clean(own, depth + 1);
            std::string content;
            Pl_String pipeline("form", nullptr, content);
            TextFilter filter(search.drawn);
            form.filterAsContents(&filter, &pipeline);
            form.replaceStreamData(content, QPDFObjectHandle::newNull(), QPDFObjectHandle::newNull());
            own = own.shallowCopy();
            keep_only(own, search.drawn);
            form.getDict().replaceKey("/Resources", own);
        }
    }

    Names drawn_with_page;

private:
    std::set<QPDFObjGen> seen_;
};

}

void forget_unseen_text(QPDFPageObjectHelper page, QPDFObjectHandle resources)
{
    if (needs_of(resources).missing_fonts.empty())
        return;
    Forms forms;
    forms.clean(resources);
    TextFilter search;
    page.filterContents(&search);
    auto drawn = std::move(search.drawn);
    drawn.merge(forms.drawn_with_page);

    std::string content;
    Pl_String pipeline("page", nullptr, content);
    TextFilter filter(drawn);
    page.filterContents(&filter, &pipeline);
    auto object = page.getObjectHandle();
    object.replaceKey("/Contents", QPDFObjectHandle::newStream(object.getOwningQPDF(), content));
    keep_only(resources, drawn);
}

}
