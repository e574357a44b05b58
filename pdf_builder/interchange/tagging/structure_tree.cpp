/*
 * Writes the tag tree as structure elements, and the root that ties them to the pages. TreeWriter
 * goes depth first: an element gets its reference, then its children are written, then the element
 * itself. On the way it notes which element holds each marked content and annotation, which ids
 * there are and which headings go beyond level 6; the root draws on these and so comes last. The
 * pages must be finished before, as their references are used here. Wrong ids come back as errors,
 * while a tree that doesn't fit the pages is an InternalFault.
 */
#include "pdf_builder/interchange/tagging/structure_tree.hpp"

#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>
#include <map>
#include <set>

namespace folvane::pdf_builder::interchange::tagging {

namespace {

using chunk_container::Slot;
using configure::PdfVersion;
using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;
using serialize::SerializeContext;
template <typename Value> using Outcome = std::expected<Value, document::DocumentError>;

// Decides whether an element names its namespace in a PDF 2.0 file; older files show nothing of
// it.
enum class Namespace {
    Standard, // of PDF 2.0
    Older, // of PDF 1.7, which needn't be named
    Own
};
using enum Namespace;

struct Role {
    char const* name;
    Namespace home;
    PdfVersion since = PdfVersion::Pdf14; // before, it is a paragraph
};
// Indexed by TagKind, so the rows must keep the order of its enumerators; the assertion below
// checks only their number. H stands without its level, which write_role appends.
constexpr Role roles[] = {
    { "Part", Standard },
    { "Art", Older },
    { "Sect", Standard },
    { "Div", Standard },
    { "BlockQuote", Older },
    { "Caption", Standard },
    { "TOC", Older },
    { "TOCI", Older },
    { "Index", Older },
    { "P", Standard },
    { "H", Standard },
    { "L", Standard },
    { "LI", Standard },
    { "Lbl", Standard },
    { "LBody", Standard },
    { "Table", Standard },
    { "TR", Standard },
    { "TH", Standard },
    { "TD", Standard },
    { "THead", Standard, PdfVersion::Pdf15 },
    { "TBody", Standard, PdfVersion::Pdf15 },
    { "TFoot", Standard, PdfVersion::Pdf15 },
    { "Span", Standard },
    { "Quote", Older },
    { "Note", Older },
    { "Reference", Older },
    { "BibEntry", Older },
    { "Code", Older },
    { "Link", Standard },
    { "Annot", Standard, PdfVersion::Pdf15 },
    { "Figure", Standard },
    { "Formula", Standard },
    { "Form", Standard },
    { "NonStruct", Standard },
    { "Datetime", Own },
    { "Terms", Own },
    { "Title", Own },
    { "Strong", Standard },
    { "Em", Standard },
};
static_assert(std::size(roles) == tag_kind_count);

// An empty text counts as none.
bool has_text(Tag const& tag, Key<std::string> const& key)
{
    auto const* text = tag.attributes.get(key);
    return text && !text->empty();
}

class TreeWriter {
public:
    explicit TreeWriter(SerializeContext& context)
        : context_(context)
    {
        // One empty slot for each marked content and annotation of the page. A Ref with number 0
        // means that no element has claimed it yet.
        for (auto const& page : context.pages)
            parents_.push_back({ std::vector<Ref>(static_cast<std::size_t>(page.marked_contents)), std::vector<Ref>(page.annotations.size()) });
    }

    Outcome<void> write(TagTree const& tree)
    {
        // Both are needed before anything is written: children name their parent, and the Document
        // element names the root.
        auto root = context_.new_ref(), whole = context_.new_ref();
        auto kids = TRY(write_nodes(tree.children, whole));
        Dictionary element { { "Type", Name { "StructElem" } }, { "S", Name { "Document" } }, { "P", root } };
        if (tree.lang)
            element.add("Lang", object::TextString { *tree.lang });
        write_kids(element, whole, kids);
        context_.chunks.shared(Slot::StructureElements).write(whole, element);

        // Only now are all ids known; a cell may name a header that comes later in the tree.
        TRY(find_unknown_header(tree.children));
        write_root(root, whole);
        return {};
    }

private:
    using Kids = std::vector<std::variant<Ref, Identifier>>;

    Outcome<Kids> write_nodes(std::vector<Node> const& nodes, Ref parent)
    {
        Kids kids;
        for (auto const& node : nodes) {
            if (auto const* group = std::get_if<TagGroup>(&node))
                kids.emplace_back(TRY(write_element(*group, parent)));
            else
                kids.emplace_back(std::get<Identifier>(node));
        }
        return kids;
    }

