/*
 * Puts the finished pieces of a document together into the body of a PDF. The objects are numbered
 * in the order in which they will stand in the file, then the pieces are copied into one chunk
 * while their references are rewritten. The information dictionary, the XMP packet and the catalog
 * follow and draw their numbers from the same Numbering. Those steps can't change places: the
 * packet takes the identifiers, which are made from the bytes written before it, and the catalog
 * points at the packet.
 */
#include "pdf_builder/chunk_container.hpp"

#include "base/internal_fault.hpp"
#include "base/result.hpp"
#include "pdf_builder/metadata/description.hpp"
#include "pdf_builder/serialize.hpp"

#include <limits>

namespace folvane::pdf_builder::chunk_container {

namespace {

using object::Array;
using object::Chunk;
using object::Dictionary;
using object::Name;
using object::Ref;

// 16 bytes. The second line tells programs that carry files around that this one isn't text.
std::string header(configure::SerializeSettings const& settings)
{
    // PDF/A demands four bytes above 127 in this comment, so the plain letters are left to files
    // that are hex encoded and claim no PDF/A level.
    bool is_ascii = settings.hex_encode_binary && !settings.pdf_a;
    return "%PDF-" + std::string(configure::digits(settings.pdf_version)) + "\n%" + std::string(4, is_ascii ? 'A' : '\x80') + "\n\n";
}

// An embedded page counts its objects from 1. Those that the document knows get its numbers, the others new ones.
Chunk in_numbers_of(serialize::SerializeContext& context, Piece const& piece)
{
    // A copy, because the numbers added below hold for this piece alone: two embedded pages both
    // have an object 1, and they are different objects.
    auto known = *piece.known_outside;
    Chunk renumbered(context.chunks.layout());
    renumbered.reserve(piece.chunk.bytes().size());
    renumbered.append(piece.chunk, [&](Ref local) {
        // With 1 known as 40, local 1 becomes 40. Local 2 takes a new number at its first mention
        // and finds it again at each later one.
        auto [entry, is_new] = known.try_emplace(local.number);
        if (is_new)
            entry->second = context.new_ref();
        return entry->second;
    });
    return renumbered;
}

// Leads from the numbers that objects had while they were written to those in the file. Numbers
// start at 1, as PDF keeps 0 for the head of its list of free objects. Objects written after the
// joining call next() themselves and have no old number to look up.
class Numbering {
public:
    Ref next()
    {
        // The highest number given is 2147483646, so that one more, which a trailer states as its
        // Size, still fits into 32 bits.
        if (last_ == std::numeric_limits<std::int32_t>::max() - 1)
            throw InternalFault("The PDF has more objects than can be numbered.");
        return { ++last_ };
    }

    // Old numbers must be unique across all pieces: a second add would replace the first entry,
    // and references to the earlier object would lead to the later one.
    void add(Ref old) { numbers_[old.number] = next(); }

