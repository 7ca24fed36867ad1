#pragma once

// The language of the installed texts: how it writes numbers, which counts take the singular, and the letters by which
// its words agree.
//
// One such object is current. Until it is loaded, numbers cannot be written at all, and 1 is the only singular count.

#include "client/data/DataObject.h"

class StringTableInfo : public DataObject {
public:
    static constexpr uint32_t Type = data_type::StringTableInfo;

    uint32_t GetType() const override { return Type; }
    // The record has no header.
    bool Serialize(PackCursor& cursor) override;

    bool IsSingular(int32_t count) const;
    uint32_t GetDefaultGoreAmount() const;
    uint32_t GetDefaultGoreHue() const;

    int16_t radix = 0;
    int16_t minimumDigits = 0;  // counts where numbers are padded
    int32_t zeroPadding = 0;
    uint16_t groupSize = 0;
    wpstring digits;  // the character of each digit, from 0 on
    wpstring decimalSeparator;
    wpstring groupSeparator;
    wpstring negativePattern;  // "%s" is where the digits go

    uint32_t singularFlags[5] = {};  // for 0, 1, -1, more than 1, less than -1
    wpstring itemLetters[3];         // which letters the tag of an item takes from its prefix, its name and its suffix
    wpstring masculineLetters;       // what "M" stands for in a tag
    wpstring feminineLetters;        // and "F"

    // Gore amount and hue. The rest says how the window of an input method looks, which is the desktop's own.
    uint32_t settings[20] = {};

private:
    // Kept, but of no use to the client.
    uint32_t firstWord = 0;
    wpstring text;
    uint32_t lastWord = 0;
};

// The object that the data name for the language. False when there is none.
bool LoadStringTableInfo();
void UnloadStringTableInfo();
// Null while nothing is loaded.
const StringTableInfo* CurrentStringTableInfo();

// Come before the language's defaults; 0 is no override.
void SetGoreAmountOverride(uint32_t amount);
void SetGoreHueOverride(uint32_t hue);
