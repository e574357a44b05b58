#include "pdf_builder/interchange/embed/extraction.hpp"

#include "pdf_builder/interchange/embed/source.hpp"
#include "pdf_builder/stream.hpp"

#include <algorithm>
#include <map>
#include <qpdf/Pl_String.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <set>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;
using object::Value;

constexpr int deepest_nesting = 100; // of objects inside each other, and of levels in a page tree

std::string without_slash(std::string const& name) { return name.substr(1); }

bool is_named(QPDFObjectHandle value, std::string_view name) { return value.isName() && value.getName() == name; }

// Whether something that a page draws mixes with what lies below: then the page has to be a transparency group.
// Print files allow no group at all, so no page gets one that can do without.
class TransparencySearch {
public:
    bool finds(QPDFObjectHandle value, int depth = 0)
    {
        if (depth > deepest_nesting || (value.isIndirect() && !seen_.insert(value.getObjGen()).second))
            return false;
        if (value.isArray()) {
            auto items = value.getArrayAsVector();
            return std::ranges::any_of(items, [&](auto const& item) { return finds(item, depth + 1); });
        }
        if (value.isStream())
            value = value.getDict();
        if (!value.isDictionary() || is_named(value.getKey("/Type"), "/Page") || is_named(value.getKey("/Type"), "/Pages"))
            return false;
        auto entries = value.getDictAsMap();
        return std::ranges::any_of(entries, [&](auto const& entry) { return mixes(entry.first, entry.second) || finds(entry.second, depth + 1); });
    }

private:
    static bool mixes(std::string const& key, QPDFObjectHandle value)
    {
        if (key == "/ca" || key == "/CA")
            return (value.isReal() && pdf_number(value.getRealValue()) < 1) || (value.isInteger() && value.getIntValue() < 1);
        if (key == "/SMask")
            return !value.isNull() && !is_named(value, "/None");
        if (key == "/BM")
            return !value.isNull() && !is_named(value, "/Normal") && !is_named(value, "/Compatible");
        return key == "/S" && is_named(value, "/Transparency");
    }

    std::set<QPDFObjGen> seen_;
};

class Extraction {
public:
    Extraction(SourcePdf const& source, ExtractionSettings const& settings)
        : source_(source)
        , rgb_space_(settings.rgb_space.has_value())
        , result_ { object::Chunk(settings.layout), {} }
    {
        pdf_.setSuppressWarnings(true);
        auto const& file = *source.data().file;
        pdf_.processMemoryFile("picture", file.data(), file.size());
        if (settings.rgb_space)
            result_.known_outside.emplace(new_ref().number, *settings.rgb_space);
        page_tree_ = new_ref();
        result_.known_outside.emplace(page_tree_.number, settings.page_tree);
    }

    std::expected<ExtractedPages, InvalidPage> run(std::vector<WantedPage> const& pages)
    {
        auto sources = QPDFPageDocumentHelper(pdf_).getAllPages();
        for (auto const& [index, xobject] : pages) {
            if (index >= sources.size())
                return std::unexpected(InvalidPage { index });
            auto ref = new_ref();
            result_.known_outside.emplace(ref.number, xobject);
            write_page(sources[index], source_.data().pages.pages[index], ref);
        }
        while (!wanted_.empty()) {
            auto [object, ref] = wanted_.back();
            wanted_.pop_back();
            write_object(object, ref);
        }
        return std::move(result_);
    }

private:
    static constexpr Ref local_rgb_space = { 1 };

    Ref new_ref() { return { next_++ }; }

    void write_page(QPDFPageObjectHelper page, PdfPage const& display, Ref ref)
    {
        std::string content;
        Pl_String pipeline("page", nullptr, content);
        page.pipeContents(&pipeline);

        auto resources = resources_of(page.getObjectHandle());
        auto const& [sx, kx, ky, sy, tx, ty] = display.display;
        Dictionary form {
            { "Type", Name { "XObject" } },
            { "Subtype", Name { "Form" } },
            { "Filter", Name { "FlateDecode" } },
            { "BBox", Array(display.crop_box.begin(), display.crop_box.end()) },
            { "Matrix", Array { sx, ky, kx, sy, tx, ty } },
            { "Resources", copied_resources(resources, 0) },
        };
        if (TransparencySearch().finds(resources))
            form.add("Group",
                Dictionary {
                    { "Type", Name { "Group" } },
                    { "S", Name { "Transparency" } },
                    { "I", true },
                    { "CS", rgb_space_ ? Value(local_rgb_space) : Value(Name { "DeviceRGB" }) },
                });
        result_.chunk.write_stream(ref, form, stream::deflate(content));
    }

