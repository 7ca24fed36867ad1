#pragma once

// How characters may be called, and what their races are called.

#include "client/data/names/TabooTable.h"
#include "client/data/text/StringInfo.h"

// Languages have their numbers (core/ids/Languages.h). English letters, the apostrophe, the hyphen and the blank are
// good in all; one that is not known has no others.
bool IsNameCharacterAllowed(char16_t c, uint32_t language);
// The letters from which syllables are put together while one types.
bool IsNameJamoAllowed(char16_t c, uint32_t language);

class NameCharacters : public CharacterClass {
public:
    explicit NameCharacters(uint32_t ofLanguage) : language(ofLanguage) {}
    // Of the language that the game runs in; English until that is told.
    static NameCharacters OfPlayer();
    static void SetPlayerLanguage(uint32_t language);

    bool IsAllowed(char16_t c) const override { return IsNameCharacterAllowed(c, language); }
    // Also while a syllable is not complete.
    bool IsTyped(char16_t c) const { return IsAllowed(c) || IsNameJamoAllowed(c, language); }

private:
    const uint32_t language;
};

// Empty when there is no such race, or the sex is 0.
StringInfo RaceAndSexStringId(uint32_t race, uint32_t sex);
