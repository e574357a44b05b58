#include "pdf_builder/stream.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>
#include <ranges>
#include <zlib.h>

namespace folvane::pdf_builder::stream {

namespace {

constexpr int compression_level = 6;
constexpr std::size_t bytes_in_hex_line = 35;

std::string ascii_hex(std::string_view bytes)
{
    std::string text;
    text.reserve(2 * bytes.size() + bytes.size() / bytes_in_hex_line + 1);
    for (std::size_t at = 0; at < bytes.size(); at += bytes_in_hex_line) {
        auto line = bytes.substr(at, bytes_in_hex_line);
        object::append_hex(text, line);
        if (line.size() == bytes_in_hex_line)
            text += '\n';
    }
    text += '>'; // without this mark of the end, some readers find one byte more
    return text;
}

bool is_ascii(std::string_view bytes)
{
    return std::ranges::none_of(bytes, [](char byte) { return static_cast<unsigned char>(byte) >= 0x80; });
}

void keep_ascii(StreamData& data, configure::SerializeSettings const& settings)
{
    if (!settings.hex_encode_binary || data.bytes.empty() || (data.filters.empty() && is_ascii(data.bytes)))
        return;
    data.bytes = ascii_hex(data.bytes);
    data.filters.push_back(Filter::AsciiHex);
}

std::string_view name_of(Filter filter)
{
    constexpr std::string_view names[] = { "FlateDecode", "ASCIIHexDecode", "DCTDecode" };
    return names[static_cast<std::size_t>(filter)];
}

}

std::string deflate(std::string_view bytes)
{
    auto size = compressBound(bytes.size());
    std::string compressed(size, '\0');
    auto status = compress2(reinterpret_cast<Bytef*>(compressed.data()), &size, reinterpret_cast<Bytef const*>(bytes.data()), bytes.size(), compression_level);
    if (status != Z_OK)
        throw InternalFault("A stream could not be compressed.");
    compressed.resize(size);
    compressed.shrink_to_fit();
    return compressed;
}

StreamData encoded_text(std::string bytes, configure::SerializeSettings const& settings)
{
    StreamData data { std::move(bytes) };
    if (settings.compress_streams)
        data = { deflate(data.bytes), { Filter::Flate } };
    keep_ascii(data, settings);
    return data;
}

StreamData encoded_bytes(std::string bytes, std::optional<Filter> filter, configure::SerializeSettings const& settings)
{
    StreamData data { std::move(bytes) };
    if (filter)
        data.filters.push_back(*filter);
    keep_ascii(data, settings);
    return data;
}

void add_filters(object::Dictionary& dictionary, StreamData const& data)
{
    object::Array names;
    for (auto filter : data.filters | std::views::reverse) // a reader undoes the last one first
        names.push_back(object::Name { std::string(name_of(filter)) });
    if (names.size() == 1)
        dictionary.add("Filter", names.front());
    else if (!names.empty())
        dictionary.add("Filter", std::move(names));
}

}
