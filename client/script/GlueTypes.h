#pragma once

// The types of native objects that scripts know. Each joins by one line beside its native functions:
//
//     const GlueType<Vector> vectors(112, "Vector");
//
// From then on scripts can make a Vector, and native functions take one and answer one; see NativeCall.h. What the
// machine does to an object the compiler makes from the class, which takes part by what it has:
//
//     Serialize(PackCursor&)           it can be stored
//     KeyHash() and operator==         it can be a key of containers
//     EnumerateHandles(HandleList&)    it holds handles, which
//     RemapHandles(const HandleMap&, OrnObjectTable&)    renumbers when all objects that came with it are there
//     AddReference(), Release()        it counts its owners
//
// A class that needs the table of its objects has a constructor that takes it. Whatever a class does in another way is
// told behind the name, as GlueAbilities.

#include <concepts>
#include <vector>

#include "client/script/GlueModule.h"

namespace GlueTypeId {
inline constexpr uint32_t String = 118;
inline constexpr uint32_t CaseInsensitiveString = 6863;
}  // namespace GlueTypeId

// Null where a type lacks the ability.
struct GlueAbilities {
    void* (*create)(OrnObjectTable& objects) = nullptr;
    void* (*copy)(const void* source) = nullptr;
    void (*destroy)(void* object) = nullptr;
    bool (*serialize)(void* object, PackCursor& cursor) = nullptr;
    uint32_t (*hash)(const void* object, uint32_t bucketCount) = nullptr;
    bool (*equal)(const void* a, const void* b) = nullptr;
    void (*enumerateHandles)(const void* object, HandleList& handles) = nullptr;
    void (*remapHandles)(void* object, const HandleMap& map, OrnObjectTable& objects) = nullptr;

    template <class T>
    static constexpr GlueAbilities Of() {
        GlueAbilities can;
        if constexpr (std::constructible_from<T, OrnObjectTable&>) {
            can.create = [](OrnObjectTable& objects) -> void* { return new T(objects); };
        } else {
            can.create = [](OrnObjectTable&) -> void* { return new T(); };
        }
        if constexpr (std::copy_constructible<T>) {
            can.copy = [](const void* source) -> void* { return new T(*static_cast<const T*>(source)); };
        }
        if constexpr (requires(T & object) { object.Release(); }) {
            can.destroy = [](void* object) { static_cast<T*>(object)->Release(); };
        } else {
            can.destroy = [](void* object) { delete static_cast<T*>(object); };
        }
        if constexpr (requires(T & object, PackCursor & cursor) { object.Serialize(cursor); }) {
            can.serialize = [](void* object, PackCursor& cursor) { return static_cast<T*>(object)->Serialize(cursor); };
        }
        if constexpr (requires(const T& object) { object.KeyHash(); }) {
            can.hash = [](const void* object, uint32_t bucketCount) {
                return static_cast<const T*>(object)->KeyHash() % bucketCount;
            };
            can.equal = [](const void* a, const void* b) {
                return *static_cast<const T*>(a) == *static_cast<const T*>(b);
            };
        }
        if constexpr (requires(const T& object, HandleList& handles) { object.EnumerateHandles(handles); }) {
            can.enumerateHandles = [](const void* object, HandleList& handles) {
                static_cast<const T*>(object)->EnumerateHandles(handles);
            };
            can.remapHandles = [](void* object, const HandleMap& map, OrnObjectTable& objects) {
                static_cast<T*>(object)->RemapHandles(map, objects);
            };
        }
        return can;
    }
};

// A type, whatever its class. It stays in the list of all as long as the program runs.
class GlueTypeRow {
public:
    GlueTypeRow(uint32_t typeId, const char* typeName, const GlueAbilities& abilities)
        : id(typeId), name(typeName), can(abilities), next(newest) {
        newest = this;
    }
    GlueTypeRow(const GlueTypeRow&) = delete;
    GlueTypeRow& operator=(const GlueTypeRow&) = delete;

    const uint32_t id;
    const char* const name;
    const GlueAbilities can;
    const GlueTypeRow* const next;

    static const GlueTypeRow* Newest() { return newest; }

private:
    static constinit inline const GlueTypeRow* newest = nullptr;
};

// By which native functions find the type of a class.
inline constexpr uint32_t NoGlueType = UINT32_MAX;
template <class T>
constinit inline uint32_t GlueIdOf = NoGlueType;
template <class T>
constinit inline const char* GlueNameOf = "a class that is no GlueType";

template <class T>
class GlueType : public GlueTypeRow {
public:
    GlueType(uint32_t typeId, const char* typeName, const GlueAbilities& abilities = GlueAbilities::Of<T>())
        : GlueTypeRow(typeId, typeName, abilities) {
        GlueIdOf<T> = typeId;
        GlueNameOf<T> = typeName;
    }
};

// The module that does what the types can. A number or a name that two types have ends the program.
class GlueTable : public GlueModule {
public:
    GlueTable();

    void* Create(uint32_t type) override;
    void* CopyConstruct(uint32_t type, const void* source) override;
    bool Destroy(uint32_t type, void* object) override;
    bool TypeName(uint32_t type, PString& name) const override;
    uint32_t Hash(const OrnObjectRecord& record, uint32_t bucketCount) override;
    bool Equal(const OrnObjectRecord& a, const OrnObjectRecord& b) override;
    void EnumerateHandles(const OrnObjectRecord& record, HandleList& handles) override;
    void RemapHandles(OrnObjectRecord& record, const HandleMap& map) override;
    bool Pack(uint32_t type, void* object, PackCursor& cursor) override;
    void* CreateFromBuffer(uint32_t type, PackCursor& cursor) override;

private:
    const GlueAbilities& Of(uint32_t type) const {
        static constexpr GlueAbilities none;
        return type < rows.size() && rows[type] ? rows[type]->can : none;
    }

    std::vector<const GlueTypeRow*> rows;  // by id
};
