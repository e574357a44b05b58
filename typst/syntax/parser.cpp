/*
 * Reads a source into a tree of expressions by recursive descent, or gives back the mistakes found
 * on the way. It moves between two languages: markup() reads text piece by piece, “#” leads into
 * code through embedded(), and “[” leads from code back to markup through content(). Both share
 * one TokenReader and so one place in the source. In code, expression() goes down through
 * binary(), unary(), value() and primary(), which starts again from above for what stands in
 * brackets. Also shared are whether line ends count and the closures around the current place,
 * which collect the names used in them.
 */
#include "base/hash.hpp"
#include "base/number.hpp"
#include "base/unicode.hpp"
#include "typst/syntax/token_reader.hpp"
#include "typst/syntax/tree.hpp"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <utility>

namespace folvane::typst::syntax {

namespace {

// Each call or field wraps the value before it one level deeper in the tree, so this also bounds
// the depth that a long chain can reach.
constexpr int longest_chain = 30; // of calls and fields on one value: f(a).b.c(d)

struct Rank { // operators of a higher rank bind tighter
    std::string_view sign;
    Operator operation;
    int rank;
};
constexpr int comparing = 3;
// “not” stands here for “not in”; rank_of() accepts it only when “in” follows.
constexpr Rank ranks[] = { { "or", Operator::Or, 1 }, { "and", Operator::And, 2 }, { "==", Operator::Equal, comparing }, { "!=", Operator::Unequal, comparing },
    { "<", Operator::Less, comparing }, { "<=", Operator::LessEqual, comparing }, { ">", Operator::Greater, comparing },
    { ">=", Operator::GreaterEqual, comparing }, { "in", Operator::In, comparing }, { "not", Operator::NotIn, comparing }, { "+", Operator::Add, 4 },
    { "-", Operator::Subtract, 4 }, { "*", Operator::Multiply, 5 }, { "/", Operator::Divide, 5 } };
// A plain “=” keeps Operator::Assign; the others keep their arithmetic, so “x += 1” becomes an
// Assignment with Operator::Add.
constexpr std::pair<std::string_view, Operator> assigning[] = { { "=", Operator::Assign }, { "+=", Operator::Add }, { "-=", Operator::Subtract },
    { "*=", Operator::Multiply }, { "/=", Operator::Divide } };

constexpr std::pair<std::string_view, Unit> units[] = { { "pt", Unit::Points }, { "mm", Unit::Millimetres }, { "cm", Unit::Centimetres }, { "in", Unit::Inches },
    { "em", Unit::Em }, { "%", Unit::Percent }, { "fr", Unit::Fraction }, { "deg", Unit::Degrees }, { "rad", Unit::Radians } };

bool is_blank(char character) { return character == ' ' || character == '\t' || character == '\r' || character == '\n'; }

Child child(Expression expression) { return std::make_unique<Expression>(std::move(expression)); }

class Parser {
public:
    // The source is only viewed and must outlive the parser; names and texts are copied into
    // strings of their own.
    Parser(std::string_view source, Places places)
        : source_(source)
        , tokens_(source, places)
        , source_hash_(siphash_64(source))
    {
    }

    std::expected<Expression, std::vector<Diagnostic>> read()
    {
        // A mistake doesn't end the reading, so one run may bring several. A tree with a mistake
        // in it isn't given out, as it may hold empty expressions.
        auto document = markup();
        auto mistakes = tokens_.take_mistakes();
        if (!mistakes.empty())
            return std::unexpected(std::move(mistakes));
        return document;
    }

private:
    using Nesting = TokenReader::Nesting;

    // The span is taken when this is called, so all parts of the expression must have been read by
    // then.
    template <typename T> Expression make(T kind, std::size_t begin) { return { std::move(kind), tokens_.span_from(begin) }; }

