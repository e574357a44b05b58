/*
 * Writes a whole book as one HTML page for a browser. Pictures get their addresses first, as data
 * within the page or below a base address, because the writer needs them while it writes the
 * sections. The sections then yield the markup, the options of the jump list and the id that the
 * page opens on. These fill the marks of a carried template, together with the style sheet, the
 * page measures and the reader's options.
 */
#include "folvane/render/epub.hpp"

#include "base/base64.hpp"
#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/picture_head.hpp"
#include "base/text.hpp"
#include "base/xml.hpp"
#include "folvane/book_length.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/epub/addresses.hpp"
#include "folvane/render/epub/markup.hpp"
#include "folvane/render/epub/style_sheet.hpp"

namespace folvane::render::epub {

namespace {

struct Sections {
    std::string markup = {}, jump_list = {};
    std::string opening_id = {}; // of the one that the page opens on
};

// A file that can't be read leaves the data empty; the page is written all the same.
std::string within_the_page(screen::Picture const& picture)
{
    return filled("data:{};base64,{}", picture.type.media_type, encode_base64(files::read(picture.file).value_or("")));
}

// Only what lies in the book is served at the base, so a picture from elsewhere comes with the page.
std::string served_address(screen::Picture const& picture, Path const& book_folder, std::string_view language, std::string_view picture_base)
{
    if (picture.type.extension == "pdf") // no browser shows one as a picture
        return filled("data:image/png;base64,{}", encode_base64(screen::drawn_as_png(picture.file, book_folder).value_or("")));
    // An SVG for which no drawing comes back goes on like other pictures: it is embedded as it is
    // or served, depending on where it lies.
    if (auto const drawing = picture.type.extension == "svg" ? screen::drawn_for_readers(picture.file, book_folder, language) : std::nullopt)
        return filled("data:{};base64,{}", picture.type.media_type, encode_base64(*drawing));
    if (!files::inside(book_folder, picture.file))
        return within_the_page(picture);
    // No separator is put between the two, so the base has to end with its own: "/files/" and a
    // picture at "images/map.png" in the book give "/files/images/map.png".
    return xml_escape(picture_base) + percent_encoded(picture.file.lexically_relative(book_folder).generic_string());
}

ShownPictures shown_pictures(ir::Book const& book, Design const& design, Path const& book_folder, PageOptions const& options)
{
    auto const sources = pictures_in_the_text(sections_of(book, Output::OnePage));
    // served_address tests and shortens picture paths against this resolved folder. If it can't be
    // resolved, the folder is used as given.
    auto const root = files::canonicalize(book_folder).value_or(book_folder);
    auto const pictures = options.output_folder.empty() ? screen::find_pictures(sources, book_folder)
                                                        : screen::screen_pictures(sources, book_folder, design, options.output_folder, book.meta.language);
    ShownPictures shown;
    for (auto const& picture : pictures) {
        auto const address = options.picture_base ? served_address(picture, root, book.meta.language, *options.picture_base) : within_the_page(picture);
        // Several sources may name one picture; each of them gets the same address, so that the
        // writer can look up whichever the text uses.
        for (auto const& source : picture.sources)
            shown[source] = { .address = address, .seen = size_on_screen(picture.file) };
    }
    return shown;
}

// Fills three results in a single pass, because writing a section moves the writer's counts on and
// can't be done twice.
Sections write_sections(XhtmlWriter& writer, std::optional<std::string> const& source)
{
    Sections sections;
    Pieces lines(sections.markup, "\n");
    for (std::size_t position = 0; auto const* section : writer.sections) {
        // Claimed before the section is written, and the one id goes to the option, the element
        // and perhaps the opening. Making it anew for any of these could give a name that points
        // nowhere.
        auto const id = writer.own_id("s" + three_digits(position++));
        // The first match is kept: later sections with the same source don't move the opening.
        // With no match the id stays empty.
        if (sections.opening_id.empty() && source && is_meant_by(*source, *section))
            sections.opening_id = id;
        auto const label = typst_gen::contents_label(writer.book.meta.language, writer.design, *section);
        fill(sections.jump_list, R"(<option value="{}">{}</option>)", id, xml_escape(label));
        lines.add(filled(R"(<div class="vp-section {}" id="{}">{}</div>)", xml_escape(section->kind.name()), id, write_section(writer, *section)));
    }
    return sections;
}

// Chapters are counted by kind alone, while words are added up just for the sections that
// counts_for_length accepts.
std::string stats(ir::Book const& book)
{
    std::uint64_t count = 0;
    for (auto const& section : book.sections)
        count += counts_for_length(section) ? ir::count_words(section.blocks) : 0;
    auto words = std::to_string(count);
    // Commas go in from the right, so the positions still to come stay valid: 1234567 becomes
    // 1234,567 and then 1,234,567. Up to three digits stay as they are.
    for (auto end = words.size(); end > 3; end -= 3)
        words.insert(end - 3, ",");
    return filled("{} chapters · {} words", std::ranges::count(book.sections, ir::SectionKind::Chapter, &ir::Section::kind), words);
}

std::string device_buttons()
{
    std::string out;
    for (auto const& [name, label, width, height] : preview_devices)
        fill(out, R"(<button data-device="{}" data-w="{}" data-h="{}">{}</button>)", name, width, height, label);
    return out;
}

// No wish gives an empty text, but a name that isn't in the table gives "kindle".
std::string_view forced_device(std::optional<std::string> const& device)
{
    if (!device)
        return "";
    auto const known = std::ranges::find(preview_devices, *device, &PreviewDevice::name);
    return known == preview_devices.end() ? "kindle" : known->name;
}

// In the script a mark stands between quotes, which go with it.
Mark script_text(std::string_view name, std::string_view text) { return { "\"{" + std::string(name) + "}\"", js_string(text) }; }

}

// A source is either the section's own or "kind:" with the name of a kind, which matches only a
// section that has no source. So "kind:dedication" passes over a dedication that has one.
bool is_meant_by(std::string_view source, ir::Section const& section)
{
    constexpr std::string_view kind_mark = "kind:";
    return source.starts_with(kind_mark) ? !section.source && section.kind.name() == source.substr(kind_mark.size()) : section.source == source;
}

std::string write_book_html(ir::Book const& book, Design const& design, Path const& book_folder, PageOptions const& options)
{
    XhtmlWriter writer(book, design, Output::OnePage, shown_pictures(book, design, book_folder, options));
    // Reserved before any section is written, so that an id made for the book can't take either of
    // these.
    writer.reserve_id("vp-jump");
    writer.reserve_id("vp-device");
    // Not const, because the markup and the jump list are moved into the marks below. The opening
    // id is read after those moves and must not be moved itself.
    auto sections = write_sections(writer, options.source);

    auto const language = language_of(book.meta);
    auto const paper = theme::trim(design);
    // Each value has to arrive in the form that its place needs: text for the markup is escaped
    // here, finished markup and styles go in as they are, and values for the script pass through
    // script_text.
    Mark const marks[] = {
        { "{title}", xml_escape(title_of(book.meta)) },
        { "{author}", xml_escape(ir::author_line(book.meta)) },
        { "{theme}", xml_escape(design_name(design)) },
        { "{stats}", options.bar == Bar::Shown ? stats(book) : "" }, // counting takes as long as writing the page
        { "{hide_chrome}", options.bar == Bar::Hidden ? ".vp-bar { display: none; } .vp-stage { padding-top: 0; }" : "" },
        { "{book_css}", theme_css(design, {}, language, Output::OnePage) },
        { "{devices}", device_buttons() },
        { "{nav}", std::move(sections.jump_list) },
        { "{language}", filled(R"(lang="{}"{})", xml_escape(language), direction_attribute(book.meta)) },
        { "{body}", std::move(sections.markup) },
        script_text("trim_w", length_text(paper.width)),
        script_text("trim_h", length_text(paper.height)),
        script_text("margin_top", theme::text(design, "page.margin_top")),
        script_text("margin_bottom", theme::text(design, "page.margin_bottom")),
        script_text("margin_inner", theme::text(design, "page.margin_inner")),
        script_text("margin_outer", theme::text(design, "page.margin_outer")),
        script_text("forced_device", forced_device(options.device)),
        script_text("open_section", sections.opening_id),
        script_text("open_at", trim(options.at.value_or(""))),
    };
    // value() takes it for granted that the template is carried; there is no other page to fall
    // back on.
    return replace_marks(carried_file("web/reading-preview.html").value(), marks);
}

}
