/*
 * Collects a document in one serialize context and turns it into the bytes of a file. The setters
 * store their input in that context or register it there, and pages draw into it one at a time,
 * guarded by the flag page_is_open. finish then closes the context, takes the bytes of its objects
 * and appends the cross-reference table and the trailer. The offsets in that table count from the
 * start of those bytes, so nothing may be put before them.
 */
#include "pdf_builder/document.hpp"

#include "base/internal_fault.hpp"
#include "base/number.hpp"
#include "pdf_builder/interactive/writing.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::document {

namespace {

// One classic table from object 0 on; those who read our files back know no other.
void write_cross_references(std::string& file, chunk_container::FileBody const& body, object::Layout layout)
{
    // Readers find an entry by its number times 20 bytes, so each has ten digits of offset and ten
    // more characters, line end included.
    constexpr std::size_t offset_digits = 10;
    std::vector<std::size_t> offsets(1);
    for (auto const& [offset, ref] : body.objects.objects()) {
        auto number = static_cast<std::size_t>(ref.number);
        offsets.resize(std::max(offsets.size(), number + 1));
        // An offset of 0 means "not seen yet". That works because a PDF opens with its header, so
        // no object starts at byte 0.
        if (offsets[number] != 0)
            throw InternalFault("The PDF has two objects with the number " + std::to_string(number) + ".");
        offsets[number] = offset;
    }

    auto start = file.size();
    file += "xref\n0 " + std::to_string(offsets.size()) + "\n0000000000 65535 f \n";
    // A gap in the numbers keeps offset 0 and becomes a free entry: with objects 1 and 3 alone,
    // the table has four entries and number 2 is marked f.
    for (std::size_t number = 1; number < offsets.size(); ++number)
        file += zero_padded(offsets[number], offset_digits) + (offsets[number] != 0 ? " 00000 n \n" : " 65535 f \n");

    object::Dictionary trailer { { "Size", offsets.size() }, { "Root", body.catalog } };
    if (body.info.number != 0)
        trailer.add("Info", body.info);
    trailer.add("ID", object::Array { object::ByteString { body.identifiers.document }, object::ByteString { body.identifiers.instance } });
    file += "trailer\n" + object::written(trailer, layout) + "\nstartxref\n" + std::to_string(start) + "\n%%EOF\n";
}

}

Document::Document(configure::SerializeSettings settings)
    : context_(std::make_unique<serialize::SerializeContext>(std::move(settings)))
{
}

// After a move the old document holds a null context, and its methods must not be called again.
Document::Document(Document&&) noexcept = default;
Document::~Document() = default;

page::Page Document::start_page_with(page::PageSettings settings)
{
    if (std::exchange(context_->page_is_open, true))
        throw InternalFault("A page was begun before the one before it was finished.");
    return page::Page(*context_, std::move(settings));
}

page::Page Document::start_page() { return start_page_with({}); }

void Document::set_outline(interchange::outline::Outline outline)
{
    // An empty outline counts only where a standard asks for one: there it is written, and will do.
    auto const& settings = context_->settings();
    if (!outline.empty() || configure::prohibits(settings.pdf_ua, settings.pdf_a, { configure::Problem::NoOutline }))
        context_->outline = std::move(outline);
}

void Document::set_metadata(metadata::Metadata metadata) { context_->metadata = std::move(metadata); }

bool Document::add_named_destination(interactive::NamedDestination destination)
{
    return interactive::register_named_destination(*context_, destination).has_value();
}

bool Document::embed_file(interchange::embedded_file::EmbeddedFile const& file) { return interchange::embedded_file::embed_file(*context_, file); }

void Document::set_tag_tree(interchange::tagging::TagTree tree)
{
    if (context_->settings().tagging)
        context_->tag_tree = std::move(tree);
}

std::expected<std::string, DocumentError> Document::finish() &&
{
    if (context_->page_is_open)
        throw InternalFault("A page of the PDF was left unfinished.");
    // A PDF needs at least one page, so an empty document gets one with default settings. This
    // comes after the check above because start_page raises the same flag.
    if (context_->pages.empty())
        start_page().finish();

    auto body = TRY(context_->finish());
    // The list of objects is still read after this call, for their offsets; only the bytes move
    // out.
    auto file = body.objects.take_bytes();
    write_cross_references(file, body, context_->chunks.layout());
    return file;
}

}
