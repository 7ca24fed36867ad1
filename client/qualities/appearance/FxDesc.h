#pragma once

// What is played when an effect fires on an object. It has many members, and nearly all of them are usually at their
// defaults, so only the others are packed (core/PresentMembers.h).

#include <array>
#include <vector>

#include "client/data/properties/EntityDesc.h"
#include "client/qualities/appearance/IconDesc.h"
#include "core/FlatTable.h"
#include "core/math/Vector.h"
#include "core/math/Waveform.h"

// What it leaves on the ground, as long as it is wide: something between two sizes, by chance.
struct FxMark {
    ColorWord color;
    Vector offset;  // in the axes of its place
    Vector direction{0, 1, 0};
    DataID material = 0;  // of an instance
    uint32_t wordA = 0;   // nothing heeds it, nor wordB
    float lifetime = 1;   // seconds
    uint32_t wordB = 0;
    float smallest = 0.1f;  // metres
    float largest = 1;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each);
};

// How it shines.
struct FxLight {
    DataID id = 0;
    Vector offset;       // in the body's axes
    float fadeTime = 1;  // seconds in which it comes, and goes
    ColorWord color;
    Waveform range, intensity, third;  // metres, and how strong; nothing heeds the last

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each);
};

// What is held meanwhile: a setup, and the place where it is held.
struct FxThing {
    EntityDesc entity;
    uint32_t place = 0;
    float number = 0.25f;  // nothing heeds it

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each) {
        each("entity", Always, &FxThing::entity);
        each("place", Always, &FxThing::place);
        each("number", Always, &FxThing::number);
    }
};

// The ribbon that it leaves behind as it moves. Its edges are two points above one another.
struct FxStreak {
    DataID material = 0;  // of an instance; without one it glows
    float low = 0;        // metres
    float high = 0;
    float lifetime = 0;  // seconds in which it grows; 0: as long as the effect lasts
    float fadeTime = 0;

    bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
    template <class Each>
    static void Members(Each each) {
        each("material", Always, &FxStreak::material);
        each("low", Always, &FxStreak::low);
        each("high", Always, &FxStreak::high);
        each("fade_time", Always, &FxStreak::fadeTime);
        each("lifetime", Always, &FxStreak::lifetime);
    }
};

class FxDesc : public PackObj {
public:
    using IdList = std::vector<DataID>;

    // --- what is seen and heard (client/scene/body/ObjectEffects.h) ---
    uint32_t place = 0;      // where: a named place or a bone; 0 is the thing itself
    Vector offset;           // from there, in its axes
    uint32_t isUpright = 0;  // whatever way the place is turned
    IdList particles;        // one of them, by chance
    IdList sounds;           // the same
    float volume = 1;
    float pitchVariation = 0;  // 0.05 is a twentieth lower or higher
    uint32_t hasMark = 0;
    FxMark mark;
    // Laid over materials of that kind (PartArray).
    uint32_t materialKind = 0;
    DataID materialModifier = 0;
    DataID material = 0;
    DataID camera = 0;  // what the player's view does
    // For as long as the effect lasts.
    uint32_t hasLight = 0;
    FxLight light;
    uint32_t hasThing = 0;
    FxThing thing;
    uint32_t hasStreak = 0;
    FxStreak streak;
    uint32_t isUnseen = 0;  // the thing itself, and what it holds
    // A setting of its look, by an appearance table.
    DataID lookTable = 0;
    uint32_t lookKey = 0;
    float lookValue = 0;
    // A parameter of all that it holds: its value meanwhile and afterwards, and the seconds until each.
    uint32_t heldParameter = 0;
    std::array<float, 4> heldValues{1, 1, 1, 1};
    // Only for who wants to see it: particles of steps, and blood of at least that amount and of that hue.
    uint32_t isFootstep = 0;
    uint32_t leastGore = 0;
    uint32_t goreHue = 0;

    // --- what nothing heeds yet ---
    uint32_t switchA = 1;
    uint32_t switchB = 1;
    FlatTable<uint32_t, uint32_t> keys{32};
    IdList listB;
    std::array<uint32_t, 2> pairN{};
    uint32_t wordY1 = 0;
    uint32_t wordY2 = 0;
    uint32_t wordY3 = 0;
    float extra1 = 15;
    uint32_t extra2 = 0;
    uint32_t extra3 = 0;
    uint32_t extra4 = 0;
    uint32_t extra5 = 0;
    uint32_t extra6 = 0;
    uint32_t extra7 = 0;
    uint32_t extra8 = 0;
    uint32_t extra9 = 0;