    // Gives the same pointer for the same text. use() and closure_of() compare names by pointer,
    // so the names they see must come from here.
    Name name(std::string_view text)
    {
        auto const known = names_.find(text);
        if (known != names_.end())
            return known->second;
        auto const added = std::make_shared<std::string const>(text);
        // The key views the shared string, not the “text” passed in, and so lives as long as the
        // entry.
        return names_.emplace(*added, added).first->second;
    }

    // Markup

    // Reads up to the end, or to the bracket that closes this content.
    Expression markup()
    {
        Nesting const nesting(tokens_);
        // Content may stand within parentheses, as an argument does, but line ends inside it count
        // again until it closes.
        auto const outside = std::exchange(within_parentheses_, false);
        auto const begin = tokens_.at();
        // At the top level nothing is open, so a “]” there is plain text.
        auto const inside = tokens_.open_brackets() > 0;
        Markup markup;
        int brackets = 0; // opened in the text itself
        // In “[a [b] c]” the inner brackets raise the count to 1 and lower it to 0 again, so only
        // the last one ends the content.
        while (!tokens_.rest().empty() && !(inside && brackets == 0 && tokens_.rest()[0] == ']'))
            markup.pieces.push_back(piece(brackets));
        within_parentheses_ = outside;
        return make(std::move(markup), begin);
    }

    // Reads one piece. Something must be left to read, which markup() checks. Each branch moves on
    // by at least a byte, or markup() would never end.
    Expression piece(int& brackets)
    {
        auto const begin = tokens_.at();
        auto const rest = tokens_.rest();
        if (rest[0] == '#')
            return embedded();
        if (is_blank(rest[0]) || rest.starts_with("//"))
            return gap();
        // A backslash at the end or before a blank breaks the line; before anything else it
        // escapes and belongs to plain_text().
        if (rest[0] == '\\' && (rest.size() == 1 || is_blank(rest[1]))) {
            tokens_.go_to(begin + 1);
            return make(LineBreak {}, begin);
        }
        if (auto const end = label_end(source_, begin); end > begin) {
            tokens_.go_to(end);
            return make(Label { name(source_.substr(begin + 1, end - begin - 2)) }, begin);
        }
        return plain_text(brackets);
    }

    // White space and comments: a blank line ends the paragraph, anything else is one space.
    Expression gap()
    {
        auto const begin = tokens_.at();
        auto at = begin;
        // Two line ends with only blanks between them bring “most” to 2 and so a paragraph break.
        // A comment line between them resets the count, “most” stays 1 and a space remains.
        int line_ends = 0, most = 0; // without a comment between them
        for (; at < source_.size(); ++at) {
            if (source_.substr(at).starts_with("//")) {
                at = std::min(source_.find('\n', at), source_.size()) - 1;
                line_ends = 0;
            } else if (is_blank(source_[at])) {
                line_ends += source_[at] == '\n';
                most = std::max(most, line_ends);
            } else {
                break;
            }
        }
        tokens_.go_to(at);
        return most > 1 ? make(ParagraphBreak {}, begin) : make(Space {}, begin);
    }

    // Up to the next sign that means something. Brackets do when they close the content around the text.
    Expression plain_text(int& brackets)
    {
        auto const begin = tokens_.at();
        std::string text;
        auto at = begin;
        while (at < source_.size()) {
            auto const rest = source_.substr(at);
            auto const escapes = rest[0] == '\\' && rest.size() > 1 && !is_blank(rest[1]);
            auto const is_comment = rest.starts_with("//") && !text.ends_with(':'); // and no address
            // These are the signs that piece() sends elsewhere. None of them stands at the first
            // character here, so the text is never empty.
            if (!escapes && (is_blank(rest[0]) || rest[0] == '#' || rest[0] == '\\' || is_comment || label_end(source_, at) > at))
                break;
            if (!escapes && rest[0] == ']' && brackets == 0 && tokens_.open_brackets() > 0)
                break;
            if (!escapes)
                brackets += rest[0] == '[' ? 1 : rest[0] == ']' ? -1
                                                                : 0;
            at += escapes ? 1 : 0;
            auto const character = at;
            next_character(source_, at);
            text += source_.substr(character, at - character);
        }
        tokens_.go_to(at);
        return make(PlainText { std::make_shared<std::string const>(std::move(text)) }, begin);
    }

