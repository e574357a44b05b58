#include "folvane/import/docx/xml.hpp"

#include "base/number.hpp"

#include <exception>
#include <expat.h>
#include <memory>

namespace folvane::import::docx {

namespace {

constexpr int deepest = 256;
constexpr std::size_t bytes_at_once = 16 << 20; // Expat copies what it is given

// In a text that calls itself standalone, Expat takes "&nbsp;" for a fault.
std::string_view without_declaration(std::string_view xml)
{
    auto const end = xml.starts_with("<?xml") ? xml.find("?>") : xml.npos;
    return end == xml.npos ? xml : xml.substr(end + 2);
}

class Reading {
public:
    explicit Reading(XmlEvents const& events)
        : events_(events)
    {
        if (!parser_)
            throw std::bad_alloc();
        auto* parser = parser_.get();
        XML_SetUserData(parser, this);
        XML_UseForeignDTD(parser, XML_TRUE);
        XML_SetElementHandler(parser, told<&Reading::start>, told<&Reading::end>);
        XML_SetCharacterDataHandler(parser, told<&Reading::text>);
        XML_SetSkippedEntityHandler(parser, told<&Reading::unknown_entity>);
        XML_SetStartDoctypeDeclHandler(parser, told<&Reading::document_type>);
    }

    Result<void> read(std::string_view xml)
    {
        auto status = XML_STATUS_OK;
        do {
            auto const piece = xml.substr(0, bytes_at_once);
            xml.remove_prefix(piece.size());
            status = XML_Parse(parser_.get(), piece.data(), static_cast<int>(piece.size()), xml.empty());
        } while (status == XML_STATUS_OK && !xml.empty());

        if (exception_)
            std::rethrow_exception(exception_);
        if (fault_)
            return fail(*fault_);
        if (status != XML_STATUS_OK && !is_stopped_)
            return fail(XML_ErrorString(XML_GetErrorCode(parser_.get())));
        return {};
    }

private:
    // Expat is C: no exception may pass through it.
    template <auto handler, typename... Arguments> static void told(void* user_data, Arguments... arguments)
    {
        auto& reading = *static_cast<Reading*>(user_data);
        if (reading.is_stopped_)
            return;
        try {
            (reading.*handler)(arguments...);
            reading.is_stopped_ = reading.fault_ || (reading.events_.is_enough && reading.events_.is_enough());
        } catch (...) {
            reading.exception_ = std::current_exception();
            reading.is_stopped_ = true;
        }
        if (reading.is_stopped_)
            XML_StopParser(reading.parser_.get(), XML_FALSE);
    }

    void start(char const* name, char const** attributes)
    {
        if (++depth_ > deepest)
            fault_ = "its elements lie more than " + std::to_string(deepest) + " deep";
        else
            events_.start({ name, attributes, static_cast<std::size_t>(XML_GetCurrentByteIndex(parser_.get())) });
    }

    void end(char const* name)
    {
        --depth_;
        if (events_.end)
            events_.end(name);
    }

    void text(char const* characters, int length)
    {
        if (events_.text)
            events_.text({ characters, static_cast<std::size_t>(length) });
    }

    void unknown_entity(char const* name, int)
    {
        if (events_.text)
            events_.text("&" + std::string(name) + ";");
    }

    void document_type(char const*, char const*, char const*, int) { fault_ = "it declares a document type"; }

    XmlEvents const& events_;
    std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser_ { XML_ParserCreate("UTF-8"), XML_ParserFree };
    int depth_ = 0;
    bool is_stopped_ = false;
    std::optional<std::string> fault_;
    std::exception_ptr exception_;
};

}

std::optional<std::string_view> Element::attribute(std::string_view attribute_name) const
{
    for (auto const* pair = attributes; *pair; pair += 2)
        if (attribute_name == pair[0])
            return pair[1];
    return std::nullopt;
}

Result<void> read_xml(std::string_view xml, XmlEvents const& events) { return Reading(events).read(without_declaration(xml)); }

bool on_off_value(Element const& property)
{
    auto const value = property.value();
    return value != "0" && value != "false" && value != "off" && value != "none";
}

std::optional<std::int64_t> whole_number(std::optional<std::string_view> text)
{
    if (!text || text->starts_with("+-"))
        return std::nullopt;
    return read_integer(text->substr(text->starts_with('+') ? 1 : 0));
}

std::optional<std::uint32_t> number_up_to(std::uint32_t most, std::optional<std::string_view> text)
{
    auto const number = whole_number(text);
    if (!number || text->starts_with('-') || *number > most)
        return std::nullopt;
    return static_cast<std::uint32_t>(*number);
}

}
