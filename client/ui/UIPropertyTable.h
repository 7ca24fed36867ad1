#pragma once

// An element's properties: a few named values of several kinds. One name may stand for values of different kinds.

#include <bit>
#include <cstdint>
#include <vector>

#include "core/PString.h"

class UIPropertyTable {
public:
    enum class Kind : uint8_t { Id = 1, Int, Float, Bool, Text, Token, DataId, Int64, WideText };
    struct Entry {
        uint32_t name;
        Kind kind;
        uint64_t value;  // of texts, the place among them
    };

    // Null when it is absent.
    const uint64_t* Find(Kind kind, uint32_t name) const {
        for (const Entry& each : entries) {
            if (each.name == name && each.kind == kind) return &each.value;
        }
        return nullptr;
    }
    const PString* FindText(uint32_t name) const {
        const uint64_t* const place = Find(Kind::Text, name);
        return place ? &texts[*place] : nullptr;
    }
    const wpstring* FindWideText(uint32_t name) const {
        const uint64_t* const place = Find(Kind::WideText, name);
        return place ? &wideTexts[*place] : nullptr;
    }

    // All answer whether this changed anything; a new name always does.
    bool Set(Kind kind, uint32_t name, uint64_t value);
    bool SetText(uint32_t name, const PString& text) { return SetIn(texts, Kind::Text, name, text); }
    bool SetWideText(uint32_t name, const wpstring& text) { return SetIn(wideTexts, Kind::WideText, name, text); }

    auto begin() const { return entries.begin(); }
    auto end() const { return entries.end(); }

private:
    template <class T>
    bool SetIn(std::vector<T>& all, Kind kind, uint32_t name, const T& text);

    std::vector<Entry> entries;
    std::vector<PString> texts;
    std::vector<wpstring> wideTexts;
};
