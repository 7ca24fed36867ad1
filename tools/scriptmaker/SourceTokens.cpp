/*
 * Turns the text of a program into tokens with their places, and holds the parts of SourceReader
 * that check names and find the way on after a fault. ReadSource runs a Lexer once over the text:
 * SkipBlanks moves to the next token and counts lines, and ReadToken cuts that token out. Faults
 * go to the caller's SourceErrors and do not stop the reading, so one run can tell several. A
 * reader then walks over the finished list, whose End token keeps it from running beyond.
 */
#include "tools/scriptmaker/SourceTokens.h"

#include <algorithm>
#include <cctype>
#include <memory>
#include <set>
#include <utility>

namespace {

// Longer ones first.
constexpr std::string_view Signs[] = {"<<=", ">>=", "==", "!=", "<=", ">=", "&&", "||", "<<", ">>",
                                      "++",  "--",  "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^="};

// The lexer makes plain Names of these too; only TakeName tells them apart.
constexpr std::string_view Keywords[] = {"as",   "break",   "case",  "class",  "const", "continue", "default",
                                         "do",   "else",    "false", "for",    "if",    "import",   "is",
                                         "new",  "null",    "ref",   "return", "super", "switch",   "this",
                                         "true", "typedef", "void",  "while"};

bool IsNamePart(char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_';
}

// The names of files outlive the compiler's work, since every token refers to one.
const std::string* KeepName(const std::string& name) {
    static std::set<std::string> names;
    // A set does not move its entries when others join, so the pointer stays good, and a name that
    // comes again gets the same one.
    return &*names.insert(name).first;
}

class Lexer {
public:
    Lexer(std::string_view source, const std::string& fileName, SourceErrors& gathered)
        : errors(gathered), text(source), place{KeepName(fileName), 1} {}

    std::vector<SourceToken> Read() {
        constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";
        if (Follows(ByteOrderMark)) at = ByteOrderMark.size();
        while (SkipBlanks())
            ReadToken();
        // The text of the End is worded for messages: Expect puts it behind "is expected, not".
        tokens.push_back({SourceToken::Kind::End, "the end of the file", place});
        // This empties the lexer, so Read works once for each of them.
        return std::move(tokens);
    }

private:
    using Kind = SourceToken::Kind;

    // substr throws when it starts beyond the end, so `at` may be at most the size of the text
    // here.
    bool Follows(std::string_view sign) const { return text.substr(at).starts_with(sign); }

    // False at the end.
    bool SkipBlanks() {
        while (at < text.size()) {
            if (Follows("//")) {
                // Stops in front of the line break, which is then counted as a blank below.
                at = std::min(text.find('\n', at), text.size());
            } else if (Follows("/*")) {
                const size_t end = text.find("*/", at + 2);
                if (end == std::string_view::npos) errors.Add(place, "a comment without its end");
                // Without an end, `end` is npos, the minimum is size - 2, and `behind` becomes the
                // size of the text. The two characters of the opening keep size - 2 from wrapping
                // around.
                const size_t behind = std::min(end, text.size() - 2) + 2;
                // Counted after the fault is told, so that the message names the line where the
                // comment begins.
                place.line += static_cast<uint32_t>(std::count(text.begin() + static_cast<ptrdiff_t>(at),
                                                               text.begin() + static_cast<ptrdiff_t>(behind), '\n'));
                at = behind;
            } else if (std::isspace(static_cast<unsigned char>(text[at]))) {
                if (text[at++] == '\n') place.line++;
            } else {
                return true;
            }
        }
        return false;
    }

    void ReadToken() {
        const size_t start = at;
        Kind kind = Kind::Sign;
        if (text[at] == '"') {
            kind = Kind::Text;
            // A backslash takes the next character along, so \" does not close the text. If it is
            // the last character of all, `at` ends one beyond the size, which is set right below.
            for (at++; at < text.size() && text[at] != '"' && text[at] != '\n'; at++)
                at += text[at] == '\\';
            if (at >= text.size() || text[at] != '"') {
                errors.Add(place, "a text without its end");
                at = std::min(at, text.size());
                return;
            }
            at++;
        } else if (std::isdigit(static_cast<unsigned char>(text[at]))) {
            kind = Kind::Number;
            while (at < text.size() && (IsNamePart(text[at]) || text[at] == '.'))
                at++;
        } else if (IsNamePart(text[at])) {
            kind = Kind::Name;
            while (at < text.size() && IsNamePart(text[at]))
                at++;
        } else {
            // The first match wins: `<<=` is tried before `<<`, and so stays one token. What is
            // not in the list is a sign of one character.
            const auto* const sign =
                std::ranges::find_if(Signs, [this](std::string_view each) { return Follows(each); });
            at += sign == std::end(Signs) ? 1 : sign->size();
            while (at < text.size() && (text[at] & 0xC0) == 0x80)  // the rest of a letter that no name has
                at++;
        }
        tokens.push_back({kind, std::string(text.substr(start, at - start)), place});
    }

    SourceErrors& errors;
    const std::string_view text;
    SourcePlace place;
    size_t at = 0;
    std::vector<SourceToken> tokens;
};

}  // namespace

std::vector<SourceToken> ReadSource(std::string_view text, const std::string& fileName, SourceErrors& errors) {
    return Lexer(text, fileName, errors).Read();
}

// A word that does not fit is left where it is; only the expected one is taken.
void SourceReader::Expect(std::string_view word) {
    if (!Accept(word)) Fail("\"" + std::string(word) + "\" is expected, not " + Peek().text);
}

// Takes the token even after a fault, unless it is the End, so the caller gets a token whose text
// may be no usable name.
const SourceToken& SourceReader::TakeName(const char* whatFor) {
    const SourceToken& token = Peek();
    if (token.kind != SourceToken::Kind::Name) {
        Fail(std::string(whatFor) + " needs a name, not " + token.text);
    } else if (std::ranges::find(Keywords, token.text) != std::end(Keywords)) {
        Fail(std::string(whatFor) + " cannot be called " + token.text + ", a word of the language");
    }
    return Take();
}

void SourceReader::SkipBlock() {
    int depth = 0;
    // The first token is taken before the depth is tested. `{ a { } }` goes through 1, 2 and 1 to
    // 0, and brackets within a Text do not count, since Is refuses those.
    do {
        if (Peek().kind == SourceToken::Kind::End) return Fail("a block without its end");
        const SourceToken& token = Take();
        depth += token.Is("{") - token.Is("}");
    } while (depth > 0);
}

void SourceReader::SkipStatement() {
    // From here on faults are told again, as the next statement is a new one.
    hasFailed = false;
    int depth = 0;
    // The block of a `do` is not its end: `do { } while (a);` goes on to the semicolon. The
    // exchange below allows that for one block only.
    bool isLoop = Peek().Is("do");
    // A closing bracket is left for the caller. One who calls this in a loop has to take it, or
    // nothing moves on.
    while (Peek().kind != SourceToken::Kind::End && !Peek().Is("}")) {
        if (depth <= 0 && Peek().Is("{")) {
            SkipBlock();
            if (!std::exchange(isLoop, false) && !Peek().Is("else")) return;
            continue;
        }
        const SourceToken& token = Take();
        depth += token.Is("(") - token.Is(")");
        // Semicolons within `for (a; b; c)` stand at depth 1 and end nothing. In `if (a) b; else
        // c;` the first one is followed by `else`, so the second ends the statement. A surplus `)`
        // makes the depth negative, which counts like 0.
        if (depth <= 0 && token.Is(";") && !Peek().Is("else")) return;
    }
}
