/*
 * Writes the table: a name already there with the same kind gets its value replaced, any other is
 * appended.
 */
#include "client/ui/UIPropertyTable.h"

bool UIPropertyTable::Set(Kind kind, uint32_t name, uint64_t value) {
    if (auto* const old = const_cast<uint64_t*>(Find(kind, name))) {
        const bool hasChanged = *old != value;
        *old = value;
        return hasChanged;
    }
    entries.push_back({name, kind, value});
    return true;
}

template <class T>
bool UIPropertyTable::SetIn(std::vector<T>& all, Kind kind, uint32_t name, const T& text) {
    if (const uint64_t* const place = Find(kind, name)) {
        const bool hasChanged = all[*place] != text;
        all[*place] = text;
        return hasChanged;
    }
    // The size before the push is the place the new text gets: 0 for the first.
    entries.push_back({name, kind, all.size()});
    all.push_back(text);
    return true;
}

// SetText and SetWideText are inline in the header, so other units need these bodies.
template bool UIPropertyTable::SetIn(std::vector<PString>&, Kind, uint32_t, const PString&);
template bool UIPropertyTable::SetIn(std::vector<wpstring>&, Kind, uint32_t, const wpstring&);
