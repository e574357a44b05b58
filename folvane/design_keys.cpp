/*
 * Holds the table of settings a book design can have: for each key its control with bounds or
 * choices, the words the author reads, and the medium it affects. The short lists at the top feed
 * the rows of keys, and groups cuts that one table into sections by the part of a key before its
 * dot. Checks at compile time keep the two in step. design_key looks up the settings on offer, and
 * control_of also knows the keys that stand only in theme files. The tables are constant, so
 * pointers and spans into them stay good for the whole run.
 */
#include "folvane/design_keys.hpp"

#include <algorithm>
#include <array>

namespace folvane::design_keys {

namespace {

// In these pairs the first text is the value that gets stored and the second is what the author
// reads. check_choice compares the first one alone, letter for letter, so “Small capitals” typed
// for smallcaps is refused. A label can be reworded without touching a stored value.
constexpr Offered cases[] = { { "normal", "As written" }, { "smallcaps", "Small capitals" }, { "uppercase", "CAPITALS" } };
constexpr Offered alignments[] = { { "center", "Centred" }, { "left", "Left" }, { "right", "Right" } };
// Shared by chapters, parts and books, so a style added here is offered for all three at once.
constexpr Offered number_styles[] = { { "numeral", "1, 2, 3" }, { "word", "One, Two, Three" }, { "roman", "I, II, III" },
    { "roman-lower", "i, ii, iii" }, { "none", "No number" } };
constexpr Offered starts[] = { { "recto", "A right-hand page" }, { "verso", "A left-hand page" }, { "any", "Wherever it falls" } };
// A list of its own because plates aren't offered a left-hand start: “verso” is refused for
// plate.starts_on though chapter.starts_on takes it.
constexpr Offered plate_starts[] = { { "recto", "A right-hand page" }, { "any", "Wherever it falls" } };
constexpr Offered balances[] = { { "spreads", "Keep facing pages ending together" }, { "lines", "Keep every page full" } };
constexpr Offered figures[] = { { "auto", "As the typeface draws them" }, { "old-style", "Old-style — dipping below the line" },
    { "lining", "Lining — standing at capital height" } };
constexpr Offered restarts[] = { { "never", "Through the book" }, { "part", "From one in each part" } };
// The weight is stored as a word, so a number such as 500 is refused.
constexpr Offered weights[] = { { "regular", "Regular" }, { "medium", "Medium" }, { "bold", "Bold" } };
constexpr Offered rules[] = { { "none", "Nothing" }, { "fleuron", "A printer's leaf" }, { "thin", "A thin rule" }, { "swelled", "A swelled rule" },
    { "diamond", "A diamond" }, { "dots", "Three dots" }, { "wing", "A wing" }, { "ornament", "A character" } };
// The options for the first paragraph among the Essentials name drop, raised and plain. If one of
// these values is renamed here, option_values refuses the option that still uses the old one.
// smallcaps has no such option, so current_option gives null for a book that uses it.
constexpr Offered openers[] = { { "drop", "A drop capital" }, { "raised", "A raised capital" },
    { "smallcaps", "No capital, only the words after it" }, { "plain", "Nothing" } };
// Close to the list for the ornament below a chapter title, but not the same: the thin rule is
// stored as “rule” here and as “thin” there, and the choice without a mark is “blank” here and
// “none” there. A value can't simply be carried from one setting to the other.
constexpr Offered breaks[] = { { "fleuron", "A printer's leaf" }, { "asterism", "Three asterisks" }, { "rule", "A thin rule" },
    { "swelled", "A swelled rule" }, { "diamond", "A diamond" }, { "dots", "Three dots" }, { "wing", "A wing" },
    { "ornament", "A character" }, { "blank", "Blank space" } };
constexpr Offered after_breaks[] = { { "plain", "Set like any other" }, { "smallcaps", "Its first words in small capitals" } };
constexpr Offered bleeding_edges[] = { { "auto", "As the printer asks" }, { "outside", "The three trimmed edges" }, { "all", "The spine as well" } };
constexpr Offered folios[] = { { "bottom-center", "Bottom, centred" }, { "bottom-outer", "Bottom, outer corner" },
    { "top-outer", "Top, outer corner" }, { "none", "No page numbers" } };
constexpr Offered inks[] = { { "colour", "Colour" }, { "black", "Black ink" } };
constexpr Offered front_numberings[] = { { "roman-lower", "i, ii, iii" }, { "roman", "I, II, III" }, { "numeral", "1, 2, 3" }, { "none", "Not numbered" } };
// Begins with plain numerals, while the list for the front matter begins with small roman ones,
// and letters are offered here only. The order makes no difference to checking, as check_choice
// finds a value wherever it stands.
constexpr Offered folio_styles[] = { { "numeral", "1, 2, 3" }, { "roman-lower", "i, ii, iii" }, { "roman", "I, II, III" },
    { "letter", "a, b, c" }, { "none", "Not numbered" } };
constexpr Offered first_pages[] = { { "body", "The first chapter" }, { "cover", "The first page of the book" } };
constexpr Offered running_heads[] = { { "author-title", "Author on the left, title on the right" },
    { "title-chapter", "Title on the left, chapter on the right" }, { "chapter", "The chapter, on both" }, { "none", "Nothing" } };

// Suggestions, not a limit: for a Character control check_value only trims what was typed and
// takes it. As “* * *” shows, the mark may be longer than one character.
constexpr Offered characters[] = { { "❦", "Floral heart" }, { "❧", "Rotated floral heart" }, { "✻", "Six-petalled" }, { "✳", "Eight-spoked" },
    { "◆", "Diamond" }, { "•", "Bullet" }, { "§", "Section" }, { "⁂", "Asterism" }, { "* * *", "Three asterisks" } };
// The second text is a sample of the result, with 12 as the number. Formats are free text like the
// characters above, so “No. {n}” is accepted though it isn't listed, and so is a text without {n}.
constexpr Offered chapter_formats[] = { { "{n}", "12" }, { "Chapter {n}", "Chapter 12" }, { "{n}.", "12." }, { "— {n} —", "— 12 —" } };
// Serves both part.number_format and book.number_format, so a line added for one is offered for
// the other.
constexpr Offered part_formats[] = { { "Part {n}", "Part Two" }, { "{n}", "Two" }, { "Book {n}", "Book Two" }, { "", "Nothing — the title only" } };
// Examples to pick from. check_trim asks the theme's reader for page.trim and not this list, so
// another size is taken as long as that reader accepts it.
constexpr Offered trims[] = { { "5x8in", "5 × 8in — small trade" }, { "5.25x8in", "5.25 × 8in" }, { "5.5x8.5in", "5.5 × 8.5in — trade paperback" },
    { "6x9in", "6 × 9in — large trade" }, { "6.14x9.21in", "6.14 × 9.21in — royal" } };
// “none” is no length, so a Length control couldn't offer it. The setting has a Trim control with
// Measures::Width instead, which also changes the sentence of a refusal.
constexpr Offered widths[] = { { "none", "Reader decides" }, { "38em", "Standard — about 38 characters wide" }, { "32em", "Narrow" } };

// The first unit of a list carries weight: bare_unit takes it for a number typed without one, and
// the bounds in a row are written in it. With “in” moved before “em”, a paragraph indent of up to
// 4em would become one of up to 4in, and the compiler would say nothing. Further units can be
// added behind the first as long as read_length knows them.
constexpr std::string_view points[] = { "pt" };
constexpr std::string_view ems[] = { "em" };
constexpr std::string_view ems_or_points[] = { "em", "pt" };
// With em in front, the bounds for in and mm are worked out. A picture width from 0.5em to 12em
// becomes 0.5 × 7 / 72 = 0.0486in up to 12 × 24 / 72 = 4in.
constexpr std::string_view ems_or_paper[] = { "em", "in", "mm" };
// Inches come first, so a margin's limit of 2.5 is 63.5 when typed in mm and 180 in pt.
constexpr std::string_view paper[] = { "in", "mm", "pt" };
constexpr std::string_view bleeds[] = { "in", "mm" };
// Small letters and no dot: check_file lowers the name and puts the dot in front of the ending
// before it compares. “SVG” in this list would match nothing, and “.svg” would miss “leaf.svg”.
constexpr std::string_view pictures[] = { "svg", "png", "jpg", "jpeg", "pdf" };

constexpr auto both = Affects::Both, print = Affects::Print, ebook = Affects::Ebook;

// One row for each setting on offer: control, key, label, help and medium. A Length begins with
// its least and greatest value, a Number with its decimals and then the two bounds, so line
// spacing keeps two decimals between 1 and 2.4. Rows of one table must stand next to each other,
// and the book rows right behind the part rows, because rows() cuts out one unbroken stretch. A
// key added among those of its table needs the counts below changed with it.
constexpr DesignKey keys[] = {
    { Length { 7, 24, 0.25, points }, "type.size", "Size", "Trade paperbacks are set between 10 and 11.5pt. Large print starts at 16.", print },
    { Number { 2, 1, 2.4, 0.02 }, "type.leading", "Line spacing", "A multiple of the type size. 1.4 to 1.5 for a novel.", both },
    { Length { 0, 4, 0.1, ems_or_paper }, "type.indent", "Paragraph indent",
        "How far the first line of a paragraph stands in. Set it to 0 when there is space between the paragraphs instead.", both },
    { Length { 0, 2, 0.1, ems_or_points }, "type.paragraph_spacing", "Space between paragraphs",
        "Novels have none and indent the first line. Nonfiction often has half a line and no indent.", both },
    { YesNo {}, "type.justify", "Justify", "Both edges of the text straight, as in most printed books. Without it the right edge is ragged and every space equally wide.", both },
    { YesNo {}, "type.hyphenate", "Hyphenate", "Long words may be divided at the end of a line. Without it justified lines get wide gaps.", both },
    { YesNo {}, "type.grid", "Set on a baseline grid", "Every page holds a whole number of lines, so the lines of facing pages stand level.", print },
    { Choice { balances }, "type.balance", "When a page cannot be perfect",
        "A line moved to save a stray one leaves its page short and the facing page full. A typesetter keeps the spread.", print },
    { YesNo {}, "type.widow_control", "Avoid widows and orphans", "No single line of a paragraph stands alone at the top or the foot of a page.", print },
    { YesNo {}, "type.runt_control", "Avoid short last lines", "No paragraph ends in one short word on a line of its own.", print },
    { Choice { figures }, "type.figures", "Figures", "The shape of 0 to 9 in the text. Old-style figures sit quietly among small letters. Tables always get lining ones.", print },
    { WholeNumber { 0, 400 }, "type.hyphenation_cost", "How much a hyphen costs",
        "100 is ordinary. Higher breaks fewer words and loosens the lines instead; lower hyphenates more freely to keep spacing tight.", print },
    { WholeNumber { 0, 100 }, "type.widow_cost", "How hard to avoid a widow",
        "A paragraph's last line, alone at the top of a page. 100 never allows one; 0 lets them fall where they will.", print },
    { YesNo {}, "type.fill_short_pages", "Fill a short page", "A page that ends a line above its neighbour is stretched between two paragraphs until both end together.", print },
    { WholeNumber { 0, 20 }, "type.widow_weight", "A widow is worth",
        "How much a widow counts against an uneven spread when Folvane has to choose. Only the ratio between the three matters.", print },
    { WholeNumber { 0, 20 }, "type.orphan_weight", "An orphan is worth",
        "Zero says an orphan is not a fault, which is the modern reading. Matching the widow asks for Chicago's 15th edition.", print },
    { WholeNumber { 0, 20 }, "type.uneven_weight", "An uneven spread is worth", "How much it counts when two facing pages end at different heights.", print },

    { Choice { starts }, "chapter.starts_on", "Starts on", "A right-hand page is the classic choice and can leave the page before it empty. Wherever it falls saves paper.", print },
    { Number { 2, 0, 0.6, 0.01 }, "chapter.sink", "Sink", "How far down the page the opening begins, as a fraction of it. A quarter is usual.", print },
    { Choice { number_styles }, "chapter.number_style", "Number", "How the number of a chapter is written. Chapters with good titles can do without.", both },
    { Choice { restarts }, "chapter.number_restart", "Numbering", "Whether the chapters count on through the whole book or begin at one in every part.", both },
    { Format { chapter_formats }, "chapter.number_format", "Number reads", "The words around the number. {n} stands for the number itself.", both },
    { Choice { cases }, "chapter.number_case", "Number case", "Only a number written in words changes with it.", both },
    { Length { 0.3, 8, 0.05, ems }, "chapter.number_size", "Number size", "In sizes of the body text: 2em is twice as large.", both },
    { Length { 0.8, 5, 0.05, ems }, "chapter.title_size", "Title size", "In sizes of the body text. Most novels stay below 2em.", both },
    { Choice { cases }, "chapter.title_case", "Title case", "How the letters of a title are set. The manuscript keeps them as you wrote them.", both },
    { Choice { alignments }, "chapter.title_align", "Title alignment", "Where the number and the title of a chapter stand. Centred is usual for fiction.", both },
    { Choice { weights }, "chapter.title_weight", "Title weight", "How dark the title is. A face without a medium weight uses its nearest one.", both },
    { Length { -0.05, 0.4, 0.005, ems }, "chapter.title_tracking", "Title letter-spacing", "Extra space between the letters. Capitals want some, small letters next to none.", both },
    { Choice { rules }, "chapter.rule", "Ornament below the title", "What stands between the title and the first line. The ornaments are drawn, so they need no font.", both },
    { Character { characters }, "chapter.ornament", "Which character, if it is a character", "Used when the ornament below the title is a character. Where the display face lacks it, a face with ornaments steps in.", both },
    { File { pictures }, "chapter.image", "A device above every chapter", "A chapter may name its own instead, or refuse this one with {image=none}. Both are written in the chapter's file, behind its title.", both },
    { Length { 0.5, 12, 0.1, ems_or_paper }, "chapter.image_width", "Its width", "Sized by the theme, so one drawing serves a novel and a large-print edition.", both },
    { Choice { openers }, "chapter.opener", "First letter", "A drop capital reaches down into the lines below it. A raised one stands up from the first line.", both },
    { WholeNumber { 2, 6 }, "chapter.drop_lines", "Lines it drops", "How many lines a drop capital is tall. Three is usual.", both },
    { WholeNumber { 0, 12 }, "chapter.lead_words", "Words after it", "How many words after the first letter stand out from the text. 0 sets none apart.", both },
    { Choice { cases }, "chapter.lead_case", "How those words are set", "Small capitals lead gently from a large letter into the text.", both },

    { Choice { starts }, "part.starts_on", "Part starts on", "A part title is nearly always on a right-hand page.", print },
    { Number { 2, 0, 0.6, 0.01 }, "part.sink", "Part sink", "How far down the page the part title begins, as a fraction of it. A third is usual.", print },
    { Choice { number_styles }, "part.number_style", "Part number", "How the number of a part is written. Roman numerals keep it apart from the chapters.", both },
    { Format { part_formats }, "part.number_format", "Part number reads", "The words around the number. {n} stands for the number itself.", both },
    { Length { 0.8, 6, 0.05, ems }, "part.title_size", "Part title size", "In sizes of the body text. A part title is usually larger than a chapter title.", both },
    { Choice { cases }, "part.title_case", "Part title case", "How the letters of a part title are set.", both },
    { Choice { alignments }, "part.title_align", "Part title alignment", "Best the same as for the chapters.", both },
    { YesNo {}, "part.blank_verso_after", "Blank page after a part title", "Keeps the back of a part title empty, so the first chapter opens on the next right-hand page.", print },
    { Choice { number_styles }, "book.number_style", "Book number", "How the number of each book in a box set is written.", both },
    { Format { part_formats }, "book.number_format", "Book number reads", "The words around the number. {n} stands for the number itself.", both },
    { Length { 0.8, 6, 0.05, ems }, "book.title_size", "Book title size", "In sizes of the body text. The largest title in the volume.", both },

    { Choice { breaks }, "scene_break.style", "Set as", "What stands between two scenes. Blank space is quiet, but goes unseen where a page ends.", both },
    { Character { characters }, "scene_break.ornament", "The character", "Used when a break is set as a character.", both },
    { Length { 0, 6, 0.1, ems_or_points }, "scene_break.space", "Space around it", "The white space that sets a break off from the text.", both },
    { Length { 0.3, 3, 0.05, ems }, "scene_break.size", "Its size", "The size of the mark, in sizes of the body text.", both },
    { Choice { after_breaks }, "scene_break.after", "The paragraph after it", "Small capitals help the eye find where the new scene starts.", both },
    { WholeNumber { 1, 12 }, "scene_break.after_words", "How many of those words", "Three or four are enough.", both },
    { YesNo {}, "scene_break.indent_after", "Indent the paragraph after it", "Usually not: the break already shows that something begins.", both },

    { Length { 0.6, 1.2, 0.01, ems }, "quote.size", "Size", "In sizes of the body text. Slightly smaller sets a quotation apart.", both },
    { Length { 0, 6, 0.1, ems_or_paper }, "quote.indent", "Indent", "How far a quotation stands in from the edges of the text.", both },
    { YesNo {}, "quote.italic", "Italic", "Fine for a line or two. Long quotations read better upright.", both },
    { Choice { alignments }, "quote.attribution_align", "Where the source sits", "The line below a quotation that says whose words they are.", both },

    { Trim { trims, "Another size your printer cuts" }, "page.trim", "Trim size", "The finished page. Preflight says whether the printers stock it, and what it costs.", print },
    { Length { 0.2, 2.5, 0.05, paper }, "page.margin_top", "Top margin", "From the top edge to the text. The running head stands in it.", print },
    { Length { 0.2, 2.5, 0.05, paper }, "page.margin_bottom", "Bottom margin", "From the text to the bottom edge. Page numbers usually stand in it.", print },
    { Length { 0.2, 2.5, 0.05, paper }, "page.margin_inner", "Inner margin", "At the spine. The thicker the book, the more of it disappears in the fold.", print },
    { Length { 0.2, 2.5, 0.05, paper }, "page.margin_outer", "Outer margin", "Where a reader's thumbs hold the page.", print },
    { Length { 0, 0.5, 0.005, bleeds }, "page.bleed", "Bleed", "A tinted page needs 0.125in (3mm) of it, or its cut edges may show white. Nothing otherwise.", print },
    { Choice { bleeding_edges }, "page.bleed_edges", "Which edges bleed", "Most printers want the three edges that are cut. Lulu asks for the spine too.", print },
    { Choice { folios }, "page.folio", "Page numbers", "Where they stand. Outer corners are the quickest to leaf through.", print },
    { Length { 0.4, 1.5, 0.05, ems }, "page.folio_size", "Page number size", "In sizes of the body text.", print },
    { Choice { inks }, "page.ink", "Printed in",
        "A colour interior costs about four times as much per copy, whether the colour is a photograph or one blue line. Black makes grey copies for print and leaves the ebook in colour.", print },
    { Choice { front_numberings }, "page.front_numbering", "Front matter numbered", "The pages before the first chapter, from the half title to the contents.", print },
    { Choice { folio_styles }, "page.folio_style", "The book numbered", "How the page numbers of the chapters are written.", print },
    { Choice { first_pages }, "page.numbering_starts", "Page 1 is", "Books usually count from the first chapter. Counting from the first page makes the last number the length of the book.", print },
    { Choice { running_heads }, "page.running_head", "Running head", "The line above the text. Pages that open a chapter have none.", print },
    { Length { 0.4, 1.5, 0.05, ems }, "page.running_head_size", "Running head size", "In sizes of the body text. It should stay in the background.", print },
    { Choice { cases }, "page.running_head_case", "Running head case", "How its letters are set.", print },

    { Length { 0.5, 1.2, 0.01, ems }, "figure.caption_size", "Caption size", "In sizes of the body text. A little smaller than the text is usual.", both },
    { Choice { alignments }, "figure.caption_align", "Caption alignment", "Where the words under a picture stand.", both },

    { Choice { plate_starts }, "plate.starts_on", "Starts on", "A right-hand page gives a plate the most attention and can leave the page before it empty.", print },
    { Length { 0.5, 1.2, 0.01, ems }, "plate.caption_size", "Caption size", "In sizes of the body text. A plate's caption is small: the page belongs to the picture.", both },
    { Length { 0, 4, 0.1, ems }, "plate.caption_gap", "Caption gap", "The space between the picture and its caption.", print },

    { Colour {}, "colors.text", "Text", "Nearly black reads best. On paper every other colour needs a colour interior.", both },
    { Colour {}, "colors.muted", "Secondary text", "Running heads, page numbers and whatever else should step back behind the text.", both },
    { Colour {}, "colors.accent", "Accent", "Ornaments and the capitals that open a chapter.", both },
    { Colour {}, "colors.rule", "Rules",
        "Every line Folvane draws: under a running head, around a table, beside a pulled quotation. Lighter than the text, or the rule is read before the thing it separates.", both },
    { Colour {}, "colors.page", "The page itself", "White leaves the paper as it is. Any other colour is printed on every page, which makes it a colour interior.", print },
    { Colour {}, "colors.link", "Links",
        "The ebook only -- print has nothing to follow. It wants to be legible on a screen turned down for reading at night, which means dark enough rather than bright.", ebook },

    { Face {}, "fonts.body", "Body", "The face of the running text. The whole book is read in it, so choose one that goes unnoticed.", both },
    { Face {}, "fonts.display", "Display", "The face of chapter and part openings. It may be the body face again.", both },
    { Face {}, "fonts.mono", "Monospaced", "The face of code, where every letter is equally wide.", both },

    { YesNo {}, "epub.respect_reader_fonts", "Let the reader choose the face", "Most people have a favourite face and size on their device. Insist on yours only when the book depends on it.", ebook },
    { YesNo {}, "epub.justify", "Justify", "Both edges of the text straight. On a narrow screen a ragged edge often reads better.", ebook },
    { YesNo {}, "epub.hyphenate", "Hyphenate", "Lets the device divide long words, as far as it can in the book's language.", ebook },
    { YesNo {}, "epub.screen_pictures", "Size pictures for the screen", "Crops drawings to what they show and scales large pictures down. Without it the ebook carries your files as they are.", ebook },
    { WholeNumber { 200, 8000 }, "epub.picture_pixels", "Longest edge of a picture",
        "In pixels, for the ebook only. 1920 is sharp enough for any reader, gives a cover the 1,200 pixels of width that shops want, and keeps the file small; raise it for fine line work, lower it for soft drawings in a heavy book.", ebook },
    { WholeNumber { 1, 100 }, "epub.picture_quality", "Picture quality",
        "For the ebook only. 100 keeps every pixel exactly; 88 takes four fifths off a painting or a photograph with nothing an eye can find. Flat diagrams are kept whole whatever this says.", ebook },
    { YesNo {}, "epub.page_break_before_chapter", "Start each chapter on a new screen", "Without it a chapter follows the one before on the same screen.", ebook },
    { Trim { widths, "A width of your own, in em", Measures::Width }, "epub.max_width", "Widest the text runs", "Keeps lines readable on a wide screen. Phones and most readers never reach it.", ebook },
};

// The rows from the first key of one table to the last key of another.
constexpr std::span<DesignKey const> rows(std::string_view first_table, std::string_view last_table)
{
    // The table is what stands before the first dot: “type.size” belongs to “type”.
    auto table_of = [](DesignKey const& row) { return row.key.substr(0, row.key.find('.')); };
    auto first = std::ranges::find(keys, first_table, table_of);
    // Finds where the last table begins; the loop then walks to the row behind its end. For “part”
    // and “book” the stretch runs from part.starts_on to book.title_size, 8 + 3 = 11 rows.
    auto last = std::find_if(std::begin(keys), std::end(keys), [&](auto const& row) { return table_of(row) == last_table; });
    // The test for the end has to come first: the epub rows close the array, and behind them there
    // is no row to read.
    while (last != std::end(keys) && table_of(*last) == last_table)
        ++last;
    // A misspelt table leaves both at the end and gives an empty span, which the counts below turn
    // into a compile error.
    return { first, last };
}
constexpr std::span<DesignKey const> rows(std::string_view table) { return rows(table, table); }

// The spans point into keys and copy nothing. The order here is the order in which key_changes
// reports, and the counts asserted below follow it too, so moving a group means moving its number
// as well.
constexpr DesignGroup groups[] = {
    { "Type", "The size and set of the body text. Everything else is measured against it, so a change here moves the whole book.", rows("type") },
    { "Chapter openings", "The first page of every chapter — the thing a reader sees most often after the body text itself.", rows("chapter") },
    { "Parts, and books within a book",
        "A part title page, and — in a box set — the opening of each whole book inside the volume. Anything a book does not name for itself it takes from the part.",
        rows("part", "book") },
    { "Scene breaks",
        "The mark between two scenes in one chapter. Set too heavily it reads as a section; set as nothing at all it is lost at the foot of a page.",
        rows("scene_break") },
    { "Quotations", "Block quotations, and epigraphs at the head of a chapter.", rows("quote") },
    { "The page", "The trim, the margins, and what sits at the head and foot of every page. Print only — an ebook has no page.", rows("page") },
    { "Figures", "Pictures in the text, and the words under them.", rows("figure") },
    { "Plates",
        "A picture given a page of its own — unnumbered, no folio, no running head. What an illustrated edition does with its pictures instead of setting them in the text.",
        rows("plate") },
    { "Colour", "Print is usually black on white and colour costs money — preflight says how much. In an ebook these cost nothing.", rows("colors") },
    { "Faces", "A face for print and a stack for the ebook, because a reading device has neither the font nor a way to get it.", rows("fonts") },
    { "The ebook",
        "A reading device is not a page: the reader chooses the size, the width and often the face. These say how much of the design to insist on anyway.",
        rows("epub") },
};

// Holds each row against those behind it, which covers every pair once. With one key in two rows,
// design_key would find only the first, and key_changes would report that setting twice.
constexpr bool no_key_comes_twice()
{
    for (auto row = std::begin(keys); row != std::end(keys); ++row)
        if (std::find_if(row + 1, std::end(keys), [&](auto const& other) { return other.key == row->key; }) != std::end(keys))
            return false;
    return true;
}
static_assert(no_key_comes_twice());
// The number of rows in each group, in the order above. A row that strays from the others of its
// table falls out of the stretch that rows() cuts, and its group then comes up short here, at
// compile time.
static_assert(std::ranges::equal(groups, std::array { 17, 20, 11, 7, 4, 16, 2, 3, 6, 3, 8 }, {}, [](auto const& group) { return int(group.keys.size()); }));
// 17 + 20 + 11 + 7 + 4 + 16 + 2 + 3 + 6 + 3 + 8 = 97, so no row is left without a group. A new key
// raises this number and the one of its group.
static_assert(std::size(keys) == 97);

// What only files state. Under [book] and [part] stand the settings that chapters have too.
struct FileOnlyKey {
    // There is no label or help beside it, and design_key doesn't find it: read_setting_input
    // answers that such a key is not a setting, while control_of still gives its control.
    std::string_view key;
    Control control;
};
constexpr Offered note_places[] = { { "foot", "At the foot of the page" }, { "end", "At the end of the book" } };
// The same bounds as chapter.number_size and, on the next line, chapter.image_width, for use by
// parts and books. Nothing ties them to the chapter's rows, so a change there has to be repeated
// here.
constexpr auto number_size = Length { 0.3, 8, 0.05, ems };
constexpr auto picture_width = Length { 0.5, 12, 0.1, ems_or_paper };
// None of these stands in a group, so key_changes and changed_keys pass over them.
// no_key_comes_twice looks at keys alone; a key in both lists would get its control from keys,
// which control_of asks first. Each table named here also occurs in keys, and must, because
// is_table looks only there.
constexpr FileOnlyKey file_only_keys[] = {
    { "page.notes", Choice { note_places } },
    { "scene_break.edge_mark", Character {} },
    { "type.fill_rounds", WholeNumber { 0, 100 } },
    { "type.last_page_lines", WholeNumber { 0, 1000 } },
    { "type.lift_notes", YesNo {} },
    { "type.orphan_cost", WholeNumber { 0, 100 } },
    { "part.image", File { pictures } },
    { "part.image_width", picture_width },
    { "part.number_case", Choice { cases } },
    { "part.number_size", number_size },
    { "book.image", File { pictures } },
    { "book.image_width", picture_width },
    { "book.number_case", Choice { cases } },
    { "book.number_size", number_size },
    { "book.sink", Number { 2, 0, 0.6, 0.01 } },
    { "book.title_align", Choice { alignments } },
    { "book.title_case", Choice { cases } },
};

}

// constinit has the span filled at compile time, so code that runs during start-up in another file
// already finds the groups in it.
constinit std::span<DesignGroup const> const GROUPS = groups;

// Compares the whole key, table included, and gives a pointer into the constant table, or null.
// Callers must test for null, which a key that stands only in files, such as type.lift_notes,
// gives as well.
DesignKey const* design_key(std::string_view key)
{
    auto const* row = std::ranges::find(keys, key, &DesignKey::key);
    return row == std::end(keys) ? nullptr : row;
}

// Looks among the settings on offer first and then among those that stand only in files:
// chapter.sink is found in the first list, book.sink in the second, and a key in neither gives
// null.
Control const* control_of(std::string_view key)
{
    if (auto const* row = design_key(key))
        return &row->control;
    auto const* row = std::ranges::find(file_only_keys, key, &FileOnlyKey::key);
    return row == std::end(file_only_keys) ? nullptr : &row->control;
}

// A table counts if at least one setting on offer lies in it. The part before the dot is compared
// as a whole, so “type” is a table while “typ” and “type.size” are not.
bool is_table(std::string_view name)
{
    return std::ranges::any_of(keys, [&](DesignKey const& row) { return row.key.substr(0, row.key.find('.')) == name; });
}

// The 1 in front gives read_length a whole length to read: “1em” yields em. The list of units must
// not be empty and must begin with one that read_length knows, since neither front() nor value()
// has anything to fall back on.
folvane::LengthUnit bare_unit(Length const& length) { return read_length("1" + std::string(length.units.front())).value().unit; }

}
