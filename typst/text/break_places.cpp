#include "typst/text/break_places.hpp"

#include "base/internal_fault.hpp"
#include "base/unicode.hpp"
#include "base/utf16_text.hpp"
#include "typst/text/hyphenation.hpp"

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace folvane::typst {

namespace {

using BreakIterator = std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>;

// ICU's rules take long to load and serve one thread at a time, so each thread keeps those of its languages.
UBreakIterator* line_rules(std::string const& language)
{
    thread_local std::map<std::string, BreakIterator, std::less<>> kept;
    if (auto const found = kept.find(language); found != kept.end())
        return found->second.get();
    if (kept.size() >= 8)
        kept.clear();
    auto status = U_ZERO_ERROR;
    BreakIterator rules(ubrk_open(UBRK_LINE, language.c_str(), nullptr, 0, &status), ubrk_close);
    if (U_FAILURE(status))
        throw InternalFault("The rules for the ends of lines can't be loaded.");
    return kept.emplace(language, std::move(rules)).first->second.get();
}

// Spaces, and the space without width.
std::uint32_t without_spaces(std::string_view text, std::uint32_t end)
{
    while (end > 0) {
        if (text[end - 1] == ' ') {
            --end;
            continue;
        }
        if (end < 3 || (text[end - 1] & 0xC0) != 0x80)
            break;
        auto const last = text.substr(end - 3, 3);
        if ((last < "\u2000" || last > "\u200B" || last == "\u2007") && last != "\u3000")
            break;
        end -= 3;
    }
    return end;
}

// What the printers of a language do at the ends of lines.
struct Custom {
    std::string_view language = {};
    bool keeps_letters = false; // a word of one letter stays with the next: “w jednym”
    bool repeats_hyphens = false; // a written hyphen also begins the next line: “achando-|-se”
};
constexpr Custom customs[] = {
    { "cs", true, true },
    { "hr", false, true },
    { "pl", true, true },
    { "pt", false, true },
    { "ru", true, false },
    { "sk", true, true },
    { "uk", true, false },
};

Custom custom_of(std::string_view language)
{
    auto const* const found = std::ranges::find(customs, language, &Custom::language);
    return found == std::end(customs) ? Custom {} : *found;
}

// What a careful printer avoids where he can. Charges are those of the choice of lines: a space that is stretched as far
// as it should be costs 100.
constexpr float title_charge = 80, sentence_start_charge = 70, dash_charge = 1000, lone_letter_charge = 2000;
constexpr float lone_sign_charge = 1e6; // rather a line that is far too loose
constexpr float name_strain = 1.5;
constexpr std::string_view titles[] = { "Dr.", "Fr.", "Hr.", "M.", "Mlle.", "Mme.", "Mr.", "Mrs.", "Ms.", "Prof.", "Sr.", "Sra.", "St." };
constexpr std::string_view articles[] = { " a", " an", " the", " der", " die", " das", " le", " la", " les", " el", " il" };
constexpr std::string_view opening_quotes[] = { "“", "‘", "„", "‚", "«", "»", "‹", "›" };

constexpr std::string_view dashes[] = { "–", "—", "―", "⸺", "⸻" }; // each three bytes
constexpr std::string_view closing_signs[] = { "”", "’", ".", ",", ";", ":", "!", "?" };
constexpr std::u32string_view signs_around_words = U"“”‘’„‚«»‹›("; // which of them open depends on the language

std::string_view without_quotes(std::string_view word)
{
    for (auto const quote : opening_quotes)
        if (word.starts_with(quote))
            return without_quotes(word.substr(quote.size()));
    return word;
}

class PlaceFinder {
public:
    PlaceFinder(ParagraphText const& text, Hyphens hyphens)
        : source_(text)
        , text_(text.text)
        , wanted_(hyphens)
        , language_(text.styles.empty() ? "" : text.styles.front().style->language)
        , custom_(custom_of(language_))
    {
    }

    std::vector<BreakPlace> find()
    {
        places_.reserve(text_.size() / 4 + 2);
        find_hyphens();
        find_ends();
        return std::move(places_);
    }

private:
    struct Hyphen {
        std::uint32_t at;
        float strain;
    };

    // The ends that ICU allows, with the hyphens between them.
    void find_ends()
    {
        Utf16Text const wide(text_);
        auto* const rules = line_rules(language_);
        auto status = U_ZERO_ERROR;
        ubrk_setText(rules, wide.units.data(), static_cast<std::int32_t>(wide.units.size()), &status);
        if (U_FAILURE(status))
            throw InternalFault("The ends of lines can't be found.");

        auto hyphen = hyphens_.begin();
        std::uint32_t last_begin = 0;
        for (auto boundary = ubrk_next(rules); boundary != UBRK_DONE; boundary = ubrk_next(rules)) {
            auto const at = wide.bytes[boundary];
            auto const forced = text_[at - 1] == '\n' || at == text_.size();
            auto const end = without_spaces(text_, text_[at - 1] == '\n' ? at - 1 : at);
            if (!forced && language_ != "zh" && is_between_quote_and_bracket(at))
                continue;
            for (; hyphen != hyphens_.end() && hyphen->at < end; ++hyphen)
                if (hyphen->at > last_begin)
                    places_.push_back({ hyphen->at, hyphen->at, LineEnd::Hyphen, hyphen->strain, signs_before(hyphen->at), signs_behind(hyphen->at) });
            if (forced)
                places_.push_back({ std::max(end, last_begin), at, std::ranges::count(source_.full_line_ends, at - 1) ? LineEnd::ForcedFull : LineEnd::Forced });
            else if (end > last_begin && is_hyphen_before(end))
                places_.push_back({ end, at, is_repeated(end, at) ? LineEnd::RepeatedHyphen : LineEnd::WrittenHyphen, 1, signs_before(end), signs_behind(at) });
            else if (end > last_begin)
                places_.push_back({ end, at, LineEnd::Free, charge_at(end, at), signs_before(end), signs_behind(at), is_article_before(end) });
            last_begin = at;
        }
    }

    // “this” (this): only newer versions of ICU end a line there, save in Chinese, where all do. A book keeps its lines with each.
    bool is_between_quote_and_bracket(std::size_t at) const
    {
        auto const is = [](char32_t sign, ULineBreak kind) { return u_getIntPropertyValue(static_cast<UChar32>(sign), UCHAR_LINE_BREAK) == kind; };
        std::size_t behind = at, before = text_.find_last_not_of(' ', at - 1) + 1;
        return is(next_character(text_, behind), U_LB_OPEN_PUNCTUATION) && before > 0 && is(previous_character(text_, before), U_LB_QUOTATION);
    }

    std::uint32_t signs_behind(std::uint32_t at) const
    {
        std::uint32_t signs = 0;
        text_.copy(reinterpret_cast<char*>(&signs), sizeof signs, at);
        return signs;
    }
    std::uint32_t signs_before(std::uint32_t at) const { return signs_behind(at < sizeof at ? 0 : at - sizeof at); }

    float charge_at(std::uint32_t end, std::uint32_t begin) const
    {
        auto const next = text_.substr(begin, 3);
        if (end == begin && (is_closing_geresh(begin) || (end >= 3 && is_opening_dash(end - 3))))
            return lone_sign_charge;
        if (std::ranges::count(dashes, next) && !is_opening_dash(begin))
            return std::ranges::any_of(closing_signs, [behind = text_.substr(begin + 3)](auto sign) { return behind.starts_with(sign); }) ? lone_sign_charge : dash_charge;
        if (custom_.keeps_letters && is_letter_alone(end))
            return lone_letter_charge;
        // French typed with ordinary spaces: « these marks » belong to the words between them.
        if (next.starts_with("»") && (next.size() == 2 || std::string_view(" ,.").contains(next[2])))
            return lone_sign_charge;
        constexpr std::uint32_t longest = 9; // only short words matter, with a quotation mark before them
        auto const from = end > longest ? end - longest : 0;
        auto const found = text_.substr(from, end - from).rfind(' ');
        if (found == std::string_view::npos)
            return 0;
        auto const space = from + found;
        auto const quoted = text_.substr(space + 1, end - space - 1);
        auto const word = without_quotes(quoted);
        if (quoted == "«")
            return lone_sign_charge;
        if (std::ranges::count(titles, word))
            return title_charge;
        if (word.size() > 2)
            return 0;
        auto const before = text_.substr(0, space);
        auto const begins_sentence = quoted != word || std::ranges::any_of(std::initializer_list<std::string_view> { ".", "!", "?", ".”", "!”", "?”", ".’", "!’", "?’" }, [&](auto end) { return before.ends_with(end); });
        return begins_sentence ? sentence_start_charge : 0;
    }

    // “—dijo Juan”: without a space behind it, it belongs to the next word.
    bool is_opening_dash(std::uint32_t at) const
    {
        if (!std::ranges::count(dashes, text_.substr(at, 3)))
            return false;
        std::size_t behind = at + 3;
        if (behind >= text_.size() || !begins_word(at))
            return false;
        auto const next = next_character(text_, behind);
        return is_letter_or_digit(next) || next == U'¿' || next == U'¡';
    }

    bool begins_word(std::size_t at) const
    {
        while (at > 0) {
            auto const before = previous_character(text_, at);
            if (!signs_around_words.contains(before))
                return is_white_space(before);
        }
        return true;
    }

    // Hebrew keyboards have ׳ and ״ for quotation marks. Unicode takes them for letters.
    bool is_closing_geresh(std::uint32_t at) const
    {
        auto const sign = text_.substr(at, 2);
        std::size_t behind = at + 2;
        return (sign == "׳" || sign == "״") && (behind >= text_.size() || !is_letter_or_digit(next_character(text_, behind)));
    }

    // The names in “plan B” and “Ludwik I” and the particles in “что ж” and “я б” belong to the word before.
    bool is_letter_alone(std::size_t at) const
    {
        auto const letter = previous_character(text_, at);
        if (!folvane::is_letter(letter) || letter == U'ж' || letter == U'б' || !begins_word(at))
            return false;
        std::size_t before = without_spaces(text_, static_cast<std::uint32_t>(at));
        return before == 0 || !is_upper_case(letter) || !is_lower_case(previous_character(text_, before));
    }

    bool is_in_address(std::size_t at) const
    {
        constexpr std::size_t longest = 200;
        auto const begin = std::max(at, longest) - longest;
        auto const around = text_.substr(begin, 2 * longest);
        auto const first = around.rfind(' ', at - begin) + 1;
        auto const word = around.substr(first, around.find(' ', at - begin) - first);
        return std::ranges::adjacent_find(word, [](char sign, char next) { return sign == '@' || (sign == '.' && is_letter_or_digit(next)); }) != word.end();
    }

    // Not in code or an address, and not behind the first word of “pré- e pós-guerra”.
    bool is_repeated(std::size_t end, std::size_t begin) const
    {
        if (!custom_.repeats_hyphens || end != begin || std::ranges::lower_bound(source_.styles, end, {}, &StyledText::end)->style->raw || is_in_address(end))
            return false;
        previous_character(text_, end);
        return end > 0 && is_letter_or_digit(previous_character(text_, end));
    }

    bool is_article_before(std::uint32_t end) const
    {
        return std::ranges::any_of(articles, [before = text_.substr(0, end)](std::string_view article) { return before.ends_with(article); });
    }

    bool is_hyphen_before(std::uint32_t end) const { return text_[end - 1] == '-' || text_.substr(0, end).ends_with("\u2010"); }

    bool hyphenated(TextStyle const& style) const
    {
        return !style.raw && (wanted_ == Hyphens::Always || style.hyphenate.value_or(wanted_ == Hyphens::UnlessForbidden));
    }

    void find_hyphens()
    {
        auto soft = source_.soft_hyphens.begin();
        std::vector<std::uint32_t> found;
        for (auto const& styled : source_.styles) {
            auto const& style = *styled.style;
            auto const* const patterns = hyphenated(style) ? Hyphenation::of(style.language, is_polytonic(style) ? "polyton" : style.region) : nullptr;
            auto const end = static_cast<std::int32_t>(styled.end);
            for (auto at = static_cast<std::int32_t>(styled.begin); at < end;) {
                auto const begin = at;
                std::int32_t behind = at; // the letters
                while (at < end && is_letter(at, end))
                    behind = at;
                auto const word = text_.substr(begin, behind - begin);
                auto const authors_own = soft;
                for (; soft != source_.soft_hyphens.end() && *soft <= static_cast<std::uint32_t>(behind); ++soft)
                    hyphens_.push_back({ *soft, 1 });
                if (!patterns || word.empty() || authors_own != soft)
                    continue;
                found.clear();
                patterns->divide(word, begin, found);
                // Names and other words with a capital; in German they are too many.
                auto const strain = word[0] >= 'A' && word[0] <= 'Z' && style.language != "de" ? name_strain : 1;
                for (auto const place : found)
                    hyphens_.push_back({ place, strain * strain_of(begin, place, behind) });
            }
        }
    }

    // Greek with breathings is divided by older rules, also in words that have none.
    bool is_polytonic(TextStyle const& style) const
    {
        return style.language == "el" && std::ranges::any_of(std::initializer_list<std::string_view> { "\xE1\xBC", "\xE1\xBD", "\xE1\xBE", "\xE1\xBF" }, [&](auto letters) { return text_.contains(letters); });
    }

    // Reads one character and moves behind it.
    bool is_letter(std::int32_t& at, std::int32_t end) const
    {
        auto const first = text_[at];
        if (static_cast<signed char>(first) >= 0) {
            ++at;
            return (first >= 'a' && first <= 'z') || (first >= 'A' && first <= 'Z');
        }
        UChar32 character;
        U8_NEXT_OR_FFFD(text_.data(), at, end, character);
        // Unicode takes the apostrophe of “компʼютер” for a letter.
        return (u_isalpha(character) && character != U'ʼ') || u_charType(character) == U_NON_SPACING_MARK;
    }

    // Short ends of words read badly.
    static float strain_of(std::uint32_t begin, std::uint32_t place, std::uint32_t end)
    {
        constexpr std::uint32_t comfortable = 5;
        auto const missing = [](std::uint32_t letters) { return letters < comfortable ? static_cast<float>(comfortable - letters) : 0.0F; };
        return 1 + 0.15F * (missing(place - begin) + missing(end - place));
    }

    ParagraphText const& source_;
    std::string_view text_;
    Hyphens wanted_;
    std::string language_;
    Custom custom_;
    std::vector<Hyphen> hyphens_;
    std::vector<BreakPlace> places_;
};

}

std::vector<BreakPlace> break_places(ParagraphText const& text, Hyphens hyphens) { return PlaceFinder(text, hyphens).find(); }

}
