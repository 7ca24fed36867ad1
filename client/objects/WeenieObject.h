#pragma once

// A game object as its rules see it: what it is (its properties), who decides for it (its script), and who hears of what
// happens to it. Where it is and how it looks is its world object's matter.
//
// Its properties are a set of its own over the one that the data have for all things of its sort; see Qualities.h. A
// change that its script has to hear of is made by an operation whose name ends in Notify.
//
// Decisions that its script has to make are answered here when it has none.

#include <memory>

#include "client/events/GameEventRegistry.h"
#include "client/qualities/Qualities.h"
#include "client/script/OrnProcess.h"
#include "client/script/ScriptHost.h"

class ObjectEntry;
class WorldObject;

class WeenieObject final : public ScriptedGameObject {
public:
    // As the script host makes it, so that it has a script; a plain one where there is no host.
    static std::unique_ptr<WeenieObject> Create(InstanceID id, const gmWeenieDesc& description);

    explicit WeenieObject(const GameObjectDescription& description, OrnInterpreter* machine = nullptr);
    ~WeenieObject() override;

    InstanceID GetID() const { return id; }
    // The register's record of it, and its place in the world. Both are set by the register, and outlive it or are taken
    // away before.
    ObjectEntry* GetEntry() const { return entry; }
    void SetEntry(ObjectEntry* newEntry) { entry = newEntry; }
    WorldObject* GetWorldObject() const { return worldObject; }
    void SetWorldObject(WorldObject* newWorldObject) { worldObject = newWorldObject; }

    // What concerns this object alone is told here.
    EventRegistry& Events() { return events; }

    // --- its script ---
    // Null without one.
    OrnProcess* GetScriptProcess() const { return process.get(); }
    OrnHandle GetScriptHandle() const { return process ? process->Object() : NullHandle; }
    int32_t GetScriptClass() const { return process ? process->ObjectClass() : OrnObjectRecord::NoClass; }

    // --- its properties ---
    Qualities& GetQualities() { return qualities; }
    const Qualities& GetQualities() const { return qualities; }
    void ApplyWeenieDesc(const gmWeenieDesc& description);
    void CopyWeenieDesc(gmWeenieDesc& out) const { qualities.CopyWeenieDescTo(out); }
    // All of them anew. The game hears of it.
    void ApplyQualities(const Qualities& received);

    // InqInt, GetInt, HasInt, SetInt, SetIntNotify, RemoveInt, and the same for each kind of the list in PropertyKinds.h.
    // Properties are known at any level, and changed in the object's own.
#define KIND(name, number, Value, ...)                               \
    bool Inq##name(uint32_t property, Value& out) const {            \
        return qualities.Inq##name(property, out);                   \
    }                                                                \
    Value Get##name(uint32_t property, Value otherwise = {}) const { \
        qualities.Inq##name(property, otherwise);                    \
        return otherwise;                                            \
    }                                                                \
    bool Has##name(uint32_t property) const {                        \
        Value value{};                                               \
        return qualities.Inq##name(property, value);                 \
    }                                                                \
    void Set##name(uint32_t property, const Value& value) {          \
        qualities.Set##name(property, value);                        \
    }                                                                \
    void Set##name##Notify(uint32_t property, const Value& value) {  \
        qualities.Set##name(property, value);                        \
        OnPropertyChanged(PropertyKind::name, property);             \
    }                                                                \
    bool Remove##name(uint32_t property) {                           \
        return qualities.Remove##name(property);                     \
    }
    PROPERTY_KINDS(KIND)
#undef KIND
    // The script is told.
    void OnPropertyChanged(PropertyKind kind, uint32_t property);

    StringInfo GetDisplayName() const;
    StringInfo GetPluralName() const;
    // For developers.
    PString GetDescription() const;
    // The data that its world object is made from; 0 when it has no place in the world.
    DataID GetWorldDataID() const;

    // --- what the register tells it ---
    void OnDeletedByServer();
    // It goes. Unless it is kept, the server deleted it.
    void OnLeaving(bool isKept);

private:
    const InstanceID id;
    Qualities qualities;
    EventRegistry events;
    std::unique_ptr<OrnProcess> process;

    ObjectEntry* entry = nullptr;
    WorldObject* worldObject = nullptr;
};
