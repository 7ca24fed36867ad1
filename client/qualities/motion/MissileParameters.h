#pragma once

// How a thing that is thrown or shot flies, where it comes from and where it goes, and what it may hit.
//
// Parameters come in groups. Only groups that were set are packed, and a record laid over another brings only these.

#include <array>
#include <bit>
#include <initializer_list>

#include "client/data/DataID.h"
#include "client/physics/CollisionParameters.h"
#include "core/math/Position.h"

class MissileParameters : public PackObj {
public:
    // A word that holds a number or a float.
    struct Value {
        constexpr Value(uint32_t number = 0) : bits(number) {}
        constexpr Value(float number) : bits(std::bit_cast<uint32_t>(number)) {}
        uint32_t bits;
    };
    static constexpr uint32_t Groups = 18;
    static constexpr uint32_t Values = 35;

    MissileParameters();

    // Groups go by their number, from 1 on, and values by their place in the group, from 0 on. Setting begins at the
    // first value, and those that are not given stay.
    void SetGroup(uint32_t group, std::initializer_list<Value> newValues);
    // Groups 3, 4 and 11 have a switch in their second place.
    void ClearSwitch(uint32_t group) { SetGroup(group, {GetWord(group, 0), 0u}); }
    uint32_t GetWord(uint32_t group, uint32_t place) const;
    float GetFloat(uint32_t group, uint32_t place) const { return std::bit_cast<float>(GetWord(group, place)); }

    // Whether one of the groups with these bits is set.
    bool HasGroup(uint32_t bits) const { return flags & bits; }
    // Brings the groups that are set here.
    void LayOver(MissileParameters& other) const;

    bool Serialize(PackCursor& cursor) override;

private:
    uint32_t flags = 0;
    std::array<uint32_t, Values> values;
};

class MissileTargetingParameters : public PackObj {
public:
    enum Flag : uint32_t {
        FromObject = 0x1,
        FromPosition = 0x2,
        HasSpeed = 0x4,
        ToPosition = 0x8,
        ToObject = 0x10,
        Switch20 = 0x20,  // nothing heeds it, nor Switch100 and the fourth word
        AimsInCone = 0x40,
        HasPitch = 0x80,
        Switch100 = 0x100,
        HasReach = 0x200,
        AimsAllAround = 0x400,
        HasWordD = 0x800,
    };
    // An object, and where on it.
    struct ObjectPoint {
        InstanceID object = InstanceID::Null;
        float height = 0.75f;   // as a part of its own
        uint32_t isScaled = 0;  // the offset, with its size
        Vector offset{};

        bool Serialize(PackCursor& cursor);
    };

    bool IsSet(uint32_t bits) const { return flags & bits; }
    const ObjectPoint& Source() const { return source; }
    const ObjectPoint& Target() const { return target; }
    const Position& SourcePosition() const { return sourcePosition; }
    const Position& TargetPosition() const { return targetPosition; }
    float Speed() const { return speed; }
    float Pitch() const { return pitch; }
    float Reach() const { return reach; }
    uint32_t WordD() const { return wordD; }

    void SetSource(const ObjectPoint& point) { Set(FromObject, source, point); }
    void SetSource(const Position& position) { Set(FromPosition, sourcePosition, position); }
    void SetTarget(const ObjectPoint& point) { Set(ToObject, target, point); }
    void SetTarget(const Position& position) { Set(ToPosition, targetPosition, position); }
    void SetSpeed(float metres) { Set(HasSpeed, speed, metres); }
    void SetPitch(float degrees) { Set(HasPitch, pitch, degrees); }
    void SetReach(float metres) { Set(HasReach, reach, metres); }
    void SetWordD(uint32_t word) { Set(HasWordD, wordD, word); }
    void SetSwitch(Flag flag) { flags |= flag; }

    // A source here takes away the other's, of either kind; so does a target.
    void LayOver(MissileTargetingParameters& other) const;

    // With a source or target of both kinds, the object counts.
    bool Serialize(PackCursor& cursor) override;

private:
    template <class T>
    void Set(Flag flag, T& member, const T& value) {
        member = value;
        flags |= flag;
    }

    uint32_t flags = 0;
    ObjectPoint source;
    Position sourcePosition;
    Position targetPosition;
    ObjectPoint target;
    float speed = 0, pitch = 0, reach = 0;
    uint32_t wordD = 0;
};

struct MissileInfo : PackObj {
    DataID entity = 0;
    uint32_t heldAt = 0;  // until it flies: a place on who sends it out; 0: it is made when it flies
    MissileParameters parameters;
    MissileTargetingParameters targeting;
    CollisionParameters collision;
    bool copiesSource = false;  // looks like it, and not like the entity
    bool hidesSource = false;   // while the missile is held

    bool Serialize(PackCursor& cursor) override;
};