    // A page may leave its resources, or some of them, to the tree above it.
    static QPDFObjectHandle resources_of(QPDFObjectHandle page)
    {
        constexpr char const* categories[] = { "/ExtGState", "/Shading", "/Pattern", "/XObject", "/ColorSpace", "/Font", "/Properties" };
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

    // What asks for plain RGB by name gets the managed space.
    Dictionary copied_resources(QPDFObjectHandle resources, int depth)
    {
        Dictionary copy, spaces;
        for (auto const& [category, value] : resources.getDictAsMap()) {
            if (category == "/ColorSpace" && rgb_space_)
                spaces = copied_dictionary(value, depth + 1);
            else
                copy.add(without_slash(category), copied(value, depth + 1));
        }
        if (rgb_space_) {
            if (std::ranges::find(spaces.entries(), "DefaultRGB", &std::pair<std::string, Value>::first) == spaces.entries().end())
                spaces.add("DefaultRGB", local_rgb_space);
            copy.add("ColorSpace", std::move(spaces));
        }
        return copy;
    }

    Value copied(QPDFObjectHandle value, int depth)
    {
        if (value.isNull()) // also what the file refers to and doesn't hold
            return object::Null {};
        return value.isIndirect() ? Value(local(value)) : copied_direct(value, depth);
    }

    Value copied_direct(QPDFObjectHandle value, int depth)
    {
        if (depth > deepest_nesting)
            throw std::runtime_error("its objects lie too deep inside each other");
        if (value.isBool())
            return value.getBoolValue();
        if (value.isInteger())
            return value.getIntValue();
        if (value.isReal())
            return pdf_number(value.getRealValue());
        if (value.isName())
            return Name { without_slash(value.getName()) };
        if (value.isString())
            return object::ByteString { value.getStringValue() };
        if (value.isDictionary())
            return copied_dictionary(value, depth);
        Array array;
        for (auto const& item : value.getArrayAsVector())
            array.push_back(copied(item, depth + 1));
        return array;
    }

    Dictionary copied_dictionary(QPDFObjectHandle dictionary, int depth)
    {
        bool is_image = is_named(dictionary.getKey("/Subtype"), "/Image");
        Dictionary copy;
        for (auto const& [key, value] : dictionary.getDictAsMap()) {
            if (key == "/Resources" && rgb_space_)
                copy.add("Resources", copied_resources(value, depth + 1));
            else if (key == "/ColorSpace" && is_image && rgb_space_)
                copy.add("ColorSpace", picture_space(value, depth + 1));
            else
                copy.add(without_slash(key), copied(value, depth + 1));
        }
        return copy;
    }

    // A picture names its colour space itself, alone or as the base of a palette.
    Value picture_space(QPDFObjectHandle space, int depth)
    {
        if (is_named(space, "/DeviceRGB"))
            return local_rgb_space;
        if (!space.isArray() || space.getArrayNItems() < 2 || !is_named(space.getArrayItem(0), "/Indexed"))
            return copied(space, depth);
        Array palette;
        for (auto const& item : space.getArrayAsVector())
            palette.push_back(is_named(item, "/DeviceRGB") ? Value(local_rgb_space) : copied(item, depth + 1));
        return palette;
    }

    // The number under which an object of the source goes into the copy. It is copied when it is first asked for.
    Ref local(QPDFObjectHandle object)
    {
        if (object.isDictionary() && is_named(object.getKey("/Type"), "/Pages"))
            return page_tree_;
        auto [known, is_new] = locals_.try_emplace(object.getObjGen());
        if (is_new) {
            known->second = new_ref();
            wanted_.emplace_back(object, known->second);
        }
        return known->second;
    }

    void write_object(QPDFObjectHandle object, Ref ref)
    {
        if (!object.isStream()) {
            result_.chunk.write(ref, copied_direct(object, 0));
            return;
        }
        auto dictionary = object.getDict().shallowCopy();
        dictionary.removeKey("/Length");
        auto data = object.getRawStreamData();
        result_.chunk.write_stream(ref, copied_dictionary(dictionary, 0), { reinterpret_cast<char const*>(data->getBuffer()), data->getSize() });
    }

    SourcePdf const& source_;
    bool rgb_space_;
    QPDF pdf_;
    std::int32_t next_ = 1;
    Ref page_tree_;
    std::map<QPDFObjGen, Ref> locals_;
    std::vector<std::pair<QPDFObjectHandle, Ref>> wanted_;
    ExtractedPages result_;
};

}

std::expected<ExtractedPages, InvalidPage> extract(SourcePdf const& source, std::vector<WantedPage> const& pages, ExtractionSettings const& settings)
{
    return Extraction(source, settings).run(pages);
}

}
