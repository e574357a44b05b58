#include "folvane/base/hash.hpp"
#include "folvane/base/number.hpp"
#include "folvane/base/unicode.hpp"
#include "typst/syntax/lexer.hpp"
#include "typst/syntax/tree.hpp"

#include <algorithm>
#include <charconv>
#include <optional>
#include <unordered_map>
#include <utility>

namespace folvane::typst::syntax {

namespace {

constexpr int deepest_nesting = 200; // of brackets and the like, one in another
constexpr int longest_chain = 30; // of calls and fields on one value: f(a).b.c(d)

struct Rank { // operators of a higher rank bind tighter
    std::string_view sign;
    Operator operation;
    int rank;
};
constexpr int comparing = 3, tightest = 6;
constexpr Rank ranks[] = { { "or", Operator::Or, 1 }, { "and", Operator::And, 2 }, { "==", Operator::Equal, comparing }, { "!=", Operator::Unequal, comparing },
    { "<", Operator::Less, comparing }, { "<=", Operator::LessEqual, comparing }, { ">", Operator::Greater, comparing },
    { ">=", Operator::GreaterEqual, comparing }, { "in", Operator::In, comparing }, { "not", Operator::NotIn, comparing }, { "+", Operator::Add, 4 },
    { "-", Operator::Subtract, 4 }, { "*", Operator::Multiply, 5 }, { "/", Operator::Divide, 5 } };

constexpr std::pair<std::string_view, Unit> units[] = { { "pt", Unit::Points }, { "mm", Unit::Millimetres }, { "cm", Unit::Centimetres }, { "in", Unit::Inches },
    { "em", Unit::Em }, { "%", Unit::Percent }, { "fr", Unit::Fraction }, { "deg", Unit::Degrees }, { "rad", Unit::Radians } };

bool is_blank(char character) { return character == ' ' || character == '\t' || character == '\r' || character == '\n'; }

class Parser {
public:
    Parser(std::string_view source, Places places)
        : source_(source)
        , places_(places)
        , source_hash_(siphash_64(source))
    {
    }

    std::expected<Expression, std::vector<Diagnostic>> read()
    {
        auto document = markup();
        if (!faults_.empty())
            return std::unexpected(std::move(faults_));
        return document;
    }

private:
    // Tokens. After a mistake the parser is lost: no token follows until it finds its way again.

    Token const& peek()
    {
        static constexpr Token end;
        if (lost_)
            return end;
        if (!token_ || token_at_ != at_) {
            token_ = next_token(source_, at_);
            token_at_ = at_;
        }
        return *token_;
    }

    Token take()
    {
        auto const token = peek();
        at_ = std::max(at_, token.end());
        if (token.is("(") || token.is("[") || token.is("{"))
            ++open_;
        else if (token.is(")") || token.is("]") || token.is("}"))
            --open_;
        return last_ = token;
    }

    bool take(std::string_view sign)
    {
        auto const found = peek().is(sign);
        if (found)
            take();
        return found;
    }

    // Directly behind the last token: `f(x)` is a call, `f (x)` none.
    bool touches(char sign) const { return !lost_ && at_ < source_.size() && source_[at_] == sign; }

    Span span(std::size_t begin, std::size_t end) const
    {
        return places_ == Places::Kept ? Span { static_cast<std::uint32_t>(begin), static_cast<std::uint32_t>(end) } : Span {};
    }
    Span span_from(std::size_t begin) const { return span(begin, at_); }

    void complain(Span place, std::string message) { faults_.push_back({ place, std::move(message) }); }

    void get_lost(Token const& at, std::string message)
    {
        if (!lost_)
            complain(span(at.begin, at.end()), std::move(message));
        lost_ = true;
    }

    void expect(std::string_view sign, Token const& opening = {})
    {
        if (take(sign))
            return;
        auto const& token = peek();
        if ((token.kind == Token::Kind::End || token.text == "#") && !opening.text.empty())
            get_lost(opening, "This “" + std::string(opening.text) + "” is never closed.");
        else if (sign == ")")
            get_lost(token, "A comma or “)” is missing before “" + std::string(token.text) + "”.");
        else
            get_lost(token, "“" + std::string(sign) + "” is missing " + before(token) + ".");
    }

