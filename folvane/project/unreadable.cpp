#include "folvane/project/unreadable.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

constexpr std::string_view kind_name = "unreadable";

bool is_cut_within_a_letter(std::string_view text)
{
    constexpr std::size_t longest_letter = 4;
    auto const is_inner = [](char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; };
    auto start = text.size();
    while (start > 0 && text.size() - start < longest_letter && is_inner(text[start - 1]))
        --start;
    return start > 0 && static_cast<unsigned char>(text[start - 1]) >= 0xC0 && is_utf8(text.substr(0, start - 1));
}

std::size_t first_line_at_fault(std::string_view text)
{
    auto const lines = split(text, "\n");
    return 1 + static_cast<std::size_t>(std::ranges::find_if_not(lines, is_utf8) - lines.begin());
}

std::optional<std::string> fault_of(std::string_view bytes)
{
    constexpr std::string_view nothing("\0\0\0\0", 4);
    auto const start = bytes.substr(0, 4);
    if (start.starts_with("\xFF\xFE") || start.starts_with("\xFE\xFF") || (start.contains('\0') && start != nothing))
        return "It is UTF-16 text. Save it as UTF-8 in the program that wrote it.";
    if (start.contains('\0'))
        return "It is empty but for its size. It may still be arriving from another machine.";
    if (bytes.contains(nothing))
        return "A part of it is empty but for its size, so words are missing. It may still be arriving from another machine.";
    if (is_utf8(bytes))
        return std::nullopt;
    if (is_cut_within_a_letter(bytes))
        return "It ends in the middle of a letter, so words are missing. It may still be arriving from another machine.";
    return "Line " + std::to_string(first_line_at_fault(bytes)) + " is no UTF-8 text. Save the file as UTF-8 in the program that wrote it.";
}

}

Result<void> check_is_there(Path const& file)
{
    if (files::exists(file))
        return {};
    return in_context("reading " + file.string(), Result<void>(fail("The book file names it, but it isn’t there. It may still be on its way from another machine. If you took it away yourself, remove it from the book, too.")));
}

Result<std::string> read_chapter_text(Path const& file)
{
    auto text = files::read_to_string(file);
    auto const is_other_text = !text && text.error().code == std::errc::illegal_byte_sequence;
    if (auto const fault = is_other_text ? fault_of(TRY(files::read(file))) : text ? fault_of(*text)
                                                                                   : std::nullopt)
        return in_context("reading " + file.string(), Result<std::string>(fail(*fault)));
    return in_context("reading " + file.string(), std::move(text));
}

ir::Section unreadable_section(Project const& project, Path const& file, Error const& fault)
{
    auto const name = valid_utf8(shown_path(project.root, file));
    auto const& reason = fault.causes.empty() ? fault.message : fault.causes.back();
    ir::Section section { .id = ir::slugify(name, "chapter"), .kind = ir::SectionKind(kind_name), .title = import::sections::title_from_file_name(file), .source = name };
    section.numbered = false;
    section.blocks.push_back({ ir::Para { .c = { { ir::Str { name + " can’t be read. " + reason } } } } });
    return section;
}

bool is_unreadable(ir::Section const& section) { return section.kind.name() == kind_name; }

Result<void> check_all_are_readable(ir::Book const& book)
{
    auto const found = std::ranges::find_if(book.sections, is_unreadable);
    return found == book.sections.end() ? Result<void> {} : fail(ir::plain_text(std::get<ir::Para>(found->blocks.front().kind).c));
}

}
