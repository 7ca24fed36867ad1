#pragma once

// The text of a string-table entry, read once and rendered often.
//
// An entry is a row of pieces, and behind each of the first ones stands the value of a variable. Its text may hold
// these marks:
//
//     #2:VALUE            the value has number 2; one with a negative number steers choices but is not shown
//     ^VALUE              with a capital letter
//     {sword|swords[p]}   a choice: the option whose tag fits the flags of a value best, the later of equals; one
//                         without a tag when no other fits. "!" before a letter wants the flag to be missing.
//     #2:{a|b[p]}         steered by the value with that number; without a number, by the one value that has none
//     {{item}}            the text ends in a tag, made of the flags of the values in the roles PRE, NAME and POST
//     {{keepspaces}}      blanks stay as they are; otherwise none begin the text and none follow one another
//
// A value's flags are the letters of its tag, "sword [n]"; a whole number has "1" where the language calls it singular,
// and "+" when it is not negative. Tags and escapes are those of StringTableMetaLanguage.h.
//
// Values are never read as part of the language, so whatever a player calls himself, the sentence around it stands.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/PString.h"

class StringTablePattern {
public:
    // What is wrong, and where: in the entry's text, in which a value counts as one character.
    struct MetaErrorReport {
        const char* message = nullptr;
        uint32_t position = 0;
    };

    // `names` are those of the variables, as far as they are known; they tell the roles.
    StringTablePattern(std::span<const wpstring> pieces, uint32_t valueCount, std::span<const wpstring> names);
    StringTablePattern(const StringTablePattern&) = delete;
    StringTablePattern& operator=(const StringTablePattern&) = delete;

    // Why no values can make a text of it; no message when they can.
    const MetaErrorReport& GetError() const { return error; }

    // One value for each variable. On failure `out` is as it was.
    [[nodiscard]] MetaErrorReport Render(std::span<const std::u16string_view> values, wpstring& out) const;

private:
    class Reader;

    static constexpr uint32_t None = UINT32_MAX;
    enum Role : uint8_t { Prefix, Name, Suffix };

    struct Option {
        std::u16string_view text;
        std::u16string_view tag;
    };
    struct MetaNode {
        enum class Kind : uint8_t { Text, Value, Choice };

        Kind kind;
        uint32_t position;  // of its last character
        std::u16string_view text = {};
        int32_t number = 0;     // the label's
        uint32_t value = None;  // what is shown, or steers the choice
        bool isCapitalized = false;
        std::vector<Option> options = {};
    };
    struct Value;

    void FindRoles(std::span<const wpstring> names);
    void LinkChoices();
    const char* ReadValue(std::u16string_view whole, uint32_t index, Value& value) const;
    static std::u16string_view ChooseOption(std::span<const Option> options, std::u16string_view flags);
    std::u16string ItemTag(std::span<const Value> values) const;
    MetaErrorReport Build(std::span<const std::u16string_view> values, wpstring& out) const;
    char16_t* Write(std::span<const Value> values, char16_t* end) const;

    std::u16string texts;  // what the nodes' texts are pieces of
    std::vector<MetaNode> nodes;
    uint32_t roles[3] = {None, None, None};  // of the variables
    bool isItem = false;
    bool keepsSpaces = false;
    bool isConstant = true;
    wpstring constantText;
    MetaErrorReport error;
};
