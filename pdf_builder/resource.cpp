/*
 * Names the objects of one content stream and writes the dictionary that leads from the names back
 * to them. The builder gives a name while the stream is being made; the dictionary works it out
 * again from the same place. So a list may only grow at its end, or names already in the stream
 * would lead elsewhere.
 */
#include "pdf_builder/resource.hpp"

#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::resource {

namespace {

struct KindNames {
    char const *prefix, *key;
};
// The rows follow the order of Kind, whose value is the index.
constexpr KindNames names[kind_count] = {
    { "c", "ColorSpace" },
    { "g", "ExtGState" },
    { "p", "Pattern" },
    { "x", "XObject" },
    { "s", "Shading" },
    { "f", "Font" },
};

std::string name_of(std::size_t kind, std::size_t place) { return names[kind].prefix + std::to_string(place); }

}

object::Value ResourceDictionary::written(serialize::SerializeContext& context) const
{
    bool is_old = context.is_before(configure::PdfVersion::Pdf20);
    bool is_empty = std::ranges::all_of(objects, &std::vector<object::Ref>::empty);
    if (!is_old && is_empty)
        return object::Dictionary {};

    object::Dictionary dictionary;
    // PDF 2.0 deprecates ProcSet. Older files get it, and so get an object even when nothing is
    // used.
    if (is_old)
        dictionary.add("ProcSet", object::Array { object::Name { "PDF" }, object::Name { "Text" }, object::Name { "ImageC" }, object::Name { "ImageB" } });
    for (std::size_t kind = 0; kind < kind_count; ++kind) {
        if (objects[kind].empty())
            continue;
        object::Dictionary named;
        for (std::size_t place = 0; place < objects[kind].size(); ++place)
            named.add(name_of(kind, place), objects[kind][place]);
        dictionary.add(names[kind].key, std::move(named));
    }

    auto ref = context.new_ref();
    context.chunks.shared(chunk_container::Slot::Resources).write(ref, dictionary);
    return ref;
}

std::string ResourceDictionaryBuilder::name(Kind kind, object::Ref object)
{
    auto index = static_cast<std::size_t>(kind);
    auto& objects = dictionary_.objects[index];
    // size() is the place a new object will take: the references 9, 12, 9 of kind ExtGState get
    // g0, g1, g0.
    auto [known, is_new] = places_[index].try_emplace(object.number, objects.size());
    if (is_new)
        objects.push_back(object);
    return name_of(index, known->second);
}

}
