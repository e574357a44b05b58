// A world for tests: one source text, a few files in memory, and what the program carries.
#pragma once

#include "base/carried.hpp"
#include "typst/world.hpp"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::typst {

// The two go together: an index found in the book is the index of the face in fonts.
struct CarriedFaces {
    std::vector<std::shared_ptr<Font const>> fonts;
    FontBook book;
};

// Read once, on first use, and shared by the worlds on whatever thread, since a local static is
// initialised by one thread while others wait.
inline CarriedFaces const& carried_faces()
{
    static CarriedFaces const faces = [] {
        std::vector<std::shared_ptr<Font const>> fonts;
        std::vector<FontInfo> infos;
        for (auto const& file : carried_folder("fonts/")) {
            auto font = read_font(std::make_shared<std::string const>(file.bytes), 0);
            if (!font)
                continue; // a licence
            // A copy, so a family renamed below changes what the book finds and not the font
            // itself.
            auto info = font->info;
            if (file.name.starts_with("fonts/jost/"))
                info.family = "Jost*";
            if (file.name.starts_with("fonts/new-computer-modern/NewCM10"))
                info.family = "New Computer Modern";
            // Both lists grow together, and only for files that could be read, which keeps their
            // indices equal.
            infos.push_back(std::move(info));
            fonts.push_back(std::move(font));
        }
        return CarriedFaces { std::move(fonts), FontBook(std::move(infos)) };
    }();
    return faces;
}

// The source belongs to the world, so the view from main() is good only as long as the world
// lives.
class SmallWorld : public World {
public:
    explicit SmallWorld(std::string source = {}, std::map<std::string, std::string, std::less<>> files = {})
        : source_(std::move(source))
    {
        for (auto& [path, bytes] : files)
            files_[path] = std::make_shared<std::string const>(std::move(bytes));
    }

    std::string_view main() const override { return source_; }
    // Carried files come first under the package prefix. If none is found there, the test's own
    // files are tried with the full path, and only then does the call fail.
    Result<std::shared_ptr<std::string const>> file(std::string_view path) const override
    {
        constexpr std::string_view package = "/_folvane/";
        if (path.starts_with(package))
            if (auto const carried = carried_file(path.substr(package.size())))
                return std::make_shared<std::string const>(*carried);
        auto const found = files_.find(path);
        if (found == files_.end())
            return fail("The file “" + std::string(path) + "” is missing.");
        return found->second;
    }
    FontBook const& book() const override { return carried_faces().book; }
    // An index past the end throws std::out_of_range.
    std::shared_ptr<Font const> font(std::size_t index) const override { return carried_faces().fonts.at(index); }
    // No date is given, so a result cannot depend on the day of the test.
    std::optional<std::chrono::year_month_day> today(std::optional<std::int64_t>) const override { return std::nullopt; }

private:
    std::string source_;
    std::map<std::string, std::shared_ptr<std::string const>, std::less<>> files_;
};

}
