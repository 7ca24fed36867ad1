/*
 * Plays the effects of one object and remembers what each of them must give back. Apply looks the
 * effect up in the table, picks a variant by the ground under the host, and lets Begin start its
 * particles, sounds, attachments, marks and materials; the ids and changes are gathered in a
 * Playing entry. Changes of the thing itself come last, through ChangeLook. Every removal goes
 * through RemoveIf, which takes the entry out of `playing` before End undoes it. The host must
 * outlive this object, since the destructor still calls it.
 */
#include "client/scene/body/ObjectEffects.h"

#include "client/data/FetchData.h"
#include "client/qualities/appearance/AppliedAppearanceKey.h"
#include "client/render/Light.h"
#include "client/render/effects/DecalRequest.h"
#include "client/render/effects/EffectOptions.h"
#include "client/render/effects/ParticleSystem.h"
#include "client/render/effects/StreakSet.h"
#include "client/scene/land/LandBlockInfo.h"
#include "client/scene/world/LandCell.h"
#include "client/scene/world/LandscapeBlock.h"
#include "client/scene/world/LoadedWorld.h"
#include "client/sound/MifData.h"
#include "client/sound/SoundSystem.h"
#include "core/Random.h"

uint32_t GroundUnder(const Position& there) {
    enum Row : uint32_t { InWater = 0x101, OnLand = 0x200, OnFloor = 0x500 };
    constexpr uint32_t KindMask = 0xFF;
    CellBase* const cell = GetCell(there.cellId);
    LandCell* const square = cell ? cell->AsOutdoorCell() : nullptr;
    if (!square) {
        // Without an outdoor square the floor comes from the info of the whole block: kind 3 gives
        // 0x503. When that cannot be had the answer is 0.
        const auto rooms = FetchData<LandBlockInfo>((there.cellId & LandDefs::BlockMask) | LandDefs::BlockInfoIndex);
        return rooms ? OnFloor + (static_cast<uint32_t>(rooms->environmentKind) & KindMask) : 0;
    }
    Plane water;
    // A negative distance lies below the surface. Water is asked first, so it wins over the land
    // beneath it.
    if (square->GetWaterPlane(water) && water.Distance(there.frame.origin) < 0) return InWater;
    int32_t x, y;
    if (!square->owner || !square->owner->Land() || !square->owner->NearestVertex(there.frame.origin, x, y)) return 0;
    // Terrain type 4, for example, gives 0x204.
    return OnLand + square->owner->Land()->GetTerrainType(x, y);
}

ObjectEffects::~ObjectEffects() {
    Clear();
    // The sounds were given `this` as their source, so they are stopped before it goes, also those
    // whose handles were not kept.
    if (SoundSystem* const sounds = SoundSystem::Get()) sounds->StopSoundsOfSource(this);
}

bool ObjectEffects::Apply(uint32_t effect, float intensity, InstanceID source) {
    FxEntryPointers entries;
    table.CollectEntries(entries, effect);
    // Leaves before Remove, so a key that the table does not know ends nothing.
    if (entries.IsEmpty()) return false;
    Remove(effect);
    Playing& begun = playing.emplace_back(Playing{{effect, intensity, source}, {}, {}, {}, {}});
    const uint32_t ground = GroundUnder(host.GetPosition());
    for (const FxEntry* const entry : entries)
        Begin(entry->VariantFor(ground), begun);
    // Whoever hears of that may end it.
    for (const FxDesc& look : std::vector(begun.looks)) {
        // A change of look may end this effect or move the entries of `playing`, and `begun` would
        // then refer to nothing. So the loop runs over a copy and asks each time whether the
        // effect still plays.
        if (IsPlaying(effect)) ChangeLook(look, true);
    }
    return true;
}

void ObjectEffects::ApplyAppearance(const AppliedAppearanceKey& setting, InstanceID source) {
    // One value stands for taking the look away; any other is passed on as the intensity.
    if (setting.value == AppliedAppearanceKey::Removed) {
        Remove(setting.key);
    } else {
        Apply(setting.key, setting.value, source);
    }
}

