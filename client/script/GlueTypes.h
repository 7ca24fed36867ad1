#pragma once

// The glue module as a table: one row for each type, most of whose functions the compiler makes from the C++ class.
//
// A class takes part by what it has. Serialize(PackCursor&) makes it storable; KeyHash() and operator== make it a key
// of containers; EnumerateHandles(HandleList&) and RemapHandles(const HandleMap&) are for classes that hold handles. A
// class that needs the table of its objects has a constructor that takes it.

#include <concepts>
#include <span>
#include <vector>

#include "client/script/GlueModule.h"

namespace GlueTypeId {
inline constexpr uint32_t PackBuffer = 80;
inline constexpr uint32_t VMData = 115;
inline constexpr uint32_t String = 118;
inline constexpr uint32_t CaseInsensitiveString = 6863;
}  // namespace GlueTypeId

struct GlueType {
    uint32_t id;
    const char* name;
    void* (*create)(OrnObjectTable& objects);
    void* (*copy)(const void* source);
    void (*destroy)(void* object);
    // Null where a type lacks the ability.
    bool (*serialize)(void* object, PackCursor& cursor);
    uint32_t (*hash)(const void* object);
    bool (*equal)(const void* a, const void* b);
    void (*enumerateHandles)(const void* object, HandleList& handles);
    void (*remapHandles)(void* object, const HandleMap& map);

    template <class T>
    static constexpr GlueType Of(uint32_t id, const char* name) {
        GlueType type{};
        type.id = id;
        type.name = name;
        type.create = [](OrnObjectTable& objects) -> void* {
            if constexpr (std::constructible_from<T, OrnObjectTable&>) {
                return new T(objects);
            } else {
                (void)objects;
                return new T();
            }
        };
        type.copy = [](const void* source) -> void* { return new T(*static_cast<const T*>(source)); };
        type.destroy = [](void* object) { delete static_cast<T*>(object); };
        if constexpr (requires(T & object, PackCursor & cursor) { object.Serialize(cursor); }) {
            type.serialize = [](void* object, PackCursor& cursor) {
                return static_cast<T*>(object)->Serialize(cursor);
            };
        }
        if constexpr (requires(const T& object) { object.KeyHash(); }) {
            type.hash = [](const void* object) { return static_cast<const T*>(object)->KeyHash(); };
            type.equal = [](const void* a, const void* b) {
                return *static_cast<const T*>(a) == *static_cast<const T*>(b);
            };
        }
        if constexpr (requires(const T& object, HandleList& handles) { object.EnumerateHandles(handles); }) {
            type.enumerateHandles = [](const void* object, HandleList& handles) {
                static_cast<const T*>(object)->EnumerateHandles(handles);
            };
            type.remapHandles = [](void* object, const HandleMap& map) { static_cast<T*>(object)->RemapHandles(map); };
        }
        return type;
    }
};

// The types of the machine's own: strings, pack buffers, VMData.
std::span<const GlueType> MachineGlueTypes();

class GlueTable : public GlueModule {
public:
    explicit GlueTable(std::span<const GlueType> types = MachineGlueTypes()) { Add(types); }
    // The rows stay where they are.
    void Add(std::span<const GlueType> types);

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
    const GlueType* Find(uint32_t type) const { return type < rows.size() ? rows[type] : nullptr; }

    std::vector<const GlueType*> rows;  // by id
};
