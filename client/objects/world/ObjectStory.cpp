/*
 * Carries out in the world what a playing story asks for. Play hands a story to the player, which
 * has this object as its stage; questions of rules go on to the owner of the object, and deeds
 * done to others look them up by id first. Where the object, owner or register needed is not
 * there, a call does nothing, or answers false or the null id. A missile takes two calls:
 * CreateMissile gives the id that LaunchMissile wants.
 */
#include "client/objects/world/ObjectStory.h"

#include "client/objects/world/WorldObject.h"
#include "core/ids/MotionParameters.h"

void ObjectStory::Play(const PhysicsStory& told) {
    // Asked for first, so that the request already stands when the story begins. A static object
    // refuses it, and the story is handed over all the same.
    object.SetUpdateAnimation(true);
    player.Play(told);
}

InstanceID ObjectStory::GetID() const {
    return object.GetID();
}

WorldObject* ObjectStory::Find(InstanceID other) const {
    // The object compares its own id first, so it is found even without a register. FindOther
    // gives null for the null id and for an id that the register does not know.
    return other == object.GetID() ? &object : object.FindOther(other);
}

// --- the rules ------------------------------------------------------------------------------------------------------

void ObjectStory::StartStoryEffects(uint32_t group) {
    if (object.GetOwner()) object.GetOwner()->OnStoryEffects(group, true);
}

void ObjectStory::StopStoryEffects(uint32_t group) {
    if (object.GetOwner()) object.GetOwner()->OnStoryEffects(group, false);
}

bool ObjectStory::EvaluateHook(const PhysicsStory& story, const StoryHookData& hook, FXAndBehaviorInfo& out) {
    return object.GetOwner() && object.GetOwner()->EvaluateHook(story, hook, out);
}

bool ObjectStory::DescribeMissile(const PhysicsStory& story, const StoryHookData& hook, MissileInfo& out) {
    return object.GetOwner() && object.GetOwner()->DescribeMissile(story, hook, out);
}

void ObjectStory::TellGameObject(InstanceID other, uint32_t story, const StoryHookData& hook) {
    const WorldObject* const told = Find(other);
    // The owner of the object addressed hears of the hook, not the owner of the one that plays the
    // story.
    if (told && told->GetOwner()) told->GetOwner()->OnStoryHook(story, hook);
}

// --- the world ------------------------------------------------------------------------------------------------------

bool ObjectStory::StartMotion(InstanceID other, const BehaviorParams& motion) {
    WorldObject* const mover = Find(other);
    return mover && mover->ApplyEffectRecord(motion);
}

void ObjectStory::PlayEffect(InstanceID other, uint32_t effect) {
    if (WorldObject* const seen = Find(other)) (void)seen->PlayEffect(effect, 1);
}

void ObjectStory::Hide(InstanceID other) {
    if (WorldObject* const seen = Find(other)) (void)seen->AnimateParameter(0, motion_parameter::Opacity, 0, 0);
}

void ObjectStory::Show(InstanceID other) {
    // Seconds for fading in; Hide gives 0 instead.
    constexpr float Soon = 0.5f;
    if (WorldObject* const seen = Find(other)) (void)seen->AnimateParameter(0, motion_parameter::Opacity, 1, Soon);
}

// Like its source, or made of data of its own.
InstanceID ObjectStory::CreateMissile(InstanceID source, const MissileInfo& missile) {
    constexpr double Longest = 60;  // seconds: one that turns after its target for ever has missed it
    IObjectRegister* const known = object.Register();
    const WorldObject* const model = missile.copiesSource ? Find(source) : nullptr;
    // A model without a body lends no data, so the missile's own entity is used, as it is when the
    // source cannot be found. Description and scale still come from the model if there is one.
    const DataID data = model && model->GetVisual() ? model->GetVisual()->GetDataID() : missile.entity;
    WorldObject* const made = known ? known->CreateLocalObject(data, Longest) : nullptr;
    if (!made) return InstanceID::Null;
    if (model) {
        (void)made->RebuildVisual(model->GetDesc());
        made->SetScale(model->GetScale());
    }
    // Only physical objects have a tracker, so the register has to make a physical one here.
    made->Contacts()->SetParameters(missile.collision);
    made->SetFaceMovement(true);
    // It hangs on the object that tells the story, even when it was copied from another source.
    if (missile.heldAt) (void)made->AttachTo(&object, missile.heldAt);
    return made->GetID();
}

void ObjectStory::LaunchMissile(InstanceID missileId, const MissileInfo& missile) {
    WorldObject* const flying = Find(missileId);
    if (!flying) return;
    // While it is attached its carrier places it with itself, so it is let go before it flies.
    flying->Detach();
    flying->PassThrough(object.GetID());  // it begins in his hands
    // A flight that cannot start would leave the missile idle in the world, so it is removed.
    if (flying->Flight().Start(missile.parameters, missile.targeting) != MissileResult::Ok) RemoveSoon(missileId);
}

void ObjectStory::RemoveSoon(InstanceID other) {
    if (object.Register()) object.Register()->RemoveSoon(other);
}