    static std::string before(Token const& token)
    {
        return token.kind == Token::Kind::End ? "at the end of the text" : "before “" + std::string(token.text.substr(0, token.text.find('\n'))) + "”";
    }

    // Goes on behind the statement that holds the mistake: at the end of its line once all its brackets are closed, or at
    // the next line of markup.
    void find_the_way(int open)
    {
        if (gave_up_ || !std::exchange(lost_, false))
            return;
        while (true) {
            auto const& token = peek();
            auto const closes = token.is(")") || token.is("]") || token.is("}");
            if (token.kind == Token::Kind::End || (token.after_line_end && (open_ <= open || token.text == "#")) || (open_ <= open && closes))
                break;
            take();
        }
        open_ = open;
    }

    Name name(std::string_view text)
    {
        auto const known = names_.find(text);
        if (known != names_.end())
            return known->second;
        auto const added = std::make_shared<std::string const>(text);
        return names_.emplace(*added, added).first->second;
    }

    template <typename T> Expression make(T kind, std::size_t begin) { return { std::move(kind), span_from(begin) }; }
    static Child child(Expression expression) { return std::make_unique<Expression>(std::move(expression)); }

    // Whoever reads one thing inside another counts along.
    class Nesting {
    public:
        explicit Nesting(Parser& parser)
            : parser_(parser)
        {
            if (++parser_.depth_ <= deepest_nesting || parser_.lost_)
                return;
            parser_.get_lost(parser_.peek(), "Too much is nested one in another here.");
            parser_.at_ = parser_.source_.size();
            parser_.gave_up_ = true;
        }
        ~Nesting() { --parser_.depth_; }

    private:
        Parser& parser_;
    };

    // Markup

    // Reads up to the end, or to the bracket that closes this content.
    Expression markup()
    {
        Nesting const nesting(*this);
        auto const outside = std::exchange(within_parentheses_, false);
        auto const begin = at_;
        auto const inside = open_ > 0;
        std::vector<Expression> pieces;
        std::string text;
        auto text_begin = at_;
        int brackets = 0; // opened in the text itself

        auto const end_text = [&] {
            if (!text.empty())
                pieces.push_back({ PlainText { std::make_shared<std::string const>(std::exchange(text, {})) }, span_from(text_begin) });
        };
        auto const add = [&](std::size_t length) {
            text_begin = text.empty() ? at_ : text_begin;
            text += source_.substr(at_, length);
            at_ += length;
        };
        while (at_ < source_.size()) {
            auto const character = source_[at_];
            auto const rest = source_.substr(at_);
            if (character == ']' && brackets == 0 && inside)
                break;
            if (character == '#') {
                end_text();
                pieces.push_back(embedded());
            } else if (is_blank(character)) {
                end_text();
                gap(pieces);
            } else if (rest.starts_with("//") && !text.ends_with(':')) {
                end_text();
                at_ = std::min(source_.find('\n', at_), source_.size());
            } else if (auto const end = label_end(source_, at_); end > at_) {
                end_text();
                auto const label = source_.substr(at_ + 1, end - at_ - 2);
                at_ = end;
                pieces.push_back(make(Label { name(label) }, end - label.size() - 2));
            } else if (character == '\\' && (rest.size() == 1 || is_blank(rest[1]))) {
                end_text();
                ++at_;
                pieces.push_back(make(LineBreak {}, at_ - 1));
            } else if (character == '\\') {
                ++at_;
                auto end = at_;
                next_character(source_, end);
                add(end - at_);
            } else {
                brackets += character == '[' ? 1 : character == ']' ? -1
                                                                    : 0;
                add(1);
            }
        }
        end_text();
        within_parentheses_ = outside;
        return make(Markup { std::move(pieces) }, begin);
    }

