/*
 * Finds out whether a font can be set in reasonable time before it is used. try_font hands the
 * bytes of the file to tried by way of apart::run. There, each face that can be read sets a short
 * document of its own, which is exported as well, while the processor's time is measured. Fonts
 * that pass are remembered by their fingerprint for as long as the program runs.
 */
#include "folvane/render/font_trial.hpp"

#include "base/apart.hpp"
#include "base/hash.hpp"
#include "base/unicode.hpp"
#include "pdf_export/convert.hpp"

#include <ctime>
#include <hb.h>
#include <mutex>
#include <set>

namespace folvane::render {

namespace {

constexpr std::size_t most_characters = 4'000; // of the many thousands in a Chinese face
constexpr double most_seconds = 2; // of the processor's, for a face: a hundred times what any needs

std::string sample_of(typst::FontInfo const& face)
{
    std::size_t count = 0;
    for (auto const& [first, last] : face.coverage)
        count += last - first + 1;
    // 3,000 characters give a step of 1, and all are tried; 20,000 give 6, and about 3,300 remain.
    // The step is always greater than count / most_characters, which keeps the sample within the
    // limit.
    auto const step = static_cast<char32_t>(count / most_characters + 1);
    std::string sample;
    std::size_t in_word = 0;
    char32_t skipped = 0;
    for (auto const& [first, last] : face.coverage) {
        for (auto character = first; character <= last; ++character) {
            // The sample will stand in a Typst string, which a quotation mark would end and in
            // which a backslash begins an escape. Characters left out for this still count in
            // skipped, so the step stays even.
            if (skipped++ % step != 0 || character < U' ' || character == U'"' || character == U'\\')
                continue;
            append_character(sample, character);
            // The blanks give the line somewhere to break.
            if (++in_word % 8 == 0)
                sample += ' ';
        }
    }
    return sample;
}

// A face can be slow with a single letter, and most of all it counts with those that books are full of.
std::string usual_words()
{
    // "five", "office" and "fjord" hold letters that many faces join into ligatures.
    std::string words;
    for (int i = 0; i < 50; ++i)
        words += "The five boxing wizards jump quickly in the office, and a fjord bank gives them their hidden treasure. ";
    return words;
}

// All that there is for a page: one face.
class Page : public typst::World {
public:
    // The face is listed under the name "tried", so the source can ask for it whatever the font
    // calls itself. Only the entry in book_ is renamed; face_ keeps its own name.
    explicit Page(typst::Font const& face)
        : face_(std::make_shared<typst::Font>(face))
        , book_({ named(face.info) })
        , source_("#set page(width: 300pt, height: 400pt, margin: 20pt)\n#set text(font: \"tried\")\n#\"" + sample_of(face.info) + "\"\n\n" + usual_words()
              + "\n\n#smallcaps(\"The office of 1890\")\n")
    {
    }

    std::string_view main() const override { return source_; }
    Result<std::shared_ptr<std::string const>> file(std::string_view) const override { return fail("There are no files."); }
    typst::FontBook const& book() const override { return book_; }
    // The number can be ignored, as book_ lists a single face.
    std::shared_ptr<typst::Font const> font(std::size_t) const override { return face_; }
    std::optional<std::chrono::year_month_day> today(std::optional<std::int64_t>) const override { return std::nullopt; }

private:
    static typst::FontInfo named(typst::FontInfo face)
    {
        face.family = "tried";
        return face;
    }

    std::shared_ptr<typst::Font const> face_;
    typst::FontBook book_;
    std::string source_;
};

std::uint32_t count_faces(std::string_view file)
{
    // The blob refers to the bytes of the file without a copy, so it must be gone before they are.
    std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> const blob(
        hb_blob_create(file.data(), static_cast<unsigned>(file.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr), hb_blob_destroy);
    return hb_face_count(blob.get());
}

double seconds_used() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

Result<apart::Found> tried(apart::Given const& given)
{
    try {
        auto const file = std::make_shared<std::string const>(given.front());
        for (std::uint32_t number = 0; number < count_faces(*file); ++number) {
            // The clock starts anew for each face and covers reading, setting and export. The
            // limit is therefore one for a face: a collection of ten may take up to 20 seconds in
            // all.
            auto const start = seconds_used();
            auto const face = typst::read_font(file, number);
            if (!face)
                continue;
            auto const document = typst::compile(Page(*face));
            if (document)
                static_cast<void>(pdf_export::convert::export_document(*document, {})); // what it refuses, it refuses by name later
            if (seconds_used() - start > most_seconds)
                return fail("it takes too long to set");
        }
        return apart::Found {};
    } catch (std::exception const& failure) {
        return fail(failure.what());
    }
}

}

Result<void> try_font(std::string_view font)
{
    static std::mutex mutex; // of good_ones
    static std::set<Hash128> good_ones;
    // The fingerprint is of the contents, so a font that was copied or renamed is known again.
    auto const fingerprint = siphash_128(font);
    {
        std::scoped_lock const lock(mutex);
        if (good_ones.contains(fingerprint))
            return {};
    }
    // The lock isn't held during the trial, so other fonts needn't wait for it. Two threads may
    // then try the same font at once, which costs time but leaves one entry. A failure returns
    // here and isn't remembered, so that font is tried again next time.
    TRY(apart::run(tried, { font }));
    std::scoped_lock const lock(mutex);
    good_ones.insert(fingerprint);
    return {};
}

}
