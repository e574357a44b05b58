/*
 * Reads the main source, runs it and gives its content. Whenever an Evaluator meets an import, it
 * calls back into Files, which reads and runs the wanted file in the same way, with a scope of its
 * own, and keeps the names left in that scope; the content of an imported file is dropped. The
 * first failure in running ends everything.
 */
#include "typst/eval/evaluate.hpp"

#include "base/unicode.hpp"
#include "typst/eval/evaluator.hpp"
#include "typst/model/file_path.hpp"
#include "typst/syntax/tree.hpp"

#include <map>

namespace folvane::typst {

namespace {

// The files that a source imports, each read and run once.
class Files {
public:
    explicit Files(World const& world)
        : world_(world)
    {
    }

    Outcome<Content> run(std::string const& path, syntax::Expression const& tree, Scope& scope)
    {
        // Lives only as long as this run; it adds the path of the importing file, against which
        // the wanted one is resolved.
        Importer const importer = [&](std::string_view wanted, std::string_view name, Span place) { return import(file_path(path, wanted), name, place); };
        return Evaluator(scope, {}, &importer).run_file(tree);
    }

private:
    struct File {
        std::map<std::string, Value, std::less<>> names;
        bool finished = false;
    };

    Outcome<Value> import(std::string const& path, std::string_view name, Span place)
    {
        auto const fail = [&](std::string message) { return std::unexpected(Diagnostic { place, std::move(message) }); };
        // The entry is made before the file is read, so that a circle of imports finds it there
        // unfinished instead of reading for ever.
        auto const [found, is_new] = files_.try_emplace(path);
        // Stays valid while nested imports add entries, as a std::map doesn't move its elements.
        auto& file = found->second;
        if (is_new)
            TRY(read(path, file, place));
        else if (!file.finished)
            return fail("The file “" + path + "” imports itself.");
        auto const value = file.names.find(name);
        if (value == file.names.end())
            return fail("The file “" + path + "” has nothing called “" + std::string(name) + "”.");
        return value->second;
    }

    Outcome<void> read(std::string const& path, File& file, Span place)
    {
        auto const text = world_.file(path);
        if (!text)
            return std::unexpected(Diagnostic { place, text.error().message });
        if (!is_utf8(**text))
            return std::unexpected(Diagnostic { place, "The file “" + path + "” is no text." });
        auto const tree = syntax::read(**text, syntax::Places::Dropped);
        // The mistake lies in another file, so it gets no place in the main source; the message
        // names the file instead.
        if (!tree)
            return std::unexpected(Diagnostic { {}, "In the file “" + path + "”: " + tree.error().front().message });
        Scope scope;
        TRY(run(path, *tree, scope));
        // Of two bindings with the same name the later one wins. Names that the file has itself
        // imported are among them.
        for (auto const& binding : scope.bindings())
            file.names.insert_or_assign(*binding.name, binding.value);
        file.finished = true;
        return {};
    }

    World const& world_;
    std::map<std::string, File> files_;
};

}

std::expected<Content, std::vector<Diagnostic>> evaluate(World const& world)
{
    auto const tree = syntax::read(world.main(), syntax::Places::Kept);
    if (!tree)
        return std::unexpected(tree.error());
    Scope scope;
    // `scope` is only needed for the run: what the main source defines is not kept.
    auto content = Files(world).run(std::string(main_file), *tree, scope);
    if (!content)
        return std::unexpected(std::vector { std::move(content).error() });
    return *std::move(content);
}

}
