#include "pdf_builder/interchange/embed/extraction.hpp"

#include "pdf_builder/interchange/embed/black_ink.hpp"
#include "pdf_builder/interchange/embed/needs.hpp"
#include "pdf_builder/interchange/embed/notes.hpp"
#include "pdf_builder/interchange/embed/unseen_text.hpp"
#include "pdf_builder/stream.hpp"

#include <algorithm>
#include <map>
#include <qpdf/Pl_String.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

namespace folvane::pdf_builder::interchange::embed {

namespace {

using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;
using object::Value;

std::string without_slash(std::string const& name) { return name.substr(1); }

class Extraction {
public:
    Extraction(std::string_view file, ExtractionSettings const& settings)
        : settings_(settings)
        , rgb_space_(settings.rgb_space.has_value())
        , result_ { object::Chunk(settings.layout), {} }
    {
        pdf_.setSuppressWarnings(true);
        pdf_.processMemoryFile("picture", file.data(), file.size());
        if (settings.rgb_space)
            result_.known_outside.emplace(new_ref().number, *settings.rgb_space);
        page_tree_ = new_ref();
        result_.known_outside.emplace(page_tree_.number, settings.page_tree);
    }

    void draw_notes(std::span<WantedPage const> pages)
    {
        std::vector<std::size_t> indices;
        std::ranges::transform(pages, std::back_inserter(indices), &WantedPage::index);
        draw_notes_on_pages(pdf_, indices);
    }

    std::expected<ExtractedPages, EmbeddedPageError> run(std::span<WantedPage const> pages)
    {
        auto sources = QPDFPageDocumentHelper(pdf_).getAllPages();
        for (auto const& [index, xobject, shown] : pages) {
            if (index >= sources.size())
                return std::unexpected(InvalidPage { index });
            auto resources = resources_of(sources[index].getObjectHandle());
            if (settings_.greys_in_black_ink) // it is for a press, which asks for the typefaces; on a screen such words can be searched
                forget_unseen_text(sources[index], resources);
            auto const needs = needs_of(resources);
            if (needs.version > settings_.version)
                return std::unexpected(VersionTooHigh { needs.version });
            keeps_groups_ |= needs.transparency;
            auto ref = new_ref();
            result_.known_outside.emplace(ref.number, xobject);
            write_page(sources[index], resources, needs, shown, ref);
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

    void write_page(QPDFPageObjectHelper page, QPDFObjectHandle resources, PageNeeds const& needs, PdfPage const& shown, Ref ref)
    {
        std::string content;
        Pl_String pipeline("page", nullptr, content);
        GreysInBlackInk greys(settings_.type_alone_in_black_ink);
        if (settings_.greys_in_black_ink)
            page.filterContents(&greys, &pipeline);
        else
            page.pipeContents(&pipeline);

        auto const& [sx, kx, ky, sy, tx, ty] = shown.display;
        Dictionary form {
            { "Type", Name { "XObject" } },
            { "Subtype", Name { "Form" } },
            { "Filter", Name { "FlateDecode" } },
            { "BBox", Array(shown.crop_box.begin(), shown.crop_box.end()) },
            { "Matrix", Array { sx, ky, kx, sy, tx, ty } },
            { "Resources", copied_resources(resources, 0) },
        };
        if (needs.transparency)
            form.add("Group",
                Dictionary {
                    { "Type", Name { "Group" } },
                    { "S", Name { "Transparency" } },
                    { "I", true },
                    { "CS", rgb_space_ ? Value(local_rgb_space) : Value(Name { "DeviceRGB" }) },
                });
        result_.chunk.write_stream(ref, form, stream::deflate(content));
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
            if (key == "/Group" && !keeps_groups_)
                continue;
            if (key == "/FontFile2")
                state_length(value);
            if (key == "/Resources" && rgb_space_)
                copy.add("Resources", copied_resources(value, depth + 1));
            else if (key == "/ColorSpace" && is_image && rgb_space_)
                copy.add("ColorSpace", picture_space(value, depth + 1));
            else
                copy.add(without_slash(key), copied(value, depth + 1));
        }
        return copy;
    }

    // Presses ask how long a TrueType program is, and not every file says so. One that can't be unpacked stays as it is.
    static void state_length(QPDFObjectHandle program)
    {
        if (!program.isStream() || program.getDict().hasKey("/Length1"))
            return;
        std::string data;
        Pl_String pipeline("typeface", nullptr, data);
        auto is_unpacked = false;
        if (program.pipeStreamData(&pipeline, &is_unpacked, 0, qpdf_dl_generalized, true) && is_unpacked)
            program.getDict().replaceKey("/Length1", QPDFObjectHandle::newInteger(static_cast<long long>(data.size())));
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
        if (settings_.greys_in_black_ink && (is_named(dictionary.getKey("/Subtype"), "/Form") || dictionary.hasKey("/PatternType"))) {
            std::string content;
            Pl_String pipeline("form", nullptr, content);
            GreysInBlackInk greys(settings_.type_alone_in_black_ink);
            object.filterAsContents(&greys, &pipeline);
            dictionary.replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
            dictionary.removeKey("/DecodeParms");
            result_.chunk.write_stream(ref, copied_dictionary(dictionary, 0), stream::deflate(content));
            return;
        }
        auto data = object.getRawStreamData();
        result_.chunk.write_stream(ref, copied_dictionary(dictionary, 0), { reinterpret_cast<char const*>(data->getBuffer()), data->getSize() });
    }

    ExtractionSettings const& settings_;
    bool rgb_space_;
    bool keeps_groups_ = false; // many programs make groups of what is opaque, and print files allow none
    QPDF pdf_;
    std::int32_t next_ = 1;
    Ref page_tree_;
    std::map<QPDFObjGen, Ref> locals_;
    std::vector<std::pair<QPDFObjectHandle, Ref>> wanted_;
    ExtractedPages result_;
};

}

std::expected<ExtractedPages, EmbeddedPageError> extract_here(std::string_view file, std::span<WantedPage const> pages, ExtractionSettings const& settings)
{
    try {
        Extraction extraction(file, settings);
        extraction.draw_notes(pages);
        return extraction.run(pages);
    } catch (std::exception const&) { // a note may be damaged, and the page itself be sound
        return Extraction(file, settings).run(pages);
    }
}

}