    // What follows a “#”.
    Expression embedded()
    {
        auto const open = tokens_.open_brackets();
        Token const mark { Token::Kind::Sign, source_.substr(tokens_.at(), 1), tokens_.at() };
        tokens_.go_to(mark.end());
        auto const first = tokens_.peek();
        // “# x” is refused: the code must touch its sign.
        if (first.after_space || first.kind == Token::Kind::End)
            tokens_.get_lost(mark, "After “#” must come a name, an instruction or a bracket.");

        auto const is_instruction = first.kind == Token::Kind::Keyword;
        // Outside instructions this is value(), not expression(), so that text may go on behind
        // it: in “#a + b” the code ends with “a”.
        auto expression = is_instruction ? keyword(Where::Markup) : value();
        if (is_instruction)
            expect_line_end(expression);
        tokens_.find_the_way(open);
        // A “;” directly behind ends the code and isn't shown: “#x;s” gives the value of x and
        // then “s”.
        if (tokens_.touches(';'))
            tokens_.go_to(tokens_.at() + 1);
        return expression;
    }

    void expect_line_end(Expression const& instruction)
    {
        auto const& kind = instruction.kind;
        // Other instructions may have text behind them on their line, as in “#if a [b] and more”.
        auto const has_its_line = std::holds_alternative<Let>(kind) || std::holds_alternative<Set>(kind) || std::holds_alternative<Show>(kind) || std::holds_alternative<Import>(kind);
        auto const& token = tokens_.peek();
        if (has_its_line && !ends_line(token))
            tokens_.get_lost(token, "After this instruction its line must end, but “" + std::string(token.text) + "” follows.");
    }

    // Closing brackets count as well, so the last instruction in “{ let x = 1 }” needs no line
    // end.
    static bool ends_line(Token const& token) { return token.kind == Token::Kind::End || token.after_line_end || token.is(";") || token.is("]") || token.is("}"); }

    // Code

    enum class Where {
        Markup, // only one value with its calls belongs to it: `#context f(x) and more text`
        Code
    };

    Expression expression()
    {
        auto const begin = tokens_.peek().begin;
        auto left = binary(1);
        for (auto const& [sign, operation] : assigning)
            if (tokens_.take(sign)) {
                Nesting const nesting(tokens_);
                // The right side is read by expression() again, so “a = b = c” means “a = (b =
                // c)”.
                return make(Assignment { child(std::move(left)), operation, child(expression()) }, begin);
            }
        return left;
    }

    Rank const* rank_of(Token const& token)
    {
        // The end of a line ends an expression, but not within parentheses.
        if ((token.kind != Token::Kind::Sign && token.kind != Token::Kind::Keyword) || (token.after_line_end && !within_parentheses_))
            return nullptr;
        auto const found = std::ranges::find(ranks, token.text, &Rank::sign);
        // Looks one token beyond “not” without moving the reader: without “in” it is no operator
        // between two values.
        if (found == std::end(ranks) || (found->operation == Operator::NotIn && !next_token(source_, token.end()).is("in")))
            return nullptr;
        return found;
    }

    // An operand, and all that follows it with operators of this rank and above.
    Expression binary(int lowest)
    {
        // Take “1 + 2 * 3 - 4”: the first operand is 1, “+” has rank 4, and binary(5) reads “2 *
        // 3” and returns at “-”. That has rank 4 again and joins the same chain, which ends as 1,
        // + (2 * 3), - 4.
        auto const begin = tokens_.peek().begin;
        auto left = unary();
        while (auto const* rank = rank_of(tokens_.peek())) {
            if (rank->rank < lowest)
                break;
            // Operators of equal rank share one flat chain, from left to right, instead of a level
            // of the tree for each.
            Chain chain { child(std::move(left)), {} };
            for (auto const* next = rank; next && next->rank == rank->rank; next = rank_of(tokens_.peek())) {
                if (tokens_.take().text == "not")
                    tokens_.take();
                // The operand takes only higher ranks, so that an operator of the same rank comes
                // back to this loop.
                chain.links.push_back({ next->operation, child(binary(next->rank + 1)) });
            }
            left = make(std::move(chain), begin);
        }
        return left;
    }