void ObjectEffects::Begin(const FxDesc& effect, Playing& begun) {
    // An effect held back here has left nothing in `begun`, yet its entry stays and IsPlaying
    // finds it.
    if (!IsGoreWanted(effect.leastGore, effect.goreHue)) return;
    Position there = host.GetPosition();
    const Frame own = there.frame;
    if (effect.place) (void)host.FindPlace(effect.place, there);
    // Keeps the position of the place but turns as the body does, not as a bone might.
    if (effect.isUpright) there.frame.SetRotation(own.GetRotation());
    if (!effect.isFootstep || IsEffectWanted(OptionNamed("FootStepParticles"))) Emit(effect, there, begun);
    Sound(effect, begun);
    Attach(effect, begun);
    // Only noted here. Apply carries the looks out when all variants have begun, as they may make
    // the thing anew.
    if (effect.isUnseen || effect.lookTable || effect.heldParameter) begun.looks.push_back(effect);
    if (effect.hasMark) {
        Position marked = there;
        marked.frame.origin += there.frame.LocalToGlobalVec(effect.mark.offset);
        const float size = RandomFloat(effect.mark.smallest, effect.mark.largest);
        (void)host.LeaveMark(marked, {.materialId = effect.mark.material,
                                      .lifetime = effect.mark.lifetime,
                                      .size = {size, size, size},
                                      .direction = there.frame.LocalToGlobalVec(effect.mark.direction),
                                      .color = effect.mark.color});
    }
    if (effect.camera) host.MoveCamera(effect.camera, begun.applied.intensity);
    if (effect.materialModifier || effect.material) {
        // Noted as well as laid, because RestoreMaterials takes the changes of all effects away
        // and LayMaterials must be able to repeat this one.
        begun.changes.push_back({effect.materialKind, effect.materialModifier, effect.material});
        host.ChangeMaterials(effect.materialKind, effect.materialModifier, effect.material);
    }
}

// The thing may be made anew by it.
void ObjectEffects::ChangeLook(const FxDesc& effect, bool begins) {
    if (effect.isUnseen) (void)(begins ? host.DeactivateParts(0) : host.ActivateParts(0));
    const AppliedAppearanceKey setting(effect.lookKey, effect.lookValue);
    if (effect.lookTable && begins) host.AddAppliedLayer(effect.lookTable, setting);
    // The layer is taken off with the same table and setting with which it was added.
    if (effect.lookTable && !begins) host.RemoveAppliedLayer(effect.lookTable, setting);
    // In order: the value while the effect plays, the value after it, and the seconds to reach the
    // one and the other.
    const auto& [meanwhile, afterwards, coming, going] = effect.heldValues;
    if (effect.heldParameter)
        host.AnimateChildrenParameter(effect.heldParameter, begins ? meanwhile : afterwards, begins ? coming : going);
}

void ObjectEffects::Attach(const FxDesc& effect, Playing& begun) {
    const auto keep = [&begun](uint32_t id) {
        // 0 means that the host attached nothing, so there is nothing to remove later.
        if (id) begun.attached.push_back(id);
    };
    if (effect.hasLight) {
        Light light;
        light.diffuse = effect.light.color;
        light.range = effect.light.range;
        light.intensity = effect.light.intensity;
        keep(host.AttachLight(light, effect.light.offset, effect.light.fadeTime));
    }
    if (effect.hasThing) keep(host.HoldThing(effect.thing.entity.sourceId, effect.thing.place));
    if (effect.hasStreak) {
        const FxStreak& told = effect.streak;
        // The two edges lie one above the other on the z axis: with `low` 0.2 and `high` 1.2 the
        // ribbon is 1 wide.
        keep(host.AttachStreak({.left = effect.offset + Vector{0, 0, told.low},
                                .right = effect.offset + Vector{0, 0, told.high},
                                .lifetime = told.lifetime,
                                .fadeTime = told.fadeTime,
                                .materialId = told.material}));
    }
}

// What ends by itself stays where it began; the rest goes with the body.
void ObjectEffects::Emit(const FxDesc& effect, const Position& there, Playing& begun) {
    const DataID particles = effect.PickParticles();
    if (!particles) return;
    Position from = there;
    from.frame.origin += there.frame.LocalToGlobalVec(effect.offset);
    // What is played in this way gets no entry in `attached`, so End does not touch it.
    if (ParticleSystem::PlayAt(particles, from)) return;
    uint32_t system = 0;
    if (effect.place) {
        system = host.AttachParticlesAtLocation(particles, effect.place, effect.isUpright);
        // The same number may name a place or a bone. The place is tried first, and only the bone
        // takes the offset along.
        if (!system) system = host.AttachParticlesAtKey(particles, effect.place, effect.offset, effect.isUpright);
    } else {
        system = host.AttachParticlesAtOffset(particles, effect.offset, effect.isUpright);
    }
    if (system) begun.attached.push_back(system);
}

