/*
 * Keeps one object for each distinct text style in a set that only grows, looking it up under a
 * shared lock and inserting under an exclusive one.
 */
#include "typst/model/text_styles.hpp"

#include "base/hash.hpp"
#include "base/match.hpp"

#include <bit>
#include <mutex>

namespace folvane::typst {

namespace {

class Fingerprint {
public:
    // The size marks where a text ends: without it the families "ab", "c" and "a", "bc" would feed
    // in the same bytes.
    void add(std::string_view text) { add_bytes(text.data(), text.size()), add(std::uint64_t { text.size() }); }
    void add(double number) { add(std::bit_cast<std::uint64_t>(number == 0 ? 0.0 : number)); } // -0 equals 0
    void add(std::uint64_t number) { add_bytes(reinterpret_cast<char const*>(&number), sizeof number); }
    std::uint64_t value() const { return value_; }

private:
    void add_bytes(char const* bytes, std::size_t count) { value_ = fnv1a_64({ bytes, count }, value_); }
    std::uint64_t value_ = fnv1a_64({});
};

}

// Equal styles must have equal fingerprints; what seldom tells two styles apart may be left out.
std::size_t TextStyles::Hash::operator()(TextStyle const& style) const
{
    Fingerprint print;
    for (auto const& family : style.families)
        print.add(family);
    print.add(style.size);
    // Script takes two bits and each flag one, below the weight, so none overlap: bold italic
    // gives 700 * 256 + 128 = 179328.
    print.add(std::uint64_t(style.face.weight) << 8 | std::uint64_t(style.face.italic) << 7 | std::uint64_t(style.small_caps) << 6
        | std::uint64_t(style.script) << 4 | std::uint64_t(style.underline) << 3 | std::uint64_t(style.strike) << 2 | std::uint64_t(style.raw) << 1);
    for (auto part : style.fill.parts)
        print.add(part);
    print.add(style.tracking.points);
    print.add(style.tracking.em);
    print.add(style.language);
    return print.value();
}

TextStyle const* TextStyles::shared(TextStyle const& style)
{
    {
        std::shared_lock const reading(lock_);
        if (auto const found = styles_.find(style); found != styles_.end())
            return &*found;
    }
    // Another thread may have added an equal style between the two locks; insert then returns that
    // one. The shared lock must be released first, as it can't be upgraded.
    std::unique_lock const writing(lock_);
    return &*styles_.insert(style).first;
}

}
