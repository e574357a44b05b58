#include "tests/docx/reading.hpp"

#include <gmock/gmock.h>

namespace folvane::import::docx {
namespace {

using namespace word;

std::string const prose = "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them.";

// "…" stands for a paragraph of prose, "**" leads a bold line, "^" a larger one, "#" a heading, "|" one behind a page break. "⏎" ends
// a line within a paragraph.
std::string body_of(std::string_view lines)
{
    std::string body;
    for (auto const written : split(lines, " / ")) {
        auto const page_break = written.starts_with('|') ? "<w:r><w:br w:type='page'/></w:r>" : "";
        auto const text = replace_all(written.substr(std::min(written.find_first_not_of("|*^# "), written.size())), "⏎", "</w:t><w:br/><w:t>");
        if (auto const level = written.find(' ') - (written.starts_with('|')); written.starts_with('#') || written.starts_with("|#"))
            body += (written.starts_with('|') ? paragraph(page_break) : "") + heading(text, static_cast<int>(level));
        else
            body += paragraph(page_break + run(text == "…" ? prose : text, written.starts_with('^') ? "<w:sz w:val='28'/>" : written.contains("**") ? "<w:b/>"
                                                                                                                                                    : "<w:sz w:val='24'/>"));
    }
    return body;
}

std::string guessed(std::string_view lines, Guesses const& guesses = {}) { return replace_all(outline_of(read_docx(document(body_of(lines)), {}, guesses)), prose, "…"); }

std::size_t count_headings_of(ir::Blocks const& blocks)
{
    return static_cast<std::size_t>(std::ranges::count_if(blocks, [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); }));
}

TEST(WordGuesses, FindTheStructure)
{
    struct Case {
        std::string_view why, lines, outline;
    };
    constexpr Case cases[] = {
        { "bold, or larger", "**One / … / **Stop. / **Listen: / ^Two. / …", "# **One** / … / **Stop.** / **Listen:** / # Two. / …" },
        { "bold behind a page break", "… / |**Two / …", "… / <!-- page break --> / # **Two** / …" },
        { "a part above chapters on new pages", "**Spring / … / |# Ash / … / |# Oak / … / |**Summer / … / |# Elm / …",
            "**Spring** / … / <!-- page break --> / # Ash / … / <!-- page break --> / # Oak / … / <!-- page break --> / # **Summer** / … / <!-- page break --> / # Elm / …" },
        { "a part above far longer chapters", "^Spring / … / # Ash / … / … / … / … / … / … / … / … / … / … / … / ^Summer / … / # Oak / …", "Spring / … / # Ash / … / … / … / … / … / … / … / … / … / … / … / Summer / … / # Oak / …" },
        { "not where a heading is styled", "# Ash / … / **Mind / … / Epilogue / …", "# Ash / … / **Mind** / … / Epilogue / …" },
        { "one with a style, and others on new pages", "# One / … / |**Two / … / |**Three / … / **Mind / …", "# One / … / <!-- page break --> / # **Two** / … / <!-- page break --> / # **Three** / … / **Mind** / …" },
        { "chapter numbers", "Chapter Twenty-One: The Storm / … / CHAPTER XII / … / Chapter 3 The Storm / …", "# Chapter Twenty-One: The Storm / … / # CHAPTER XII / … / # Chapter 3 The Storm / …" },
        { "in other languages", "Erstes Kapitel / … / Kapitel 2: Der Brief / … / Chapitre III / …", "# Erstes Kapitel / … / # Kapitel 2: Der Brief / … / # Chapitre III / …" },
        { "a sentence", "Chapter 2. It was the one that nobody had read, although all of them had it.", "Chapter 2. It was the one that nobody had read, although all of them had it." },
        { "a long title", "Chapter 2. In Which the Travellers Come Down From the Hills at Last / …", "# Chapter 2. In Which the Travellers Come Down From the Hills at Last / …" },
        { "longer ones", "Chapter 1: In Which the Travellers Come Down From the Hills and Find All Windows Dark but That of the Baker / … / Chapter 2: In Which the Baker Opens His Door to All of Them, Though Not to the Goat, Who Stays Outside / …",
            "# Chapter 1: In Which the Travellers Come Down From the Hills and Find All Windows Dark but That of the Baker / … / # Chapter 2: In Which the Baker Opens His Door to All of Them, Though Not to the Goat, Who Stays Outside / …" },
        { "a list of chapters", "Chapter 1 / Chapter 2 / So. / Chapter One / … / Chapter II / …", "Chapter 1 / Chapter 2 / So. / # Chapter One / … / # Chapter II / …" },
        { "numerals", "I. / … / II / … / iii) / …", "# I. / … / # II / … / # iii) / …" },
        { "numerals of two kinds", "I / … / II / … / 3 / …", "# I / … / # II / … / # 3 / …" },
        { "numerals with a gap", "1 / … / 3 / … / 4 / …", "# 1 / … / # 3 / … / # 4 / …" },
        { "the contents", "Contents / Ash / 3 / Oak / Lost / Elm / ASH. / … / Oak / … / Elm / …", "# ASH. / … / # Oak / … / # Elm / …" },
        { "with pages on the same lines", "Contents / Ash 3 / Oak.....12 / Elm 25 / Ash / … / Oak / … / Elm / …", "# Ash / … / # Oak / … / # Elm / …" },
        { "without a heading", "Ash 3 / Oak 12 / Elm 25 / Ash / … / Oak / … / Elm / …", "# Ash / … / # Oak / … / # Elm / …" },
        { "with pages behind the numbers of chapters", "Contents / Foreword 3 / Chapter 1 9 / Chapter 2 14 /  / **Foreword / … / **Chapter 1 / … / **Chapter 2 / …", "# **Foreword** / … / # **Chapter 1** / … / # **Chapter 2** / …" },
        { "with titles in the letters of numbers", "Contents / Ash / Lili / Midi / Elm /  / **Ash / … / **Lili / … / **Midi / … / **Elm / …", "# **Ash** / … / # **Lili** / … / # **Midi** / … / # **Elm** / …" },
        { "that end with a number", "Contents / Foreword / Chapter 1 / Chapter 2 /  / **Foreword / … / **Chapter 1 / … / **Chapter 2 / …", "# **Foreword** / … / # **Chapter 1** / … / # **Chapter 2** / …" },
        { "above styled headings", "# Contents / Ash / Oak / # Ash / … / # Oak / …", "# Ash / … / # Oak / …" },
        { "made by Word, which hides it", "Contents / # Ash / … / # Oak / …", "# Ash / … / # Oak / …" },
        { "with a dedication behind them", "Contents / Ash / Oak / Elm /  /  / For Tom /  /  / Ash / … / Oak / … / Elm / …", "For Tom / # Ash / … / # Oak / … / # Elm / …" },
        { "with a number above the first title", "Contents / Ash / Oak / Elm /  / **Chapter 1 / **Ash / … / **Chapter 2 / **Oak / … / **Chapter 3 / **Elm / …", "# **Ash** / … / # **Oak** / … / # **Elm** / …" },
        { "of a novel told by turns", "Contents / Anna / Ben / Anna / Ben /  /  / **Anna / … / **Ben / … / **Anna / … / **Ben / …", "# **Anna** / … / # **Ben** / … / # **Anna** / … / # **Ben** / …" },
        { "of a novel told by turns, with a letter", "Contents / Anna 3 / Ben 9 / Anna 12 / **Anna / … / **Ben / … / With love, / Anna / … / **Anna / …", "# **Anna** / … / # **Ben** / … / With love, / Anna / … / # **Anna** / …" },
        { "things in a box", "# Ash / … / Contents / A hammer. / … / # Oak / …", "# Ash / … / Contents / A hammer. / … / # Oak / …" },
        { "lines alone", "~ Ash ~ / … / Oak / … / and then, / So it went on and on and on and on and on, / no title / … / Elm / …",
            "# Ash / … / # Oak / … / and then, / So it went on and on and on and on and on, / no title / … / # Elm / …" },
        { "a dedication in front of a foreword", "For Tom /  /  / Foreword / … /  /  / Ash / … /  /  / Oak / … /  /  / Elm / …", "For Tom / # Foreword / … / # Ash / … / # Oak / … / # Elm / …" },
        { "above talk, or with a place below them", "1. Ash / “Who is there?” / … / 2. Oak / London, 1944 / … / 3. Elm / “Come in.” / …", "# 1. Ash / “Who is there?” / … / # 2. Oak / London, 1944 / … / # 3. Elm / “Come in.” / …" },
        { "numbered behind a title page", "^Novel / **Ann Lee / 1. Ash / … / 2. Oak / … / KEEP OUT / … / 3. Elm / …", "Novel / **Ann Lee** / # 1. Ash / … / # 2. Oak / … / KEEP OUT / … / # 3. Elm / …" },
        { "a draft that leaves chapters out", "Chapter 1 / … / Chapter 2 / … / Chapter 7 / … / Chapter 8 / … / Chapter 12 / …", "# Chapter 1 / … / # Chapter 2 / … / # Chapter 7 / … / # Chapter 8 / … / # Chapter 12 / …" },
        { "numbered headings within chapters", "**1. Ash / … / **1.1 Leaves / … / **2. Oak / … / **2.1 Bark / …", "# **1. Ash** / … / **1.1 Leaves** / … / # **2. Oak** / … / **2.1 Bark** / …" },
        { "and below parts", "**Part 1 / **1.1 Ash / … / **1.2 Oak / … / **Part 2 / **2.1 Elm / …", "# **Part 1** / # **1.1 Ash** / … / # **1.2 Oak** / … / # **Part 2** / # **2.1 Elm** / …" },
        { "numbered thoughts in a story", "**Storm / ^Ann Lee / … / … / … / 1. Rain / … / 2. Wind / … / 3. Sea / … / …",
            "# **Storm** / Ann Lee / … / … / … / 1\\. Rain / … / 2\\. Wind / … / 3\\. Sea / … / …" },
        { "lines alone, and a sign of two lines", "Ash / … / Oak / … / KEEP / OUT / … / Elm / … / Fir / …", "# Ash / … / # Oak / … / KEEP / OUT / … / # Elm / … / # Fir / …" },
        { "two tellers by turns", "1 / … / 1 / … / 2 / … / 2 / … / 3 / … / 3 / …", "# 1 / … / # 1 / … / # 2 / … / # 2 / … / # 3 / … / # 3 / …" },
        { "numbered scenes within chapters", "**Ash / … / 2 / … / 3 / … / **Oak / … / 2 / … / 3 / … / **Elm / … / 2 / … / 3 / …", "# **Ash** / … / 2 / … / 3 / … / # **Oak** / … / 2 / … / 3 / … / # **Elm** / … / 2 / … / 3 / …" },
        { "lines alone in a short text", "He asked her. / Then he laughed. /  / SEX / He did not know. /  / Boy – I don't know / So it went on. /  / Girl – Ask her / He did.",
            "He asked her. / Then he laughed. / \nSEX / He did not know. / \nBoy – I don't know / So it went on. / \nGirl – Ask her / He did." },
        { "a poem of two lines",
            "|**Ash / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / |**Oak / The snow lies on the boats of the harbour / The ferry has gone / |**Elm / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / |**Fir / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still",
            "<!-- page break --> / # **Ash** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / <!-- page break --> / # **Oak** / The snow lies on the boats of the harbour / The ferry has gone / <!-- page break --> / # **Elm** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / <!-- page break --> / # **Fir** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still" },
        { "a motto of one line below a part",
            "|**Ash / The snow lies on all the boats of the harbour / |**Oak / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / |**Elm / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / |**Fir / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still",
            "<!-- page break --> / # **Ash** {.part} / The snow lies on all the boats of the harbour / <!-- page break --> / # **Oak** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / <!-- page break --> / # **Elm** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still / <!-- page break --> / # **Fir** / The sea gives nothing back / Nobody waits at the harbour / The lamps are out along the shore / And the bells are still" },
        { "only two lines alone", "Ash / … / Oak / … / — Elm / …", "# Ash / … / Oak / … / — Elm / …" },
        { "where headings have styles", "# Ash / … / Praise God. / Part I understood. / P.S. Bring bread / Notes / … / # Oak / …", "# Ash / … / Praise God. / Part I understood. / P.S. Bring bread / Notes / … / # Oak / …" },
        { "a found name ends no search", "Prologue / … / Ash 1 / … / 1 / … / … / … / 2 / … / … / … / 3 / … / … / …", "# Prologue / … / Ash 1 / … / # 1 / … / … / … / # 2 / … / … / … / # 3 / … / … / …" },
        { "larger titles, and bold lines below them", "^Ash / … / **Mind / … / ^Oak / … / **Mind / …", "# Ash / … / **Mind** / … / # Oak / … / **Mind** / …" },
        { "numbers above titles", "**CHAPTER ONE / **Ash / … / **CHAPTER TWO / **Oak / …", "# **Ash** / … / # **Oak** / …" },
        { "above titles with a heading style", "Ann Lee / Chapter 1 / # Ash / … / **Chapter 2 / # Oak / … / Chapter 3 / # Elm / …", "Ann Lee / # Ash / … / # Oak / … / # Elm / …" },
        { "in a lower heading style", "## 1 / # Ash / … / ## 2 / # Oak / … / ## 3 / # Elm / …", "# Ash / … / # Oak / … / # Elm / …" },
        { "not those of pages", "# Ash / … / 1 / # Oak / … / 2 / # Elm / … / 3", "# Ash / … / 1 / # Oak / … / 2 / # Elm / … / 3" },
        { "not where they don't count on", "# Ash / … / 12 / # Oak / … / 4 / # Elm / … / 7", "# Ash / … / 12 / # Oak / … / 4 / # Elm / … / 7" },
        { "and a title without a text yet", "# Chapter 1 / # Ash / … / # Chapter 2 / # Oak / # Chapter 3 / # Elm / …", "# Ash / … / # Oak / # Elm / …" },
        { "and begins a page, as the next does", "|# Chapter 1 / # Ash / … / |# Chapter 2 / # Oak / |# Chapter 3 / # Elm / … / |# Chapter 4 / # Fir / …",
            "<!-- page break --> / # Ash / … / <!-- page break --> / # Oak / <!-- page break --> / # Elm / … / <!-- page break --> / # Fir / …" },
        { "where most others have no title, or have it on the same line", "# Chapter 1 / # Ash / … / # Chapter 2 / … / # Chapter 3: Elm / …", "# Chapter 1: Ash / … / # Chapter 2 / … / # Chapter 3: Elm / …" },
        { "of parts above chapters without a title", "# Part One / # North / # Chapter 1 / … / # Chapter 2 / … / # Part Two / # South / # Chapter 3 / …",
            "# North {.part} / # Chapter 1 / … / # Chapter 2 / … / # South {.part} / # Chapter 3 / …" },
        { "that the book would count otherwise", "# Chapter 7 / # Ash / … / # Chapter 8 / # Oak / …", "# Chapter 7: Ash / … / # Chapter 8: Oak / …" },
        { "with one that has none", "# 1 / ## Ash / … / # Between / … / # 2 / ## Oak / …", "# Ash / … / # Between {.interlude} / … / # Oak / …" },
        { "in one heading with them", "# Prologue / … / # Chapter 1⏎The Long⏎Way / … / # Chapter 2⏎Oak / … / # Chapter 3⏎Epilogue / …",
            "# Prologue / … / # The Long Way / … / # Oak / … / # Epilogue {.chapter} / …" },
        { "in one bold paragraph with them", "**1⏎Ash / … / **2⏎Oak / … / **3⏎Elm / …", "# **Ash** / … / # **Oak** / … / # **Elm** / …" },
        { "where most others stand on one line", "# Chapter 1: Ash / … / # Chapter 2⏎Oak / … / # Chapter 3: Elm / …", "# Chapter 1: Ash / … / # Chapter 2: Oak / … / # Chapter 3: Elm / …" },
        { "titles of two lines", "# The Long⏎Way / … / # Seven⏎Days / … / # 24⏎Hours / … / # Chapter One,⏎in Which It Rains / …",
            "# The Long Way / … / # Seven Days / … / # 24 Hours / … / # Chapter One, in Which It Rains / …" },
        { "parts, in one heading with their titles", "# Part One⏎North / # Ash / … / # Oak / … / # Part Two⏎South / # Elm / …", "# North {.part} / # Ash / … / # Oak / … / # South {.part} / # Elm / …" },
        { "books without chapters", "# Book One⏎North / … / # Book Two⏎South / …", "# Book One North / … / # Book Two South / …" },
        { "chapters below parts", "# Part One / ## Ash / … / ## Oak / … / # Part Two / ## Elm / …", "# Part One / # Ash / … / # Oak / … / # Part Two / # Elm / …" },
        { "a part's title with an ornament below it", "# Part 1: / # North / ⁂ / # Ash / … / # Oak / … / # Part 2: / # South / ⁂ / # Elm / … / # Fir / …",
            "# North {.part} / * * * / # Ash / … / # Oak / … / # South {.part} / * * * / # Elm / … / # Fir / …" },
        { "parts that an introduction lists", "**Introduction / … /  / **Part One: North / It rains. /  / **Part Two: South / It snows. /  / **Part Three: East / A storm. / |**Ash / … / |**Oak / … / |**Elm / …",
            "# **Introduction** / … / **Part One: North** / It rains. / **Part Two: South** / It snows. / **Part Three: East** / A storm. / <!-- page break --> / # **Ash** / … / <!-- page break --> / # **Oak** / … / <!-- page break --> / # **Elm** / …" },
        { "a title page that looks like the titles", "# The / # Sea / Ann Lee / # Part One / # Ash / … / # Oak / … / # Elm / … / # Fir / …", "The / Sea / Ann Lee / # Part One / # Ash / … / # Oak / … / # Elm / … / # Fir / …" },
        { "numbers and letters above one text", "# Ash / ## 1. Leaves / ## a. Veins / … / # Oak / …", "# Ash / ## 1. Leaves / ## a. Veins / … / # Oak / …" },
        { "and one chapter that isn't written yet", "# The / # Sea / # Ann Lee / # Ash / … / # Oak / # Elm / … / # Fir / … / # Yew / …", "The / Sea / Ann Lee / # Ash / … / # Oak / # Elm / … / # Fir / … / # Yew / …" },
        { "a title page with one heading", "# The Sea / Ann Lee / # Preface / … / # Ash / … / # Oak / … / # Elm / …", "# The Sea / Ann Lee / # Preface / … / # Ash / … / # Oak / … / # Elm / …" },
        { "chapters that aren't written yet, in front of others", "# Ash / # Oak / # Elm / … / # Fir / … / # Yew / … / # Box / …", "# Ash / # Oak / # Elm / … / # Fir / … / # Yew / … / # Box / …" },
        { "chapters that aren't written yet", "# Ash / # Oak / # Elm / … / # Fir / # Yew", "# Ash / # Oak / # Elm / … / # Fir / # Yew" },
        { "the first chapter of the second part", "# Part One / # 1 / … / # 2 / … / # 3 / … / # Part Two / ## 1 / …", "# Part One / # 1 / … / # 2 / … / # 3 / … / # Part Two / # 1 / …" },
        { "poems without a title", "## Ash / The ferry / Leaves / ## ⁂ / The pier / At dawn / ## ⁂ / No one / Waits / ## Oak / A gull", "# Ash / The ferry / Leaves / # ⁂ / The pier / At dawn / # ⁂ / No one / Waits / # Oak / A gull" },
        { "a scene break that slipped into a heading's style", "# Ash / … / # ⁂ / … / # Oak / …", "# Ash / … / * * * / … / # Oak / …" },
        { "a preface in another heading's style", "The Sea / ### Preface / … / # Chapter 1 / … / # Chapter 2 / …", "The Sea / # Preface / … / # Chapter 1 / … / # Chapter 2 / …" },
        { "an introduction with headings that are named like pages", "# Introduction / … / ## Notes / … / ## Sources / … / # Chapter 1 / … / # Chapter 2 / …", "# Introduction / … / ## Notes / … / ## Sources / … / # Chapter 1 / … / # Chapter 2 / …" },
        { "and that are bold", "**Introduction / … / **Who Is It For? / … / **Notes / … / |**Chapter 1 / … / |**Chapter 2 / …",
            "# **Introduction** / … / **Who Is It For?** / … / **Notes** / … / <!-- page break --> / # **Chapter 1** / … / <!-- page break --> / # **Chapter 2** / …" },
        { "two pages in front on one", "**Preface / … / **Introduction / … / |**Chapter 1 / … / |**Chapter 2 / … / |**Chapter 3 / …",
            "# **Preface** / … / # **Introduction** / … / <!-- page break --> / # **Chapter 1** / … / <!-- page break --> / # **Chapter 2** / … / <!-- page break --> / # **Chapter 3** / …" },
        { "the book's title on each first page", "^Novel / **Ash / … / |^Novel / **Oak / … / |^Novel / **Elm / …", "# **Ash** / … / <!-- page break --> / # **Oak** / … / <!-- page break --> / # **Elm** / …" },
        { "poems of one name", "**Haiku / … / |**Haiku / … / |**Haiku / …", "# **Haiku** / … / <!-- page break --> / # **Haiku** / … / <!-- page break --> / # **Haiku** / …" },
        { "the end", "# Ash / … / # Oak / … / # THE END", "# Ash / … / # Oak / … / ::: center / THE END / :::" },
        { "a lone title", "# Novel / ## Ash / ### Twig / ## Oak", "Novel / # Ash / ## Twig / # Oak" },
        { "a title over one chapter", "# Novel / ## Ash", "# Novel / ## Ash" },
        { "lines above chapters", "Novel / # A / … / Novel / # B / … / Novel / # C / … / # D", "# A / … / # B / … / # C / … / # D" },
        { "and behind a title page that says the same", "NOVEL / Ann Lee / Novel / # A / … / Novel / # B / … / Novel / # C / …", "NOVEL / Ann Lee / # A / … / # B / … / # C / …" },
        { "who tells them stands above their numbers", "Anna / # Chapter 1 / … / |Ben / # Chapter 2 / … / |Anna / # Chapter 3 / … / |Anna / # Chapter 4 / …",
            "# Chapter 1 / Anna / … / <!-- page break --> / # Chapter 2 / Ben / … / <!-- page break --> / # Chapter 3 / Anna / … / <!-- page break --> / # Chapter 4 / Anna / …" },
        { "or above some of them", "Anna / # A / … / Anna / # B / … / # C / … / Anna / # D / … / # E", "Anna / # A / … / Anna / # B / … / # C / … / Anna / # D / … / # E" },
        { "the name on the title page stands below each letter", "Novel / Ann Lee / # Letter 1 / … /  / Ann Lee / # Letter 2 / … /  / Ann Lee / # Letter 3 / … /  / Ann Lee",
            "Novel / Ann Lee / # Letter 1 / … / Ann Lee / # Letter 2 / … / Ann Lee / # Letter 3 / … / Ann Lee" },
        { "or behind gaps, where the first comes back", "|Anna / # Chapter 1 / … /  / Ben / # Chapter 2 / … /  / Anna / # Chapter 3 / … /  / Ben / # Chapter 4 / …", "<!-- page break --> / # Chapter 1 / Anna / … / # Chapter 2 / Ben / … / # Chapter 3 / Anna / … / # Chapter 4 / Ben / …" },
        { "who signed each letter stays below it", "^Novel / # Letter 1 / … /  / Anna / # Letter 2 / … /  / Tom / # Letter 3 / … /  / Anna / # Letter 4 / … /  / Tom / # Afterword / …",
            "Novel / # Letter 1 / … / Anna / # Letter 2 / … / Tom / # Letter 3 / … / Anna / # Letter 4 / … / Tom / # Afterword / …" },
        { "one title of the wrong level", "# Ash / … / |## Oak / … / |# Elm / … / |# Fir / …", "# Ash / … / <!-- page break --> / # Oak / … / <!-- page break --> / # Elm / … / <!-- page break --> / # Fir / …" },
        { "chapters written before the styled ones, and later", "**Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / … / **Chapter 4 / … / **Chapter 5 / … / **Chapter 9 / …",
            "# **Chapter 1** / … / # Chapter 2 / … / # Chapter 3 / … / # **Chapter 4** / … / # **Chapter 5** / … / # **Chapter 9** / …" },
        { "pages around styled chapters, in bold", "**Introduction / … / # Ash / … / **Mind / … / # Oak / … / # Elm / … / **Notes / … / **Epilogue / …",
            "# **Introduction** / … / # Ash / … / **Mind** / … / # Oak / … / # Elm / … / **Notes** / … / # **Epilogue** / …" },
        { "not within a styled page in front", "# Introduction / … / **Notes / … / # Ash / … / # Oak / … / # Elm / …", "# Introduction / … / **Notes** / … / # Ash / … / # Oak / … / # Elm / …" },
        { "but below the book's title, though it is styled", "# Novel / Ann Lee / **Introduction / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / …",
            "# Novel {.preface} / Ann Lee / # **Introduction** / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / …" },
        { "nor within a chapter in front of the numbered ones", "# Welcome / … / **Notes / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / …", "# Welcome {.preface} / … / **Notes** / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / …" },
        { "not a play in the last one", "# Ash / … / # Oak / … / # Elm / … / **Prologue / …", "# Ash / … / # Oak / … / # Elm / … / **Prologue** / …" },
        { "nor what is read aloud there", "**Chapter 1 / … / **Chapter 2 / … / **Chapter 3 / … / Chapter 9 / …", "# **Chapter 1** / … / # **Chapter 2** / … / # **Chapter 3** / … / Chapter 9 / …" },
        { "not what stands below each chapter", "# Ash / … / **Discussion Questions / … / # Oak / … / **Discussion Questions / … / # Elm / … / **Discussion Questions / …",
            "# Ash / … / **Discussion Questions** / … / # Oak / … / **Discussion Questions** / … / # Elm / … / **Discussion Questions** / …" },
        { "a prologue with a title, and only one chapter yet", "^Novel / |**Prologue / **Ash / … / |**Chapter One / **Oak / …",
            "Novel / <!-- page break --> / # **Prologue** / **Ash** / … / <!-- page break --> / # **Oak** / …" },
        { "and a styled one, where the chapters have numbers above theirs", "# Prologue / # Ash / … / # Chapter 1 / # Oak / … / # Chapter 2 / # Elm / …", "# Prologue / ## Ash / … / # Oak / … / # Elm / …" },
        { "not a chapter below an introduction that isn't written yet", "|# Introduction / # Ash / … / |# Oak / … / |# Elm / …",
            "<!-- page break --> / # Introduction / # Ash / … / <!-- page break --> / # Oak / … / <!-- page break --> / # Elm / …" },
        { "one title that asks", "**Ash / … / |**Who? / … / |**Elm / …", "# **Ash** / … / <!-- page break --> / # **Who?** / … / <!-- page break --> / # **Elm** / …" },
        { "behind gaps, too", "Ash / … /  / Who? / … /  / Elm / … /  / Oak / … /  / Fir / …", "# Ash / … / # Who? / … / # Elm / … / # Oak / … / # Fir / …" },
        { "several that do, above lines behind gaps", "**Who? / … /  / Ash / … / **How? / … /  / Oak / … / **When? / … /  / Elm / …", "# **Who?** / … / Ash / … / # **How?** / … / Oak / … / # **When?** / … / Elm / …" },
        { "but no scene that begins with a question", "Ash / … /  / Elm / … /  / … /  / Who? / … /  / Oak / … /  / Fir / …", "# Ash / … / # Elm / … / \n… / \nWho? / … / # Oak / … / # Fir / …" },
        { "not the numbers of pages", "**Ash / … / 8 / … / 9 / **Oak / … / 10 / … / 11 / **Elm / … / 12 / … / 13 / **Fir / … / 14 / …",
            "# **Ash** / … / 8 / … / 9 / # **Oak** / … / 10 / … / 11 / # **Elm** / … / 12 / … / 13 / # **Fir** / … / 14 / …" },
        { "one without a number, where the others have theirs", "^Chapter 1 / … /  / ^Chapter 2 / … /  / ^The Letter / … /  / ^Chapter 4 / … /  / ^Chapter 5 / … /  / ^Chapter 6 / …",
            "# Chapter 1 / … / # Chapter 2 / … / # The Letter / … / # Chapter 4 / … / # Chapter 5 / … / # Chapter 6 / …" },
        { "and one in front of them", "Novel / Ann Lee / |**Before / … / |**Chapter 1 / … / |**Chapter 2 / … / |**Chapter 3 / …",
            "Novel / Ann Lee / <!-- page break --> / # **Before** {.preface} / … / <!-- page break --> / # **Chapter 1** / … / <!-- page break --> / # **Chapter 2** / … / <!-- page break --> / # **Chapter 3** / …" },
        { "but not the name of a prologue", "Novel / Ann Lee / |**Prologue / **The Gate / … / |**Chapter 1 / … / |**Chapter 2 / … / |**Chapter 3 / …",
            "Novel / Ann Lee / <!-- page break --> / # **Prologue** / **The Gate** / … / <!-- page break --> / # **Chapter 1** / … / <!-- page break --> / # **Chapter 2** / … / <!-- page break --> / # **Chapter 3** / …" },
        { "not a sign in one of them, which is no longer than others", "^Chapter 1 / … / … /  / ^Chapter 2 / … / … /  / ^Chapter 3 / … /  / ^KEEP OUT / … /  / ^Chapter 4 / … / … /  / ^Chapter 5 / … / …",
            "# Chapter 1 / … / … / # Chapter 2 / … / … / # Chapter 3 / … / \nKEEP OUT / … / # Chapter 4 / … / … / # Chapter 5 / … / …" },
        { "a sign that looks like the titles", "**Ash / … / **NO ENTRY / … / |**Oak / … / |**Elm / … / |**Fir / …",
            "# **Ash** / … / **NO ENTRY** / … / <!-- page break --> / # **Oak** / … / <!-- page break --> / # **Elm** / … / <!-- page break --> / # **Fir** / …" },
        { "titles of two levels", "# Chapter 1 / … / # Chapter 2 / … / ## Chapter 3 / … / ## Chapter 4 / …", "# Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / … / # Chapter 4 / …" },
        { "lines that repeat themselves", "^Stew / **Method / … / ^Soup / **Method / … / ^Pie / **Method / …", "# Stew / **Method** / … / # Soup / **Method** / … / # Pie / **Method** / …" },
        { "above headings with a style", "**Stew / ## Food / Eggs / ## Method / … / **Soup / ## Food / Milk / ## Method / … / **Pie / ## Food / Salt / ## Method / …",
            "# **Stew** / ## Food / Eggs / ## Method / … / # **Soup** / ## Food / Milk / ## Method / … / # **Pie** / ## Food / Salt / ## Method / …" },
        { "among others that look alike", "**Stew / **Food / Eggs / **Method / … / **Soup / **Food / Milk / **Method / … / **Pie / **Food / Salt / **Method / …",
            "# **Stew** / **Food** / Eggs / **Method** / … / # **Soup** / **Food** / Milk / **Method** / … / # **Pie** / **Food** / Salt / **Method** / …" },
        { "styled headings of their own below larger titles", "^Ash / … / ## Leaves / … / ^Oak / … / ## Bark / … / ^Elm / …", "# Ash / … / ## Leaves / … / # Oak / … / ## Bark / … / # Elm / …" },
        { "styled chapters with bold lines, below a bold foreword", "**A Word / … / # Ash / … / **Leaves / … / # Oak / … / **Bark / …", "**A Word** / … / # Ash / … / **Leaves** / … / # Oak / … / **Bark** / …" },
        { "a larger sign in a novel with styled titles, behind its title page", "^Novel / Ann Lee / … / # Ash / … / ^KEEP OUT / … / # Oak / … / # Elm / …", "Novel / Ann Lee / … / # Ash / … / KEEP OUT / … / # Oak / … / # Elm / …" },
        { "larger headings in a guide with styled titles", "^Guide / … / # Ash / … / ^Leaves / … / # Oak / … / ^Bark / … / # Elm / … / ^Roots / …", "Guide / … / # Ash / … / Leaves / … / # Oak / … / Bark / … / # Elm / … / Roots / …" },
        { "towns in larger type, from the title page on, above styled days", "^By Train / Ann Lee / ^Lisbon / … / # Monday / … / # Tuesday / … / ^Porto / … / # Friday / … / ^Home / … / # Sunday / …",
            "By Train / Ann Lee / # Lisbon / … / ## Monday / … / ## Tuesday / … / # Porto / … / ## Friday / … / # Home / … / ## Sunday / …" },
        { "bold titles on new pages, above styled headings", "**Ash / … / # Leaves / … / |**Oak / … / # Bark / … / |**Elm / … / # Roots / …",
            "# **Ash** / … / ## Leaves / … / <!-- page break --> / # **Oak** / … / ## Bark / … / <!-- page break --> / # **Elm** / … / ## Roots / …" },
        { "a title with the name of its author", "# Ash / … / # Foreword by Anna Lee / … / # Oak / …", "# Ash / … / # Foreword by Anna Lee / … / # Oak / …" },
        { "scenes in the upper level's chapters", "# Ash / ## 1 / … / ## 2 / … / # Oak / ## 1 / … / ## 2 / …", "# Ash / ## 1 / … / ## 2 / … / # Oak / ## 1 / … / ## 2 / …" },
        { "pages around numbered chapters", "# A Word / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / … / # The Tellers / …",
            "# A Word {.preface} / … / # Chapter 1 / … / # Chapter 2 / … / # Chapter 3 / … / # The Tellers {.afterword} / …" },
        { "a number on the line of its text", "1 / … / 2  It rained. / … / 3 / …", "# 1 / … / # 2 / It rained. / … / # 3 / …" },
        { "lines between chapters", "# Ash / --- / … / --- / … / --- / |# Oak / … / ⁂ / # Elm / … / --- / ## Twig / …", "# Ash / … / * * * / … / <!-- page break --> / # Oak / … / * * * / # Elm / … / * * * / ## Twig / …" },
        { "scenes parted by a gap, or by signs", "# Ash / … /  / … / … / >> / …", "# Ash / … / \n… / … / * * * / …" },
        { "a gap between many paragraphs", "# Ash / … /  / … /  / … / a / b / c / d /  / …", "# Ash / … / … / … / a / b / c / d / …" },
        { "stanzas of two lines", "# Ash / The ferry / Leaves /  / The pier / At dawn /  / No one / Waits", "# Ash / The ferry / Leaves / \nThe pier / At dawn / \nNo one / Waits" },
        { "quantities", "1 cup flour / 2 cups sugar / 1 1/2 cups milk / 2 1/2 cups tea", "1 cup flour / 2 cups sugar / 1 1/2 cups milk / 2 1/2 cups tea" },
        { "typed lists", "2. Eggs / 3) Milk / • a / • b / 1. One / 3. Three / So. / 1.5 litres / 2.5 litres", "2. Eggs\n3. Milk / - a\n- b / 1\\. One / 3\\. Three / So. / 1.5 litres / 2.5 litres" },
    };
    for (auto const& [why, lines, outline] : cases)
        EXPECT_EQ(guessed(lines), outline) << why;
    auto of_markdown = no_guesses;
    of_markdown.lone_title = true;
    EXPECT_EQ(guessed("# For the Birds / # Ash / … / # Oak / …", of_markdown), "# For the Birds / # Ash / … / # Oak / …");
    EXPECT_EQ(guessed("**Ash / … / Prologue / Chapter 1 / … / • a / • b", no_guesses), "**Ash** / … / Prologue / Chapter 1 / … / • a / • b");
}

TEST(WordGuesses, LeaveStanzasWhole)
{
    std::string const two_lines = "Nobody waits at the harbour / The snow lies on all the boats", stanza = two_lines + " / The lamps are out along the shore", stanzas = stanza + " /  / " + stanza + " /  / " + stanza, gap = " /  /  /  / ", prayer = " / Lord, / you know the hours of this day. / Be with us in each of them. / Amen.";
    std::string const chorus = " /  / **There is a song the gulls still know / **And nobody would let us in / **We always came a little late", song = stanza + chorus + " /  / " + stanza + chorus,
                      refrain = stanza + " /  / **Repeat Chorus /  / " + stanza + " /  / **Repeat Chorus";
    std::string const ballad = " / I went down to the river, / the water was high and grey, / and nobody stood at the ferry / to carry my coat away. /  / So bring me home by morning / before the lamps are low, / for I have a fire burning / and nowhere else to go.";
    auto const long_poem = stanzas + " /  / " + stanzas + " /  / " + stanzas;
    struct {
        std::string_view why;
        std::string poems;
        std::size_t chapters;
    } const cases[] = {
        { "wider gaps lie between poems", "Ash / " + stanzas + gap + "Oak /  / " + stanzas + gap + "Elm / " + stanzas + gap + "Fir / " + stanzas, 4 },
        { "poems on new pages", "Ash / " + stanzas + " / |Oak / " + stanzas + " / |Elm / " + stanzas, 3 },
        { "a short one in front", "The Storm / |**Ash /  / " + stanza + " / |**Oak /  / " + stanzas + " / |**Elm /  / " + stanzas + " / |**Fir /  / " + stanzas + " / |**About the Author / … / … / … / … / … / … / … / … / … / … / … / …", 5 },
        { "one of two lines, behind the title page", "The Storm / Poems" + gap + "**Ash /  / " + two_lines + gap + "**Oak /  / " + long_poem + gap + "**Elm /  / " + long_poem + gap + "**Fir /  / " + long_poem, 4 },
        { "and behind a foreword", "**Foreword / … / … / **Ash /  / " + two_lines + " / **Oak /  / " + stanzas + " / **Elm /  / " + stanzas + " / **Fir /  / " + stanzas, 5 },
        { "without titles", stanzas + gap + stanzas + gap + stanzas + gap + stanzas, 0 },
        { "and on new pages", stanzas + " / |" + stanzas + " / |" + stanzas + " / |" + stanzas, 0 },
        { "a story in rhyme", replace_all(stanzas, "boats /", "boats, /"), 0 },
        { "uneven gaps", "Ash / " + stanza + gap + "Oak / " + stanza + " /  / Elm / " + stanza + gap + "Fir / " + stanza + " /  / Yew / " + stanza + gap + "Alder / " + stanza, 6 },
        { "and bold titles, one of them behind a narrow gap", "**Ash /  / " + stanzas + gap + "**Oak /  / " + stanzas + " /  / **Elm /  / " + stanzas + gap + "**Fir /  / " + stanzas + gap + "**Yew /  / " + stanzas + gap + "**Alder /  / " + stanzas, 6 },
        { "but no bold line where titles are plain", "Ash /  / " + stanzas + gap + "Oak /  / " + stanzas + " /  / **For Tom / " + stanza + gap + "Elm /  / " + stanzas + gap + "Fir /  / " + stanzas + gap + "Yew /  / " + stanzas, 5 },
        { "nor is a bold chorus one", "Ash /  / " + song + gap + "Oak /  / " + song + gap + "Elm /  / " + song + gap + "Fir /  / " + song, 4 },
        { "nor a bold line that comes back", "**Ash /  / " + refrain + gap + "**Oak /  / " + refrain + gap + "**Elm /  / " + refrain + gap + "**Fir /  / " + refrain, 4 },
        { "nor the bridge of one song", "**Ash" + ballad + gap + "**Oak" + ballad + " /  / **Bridge / Oh river, river, river, / you never learned my name." + gap + "**Elm" + ballad + gap + "**Fir" + ballad + gap + "**Yew" + ballad + gap + "**Alder" + ballad, 6 },
        { "titles as long as a line", "What Anna Never Told Her Father / " + stanzas + " / |Standing in the Harbour at Noon / " + stanzas + " / |On Seeing the Sea for the First Time / " + stanzas, 3 },
        { "no poems, but recipes", "Apple Pie / 200 g flour / …" + gap + "Soup / 1 onion / …" + gap + "Bread / 500 g rye / … /  / Jam / 2 kg plums / … /  / Stew / 3 fish / …" + gap + "Salad / 1 potato / …", 6 },
        { "nor are prayers, though their titles are long", "A prayer for the morning" + prayer + gap + "Before a long journey alone" + prayer + gap + "On the day of a funeral" + prayer + gap + "For those who work at night" + prayer, 4 },
    };
    for (auto const& [why, poems, chapters] : cases)
        EXPECT_EQ(count_headings_of(read_docx(document(body_of(poems)))->blocks), chapters) << why;
}

TEST(WordGuesses, MakeNoPartOfAShortPoem)
{
    auto const poem = [](std::string const& title, int lines) {
        std::string stanza;
        for (int i = 0; i < lines; ++i)
            stanza += run("The snow lies on the boats") + "<w:r><w:br/></w:r>";
        return paragraph("<w:r><w:br w:type='page'/></w:r>") + heading(title) + paragraph(stanza);
    };
    auto const with_stanzas = [](std::string const& title) {
        std::string text = paragraph("<w:r><w:br w:type='page'/></w:r>") + heading(title);
        for (int i = 0; i < 4; ++i)
            text += paragraph(run("The snow lies on the boats,") + "<w:r><w:br/></w:r>" + run("the lamps are out.")) + line("") + line("") + line("");
        return text;
    };
    EXPECT_THAT(outline_of(read_docx(document(poem("Ash", 2) + with_stanzas("Oak") + with_stanzas("Elm") + with_stanzas("Fir")))), testing::Not(testing::HasSubstr("part")));
    EXPECT_THAT(outline_of(read_docx(document(poem("Ash", 4) + poem("Oak", 2) + poem("Elm", 5) + poem("Fir", 4)))), testing::Not(testing::HasSubstr("part")));
}

TEST(WordGuesses, TakeNoDedicationForAPoem)
{
    std::string const stanza = " /  / Nobody waits at the harbour / The snow lies on all the boats / The lamps are out along the shore", poem = stanza + stanza + stanza;
    auto const centred = [](std::string const& text) { return line(text, "<w:jc w:val='center'/>"); };
    auto const front = centred("The Storm") + paragraph("<w:r><w:br w:type='page'/></w:r>") + centred("For Tom") + centred("who loved the sea") + centred("and never came back");
    EXPECT_EQ(count_headings_of(read_docx(document(front + body_of("|Ash" + poem + " / |Oak" + poem + " / |Elm" + poem + " / |Fir" + poem)))->blocks), 4u);
}

TEST(WordGuesses, FindPartsOfPoemsBelowMottoes)
{
    std::string const stanza = " /  / Nobody waits at the harbour, / the snow lies on all the boats, / the lamps are out along the shore.";
    auto const titled = [](std::string const& title) { return paragraph("<w:r><w:br w:type='page'/></w:r>") + heading(title); };
    auto const part = [&](std::string const& title) { return titled(title) + line("And the sea gave up the dead", "<w:jc w:val='center'/>") + line("which were in it", "<w:jc w:val='center'/>"); };
    auto const poem = [&](std::string const& title) { return titled(title) + body_of(stanza + stanza + stanza); };
    EXPECT_THAT(outline_of(read_docx(document(part("Water") + poem("Ash") + poem("Oak") + part("Earth") + poem("Elm") + poem("Fir")))),
        testing::AllOf(testing::HasSubstr("# Water {.part}"), testing::HasSubstr("# Earth {.part}"), testing::HasSubstr("# Elm / ")));
}

TEST(WordGuesses, TellSpeechFromAList)
{
    word::Members const dashes { { "word/numbering.xml", "<w:numbering><w:abstractNum w:abstractNumId='a'><w:lvl w:ilvl='0'><w:numFmt w:val='bullet'/><w:lvlText w:val='-'/></w:lvl></w:abstractNum>"
                                                         "<w:num w:numId='1'><w:abstractNumId w:val='a'/></w:num></w:numbering>" } };
    auto const item = [](std::string const& text) { return line(text, "<w:numPr><w:numId w:val='1'/></w:numPr>"); };
    auto const outline = [&](std::string const& body) { return outline_of(read_docx(document(body, dashes))); };
    EXPECT_EQ(outline(line(prose) + item("Who is there?") + item("Only me.") + line(prose) + item("Come in.") + item("No.")),
        prose + " / \\- Who is there? / \\- Only me. / " + prose + " / \\- Come in. / \\- No.");
    EXPECT_EQ(outline(line(prose) + item("Open the window.") + item("Close the door.") + line(prose) + item("Wait.")), prose + " / - Open the window.\n- Close the door. / " + prose + " / - Wait.");
    EXPECT_EQ(outline(line(prose) + item("Who are you?") + item("Where were you born?")), prose + " / - Who are you?\n- Where were you born?");
}

TEST(WordGuesses, FindChaptersNamedAfterTheirTellers)
{
    std::string const tellers[] = { "Anna", "Ben", "Anna", "Ben", "Anna" };
    std::string text, titles = "Contents";
    for (auto const& name : tellers) {
        text += "^" + name + replace_all("##########", "#", " / …") + " / ";
        titles += " / " + name;
    }
    EXPECT_EQ(count_headings_of(read_docx(document(body_of(text + "…")))->blocks), 5u);
    EXPECT_EQ(count_headings_of(read_docx(document(body_of(titles) + paragraph("<w:r><w:br w:type='page'/></w:r>") + body_of(text + "…")))->blocks), 5u) << "and listed";
}

TEST(WordGuesses, FindRecipesThatAreAllInLists)
{
    word::Members const bullets { { "word/numbering.xml", "<w:numbering><w:abstractNum w:abstractNumId='a'><w:lvl w:ilvl='0'><w:numFmt w:val='bullet'/><w:lvlText w:val='•'/></w:lvl></w:abstractNum>"
                                                          "<w:num w:numId='1'><w:abstractNumId w:val='a'/></w:num></w:numbering>" } };
    auto const item = [](std::string const& text) { return line(text, "<w:numPr><w:numId w:val='1'/></w:numPr>"); };
    std::string recipes;
    for (std::string const title : { "Apple Pie", "Onion Soup", "Rye Bread", "Plum Jam" })
        recipes += bold_line(title) + heading("Food") + item("200 g flour") + item("2 eggs") + heading("Method") + item("Mix the flour with the eggs until all is smooth.") + item("Bake it for an hour.");
    EXPECT_THAT(outline_of(read_docx(document(recipes, bullets))), testing::AllOf(testing::StartsWith("# **Apple Pie** / ## Food / "), testing::HasSubstr(" / ## Method / "), testing::HasSubstr(" / # **Onion Soup** / ## Food / ")));
}

// A style that the author made while the cursor stood in a title is based on it.
TEST(WordGuesses, TellTextInAStyleOfItsOwnFromTitles)
{
    word::Members const styles { { "word/styles.xml", "<w:styles><w:style w:type='paragraph' w:styleId='Heading1'><w:name w:val='heading 1'/></w:style>"
                                                      "<w:style w:type='paragraph' w:styleId='First'><w:name w:val='First Paragraph'/><w:basedOn w:val='Heading1'/></w:style></w:styles>" } };
    auto const chapters_of = [&](std::string const& first) {
        auto const chapter = [&](std::string const& title) { return heading(title) + line(first, style("First")) + line(prose); };
        return replace_all(outline_of(read_docx(document(chapter("Ash") + chapter("Oak") + chapter("Elm"), styles))), prose, "…");
    };
    EXPECT_EQ(chapters_of(prose), "# Ash / … / … / # Oak / … / … / # Elm / … / …");
    EXPECT_EQ(chapters_of("A Tale"), "# Ash / # A Tale / … / # Oak / # A Tale / … / # Elm / # A Tale / …");
}

// Nobody sees it in the text. But a title may have nothing else.
TEST(WordGuesses, MakeNoChapterOfASentenceWithALevelInTheOutline)
{
    auto const with_level = [](std::string const& text) { return line(text, "<w:outlineLvl w:val='0'/>") + line(prose); };
    auto const body = heading("Ash") + line(prose) + with_level("Crash!") + with_level("Oak") + with_level("Crash!");
    EXPECT_EQ(replace_all(outline_of(read_docx(document(body))), prose, "…"), "# Ash / … / Crash! / … / # Oak / … / Crash! / …");
}

TEST(WordGuesses, ReadTitlesInTheLanguageOfTheText)
{
    auto const in_romanian = [](std::string const& text, std::string const& properties = "") { return paragraph(run(text, "<w:lang w:val='ro-RO'/>"), properties); };
    std::string const text = "Era târziu când călătorii au coborât de pe dealuri, iar la ferestrele satului nu se vedea nicio lumină.";
    std::string body;
    for (auto const* part : { "Partea I", "Partea a II-a" })
        body += in_romanian(part, style("Heading1")) + in_romanian("Capitolul 1", style("Heading2")) + in_romanian(text) + in_romanian("Capitolul 2", style("Heading2")) + in_romanian(text);
    EXPECT_EQ(replace_all(outline_of(read_docx(document(body))), text, "…"), "# Partea I {.part} / # Capitolul 1 / … / # Capitolul 2 / … / # Partea a II-a {.part} / # Capitolul 1 / … / # Capitolul 2 / …");
}

TEST(WordGuesses, TakeOutContentsWithNumbersOfWord)
{
    auto const entry = [](std::string const& title) {
        return paragraph(run(title) + "<w:r><w:br/></w:r>" + run("1.1 Of " + title), "<w:numPr><w:numId w:val='1'/></w:numPr>");
    };
    auto const chapter = [](std::string const& title) { return bold_line(title) + line("1.1 Of " + title) + line(prose); };
    EXPECT_EQ(replace_all(outline_of(read_docx(document(line("Contents") + entry("Ash") + entry("Oak") + entry("Elm") + chapter("Ash") + chapter("Oak") + chapter("Elm")))), prose, "…"),
        "# **Ash** / 1.1 Of Ash / … / # **Oak** / 1.1 Of Oak / … / # **Elm** / 1.1 Of Elm / …");
}

TEST(WordGuesses, KeepAListOfPictures)
{
    std::string list, captions;
    for (auto const* title : { "The harbour", "The mill", "The bridge" }) {
        list += line(std::string(title) + " 12");
        captions += line(prose) + paragraph(picture("a")) + line(title) + line(prose);
    }
    word::Members const pictures { { "word/_rels/document.xml.rels", word::relationships({ { "a", "media/a.png" } }) }, { "word/media/a.png", "\x89PNG\r\n\x1A\n" } };
    EXPECT_THAT(outline_of(read_docx(document(heading("Pictures") + list + heading("Ash") + captions, pictures))), testing::StartsWith("# Pictures / The harbour 12 / The mill 12 / The bridge 12 / "));
}

// What marks each chapter isn't overruled by what the titles say, or by how the text reads.
TEST(WordGuesses, KeepTheChaptersThatAMarkFinds)
{
    std::string_view const verse = "The ferry leaves the pier / And nobody is on it / But the gulls / Until the lamps are lit / My mother waits for it / With bread and an old coat";
    std::string_view const haiku = "the ferry at dawn / nobody waits on the pier / a gull and its cry";
    struct Titles {
        std::string_view why;
        std::vector<std::string> titles;
    };
    Titles const habits[] = {
        { "as most are", { "The Ferry", "A Lamp", "Noon", "Snow" } },
        { "in lower case", { "the ferry", "a lamp", "noon", "snow" } },
        { "in quotation marks", { "“The Ferry”", "“A Lamp”", "“Noon”", "“Snow”" } },
        { "trailing off", { "The Ferry…", "A Lamp", "Noon…", "Snow..." } },
        { "told by turns", { "Anna", "Ben", "Anna", "Ben", "Anna", "Ben" } },
        { "numbers", { "1", "2", "3", "4", "5", "6" } },
    };
    for (auto const* mark : { "# ", "**", "^", "|**", "|^" })
        for (auto const& [why, titles] : habits)
            for (auto const text : { std::string_view("…"), verse, haiku }) {
                std::string lines;
                for (auto const& title : titles)
                    lines += (lines.empty() ? "" : " / ") + std::string(mark) + title + " / " + std::string(text);
                auto const read = read_docx(document(body_of(lines))).value();
                EXPECT_EQ(count_headings_of(read.blocks), titles.size()) << why << ", " << mark << ", " << text;
            }
}

TEST(WordGuesses, DropNoNote)
{
    Members const notes { { "word/footnotes.xml", element("w:footnotes", element("w:footnote w:id='1'", line("N."))) } };
    auto const noted = [](std::string const& text) { return paragraph(run(text) + note("1")); };
    auto const count_notes = [&](std::string const& chapters) {
        auto const read = read_docx(document(chapters, notes)).value();
        int found = 0;
        ir::visit_inlines(read.blocks, [&](ir::Inline const& run) { found += std::holds_alternative<ir::Note>(run.kind); });
        return std::pair(found, read.report.lines_alone + read.report.lines_above_chapters.size());
    };
    EXPECT_EQ(count_notes(noted("Ash") + line(prose) + noted("Oak") + line(prose) + noted("Elm") + line(prose)), std::pair(3, 3ul)) << "in a line alone";
    auto const chapter = noted("Novel") + heading("Ash") + line(prose);
    EXPECT_EQ(count_notes(chapter + chapter + chapter), std::pair(3, 1ul)) << "in a line above chapters";
}

TEST(WordGuesses, ReadNumbersAlone)
{
    std::string told;
    for (auto const* text : { "007", "xiv", "MCMXCIX", "IIV", "+7", "", "1234567890123", "Twelve" }) {
        auto const number = read_number_alone(text);
        told += number ? std::to_string(number->value) + " " : "- ";
    }
    EXPECT_EQ(told, "7 14 1999 3 - - - - ");
}

}
}
