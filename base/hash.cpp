/*
 * Turns texts into numbers in two separate ways: one multiplies byte by byte, the other stirs a
 * state of four words. In the second, a state is built, fed the text in blocks of eight bytes,
 * changed in one word and stirred a last time. The 128-bit forms also start from a changed word
 * and draw a second number from the same state. The order of these steps is part of the result.
 */
#include "base/hash.hpp"

#include <array>
#include <bit>
#include <charconv>
#include <cstring>

namespace folvane {

namespace {

static_assert(std::endian::native == std::endian::little, "the hashes read the bytes of a text as little-endian numbers");

struct SipState {
    std::uint64_t a = 0x736f6d6570736575, b = 0x646f72616e646f6d, c = 0x6c7967656e657261, d = 0x7465646279746573;

    void stir(int rounds)
    {
        for (int round = 0; round < rounds; ++round) {
            a += b, b = std::rotl(b, 13) ^ a, a = std::rotl(a, 32);
            c += d, d = std::rotl(d, 16) ^ c;
            a += d, d = std::rotl(d, 21) ^ a;
            c += b, b = std::rotl(b, 17) ^ c, c = std::rotl(c, 32);
        }
    }

    void take(std::uint64_t block, int rounds)
    {
        d ^= block;
        stir(rounds);
        a ^= block;
    }

    std::uint64_t result() const { return a ^ b ^ c ^ d; }
};

// A last block goes in even for an empty text: the length modulo 256 in its top byte, the zero to
// seven bytes left over below. So "ab" and "ab\0" differ, though their padded bytes are alike.
// `taken_before` counts what the caller has already fed in.
void take_text(SipState& state, std::string_view bytes, int rounds, std::size_t taken_before = 0)
{
    auto length = static_cast<std::uint64_t>(taken_before + bytes.size()) << 56;
    for (; bytes.size() >= 8; bytes.remove_prefix(8)) {
        std::uint64_t block;
        std::memcpy(&block, bytes.data(), 8);
        state.take(block, rounds);
    }
    std::uint64_t rest = 0;
    if (!bytes.empty())
        std::memcpy(&rest, bytes.data(), bytes.size());
    state.take(length | rest, rounds);
}

SipState long_state()
{
    SipState state;
    state.b ^= 0xee;
    return state;
}

Hash128 long_result(SipState& state, int rounds)
{
    state.c ^= 0xee;
    state.stir(rounds);
    // Must be read before the state is stirred on for the second half.
    auto low = state.result();
    state.b ^= 0xdd;
    state.stir(rounds);
    return { low, state.result() };
}

}

std::uint64_t fnv1a_64(std::string_view bytes, std::uint64_t before)
{
    // Passing the hash of "a" as `before` and then hashing "b" gives the hash of "ab".
    for (auto byte : bytes)
        before = (before ^ static_cast<unsigned char>(byte)) * 0x100000001b3;
    return before;
}

std::string hex_16(std::uint64_t value)
{
    char digits[16];
    auto end = std::to_chars(std::begin(digits), std::end(digits), value, 16).ptr;
    auto length = static_cast<std::size_t>(end - digits);
    // to_chars writes no leading zeros: 255 gives "ff", and fourteen zeros go before it.
    return std::string(16 - length, '0').append(digits, length);
}

std::uint64_t siphash_64(std::string_view bytes, SipRounds rounds)
{
    SipState state;
    take_text(state, bytes, rounds.compression);
    state.c ^= 0xff;
    state.stir(rounds.finalization);
    return state.result();
}

Hash128 siphash_128(std::string_view bytes, SipRounds rounds)
{
    auto state = long_state();
    take_text(state, bytes, rounds.compression);
    return long_result(state, rounds.finalization);
}

Hash128 siphash_128_with_length(std::string_view bytes)
{
    SipRounds rounds;
    auto state = long_state();
    state.take(bytes.size(), rounds.compression);
    take_text(state, bytes, rounds.compression, sizeof(std::uint64_t));
    return long_result(state, rounds.finalization);
}

}
