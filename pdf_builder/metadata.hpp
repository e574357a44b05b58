// What a document says about itself: viewers show it, presses and libraries ask for it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace folvane::pdf_builder::metadata {

struct DateTime {
    std::uint16_t year = 0;
    std::optional<std::uint8_t> month = {}, day = {}, hour = {}, minute = {}, second = {};
    std::optional<std::int8_t> utc_offset_hour = {};
    std::uint8_t utc_offset_minute = 0;
};

enum class TextDirection : std::uint8_t {
    LeftToRight,
    RightToLeft
};

enum class PageLayout : std::uint8_t {
    SinglePage,
    OneColumn,
    TwoColumnLeft,
    TwoColumnRight,
    TwoPageLeft,
    TwoPageRight
};

struct Metadata {
    std::optional<std::string> title = {}, subject = {};
    std::optional<std::string> creator = {}; // the program that the document was written with
    std::optional<std::string> producer = {};
    std::optional<std::vector<std::string>> keywords = {}, authors = {};
    std::optional<std::string> document_id = {}; // stays the same from one edition to the next
    std::optional<std::string> language = {}; // "en-GB"
    std::optional<DateTime> creation_date = {};
    std::optional<TextDirection> text_direction = {};
    std::optional<PageLayout> page_layout = {};

    // An empty text or list leaves these as they are …
    Metadata& with_title(std::string text);
    Metadata& with_subject(std::string text);
    Metadata& with_creator(std::string text);
    Metadata& with_authors(std::vector<std::string> names);
    Metadata& with_keywords(std::vector<std::string> words);
    // … but not these.
    Metadata& with_document_id(std::string text);
    Metadata& with_language(std::string tag);
};

}
