#include "folvane/locale_words.hpp"

#include "base/language.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <span>

namespace folvane {

namespace {

struct Language {
    std::string_view subtag;
    LocaleWords words;
};

// English comes first: it stands in for every language without a row.
constexpr Language languages[] = {
    { "en",
        {
            .contents = "Contents",
            .copyright = "Copyright",
            .dedication = "Dedication",
            .chapter = "Chapter",
            .part = "Part",
            .book = "Book",
            .prologue = "Prologue",
            .epilogue = "Epilogue",
            .acknowledgments = "Acknowledgments",
            .about_the_author = "About the Author",
            .also_by = "Also by {author}",
            .figure = "Figure",
            .table = "Table",
            .notes = "Notes",
            .between_names = ", ",
            .before_last_name = " and ",
            .keep_reading = "Keep reading for the opening of {title}.",
            .rights_statement = "All rights reserved. No part of this book may be reproduced in any form without written permission from the publisher, except by a reviewer quoting brief passages in a review.",
            .copyright_line = "Copyright © {year} by {author}",
            .fiction_notice = "This is a work of fiction. Names, characters, places and incidents are the product of the author’s imagination or are used fictitiously.",
            .nonfiction_notice = "This is a work of nonfiction. Some names and identifying details have been changed.",
            .number_style = "word",
        } },
    { "de",
        {
            .contents = "Inhalt",
            .copyright = "Urheberrecht",
            .dedication = "Widmung",
            .chapter = "Kapitel",
            .part = "Teil",
            .book = "Buch",
            .prologue = "Prolog",
            .epilogue = "Epilog",
            .acknowledgments = "Danksagung",
            .about_the_author = "Über den Autor",
            .also_by = "Vom selben Autor",
            .figure = "Abbildung",
            .table = "Tabelle",
            .notes = "Anmerkungen",
            .between_names = ", ",
            .before_last_name = " und ",
            .keep_reading = "Lesen Sie weiter: So beginnt {title}.",
            .rights_statement = "Alle Rechte vorbehalten. Kein Teil dieses Buches darf ohne schriftliche Genehmigung des Verlags in irgendeiner Form reproduziert werden, ausgenommen kurze Zitate in einer Rezension.",
            .copyright_line = "Copyright © {year} bei {author}",
            .fiction_notice = "Dies ist ein Werk der Fiktion. Namen, Figuren, Orte und Ereignisse entspringen der Fantasie des Autors.",
            .nonfiction_notice = "Dies ist ein Sachbuch. Einige Namen und identifizierende Einzelheiten wurden geändert.",
            .number_style = "numeral",
        } },
    { "fr",
        {
            .contents = "Table des matières",
            .copyright = "Droits d'auteur",
            .dedication = "Dédicace",
            .chapter = "Chapitre",
            .part = "Partie",
            .book = "Livre",
            .prologue = "Prologue",
            .epilogue = "Épilogue",
            .acknowledgments = "Remerciements",
            .about_the_author = "À propos de l'auteur",
            .also_by = "Du même auteur",
            .figure = "Figure",
            .table = "Tableau",
            .notes = "Notes",
            .between_names = ", ",
            .before_last_name = " et ",
            .keep_reading = "Poursuivez avec le début de {title}.",
            .rights_statement = "Tous droits réservés. Aucune partie de ce livre ne peut être reproduite sous quelque forme que ce soit sans l'autorisation écrite de l'éditeur, à l'exception de brèves citations dans une critique.",
            .copyright_line = "Copyright © {year} par {author}",
            .fiction_notice = "Ceci est une œuvre de fiction. Les noms, personnages, lieux et événements sont le fruit de l'imagination de l'auteur.",
            .nonfiction_notice = "Ceci n'est pas une œuvre de fiction. Certains noms et détails permettant d'identifier les personnes ont été modifiés.",
            .number_style = "numeral",
        } },
    { "es",
        {
            .contents = "Índice",
            .copyright = "Derechos de autor",
            .dedication = "Dedicatoria",
            .chapter = "Capítulo",
            .part = "Parte",
            .book = "Libro",
            .prologue = "Prólogo",
            .epilogue = "Epílogo",
            .acknowledgments = "Agradecimientos",
            .about_the_author = "Sobre el autor",
            .also_by = "Del mismo autor",
            .figure = "Figura",
            .table = "Tabla",
            .notes = "Notas",
            .between_names = ", ",
            .before_last_name = " y ",
            .keep_reading = "Siga leyendo: así comienza {title}.",
            .rights_statement = "Todos los derechos reservados. Ninguna parte de este libro puede ser reproducida en forma alguna sin permiso escrito del editor, salvo breves citas en una reseña.",
            .copyright_line = "Copyright © {year} por {author}",
            .fiction_notice = "Esta es una obra de ficción. Los nombres, personajes, lugares e incidentes son producto de la imaginación del autor.",
            .nonfiction_notice = "Esta es una obra de no ficción. Se han cambiado algunos nombres y datos identificativos.",
            .number_style = "numeral",
        } },
    { "ar",
        {
            .contents = "المحتويات",
            .copyright = "حقوق النشر",
            .dedication = "إهداء",
            .chapter = "الفصل",
            .part = "الجزء",
            .book = "كتاب",
            .prologue = "مقدمة",
            .epilogue = "خاتمة",
            .acknowledgments = "شكر وتقدير",
            .about_the_author = "عن المؤلف",
            .also_by = "للمؤلف نفسه",
            .figure = "الشكل",
            .table = "الجدول",
            .notes = "الهوامش",
            .between_names = "، ",
            .before_last_name = " و",
            .keep_reading = "تابعوا القراءة مع بداية {title}.",
            .rights_statement = "جميع الحقوق محفوظة. لا يجوز إعادة إنتاج أي جزء من هذا الكتاب بأي شكل من الأشكال دون إذن كتابي من الناشر، باستثناء اقتباسات موجزة في مراجعة نقدية.",
            .copyright_line = "حقوق النشر © {year} {author}",
            .fiction_notice = "هذا عمل خيالي. الأسماء والشخصيات والأماكن والأحداث هي من نسج خيال المؤلف أو مستخدمة بشكل خيالي.",
            .nonfiction_notice = "هذا عمل واقعي. تم تغيير بعض الأسماء والتفاصيل التي تدل على أصحابها.",
            .number_style = "arabic-indic",
        } },
    { "he",
        {
            .contents = "תוכן העניינים",
            .copyright = "זכויות יוצרים",
            .dedication = "הקדשה",
            .chapter = "פרק",
            .part = "חלק",
            .book = "ספר",
            .prologue = "פרולוג",
            .epilogue = "אפילוג",
            .acknowledgments = "תודות",
            .about_the_author = "על המחבר",
            .also_by = "מאת אותו מחבר",
            .figure = "איור",
            .table = "טבלה",
            .notes = "הערות",
            .between_names = ", ",
            .before_last_name = " ו",
            .keep_reading = "המשיכו לקרוא את תחילתו של {title}.",
            .rights_statement = "כל הזכויות שמורות. אין לשכפל, להעתיק, לצלם, להקליט, לתרגם, לאחסן במאגר מידע או להפיץ כל חלק מספר זה בכל דרך שהיא, ללא רשות בכתב מאת המוציא לאור.",
            .copyright_line = "כל הזכויות שמורות © {year} {author}",
            .fiction_notice = "זהו ספר בדיוני. השמות, הדמויות, המקומות והאירועים הם פרי דמיונו של המחבר או שנעשה בהם שימוש באופן בדיוני.",
            .nonfiction_notice = "זהו ספר עיוני. חלק מהשמות ומהפרטים המזהים שונו.",
            .number_style = "hebrew",
        } },
};

using Numeral = std::pair<std::uint32_t, std::string_view>;

constexpr Numeral roman_numerals[] = {
    { 1000, "M" }, { 900, "CM" }, { 500, "D" }, { 400, "CD" }, { 100, "C" }, { 90, "XC" }, { 50, "L" },
    { 40, "XL" }, { 10, "X" }, { 9, "IX" }, { 5, "V" }, { 4, "IV" }, { 1, "I" }
};

constexpr Numeral hebrew_numerals[] = {
    { 900, "תתק" }, { 800, "תת" }, { 700, "תש" }, { 600, "תר" }, { 500, "תק" }, { 400, "ת" }, { 300, "ש" }, { 200, "ר" }, { 100, "ק" },
    { 90, "צ" }, { 80, "פ" }, { 70, "ע" }, { 60, "ס" }, { 50, "נ" }, { 40, "מ" }, { 30, "ל" }, { 20, "כ" }, { 10, "י" },
    { 9, "ט" }, { 8, "ח" }, { 7, "ז" }, { 6, "ו" }, { 5, "ה" }, { 4, "ד" }, { 3, "ג" }, { 2, "ב" }, { 1, "א" }
};

std::string in_numerals(std::uint32_t number, std::span<Numeral const> numerals)
{
    std::string text;
    for (auto const& [value, letters] : numerals)
        for (; number >= value; number -= value)
            text += letters;
    return text;
}

std::string in_hebrew_letters(std::uint32_t number)
{
    // The letters of 10 and 5 and of 10 and 6 spell parts of the divine name: 9 and 6, 9 and 7 stand for them.
    return replace_all(replace_all(in_numerals(number, hebrew_numerals), "יה", "טו"), "יו", "טז");
}

std::string in_arabic_indic_digits(std::uint32_t number)
{
    std::string text;
    for (auto digit : std::to_string(number))
        append_character(text, U'\u0660' + static_cast<char32_t>(digit - '0'));
    return text;
}

std::string in_style(std::uint32_t number, std::string_view style)
{
    if (style == "word")
        return number_in_words(number);
    if (style == "roman")
        return in_numerals(number, roman_numerals);
    if (style == "roman-lower")
        return ascii_lower_case(in_numerals(number, roman_numerals));
    if (style == "hebrew" && number > 0)
        return in_hebrew_letters(number);
    if (style == "arabic-indic" || style == "arabic")
        return in_arabic_indic_digits(number);
    return std::to_string(number);
}

}

LocaleWords const& locale_words(std::string_view language)
{
    auto subtag = primary_subtag(language);
    if (subtag == "iw") // what Hebrew was called before
        subtag = "he";
    auto found = std::ranges::find(languages, subtag, &Language::subtag);
    return (found == std::end(languages) ? languages[0] : *found).words;
}

std::string_view number_style_for(std::string_view style, std::string_view language)
{
    if (style != "word")
        return style;
    auto const own = locale_words(language).number_style;
    auto const subtag = primary_subtag(language);
    auto const is_english = subtag.empty() || subtag.starts_with("en"); // "english", as somebody may type it
    return own == "word" && !is_english ? "numeral" : own;
}

std::string format_number(std::optional<std::uint32_t> number, std::string_view style, std::string_view format)
{
    if (!number || style == "none")
        return {};
    return replace_all(format, "{n}", in_style(*number, style));
}

std::string number_in_words(std::uint32_t number)
{
    constexpr std::string_view small[] = { "", "One", "Two", "Three", "Four", "Five", "Six", "Seven", "Eight", "Nine", "Ten",
        "Eleven", "Twelve", "Thirteen", "Fourteen", "Fifteen", "Sixteen", "Seventeen", "Eighteen", "Nineteen" };
    constexpr std::string_view tens[] = { "", "", "Twenty", "Thirty", "Forty", "Fifty", "Sixty", "Seventy", "Eighty", "Ninety" };
    if (number < 20)
        return std::string(small[number]);
    if (number < 100)
        return std::string(tens[number / 10]) + (number % 10 ? "-" + ascii_lower_case(small[number % 10]) : "");

    auto unit = number < 1000 ? 100u : 1000u;
    auto text = number_in_words(number / unit) + (unit == 100 ? " Hundred" : " Thousand");
    return number % unit ? text + " " + number_in_words(number % unit) : text;
}

}
