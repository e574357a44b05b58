// Finding a press by its name, and things in a press by theirs.
#include "folvane/printing/press.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/length.hpp"
#include "base/text.hpp"
#include "folvane/printing/press/catalogue.hpp"
#include "folvane/printing/press/lists.hpp"

#include <algorithm>
#include <map>

namespace folvane::press {

namespace {

// Turns a provider's name into a shared, read-only press, and looks things up inside one.
// load_press tries the built-in names first, then a path that catalogue_file accepts, and both
// ways go through shared_press to read the text. The finders return pointers into the press or
// product they were given, null when nothing fits, so that object must outlive their use.
// find_trim and trims_on_offer share one range test, reaches_over.
Result<SharedPress> shared_press(std::string const& name, std::string_view catalogue)
{
    auto press = TRY(read_catalogue(name, catalogue));
    return std::make_shared<Press const>(std::move(press));
}

// The map is filled on the first call, with each built-in catalogue read then, and it stays until
// the program ends, so the reference remains good. A catalogue that fails to read is stored as its
// error. The id must be one of BUILT_IN_PRESSES, because at() throws for any other.
Result<SharedPress> const& carried_press(std::string const& id)
{
    static auto const presses = [] {
        std::map<std::string, Result<SharedPress>> all;
        for (auto const carried_id : BUILT_IN_PRESSES) {
            std::string const name(carried_id);
            all.emplace(name, shared_press(name, carried_file("presses/" + name + ".toml").value()));
        }
        return all;
    }();
    return presses.at(id);
}

// Width and height are tested apart: a range from 5 by 8 to 6 by 9 holds 5.5 by 8.5, and also 5 by
// 9. A size that can't be read lies in no range.
bool reaches_over(ProductTrim const& range, std::string_view size)
{
    // A4 is 297 mm or 11.6929 inches tall, so a limit of 11.69 takes it only because the test runs
    // on to 11.695.
    constexpr double as_printed = 0.005; // presses give their limits in hundredths of an inch, and A4 is a hair above one
    auto const least = read_trim(range.size), most = read_trim(range.up_to.value_or("")), asked = read_trim(size);
    if (!least || !most || !asked)
        return false;
    auto const lies_between = [](double least, double length, double most) { return least - as_printed <= length && length <= most + as_printed; };
    auto const [width, height] = asked->inches();
    return lies_between(least->inches().width, width, most->inches().width) && lies_between(least->inches().height, height, most->inches().height);
}

}

std::optional<std::filesystem::path> catalogue_file(std::filesystem::path const& book_folder, std::string_view provider)
{
    // A path that stays relative would count from wherever the program was started.
    auto const file = book_folder / provider;
    // A built-in name wins over a file that happens to be called the same. An absolute provider
    // replaces the folder in the join above, so it works even when book_folder is empty.
    if (holds(BUILT_IN_PRESSES, provider) || file.is_relative() || !files::is_file(file))
        return std::nullopt;
    return file;
}

Result<SharedPress> load_press(std::filesystem::path const& book_folder, std::string_view provider)
{
    std::string const word(provider);
    if (holds(BUILT_IN_PRESSES, word))
        return carried_press(word);

    auto const file = catalogue_file(book_folder, word);
    if (!file) {
        auto const carried = join({ BUILT_IN_PRESSES.begin(), BUILT_IN_PRESSES.end() }, ", ");
        return fail("no press called " + word + ". Folvane has " + carried + ", or give the path to one.");
    }
    // Nothing is kept from this read, so a catalogue of the book's own is parsed again on each
    // call.
    auto const catalogue = TRY(in_context("reading " + file->string(), files::read_to_string(*file)));
    return shared_press(file->string(), catalogue);
}

// With no folder to count from, only a built-in name or an absolute path can give a press.
Result<SharedPress> parse_press(std::string_view name) { return load_press({}, name); }

Product const* find_product(std::span<Product const> products, std::string_view id) { return first_with(products, &Product::id, id); }

// Goes from the closest match to the loosest: the size as written, the same measure written
// another way, then the first range that covers it. A single size thus wins over a range around
// it, and brings its own trim class and page limits.
ProductTrim const* find_trim(Product const& product, std::string_view size)
{
    if (auto const* as_written = first_with(product.trims, &ProductTrim::size, size); as_written && !as_written->up_to)
        return as_written;
    auto const wanted = read_trim(size);
    for (auto const& trim : product.trims) {
        auto const stocked = read_trim(trim.size);
        if (!trim.up_to && wanted && stocked && is_same_trim(wanted->inches(), stocked->inches()))
            return &trim;
    }
    auto const range = std::ranges::find_if(product.trims, [&](ProductTrim const& trim) { return reaches_over(trim, size); });
    return range == product.trims.end() ? nullptr : &*range;
}

std::vector<std::string> trims_on_offer(Product const& product)
{
    std::vector<std::string> offered;
    for (auto trim = product.trims.begin(); trim != product.trims.end(); ++trim) {
        // An entry is left out when a later one covers both its ends, a single size being its own
        // far end. After 5 by 8, a range from 5 by 8 to 6 by 9 makes the single size needless.
        // Looking only at later entries keeps one of two equal ranges instead of losing both.
        auto const says_it_too = [&](ProductTrim const& range) { return reaches_over(range, trim->size) && reaches_over(range, trim->up_to.value_or(trim->size)); };
        if (std::none_of(std::next(trim), product.trims.end(), says_it_too))
            offered.push_back(trim->size + (trim->up_to ? " to " + *trim->up_to : ""));
    }
    return offered;
}

Market const* find_market(Press const& press, std::string_view id_or_alias)
{
    for (auto const& market : press.markets)
        if (market.id == id_or_alias || holds(market.aliases, id_or_alias))
            return &market;
    return nullptr;
}

}