    Outcome<Ref> write_element(TagGroup const& group, Ref parent)
    {
        // Taken before the children are written, since they name it under P.
        auto ref = context_.new_ref();
        auto kids = TRY(write_nodes(group.children, ref));
        Dictionary element { { "Type", Name { "StructElem" } } };
        write_role(element, group.tag);
        element.add("P", parent);
        // The children have been through this already, so if an element and its child are given
        // the same id, the error names the place of the outer one.
        TRY(write_id(element, group.tag, ref));
        check(group.tag);
        write_attributes(element, group.tag, context_);
        write_kids(element, ref, kids);
        context_.chunks.shared(Slot::StructureElements).write(ref, element);
        return ref;
    }

    void write_role(Dictionary& element, Tag const& tag)
    {
        auto const& role = roles[static_cast<std::size_t>(tag.kind)];
        // A THead in a PDF 1.4 file becomes P.
        std::string name = context_.is_before(role.since) ? "P" : role.name;
        // Level 2 gives H2. Levels above 6 are kept for the role map, which sends them to P in
        // files before 2.0.
        if (tag.kind == TagKind::Hn) {
            name += std::to_string(heading_level(tag));
            if (heading_level(tag) > 6)
                high_levels_.insert(heading_level(tag));
        }
        element.add("S", Name { std::move(name) });
        // An element without NS belongs to the namespace of PDF 1.7, so the kinds marked Older go
        // without it.
        if (!context_.is_before(PdfVersion::Pdf20) && role.home != Older)
            element.add("NS", role.home == Standard ? SerializeContext::standard_namespace : SerializeContext::own_namespace);
    }

    Outcome<void> write_id(Dictionary& element, Tag const& tag, Ref ref)
    {
        auto const* given = tag.attributes.get(attribute::id);
        // A Note gets an id even when none is given, counted from "Note 1"; other kinds go
        // without.
        if (!given && tag.kind != TagKind::Note)
            return {};
        if (given && ids_.contains(*given))
            return std::unexpected(document::DuplicateTagId { *given, tag.location });
        auto id = given ? *given : TagId { "Note " + std::to_string(++notes_) };
        element.add("ID", object::ByteString { id.bytes });
        ids_[id] = ref;
        return {};
    }

    // Registers what is lacking and lets the writing go on.
    void check(Tag const& tag)
    {
        if (tag.kind == TagKind::Hn && !has_text(tag, attribute::title))
            context_.register_validation_error({ configure::Problem::NoHeadingTitle });
        if ((tag.kind == TagKind::Figure || tag.kind == TagKind::Formula) && !has_text(tag, attribute::alt_text))
            context_.register_validation_error({ configure::Problem::NoAltText, tag.location });
    }

    struct Parents { // the elements that hold what is on one page
        std::vector<Ref> of_content, of_annotations;
    };

    // Notes the element that holds a leaf, and gives the page of that leaf.
    serialize::FinishedPage const& adopt(Ref element, std::size_t page_index, std::vector<Ref> Parents::*kind, std::size_t index)
    {
        auto fault = [&](char const* how) { return InternalFault("The tag tree holds something of page " + std::to_string(page_index + 1) + how); };
        // A negative mcid has become a huge index through the cast in write_kids and is caught
        // here too.
        if (page_index >= parents_.size() || index >= (parents_[page_index].*kind).size())
            throw fault(" that is not there.");
        // Claims the slot and sees in one step whether it was taken; the parent tree has room for
        // just one element there.
        if (std::exchange((parents_[page_index].*kind)[index], element).number != 0)
            throw fault(" twice.");
        return context_.pages[page_index];
    }

    void write_kids(Dictionary& element, Ref ref, Kids const& kids)
    {
        Array written;
        std::optional<Ref> own_page;
        auto add_leaf = Match {
            [&](PageTagIdentifier const& content) {
                auto page = adopt(ref, content.page_index, &Parents::of_content, static_cast<std::size_t>(content.mcid)).page;
                // The first content met sets the page of the element, and content on that page is
                // written as its bare mcid. With mcid 3 on page 0, 0 on page 1 and 4 on page 0, K
                // holds 3, an MCR for 0 with its own Pg, then 4.
                own_page = own_page.value_or(page);
                if (page == own_page)
                    written.push_back(content.mcid);
                else
                    written.push_back(Dictionary { { "Type", Name { "MCR" } }, { "MCID", content.mcid }, { "Pg", page } });
            },
            [&](AnnotationIdentifier const& link) {
                // Carries its own page and doesn't set that of the element, so an element with
                // nothing but annotations has no Pg.
                auto const& page = adopt(ref, link.page_index, &Parents::of_annotations, link.annot_index);
                written.push_back(Dictionary { { "Type", Name { "OBJR" } }, { "Pg", page.page },
                    { "Obj", page.written_annotations[link.annot_index] } });
            },
            [](Dummy) {},
        };
        for (auto const& kid : kids)
            std::visit(Match { [&](Ref child) { written.push_back(child); }, [&](Identifier const& leaf) { std::visit(add_leaf, leaf); } }, kid);
        element.add("K", std::move(written));
        if (own_page)
            element.add("Pg", *own_page);
    }