    Expression unary()
    {
        auto const begin = tokens_.peek().begin;
        if (tokens_.take("-")) {
            Nesting const nesting(tokens_);
            // The minus binds tighter than the operators between values: “-a * b” is “(-a) * b”.
            return make(Unary { Operator::Subtract, child(unary()) }, begin);
        }
        if (tokens_.take("+")) {
            Nesting const nesting(tokens_);
            return unary();
        }
        if (tokens_.take("not")) {
            Nesting const nesting(tokens_);
            // “not” reaches over comparisons but not over “and”: “not a == b and c” is “(not (a ==
            // b)) and c”.
            return make(Unary { Operator::Not, child(binary(comparing)) }, begin);
        }
        return value();
    }

    // A value, with the calls and fields directly behind it.
    Expression value()
    {
        auto const begin = tokens_.peek().begin;
        auto value = primary();
        for (int length = 0; !tokens_.lost(); ++length) {
            if (length == longest_chain)
                tokens_.get_lost(tokens_.peek(), "Too many calls follow one another here.");
            // Only brackets directly behind the value make a call, so in “#f (x)” the parentheses
            // stay text.
            if (tokens_.touches('(') || tokens_.touches('['))
                value = make(Call { child(std::move(value)), arguments() }, begin);
            else if (auto const field = tokens_.touches('.') ? field_name() : Name())
                value = make(Field { child(std::move(value)), field }, begin);
            else
                break;
        }
        return value;
    }

    // The name directly behind a dot, or null: then the dot ends a sentence.
    Name field_name()
    {
        // The reader stays before the dot until a name is found, so that in “#name.” the dot is
        // left to the text.
        auto const begin = tokens_.at() + 1, end = name_end(source_, begin);
        if (begin == end)
            return nullptr;
        tokens_.go_to(end);
        return name(source_.substr(begin, end - begin));
    }

    Expression primary()
    {
        auto const token = tokens_.peek();
        switch (token.kind) {
        case Token::Kind::Name:
            return variable();
        case Token::Kind::Keyword:
            return keyword(Where::Code);
        case Token::Kind::Number:
            return number();
        case Token::Kind::String:
            return make(String { string(tokens_.take()) }, token.begin);
        case Token::Kind::Label:
            tokens_.take();
            return make(Label { name(token.text.substr(1, token.text.size() - 2)) }, token.begin);
        default:
            break;
        }
        if (token.is("("))
            return closure_follows() ? closure({}, token.begin) : group();
        if (token.is("["))
            return content();
        if (token.is("{"))
            return block();
        // Where the line or the source has ended, the complaint points to the last token instead
        // of something on a later line.
        if (token.after_line_end || token.kind == Token::Kind::End)
            tokens_.get_lost(tokens_.last(), "A value is missing after “" + std::string(tokens_.last().text) + "”.");
        else
            tokens_.get_lost(token, "A value is missing " + before(token) + ".");
        return {};
    }

    Expression variable()
    {
        auto const token = tokens_.take();
        auto variable = name(token.text);
        // This name is a parameter and not a use, so the reader goes back and closure() reads it
        // again.
        if (tokens_.peek().is("=>")) {
            tokens_.go_to(token.begin);
            return closure({}, token.begin);
        }
        use(variable);
        return make(Variable { std::move(variable) }, token.begin);
    }

    // Each closure remembers the names that its body mentions.
    void use(Name const& name)
    {
        // An outer closure lists what its inner ones mention, too: in “() => () => x” both list x.
        // Each name is listed once.
        for (auto* uses : closures_)
            if (std::ranges::find(*uses, name) == uses->end())
                uses->push_back(name);
    }

