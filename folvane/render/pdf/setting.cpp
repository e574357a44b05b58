#include "folvane/render/pdf/setting.hpp"
#include "base/files.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>

namespace folvane::render::pdf {

namespace {

Typesetter const real_typesetter {
    .generate = generate_with_fixes,
    .compile = [](SettingInputs const& inputs, std::string const& source, std::string_view label) {
        return compile_book(source, inputs.root_folder, inputs.book_folder, label);
    },
};

Typesetter const& typesetter_of(SettingInputs const& inputs) { return inputs.typesetter ? *inputs.typesetter : real_typesetter; }

}

std::string generate_with_fixes(SettingInputs const& inputs, LayoutFixes const& fixes)
{
    typst_gen::TypstContext context(*inputs.book, *inputs.design, inputs.book_folder, inputs.root_folder);
    context.fixes = fixes;
    context.colours = inputs.colours;
    if (!inputs.chapter_ids.empty()) {
        context.piece = { inputs.chapter_ids.begin(), inputs.chapter_ids.end() };
        context.first_page = std::max<std::uint64_t>(inputs.first_page, 1);
        context.front_pages = inputs.front_pages;
    }
    return typst_gen::generate(context);
}

std::string write_source(SettingInputs const& inputs, LayoutFixes const& fixes)
{
    return typesetter_of(inputs).generate(inputs, fixes);
}

Result<Setting> set_source(SettingInputs const& inputs, LayoutFixes fixes, std::string source, std::string_view label)
{
    if (inputs.stop.stop_requested())
        return fail("These pages are no longer wanted.");
    auto document = TRY(typesetter_of(inputs).compile(inputs, source, label));
    auto measures = measure(document, inputs.book->sections, *inputs.design);
    return Setting { std::move(document), std::move(fixes), std::move(source), std::move(measures) };
}

Result<Setting> set_book(SettingInputs const& inputs, LayoutFixes fixes, std::string_view label)
{
    auto source = write_source(inputs, fixes);
    return set_source(inputs, std::move(fixes), std::move(source), label);
}

void keep_source(SourceTarget const& target, std::string_view source)
{
    if (!target.output)
        return;
    auto path = *target.output;
    path.replace_extension(target.piece ? std::to_string(*target.piece + 1) + ".typ" : "typ");
    (void)files::write(path, source); // the pages are what counts
}

}