    // Works only once all objects were added. A reader takes a reference to a missing object for
    // null without a word, so the work stops here instead.
    Ref of(Ref old) const
    {
        auto number = numbers_.find(old.number);
        if (number == numbers_.end())
            throw InternalFault("The PDF refers to an object that was never written.");
        return number->second;
    }

private:
    std::int32_t last_ = 0;
    std::unordered_map<std::int32_t, Ref> numbers_;
};

// Walks slots and pieces in the same order as joined, which makes the numbers rise through the
// file. The first failed piece in that order ends the walk, and its error is handed on.
std::expected<Numbering, document::DocumentError> number_objects(serialize::SerializeContext& context)
{
    Numbering numbering;
    for (auto& slot : context.chunks.pieces())
        for (auto& piece : slot) {
            if (piece.failure)
                return std::unexpected(std::move(*piece.failure));
            // Before its objects are added, since their own numbers would collide with those of
            // the document.
            if (piece.known_outside)
                piece.chunk = in_numbers_of(context, piece);
            for (auto const& object : piece.chunk.objects())
                numbering.add(object.ref);
        }
    return numbering;
}

// Needs the complete numbering, as a piece may refer to objects in a later slot. The sizes are
// summed in a pass of their own because the second pass empties the pieces.
Chunk joined(serialize::SerializeContext& context, Numbering const& numbering)
{
    std::size_t size = 0;
    for (auto const& slot : context.chunks.pieces())
        for (auto const& piece : slot)
            size += piece.chunk.bytes().size();

    Chunk body(context.chunks.layout(), header(context.settings()));
    // New numbers can have more digits than the old ones, hence the margin: pieces of 1,000,000
    // bytes reserve 1,100,200.
    body.reserve(size + size / 10 + 200);
    for (auto& slot : context.chunks.pieces())
        for (auto& piece : slot) {
            body.append(piece.chunk, [&](Ref old) { return numbering.of(old); });
            piece.chunk = Chunk(); // a book of pictures needn't be held twice
        }
    return body;
}

// One flat node; the map keeps the names in the order of their bytes.
Dictionary name_tree(auto const& map, auto ref_of)
{
    // Keys and values alternate in one array: "a" and "b" give [(a) 5 0 R (b) 6 0 R].
    Array names;
    for (auto const& [name, entry] : map) {
        names.push_back(object::ByteString { name });
        names.push_back(ref_of(entry));
    }
    return { { "Names", std::move(names) } };
}

void add_names(Dictionary& catalog, serialize::SerializeContext const& context, Numbering const& numbering)
{
    auto const& files = context.embedded_files;
    Dictionary names;
    if (!context.named_destinations.empty())
        names.add("Dests", name_tree(context.named_destinations, [&](auto const& destination) { return numbering.of(destination.first); }));
    if (!files.empty() || context.settings().pdf_a == configure::PdfALevel::A4f) // "f" is for attached files: it wants even an empty list
        names.add("EmbeddedFiles", name_tree(files, [&](Ref file) { return numbering.of(file); }));
    if (!names.entries().empty())
        catalog.add("Names", std::move(names));

    // The same files once more, now tied to the document as a whole. Both lists ask the numbering
    // and so point at the same objects.
    Array associated;
    for (auto const& [path, file] : files)
        associated.push_back(numbering.of(file));
    if (!associated.empty() && interchange::embedded_file::knows_associated_files(context))
        catalog.add("AF", std::move(associated));
}

// The key Suspects came with PDF 1.6 and is deprecated in 2.0, so only the two versions between
// get it.
Dictionary mark_info(configure::PdfVersion version)
{
    Dictionary info { { "Marked", true } };
    if (version == configure::PdfVersion::Pdf16 || version == configure::PdfVersion::Pdf17)
        info.add("Suspects", false);
    return info;
}

Dictionary viewer_preferences(serialize::SerializeContext const& context, std::optional<metadata::TextDirection> direction)
{
    Dictionary preferences;
    if (context.settings().pdf_ua)
        preferences.add("DisplayDocTitle", true);
    if (direction)
        preferences.add("Direction", Name { *direction == metadata::TextDirection::LeftToRight ? "L2R" : "R2L" });
    return preferences;
}

Dictionary catalog(serialize::SerializeContext& context, Numbering const& numbering, std::optional<Ref> xmp)
{
    auto const metadata = context.metadata.value_or(metadata::Metadata {});
    Dictionary catalog { { "Type", Name { "Catalog" } } };
    // Roots carry old numbers and go through the numbering. The XMP reference is final already and
    // must not. A slot without a root leaves its key out.
    auto add_root = [&](char const* key, Slot slot) {
        if (auto root = context.chunks.root(slot))
            catalog.add(key, numbering.of(*root));
    };

    add_root("Pages", Slot::PageTree);
    if (xmp)
        catalog.add("Metadata", *xmp);
    add_root("PageLabels", Slot::PageLabelTree);
    add_root("OutputIntents", Slot::OutputIntents);
    if (metadata.language)
        catalog.add("Lang", object::TextString { *metadata.language });
    else
        context.register_validation_error({ configure::Problem::NoLanguage });
    add_root("StructTreeRoot", Slot::StructureTree);
    if (context.chunks.root(Slot::StructureTree))
        catalog.add("MarkInfo", mark_info(context.settings().pdf_version));

    if (auto preferences = viewer_preferences(context, metadata.text_direction); !preferences.entries().empty())
        catalog.add("ViewerPreferences", std::move(preferences));
    if (metadata.page_layout) {
        // The value of the page layout is the index, so the names must keep the order of that
        // enum. The last two came with PDF 1.5; for an older file the key is left out.
        constexpr char const* names[] = { "SinglePage", "OneColumn", "TwoColumnLeft", "TwoColumnRight", "TwoPageLeft", "TwoPageRight" };
        bool is_new = *metadata.page_layout >= metadata::PageLayout::TwoPageLeft;
        if (!is_new || !context.is_before(configure::PdfVersion::Pdf15))
            catalog.add("PageLayout", Name { names[static_cast<std::size_t>(*metadata.page_layout)] });
    }
    add_root("Outlines", Slot::Outline);
    add_names(catalog, context, numbering);
    return catalog;
}

}

Chunk& ChunkContainer::shared(Slot slot)
{
    auto& pieces = pieces_[index(slot)];
    return pieces.empty() ? add(slot).chunk : pieces.front().chunk;
}

// A deque that grows at its end leaves its elements in place, so a job can keep the reference
// while further pieces are added.
Piece& ChunkContainer::add(Slot slot)
{
    return pieces_[index(slot)].emplace_back(Piece { Chunk(layout_) });
}

std::expected<FileBody, document::DocumentError> assemble(serialize::SerializeContext& context)
{
    auto numbering = TRY(number_objects(context));
    FileBody body { .objects = joined(context, numbering) };

    if (auto info = metadata::document_info(context)) {
        auto number = numbering.next();
        if (!info->entries().empty()) {
            body.info = number;
            body.objects.write(number, *info);
        }
    }
    body.identifiers = metadata::file_identifiers(context, body.objects.bytes());

    auto packet = metadata::xmp_packet(context, body.identifiers);
    std::optional<Ref> xmp;
    if (context.settings().write_xmp) {
        xmp = numbering.next();
        body.objects.write_stream(*xmp, { { "Type", Name { "Metadata" } }, { "Subtype", Name { "XML" } } }, packet);
    }
    auto root = catalog(context, numbering, xmp);
    // The last number of all: the catalog points at the roots and at the packet, whose numbers
    // must be settled by then.
    body.catalog = numbering.next();
    body.objects.write(body.catalog, root);
    return body;
}

}