    Expression number()
    {
        auto const token = tokens_.take();
        // “e” counts among the digits here because of exponents. “1.5em” is first cut into “1.5e”
        // and “m”, then the “e” goes back to the unit.
        auto const unit_begin = std::min(token.text.find_first_not_of("0123456789.eE"), token.text.size());
        auto digits = token.text.substr(0, unit_begin), unit = token.text.substr(unit_begin);
        if (digits.ends_with('e')) // of "em"
            digits.remove_suffix(1), unit = token.text.substr(digits.size());

        auto const value = read_decimal(digits).value_or(0);
        if (unit.empty()) {
            if (auto const whole = read_integer(digits))
                return make(*whole, token.begin);
            return make(value, token.begin);
        }
        auto const found = std::ranges::find(units, unit, [](auto const& pair) { return pair.first; });
        if (found != std::end(units))
            return make(Quantity { value, found->second }, token.begin);
        tokens_.complain(token, "“" + std::string(token.text) + "” has an unknown unit. Lengths are written like 5.5in, 10mm, 12pt or 1.5em.");
        return {};
    }

    Text string(Token const& token)
    {
        // A lone quotation mark both begins and ends the text of its token, hence the look at the
        // length.
        auto const closed = token.text.size() > 1 && token.text.ends_with('"');
        if (!closed)
            tokens_.get_lost({ Token::Kind::String, token.text.substr(0, 1), token.begin }, "This text has no closing quotation mark.");
        auto const inner = token.text.substr(1, token.text.size() - (closed ? 2 : 1));
        if (inner.find('\\') == std::string_view::npos)
            return std::make_shared<std::string const>(inner);

        // What needs no backslash keeps it, as regex("\\d") expects. The cover sheet writes titles with “#” escaped.
        constexpr std::string_view escaped = "\"\\#ntr", meant = "\"\\#\n\t\r";
        std::string text;
        for (std::size_t i = 0; i < inner.size(); ++i) {
            // Equal positions belong together: “n”, at 3 in “escaped”, means the line end at 3 in
            // “meant”.
            auto const sign = inner[i] == '\\' && i + 1 < inner.size() ? escaped.find(inner[i + 1]) : std::string_view::npos;
            if (sign != std::string_view::npos) {
                text += meant[sign];
                ++i;
            } else if (inner.substr(i).starts_with("\\u{")) {
                auto const end = std::min(inner.find('}', i), inner.size());
                std::uint32_t character = 0;
                std::from_chars(inner.data() + i + 3, inner.data() + end, character, 16);
                append_character(text, character);
                i = end;
            } else {
                text += inner[i];
            }
        }
        return std::make_shared<std::string const>(std::move(text));
    }

    Expression content()
    {
        // The bracket must be taken first: markup() asks for open brackets to learn whether a “]”
        // ends it.
        auto const opening = tokens_.take();
        auto body = markup();
        tokens_.expect("]", opening);
        body.span = tokens_.span_from(opening.begin);
        return body;
    }

    Expression block()
    {
        Nesting const nesting(tokens_);
        auto const opening = tokens_.take();
        auto const open = tokens_.open_brackets();
        // Line ends separate instructions even when the block stands within parentheses.
        auto const outside = std::exchange(within_parentheses_, false);
        auto const ends = [&] { return tokens_.peek().is("}") || tokens_.at_end() || tokens_.peek().text == "#"; }; // behind “#” markup goes on
        Block block;
        while (!ends()) {
            block.statements.push_back(expression());
            auto const& token = tokens_.peek();
            if (!tokens_.take(";") && !ends_line(token))
                tokens_.get_lost(token, "A new instruction needs a new line or “;” " + before(token) + ".");
            if (tokens_.find_the_way(open) && !tokens_.peek().is("}") && ends())
                tokens_.stay_lost();
        }
        within_parentheses_ = outside;
        tokens_.expect("}", opening);
        return make(std::move(block), opening.begin);
    }

