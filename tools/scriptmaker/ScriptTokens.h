#pragma once

// A line of script text, taken apart. Words hold letters, digits and "_.$+-"; texts stand in double quotes, with \n,
// \t, \r, \", \\ and \uNNNN; any other character is a token by itself. A semicolon begins a comment.

#include <string>
#include <string_view>
#include <vector>

struct ScriptToken {
    enum class Kind { Word, Text, Sign };
    Kind kind;
    std::string text;      // 8-bit texts take the low byte of each unit
    std::u16string units;  // of a text

    bool Is(std::string_view word) const { return kind != Kind::Text && text == word; }
};

// False when a text has no end.
[[nodiscard]] bool ReadTokens(std::string_view line, std::vector<ScriptToken>& tokens);

// A text as ReadTokens reads it back, with its quotes.
std::string QuotedText(std::u16string_view text);
std::string QuotedText(std::string_view text);
