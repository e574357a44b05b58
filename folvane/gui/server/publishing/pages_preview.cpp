/*
 * Chooses the printed pages around the author's place and writes them as one HTML page of
 * pictures. write_pages asks pages_to_show for a range, which tries the author's words first, then
 * the chapter's opening page, then the start of the section, and falls back on the front of the
 * book. Each page in the range is then wrapped with its folio, and scripts tell the parent window
 * what is shown and where to scroll. keep_only_section and keep_opening cut a book down before it
 * is set. Page numbers count from 1, while the lists they index count from 0.
 */
#include "folvane/gui/server/publishing/pages_preview.hpp"

#include "base/carried.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "base/xml.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

constexpr std::size_t most_pages = 12;
constexpr std::string_view kind_mark = "kind:";

// The book prints curly quotes and hyphens at line ends, so only letters and digits are compared.
std::string opening_letters(std::string_view passage, std::size_t enough_words)
{
    constexpr std::size_t shortest = 12;
    auto const words = words_of(passage);
    std::vector<std::string> const first_words(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(enough_words, words.size())));
    auto const opening = join(first_words, " ");
    // Too short an opening would match in many places, so it gives the empty string, which the
    // search skips. Length is counted before punctuation goes: "Yes, he did." has 12 characters
    // and is kept, "He ran." has 7 and is not.
    return character_count(opening) < shortest ? "" : letters_and_digits(opening);
}

// A book repeats itself, so the search begins at the author's chapter. A page may end within the first words of a
// paragraph; then fewer of them are still on it, and so few are looked for in that chapter alone.
std::optional<std::size_t> page_with_passage(render::pdf::Typeset const& typeset, std::string_view passage, std::size_t first_page, std::size_t chapter_pages)
{
    auto const count = typeset.texts.size();
    // The first round looks for eight words on every page, the second for four words on the
    // chapter's pages only. With no pages both limits are 0, so the division by `count` below is
    // not reached.
    for (auto const& [enough_words, pages] : { std::pair { 8uz, count }, { 4, std::min(chapter_pages, count) } }) {
        auto const wanted = opening_letters(passage, enough_words);
        for (std::size_t i = 0; i < pages && !wanted.empty(); ++i) {
            // The search wraps round the end of the book. With 10 pages and first_page 7 it reads
            // 7, 8, 9, 10 and then 1 to 6.
            auto const page = (first_page - 1 + i) % count;
            if (letters_and_digits(typeset.texts[page]).find(wanted) != std::string::npos)
                return page + 1;
        }
    }
    return std::nullopt;
}

std::string size_rule(std::optional<std::string> const& fit, Size page)
{
    constexpr double pixels_per_point = 96.0 / 72;
    auto const pixels = [](double length) { return shortest_decimal(length) + "px"; };
    if (fit == "page")
        return "height: min(calc(100vh - 96px), " + pixels(page.height * pixels_per_point) + "); width: auto; max-width: calc(100% - 26px);";
    if (fit == "width")
        return "width: calc(100% - 26px);";
    if (fit == "actual")
        return "width: " + pixels(page.width * pixels_per_point) + ";";
    // A missing or unknown fit ends here, with the width in points used as pixels, unscaled. A
    // page 432 points wide is at most 432px here, and 576px under "actual" (432 × 96 / 72).
    return "width: min(calc(100% - 26px), " + pixels(page.width) + ");";
}

std::string style_sheet(std::optional<std::string> const& fit, Size page)
{
    auto style = replace_all(carried_file("web/pages-preview.css").value(), "{size}", size_rule(fit, page));
    style = replace_all(style, "{width}", shortest_decimal(page.width));
    return replace_all(style, "{height}", shortest_decimal(page.height));
}

// "pages ix–12", by the numbers printed on the pages that are shown.
std::string showing_text(std::span<std::string const> folios)
{
    auto const has_number = [](std::string const& folio) { return !folio.empty(); };
    auto const first = std::ranges::find_if(folios, has_number);
    if (first == folios.end())
        return {};
    // No check for the end is needed, since a page with a number was found above. The folios "",
    // "ix", "", "12", "" give "pages ix–12", and a single numbered page gives "page ix".
    auto const& last = *std::find_if(folios.rbegin(), folios.rend(), has_number);
    return *first == last ? "page " + last : "pages " + *first + "–" + last;
}

// `page` must be at least 1. A page beyond the list gives the empty string, so a list shorter than
// the document does no harm.
std::string text_of_page(std::vector<std::string> const& texts, std::size_t page) { return page <= texts.size() ? texts[page - 1] : ""; }

std::string page_element(KeptTypeset const& kept, std::size_t page)
{
    // The picture is markup and goes in as it stands, while the excerpt and the folio are text and
    // are escaped. The picture is dereferenced without a check, so `page` must be one of the
    // document's pages.
    auto const& typeset = kept.typeset;
    auto const is_opening = std::ranges::find(typeset.openers, page, &render::pdf::PageMark::page) != typeset.openers.end();
    return "<div class=\"page\" id=\"p" + std::to_string(page) + "\" data-opens=\"" + xml_escape(text_of_page(typeset.excerpts, page)) + "\" data-kind=\""
        + (is_opening ? "opening" : "text") + "\">" + *kept.picture(page) + "<div class=\"folio\">" + xml_escape(text_of_page(typeset.folios, page)) + "</div></div>\n";
}

}

std::optional<std::string> section_id_for_source(std::span<ir::Section const> sections, std::string_view source)
{
    auto const is_meant = [&](ir::Section const& section) { return render::epub::is_meant_by(source, section); };
    // When several sections come from one file, the first of them is taken.
    auto const found = std::ranges::find_if(sections, is_meant);
    return found == sections.end() ? std::nullopt : std::optional(found->id);
}

