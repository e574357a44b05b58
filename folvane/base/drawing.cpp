#include "folvane/base/drawing.hpp"

#include "folvane/base/pdf_pages.hpp"

#include <algorithm>
#include <librsvg/rsvg.h>
#include <mutex>

namespace folvane::drawing {

namespace {

// Releases what the GNOME libraries hand out.
template <auto release> struct Release {
    void operator()(auto* object) const { release(object); }
};
using Handle = std::unique_ptr<RsvgHandle, Release<g_object_unref>>;
using Stream = std::unique_ptr<GInputStream, Release<g_object_unref>>;

constexpr double units_per_inch = 96, points_per_inch = 72;

std::unexpected<Error> failure_of(GError* error)
{
    auto message = error ? std::string(error->message) : "The drawing cannot be read.";
    g_clear_error(&error);
    return fail(std::move(message));
}

// Without an address of its own a drawing loads nothing from outside.
Result<Handle> open_svg(std::string_view file)
{
    GError* error = nullptr;
    Stream stream(g_memory_input_stream_new_from_data(file.data(), static_cast<gssize>(file.size()), nullptr));
    Handle handle(rsvg_handle_new_from_stream_sync(stream.get(), nullptr, RSVG_HANDLE_FLAG_KEEP_IMAGE_DATA, nullptr, &error));
    if (!handle)
        return failure_of(error);
    rsvg_handle_set_dpi(handle.get(), units_per_inch);
    return handle;
}

// In the units of the drawing.
Size own_size(RsvgHandle* handle)
{
    Size size;
    if (rsvg_handle_get_intrinsic_size_in_pixels(handle, &size.width, &size.height))
        return size;

    gboolean has_width, has_height, has_view_box;
    RsvgLength width, height;
    RsvgRectangle view_box;
    rsvg_handle_get_intrinsic_dimensions(handle, &has_width, &width, &has_height, &height, &has_view_box, &view_box);
    if (has_view_box)
        return { view_box.width, view_box.height };

    // Nothing says how large it is: then it is as large as what it shows.
    RsvgRectangle const window { 0, 0, 300, 150 };
    RsvgRectangle ink {};
    rsvg_handle_get_geometry_for_layer(handle, nullptr, &window, &ink, nullptr, nullptr);
    return { std::max(ink.x + ink.width, 0.0), std::max(ink.y + ink.height, 0.0) };
}

bool is_pdf(std::string_view file) { return file.substr(0, 1024).contains("%PDF-"); }

}

class Drawing {
public:
    std::shared_ptr<std::string const> file;
    Size size; // in points
    Handle svg; // none: the file is a PDF
    std::mutex mutable mutex; // of `svg`, which serves one thread at a time
};

Result<std::shared_ptr<Drawing const>> read(std::shared_ptr<std::string const> file)
{
    auto drawing = std::make_shared<Drawing>();
    if (is_pdf(*file)) {
        auto pages = TRY(read_pdf_pages(*file));
        if (pages.pages.empty())
            return fail("The PDF has no pages.");
        drawing->size = pages.pages.front().size;
    } else {
        drawing->svg = TRY(open_svg(*file));
        auto [width, height] = own_size(drawing->svg.get());
        constexpr double scale = points_per_inch / units_per_inch;
        drawing->size = { width * scale, height * scale };
    }
    drawing->file = std::move(file);
    return drawing;
}

Size size(Drawing const& drawing) { return drawing.size; }

}
