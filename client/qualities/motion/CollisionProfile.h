#pragma once

// What came of a collision: whom an object met or left, which of the properties that it watches changed, and where.

#include <array>

#include "client/data/properties/BaseProperty.h"
#include "core/InstanceID.h"
#include "core/PackFields.h"

// A watched property of something, and how that of another compares.
class CollideProperty : public PackObj {
public:
    enum class State : uint32_t { Ended = 0, Begun = 1, Accepted = 2, Equal = 3 };

    uint32_t number = 0;
    State state = State::Equal;
    BaseProperty property;

    void Init(const BaseProperty& watched, uint32_t newNumber) { *this = CollideProperty(newNumber, watched); }
    uint32_t GetName() const { return property.GetName(); }
    // The game's data describe such a property.
    bool HasDescriptor() const;
    void Update(const BaseProperty& other);

    CollideProperty() = default;
    CollideProperty(uint32_t newNumber, const BaseProperty& watched)
        : number(newNumber), state(State::Ended), property(watched) {}

    bool Serialize(PackCursor& cursor) override { return PackFields(cursor, number, state, property); }
};

struct ObjCollisionProfile {
    InstanceID object = InstanceID::Null;
    uint32_t state = 1;
    uint32_t isLetThrough = 0;  // or lets through

    bool Serialize(PackCursor& cursor) { return PackFields(cursor, object, state, isLetThrough); }
};

class CollisionProfile : public PackObj {
public:
    // 0 and 2 tell that there is a value.
    enum class Part : uint32_t { Value = 0, WithoutValue = 1, OtherValue = 2, Unset = 3 };
    // Whose properties have changed.
    enum Owner : uint8_t { Others, Water, Floor, Self, OwnerCount };

    std::vector<ObjCollisionProfile> reports;
    std::array<std::vector<CollideProperty>, OwnerCount> properties;
    Part impactState = Part::Unset;
    Part bodyState = Part::Unset;
    // How hard it hit something, or was hit.
    Vector impactNormal;
    float impactSpeed = 0;
    std::array<float, 4> body{};  // nobody sets it

    bool HasContent() const;
    void AddReport(ObjCollisionProfile report, bool begins);
    // Null when there is none.
    const ObjCollisionProfile* FindReport(InstanceID object) const;
    bool GetImpact(Vector& normal, float& speed) const;
    bool GetBody(std::array<float, 4>& values) const;

    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, reports, properties, impactState, bodyState, impactNormal, impactSpeed, body);
    }
};

// What an object remembers of another that it touches.
struct ContactRecord {
    double lastSeen = 0;
    uint32_t isActive = 0;
    uint32_t isForced = 0;
    ObjCollisionProfile report;
    uint32_t isQuiet = 0;  // nobody hears of it
    uint32_t isChanged = 0;

    InstanceID Object() const { return report.object; }
    bool Serialize(PackCursor& cursor) {
        return PackFields(cursor, lastSeen, isActive, isForced, report, isQuiet, isChanged);
    }
};

class WatchedPropertySet : public PackObj {
public:
    uint32_t number = 0;  // of the object
    InstanceID object = InstanceID::Null;
    double lastSeen = 0;
    uint32_t isActive = 0;
    uint32_t isForced = 0;
    std::vector<CollideProperty> properties;

    // Null past the end.
    const CollideProperty* Get(size_t index) const { return index < properties.size() ? &properties[index] : nullptr; }
    void Add(const CollideProperty& property) { properties.push_back(property); }
    // Those that have a descriptor, as begun or ended.
    void ReportAll(CollisionProfile& profile, bool begins);

    bool Serialize(PackCursor& cursor) override {
        return PackFields(cursor, number, object, lastSeen, isActive, isForced, properties);
    }
};
