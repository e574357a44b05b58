// The picture that the shops show.
#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/shown_path.hpp"

namespace folvane::check {

// Looks at the cover in steps: that one is named, that its file is there, its weight, and its
// measures. The first two end the check when they fail, and so does a picture whose head can't be
// read, because nothing further could be said. Weight, size and shape are judged separately, so
// one cover can get several findings.
void check_cover_picture(ir::Metadata const& meta, Path const& folder, Findings& found)
{
    auto const say = [&](Level level, std::string message, std::string hint) { found.push_back({ level, "cover", message, hint }); };
    if (!meta.cover)
        return say(Level::Warn, "No cover image.", "KDP and Apple Books both require one.");
    auto const cover = folder / *meta.cover;
    auto const bytes = files::size(cover);
    if (!bytes || !files::is_file(cover))
        return say(Level::Error, "Cover not found: " + shown_path(folder, *meta.cover), "");

    // Megabytes are millions of bytes here, and exactly 50 still passes.
    if (auto const megabytes = static_cast<double>(*bytes) / 1'000'000; megabytes > 50)
        say(Level::Error, filled("Cover is {} MB.", fixed_decimals(megabytes, 0)), "Most stores cap the whole file at 50 MB.");

    auto const picture = picture_head(cover);
    if (!picture || (picture->format != PictureFormat::Png && picture->format != PictureFormat::Jpeg))
        return say(Level::Warn, "Could not read the cover's dimensions.", "Supported here: PNG, JPEG.");
    auto const [width, height] = picture->size;
    if (height < 1600 || width < 1000)
        say(Level::Warn, filled("Cover is {}×{}px.", width, height), "1600×2560 is the usual minimum for ebook stores.");
    // A width of zero gives the ratio 0, which avoids the division and is reported as too low.
    // 1600×2560 gives 1.6 and passes; 2000×2000 gives 1.00 and doesn't.
    if (auto const ratio = width ? static_cast<double>(height) / width : 0; ratio < 1.4 || ratio > 1.85)
        say(Level::Warn, filled("Cover aspect ratio is 1:{}.", fixed_decimals(ratio, 2)), "Stores expect roughly 1:1.6 (e.g. 1600×2560).");
}

}