void ObjectEffects::Sound(const FxDesc& effect, Playing& begun) {
    SoundSystem* const sounds = SoundSystem::Get();
    const DataID sound = effect.PickSound();
    if (!sounds || !sound) return;
    uint32_t handle = 0;
    // A variation of 0.1 gives a pitch between 0.9 and 1.1.
    const float pitch = 1 + RandomFloat(-effect.pitchVariation, effect.pitchVariation);
    const bool isMusic = QualifiedDataID(sound).type == MifData::Type;  // somebody plays it
    const SoundDescriptor what{.id = sound,
                               .source = this,
                               .volume = effect.volume * begun.applied.intensity,
                               .pitch = pitch,
                               .group = isMusic ? SoundGroup::PlayerMusic : SoundGroup::Effects};
    if (sounds->PlaySound(what, &handle) && handle) begun.sounds.push_back(handle);
}

static bool IsLooping(uint32_t sound) {
    SoundSystem* const sounds = SoundSystem::Get();
    const SoundVoice* const voice = sounds ? sounds->FindVoice(sound) : nullptr;
    return voice && voice->IsLooping();
}

void ObjectEffects::End(const Playing& ended) {
    for (const uint32_t id : ended.attached)
        host.RemoveAttachment(id);
    for (const uint32_t sound : ended.sounds) {
        constexpr float FadeTime = 0.3f;
        if (SoundSystem::Get()) SoundSystem::Get()->StopLoop(sound, FadeTime);
    }
    if (!ended.changes.empty()) {
        // This strips the changes of the other effects too, so they are laid again at once. The
        // ended one is already out of `playing` and does not come back.
        host.RestoreMaterials();
        LayMaterials();
    }
    // The looks go last, when the attachments are off and the materials are in order, since the
    // thing may be made anew here.
    for (const FxDesc& look : ended.looks)
        ChangeLook(look, false);
}

void ObjectEffects::RenewMaterials() {
    if (std::ranges::all_of(playing, [](const Playing& each) { return each.changes.empty(); })) return;
    host.RestoreMaterials();  // the new look may have left some parts as they were
    LayMaterials();
}

void ObjectEffects::LayMaterials() {
    // From the oldest effect to the newest, so that they lie over each other in the order in which
    // they began.
    for (const Playing& each : playing) {
        for (const MaterialChange& change : each.changes)
            host.ChangeMaterials(change.kind, change.modifier, change.material);
    }
}

template <class Wanted>
bool ObjectEffects::RemoveIf(const Wanted& isWanted) {
    bool isAny = false;
    // Goes by index and asks for the size each time, because End calls the host, and that may lead
    // back here and change `playing`.
    for (size_t i = 0; i < playing.size();) {
        if (!isWanted(playing[i].applied)) {
            i++;
            continue;
        }
        const Playing ended = std::move(playing[i]);
        // The entry is moved out and erased before End: LayMaterials must not find it, and a
        // second removal meanwhile cannot end it twice. The index stays, as the next entry has
        // moved up to it.
        playing.erase(playing.begin() + static_cast<ptrdiff_t>(i));
        End(ended);
        isAny = true;
    }
    return isAny;
}

bool ObjectEffects::Remove(uint32_t effect) {
    return RemoveIf([effect](const Applied& each) { return each.effect == effect; });
}

void ObjectEffects::RemoveFrom(InstanceID source) {
    RemoveIf([source](const Applied& each) { return each.source == source; });
}

void ObjectEffects::Clear() {
    RemoveIf([](const Applied&) { return true; });
}

void ObjectEffects::CopyAppearance(std::vector<Applied>& out) const {
    for (const Playing& each : playing) {
        // An effect counts as lasting when it has something attached, a change of materials or
        // look, or a sound that still loops. One with only a single sound is left out.
        if (!each.attached.empty() || !each.changes.empty() || !each.looks.empty() ||
            std::ranges::any_of(each.sounds, IsLooping))
            out.push_back(each.applied);
    }
}

bool ObjectEffects::IsPlaying(uint32_t effect) const {
    return std::ranges::any_of(playing, [effect](const Playing& each) { return each.applied.effect == effect; });
}
