#pragma once

// The effects of one object: what its description says that is to be seen and heard when an effect fires on it.
// Particles, marks on the ground, sounds and changes of its materials begin together. What has no end of its own is
// taken back when the effect ends, or the object goes.

#include <vector>

#include "client/qualities/appearance/FxTable.h"
#include "client/sound/IPositionSource.h"

struct AppliedAppearanceKey;
struct DecalRequest;
struct StreakDesc;
class Light;

// What effects ask of the body that they are seen on. The visual object fills this in.
class IEffectHost {
public:
    virtual InstanceID GetOwnerID() const { return InstanceID::Null; }
    virtual Position GetPosition() const = 0;
    virtual Vector GetVelocity() const { return {}; }  // metres a second
    virtual bool IsHeard() const { return true; }
    // Where a named place or a bone of the body is now. False when it has none.
    virtual bool FindPlace(uint32_t /*place*/, Position& /*out*/) const { return false; }

    // Smoke, sparks and the like, which go with the body: at a named place, so far from a bone, or so far from its
    // origin. They answer the id by which they are removed, 0 when there is no such place, or no such particles.
    virtual uint32_t AttachParticlesAtLocation(DataID particles, uint32_t location, bool positionOnly) = 0;
    virtual uint32_t AttachParticlesAtKey(DataID particles, uint32_t bone, const Vector& offset, bool positionOnly) = 0;
    virtual uint32_t AttachParticlesAtOffset(DataID particles, const Vector& offset, bool positionOnly) = 0;
    // What goes with the body until it is removed: a light, a ribbon behind it, and a thing in its hand.
    virtual uint32_t AttachLight(const Light& /*light*/, const Vector& /*offset*/, float /*fadeTime*/) { return 0; }
    virtual uint32_t AttachStreak(const StreakDesc& /*streak*/) { return 0; }
    virtual uint32_t HoldThing(DataID /*setup*/, uint32_t /*place*/) { return 0; }
    virtual bool RemoveAttachment(uint32_t id) = 0;
    // On the ground there. False where nobody keeps marks.
    virtual bool LeaveMark(const Position& /*there*/, const DecalRequest& /*mark*/) { return false; }
    // Lays a change over the materials of that kind (PartArray), on top of how the object looks; and takes all of them
    // away again.
    virtual void ChangeMaterials(uint32_t /*kind*/, DataID /*modifier*/, DataID /*material*/) {}
    virtual void RestoreMaterials() {}
    // Whether the thing is seen at all, and what hangs at that place; 0 for all that it holds.
    virtual bool ActivateParts(uint32_t /*place*/) { return false; }
    virtual bool DeactivateParts(uint32_t /*place*/) { return false; }
    virtual void AddAppliedLayer(DataID /*table*/, const AppliedAppearanceKey& /*setting*/) {}
    virtual void RemoveAppliedLayer(DataID /*table*/, const AppliedAppearanceKey& /*setting*/) {}
    // Of all that it holds.
    virtual void AnimateChildrenParameter(uint32_t /*id*/, float /*value*/, float /*seconds*/) {}
    // What the player's view does then (client/scene/camera/CameraSettings.h).
    virtual void MoveCamera(DataID /*settings*/, float /*scale*/) {}

protected:
    ~IEffectHost() = default;
};

class ObjectEffects final : private IPositionSource {
public:
    // What plays, to be begun again elsewhere.
    struct Applied {
        uint32_t effect = 0;
        float intensity = 1;
        InstanceID source = InstanceID::Null;  // who brought it about
    };

    explicit ObjectEffects(IEffectHost& visualObject) : host(visualObject) {}
    ObjectEffects(const ObjectEffects&) = delete;
    ObjectEffects& operator=(const ObjectEffects&) = delete;
    ~ObjectEffects() override;

    // The object's effects, by their keys. What plays goes on.
    void SetTable(const FxTableRef& newTable) { table = newTable; }

    // Begins it anew when it plays already. False for an effect that means nothing to this object.
    bool Apply(uint32_t effect, float intensity, InstanceID source);
    bool ApplyUntargeted(uint32_t effect, float intensity) { return Apply(effect, intensity, InstanceID::Null); }
    // The setting of a look may be seen and heard, too, under its key, until it is taken away.
    void ApplyAppearance(const AppliedAppearanceKey& setting, InstanceID source);
    bool Remove(uint32_t effect);
    // All that one brought about.
    void RemoveFrom(InstanceID source);
    void Clear();

    // After a change of the look, over which they lie.
    void RenewMaterials();

    // Appends what lasts. What has happened once, like a step, does not happen again with another look.
    void CopyAppearance(std::vector<Applied>& out) const;
    bool IsPlaying(uint32_t effect) const;

private:
    struct MaterialChange {
        uint32_t kind;
        DataID modifier, material;
    };
    struct Playing {
        Applied applied;
        std::vector<uint32_t> attached, sounds;
        std::vector<MaterialChange> changes;
        std::vector<FxDesc> looks;  // that change the thing itself
    };

    InstanceID GetID() const override { return host.GetOwnerID(); }
    Position GetFollowPosition() const override { return host.GetPosition(); }
    Vector GetVelocity() const override { return host.GetVelocity(); }
    bool IsInactive() const override { return !host.IsHeard(); }

    void Begin(const FxDesc& effect, Playing& playing);
    void Attach(const FxDesc& effect, Playing& playing);
    void Emit(const FxDesc& effect, const Position& there, Playing& playing);
    void Sound(const FxDesc& effect, Playing& playing);
    void ChangeLook(const FxDesc& effect, bool begins);
    void End(const Playing& ended);
    void LayMaterials();
    template <class Wanted>
    bool RemoveIf(const Wanted& isWanted);

    IEffectHost& host;
    FxTableRef table;
    std::vector<Playing> playing;
};

// What somebody stands on or in there, by the numbers under which the effects of steps differ (people.fxtable): a kind
// of ground, a kind of floor, or water.
uint32_t GroundUnder(const Position& there);