void keep_only_section(std::vector<ir::Section>& sections, std::string_view id)
{
    // An id that no section has leaves the list empty, so a caller that goes on to use front()
    // must have found the id first.
    std::erase_if(sections, [&](ir::Section const& section) { return section.id != id; });
}

void keep_opening(ir::Section& section, std::uint64_t enough_words)
{
    std::uint64_t words = 0;
    std::size_t blocks = 0;
    // Whole blocks are kept, so the result can run over. With enough_words 320 and blocks of 200,
    // 100 and 90 words, the third is still taken, because 300 is short of 320.
    while (blocks < section.blocks.size() && words < enough_words)
        words += ir::count_words(section.blocks[blocks++]);
    section.blocks.resize(blocks);
}

PageRange pages_to_show(render::pdf::Typeset const& typeset, std::span<ir::Section const> sections, PrintedPageOptions const& options)
{
    auto const count = typeset.document.pages.size();
    auto const range = [&](std::size_t first, std::size_t last, std::size_t scroll_to) {
        // `last` is cut to the document and to twelve pages, but not below `first`: a range from 5
        // to 40 in a book of 30 pages becomes 5 to 16. An empty document gives 1 to 1, so
        // write_pages has to check against the count again.
        return PageRange { first, std::max(std::min({ last, count, first + most_pages - 1 }), first), scroll_to };
    };

    auto const id = options.source ? section_id_for_source(sections, *options.source) : std::nullopt;
    auto const is_chapter = id && !options.source->starts_with(kind_mark);
    auto const opener = is_chapter ? std::ranges::find(typeset.openers, *id, &render::pdf::PageMark::value) : typeset.openers.end();
    auto const has_opener = opener != typeset.openers.end();
    auto const is_of_another_file = [&](render::pdf::PageMark const& mark) {
        auto const section = std::ranges::find(sections, mark.value, &ir::Section::id);
        return section == sections.end() || section->source != options.source;
    };
    // The author's file can have several openers, such as a part and its chapter, so its pages run
    // up to the first opener of another file. Without an opener the search covers the whole book,
    // from page 1 to `count`.
    auto const next_file = std::find_if(opener, typeset.openers.end(), is_of_another_file);
    auto const first_page = has_opener ? opener->page : 1, end_page = next_file == typeset.openers.end() ? count + 1 : next_file->page;
    if (auto const page = options.at ? page_with_passage(typeset, *options.at, first_page, end_page - first_page) : std::nullopt) {
        // Shows both sides of one leaf, which starts on an odd page: page 6 gives 5 to 6, page 7
        // gives 7 to 8. Scrolling still goes to the page that was found.
        auto const leaf = *page % 2 == 1 ? *page : *page - 1;
        return range(leaf, leaf + 1, *page);
    }
    if (has_opener) {
        auto const next = opener + 1;
        // Begins one page before the opener and runs to the page of the next one: openers on 9 and
        // 17 give 8 to 17. The max keeps an opener on page 1 from giving page 0.
        return range(std::max<std::size_t>(opener->page, 2) - 1, next == typeset.openers.end() ? count : next->page, opener->page);
    }
    if (id) {
        // Reached by a "kind:" page and by a section that has no opener of its own.
        auto const start = std::ranges::find(typeset.starts, *id, &render::pdf::PageMark::value);
        if (start != typeset.starts.end())
            return range(start->page, start->page + 1, start->page);
    }
    return range(1, most_pages, 1);
}

std::string write_pages(KeptTypeset const& kept, ir::Book const& book, PrintedPageOptions const& options)
{
    auto const& typeset = kept.typeset;
    auto const count = typeset.document.pages.size();
    auto const [first, last, scroll_to] = pages_to_show(typeset, book.sections, options);

    std::string html = "<!doctype html>\n<html lang=\"en\"><head><meta charset=\"utf-8\"/>\n<title>" + xml_escape(book.meta.title)
        + " — the printed page</title>\n<style>" + style_sheet(options.fit, typeset.page_size) + "</style></head><body data-folvane-preview=\"pages\">\n";
    for (auto page = first; page <= std::min(last, count); ++page)
        html += page_element(kept, page);

    // Stays empty for a chapter on its own, so the parent window is not told numbers that differ
    // from the book's.
    std::string showing;
    if (kept.extent == Extent::OneChapter) {
        html += "<p class=\"where\">This chapter on its own, so the style can be seen without setting the whole book. The numbers in the corners are this chapter's, not the book's.</p>\n";
    } else {
        auto const shown = last - first + 1;
        if (shown < count)
            html += "<p class=\"where\">" + std::to_string(shown) + " of " + std::to_string(count) + " pages. The preview follows the chapter you are writing.</p>\n";
        // There may be fewer folios than pages. Both ends are held within the list, because a span
        // may not be cut beyond its size.
        auto const folios = std::span(typeset.folios).first(std::min(last, typeset.folios.size()));
        showing = showing_text(folios.subspan(std::min(first - 1, folios.size())));
    }

    // The message is sent only when the page sits inside another window, and the target "/" limits
    // it to a parent of the same origin.
    html += "<script>const showing = " + render::epub::js_string(showing)
        + "; if (window.parent && window.parent !== window) window.parent.postMessage({ folvane: \"preview\", showing, provisional: " + (options.provisional ? "true" : "false")
        + " }, \"/\")</script>\n";
    html += "<script>" + replace_all(carried_file("web/pages-preview.js").value(), "{page}", std::to_string(scroll_to)) + "</script>\n</body></html>";
    return html;
}

}
