/*
 * Writes an attached file as two objects, a stream with its bytes and a specification that names
 * and describes it, and records the specification under the file's path. embed_file leads: it
 * builds a key from the attachment, and on the way to a new entry has the data written first,
 * because the specification refers to it. Details that the attachment lacks are reported as
 * validation errors, and their entries are left out.
 */
#include "pdf_builder/interchange/embedded_file.hpp"

#include "pdf_builder/metadata/description.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::interchange::embedded_file {

namespace {

using chunk_container::Slot;
using configure::AttachedFileProblem;
using object::Dictionary;
using object::Name;
using object::Ref;

void report(serialize::SerializeContext& context, EmbeddedFile const& file, AttachedFileProblem problem)
{
    context.register_validation_error({ configure::Problem::AttachedFile, file.location, problem });
}

stream::StreamData encoded(EmbeddedFile const& file, configure::SerializeSettings const& settings)
{
    constexpr std::size_t most_percent = 75;
    // An explicit choice is followed whatever it saves. Without one, empty data is not tried,
    // which also keeps the division below from dividing by zero. The percentage is rounded down:
    // 1000 bytes packed into 759 give 75 and stay packed, 760 give 76 and go in plain.
    if (file.compress.value_or(!file.data->empty())) {
        auto compressed = stream::deflate(*file.data);
        if (file.compress.has_value() || compressed.size() * 100 / file.data->size() <= most_percent)
            return stream::encoded_bytes(std::move(compressed), stream::Filter::Flate, settings);
    }
    return stream::encoded_bytes(*file.data, std::nullopt, settings);
}

Ref write_data(serialize::SerializeContext& context, EmbeddedFile const& file)
{
    auto data = encoded(file, context.settings());
    // Size is the length before packing, not that of the stream.
    Dictionary entries { { "Type", Name { "EmbeddedFile" } } }, parameters { { "Size", file.data->size() } };
    stream::add_filters(entries, data);
    if (file.media_type)
        entries.add("Subtype", Name { *file.media_type });
    else
        report(context, file, AttachedFileProblem::NoMediaType);
    if (file.modification_date)
        parameters.add("ModDate", object::TextString { metadata::pdf_date(*file.modification_date) });
    else
        report(context, file, AttachedFileProblem::NoDate);
    entries.add("Params", std::move(parameters));

    auto ref = context.new_ref();
    context.chunks.add(Slot::EmbeddedFileStreams).chunk.write_stream(ref, entries, data.bytes);
    return ref;
}

Dictionary specification(serialize::SerializeContext& context, EmbeddedFile const& file, Ref data)
{
    // In the order of AssociationKind, whose value is the index; a new kind needs its name at the
    // same place.
    constexpr char const* relationships[] = { "Source", "Data", "Alternative", "Supplement", "Unspecified" };
    Dictionary entries { { "Type", Name { "Filespec" } }, { "F", object::ByteString { file.path } } }, streams { { "F", data } };
    // Both names lead to the same stream, so the data is not stored twice.
    if (!context.is_before(configure::PdfVersion::Pdf17)) {
        entries.add("UF", object::TextString { file.path });
        streams.add("UF", data);
    }
    entries.add("EF", std::move(streams));
    if (knows_associated_files(context))
        entries.add("AFRelationship", Name { relationships[static_cast<std::size_t>(file.relationship)] });
    if (file.description)
        entries.add("Desc", object::TextString { *file.description });
    else
        report(context, file, AttachedFileProblem::NoDescription);
    return entries;
}

}

bool embed_file(serialize::SerializeContext& context, EmbeddedFile const& file)
{
    serialize::ContentKey key(serialize::ObjectKind::EmbeddedFile);
    // The data enters as a hash with its length. Attachments that differ only in location count as
    // different.
    key.add(file.path).add(file.media_type).add(file.description).add(file.relationship).add(siphash_128_with_length(*file.data));
    key.add(file.modification_date ? metadata::pdf_date(*file.modification_date) : "").add(file.compress).add(file.location);
    auto ref = context.register_cached(key, [&](Ref own) {
        report(context, file, AttachedFileProblem::Present);
        auto entries = specification(context, file, write_data(context, file));
        context.chunks.shared(Slot::FileSpecifications).write(own, entries);
    });
    // A later file takes over the path. Attaching the same file again finds its path taken, too,
    // and gives false.
    return context.embedded_files.insert_or_assign(file.path, ref).second;
}

bool knows_associated_files(serialize::SerializeContext const& context)
{
    auto level = context.settings().pdf_a;
    // The range relies on the order of PdfALevel, with the levels of PDF/A-3 side by side from A3a
    // to A3u.
    return !context.is_before(configure::PdfVersion::Pdf20) || (level >= configure::PdfALevel::A3a && level <= configure::PdfALevel::A3u);
}

}
