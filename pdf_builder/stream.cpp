/*
 * Encodes the bytes of streams and names the filters that undo it. Text is compressed if the
 * settings say so, other bytes keep the form they came in, and both may then be turned into hex so
 * that the file stays ASCII. deflate() hands a small input to libdeflate in one go and cuts a
 * large one into pieces for zlib, which are compressed on several threads and joined into one zlib
 * stream. Filters are recorded as they are applied and written in reverse.
 */
#include "pdf_builder/stream.hpp"

#include "base/internal_fault.hpp"
#include "base/owned.hpp"

#include <algorithm>
#include <atomic>
#include <libdeflate.h>
#include <ranges>
#include <thread>
#include <zlib.h>

namespace folvane::pdf_builder::stream {

namespace {

constexpr int compression_level = 6;
constexpr std::size_t bytes_in_hex_line = 35;

std::string ascii_hex(std::string_view bytes)
{
    std::string text;
    // Two digits for each byte, a line break after each full line, and the end mark: 100 bytes
    // take 200 + 2 + 1.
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
    // char may be signed, and then no byte would ever reach 0x80 without the cast.
    return std::ranges::none_of(bytes, [](char byte) { return static_cast<unsigned char>(byte) >= 0x80; });
}

void keep_ascii(StreamData& data, configure::SerializeSettings const& settings)
{
    // Only unfiltered data is spared for being ASCII already. Data with a filter is turned into
    // hex whatever its bytes are.
    if (!settings.hex_encode_binary || data.bytes.empty() || (data.filters.empty() && is_ascii(data.bytes)))
        return;
    data.bytes = ascii_hex(data.bytes);
    data.filters.push_back(Filter::AsciiHex);
}

std::string_view name_of(Filter filter)
{
    // In the order of Filter, whose value is the index.
    constexpr std::string_view names[] = { "FlateDecode", "ASCIIHexDecode", "DCTDecode" };
    return names[static_cast<std::size_t>(filter)];
}

// ---- Large pictures ----

// They are compressed in pieces, side by side. Each piece knows what stands before it and ends on a whole byte, so that all
// together are one stream to whoever reads it. How large they are doesn't depend on the machine, and so neither do the bytes.
constexpr std::size_t piece_size = 4 << 20, known_before = 1 << 15;

struct CompressedPiece {
    std::string bytes = {}; // none: it went wrong
    uLong checksum = 0;
};

CompressedPiece compress_piece(std::string_view all, std::size_t begin)
{
    // Deflate can refer back at most 32 KiB, so that much of the text before is enough. The first
    // piece has nothing before it; the one that begins at 4 MiB gets the last 32 KiB of the first.
    auto const piece = all.substr(begin, piece_size), before = all.substr(0, begin).substr(begin - std::min(begin, known_before));
    auto const bytes_of = [](std::string_view text) { return reinterpret_cast<Bytef*>(const_cast<char*>(text.data())); }; // zlib only reads them
    z_stream stream = {};
    // Negative window bits make zlib leave out head and checksum. The joined stream has one of
    // each, added by deflate_in_pieces.
    constexpr int without_head = -15, usual_memory = 8;
    if (deflateInit2(&stream, compression_level, Z_DEFLATED, without_head, usual_memory, Z_DEFAULT_STRATEGY) != Z_OK)
        return {};
    Owned<z_stream, deflateEnd> const end(&stream);
    deflateSetDictionary(&stream, bytes_of(before), static_cast<uInt>(before.size()));

    constexpr std::size_t end_of_piece = 16;
    // deflateBound reckons with a stream that is finished in one call. The sync flush adds an
    // empty block, for which there is some room more.
    CompressedPiece made { std::string(deflateBound(&stream, piece.size()) + end_of_piece, '\0') };
    stream.next_in = bytes_of(piece);
    stream.avail_in = static_cast<uInt>(piece.size());
    stream.next_out = bytes_of(made.bytes);
    stream.avail_out = static_cast<uInt>(made.bytes.size());
    // Only the last piece may carry the mark of the final block, or a reader would stop early. The
    // others end with a sync flush, which fills up the last byte so that the next piece can follow
    // directly.
    auto const is_last = begin + piece.size() == all.size();
    if (::deflate(&stream, is_last ? Z_FINISH : Z_SYNC_FLUSH) != (is_last ? Z_STREAM_END : Z_OK) || stream.avail_in > 0)
        return {};
    made.bytes.resize(stream.total_out);
    made.bytes.shrink_to_fit();
    made.checksum = adler32(adler32(0, nullptr, 0), bytes_of(piece), static_cast<uInt>(piece.size()));
    return made;
}

std::string deflate_in_pieces(std::string_view bytes)
{
    // Rounded up: 9 MiB make three pieces, the last of 1 MiB.
    std::vector<CompressedPiece> pieces((bytes.size() + piece_size - 1) / piece_size);
    {
        // Threads of its own: those of oneTBB may all be waiting for room for their pictures.
        std::atomic<std::size_t> next = 0;
        // No more threads than pieces, and at least one, since hardware_concurrency() may answer
        // 0.
        std::vector<std::jthread> threads(std::min<std::size_t>(pieces.size(), std::max(std::thread::hardware_concurrency(), 1U)));
        for (auto& thread : threads)
            thread = std::jthread([&] {
                // The counter gives each index to one thread only, so the threads write to
                // different elements and need no lock.
                for (auto i = next++; i < pieces.size(); i = next++)
                    pieces[i] = compress_piece(bytes, i * piece_size);
            });
    }
    // The threads were joined at the end of the block above, so the pieces are complete. These two
    // bytes are the zlib head that the raw pieces lack.
    std::string compressed("\x78\x9C");
    auto checksum = adler32(0, nullptr, 0);
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        if (pieces[i].bytes.empty())
            throw InternalFault("A stream could not be compressed.");
        compressed += pieces[i].bytes;
        // Combining needs the length of the piece before compression, and the last one may be
        // shorter than the rest.
        checksum = adler32_combine(checksum, pieces[i].checksum, static_cast<z_off_t>(std::min(piece_size, bytes.size() - i * piece_size)));
        pieces[i].bytes = {};
    }
    // zlib wants the checksum with its highest byte first: 0x11223344 goes out as 11 22 33 44.
    for (int shift = 24; shift >= 0; shift -= 8)
        compressed += static_cast<char>(checksum >> shift);
    return compressed;
}

}

// libdeflate takes half the time of zlib for the same size, but can't join pieces.
std::string deflate(std::string_view bytes)
{
    // Up to and including 8 MiB, one call does it all.
    if (bytes.size() > 2 * piece_size)
        return deflate_in_pieces(bytes);
    Owned<libdeflate_compressor, libdeflate_free_compressor> const compressor(libdeflate_alloc_compressor(compression_level));
    std::string compressed(compressor ? libdeflate_zlib_compress_bound(compressor.get(), bytes.size()) : 0, '\0');
    // Without a compressor the size is 0 too, so both failures end in the same exception.
    auto const size = compressor ? libdeflate_zlib_compress(compressor.get(), bytes.data(), bytes.size(), compressed.data(), compressed.size()) : 0;
    if (size == 0)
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
    // A single filter stands as a bare name, and without filters there is no entry. Flate followed
    // by hex gives the array ASCIIHexDecode, FlateDecode.
    if (names.size() == 1)
        dictionary.add("Filter", names.front());
    else if (!names.empty())
        dictionary.add("Filter", std::move(names));
}

}
