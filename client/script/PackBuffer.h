#pragma once

// A queue of typed script values in packed form. Each is a word that names its type, and its bytes; an object stands
// there with everything that it refers to.
//
// What was taken stays in front until it is more than the rest, or until the buffer is packed: so taking costs nothing.

#include <concepts>
#include <cstdint>

#include "client/script/ByteBlob.h"
#include "client/script/OrnValue.h"

class OrnContext;
class OrnObjectTable;

class PackBuffer : public PackObj {
public:
    // False, and nothing changes, when the buffer would grow too large, or the object cannot be packed.
    template <class T>
    [[nodiscard]] bool Append(T value) {
        return AppendEntry(TypeOf<T>, &value, sizeof(value));
    }
    [[nodiscard]] bool AppendObject(OrnObjectTable& objects, OrnHandle object);

    // False, and nothing changes, unless the first value is whole and has this type.
    template <class T>
    [[nodiscard]] bool Take(T& value) {
        PackCursor cursor = First();
        uint32_t type = 0;
        if (!PackUInt32(cursor, type) || type != TypeOf<T> || !PackRaw(cursor, value)) return false;
        Drop(cursor);
        return true;
    }
    [[nodiscard]] bool TakeObject(OrnObjectTable& objects, OrnHandle& object);

    // Pushes all values, the first one first. False when the buffer ends within one or the stack is full; those before
    // are pushed then.
    [[nodiscard]] bool PushAll(OrnContext& context) const;

    bool IsEmpty() const { return taken == blob.Length(); }

    bool Serialize(PackCursor& cursor) override;

private:
    enum Type : uint32_t { Int = 1, Int64 = 2, Real = 3, Double = 4, Object = 5 };

    template <class T>
    requires std::same_as<T, int32_t> || std::same_as<T, int64_t> || std::same_as<T, float> || std::same_as<T, double>
    static constexpr uint32_t TypeOf =
        std::floating_point<T> ? (sizeof(T) == 4 ? Real : Double) : (sizeof(T) == 4 ? Int : Int64);

    bool AppendEntry(uint32_t type, const void* value, size_t length) {
        return blob.Reserve(blob.Length() + sizeof(type) + length) && blob.Append(&type, sizeof(type)) &&
               blob.Append(value, length);
    }
    static bool LoadObject(OrnObjectTable& objects, PackCursor& cursor, OrnHandle& object);
    PackCursor First() const { return PackCursor::ToUnPack(blob.Bytes().subspan(taken)); }
    void Drop(const PackCursor& cursor);

    ByteBlob blob;
    size_t taken = 0;
};