    // White space: a blank line ends the paragraph, anything else is one space.
    void gap(std::vector<Expression>& pieces)
    {
        auto const begin = at_;
        while (at_ < source_.size() && is_blank(source_[at_]))
            ++at_;
        if (std::ranges::count(source_.substr(begin, at_ - begin), '\n') > 1)
            pieces.push_back(make(ParagraphBreak {}, begin));
        else
            pieces.push_back(make(Space {}, begin));
    }

    // What follows a “#”.
    Expression embedded()
    {
        auto const open = open_;
        Token const mark { Token::Kind::Sign, source_.substr(at_, 1), at_ };
        ++at_;
        auto const first = peek();
        if (first.after_space || first.kind == Token::Kind::End)
            get_lost(mark, "After “#” must come a name, an instruction or a bracket.");

        auto const is_statement = first.kind == Token::Kind::Keyword;
        auto expression = is_statement ? keyword(Where::Markup) : postfix(primary());
        if (is_statement)
            expect_end_of_statement(expression);
        find_the_way(open);
        if (touches(';'))
            ++at_;
        return expression;
    }

    void expect_end_of_statement(Expression const& statement)
    {
        auto const ends_by_itself = std::holds_alternative<Let>(statement.kind) || std::holds_alternative<Set>(statement.kind)
            || std::holds_alternative<Show>(statement.kind) || std::holds_alternative<Import>(statement.kind);
        auto const& token = peek();
        if (ends_by_itself && token.kind != Token::Kind::End && !token.after_line_end && !token.is(";") && !token.is("]") && !token.is("}"))
            get_lost(token, "After this instruction its line must end, but “" + std::string(token.text) + "” follows.");
    }

    // Code

    enum class Where { Markup, // only one value with its calls belongs to it: `#context f(x) and more text`
        Code };

