// All objects of a document, sorted by what they are. Their order here is their order in the file, whenever they
// were written: the page tree comes first, the catalog last.
#pragma once

#include "pdf_builder/document.hpp"
#include "pdf_builder/metadata/description.hpp"
#include "pdf_builder/object.hpp"

#include <array>
#include <cstddef>
#include <deque>
#include <expected>
#include <optional>
#include <string>
#include <unordered_map>

namespace folvane::pdf_builder::chunk_container {

enum class Slot : std::size_t {
    PageTree,
    Outline,
    PageLabelTree,
    OutputIntents,
    StructureTree,
    StructureElements,
    PageLabels,
    Annotations,
    ColorSpaces,
    Destinations,
    GraphicsStates,
    Resources,
    Masks,
    Fonts,
    Functions,
    ShadingPatterns,
    Pages,
    FileSpecifications,
    EmbeddedPages,
    FontStreams,
    Shadings,
    TilingPatterns,
    PageContents,
    EmbeddedFileStreams,
    ColorProfiles,
    FormXObjects,
    Images,
    Metadata
};
constexpr std::size_t slot_count = 28;

struct Piece { // jobs write into pieces of their own
    object::Chunk chunk;
    std::optional<document::DocumentError> failure = {};
    // Set when the chunk counts its objects by itself: those that the document knows by other numbers.
    std::optional<std::unordered_map<std::int32_t, object::Ref>> known_outside = {};
};

class ChunkContainer {
public:
    explicit ChunkContainer(object::Layout layout)
        : layout_(layout)
    {
    }

    object::Chunk& shared(Slot slot); // where small objects of one kind lie together
    Piece& add(Slot slot); // for one object alone; it stays where it is

    void set_root(Slot slot, object::Ref root) { roots_[index(slot)] = root; }
    std::optional<object::Ref> root(Slot slot) const { return roots_[index(slot)]; }

    std::array<std::deque<Piece>, slot_count>& pieces() { return pieces_; }
    object::Layout layout() const { return layout_; }

private:
    static std::size_t index(Slot slot) { return static_cast<std::size_t>(slot); }

    object::Layout layout_;
    std::array<std::deque<Piece>, slot_count> pieces_;
    std::array<std::optional<object::Ref>, slot_count> roots_;
};

struct FileBody { // the file up to its cross-reference table
    object::Chunk objects;
    object::Ref catalog = {}, info = {}; // no info: 0
    metadata::FileIdentifiers identifiers = {};
};

// Numbers all objects anew and adds what can only be written at the end. The jobs are done by now.
std::expected<FileBody, document::DocumentError> assemble(serialize::SerializeContext& context);

}
