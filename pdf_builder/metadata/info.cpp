/*
 * Turns the metadata of a document into the PDF's information dictionary and into the two
 * identifiers of the file. Dates are clamped and written digit by digit, and texts become text
 * strings. The instance identifier is a hash of the finished body, so the body must be complete
 * before file_identifiers() is called; the document identifier is hashed from lasting facts where
 * there are any.
 */
#include "pdf_builder/metadata/description.hpp"

#include "base/base64.hpp"
#include "base/text.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::metadata {

namespace {

// Takes 0 to 99, so callers clamp first: 7 gives "07", but 100 would give a character past '9'.
std::string two_digits(int number) { return { static_cast<char>('0' + number / 10), static_cast<char>('0' + number % 10) }; }

std::string utc_offset(DateTime const& date)
{
    int hours = std::clamp<int>(date.utc_offset_hour.value_or(0), -23, 23), minutes = std::min<int>(date.utc_offset_minute, 59);
    if (hours == 0 && minutes == 0)
        return "Z";
    // The sign is written apart from the digits: hour -3 with minute 30 gives "-03'30".
    return (hours < 0 ? "-" : "+") + two_digits(std::abs(hours)) + "'" + two_digits(minutes);
}

// The most significant byte goes first.
std::string identifier_text(Hash128 hash)
{
    std::string bytes;
    for (auto half : { hash.high, hash.low })
        for (int shift = 56; shift >= 0; shift -= 8)
            bytes += static_cast<char>(half >> shift);
    return encode_base64(bytes);
}

std::string number_bytes(std::uint64_t number)
{
    // Eight bytes, the least significant first, whatever the size of the number or the byte order
    // of the machine, so the hash stays the same everywhere.
    std::string bytes;
    for (int shift = 0; shift < 64; shift += 8)
        bytes += static_cast<char>(number >> shift);
    return bytes;
}

// UTF-8 has no byte 0xFF, so this end mark keeps "ab", "c" apart from "a", "bc" in the hashed
// text.
std::string ended(std::string_view text) { return std::string(text) + '\xFF'; }

}

// Parts that can't be are drawn to the nearest that can, or a press would refuse the whole date.
std::string pdf_date(DateTime const& date)
{
    int year = std::min<int>(date.year, 9999);
    auto part = [](std::optional<std::uint8_t> value, int lowest, int highest) {
        return two_digits(std::clamp<int>(value.value_or(lowest), lowest, highest));
    };
    return "D:" + two_digits(year / 100) + two_digits(year % 100) + part(date.month, 1, 12) + part(date.day, 1, 31)
        + part(date.hour, 0, 23) + part(date.minute, 0, 59) + part(date.second, 0, 59) + utc_offset(date);
}

std::optional<object::Dictionary> document_info(serialize::SerializeContext& context)
{
    auto const metadata = context.metadata.value_or(Metadata {});
    if (!metadata.title)
        context.register_validation_error({ configure::Problem::NoTitle });

    bool says_something = metadata.title || metadata.subject || metadata.keywords || metadata.authors || metadata.creator || metadata.producer || metadata.creation_date;
    // An empty pdf_a compares as less than any level, so files without an archive standard keep
    // their dictionary.
    if (!says_something || context.settings().pdf_a >= configure::PdfALevel::A4)
        return std::nullopt;

    object::Dictionary info;
    auto add = [&](char const* key, std::optional<std::string> const& text) {
        if (text)
            info.add(key, object::TextString { *text });
    };
    auto add_list = [&](char const* key, std::optional<std::vector<std::string>> const& texts) {
        if (texts)
            info.add(key, object::TextString { join(*texts, ", ") });
    };
    // From PDF 2.0 on just the dates go in here; the XMP packet carries the rest.
    if (context.is_before(configure::PdfVersion::Pdf20)) {
        add("Title", metadata.title);
        add("Subject", metadata.subject);
        add_list("Keywords", metadata.keywords);
        add_list("Author", metadata.authors);
        add("Creator", metadata.creator);
        add("Producer", metadata.producer);
    }
    if (metadata.creation_date) {
        add("ModDate", pdf_date(*metadata.creation_date));
        add("CreationDate", pdf_date(*metadata.creation_date));
    }
    return info;
}

FileIdentifiers file_identifiers(serialize::SerializeContext const& context, std::string_view body)
{
    auto instance = identifier_text(siphash_128_with_length(body));
    auto const metadata = context.metadata.value_or(Metadata {});
    // The version's name is part of the hash, so the same document written as another version
    // counts as another document.
    auto known = ended(configure::display_name(context.settings().pdf_version));
    if (metadata.document_id) {
        known += ended(*metadata.document_id);
    } else if (metadata.title && metadata.authors) {
        known += number_bytes(1) + ended(*metadata.title) + number_bytes(1) + number_bytes(metadata.authors->size());
        for (auto const& author : *metadata.authors)
            known += ended(author);
    } else {
        // Without an identifier, or a title together with authors, nothing lasting is known, so
        // both identifiers follow the body.
        return { instance, instance };
    }
    return { identifier_text(siphash_128(known)), instance };
}

}
