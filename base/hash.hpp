// Fingerprints of texts. They are the same on every machine and in every run.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace folvane {

std::uint64_t fnv1a_64(std::string_view bytes, std::uint64_t before = 0xcbf29ce484222325);
std::string hex_16(std::uint64_t value); // 16 digits in lower case

struct Hash128 {
    std::uint64_t low = 0, high = 0;
    auto operator<=>(Hash128 const&) const = default;
};

// SipHash with keys of zero. Written as bytes, a hash begins with the lowest byte of `low`.
// The program uses 1 and 3 rounds; published test values are for 2 and 4.
struct SipRounds {
    int compression = 1, finalization = 3;
};
std::uint64_t siphash_64(std::string_view bytes, SipRounds rounds = {});
Hash128 siphash_128(std::string_view bytes, SipRounds rounds = {});
Hash128 siphash_128_with_length(std::string_view bytes); // as if their number stood before them, in eight bytes

}