    // One argument of a call, or one entry of an array or dictionary.
    Argument argument()
    {
        if (tokens_.take(".."))
            return { {}, true, child(expression()) };
        // A key is first read like any value, and only the “:” behind it shows what it is. So in
        // “f(fill: red)” the name “fill” also passes through use().
        auto value = expression();
        if (!tokens_.peek().is(":"))
            return { {}, false, child(std::move(value)) };
        auto const colon = tokens_.take();
        Name key;
        if (auto const* variable = std::get_if<Variable>(&value.kind))
            key = variable->name;
        else if (auto const* string = std::get_if<String>(&value.kind))
            key = string->text;
        else
            tokens_.get_lost(colon, "Before this “:” must stand a name or a text in quotation marks.");
        return { std::move(key), false, child(expression()) };
    }

    // Reads up to the closing parenthesis.
    std::vector<Argument> list(Token const& opening, bool& has_comma)
    {
        Nesting const nesting(tokens_);
        // Line ends don't end expressions in here, so a list may run over many lines. A comma
        // before the closing parenthesis is allowed.
        auto const outside = std::exchange(within_parentheses_, true);
        std::vector<Argument> items;
        while (!tokens_.lost() && !tokens_.peek().is(")") && tokens_.peek().kind != Token::Kind::End) {
            items.push_back(argument());
            if (!tokens_.take(","))
                break;
            // Tells “(a,)”, an array of one, from “(a)”, which is just a.
            has_comma = true;
        }
        tokens_.expect(")", opening);
        within_parentheses_ = outside;
        return items;
    }

    std::vector<Argument> arguments()
    {
        std::vector<Argument> arguments;
        if (tokens_.touches('(')) {
            auto const opening = tokens_.take();
            bool has_comma = false;
            arguments = list(opening, has_comma);
        }
        // Content behind the parentheses becomes further unnamed arguments: “f(a)[b][c]” has
        // three.
        while (tokens_.touches('['))
            arguments.push_back({ {}, false, child(content()) });
        return arguments;
    }

    Expression group()
    {
        auto const opening = tokens_.take();
        // “(:)” is the empty dictionary, as “()” is the empty array.
        if (tokens_.take(":")) {
            tokens_.expect(")", opening);
            return make(Dictionary {}, opening.begin);
        }
        bool has_comma = false;
        auto items = list(opening, has_comma);
        auto const named = std::ranges::count_if(items, [](Argument const& item) { return item.name != nullptr; });
        auto const spread = std::ranges::count_if(items, &Argument::spread);
        // Spread values fit either kind: “(a: 1, ..b)” has 1 named and 1 spread of 2 and passes,
        // “(a: 1, 2)” has 1 of 2 and doesn't. Spread values alone make an array.
        if (named > 0 && named + spread < std::ssize(items))
            tokens_.get_lost(opening, "In these parentheses some values have names and some have none.");
        if (named > 0)
            return make(Dictionary { std::move(items) }, opening.begin);
        if (items.size() == 1 && !has_comma && spread == 0)
            return std::move(*items[0].value);
        return make(Array { std::move(items) }, opening.begin);
    }

    // Whether these parentheses are parameters: “(a, b: 1, ..rest) =>”.
    bool closure_follows()
    {
        auto const first = next_token(source_, tokens_.peek().end());
        auto const second = next_token(source_, first.end());
        // A cheap look at two tokens comes first. Without it nested parentheses would be scanned
        // to their end once more at every level.
        auto const looks_so = first.is(")") || first.is("..") || (first.kind == Token::Kind::Name && (second.is(")") || second.is(",") || second.is(":")));
        if (!looks_so)
            return false;
        auto token = first;
        // Starts at 1 for the parenthesis already passed. In “(a, (b)) + c” the count goes to 2, 1
        // and 0; behind the last one stands “+”, so it is no closure.
        for (int open = 1; token.kind != Token::Kind::End; token = next_token(source_, token.end())) {
            open += token.is("(") ? 1 : token.is(")") ? -1
                                                      : 0;
            if (open == 0)
                return next_token(source_, token.end()).is("=>");
        }
        return false;
    }

