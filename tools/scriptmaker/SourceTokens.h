#pragma once

// A text of the script language, taken apart, and a reader that walks through it and gathers what is wrong.

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct SourcePlace {
    const std::string* file = nullptr;
    uint32_t line = 0;
};

struct SourceToken {
    enum class Kind : uint8_t { Name, Number, Text, Sign, End };
    Kind kind = Kind::End;
    std::string text;  // of a Text the quotes too, and escapes as they were written
    SourcePlace place;

    // Never a Text, whatever stands in it.
    bool Is(std::string_view word) const { return kind != Kind::Text && text == word; }
};

class SourceErrors {
public:
    void Add(const SourcePlace& place, const std::string& message) {
        messages.push_back(*place.file + ":" + std::to_string(place.line) + ": " + message);
    }
    const std::vector<std::string>& Messages() const { return messages; }

private:
    std::vector<std::string> messages;
};

// The last token is an End.
std::vector<SourceToken> ReadSource(std::string_view text, const std::string& fileName, SourceErrors& errors);

class SourceReader {
public:
    SourceReader(const std::vector<SourceToken>& source, size_t start, SourceErrors& gathered)
        : errors(gathered), tokens(source), next(start) {}

    // Within one statement the first fault is told, and no other that may follow from it.
    void Fail(const std::string& message) { Fail(Peek(), message); }
    void Fail(const SourceToken& token, const std::string& message) {
        if (!hasFailed) errors.Add(token.place, message);
        hasFailed = true;
    }

protected:
    const SourceToken& Peek(size_t ahead = 0) const { return tokens[std::min(next + ahead, tokens.size() - 1)]; }
    const SourceToken& Take() {
        const SourceToken& token = Peek();
        if (token.kind != SourceToken::Kind::End) next++;
        return token;
    }
    bool Accept(std::string_view word) {
        const bool isHere = Peek().Is(word);
        if (isHere) Take();
        return isHere;
    }
    void Expect(std::string_view word);
    // A name of the script's own.
    const SourceToken& TakeName(const char* whatFor);
    size_t Position() const { return next; }
    void GoTo(size_t position) { next = position; }
    // From an opening bracket to behind the one that closes it.
    void SkipBlock();
    // After a fault: to behind the end of the statement at hand, or in front of the end of its block.
    void SkipStatement();

    SourceErrors& errors;
    bool hasFailed = false;

private:
    const std::vector<SourceToken>& tokens;
    size_t next;
};
