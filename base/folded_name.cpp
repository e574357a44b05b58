/*
 * Brings names into Unicode normal forms through ICU, and finds paths whose names on disk differ
 * in case or composition. The search goes down part by part, and compares folded names only where
 * the exact one doesn't exist.
 */
#include "base/folded_name.hpp"

#include "base/files.hpp"

#include <algorithm>
#include <unicode/normalizer2.h>
#include <unicode/unistr.h>

namespace folvane {

static std::string normalised(std::string_view name, icu::Normalizer2 const* (*form)(UErrorCode&))
{
    UErrorCode fault = U_ZERO_ERROR;
    auto const* normaliser = form(fault);
    std::string text;
    if (U_SUCCESS(fault))
        normaliser->normalize(icu::UnicodeString::fromUTF8(icu::StringPiece(name.data(), static_cast<int32_t>(name.size()))), fault).toUTF8String(text);
    // When ICU fails, the name comes back unchanged and the caller isn't told.
    return U_SUCCESS(fault) ? text : std::string(name);
}

std::string folded_name(std::string_view name) { return normalised(name, icu::Normalizer2::getNFKCCasefoldInstance); }

std::string decomposed_name(std::string_view name) { return normalised(name, icu::Normalizer2::getNFDInstance); }

std::string composed_name(std::string_view name)
{
    auto const is_plain = [](char byte) { return static_cast<unsigned char>(byte) < 0x80; };
    // ASCII is already in NFC, so such names need no ICU.
    return std::ranges::all_of(name, is_plain) ? std::string(name) : normalised(name, icu::Normalizer2::getNFCInstance);
}

std::optional<std::filesystem::path> find_named(std::filesystem::path const& folder, std::filesystem::path const& name)
{
    auto place = folder;
    for (auto const& part : name) {
        if (files::exists(place / part)) {
            place /= part;
            continue;
        }
        std::optional<std::filesystem::path> only;
        // A folder that can't be read counts as empty, so the search finds nothing.
        for (auto const& entry : files::read_dir(place).value_or(std::vector<std::filesystem::path> {})) {
            if (folded_name(entry.filename().string()) != folded_name(part.string()))
                continue;
            // With "Map.png" and "MAP.png" on disk, "map.png" could mean either, so neither is
            // chosen.
            if (only)
                return std::nullopt;
            only = entry;
        }
        if (!only)
            return std::nullopt;
        place = *std::move(only);
    }
    return place;
}

}
