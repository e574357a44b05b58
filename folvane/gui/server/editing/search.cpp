#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/book_length.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/versions/diff.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <numeric>

namespace folvane::gui::server {

namespace {

// ---- Finding words, whatever their capitals ----

// The book has curly quotes, dashes and tied words where the author typed plain ones, and looks for plain ones.
std::string plain_form(std::string_view text)
{
    constexpr std::pair<std::string_view, std::string_view> typed[] = {
        { "‘", "'" },
        { "’", "'" },
        { "“", "\"" },
        { "”", "\"" },
        { "—", "--" },
        { "…", "..." },
        { "\u00A0", " " },
    };
    auto plain = lower_case(text);
    for (auto const& [printed, keys] : typed)
        plain = replace_all(plain, printed, keys);
    return plain;
}

std::size_t plain_size(std::string_view text, std::size_t start, std::size_t end)
{
    return end - start == 1 ? 1 : plain_form(text.substr(start, end - start)).size();
}

// The plain form may take more or fewer bytes: "İ" becomes two characters. So what was found in it is looked up in the
// text as written, a character at a time.
class AsWritten {
public:
    explicit AsWritten(std::string_view text)
        : text_(text)
    {
    }

    // Where the character begins that holds this byte of the plain form. Each call goes on from the last.
    std::size_t start_of(std::size_t place)
    {
        while (at_ < text_.size()) {
            auto next = at_;
            next_character(text_, next);
            auto const size = plain_size(text_, at_, next);
            if (plain_ + size > place)
                break;
            plain_ += size;
            at_ = next;
        }
        return at_;
    }

    std::size_t end_of(std::size_t place)
    {
        auto end = start_of(place);
        if (plain_ < place)
            next_character(text_, end);
        return end;
    }

private:
    std::string_view text_;
    std::size_t at_ = 0, plain_ = 0; // the same place in both
};

// ---- What is shown of a hit ----

enum class Keep {
    Start,
    End
};

// A long text is cut at a space near the 46th character from the side that stays.
std::string excerpt(std::string_view text, Keep keep)
{
    constexpr std::size_t longest = 46;
    auto characters = characters_of(text);
    if (characters.size() <= longest)
        return std::string(text);
    if (keep == Keep::End) {
        characters.erase(0, characters.size() - longest - 1);
        characters.erase(0, characters.find(U' ') + 1); // nothing without a space
        return "…" + text_of(characters);
    }
    characters.resize(longest);
    characters.resize(std::min(characters.rfind(U' '), longest));
    return text_of(characters) + "…";
}

// Of a picture, only its description is the author's words.
std::string_view searched_part(std::string_view passage)
{
    constexpr std::string_view picture = "[image ";
    if (!passage.starts_with(picture))
        return passage;
    auto const description = passage.substr(std::min(passage.find(' ', picture.size()), passage.size()));
    return description.substr(0, description.find_last_not_of(']') + 1);
}

constexpr std::size_t most_hits = 200;

void find_in_passage(ir::Section const& section, std::size_t number, std::string_view passage, std::string_view words, Json& hits)
{
    auto const text = searched_part(passage);
    auto const plain = plain_form(text);
    AsWritten written(text);
    for (auto at = plain.find(words); at != plain.npos && hits.size() < most_hits; at = plain.find(words, at + words.size())) {
        auto const start = written.start_of(at), end = written.end_of(at + words.size());
        hits.push_back({
            { "after", excerpt(text.substr(end), Keep::Start) },
            { "before", excerpt(text.substr(0, start), Keep::End) },
            { "found", text.substr(start, end - start) },
            { "passage", number },
            { "source", *section.source },
            { "title", section.title.value_or("") },
        });
    }
}

Result<std::shared_ptr<ir::Book const>> book_of(BookContext& context)
{
    auto const project = TRY(open_project(context));
    return current_book(context, project);
}

}

Result<Json> search_book(BookContext& context, std::string_view asked)
{
    auto const words = trim(asked);
    if (words.size() < 2)
        return Json { { "for", words }, { "hits", Json::array() }, { "short", true } };

    auto const book = TRY(book_of(context));
    auto const plain = plain_form(words);
    auto hits = Json::array();
    for (auto const& section : book->sections) {
        if (!section.source)
            continue;
        std::vector<std::string> passages;
        diff::paragraph_texts(section.blocks, passages);
        for (std::size_t i = 0; i < passages.size() && hits.size() < most_hits; ++i)
            find_in_passage(section, i, passages[i], plain, hits);
    }
    auto const is_capped = hits.size() == most_hits;
    Json answer { { "for", words }, { "hits", std::move(hits) } };
    if (is_capped)
        answer["capped"] = true;
    return answer;
}

Result<Json> get_stats(BookContext& context)
{
    auto const book = TRY(book_of(context));
    auto rows = Json::array();
    std::uint64_t total = 0;
    std::vector<std::uint64_t> chapters;
    for (auto const& section : book->sections) {
        if (!counts_for_length(section))
            continue;
        auto const words = ir::count_words(section.blocks);
        total += words;
        if (section.kind == ir::SectionKind::Chapter)
            chapters.push_back(words);
        rows.push_back({
            { "kind", section.kind.name() },
            { "source", section.source ? Json(*section.source) : Json(nullptr) },
            { "title", section.title.value_or(section.id) },
            { "words", words },
        });
    }
    auto const sum = std::accumulate(chapters.begin(), chapters.end(), std::uint64_t { 0 });
    return Json {
        { "average", chapters.empty() ? 0 : sum / chapters.size() },
        { "chapters", chapters.size() },
        { "longest", chapters.empty() ? 0 : std::ranges::max(chapters) },
        { "sections", std::move(rows) },
        { "shortest", chapters.empty() ? 0 : std::ranges::min(chapters) },
        { "title", book->meta.title },
        { "total", total },
    };
}

}
