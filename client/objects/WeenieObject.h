#pragma once

// A game object as its rules see it: what it is (its properties), who decides for it (its script), and who hears of
// what happens to it. Where it is and how it looks is its world object's matter.
//
// Its properties are a set of its own over the one that the data have for all things of its sort; see Qualities.h. A
// change that its script has to hear of is made by an operation whose name ends in Notify.
//
// Decisions that its script has to make are answered here when it has none. Whatever tells the script something can do
// away with the object itself.

#include <functional>
#include <map>
#include <memory>

#include "client/data/text/CommandRegistry.h"
#include "client/events/GameEventRegistry.h"
#include "client/objects/world/IObjectOwner.h"
#include "client/qualities/Qualities.h"
#include "client/script/ScriptHost.h"
#include "client/script/ScriptWait.h"

class EtherealWeenieType;
class ObjectEntry;
class WorldObject;
struct WorldCreation;

class WeenieObject final : public ScriptedGameObject, public CommandContext, public IObjectOwner {
public:
    // As the script host makes it, so that it has a script; a plain one where there is no host. Null for what the host
    // does not know.
    static std::unique_ptr<WeenieObject> Create(InstanceID id, const gmWeenieDesc& description);
    // The data by which it is made, apart from its script.
    static void CollectDependencies(const gmWeenieDesc& description, QualifiedDataIDSet& out);

    explicit WeenieObject(const GameObjectDescription& description, OrnInterpreter* machine = nullptr);
    ~WeenieObject() override;

    InstanceID GetID() const { return id; }
    // What it is like, if it is not as all of its class; else 0.
    DataID GetEntityDataID() const { return entityDataId; }
    bool IsPlayer() const;
    // The register's record of it, and its place in the world. Both are set by the register, and outlive it or are
    // taken away before.
    ObjectEntry* GetEntry() const { return entry; }
    void SetEntry(ObjectEntry* newEntry) { entry = newEntry; }
    WorldObject* GetWorldObject() const { return worldObject; }
    void SetWorldObject(WorldObject* newWorldObject) { worldObject = newWorldObject; }

    // What concerns this object alone is told here.
    EventRegistry& Events() { return events; }

    // --- its properties ---
    Qualities& GetQualities() { return qualities; }
    const Qualities& GetQualities() const { return qualities; }
    void ApplyWeenieDesc(const gmWeenieDesc& description);
    void CopyWeenieDesc(gmWeenieDesc& out) const { qualities.CopyWeenieDescTo(out); }
    // All of them anew. The game hears of it.
    void ApplyQualities(const Qualities& received);

    // InqInt, GetInt, HasInt, SetInt, SetIntNotify, RemoveInt, and the same for each kind of the list in
    // PropertyKinds.h. Properties are known at any level, and changed in the object's own.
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

    // Two numbers that are halves of an id.
    bool GetIIDFromInts(InstanceID& out, uint32_t lowProperty, uint32_t highProperty) const;
    void SetIIDAsInts(InstanceID value, uint32_t lowProperty, uint32_t highProperty);
    // By the name of the data's source. False when nothing is called so.
    bool SetDIDByName(uint32_t property, const PString& name);

    StringInfo GetDisplayName() const;
    StringInfo GetPluralName() const;
    // For developers.
    PString GetDescription() const;
    // Whether it is one of those that may be noticed.
    bool MatchesFilter(const EtherealWeenieType& filter) const;

    // --- what its properties say of its world object ---
    // The data that it is made from; 0 when it has no place in the world.
    DataID GetWorldDataID() const;
    void FillWorldCreation(WorldCreation& out) const;
    float GetScale() const;
    // What is too small or too large for the eye is seen as large as may be. False without a place in the world.
    bool SetScale(float scale);
    bool StaysOnGround() const;
    bool SetStaysOnGround(bool on);

