/*
 * Decides for each picture of a book which file a screen gets, and makes that file where the
 * original won't do. Pictures made of pixels go through copy_of, which caches the result, while
 * drawings are rewritten as SVG or turned into pixels. Copies are written first and entered in the
 * Picture afterwards, so a failure on the way leaves the last usable file in place. The
 * single-picture functions at the end share these steps but return the bytes instead of writing
 * them to the output folder.
 */
#include "folvane/release/screen.hpp"

#include "base/cache.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/hash.hpp"
#include "base/picture_head.hpp"
#include "base/picture_room.hpp"
#include "base/pictures.hpp"
#include "base/svg.hpp"
#include "base/text.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/release/screen/types.hpp"

#include <cmath>

namespace folvane::screen {

namespace {

// One set serves a whole run. For a single picture, prepare works on its own copy and may switch
// off makes_copies there.
struct Settings {
    bool makes_copies;
    std::uint32_t longest_side;
    int quality; // of a JPEG; at 100 none is tried
    flatten::Rgb page;
    std::string language = {}; // of the book, for drawings that have several
    Medium medium = Medium::WebPage;
};

Settings settings_of(Design const& design, std::string_view language = {})
{
    // Values from the design are held within limits, so the casts below can't overflow and the
    // longest side is never 0.
    auto const number = [&](std::string_view key, double lowest, double highest) { return std::clamp(theme::number(design, key), lowest, highest); };
    return {
        .makes_copies = theme::flag(design, "epub.screen_pictures"),
        .longest_side = static_cast<std::uint32_t>(number("epub.picture_pixels", 200, 8000)),
        .quality = static_cast<int>(number("epub.picture_quality", 1, 100)),
        .page = theme::parse_hex_colour(theme::colour(design, "page")).value_or(flatten::Rgb { 255, 255, 255 }),
        .language = std::string(language),
    };
}

// With a small margin. The picture has 8 bits, and alpha as its last channel.
Pixels cut_to_what_is_drawn(Pixels pixels)
{
    // Alpha runs to 255, so nearly invisible specks don't count as drawn and can't keep the cut
    // wide.
    constexpr std::uint8_t faintest_ink = 9;
    auto const [width, height] = pixels.size;
    // The edges start crossed over, so the first inked pixel sets all four. If right is still 0
    // afterwards, none was found.
    std::uint32_t left = width, top = height, right = 0, bottom = 0; // the last two lie behind the drawing
    auto const channels = static_cast<std::size_t>(pixels.channels);
    for (std::uint32_t y = 0; y < height; ++y) {
        for (std::uint32_t x = 0; x < width; ++x) {
            // The index of the pixel's alpha. With 4 channels and a width of 10, x = 2 and y = 1
            // give (10 + 2 + 1) * 4 - 1 = 51, the last sample of pixel 12. Rows are read
            // downwards, so bottom needs no maximum.
            if (pixels.samples[(std::size_t { y } * width + x + 1) * channels - 1] >= faintest_ink)
                left = std::min(left, x), top = std::min(top, y), right = std::max(right, x + 1), bottom = y + 1;
        }
    }
    // An empty picture stays whole. Its edges are still crossed over, and the unsigned differences
    // below would wrap round.
    if (right == 0)
        return pixels;
    // Three hundredths of the longer side: a drawn area of 1000 by 400 gets 30 pixels all round,
    // as far as the picture reaches.
    auto const margin = static_cast<std::uint32_t>(std::lround(0.03 * std::max(right - left, bottom - top)));
    // Taking off the smaller of the two stops at the edge. With left at 12 and a margin of 30 it
    // becomes 0 and doesn't wrap.
    left -= std::min(left, margin);
    top -= std::min(top, margin);
    return cropped(pixels, left, top, { std::min(width, right + margin) - left, std::min(height, bottom + margin) - top });
}

// Few readers know WebP, none has inks, and some don't mind how the camera was held.
bool is_beyond_ebooks(PictureInfo const& info)
{
    // A JPEG with four channels holds inks, and orientation 1 means that the picture is stored
    // upright.
    return info.format == PictureFormat::WebP || (info.format == PictureFormat::Jpeg && info.channels == 4) || info.orientation != 1;
}

// Only those that are see-through can be cut, and need a page under them.
Result<std::optional<Pixels>> laid_on_the_page(std::string_view file, Settings const& settings)
{
    auto pixels = to_8_bits(TRY(read_upright_pixels(file)));
    // An alpha channel alone isn't enough: if each pixel is opaque, there is nothing to cut or to
    // lay on a page.
    if (!flatten::has_transparency(pixels))
        return std::nullopt;
    // The cut comes first, since it goes by alpha, and nothing is left of that once the page lies
    // underneath.
    pixels = flatten::flatten_onto(cut_to_what_is_drawn(std::move(pixels)), settings.page);
    auto const size = settings.makes_copies ? fitted(pixels.size, settings.longest_side) : pixels.size;
    return size == pixels.size ? std::move(pixels) : resampled(pixels, size);
}

// An even number of channels means grey or colour with alpha. In a JPEG four channels are inks
// instead.
bool may_be_see_through(PictureInfo const& info) { return info.channels % 2 == 0 && info.format != PictureFormat::Jpeg; }

// Nothing when the file is good as it is.
Result<std::optional<Pixels>> pixels_for_a_screen(std::string_view file, PictureInfo const& info, Settings const& settings)
{
    // What an ebook can't hold needs a copy even when the design asks for none. The size counts
    // only when it does.
    auto const needs_a_copy = is_beyond_ebooks(info) || (settings.makes_copies && fitted(info.size, settings.longest_side) != info.size);
    // A see-through picture has to be opened before it is known whether it needs a copy, so it
    // isn't sent back here while copies are wanted.
    if (!needs_a_copy && !(may_be_see_through(info) && settings.makes_copies))
        return std::nullopt;
    PictureRoom const room(info);
    auto laid = may_be_see_through(info) ? TRY(laid_on_the_page(file, settings)) : std::nullopt;
    // Either the picture has been laid on the page, or it proved opaque and is good as it is. An
    // opaque one that still needs a copy goes on.
    if (laid || !needs_a_copy)
        return laid;
    // Without copies by design only the format or the orientation is put right, so the size has no
    // limit.
    auto pixels = TRY(read_small_pixels(file, settings.makes_copies ? settings.longest_side : UINT32_MAX));
    // An alpha channel can still be there, though opaque, and flattening removes it.
    return pixels.channels % 2 == 0 ? flatten::flatten_onto(std::move(pixels), settings.page) : std::move(pixels);
}

Result<std::string> file_of(Pixels const& pixels, int quality) { return quality == 100 ? write_png(pixels) : write_lighter_file(pixels, quality); }

// Converting the photographs of a book takes a minute, so each is converted once for the same settings.
std::optional<std::string> copy_of(Path const& picture, Settings const& settings)
{
    auto const [red, green, blue] = settings.page;
    // The question is part of what the cache goes by, so each setting that changes the bytes must
    // be in it. Language and medium are left out because the conversion of pixels doesn't use
    // them. A typical one ends in "1 1600 80 255 255 255".
    auto const question = filled("for a screen, 1: {} {} {} {} {} {}", int { settings.makes_copies }, settings.longest_side, settings.quality, int { red }, int { green }, int { blue });
    auto copy = cache::about(picture, question, [&] {
        auto const file = files::read(picture);
        auto const info = file ? picture_info(*file) : fail("");
        auto const pixels = info ? pixels_for_a_screen(*file, *info, settings) : fail("");
        // Empty bytes have two meanings: a failure, or a file that needs no copy. The flag in the
        // answer tells the cache which it was, while the caller gets nothing in both cases.
        auto bytes = !pixels ? fail("") : *pixels ? file_of(**pixels, settings.quality)
                                                  : Result<std::string>("");
        return cache::Answer { bytes.value_or(""), bytes.has_value() };
    });
    return copy.empty() ? std::nullopt : std::optional(std::move(copy));
}

Result<void> put_copy_in_its_place(Picture& picture, std::string_view bytes, PictureType type, Path const& output_folder)
{
    auto const hash = hex_16(fnv1a_64(picture.original.native())).substr(8); // two folders may each hold a "map.png"
    // The name comes from the original, even when a variant of it is shown. A "map.png" becomes
    // something like "map-1a2b3c4d-on-a-screen.png".
    auto const copy = Path(".screen") / (picture.original.stem().string() + "-" + hash + "-on-a-screen." + std::string(type.extension));
    // The picture is changed only after the write has succeeded. Callers that drop the error rely
    // on this, as the picture then still names a file that exists.
    TRY(files::write_inside(output_folder, copy, bytes));
    picture.file = output_folder / copy;
    picture.type = type;
    return {};
}

Result<void> put_picture_in_its_place(Picture& picture, std::string_view bytes, Path const& output_folder)
{
    // The type is read from the bytes, because the lighter file may be PNG or JPEG whatever the
    // original was.
    auto const info = TRY(picture_info(bytes));
    TRY(put_copy_in_its_place(picture, bytes, type_of(info.format), output_folder));
    picture.size = info.size;
    return {};
}

Result<Pixels> drawn(std::string file, std::uint32_t longest_side, std::optional<flatten::Rgb> page)
{
    auto const drawing = TRY(drawing::read(std::make_shared<std::string const>(std::move(file))));
    auto const [width, height] = drawing::size(*drawing);
    // The longer side becomes longest_side, for small drawings too, and the other follows: 300 by
    // 100 at 1600 gives 1600 by 533. At least 1 is kept, or a very thin drawing would lose a side.
    auto const side = [&](double length) { return static_cast<std::uint32_t>(std::max(1.0, std::round(length / std::max(width, height) * longest_side))); };
    return drawing::to_pixels(*drawing, { side(width), side(height) }, page);
}

// Pictures that a drawing links to lie in it, each as light as if it stood alone. Only the copy of a see-through one would be
// cut to what it shows, and miss its place.
Result<std::string> svg_for_readers(std::string file, Path const& drawing, Path const& book_folder, Settings const& settings)
{
    auto const light_copy = [&](Path const& picture) {
        auto const info = picture_info(files::read(picture).value_or(""));
        // A picture that gets no copy here, whether see-through or unreadable, is left to
        // self_contained without a lighter version.
        return info && !may_be_see_through(*info) ? copy_of(picture, settings) : std::nullopt;
    };
    return drawing::to_readable_svg(TRY(book_pictures::self_contained(std::move(file), drawing, book_folder, settings.language, light_copy)));
}

Result<std::string> laid_on_the_page(std::string_view drawing, flatten::Rgb page)
{
    auto root = TRY(svg::read(drawing));
    // A viewBox may separate its numbers by commas or spaces. For "-10,-10,200,100" the ground has
    // to start at -10 and -10, since a rect without x and y starts at 0 and would leave a strip
    // bare.
    auto const view = replace_all(root.attribute("viewBox"), ",", " ");
    auto const box = words_of(view);
    auto const [red, green, blue] = page;
    // As a style and not as attributes, since rules for rect in the drawing's own stylesheet would
    // override those.
    auto const style = filled("fill:rgb({},{},{});stroke:none", int { red }, int { green }, int { blue });
    svg::Node ground { "rect", {}, { { "width", "100%" }, { "height", "100%" }, { "style", style } } };
    if (box.size() == 4)
        ground.set("x", std::string(box[0])), ground.set("y", std::string(box[1]));
    // SVG paints in document order, so the ground must be the first child to lie under the rest.
    root.children.insert(root.children.begin(), std::move(ground));
    return svg::write(root);
}

bool states_its_width(std::string_view drawing)
{
    // Looks only as far as the first ">". A width in per cent depends on the page around it and
    // states no size.
    auto const width = flatten::attribute_value(drawing.substr(0, drawing.find('>')), "width");
    return width && !width->ends_with('%');
}

// One that isn't understood goes in as pixels.
Result<void> prepare_drawing(Picture& picture, std::string file, Settings const& settings, Path const& book_folder, Path const& output_folder)
{
    auto const is_svg = picture.type.extension == svg_type.extension;
    // Takes a copy of the file, because the original is still needed for the pixels below if this
    // fails. A PDF goes straight there.
    if (auto drawing = is_svg ? svg_for_readers(file, picture.file, book_folder, settings) : fail("")) {
        auto const is_for_ebook = settings.medium == Medium::Ebook && settings.makes_copies;
        // From here on the text is the rewritten drawing, so pixels made below show that and not
        // the original.
        file = is_for_ebook ? TRY(laid_on_the_page(*drawing, settings.page)) : *std::move(drawing);
        TRY(put_copy_in_its_place(picture, file, svg_type, output_folder));
        // The drawing stays an SVG on a web page, without words, or where drawing it here would
        // lose some. Otherwise the copy just written is the fallback if the pixels can't be made.
        if (!is_for_ebook || !file.contains("<text") || svg::loses_words(file)) // some are set by browsers alone
            return {};
        // Has to be read now, while the picture's file is still the SVG. Below it becomes the file
        // of pixels, which doesn't hold the drawing's own size.
        if (states_its_width(file))
            picture.stated_size = size_on_screen(picture.file);
    }
    auto const pixels = TRY(drawn(std::move(file), settings.longest_side, settings.page));
    return put_picture_in_its_place(picture, TRY(file_of(pixels, settings.quality)), output_folder);
}

void prepare(Picture& picture, Settings settings, Path const& book_folder, Path const& output_folder)
{
    picture.size = upright_size(picture.file);
    // No size in pixels means a drawing. If preparing it fails, the picture keeps the file it has
    // by then.
    if (!picture.size) {
        static_cast<void>(prepare_drawing(picture, files::read(picture.file).value_or(""), settings, book_folder, output_folder));
        return;
    }
    // For such a variant neither size nor transparency leads to a copy any more, only what an
    // ebook can't hold.
    settings.makes_copies &= picture.file == picture.original; // else its author has prepared it
    if (auto const copy = copy_of(picture.file, settings))
        static_cast<void>(put_picture_in_its_place(picture, *copy, output_folder));
}

}

std::vector<Picture> screen_pictures(std::span<std::string const> sources, Path const& book_folder, Design const& design, Path const& output_folder, std::string_view language, Medium medium)
{
    auto pictures = find_pictures(sources, book_folder);
    auto settings = settings_of(design, language);
    settings.medium = medium;
    // Each call changes only its own picture and takes the settings by value, so the calls don't
    // depend on their order.
    book_pictures::side_by_side(pictures.size(), [&](std::size_t i) { prepare(pictures[i], settings, book_folder, output_folder); });
    return pictures;
}

std::optional<std::string> small_copy(Path const& picture, std::uint32_t longest_side)
{
    // There is no design to ask here, so page colour and quality are those of the defaults. A
    // drawing has no picture info and so comes back as nothing.
    auto settings = settings_of(theme::defaults());
    settings.longest_side = longest_side;
    return copy_of(picture, settings);
}

std::optional<std::string> drawn_for_readers(Path const& svg, Path const& book_folder, std::string_view language)
{
    auto file = files::read(svg).value_or("");
    // Moves the text of the file away, so it may run only once and after the tests below have read
    // it. Each path calls it at most once.
    auto const written_anew = [&] { return svg_for_readers(std::move(file), svg, book_folder, settings_of(theme::defaults(), language)); };
    // The cache is asked about the SVG alone and wouldn't notice a changed picture, so such a
    // drawing is made anew each time. A failure gives an empty text, which differs from nothing:
    // that means the file itself will do.
    if (svg::links_to_pictures(file)) // which may change without it
        return written_anew().value_or("");
    // A drawing with several languages needs a copy even if it is readable, because one language
    // has to be chosen.
    if (drawing::is_readable(file) && !svg::has_languages(file))
        return std::nullopt;
    return cache::about(svg, filled("for readers, 2: {}", language), [&] {
        auto const drawing = written_anew();
        return cache::Answer { drawing.value_or(""), drawing.has_value() };
    });
}

std::optional<std::string> drawn_as_png(Path const& picture, Path const& book_folder)
{
    constexpr std::uint32_t longest_side = 1600;
    auto const is_svg = book_pictures::is_drawing(picture);
    auto const draw = [&] {
        auto file = files::read(picture).value_or("");
        // Only an SVG can link to pictures beside it, which have to be taken in before it is
        // drawn. A PDF is used as it stands.
        auto whole = is_svg ? book_pictures::self_contained(std::move(file), picture, book_folder) : std::move(file);
        // No page colour is given, unlike for the pictures of a book.
        auto const pixels = whole ? drawn(*std::move(whole), longest_side, std::nullopt) : fail("");
        auto const file_of_pixels = pixels ? write_png(*pixels) : fail("");
        return cache::Answer { file_of_pixels.value_or(""), file_of_pixels.has_value() };
    };
    auto const may_change_without_it = is_svg && svg::links_to_pictures(files::read(picture).value_or(""));
    // A drawing with linked pictures bypasses the cache here as well. An empty text means a
    // failure and becomes nothing.
    auto png = may_change_without_it ? draw().text : cache::about(picture, "drawn, 1", draw);
    return png.empty() ? std::nullopt : std::optional(std::move(png));
}

}
