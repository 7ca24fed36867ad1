#pragma once

// Elements, their types, states, properties and messages have names in texts and in code, and are numbers everywhere
// else. Names are the same in capital and in small letters:
//
//     constexpr uint32_t Ghosted = UIName("ghosted");
//
// Who looks for an element hands on the name itself, so that the log can tell its word when there is no such element.

#include <cstdint>
#include <string_view>

#include "core/PString.h"
#include "core/StringHash.h"

class UIName {
public:
    // The word has to last as long as the name.
    constexpr explicit UIName(const char* name) : word(name), number(NumberOf(name)) {}
    constexpr explicit UIName(std::string_view name) : number(NumberOf(name)) {}
    constexpr explicit UIName(uint32_t known) : number(known) {}

    constexpr operator uint32_t() const { return number; }
    // The word in quotes; the number where nothing else is known.
    PString ForLog() const {
        PString text;
        word ? text.Format("\"%s\"", PString(word)) : text.Format("%08x", number);
        return text;
    }

private:
    static constexpr uint32_t NumberOf(std::string_view name) {
        return HashName(name, [](char each) { return each >= 'A' && each <= 'Z' ? each - 'A' + 'a' : each; });
    }

    const char* word = nullptr;
    uint32_t number;
};