    template <class Each>
    static void Members(Each each);

    void Reset() { *this = FxDesc(); }
    uint64_t PresenceMask() const;
    // One of the ids by chance; 0 when there is none.
    DataID PickParticles() const { return PickFrom(particles); }
    DataID PickSound() const { return PickFrom(sounds); }
    void CollectDataIds(QualifiedDataIDSet& out) const;
    // Reading begins with a reset.
    bool Serialize(PackCursor& cursor) override;

private:
    static DataID PickFrom(const IdList& list);
};

template <class Each>
void FxMark::Members(Each each) {
    each("color", Always, &FxMark::color);
    each("offset", Always, &FxMark::offset);
    each("direction", Always, &FxMark::direction);
    each("material", Always, &FxMark::material);
    each("word_a", Always, &FxMark::wordA);
    each("lifetime", Always, &FxMark::lifetime);
    each("word_b", Always, &FxMark::wordB);
    each("smallest", Always, &FxMark::smallest);
    each("largest", Always, &FxMark::largest);
}

template <class Each>
void FxLight::Members(Each each) {
    each("color", Always, &FxLight::color);
    each("id", Always, &FxLight::id);
    each("offset", Always, &FxLight::offset);
    each("fade_time", Always, &FxLight::fadeTime);
    each("range", Always, &FxLight::range);
    each("intensity", Always, &FxLight::intensity);
    each("third", Always, &FxLight::third);
}

template <class Each>
void FxDesc::Members(Each each) {
    constexpr uint64_t High = uint64_t{1} << 32;
    each("particles", 0x1, &FxDesc::particles);
    each("list_b", High * 0x80, &FxDesc::listB);
    each("sounds", 0x2, &FxDesc::sounds);
    each("material_modifier", 0x4, &FxDesc::materialModifier);
    each("material", 0x8, &FxDesc::material);
    each("pair_n", 0x10, &FxDesc::pairN);
    each("look_value", 0x20, &FxDesc::lookValue);
    each("volume", 0x40, &FxDesc::volume);
    each("place", 0x80, &FxDesc::place);
    each("is_upright", 0x100, &FxDesc::isUpright);
    each("offset", 0x200, &FxDesc::offset);
    each("has_mark", 0x400, &FxDesc::hasMark);
    each("mark", 0x400, &FxDesc::mark, Accompanies());
    each("least_gore", 0x800, &FxDesc::leastGore);
    each("gore_hue", 0x1000, &FxDesc::goreHue);
    each("material_kind", 0x2000, &FxDesc::materialKind);
    each("is_footstep", 0x4000, &FxDesc::isFootstep);
    each("held_parameter", 0x8000, &FxDesc::heldParameter);
    each("held_values", 0x8000, &FxDesc::heldValues, Accompanies());
    each("is_unseen", 0x10000, &FxDesc::isUnseen);
    each("camera", 0x20000, &FxDesc::camera);
    each("extra_1", 0x40000, &FxDesc::extra1);
    each("pitch_variation", High * 0x20, &FxDesc::pitchVariation);
    each("extra_2", 0x80000, &FxDesc::extra2);
    each("extra_3", 0x100000, &FxDesc::extra3);
    each("extra_4", 0x200000, &FxDesc::extra4);
    each("extra_5", 0x400000, &FxDesc::extra5);
    each("extra_8", 0x800000, &FxDesc::extra8);
    each("extra_7", High * 0x8, &FxDesc::extra7);
    each("extra_9", 0x1000000, &FxDesc::extra9);
    each("switch_a", 0x2000000, &FxDesc::switchA);
    each("switch_b", 0x4000000, &FxDesc::switchB);
    each("keys", 0x8000000, &FxDesc::keys);
    each("word_y2", 0x10000000, &FxDesc::wordY2);
    each("word_y1", 0x20000000, &FxDesc::wordY1);
    each("extra_6", 0x40000000, &FxDesc::extra6);
    each("has_light", 0x80000000, &FxDesc::hasLight);
    each("light", 0x80000000, &FxDesc::light, Accompanies());
    each("has_streak", High * 0x2, &FxDesc::hasStreak);
    each("streak", High * 0x2, &FxDesc::streak, Accompanies());
    each("has_thing", High * 0x1, &FxDesc::hasThing);
    each("thing", High * 0x1, &FxDesc::thing, Accompanies());
    each("look_key", High * 0x4, &FxDesc::lookKey);
    each("look_table", High * 0x10, &FxDesc::lookTable);
    each("word_y3", High * 0x40, &FxDesc::wordY3);
}
