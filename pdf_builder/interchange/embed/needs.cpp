/*
 * Finds out which PDF version, blending, screen colours and absent typefaces a page calls for by
 * walking the objects that its resources reach. find_needs opens the bytes, resources_of gathers
 * what the page and the tree above it name, and Search collects the answer while it descends. The
 * operators of the page itself are read apart from that, since its resources do not lead to them.
 * All of it runs twice on one open document, before and after notes are drawn into the page, so
 * the second run sees what the first has already changed.
 */
#include "pdf_builder/interchange/embed/needs.hpp"

#include "base/pdf_pages.hpp"
#include "pdf_builder/interchange/embed/black_ink.hpp"
#include "pdf_builder/interchange/embed/extraction.hpp"
#include "pdf_builder/interchange/embed/notes.hpp"
#include "pdf_builder/interchange/embed/unseen_text.hpp"

#include <algorithm>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <set>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using configure::PdfVersion;

bool is_below_one(QPDFObjectHandle value)
{
    // A value that is no number counts as opaque, so a missing entry gives false, as does 1, while
    // 0.5 gives true.
    return (value.isReal() && pdf_number(value.getRealValue()) < 1) || (value.isInteger() && value.getIntValue() < 1);
}

// Whether this entry makes its page mix with what lies below.
bool mixes(std::string const& key, QPDFObjectHandle value)
{
    if (key == "/ca" || key == "/CA")
        return is_below_one(value);
    // The soft mask of an image is a stream, neither null nor a name, so it counts here as well as
    // one in a graphics state.
    if (key == "/SMask")
        return !value.isNull() && !is_named(value, "/None");
    return key == "/BM" && !value.isNull() && !is_named(value, "/Normal") && !is_named(value, "/Compatible");
}

bool has_filter(QPDFObjectHandle filters, std::string_view name)
{
    // One filter may stand as a bare name and several as an array; a missing entry is neither and
    // gives false.
    if (!filters.isArray())
        return is_named(filters, name);
    return std::ranges::any_of(filters.getArrayAsVector(), [&](auto filter) { return is_named(filter, name); });
}

PdfVersion version_of(QPDFObjectHandle dictionary)
{
    auto bits = dictionary.getKey("/BitsPerComponent"), type = dictionary.getKey("/Type");
    // Asked first because it needs the highest version of all the cases here.
    if (is_named(dictionary.getKey("/Subtype"), "/OpenType"))
        return PdfVersion::Pdf16;
    auto const is_layer = is_named(type, "/OCG") || is_named(type, "/OCMD"); // which older programs show even when it is hidden
    // An image with 16 bits per component gives Pdf15, one with 8 gives Pdf14.
    auto const is_deep = is_named(dictionary.getKey("/Subtype"), "/Image") && bits.isInteger() && bits.getIntValue() == 16;
    return is_layer || is_deep || has_filter(dictionary.getKey("/Filter"), "/JPXDecode") ? PdfVersion::Pdf15 : PdfVersion::Pdf14;
}

// A font that the file only names, trusting that every machine has it.
bool is_missing(QPDFObjectHandle font)
{
    // Composite fonts are left out because the search reaches the font below them, which has the
    // descriptor; Type 3 fonts carry their shapes as streams.
    constexpr std::string_view kinds[] = { "/Type1", "/MMType1", "/TrueType", "/CIDFontType0", "/CIDFontType2" };
    auto const is_of_a_kind = std::ranges::any_of(kinds, [&](auto kind) { return is_named(font.getKey("/Subtype"), kind); });
    auto descriptor = font.getKey("/FontDescriptor");
    return is_of_a_kind && is_named(font.getKey("/Type"), "/Font")
        && !(descriptor.isDictionary() && (descriptor.hasKey("/FontFile") || descriptor.hasKey("/FontFile2") || descriptor.hasKey("/FontFile3")));
}