    // --- its script ---
    // Null without one.
    OrnProcess* GetScriptProcess() const {
        return process.get();
    }
    OrnHandle GetScriptHandle() const {
        return process ? process->Object() : NullHandle;
    }
    int32_t GetScriptClass() const {
        return process ? process->ObjectClass() : OrnObjectRecord::NoClass;
    }
    // A function of its script runs in a later pass of the frame.
    void PostFunctionCall(uint32_t functionId);
    // As the server wants it. The function may wait.
    void CallScriptFunction(uint32_t functionId, const PackBuffer& arguments);
    // The number for a movement of this object whose result the waiting script gets.
    uint32_t RememberWait(const ScriptWait& wait, OrnLater<int32_t> result);
    void ForgetWait(uint32_t request) {
        waits.erase(request);
    }
    // Whom its thing in the world notices; the answer may come later, and does not when the object goes first. False
    // without a place in the world.
    using Noticed = std::function<void(const DetectionProfiles&)>;
    bool LookAround(const DetectionParameters& wanted, Noticed answer);

    // --- commands: lines that are typed, and run on behalf of this object ---
    // The functions of its script that run a command and tell of it; 0 for none.
    struct CommandFunctions {
        uint32_t run = 0;
        uint32_t describe = 0;
    };
    // By names in small letters.
    std::map<wpstring, CommandFunctions>& Commands() {
        return commands;
    }
    CommandResult SubmitCommandLine(const wpstring& line);
    // A marker in it, a semicolon with a name, becomes what the script knows for it. False when the object went
    // meanwhile.
    [[nodiscard]] bool ExpandMarkers(wpstring& text) const;
    // Shows what a command is for, or what there are.
    void ShowCommandHelp(const wpstring& name);
    // Texts for who plays it.
    void ShowMessage(uint32_t kind, const wpstring& text);
    void ShowText(uint32_t kind, const StringInfo& text);

    // --- what the register tells it ---
    // It has all its properties and both its halves.
    void OnCreated();
    void OnDeletedByServer();
    // It goes. Unless it is kept, the server deleted it.
    void OnLeaving(bool isKept);

    // Who moves it by himself has pressed a key to turn.
    void OnTurnKey();

    // --- what its world object tells it ---
    bool AllowsMotion(const BehaviorParams& motion) override;
    void OnEnterWorld() override;
    void OnLeaveWorld() override;
    void OnStyleChange(uint32_t style) override;
    void OnVisualDescChange() override;
    void OnContacts(const CollisionProfile& contacts) override;
    void OnRemoteResult(uint32_t code) override;
    void OnMovementReturn(const MovementReturn& outcome) override;
    bool MayBeNoticed(const DetectionParameters& wanted, DetectionProfile& profile) override;
    void OnDetection(uint32_t number, const DetectionProfiles& found, DetectionStatus status) override;
    void OnMissileEvent(MissileEvent event) override;
    void OnStoryEffects(uint32_t group, bool begin) override;
    bool EvaluateHook(const PhysicsStory& story, const StoryHookData& hook, FXAndBehaviorInfo& out) override;
    bool DescribeMissile(const PhysicsStory& story, const StoryHookData& hook, MissileInfo& out) override;
    void OnStoryHook(uint32_t story, const StoryHookData& hook) override;
    void OnMotionResult(uint32_t request, uint32_t status) override;

private:
    void ShowOrHide();

    struct MotionWait {
        ScriptWait script;
        OrnLater<int32_t> result;
    };

    const InstanceID id;
    const DataID entityDataId;
    Qualities qualities;
    EventRegistry events;

    ObjectEntry* entry = nullptr;
    WorldObject* worldObject = nullptr;

    std::map<wpstring, CommandFunctions> commands;
    std::map<uint32_t, MotionWait> waits;  // for movements, by their numbers
    uint32_t lastRequest = 0;
    std::map<uint32_t, Noticed> looks;
    std::unique_ptr<OrnProcess> process;  // runs scripts that know the rest, also while it is made
};