    // Looks at a group before its children and stops at the first id that ids_ lacks. The version
    // plays no part: an unknown header is an error even where Headers isn't written.
    Outcome<void> find_unknown_header(std::vector<Node> const& nodes) const
    {
        for (auto const& node : nodes) {
            auto const* group = std::get_if<TagGroup>(&node);
            if (!group)
                continue;
            if (auto const* headers = group->tag.attributes.get(attribute::headers))
                for (auto const& id : *headers)
                    if (!ids_.contains(id))
                        return std::unexpected(document::UnknownTagId { id, group->tag.location });
            TRY(find_unknown_header(group->children));
        }
        return {};
    }

    void write_root(Ref ref, Ref whole)
    {
        auto& chunk = context_.chunks.shared(Slot::StructureTree);
        // PDF 2.0 maps roles by namespace, older files through one RoleMap; write_role goes by the
        // same test for NS.
        bool has_namespaces = !context_.is_before(PdfVersion::Pdf20);
        Dictionary root { { "Type", Name { "StructTreeRoot" } } };
        if (has_namespaces)
            root.add("Namespaces", Array { SerializeContext::standard_namespace, SerializeContext::own_namespace });
        else
            root.add("RoleMap", role_map());
        root.add("K", Array { whole });
        if (!context_.struct_parents.empty())
            root.add("ParentTree", parent_tree(context_.chunks.add(Slot::StructureTree).chunk));
        if (!ids_.empty())
            root.add("IDTree", id_tree());
        // The keys in use run from 0 to the size less one, so the size is the next free one.
        if (!context_.struct_parents.empty())
            root.add("ParentTreeNextKey", context_.struct_parents.size());
        chunk.write(ref, root);
        context_.chunks.set_root(Slot::StructureTree, ref);
        if (has_namespaces)
            write_namespaces(chunk);
    }

    Dictionary role_map() const
    {
        Dictionary map { { "Datetime", Name { "Span" } }, { "Terms", Name { "Part" } }, { "Title", Name { "P" } },
            { "Strong", Name { "Span" } }, { "Em", Name { "Span" } } };
        for (auto level : high_levels_)
            map.add("H" + std::to_string(level), Name { "P" });
        return map;
    }

    // Both references are constants, so the elements and the root can name the namespaces before
    // their objects are written here.
    static void write_namespaces(object::Chunk& chunk)
    {
        constexpr auto standard = SerializeContext::standard_namespace;
        Dictionary map { { "Datetime", Array { Name { "Span" }, standard } }, { "Terms", Array { Name { "Part" }, standard } } };
        chunk.write(standard, Dictionary { { "NS", object::TextString { "http://iso.org/pdf2/ssn" } } });
        chunk.write(SerializeContext::own_namespace, Dictionary { { "NS", object::TextString { "urn:folvane:structure" } }, { "RoleMapNS", map } });
    }

    // The position of an entry in struct_parents is its key. A page leads to an array of elements,
    // indexed by mcid; an annotation leads straight to its element.
    Dictionary parent_tree(object::Chunk& lists)
    {
        Array numbers;
        for (auto const& [page_index, annot_index] : context_.struct_parents) {
            auto const& page = parents_[page_index];
            auto parents = annot_index ? std::vector { page.of_annotations[*annot_index] } : page.of_content;
            // An empty slot is one that adopt never filled, so a lookup from the page would lead
            // nowhere.
            if (std::ranges::count(parents, Ref {}) != 0)
                throw InternalFault("Something that is tagged on page " + std::to_string(page_index + 1) + " is missing from the tag tree.");
            auto entry = annot_index ? parents.front() : context_.new_ref();
            if (!annot_index)
                lists.write(entry, Array(parents.begin(), parents.end()));
            // Keys and values alternate, so half the size is the key: the third entry finds four
            // items and gets 2.
            numbers.push_back(numbers.size() / 2);
            numbers.push_back(entry);
        }
        return { { "Nums", std::move(numbers) } };
    }

    Dictionary id_tree() const
    {
        Array names;
        // A name tree must be sorted by its keys, which std::map does by the order of TagId.
        for (auto const& [id, element] : ids_) {
            names.push_back(object::ByteString { id.bytes });
            names.push_back(element);
        }
        return { { "Names", std::move(names) } };
    }

    SerializeContext& context_;
    std::vector<Parents> parents_; // by page
    std::map<TagId, Ref> ids_;
    std::set<std::uint32_t> high_levels_; // of headings, beyond the six that PDF 1.7 knows
    std::size_t notes_ = 0;
};

}

Outcome<void> write_structure_tree(SerializeContext& context)
{
    if (context.tag_tree)
        return TreeWriter(context).write(*context.tag_tree);
    // A document without tags is no failure in itself: the problem is registered for validation
    // and the result is a success.
    context.register_validation_error({ configure::Problem::NoTags });
    return {};
}

}
