#pragma once

// What players may not call themselves or their things: lists of patterns, each under a number. In a pattern "*" stands
// for any characters; all others stand for themselves, in lower case.

#include "client/data/DataObject.h"
#include "core/HashTable.h"

// Which characters the player's language has for names.
class CharacterClass {
public:
    virtual ~CharacterClass() = default;
    virtual bool IsAllowed(char16_t c) const = 0;
};

// Scripts know these numbers. Failed is for who asks without a table.
enum class TabooResult : uint32_t { Fine = 0, Refused = 200, Failed = 201 };

class TabooTable : public DataObject {
public:
    static constexpr uint32_t Type = data_type::TabooTable;

    // What of a text is looked at.
    enum class Part : uint32_t { Everything = 1, Letters = 2, AllButSpaces = 3 };
    using Patterns = List<wpstring>;

    // The game's own; null when it is missing.
    static RefHandle<TabooTable> Fetch();

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override { return DataObject::Serialize(cursor) && lists.Serialize(cursor); }
    void Reset() override { lists.Clear(); }

    // Refused when a pattern of the list fits, which is told; a list that is not there refuses nothing.
    TabooResult FindTabooWord(const wpstring& text, uint32_t list, Part part, wpstring& pattern) const;
    // An empty text is refused, and so is one with a character that is not allowed; a lenient check minds only the
    // marks of texts and addresses: % @ [ ]
    static TabooResult CheckCharacters(const wpstring& text, bool isLenient, const CharacterClass& allowed);
    // The name as it is written: single blanks, and a capital at the beginning of each word. True when that differs.
    static bool NormalizeName(const wpstring& text, wpstring& out);

    PackableHashTable<uint32_t, Patterns> lists{32};
};