    Name expect_name(std::string_view what)
    {
        if (tokens_.peek().kind == Token::Kind::Name)
            return name(tokens_.take().text);
        tokens_.get_lost(tokens_.peek(), std::string(what) + " needs a name " + before(tokens_.peek()) + ".");
        return name("_");
    }

    std::vector<Parameter> parameters()
    {
        auto const opening = tokens_.take();
        auto const outside = std::exchange(within_parentheses_, true);
        std::vector<Parameter> parameters;
        while (!tokens_.lost() && !tokens_.peek().is(")")) {
            Parameter parameter;
            parameter.sink = tokens_.take("..");
            parameter.name = expect_name("A parameter");
            // The usual value is read before closure_of() begins to collect, so its names count
            // for the closures around, not for this one.
            if (tokens_.take(":"))
                parameter.usual = child(expression());
            parameters.push_back(std::move(parameter));
            if (!tokens_.take(","))
                break;
        }
        tokens_.expect(")", opening);
        within_parentheses_ = outside;
        return parameters;
    }

    // Reads code that runs later, and what it will need.
    template <typename Read> std::shared_ptr<Closure const> closure_of(Closure closure, Read read_body)
    {
        // The same closure in the same source gets the same identity at each reading. The count
        // sets apart those within one source, an outer one before its inner ones.
        closure.identity = { source_hash_, ++closure_count_ };
        // Points into the local “closure”, so it must be taken off again before that is moved
        // away.
        closures_.push_back(&closure.uses);
        closure.body = child(read_body());
        closures_.pop_back();
        // Only its own parameters are struck off. Names bound inside the body, by “let” or by an
        // inner closure, stay in the list where they are mentioned.
        std::erase_if(closure.uses, [&](Name const& used) { return std::ranges::find(closure.parameters, used, &Parameter::name) != closure.parameters.end(); });
        return std::make_shared<Closure const>(std::move(closure));
    }

    // “it => …” or “(a, b) => …”, and “f(a, b) = …” behind `let`.
    Expression closure(Name name, std::size_t begin)
    {
        Nesting const nesting(tokens_);
        Closure closure { .name = std::move(name) };
        if (tokens_.peek().is("("))
            closure.parameters = parameters();
        else
            closure.parameters.push_back({ .name = expect_name("A function") });
        tokens_.expect(closure.name ? "=" : "=>");
        return make(Function { closure_of(std::move(closure), [this] { return expression(); }) }, begin);
    }

    // Instructions, and the values that are words

    Expression keyword(Where where)
    {
        Nesting const nesting(tokens_);
        auto const word = tokens_.take();
        if (word.is("context"))
            return make(Context { closure_of({}, [&] { return where == Where::Code ? expression() : value(); }) }, word.begin);

        using Read = Expression (Parser::*)(std::size_t begin);
        // Words that are missing here, like “else”, “as” or a “not” right behind “#”, fall through
        // to the complaint below.
        static constexpr std::pair<std::string_view, Read> instructions[] = { { "let", &Parser::let }, { "set", &Parser::set }, { "show", &Parser::show },
            { "if", &Parser::if_otherwise }, { "for", &Parser::for_each }, { "while", &Parser::while_true }, { "return", &Parser::return_value },
            { "import", &Parser::import }, { "none", &Parser::constant<None> }, { "auto", &Parser::constant<Auto> }, { "true", &Parser::truth<true> },
            { "false", &Parser::truth<false> }, { "break", &Parser::constant<Break> }, { "continue", &Parser::constant<Continue> } };
        for (auto const& [name, read] : instructions)
            if (word.is(name))
                return (this->*read)(word.begin);
        tokens_.get_lost(word, "“" + std::string(word.text) + "” can't stand here.");
        return {};
    }

    template <typename T> Expression constant(std::size_t begin) { return make(T {}, begin); }
    template <bool value> Expression truth(std::size_t begin) { return make(value, begin); }