class Search {
public:
    void look_into(QPDFObjectHandle value, int depth = 0)
    {
        // Objects may refer to each other in circles, and the set of seen numbers ends these.
        // Direct objects have no number of their own, so only the depth limits them.
        if (depth > deepest_nesting || (value.isIndirect() && !seen_.insert(value.getObjGen()).second))
            return;
        if (value.isArray()) {
            for (auto const& item : value.getArrayAsVector())
                look_into(item, depth + 1);
            return;
        }
        if (value.isStream()) {
            note_colours_of(value);
            // A stream goes on as its dictionary, so that its filter, mask and subtype are
            // examined below.
            value = value.getDict();
        }
        // A colour space with parameters is an array that begins with its name, so the walk
        // through arrays brings that name here.
        if (value.isName())
            found.screen_colours |= std::ranges::count(screen_spaces, value.getName()) > 0;
        // Links back to a page would otherwise draw the needs of other pages into this one.
        if (!value.isDictionary() || is_named(value.getKey("/Type"), "/Page") || is_named(value.getKey("/Type"), "/Pages"))
            return;

        found.version = std::max(found.version, version_of(value));
        if (is_missing(value)) {
            auto name = value.getKey("/BaseFont");
            // The name starts with a slash, which is cut off: /Arial becomes Arial. Two font
            // objects of one name are listed twice.
            found.missing_fonts.push_back(name.isName() ? name.getName().substr(1) : "a font without a name");
        }
        for (auto const& [key, entry] : value.getDictAsMap()) {
            found.transparency |= mixes(key, entry);
            look_into(entry, depth + 1);
        }
    }

    PageNeeds found;

private:
    void note_colours_of(QPDFObjectHandle stream)
    {
        // Only forms and patterns are read as operators here; the bytes of an image or a font file
        // would make no sense as such.
        if (!is_named(stream.getDict().getKey("/Subtype"), "/Form") && !stream.getDict().hasKey("/PatternType"))
            return;
        GreysInBlackInk colours;
        stream.filterAsContents(&colours);
        found.screen_colours |= colours.met_colours();
    }

    static constexpr std::string_view screen_spaces[] = { "/DeviceRGB", "/CalRGB", "/CalGray", "/ICCBased", "/Lab" };
    std::set<QPDFObjGen> seen_;
};

}

// Climbs from the page to the root, and the nearest entry wins: with F1 on the page and F1 and F2
// above it, the result has the page's F1 and the F2 from above. The level limit also ends a tree
// that runs in a circle.
QPDFObjectHandle resources_of(QPDFObjectHandle page)
{
    constexpr char const* categories[] = { "/ExtGState", "/Shading", "/Pattern", "/XObject", "/ColorSpace", "/Font", "/Properties" };
    // The lists are new and only their values are shared, so taking a name out of them leaves the
    // page's own dictionaries alone.
    auto gathered = QPDFObjectHandle::newDictionary();
    for (int level = 0; level < deepest_nesting && page.isDictionary(); ++level, page = page.getKey("/Parent")) {
        auto resources = page.getKey("/Resources");
        for (auto const* category : categories) {
            auto named = resources.isDictionary() ? resources.getKey(category) : QPDFObjectHandle::newNull();
            if (!named.isDictionary())
                continue;
            if (!gathered.hasKey(category))
                gathered.replaceKey(category, QPDFObjectHandle::newDictionary());
            for (auto const& [name, value] : named.getDictAsMap())
                if (!gathered.getKey(category).hasKey(name))
                    gathered.getKey(category).replaceKey(name, value);
        }
    }
    return gathered;
}

PageNeeds needs_of(QPDFObjectHandle resources)
{
    Search search;
    search.look_into(resources);
    return std::move(search.found);
}

PageNeeds find_needs(std::string_view file, std::size_t page_index)
{
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    // QPDF reads from these bytes without copying them, so they must outlive it.
    pdf.processMemoryFile("picture", file.data(), file.size());
    auto const find = [&] {
        auto page = QPDFPageDocumentHelper(pdf).getAllPages().at(page_index);
        auto const resources = resources_of(page.getObjectHandle());
        // Has to come before needs_of, which would otherwise report typefaces that only unseen
        // words use.
        forget_unseen_text(page, resources);
        auto needs = needs_of(resources);
        GreysInBlackInk colours;
        page.filterContents(&colours);
        needs.screen_colours |= colours.met_colours();
        return needs;
    };
    // Stands outside the try block, so damage in the page itself, or an index beyond the last
    // page, reaches the caller.
    auto const without_notes = find();
    try {
        draw_notes_on_pages(pdf, { &page_index, 1 });
        auto needs = find();
        // With one missing typeface before the notes and two after, the list goes back to the one.
        // Colours and transparency stay as found with the notes.
        if (needs.missing_fonts.size() > without_notes.missing_fonts.size()) { // typed into a form, in what each viewer has at hand
            needs.missing_fonts = without_notes.missing_fonts;
            needs.version = PdfVersion::Pdf20; // so that the page is taken as a viewer shows it
        }
        return needs;
    } catch (std::exception const&) { // a note is damaged, and will be left out
        return without_notes;
    }
}

}
