#pragma once

// What an icon is put together from: layers in the order of their ids, each once.

#include "client/data/DataID.h"
#include "core/List.h"
#include "core/PackObj.h"
#include "core/PresentMembers.h"
#include "core/math/RGBAColor.h"

// A colour that is packed as one word.
struct ColorWord : RGBAColor {
    bool Serialize(PackCursor& cursor) { return SerializeARGB(cursor); }
};

struct TintedKey {
    static constexpr ColorWord DefaultColor{{1, 1, 1, 1}};
    static constexpr ColorWord NoColor{{0, 0, 0, 0}};

    uint32_t id = 0;
    DataID data = 0;
    ColorWord color = DefaultColor;

    bool IsEqual(const TintedKey& other) const {
        return id == other.id && data == other.data && color.IsEqual(other.color);
    }
    // Takes what the other tells; what it leaves at its default stays as it is here.
    void Merge(const TintedKey& other);
    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }

    template <class Each>
    static void Members(Each each) {
        each("id", Always, &TintedKey::id);
        each("data", Always, &TintedKey::data);
        each("color", Always, &TintedKey::color);
    }
};

class IconDesc : public PackObj {
public:
    bool IsEmpty() const { return keys.IsEmpty(); }
    uint32_t Count() const { return keys.Count(); }
    auto begin() const { return keys.begin(); }
    auto end() const { return keys.end(); }

    // Where a key with the same id is there already, it is replaced, or takes only what the new one tells. Never fail.
    bool Add(const TintedKey& key) { return Put(key, false); }
    bool Merge(const TintedKey& key) { return Put(key, true); }
    bool AppendAll(const IconDesc& other);
    bool MergeAll(const IconDesc& other);
    void Assign(const IconDesc& other) { keys = other.keys; }
    void RemoveAll() { keys.Clear(); }

    // Null when none is equal in all.
    const TintedKey* Find(const TintedKey& key) const;
    bool Equals(const IconDesc& other) const;
    // All have an id and a colour, and one at least has data.
    bool HasOnlyValidKeys() const;
    void CollectDataIDs(QualifiedDataIDSet& out) const;

    bool Serialize(PackCursor& cursor) override;

private:
    bool Put(const TintedKey& key, bool isMerged);

    List<TintedKey> keys;
};
