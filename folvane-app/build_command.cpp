/*
 * Recognises the build command among the program's arguments, exports a project in the wanted
 * formats, checks it and turns the outcome into an exit status. The arguments are read into a
 * Wanted first; build then opens the project, loads its design and book, makes the exports and
 * prints the findings. What was written and found goes to one stream, usage and failures to the
 * other. The quoting of commands for a shell and the cleaning of text for a terminal are here too.
 */
#include "folvane-app/build_command.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/release/check.hpp"
#include "folvane/release/exports.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <iterator>
#include <span>

namespace folvane::app {

namespace {

// Findings of the check don't change the status: a book with errors in its check still ends with 0
// if its exports were made.
constexpr int done = 0, failed = 1, not_understood = 2;

std::string quoted_for_a_shell(std::string const& word)
{
    constexpr std::string_view plain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789/._-+,:@%";
    // An empty word needs quotes as well, or it would vanish from the command.
    if (!word.empty() && word.find_first_not_of(plain) == word.npos)
        return word;
    // Within single quotes a shell treats nothing as special but the quote itself, so each quote
    // closes them, adds an escaped one and opens them again: it's becomes 'it'\''s'.
    return "'" + replace_all(word, "'", "'\\''") + "'";
}

// By its name alone where a terminal would find it so.
std::string name_of_this_program()
{
    std::error_code unknown;
    auto const program = std::filesystem::read_symlink("/proc/self/exe", unknown);
    if (unknown)
        return "folvane-app";
    auto const* path = std::getenv("PATH");
    // An empty entry of PATH means the current folder to a shell. It is skipped, since the bare
    // name would then work from one folder only.
    for (auto const folder : split(std::string_view(path ? path : ""), ":"))
        if (!folder.empty() && files::canonicalize(std::filesystem::path(folder) / program.filename()) == program)
            return program.filename().string();
    return program.string();
}

void say(check::Finding const& finding, std::ostream& out)
{
    // In the order of the level's values, which serve as the index: a new level needs its word
    // here.
    constexpr std::string_view levels[] = { "error", "warning", "note" };
    out << levels[static_cast<int>(finding.level)] << ": " << for_a_terminal(finding.message) << '\n';
    if (!finding.hint.empty())
        out << "    " << for_a_terminal(finding.hint) << '\n';
}

// Without formats the project's usual exports are made; without a store no store is checked.
struct Wanted {
    std::vector<std::string> formats = {};
    std::optional<std::string> store = {};
};

// Nothing comes back for an option that isn't known. --store takes the next word whatever it is,
// so "epub --store x pdf" gives the formats epub and pdf and the store x. A --store at the very
// end has no next word, falls to the second branch and is refused.
std::optional<Wanted> read_wanted(std::span<std::string const> arguments)
{
    Wanted wanted;
    for (auto argument = arguments.begin(); argument != arguments.end(); ++argument) {
        if (*argument == "--store" && std::next(argument) != arguments.end())
            wanted.store = *++argument;
        else if (argument->starts_with('-'))
            return std::nullopt;
        else
            wanted.formats.push_back(*argument);
    }
    return wanted;
}

Result<int> build(std::filesystem::path const& folder, Wanted const& wanted, std::ostream& out, std::ostream& trouble)
{
    auto const project = TRY(project::open(folder));
    // A store that is refused ends the command before any export is made.
    if (wanted.store)
        TRY(exports::check_store(project, *wanted.store));
    auto const design = TRY(project::load_design(project));
    auto const book = TRY(project::load_book(project));

    auto const formats = wanted.formats.empty() ? formats::usual_exports(project) : wanted.formats;
    auto status = done;
    check::KnownPages pages;
    // A format that fails is reported and changes the status, but the others still get their turn.
    for (auto const& [format, made] : exports::make(project, book, design, formats, wanted.store)) {
        if (made) {
            auto const& [count, note] = made->written;
            out << "Wrote " << for_a_terminal(shown_path(project.root, made->file)) << (count ? ", " + std::to_string(*count) + " pages" : "") << std::endl;
            if (!note.empty())
                out << "    " << note << std::endl;
            // A format without a page count leaves the last known one in place for the check
            // below.
            pages = count ? count : pages;
        } else {
            trouble << for_a_terminal(format + ": " + full_text(made.error())) << std::endl;
            status = failed;
        }
    }
    auto const findings = check::check_all(project, book, design, pages);
    out << (findings.empty() ? "\nThe check found nothing.\n" : "\nThe check found:\n");
    for (auto const& finding : findings)
        say(finding, out);
    return status;
}

}

bool is_build_command(std::vector<std::string> const& arguments)
{
    // A lone "build" may also name a book, and is then no command. With a second word it is the
    // command in any case.
    return !arguments.empty() && arguments.front() == "build" && (arguments.size() > 1 || !project::find_book_file("build"));
}

int run_build_command(std::vector<std::string> const& arguments, std::ostream& out, std::ostream& trouble)
{
    // The word after "build" must be the folder, so an option in its place gives the usage. The
    // size is tested first because subspan(2) needs at least two words.
    auto const wanted = arguments.size() < 2 || arguments[1].starts_with('-') ? std::nullopt : read_wanted(std::span(arguments).subspan(2));
    if (!wanted) {
        trouble << "usage: " << typed_command({ "build" }) << " FOLDER [epub] [pdf] [html] [--store STORE]\n";
        return not_understood;
    }
    try {
        auto const status = build(arguments[1], *wanted, out, trouble);
        if (status)
            return *status;
        trouble << for_a_terminal(full_text(status.error())) << '\n';
    } catch (...) {
        // What is thrown is caught here, so that the program still ends with a status of its own.
        log_fault("building " + arguments[1]);
    }
    return failed;
}

std::string typed_command(std::vector<std::string> const& arguments)
{
    auto command = quoted_for_a_shell(name_of_this_program());
    for (auto const& argument : arguments)
        command += " " + quoted_for_a_shell(argument);
    return command;
}

std::string for_a_terminal(std::string_view text)
{
    std::string shown;
    // A line end stays, since a message may have several lines. Other control characters become a
    // question mark, so that the reader sees that something stood there.
    for (auto const character : characters_of(text))
        append_character(shown, is_control(character) && character != '\n' ? '?' : character);
    return shown;
}

}
