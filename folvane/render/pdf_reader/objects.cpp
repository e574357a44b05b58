#include "folvane/render/pdf_reader.hpp"

#include <zlib.h>

namespace folvane::render::pdf_reader {

namespace {

// From behind the object's "obj" to the end of the file.
std::optional<std::string_view> from_object_on(PdfTail const& tail, ObjectNumber number)
{
    auto const known = tail.objects.find(number);
    auto const head = known == tail.objects.end() ? tail.bytes.npos : tail.bytes.find("obj", known->second);
    return head == tail.bytes.npos ? std::nullopt : std::optional(tail.bytes.substr(head + 3));
}

// Both words are looked for at once: either alone may lie megabytes away. They count as words of their own only, as typefaces
// and titles may have them in their names.
std::size_t length_of_text(std::string_view object)
{
    constexpr std::string_view before_a_word = " \t\r\n\f>)]";
    int strings = 0;
    for (std::size_t at = 0; at < object.size(); ++at) {
        auto const byte = object[at];
        if (byte == '(')
            ++strings;
        else if (strings > 0 && byte == '\\') // what follows is no bracket
            ++at;
        else if (strings > 0 && byte == ')')
            --strings;
        else if (strings == 0 && (byte == 'e' || byte == 's') && at > 0 && before_a_word.contains(object[at - 1])
            && (object.substr(at).starts_with("endobj") || object.substr(at).starts_with("stream")))
            return at;
    }
    return object.size();
}

std::optional<std::string> inflated(std::string_view packed)
{
    z_stream stream {};
    if (inflateInit(&stream) != Z_OK)
        return std::nullopt;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());
    std::string data;
    auto status = Z_OK;
    while (status == Z_OK) {
        char chunk[32 * 1024];
        stream.next_out = reinterpret_cast<Bytef*>(chunk);
        stream.avail_out = sizeof chunk;
        status = inflate(&stream, Z_NO_FLUSH);
        data.append(chunk, sizeof chunk - stream.avail_out);
    }
    inflateEnd(&stream);
    return status == Z_STREAM_END ? std::optional(std::move(data)) : std::nullopt;
}

}

Result<std::string_view> object_dictionary(PdfTail const& tail, ObjectNumber number)
{
    if (!tail.objects.contains(number))
        return fail("object " + std::to_string(number) + " is not in the cross-reference table");
    if (!object_text(tail, number).value_or("").contains("<<"))
        return fail("object " + std::to_string(number) + " is not a dictionary");
    return *first_dictionary(*from_object_on(tail, number)); // it may go on behind the text: a title can say "stream"
}

std::optional<std::string_view> object_text(PdfTail const& tail, ObjectNumber number)
{
    auto const object = from_object_on(tail, number);
    return object ? std::optional(object->substr(0, length_of_text(*object))) : std::nullopt;
}

std::optional<std::string> stream_data(PdfTail const& tail, ObjectNumber number)
{
    constexpr std::string_view opening = "stream";
    auto const dictionary = object_dictionary(tail, number);
    if (!dictionary)
        return std::nullopt;
    auto data = *from_object_on(tail, number);
    data.remove_prefix(length_of_text(data));
    auto const end = data.starts_with(opening) ? data.find("endstream") : data.npos;
    if (end == data.npos)
        return std::nullopt;
    data = data.substr(opening.size(), end - opening.size());
    if (data.starts_with("\r\n"))
        data.remove_prefix(2);
    else if (data.starts_with('\n'))
        data.remove_prefix(1);
    data = data.substr(0, key_number(*dictionary, "/Length").value_or(data.size())); // a line may end behind it
    return dictionary->contains("/FlateDecode") ? inflated(data) : std::string(data);
}

}
