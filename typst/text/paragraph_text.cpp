/*
 * Joins the pieces of a paragraph into one UTF-8 string and notes, as byte offsets into it, where
 * styles, signs and soft hyphens lie. Text goes through a single scan that copies unchanged runs
 * whole and treats the rest one by one. All offsets are taken from the length of the result so
 * far, so each must be noted at the right moment between two appends.
 */
#include "typst/text/paragraph_text.hpp"

#include "base/match.hpp"

#include <unicode/utf8.h>

namespace folvane::typst {

namespace {

constexpr UChar32 soft_hyphen = 0xAD, next_line = 0x85, line_separator = 0x2028, paragraph_separator = 0x2029;
constexpr std::size_t tab_width = 2; // in code, as many spaces as lead to the next multiple

// Everything up to here is Latin or common to many scripts. So is general punctuation, without its marks of direction.
constexpr bool is_simple(UChar32 c) { return c < 0x2B0 || (c >= 0x2010 && c < 0x2028) || (c >= 0x202F && c < 0x2060) || (c >= 0x20A0 && c < 0x20C1); }

class TextBuilder {
public:
    explicit TextBuilder(Paragraph const& paragraph)
        : paragraph_(paragraph)
    {
    }

    ParagraphText build()
    {
        for (piece_ = 0; piece_ < paragraph_.pieces.size(); ++piece_) {
            auto add = Match {
                [&](TextPiece const& piece) { add_text(*piece.text, *piece.style); },
                [&](Inset const&) { add_sign(inset_sign); },
                [&](Gap const& gap) {
                    result_.parted |= gap.share > 0;
                    add_sign(gap_sign);
                },
                [&](Break const& line_end) {
                    // Noted before the sign is added, so that the offset is that of the line feed
                    // itself.
                    if (line_end.justify)
                        result_.full_line_ends.push_back(size());
                    add_sign("\n");
                },
                [&](Anchor const&) { add_sign(""); },
            };
            std::visit(add, paragraph_.pieces[piece_]);
        }
        // The result is moved out, so a builder serves for one call.
        return std::move(result_);
    }

private:
    std::uint32_t size() const { return static_cast<std::uint32_t>(result_.text.size()); }

    void add_sign(std::string_view sign)
    {
        result_.placed.push_back({ size(), piece_ });
        result_.text += sign;
    }

    void add_text(std::string_view text, TextStyle const& style)
    {
        style_ = &style;
        begin_ = size();
        if (style.raw)
            add_code(text);
        else
            add_characters(text);
        end_stretch();
    }

    void end_stretch()
    {
        if (begin_ == size())
            return;
        auto& styles = result_.styles;
        // Pieces of one style merge when no byte lies between them, even with an anchor there. An
        // inset or a line feed leaves a gap in the offsets and keeps them apart.
        if (!styles.empty() && styles.back().end == begin_ && styles.back().style == style_)
            styles.back().end = size();
        else
            styles.push_back({ begin_, size(), style_ });
    }

    void add_line_end()
    {
        // The stretch is closed before the line feed and the next begins behind it, so the line
        // feed belongs to no style.
        end_stretch();
        result_.text += '\n';
        begin_ = size();
    }

    void add_code(std::string_view text)
    {
        std::string spaced;
        std::size_t column = 0;
        for (auto c : text) {
            // At column 1 a tab gives one space, at column 0 or 2 it gives two.
            auto const spaces = c == '\t' ? tab_width - column % tab_width : 0;
            spaced.append(spaces, ' ');
            if (c != '\t')
                spaced += c;
            // Continuation bytes of UTF-8 don't count, so “é” takes one column.
            column = c == '\n' ? 0 : column + (spaces ? spaces : (c & 0xC0) != 0x80);
        }
        add_characters(spaced);
    }

    void add_characters(std::string_view text)
    {
        auto const length = static_cast<std::int32_t>(text.size());
        std::int32_t copied = 0; // what lies before it has been dealt with
        for (std::int32_t at = 0; at < length;) {
            // Printable ASCII needs no decoding and stays in the run that is copied later.
            if (text[at] >= ' ' && text[at] < 0x7F) {
                ++at;
                continue;
            }
            auto const start = at;
            UChar32 character;
            // Moves on past the character; malformed bytes give a negative value, which becomes
            // U+FFFD below.
            U8_NEXT(text.data(), at, length, character);
            if (character >= 0xA0 && character != soft_hyphen && character != line_separator && character != paragraph_separator) {
                result_.simple &= is_simple(character);
                continue;
            }
            // What came before must be in the result first, since the branches below use its size
            // as an offset. A control character that no branch takes is dropped, because the next
            // run begins behind it.
            result_.text.append(text, copied, start - copied);
            copied = at;
            if (character == soft_hyphen)
                result_.soft_hyphens.push_back(size());
            else if (character < 0)
                result_.text += "\uFFFD";
            else if (character == '\t')
                result_.text += ' ';
            else if (character == '\r' && at < length && text[at] == '\n')
                continue; // the line feed behind it counts
            else if ((character >= '\n' && character <= '\r') || character == next_line || character >= line_separator)
                add_line_end();
        }
        result_.text.append(text, copied, length - copied);
    }

    Paragraph const& paragraph_;
    ParagraphText result_;
    std::size_t piece_ = 0;
    TextStyle const* style_ = nullptr; // of the stretch that is being added …
    std::uint32_t begin_ = 0; // … and its first byte
};

}

ParagraphText text_of(Paragraph const& paragraph) { return TextBuilder(paragraph).build(); }

}
