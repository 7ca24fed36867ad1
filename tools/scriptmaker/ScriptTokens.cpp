/*
 * Takes a line of script text apart into tokens, and writes texts in the quoted form that it
 * reads. ReadTokens widens the UTF-8 line to 16-bit units and walks through them with one index,
 * which ReadEscape moves on when it takes more than one character. Escapes serves both directions,
 * so that what QuotedText writes comes back from ReadTokens as the same units.
 */
#include "tools/scriptmaker/ScriptTokens.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "platform/CodePage.h"
#include "platform/Format.h"

namespace {

constexpr std::pair<char, char> Escapes[] = {{'n', '\n'}, {'t', '\t'}, {'r', '\r'}, {'"', '"'}, {'\\', '\\'}};
constexpr std::string_view WordSigns = "_.$+-";

// The test against 128 has to come before isalnum, which takes no negative char. So a letter like
// é outside of quotes becomes a Sign.
bool IsWordPart(char16_t unit) {
    const char c = static_cast<char>(unit);
    return unit < 128 && (std::isalnum(c) || WordSigns.find(c) != std::string_view::npos);
}

// What stands behind a backslash at `at`, which moves to its last character.
char16_t ReadEscape(std::u16string_view line, size_t& at) {
    // A u with fewer than four characters behind it stands for itself, like a letter that Escapes
    // lacks.
    if (line[at] == 'u' && at + 4 < line.size()) {
        uint32_t unit = 0;
        platform::Scan(std::u16string(line.substr(at + 1, 4)).c_str(), u"%x", &unit);
        at += 4;
        return static_cast<char16_t>(unit);
    }
    for (const auto& [letter, meaning] : Escapes) {
        if (line[at] == static_cast<char16_t>(letter)) return static_cast<char16_t>(meaning);
    }
    return line[at];
}

// `text` keeps the low byte of each unit: 0x20AC becomes 0xAC there, and stays whole in `units`.
ScriptToken MakeToken(ScriptToken::Kind kind, std::u16string units) {
    std::string text(units.size(), 0);
    std::transform(units.begin(), units.end(), text.begin(), [](char16_t unit) { return static_cast<char>(unit); });
    return {kind, std::move(text), std::move(units)};
}

}  // namespace

bool ReadTokens(std::string_view lineText, std::vector<ScriptToken>& tokens) {
    const std::u16string line = platform::FromUtf8(lineText);
    tokens.clear();
    // A semicolon is looked for only where a token may begin, so one within quotes belongs to the
    // text.
    for (size_t at = 0; at < line.size() && line[at] != ';';) {
        const size_t start = at;
        if (line[at] == ' ' || line[at] == '\t' || line[at] == '\r') {
            at++;
        } else if (line[at] == '"') {
            std::u16string text;
            for (at++; at < line.size() && line[at] != '"'; at++) {
                const bool isEscape = line[at] == '\\' && at + 1 < line.size();
                text += isEscape ? ReadEscape(line, ++at) : line[at];
            }
            // `at` stands on the closing quote, which is stepped over, or at the end of the line
            // if there was none.
            if (at++ >= line.size()) return false;
            tokens.push_back(MakeToken(ScriptToken::Kind::Text, std::move(text)));
        } else if (IsWordPart(line[at])) {
            while (at < line.size() && IsWordPart(line[at]))
                at++;
            tokens.push_back(MakeToken(ScriptToken::Kind::Word, line.substr(start, at - start)));
        } else {
            tokens.push_back(MakeToken(ScriptToken::Kind::Sign, line.substr(at++, 1)));
        }
    }
    return true;
}

std::string QuotedText(std::u16string_view text) {
    std::string quoted = "\"";
    for (const char16_t unit : text) {
        const auto* const escape = std::find_if(std::begin(Escapes), std::end(Escapes), [unit](const auto& each) {
            return static_cast<char16_t>(each.second) == unit;
        });
        if (escape != std::end(Escapes)) {
            quoted += {'\\', escape->first};
        } else if (unit >= ' ' && unit < 127) {
            quoted += static_cast<char>(unit);
        } else {
            quoted += platform::Format("\\u%04X", unit);
        }
    }
    return quoted + '"';
}

std::string QuotedText(std::string_view text) {
    std::u16string units(text.size(), 0);
    std::transform(text.begin(), text.end(), units.begin(), [](char c) { return static_cast<unsigned char>(c); });
    return QuotedText(units);
}