    Expression expression()
    {
        auto const begin = peek().begin;
        auto left = binary(1);
        constexpr std::pair<std::string_view, Operator> assigning[] = { { "=", Operator::Assign }, { "+=", Operator::Add }, { "-=", Operator::Subtract },
            { "*=", Operator::Multiply }, { "/=", Operator::Divide } };
        for (auto const& [sign, operation] : assigning)
            if (take(sign)) {
                Nesting const nesting(*this);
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
        if (found == std::end(ranks) || (found->operation == Operator::NotIn && !next_token(source_, token.end()).is("in")))
            return nullptr;
        return found;
    }

    // An operand, and all that follows it with operators of this rank and above.
    Expression binary(int lowest)
    {
        auto const begin = peek().begin;
        auto left = unary();
        while (auto const* rank = rank_of(peek())) {
            if (rank->rank < lowest)
                break;
            Chain chain { child(std::move(left)), {} };
            for (auto const* next = rank; next && next->rank == rank->rank; next = rank_of(peek())) {
                if (take().text == "not")
                    take();
                chain.links.push_back({ next->operation, child(binary(next->rank + 1)) });
            }
            left = make(std::move(chain), begin);
        }
        return left;
    }

    Expression unary()
    {
        auto const begin = peek().begin;
        if (take("-")) {
            Nesting const nesting(*this);
            return make(Unary { Operator::Subtract, child(unary()) }, begin);
        }
        if (take("+")) {
            Nesting const nesting(*this);
            return unary();
        }
        if (take("not")) {
            Nesting const nesting(*this);
            return make(Unary { Operator::Not, child(binary(comparing)) }, begin);
        }
        return postfix(primary());
    }

    // Calls and fields directly behind a value.
    Expression postfix(Expression value)
    {
        auto const begin = value.span.begin;
        auto const start = places_ == Places::Kept ? begin : at_;
        for (int length = 0; !lost_; ++length) {
            if (length == longest_chain)
                get_lost(peek(), "Too many calls follow one another here.");
            if (touches('(') || touches('[')) {
                value = make(Call { child(std::move(value)), arguments() }, start);
            } else if (touches('.') && name_end(source_, at_ + 1) > at_ + 1) {
                ++at_;
                auto const field = name(source_.substr(at_, name_end(source_, at_) - at_));
                at_ += field->size();
                value = make(Field { child(std::move(value)), field }, start);
            } else {
                break;
            }
        }
        return value;
    }

    Expression primary()
    {
        auto const token = peek();
        switch (token.kind) {
        case Token::Kind::Name:
            return variable();
        case Token::Kind::Keyword:
            return keyword(Where::Code);
        case Token::Kind::Number:
            return number();
        case Token::Kind::String:
            return make(String { string(take()) }, token.begin);
        case Token::Kind::Label:
            take();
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
        if (token.after_line_end || token.kind == Token::Kind::End)
            get_lost(last_, "A value is missing after “" + std::string(last_.text) + "”.");
        else
            get_lost(token, "A value is missing " + before(token) + ".");
        return {};
    }

    Expression variable()
    {
        auto const token = take();
        auto variable = name(token.text);
        if (peek().is("=>")) {
            at_ = token.begin;
            return closure({}, token.begin);
        }
        use(variable);
        return make(Variable { std::move(variable) }, token.begin);
    }

    // Each closure remembers the names that its body mentions.
    void use(Name const& name)
    {
        for (auto* uses : closures_)
            if (std::ranges::find(*uses, name) == uses->end())
                uses->push_back(name);
    }

    Expression number()
    {
        auto const token = take();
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
        complain(span(token.begin, token.end()), "“" + std::string(token.text) + "” has an unknown unit. Lengths are written like 5.5in, 10mm, 12pt or 1.5em.");
        return {};
    }

    Text string(Token const& token)
    {
        auto const closed = token.text.size() > 1 && token.text.ends_with('"');
        if (!closed)
            get_lost({ Token::Kind::String, token.text.substr(0, 1), token.begin }, "This text has no closing quotation mark.");
        auto const inner = token.text.substr(1, token.text.size() - (closed ? 2 : 1));
        if (inner.find('\\') == std::string_view::npos)
            return std::make_shared<std::string const>(inner);

        // What needs no backslash keeps it, as regex("\\d") expects. The cover sheet writes titles with “#” escaped.
        constexpr std::string_view escaped = "\"\\#ntr", meant = "\"\\#\n\t\r";
        std::string text;
        for (std::size_t i = 0; i < inner.size(); ++i) {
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
        auto const opening = take();
        auto body = markup();
        expect("]", opening);
        body.span = span_from(opening.begin);
        return body;
    }

    Expression block()
    {
        Nesting const nesting(*this);
        auto const opening = take();
        auto const open = open_;
        auto const outside = std::exchange(within_parentheses_, false);
        Block block;
        auto const ends = [&] { return peek().is("}") || peek().kind == Token::Kind::End || peek().text == "#"; }; // behind “#” markup goes on
        while (!ends()) {
            block.statements.push_back(expression());
            auto const& token = peek();
            if (!take(";") && !token.after_line_end && !ends())
                get_lost(token, "A new instruction needs a new line or “;” before “" + std::string(token.text) + "”.");
            auto const was_lost = lost_;
            find_the_way(open);
            lost_ = was_lost && !peek().is("}") && ends();
        }
        within_parentheses_ = outside;
        expect("}", opening);
        return make(std::move(block), opening.begin);
    }

    // One argument of a call, or one entry of an array or dictionary.
    Argument argument()
    {
        if (take(".."))
            return { {}, true, child(expression()) };
        auto value = expression();
        if (!peek().is(":"))
            return { {}, false, child(std::move(value)) };
        auto const colon = take();
        Name key;
        if (auto const* variable = std::get_if<Variable>(&value.kind))
            key = variable->name;
        else if (auto const* string = std::get_if<String>(&value.kind))
            key = string->text;
        else
            get_lost(colon, "Before this “:” must stand a name or a text in quotation marks.");
        return { std::move(key), false, child(expression()) };
    }

    // Reads up to the closing parenthesis.
    std::vector<Argument> list(Token const& opening, bool& has_comma)
    {
        Nesting const nesting(*this);
        auto const outside = std::exchange(within_parentheses_, true);
        std::vector<Argument> items;
        while (!lost_ && !peek().is(")") && peek().kind != Token::Kind::End) {
            items.push_back(argument());
            if (!take(","))
                break;
            has_comma = true;
        }
        expect(")", opening);
        within_parentheses_ = outside;
        return items;
    }

    std::vector<Argument> arguments()
    {
        std::vector<Argument> arguments;
        if (touches('(')) {
            auto const opening = take();
            bool has_comma = false;
            arguments = list(opening, has_comma);
        }
        while (touches('['))
            arguments.push_back({ {}, false, child(content()) });
        return arguments;
    }

    Expression group()
    {
        auto const opening = take();
        if (take(":")) {
            expect(")", opening);
            return make(Dictionary {}, opening.begin);
        }
        bool has_comma = false;
        auto items = list(opening, has_comma);
        auto const named = std::ranges::count_if(items, [](Argument const& item) { return item.name != nullptr; });
        auto const spread = std::ranges::count_if(items, &Argument::spread);
        if (named > 0 && named + spread < std::ssize(items))
            get_lost(opening, "In these parentheses some values have names and some have none.");
        if (named > 0)
            return make(Dictionary { std::move(items) }, opening.begin);
        if (items.size() == 1 && !has_comma && spread == 0)
            return std::move(*items[0].value);
        return make(Array { std::move(items) }, opening.begin);
    }

    // Whether these parentheses are parameters: “(a, b: 1, ..rest) =>”.
    bool closure_follows()
    {
        auto const first = next_token(source_, peek().end());
        auto const second = next_token(source_, first.end());
        auto const looks_so = first.is(")") || first.is("..") || (first.kind == Token::Kind::Name && (second.is(")") || second.is(",") || second.is(":")));
        if (!looks_so)
            return false;
        auto token = first;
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
        if (peek().kind == Token::Kind::Name)
            return name(take().text);
        get_lost(peek(), std::string(what) + " needs a name " + before(peek()) + ".");
        return name("_");
    }

    std::vector<Parameter> parameters()
    {
        auto const opening = take();
        auto const outside = std::exchange(within_parentheses_, true);
        std::vector<Parameter> parameters;
        while (!lost_ && !peek().is(")")) {
            Parameter parameter;
            parameter.sink = take("..");
            parameter.name = expect_name("A parameter");
            if (take(":"))
                parameter.usual = child(expression());
            parameters.push_back(std::move(parameter));
            if (!take(","))
                break;
        }
        expect(")", opening);
        within_parentheses_ = outside;
        return parameters;
    }

    // Reads code that runs later, and what it will need.
    template <typename Read> std::shared_ptr<Closure const> closure_of(Closure closure, Read read_body)
    {
        closure.identity = { source_hash_, ++closure_count_ };
        closures_.push_back(&closure.uses);
        closure.body = child(read_body());
        closures_.pop_back();
        std::erase_if(closure.uses, [&](Name const& used) { return std::ranges::find(closure.parameters, used, &Parameter::name) != closure.parameters.end(); });
        return std::make_shared<Closure const>(std::move(closure));
    }

    // “it => …” or “(a, b) => …”, and “f(a, b) = …” behind `let`.
    Expression closure(Name name, std::size_t begin)
    {
        Nesting const nesting(*this);
        Closure closure { .name = std::move(name) };
        if (peek().is("("))
            closure.parameters = parameters();
        else
            closure.parameters.push_back({ .name = expect_name("A function") });
        expect(closure.name ? "=" : "=>");
        return make(Function { closure_of(std::move(closure), [this] { return expression(); }) }, begin);
    }

    // Instructions, and the values that are words

    Expression keyword(Where where)
    {
        Nesting const nesting(*this);
        auto const word = take();
        auto const begin = word.begin;
        if (word.is("none"))
            return make(None {}, begin);
        if (word.is("auto"))
            return make(Auto {}, begin);
        if (word.is("true") || word.is("false"))
            return make(word.is("true"), begin);
        if (word.is("context"))
            return make(Context { closure_of({}, [&] { return where == Where::Code ? expression() : postfix(primary()); }) }, begin);
        if (word.is("let"))
            return let(begin);
        if (word.is("set"))
            return set(begin);
        if (word.is("show"))
            return show(begin);
        if (word.is("if"))
            return if_otherwise(begin);
        if (word.is("for")) {
            auto names = pattern();
            expect("in");
            auto items = child(expression());
            return make(For { std::move(names), std::move(items), child(body()) }, begin);
        }
        if (word.is("while")) {
            auto condition = child(expression());
            return make(While { std::move(condition), child(body()) }, begin);
        }
        if (word.is("break"))
            return make(Break {}, begin);
        if (word.is("continue"))
            return make(Continue {}, begin);
        if (word.is("return")) {
            auto const& next = peek();
            auto const alone = next.kind == Token::Kind::End || next.after_line_end || next.is("}") || next.is("]") || next.is(";");
            return make(Return { alone ? Child() : child(expression()) }, begin);
        }
        if (word.is("import"))
            return import(begin);
        get_lost(word, "“" + std::string(word.text) + "” can't stand here.");
        return {};
    }

    // The code or content that belongs to `if`, `for` and `while`.
    Expression body()
    {
        if (peek().is("{"))
            return block();
        if (peek().is("["))
            return content();
        get_lost(peek(), "“{” or “[” is missing " + before(peek()) + ".");
        return {};
    }

    Expression if_otherwise(std::size_t begin)
    {
        auto condition = child(expression());
        auto then = child(body());
        Child otherwise;
        if (take("else"))
            otherwise = child(peek().is("if") ? keyword(Where::Code) : body());
        return make(If { std::move(condition), std::move(then), std::move(otherwise) }, begin);
    }

    Pattern pattern()
    {
        if (!take("("))
            return { { expect_name("This") }, false };
        Pattern pattern { {}, true };
        do
            pattern.names.push_back(expect_name("This"));
        while (take(",") && !peek().is(")"));
        expect(")");
        return pattern;
    }

    Expression let(std::size_t begin)
    {
        auto names = pattern();
        if (!names.apart && touches('(')) {
            auto function = child(closure(names.names[0], begin));
            return make(Let { std::move(names), std::move(function) }, begin);
        }
        return make(Let { std::move(names), take("=") ? child(expression()) : Child() }, begin);
    }

    Expression set(std::size_t begin)
    {
        auto const start = peek().begin;
        auto element = make(Variable { expect_name("“set”") }, start);
        while (touches('.')) {
            take();
            element = make(Field { child(std::move(element)), expect_name("“set”") }, start);
        }
        if (!touches('('))
            get_lost(peek(), "“(” is missing " + before(peek()) + ".");
        auto settings = arguments();
        return make(Set { child(std::move(element)), std::move(settings) }, begin);
    }

    Expression show(std::size_t begin)
    {
        auto selector = peek().is(":") ? Child() : child(expression());
        expect(":");
        return make(Show { std::move(selector), child(expression()) }, begin);
    }

    Expression import(std::size_t begin)
    {
        auto path = child(binary(1));
        expect(":");
        std::vector<Name> names;
        do
            names.push_back(expect_name("“import”"));
        while (take(","));
        return make(Import { std::move(path), std::move(names) }, begin);
    }

    std::string_view source_;
    Places places_;
    std::size_t at_ = 0; // behind the last token
    Token last_;

    std::optional<Token> token_; // the next one, once somebody has looked at it
    std::size_t token_at_ = 0; // where the search for it began

    std::vector<Diagnostic> faults_;
    bool lost_ = false, gave_up_ = false; // the latter for good
    int open_ = 0; // brackets that wait for their closing
    int depth_ = 0;
    bool within_parentheses_ = false;

    std::unordered_map<std::string_view, Name> names_;
    std::vector<std::vector<Name>*> closures_; // the names that each closure around this place uses
    std::uint64_t source_hash_, closure_count_ = 0;
};

}

std::expected<Expression, std::vector<Diagnostic>> read(std::string_view source, Places places) { return Parser(source, places).read(); }

}