    Expression for_each(std::size_t begin)
    {
        // pattern() takes names only; expression() would read “x in items” as a comparison.
        auto names = pattern();
        tokens_.expect("in");
        auto items = child(expression());
        return make(For { std::move(names), std::move(items), child(body()) }, begin);
    }

    Expression while_true(std::size_t begin)
    {
        auto condition = child(expression());
        return make(While { std::move(condition), child(body()) }, begin);
    }

    // A line end or a closing bracket behind “return” means that it has no value, which is kept as
    // null.
    Expression return_value(std::size_t begin) { return make(Return { ends_line(tokens_.peek()) ? Child() : child(expression()) }, begin); }

    // The code or content that belongs to `if`, `for` and `while`.
    Expression body()
    {
        // Before the body a “[” needs a space: directly behind a name, as in “if a[b]”, value()
        // takes it for an argument.
        if (tokens_.peek().is("{"))
            return block();
        if (tokens_.peek().is("["))
            return content();
        tokens_.get_lost(tokens_.peek(), "“{” or “[” is missing " + before(tokens_.peek()) + ".");
        return {};
    }

    Expression if_otherwise(std::size_t begin)
    {
        auto condition = child(expression());
        auto then = child(body());
        Child otherwise;
        if (tokens_.take("else"))
            otherwise = child(tokens_.peek().is("if") ? keyword(Where::Code) : body());
        return make(If { std::move(condition), std::move(then), std::move(otherwise) }, begin);
    }

    Pattern pattern()
    {
        if (!tokens_.take("("))
            return { { expect_name("This") }, false };
        Pattern pattern { {}, true };
        // At least one name must stand in the parentheses, and a comma may follow the last.
        do
            pattern.names.push_back(expect_name("This"));
        while (tokens_.take(",") && !tokens_.peek().is(")"));
        tokens_.expect(")");
        return pattern;
    }

    Expression let(std::size_t begin)
    {
        auto names = pattern();
        // “let f(a) = …” defines a function only if “(” directly follows the name.
        if (!names.apart && tokens_.touches('(')) {
            auto function = child(closure(names.names[0], begin));
            return make(Let { std::move(names), std::move(function) }, begin);
        }
        return make(Let { std::move(names), tokens_.take("=") ? child(expression()) : Child() }, begin);
    }

    Expression set(std::size_t begin)
    {
        auto const start = tokens_.peek().begin;
        // Built by hand from a name and its fields, as value() would take the parentheses for a
        // call and leave no settings to read.
        auto element = make(Variable { expect_name("“set”") }, start);
        while (auto const field = tokens_.touches('.') ? field_name() : Name())
            element = make(Field { child(std::move(element)), field }, start);
        if (!tokens_.touches('('))
            tokens_.get_lost(tokens_.peek(), "“(” is missing " + before(tokens_.peek()) + ".");
        auto settings = arguments();
        return make(Set { child(std::move(element)), std::move(settings) }, begin);
    }

    Expression show(std::size_t begin)
    {
        // “show: …” has no selector and keeps null for it.
        auto selector = tokens_.peek().is(":") ? Child() : child(expression());
        tokens_.expect(":");
        return make(Show { std::move(selector), child(expression()) }, begin);
    }

    Expression import(std::size_t begin)
    {
        // The path may be any expression but an assignment; “:” ends it because it has no rank.
        auto path = child(binary(1));
        tokens_.expect(":");
        std::vector<Name> names;
        // Unlike in a list of arguments, a name must follow each comma.
        do
            names.push_back(expect_name("“import”"));
        while (tokens_.take(","));
        return make(Import { std::move(path), std::move(names) }, begin);
    }

    std::string_view source_;
    TokenReader tokens_;
    bool within_parentheses_ = false; // then the end of a line ends nothing

    std::unordered_map<std::string_view, Name> names_;
    std::vector<std::vector<Name>*> closures_; // the names that each closure around this place uses
    std::uint64_t source_hash_, closure_count_ = 0;
};

}

std::expected<Expression, std::vector<Diagnostic>> read(std::string_view source, Places places) { return Parser(source, places).read(); }

}
