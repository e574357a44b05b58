#include "base/svg.hpp"

#include "base/svg/alternatives.hpp"
#include "base/svg/html.hpp"
#include "base/svg/names.hpp"
#include "base/svg/tidying.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <exception>
#include <expat.h>
#include <memory>

namespace folvane::svg {

namespace {

constexpr char between = '\x01'; // a namespace, a name and its prefix, as Expat gives them
constexpr std::string_view svg_space = "http://www.w3.org/2000/svg", link_space = "http://www.w3.org/1999/xlink", xml_space = "http://www.w3.org/XML/1998/namespace";

struct Name {
    std::string_view space, local;
};

Name name_of(std::string_view given)
{
    auto const parts = split(given, std::string_view(&between, 1));
    return parts.size() == 1 ? Name { {}, parts[0] } : Name { parts[0], parts[1] };
}

void add_attribute(Node& node, Name const& name, std::string_view value, std::string& newer_styles)
{
    if (name.space == link_space && name.local == "href")
        node.set("xlink:href", std::string(value));
    else if (name.space == xml_space && (name.local == "space" || name.local == "lang"))
        node.set("xml:" + std::string(name.local), std::string(value));
    else if (name.space.empty() && std::ranges::binary_search(drawing_attributes, name.local))
        node.set(name.local, std::string(value));
    else if (name.space.empty() && std::ranges::binary_search(newer_attributes, name.local))
        newer_styles += std::string(name.local) + ":" + std::string(value) + ";";
}

class Reading {
public:
    Result<Node> read(std::string_view drawing, std::string_view language)
    {
        auto* parser = parser_.get();
        XML_SetUserData(parser, this);
        XML_SetReturnNSTriplet(parser, XML_TRUE);
        XML_SetElementHandler(parser, told<&Reading::start>, told<&Reading::end>);
        XML_SetCharacterDataHandler(parser, told<&Reading::text>);
        auto const status = XML_Parse(parser, drawing.data(), static_cast<int>(drawing.size()), XML_TRUE);
        if (exception_)
            std::rethrow_exception(exception_);
        if (status != XML_STATUS_OK)
            return fail(XML_ErrorString(XML_GetErrorCode(parser)));
        if (document_.children.empty())
            return fail("It is no drawing.");
        loses_words_ = choose_alternatives(document_.children.front(), language);
        tidy(document_.children.front());
        return std::move(document_.children.front());
    }

    bool loses_words() const { return loses_words_; }

private:
    static constexpr std::size_t deepest = 512;

    // Expat is C: no exception may pass through it.
    template <auto handler, typename... Arguments> static void told(void* user_data, Arguments... arguments)
    {
        auto& reading = *static_cast<Reading*>(user_data);
        try {
            (reading.*handler)(arguments...);
        } catch (...) {
            reading.exception_ = std::current_exception();
            XML_StopParser(reading.parser_.get(), XML_FALSE);
        }
    }

    void start(char const* given, char const** attributes)
    {
        auto const name = name_of(given);
        auto node = left_out_ > 0 ? std::nullopt : node_for(name, attributes);
        if (!node) {
            ++left_out_;
            return;
        }
        if (open_.size() > deepest) {
            XML_StopParser(parser_.get(), XML_FALSE);
            return;
        }
        open_.push_back(&open_.back()->children.emplace_back(*std::move(node)));
    }

    std::optional<Node> node_for(Name const& name, char const** attributes) const
    {
        if (std::ranges::any_of(open_, [](Node const* node) { return is_set_by_browsers_alone(*node); })) {
            auto node = words_of_html(name.local, attributes);
            if (node && is_set_by_browsers_alone(*open_.back()))
                node->set("xmlns", "http://www.w3.org/1999/xhtml");
            return node;
        }
        auto const is_svg = name.space == svg_space || name.space.empty();
        if (!is_svg || !std::ranges::binary_search(drawing_elements, name.local))
            return std::nullopt;
        auto const is_link = name.local == "a"; // which nobody follows in a picture
        Node node { is_link && !is_within_text() ? "g" : std::string(name.local) };
        std::string newer_styles;
        for (; *attributes; attributes += 2)
            add_attribute(node, name_of(attributes[0]), attributes[1], newer_styles);
        if (is_link)
            std::erase_if(node.attributes, [](auto const& attribute) { return attribute.first.ends_with("href"); });
        if (!newer_styles.empty()) // the element's own styles count more
            node.set("style", newer_styles + std::string(node.attribute("style")));
        return node;
    }

    bool is_within_text() const
    {
        return std::ranges::any_of(open_, [](Node const* node) { return node->name == "text"; });
    }

    void end(char const*)
    {
        if (left_out_ > 0) {
            --left_out_;
            return;
        }
        open_.pop_back();
        if (open_.back()->children.back().name == "a")
            unlink(open_.back()->children);
    }

    // The last of these is a link in a text. It is a span if it has a look of its own, else words like those around it.
    static void unlink(std::vector<Node>& words)
    {
        if (!words.back().attributes.empty()) {
            words.back().name = "tspan";
            return;
        }
        auto linked = std::move(words.back().children);
        words.pop_back();
        std::ranges::move(linked, std::back_inserter(words));
    }

    void text(char const* characters, int length)
    {
        constexpr std::string_view holders[] = { "a", "desc", "div", "style", "text", "textPath", "title", "tref", "tspan" }; // elsewhere no words are shown
        if (left_out_ > 0 || !std::ranges::count(holders, open_.back()->name))
            return;
        auto& siblings = open_.back()->children;
        if (siblings.empty() || !siblings.back().name.empty())
            siblings.emplace_back();
        siblings.back().text.append(characters, static_cast<std::size_t>(length));
    }

    std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser_ { XML_ParserCreateNS(nullptr, between), XML_ParserFree };
    Node document_;
    std::vector<Node*> open_ = { &document_ }; // the outermost first; a parent gets no new child while one of them is open
    std::size_t left_out_ = 0; // open elements that are not drawn
    bool loses_words_ = false;
    std::exception_ptr exception_;
};

}

Result<Node> read(std::string_view drawing, std::string_view language)
{
    if (drawing.size() > INT32_MAX)
        return fail("The drawing is too large.");
    return in_context("reading the drawing", Reading().read(drawing, language));
}

bool loses_words(std::string_view drawing)
{
    Reading reading;
    return may_lose_words(drawing) && drawing.size() <= INT32_MAX && reading.read(drawing, {}) && reading.loses_words();
}

}
