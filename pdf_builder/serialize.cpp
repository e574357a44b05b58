/*
 * Holds one file together from the first number given out to the last check. Keys made of an
 * object's content let equal objects share one number, and streams are encoded in jobs, each
 * writing into a chunk of its own. finish() first writes what was gathered while drawing, then
 * waits for the jobs, then assembles the body. The limits are checked at the very end, because the
 * jobs leave theirs in the chunks and because the steps before may still register problems.
 */
#include "pdf_builder/serialize.hpp"

#include "base/internal_fault.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/interactive/writing.hpp"
#include "pdf_builder/interchange/tagging/structure_tree.hpp"
#include "pdf_builder/page_tree.hpp"

#include <algorithm>
#include <limits>

namespace folvane::pdf_builder::serialize {

namespace {

// What PDF 1.4 and the oldest archive standard take.
constexpr double largest_old_real = 32'767;
constexpr std::size_t longest_old_array = 8'191, largest_old_dictionary = 4'095;

}

ContentKey& ContentKey::add(graphics::color::DeviceColor const& color)
{
    // The index of the alternative goes in first, so colours of different models stay apart even
    // if their components begin alike.
    add(color.index());
    for (auto component : graphics::color::components(color))
        add(component);
    return *this;
}

ContentKey& ContentKey::add(graphics::color::Color const& color)
{
    add(color.index());
    if (auto const* ink = std::get_if<graphics::color::SpecialColor>(&color))
        return add(ink->tint).add(ink->colorant.kind).add(ink->colorant.name).add(ink->fallback);
    return add(std::get<graphics::color::DeviceColor>(color));
}

ContentKey& ContentKey::add(Transform const& transform)
{
    return add(transform.sx).add(transform.kx).add(transform.ky).add(transform.sy).add(transform.tx).add(transform.ty);
}

ContentKey& ContentKey::add(stream::Stream const& content)
{
    // Counts stand before lists, so that neighbouring lists can't run into one another: two
    // references and then none give 2 a b 0, one in each gives 1 a 1 b. The text is left out,
    // since it is only pending in the stream of a page.
    add(content.bytes).add(content.bounds).add(content.uses_soft_mask).add(content.problems.size());
    for (auto const& problem : content.problems)
        add(problem.problem).add(problem.location);
    for (auto const& objects : content.resources.objects) {
        add(objects.size());
        for (auto ref : objects)
            add(ref);
    }
    return *this;
}

// chunks is declared before settings_ and so is made first: it reads the settings before they are
// moved away.
SerializeContext::SerializeContext(configure::SerializeSettings settings)
    : chunks(settings.readable_content ? object::Layout::Readable : object::Layout::Compact)
    , settings_(std::make_shared<configure::SerializeSettings const>(std::move(settings)))
{
}

SerializeContext::~SerializeContext()
{
    // Jobs hold references into chunks, and a task group must be waited for before it is
    // destroyed. wait() throws again what a job threw, which must not leave a destructor.
    jobs_.cancel();
    try {
        jobs_.wait();
    } catch (...) {
        // The document is gone, and so is the one who would have heard of the failure.
    }
}

object::Ref SerializeContext::new_ref()
{
    if (next_ref_ == std::numeric_limits<std::int32_t>::max())
        throw InternalFault("The PDF has more objects than can be numbered.");
    return { next_ref_++ };
}

void SerializeContext::register_validation_error(configure::ValidationError error)
{
    auto standard = configure::prohibits(settings_->pdf_ua, settings_->pdf_a, error);
    // An error that comes up again, equal in all it holds, is reported once.
    if (standard && std::ranges::find(problems_, error, &document::ConformanceProblem::error) == problems_.end())
        problems_.push_back({ std::move(error), *standard });
}

void SerializeContext::write_text_stream(chunk_container::Slot slot, object::Ref ref, object::Dictionary before, std::string bytes, object::Dictionary after)
{
    // The chunk is added here and not in the job, so its place doesn't depend on which job runs
    // first. The job keeps a reference to it, so chunks added later must not move it.
    auto& chunk = chunks.add(slot).chunk;
    start([&chunk, ref, bytes = std::move(bytes), dictionary = std::move(before), after = std::move(after), settings = settings_]() mutable {
        auto data = stream::encoded_text(std::move(bytes), *settings);
        stream::add_filters(dictionary, data);
        for (auto const& [key, value] : after.entries())
            dictionary.add(key, value);
        chunk.write_stream(ref, dictionary, data.bytes);
    });
}

void SerializeContext::write_page_content(object::Ref ref, std::string bytes, text::ReadyText text)
{
    auto& chunk = chunks.add(chunk_container::Slot::PageContents).chunk;
    start([&chunk, ref, bytes = std::move(bytes), text = std::move(text), settings = settings_] {
        // Joining the text is left to the job as well, so this stream is complete only here.
        auto operators = text.joined_with(bytes);
        auto data = stream::encoded_text(std::move(operators.bytes()), *settings);
        object::Dictionary dictionary;
        stream::add_filters(dictionary, data);
        chunk.write_stream(ref, dictionary, data.bytes);
        // The limits go into the chunk and not into the context, which belongs to the drawing
        // thread and may be in use at this moment.
        chunk.note(operators.limits());
    });
}

std::expected<chunk_container::FileBody, document::DocumentError> SerializeContext::finish()
{
    // The order of these steps is the order in which the objects get their numbers.
    graphics::color_space::write_output_intent(*this);
    page_tree::write_page_labels(*this);
    interchange::outline::write_outline(*this);
    fonts.write(*this);
    TRY(page_tree::write_pages(*this));
    embedded_pdfs.start_extractions(*this);
    interactive::write_destinations(*this);
    TRY(interchange::tagging::write_structure_tree(*this));

    // The chunks may be read only after the last job has written. If a job failed, its exception
    // comes out here.
    jobs_.wait();
    auto body = TRY(chunk_container::assemble(*this));
    TRY(checked(body.objects.limits()));
    return body;
}

std::expected<void, document::DocumentError> SerializeContext::checked(object::Limits written)
{
    using configure::Problem;
    // The limits of the written objects and those of the content streams count together.
    written.merge(limits);

    auto check = [&](Problem problem, bool is_beyond) {
        if (is_beyond)
            register_validation_error({ problem });
    };
    check(Problem::TooManyObjects, next_ref_ > 8'388'607);
    check(Problem::StringTooLong, written.string > 32'767);
    check(Problem::NameTooLong, written.name >= 128);
    check(Problem::RealTooLarge, written.real > largest_old_real);
    check(Problem::ArrayTooLong, written.array > longest_old_array);
    check(Problem::DictionaryTooLarge, written.dictionary > largest_old_dictionary);
    // This holds the problems registered during the drawing too, so the caller gets them all at
    // once. They are moved out, so a second call would not find them.
    if (!problems_.empty())
        return std::unexpected(std::move(problems_));

    if (!is_before(configure::PdfVersion::Pdf15))
        return {};
    // Reached when no standard objected but the file is older than PDF 1.5. Only the first limit
    // that is passed is reported, in the order real, array, dictionary.
    if (written.real > largest_old_real)
        return std::unexpected(document::Pdf14Limit::Real);
    if (written.array > longest_old_array)
        return std::unexpected(document::Pdf14Limit::Array);
    if (written.dictionary > largest_old_dictionary)
        return std::unexpected(document::Pdf14Limit::Dictionary);
    return {};
}

}
