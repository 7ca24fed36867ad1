/*
 * Answers which lights reach an indoor cell and which of the cell's indices each one lights, and
 * packs all of this. A caller asks LightCountOfCell for the count, gives LightOfCell a number
 * below it, and takes the index it returns to IndexListOfLight. Packing goes down from LightInfo
 * through LightEntry to CellIndexList, whose lists are shortened by Encode and restored by Decode.
 */
#include "client/scene/land/LightInfo.h"

#include <algorithm>

#include "core/PackFields.h"

static const DataClass lightInfo(LightInfo::Type, NewDataObject<LightInfo>);

namespace {

constexpr uint16_t RunMark = 0x8000;
constexpr uint16_t IndexEnd = 0x7FFF;  // also the most that a list can hold: no index stands in it twice
constexpr size_t MostWords = 0x7FFE;

// {3, 4, 5, 9} is 0x8003 3 9. False for an index that is too large, and for more than a list may hold.
bool Encode(const std::vector<uint16_t>& indices, std::vector<uint16_t>& words) {
    if (indices.size() > IndexEnd) return false;
    for (size_t i = 0; i < indices.size();) {
        size_t end = i + 1;
        // The sum is made in size_t and does not wrap, so 65535 followed by 0 is no run.
        while (end < indices.size() && indices[end] == indices[i] + (end - i))
            end++;
        // The last index of a run is its largest, so this one test covers the whole run.
        if (indices[end - 1] >= IndexEnd) return false;
        const bool isRun = end - i > 1;
        words.push_back(static_cast<uint16_t>(indices[i] | (isRun ? RunMark : 0)));
        if (isRun) words.push_back(static_cast<uint16_t>(end - i));
        i = end;
    }
    return words.size() <= MostWords;
}

// Undoes Encode: 0x8003 3 9 with a count of 4 gives 3, 4, 5, 9. False for a run without its
// length, an index too large, or a total other than `count`; `indices` may then be partly filled.
bool Decode(const std::vector<uint16_t>& words, uint32_t count, std::vector<uint16_t>& indices) {
    indices.clear();
    if (count > IndexEnd) return false;
    for (size_t i = 0; i < words.size(); i++) {
        const bool isRun = words[i] & RunMark;
        if (isRun && i + 1 == words.size()) return false;
        const auto first = static_cast<uint16_t>(words[i] & ~RunMark);
        const uint16_t length = isRun ? words[++i] : 1;
        // Tested before anything is added, so a long run cannot grow the list beyond `count`.
        if (first + length > IndexEnd || indices.size() + length > count) return false;
        for (uint16_t each = 0; each < length; each++)
            indices.push_back(static_cast<uint16_t>(first + each));
    }
    return indices.size() == count;
}

std::span<const uint16_t> FindList(const std::vector<CellIndexList>& lists, uint32_t cellId) {
    // Goes through the lists one by one and compares only the lower halves of the ids. The span
    // points into the list found, and holds only as long as that is not changed.
    const auto found = std::ranges::find(lists, CellKey{cellId}, &CellIndexList::cell);
    return found == lists.end() ? std::span<const uint16_t>() : found->indices;
}

}  // namespace

uint32_t LightInfo::LightCountOfCell(uint32_t cellId) const {
    const auto* const reaching = cellLights.Find({cellId});
    return reaching ? static_cast<uint32_t>(reaching->size()) : 0;
}

int32_t LightInfo::LightOfCell(uint32_t cellId, uint32_t number, RefHandle<Light>& out) const {
    const auto* const reaching = cellLights.Find({cellId});
    // The stored index is tested against the lights too, as the two tables are packed separately.
    // `out` is left alone on -1.
    if (!reaching || number >= reaching->size() || (*reaching)[number] >= lights.size()) return -1;
    const uint32_t index = (*reaching)[number];
    out = lights[index].light;
    return static_cast<int32_t>(index);
}

std::span<const uint16_t> LightInfo::IndexListOfLight(uint32_t cellId, uint32_t lightIndex) const {
    return lightIndex < lights.size() ? FindList(lights[lightIndex].lists, cellId) : std::span<const uint16_t>();
}

std::span<const uint16_t> LightInfo::IndexListOfState(uint32_t cellId, uint32_t state) const {
    return hasStates && state < StateCount ? FindList(states[state], cellId) : std::span<const uint16_t>();
}

bool CellIndexList::Serialize(PackCursor& cursor) {
    auto count = static_cast<uint32_t>(indices.size());
    if (!PackFields(cursor, cell, count)) return false;
    // An empty list ends here: no byte count follows it.
    if (count == 0) return indices.clear(), true;

    std::vector<uint16_t> words;
    if (!cursor.IsUnPacking() && !Encode(indices, words)) return false;
    // Packing takes this from the encoded words; unpacking starts with 0 and reads the stored size
    // over it.
    auto bytes = static_cast<uint32_t>(words.size() * 2);
    if (!PackField(cursor, bytes)) return false;
    if (bytes % 2 != 0 || bytes / 2 > MostWords || !PackElements(cursor, words, bytes / 2)) return false;
    // An odd number of words ends between two aligned places, and the next field begins after the
    // gap.
    cursor.Align();
    return !cursor.IsUnPacking() || Decode(words, count, indices);
}

bool LightEntry::Serialize(PackCursor& cursor) {
    // Stands between the light and the cursor: filled from the light before packing, read into it
    // after unpacking.
    PropertyCollection description;
    if (!cursor.IsUnPacking() && !light->Describe(description)) return false;
    if (!PackFields(cursor, id, description, light->position, lists)) return false;
    return !cursor.IsUnPacking() || light->ReadFrom(description);
}

bool LightInfo::Serialize(PackCursor& cursor) {
    if (!DataObject::Serialize(cursor) || !PackFields(cursor, lights, cellLights, hasStates)) return false;
    if (cursor.IsUnPacking()) {
        // The index is the light's place in `lights`, so it must be set again if their order ever
        // changes.
        for (uint32_t i = 0; i < lights.size(); i++) {
            lights[i].light->lightId = lights[i].id;
            lights[i].light->lightIndex = i;
        }
    }
    return !hasStates || PackFields(cursor, states);
}

void LightInfo::Reset() {
    cellLights.Clear();
    lights.clear();
    // `states` keeps its lists, but with this at 0 IndexListOfState no longer looks at them.
    hasStates = 0;
}
