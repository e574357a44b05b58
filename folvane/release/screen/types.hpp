// The kinds of pictures that every reading system shows.
#pragma once

#include "folvane/release/screen.hpp"

namespace folvane::screen {

inline constexpr PictureType svg_type { "svg", "image/svg+xml" };
inline constexpr PictureType pdf_type { "pdf", "application/pdf" }; // which none shows: its copy does

inline PictureType type_of(PictureFormat format)
{
    // In the order of PictureFormat.
    constexpr PictureType types[] = { { "png", "image/png" }, { "jpg", "image/jpeg" }, { "gif", "image/gif" }, { "webp", "image/webp" } };
    return types[static_cast<std::size_t>(format)];
}

}
