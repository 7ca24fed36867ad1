/*
 * Reads the record of the language and keeps the one current object, together with the overrides
 * for gore, at file scope. LoadStringTableInfo has to succeed before CurrentStringTableInfo
 * answers anything but null; the overrides work without it and outlast an unload.
 */
#include "client/data/text/StringTableInfo.h"

#include <algorithm>

#include "client/data/Database.h"
#include "core/ids/Maps.h"
#include "core/ids/StringTables.h"

static const DataClass stringTableInfo(StringTableInfo::Type, NewDataObject<StringTableInfo>);

namespace {

RefHandle<StringTableInfo> current;
uint32_t goreAmountOverride = 0;
uint32_t goreHueOverride = 0;

}  // namespace

bool StringTableInfo::Serialize(PackCursor& cursor) {
    const auto packTexts = [&cursor](std::initializer_list<wpstring*> texts) {
        // Stops at the first text that fails, so nothing behind it is read from a wrong place.
        return std::ranges::all_of(texts, [&cursor](wpstring* each) { return PackWideString(cursor, *each); });
    };
    if (!PackUInt32(cursor, firstWord) || !PackUInt16(cursor, radix) || !PackUInt16(cursor, minimumDigits) ||
        !PackUInt32(cursor, zeroPadding) || !PackUInt16(cursor, groupSize)) {
        return false;
    }
    cursor.Align();
    return packTexts({&digits, &decimalSeparator, &groupSeparator, &negativePattern}) &&
           PackRaw(cursor, singularFlags) &&
           packTexts({&itemLetters[0], &itemLetters[1], &itemLetters[2], &masculineLetters, &feminineLetters}) &&
           PackRaw(cursor, settings) && PackWideString(cursor, text) && PackUInt32(cursor, lastWord);
}

bool StringTableInfo::IsSingular(int32_t count) const {
    // The order is that of the flags in the record: 0 gives 0, 7 gives 3, and -5 gives 4.
    const int kind = count == 0 ? 0 : count == 1 ? 1 : count == -1 ? 2 : count > 1 ? 3 : 4;
    return singularFlags[kind] != 0;
}

uint32_t StringTableInfo::GetDefaultGoreAmount() const {
    return goreAmountOverride ? goreAmountOverride : settings[0];
}

uint32_t StringTableInfo::GetDefaultGoreHue() const {
    return goreHueOverride ? goreHueOverride : settings[1];
}

bool LoadStringTableInfo() {
    current = FetchData<StringTableInfo>(MapDataID(string_table::Language, id_map::StringTables));
    return static_cast<bool>(current);
}

void UnloadStringTableInfo() {
    current.Release();
}

const StringTableInfo* CurrentStringTableInfo() {
    // The pointer does not share ownership. Ask again after a load or an unload instead of keeping
    // it.
    return current.Get();
}

void SetGoreAmountOverride(uint32_t amount) {
    goreAmountOverride = amount;
}

void SetGoreHueOverride(uint32_t hue) {
    goreHueOverride = hue;
}
