#include "folvane/render/pdf_reader/tokens.hpp"

#include <algorithm>
#include <set>

namespace folvane::render::pdf_reader {

namespace {

// Runs of entries, each led by its first object's number and its length. What a newer table has said stays.
void read_entries(std::string_view table, PdfTail& tail)
{
    for (;;) {
        auto const first = object_number(take_token(table));
        auto const count = whole_number(take_token(table));
        if (!first || !count)
            return;
        for (std::uint64_t i = 0; i < *count && !table.empty(); ++i) {
            auto const offset = whole_number(take_token(table));
            take_token(table); // its generation
            if (take_token(table) == "n" && offset)
                tail.objects.try_emplace(static_cast<ObjectNumber>(*first + i), *offset);
        }
    }
}

Result<void> read_tables(PdfTail& tail)
{
    constexpr std::string_view opening = "xref";
    std::set<std::uint64_t> seen;
    for (std::optional offset = tail.startxref; offset && seen.insert(*offset).second;) {
        if (*offset > tail.bytes.size() || !tail.bytes.substr(*offset).starts_with(opening))
            return fail("this PDF keeps its cross-references in a stream, which Folvane does not read. Export it as PDF 1.4.");
        auto const section = tail.bytes.substr(*offset + opening.size());
        auto const trailer = std::min(section.find("trailer"), section.size());
        read_entries(section.substr(0, trailer), tail);
        offset = key_number(first_dictionary(section.substr(trailer)).value_or(""), "/Prev");
    }
    return {};
}

Result<void> walk_page_tree(ObjectNumber node, int depth, PdfTail& tail)
{
    constexpr int deepest = 32;
    if (depth > deepest)
        return fail("this PDF's page tree is deeper than any book");
    auto const dictionary = TRY(object_dictionary(tail, node));
    if (key_is(dictionary, "/Type", "/Page")) {
        tail.pages.push_back(node);
        return {};
    }
    for (auto const kid : references(key_value(dictionary, "/Kids").value_or("")))
        TRY(walk_page_tree(kid, depth + 1, tail));
    return {};
}

Result<PdfTail> read_trailer(std::string_view bytes)
{
    constexpr std::string_view pointer = "startxref";
    auto const pointer_at = bytes.rfind(pointer);
    if (pointer_at == bytes.npos)
        return fail("this PDF has no startxref, so it is not one Folvane wrote");
    auto behind_pointer = bytes.substr(pointer_at + pointer.size());
    auto const startxref = whole_number(take_token(behind_pointer));
    if (!startxref)
        return fail("this PDF's startxref is not a number");

    auto const trailer_at = bytes.rfind("trailer");
    if (trailer_at == bytes.npos)
        return fail("this PDF has no trailer. A cross-reference stream is not read here.");
    auto const trailer = bytes.substr(trailer_at);
    auto const size = key_number(trailer, "/Size");
    if (!size || *size > UINT32_MAX)
        return fail("this PDF's trailer has no /Size");
    auto const root = key_reference(trailer, "/Root");
    if (!root)
        return fail("this PDF's trailer has no /Root");
    auto const id = key_value(trailer, "/ID");
    return PdfTail {
        .bytes = bytes,
        .root = *root,
        .info = key_reference(trailer, "/Info"),
        .id = id ? std::optional(without_brackets(*id)) : std::nullopt,
        .size = static_cast<ObjectNumber>(*size),
        .startxref = *startxref,
    };
}

}

Result<PdfTail> read_pdf_tail(std::string_view bytes)
{
    auto tail = TRY(read_trailer(bytes));
    TRY(read_tables(tail));
    auto const catalog = TRY(object_dictionary(tail, tail.root));
    auto const page_tree = key_reference(catalog, "/Pages");
    if (!page_tree)
        return fail("this PDF's catalog has no /Pages");
    TRY(walk_page_tree(*page_tree, 0, tail));
    if (tail.pages.empty())
        return fail("this PDF has no pages to mark");
    return tail;
}

}
