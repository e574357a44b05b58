#include "folvane/import/docx.hpp"

#include "base/files.hpp"
#include "base/language.hpp"
#include "base/text.hpp"
#include "folvane/import/docx/comments.hpp"
#include "folvane/import/docx/guesses.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/docx/notes.hpp"
#include "folvane/import/docx/pictures.hpp"
#include "folvane/import/docx/walk.hpp"
#include "folvane/import/text_language.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::docx {

namespace {

Result<WalkContext> read_context(Package& package, std::string const& main_part, DecidedChanges const& decided_changes)
{
    auto const sheet = read_styles(package.part_text("word/styles.xml").value_or(""));
    WalkContext context;
    context.structure = Structure::Whole;
    context.quote_styles = quote_styles(sheet.styles);
    context.paragraph_styles = ParagraphStyles(sheet);
    context.run_styles = run_styles(sheet.styles);
    context.language = sheet.language;
    context.list_kinds = read_numbering(package.part_text("word/numbering.xml").value_or(""));
    context.list_kinds.emplace(numbered_list, ListKind { .ordered = true });
    context.relationships = package.relationships_of(main_part);
    context.footnotes = TRY(read_notes(package, "footnote", context));
    context.endnotes = TRY(read_notes(package, "endnote", context));
    context.decided_changes = decided_changes;
    return context;
}

Result<Body> read_body(Package& package, DecidedChanges const& decided_changes)
{
    auto const main_part = package.main_part();
    auto const xml = main_part ? package.part_text(*main_part) : std::nullopt;
    TRY(package.allowance.check());
    std::optional<Body> body;
    if (xml) {
        auto const context = TRY(read_context(package, *main_part, decided_changes));
        TRY(walk_bodies(*xml, "w:document", context, package.allowance, [&](Body& read) { body = std::move(read); }));
        if (body)
            body->records.languages[context.language] += std::exchange(body->records.languages[""], 0);
    }
    if (!body)
        return fail("this archive has no word/document.xml; is it really a .docx?");
    return *std::move(body);
}

// Marks such as "x-none" name no language.
std::string main_language(ById<std::size_t> const& languages)
{
    auto const most = std::ranges::max_element(languages, {}, [](auto const& language) { return language.second; });
    auto const language = most == languages.end() ? "" : primary_subtag(most->first);
    return language.size() == 2 ? language : "";
}

}

std::optional<bool> Guesses::get(std::string_view key) const
{
    auto const* found = std::ranges::find(guess_keys, key, &GuessKey::key);
    if (found == std::end(guess_keys))
        return std::nullopt;
    return this->*found->guess;
}

Result<ImportedDocument> read_file(std::filesystem::path const& path, DecidedChanges const& decided_changes, Guesses const& guesses)
{
    auto const bytes = TRY(in_context("reading " + path.string(), files::read(path)));
    return read_docx(bytes, decided_changes, guesses);
}

// The title, where the author's name stands above it.
static std::optional<std::string> largest_line(ir::Blocks const& blocks, std::span<Line const> lines)
{
    constexpr std::size_t furthest = 12;
    std::uint32_t largest = 0, next = 0;
    std::optional<std::string> found;
    for (auto const& [position, standing] : lines) {
        if (position >= furthest || (position > 0 && standing.opens_page))
            break;
        auto const* heading = std::get_if<ir::Heading>(&blocks[position].kind);
        auto const text = heading ? std::string(trim(ir::plain_text(heading->c))) : paragraph_text(blocks[position]).value_or("");
        if (text.empty())
            continue;
        if (standing.size > largest) {
            next = std::exchange(largest, standing.size);
            found = text;
        } else
            next = std::max(next, standing.size);
    }
    return largest > next ? found : std::nullopt;
}

static std::optional<std::string> first_subtitle(ir::Blocks const& blocks, std::span<Line const> lines)
{
    auto const line = std::ranges::find_if(lines, [](Line const& other) { return other.standing.has_subtitle_style; });
    return line == lines.end() ? std::nullopt : paragraph_text(blocks[line->position]);
}

// In a table they are as wide as their column.
static void set_widths(ir::Blocks& blocks, ById<std::uint32_t> const& widths)
{
    for (auto& block : blocks) {
        auto* picture = std::get_if<ir::Image>(&block.kind);
        if (auto const* width = picture ? find_by_id(widths, picture->src) : nullptr)
            picture->width = *width;
        if (auto* list = std::get_if<ir::List>(&block.kind))
            for (auto& item : list->items)
                set_widths(item, widths);
    }
}

// As wide as they are shown. One alone in its line is no sign among words, however small it is.
static void set_large_pictures_apart(Body& body)
{
    auto const& large = body.records.large_pictures;
    auto const& widths = body.records.picture_widths;
    picture_rows::set_apart(body.blocks, [&](std::string const& member, bool among_words) { return large.contains(member) || (!among_words && widths.contains(member)); });
    set_widths(body.blocks, widths);
    auto const leave_size_out = [](std::string& source) { source.resize(std::min(source.size(), source.rfind(size_follows))); };
    ir::visit_pictures(body.blocks, leave_size_out);
    for (auto& paragraph : body.records.paragraphs)
        ir::visit_pictures(paragraph.blocks, leave_size_out);
}

Result<ImportedDocument> read_docx(std::string_view bytes, DecidedChanges const& decided_changes, Guesses const& guesses, Holds holds)
{
    auto package = TRY(Package::open(bytes));
    auto body = TRY(read_body(package, decided_changes));
    auto& records = body.records;
    auto title = largest_line(body.blocks, records.lines), subtitle = first_subtitle(body.blocks, records.lines);
    auto const language = main_language(records.languages);
    title_number::InTextOf const text(text_language(body.blocks, language));
    guess_structure(body.blocks, guesses, records.lines, records.report, holds);
    move_attachments_out_of_titles(body.blocks, 1);
    set_large_pictures_apart(body);

    ImportedDocument document;
    document.blocks = std::move(body.blocks);
    document.suggestions = std::move(records.suggestions);
    document.comments = TRY(read_comments(package, records.comment_anchors));
    document.paragraphs = std::move(records.paragraphs);
    document.report = std::move(records.report);
    document.language = language;
    document.largest_line = std::move(title);
    document.subtitle = std::move(subtitle);
    TRY(collect_pictures(package, document));
    return document;
}

std::optional<std::string> core_properties(std::string_view bytes)
{
    auto package = Package::open(bytes);
    return package ? package->part_text("docProps/core.xml") : std::nullopt;
}

}
