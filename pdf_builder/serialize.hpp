// All that one PDF file has gathered while it is drawn: its objects, its fonts and pages, the problems found, and the
// jobs that still compress and decode. One thread at a time works with it; jobs see only what they were given.
#pragma once

#include "base/hash.hpp"
#include "pdf_builder/chunk_container.hpp"
#include "pdf_builder/configure.hpp"
#include "pdf_builder/document.hpp"
#include "pdf_builder/interchange/tagging.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/text/font_container.hpp"

#include <concepts>
#include <cstdint>
#include <expected>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <tbb/task_group.h>
#include <type_traits>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_builder::serialize {

enum class ObjectKind : std::uint64_t {
    ExtGState,
    FormXObject,
    Mask,
    Image,
    IccBased,
    IccProfile,
    Separation,
    Shading,
    ShadingPattern,
    TilingPattern,
    EmbeddedFile,
    XyzDestination
};

// What an object is, as a fingerprint. Two objects of different kinds never share one, whatever they hold.
class ContentKey {
public:
    explicit ContentKey(ObjectKind kind) { add(kind); }

    template <typename Plain>
    requires std::is_arithmetic_v<Plain> || std::is_enum_v<Plain>
        ContentKey& add(Plain value)
    {
        bytes_.append(reinterpret_cast<char const*>(&value), sizeof value);
        return *this;
    }
    ContentKey& add(std::string_view text)
    {
        add(text.size());
        bytes_ += text;
        return *this;
    }
    ContentKey& add(Hash128 hash) { return add(hash.low).add(hash.high); }
    ContentKey& add(object::Ref ref) { return add(ref.number); }
    ContentKey& add(geom::Rect const& rect) { return add(rect.left).add(rect.top).add(rect.right).add(rect.bottom); }
    ContentKey& add(Transform const& transform);
    ContentKey& add(graphics::color::DeviceColor const& color);
    ContentKey& add(graphics::color::Color const& color);
    ContentKey& add(stream::Stream const& content);
    template <typename Value> ContentKey& add(std::optional<Value> const& value)
    {
        add(value.has_value());
        return value ? add(*value) : *this;
    }

    Hash128 hash() const { return siphash_128(bytes_); }

private:
    std::string bytes_;
};

struct FinishedPage {
    page::PageSettings settings;
    object::Ref page, contents;
    geom::Rect drawn; // the bounds of all that is on it
    resource::ResourceDictionary resources;
    std::vector<interactive::LinkAnnotation> annotations;
    std::int32_t marked_contents = 0; // how many identifiers it has handed out
    std::optional<std::size_t> struct_parent = {};
    std::vector<object::Ref> written_annotations = {}; // once the document is being finished
};

struct StructParent { // what leads back into the structure tree: the marked content of a page, or one of its annotations
    std::size_t page_index = 0;
    std::optional<std::size_t> annot_index = {};
};

struct HashOfHash {
    std::size_t operator()(Hash128 hash) const { return hash.low; }
};

class SerializeContext {
public:
    explicit SerializeContext(configure::SerializeSettings settings);
    ~SerializeContext(); // waits for the jobs, whatever became of the document

    configure::SerializeSettings const& settings() const { return *settings_; }
    std::shared_ptr<configure::SerializeSettings const> shared_settings() const { return settings_; }
    bool is_before(configure::PdfVersion version) const { return settings_->pdf_version < version; }

    object::Ref new_ref();
    static constexpr object::Ref page_tree = { 1 }, standard_namespace = { 2 }, own_namespace = { 3 };

    // Writes an object under a new number, unless its like is in the document already. The number is taken first:
    // what the object refers to gets higher ones.
    object::Ref register_cached(ContentKey const& key, std::invocable<object::Ref> auto write)
    {
        auto hash = key.hash();
        if (auto known = cache_.find(hash); known != cache_.end())
            return known->second;
        auto ref = new_ref();
        write(ref);
        cache_.emplace(hash, ref);
        return ref;
    }

    // Kept when the standards of this file forbid it, else forgotten.
    void register_validation_error(configure::ValidationError error);

    // Runs beside the drawing. A job owns what it uses, but for a piece of `chunks` that it writes into.
    void start(std::function<void()> job) { jobs_.run(std::move(job)); }
    // Compresses and writes a content stream in a job. Its filters stand between the other entries.
    void write_text_stream(chunk_container::Slot slot, object::Ref ref, object::Dictionary before, std::string bytes, object::Dictionary after);

    void write_page_content(object::Ref ref, std::string bytes, text::ReadyText text);

    std::expected<chunk_container::FileBody, document::DocumentError> finish();

    chunk_container::ChunkContainer chunks;
    std::uint64_t location = 0; // in the source, of what is being drawn; 0 for nowhere
    object::Limits limits; // of all content streams
    bool page_is_open = false;

    std::vector<FinishedPage> pages;
    text::FontMap fonts;
    std::optional<interchange::outline::Outline> outline;
    std::optional<metadata::Metadata> metadata;
    std::optional<interchange::tagging::TagTree> tag_tree;
    std::vector<StructParent> struct_parents; // the place of each is its key
    std::map<std::string, object::Ref> embedded_files; // their specifications, by path
    std::vector<std::pair<object::Ref, interactive::XyzDestination>> xyz_destinations;
    std::map<std::string, std::pair<object::Ref, interactive::XyzDestination>> named_destinations;
    std::vector<std::pair<graphics::color::Colorant, graphics::color::DeviceColor>> spot_colors; // as first seen
    interchange::embed::EmbeddedPdfRegistry embedded_pdfs;

private:
    std::expected<void, document::DocumentError> checked(object::Limits written);

    std::shared_ptr<configure::SerializeSettings const> settings_;
    std::int32_t next_ref_ = 4; // behind the three that are fixed
    std::unordered_map<Hash128, object::Ref, HashOfHash> cache_;
    std::vector<document::ConformanceProblem> problems_;
    tbb::task_group jobs_;
};

}
