#pragma once

// Where an object is, how it moves and what it does, as the server tells it when the object appears; and the stamps by
// which later messages about it are put in order.

#include <algorithm>

#include "client/qualities/motion/BehaviorParams.h"
#include "core/math/Position.h"

class PhysicsDesc : public PackObj {
public:
    // To what it is attached, and where on it.
    struct ParentLink {
        InstanceID id = InstanceID::Null;
        uint32_t placement = 0;
        uint16_t stamp = 0;

        bool Serialize(PackCursor& cursor);
        template <class Each>
        static void Members(Each each) {
            each("id", Always, &ParentLink::id);
            each("placement", Always, &ParentLink::placement);
            each("stamp", Always, &ParentLink::stamp);
        }
    };
    // These two begin as zeros in their tables.
    struct MotionParameter {
        float target, rate;

        bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
        template <class Each>
        static void Members(Each each) {
            each("target", Always, &MotionParameter::target);
            each("rate", Always, &MotionParameter::rate);
        }
    };
    struct Effect {
        float strength;
        InstanceID source;

        bool Serialize(PackCursor& cursor) { return PackMembers(cursor, *this); }
        template <class Each>
        static void Members(Each each) {
            each("strength", Always, &Effect::strength);
            each("source", Always, &Effect::source);
        }
    };
    // In the order of the keys. Entries move when others come.
    template <class T>
    class Table {
    public:
        using value_type = std::pair<uint32_t, T>;

        bool IsEmpty() const { return entries.empty(); }
        auto begin() const { return entries.begin(); }
        auto end() const { return entries.end(); }
        // Null when there is none.
        const T* Find(uint32_t key) const {
            const auto place = const_cast<Table*>(this)->PlaceOf(key);
            return place != entries.end() && place->first == key ? &place->second : nullptr;
        }
        // A new one when there is none.
        T& operator[](uint32_t key) {
            const auto place = PlaceOf(key);
            if (place != entries.end() && place->first == key) return place->second;
            return entries.insert(place, {key, T()})->second;
        }
        void Remove(uint32_t key) {
            std::erase_if(entries, [key](const value_type& each) { return each.first == key; });
        }
        // False when there is one.
        bool Insert(uint32_t key, const T& value) {
            if (Find(key)) return false;
            (*this)[key] = value;
            return true;
        }
        // Of a key that comes twice, the first counts.
        bool Serialize(PackCursor& cursor);

    private:
        auto PlaceOf(uint32_t key) { return std::ranges::lower_bound(entries, key, {}, &value_type::first); }

        std::vector<value_type> entries;
    };

    uint32_t flags = 0;  // as they were packed last
    uint32_t wordA = 0;  // nothing heeds it, nor vector2 and wordC
    Position position;
    Vector velocity;
    Vector vector2;
    Vector omega;
    Vector impulse;
    float motionScale = 1;
    float jumpScale = 1;
    InstanceID target = InstanceID::Null;
    float gazePitch = 1;
    float gazeHeading = 1;
    // Of what flies already: to whom, or where.
    InstanceID goalObject = InstanceID::Null;
    Position goalPlace;
    Vector goalVelocity;
    uint32_t remoteFloat = 0;  // not packed; nothing heeds these four
    uint32_t remoteValue = 0;
    uint32_t remoteSwitchA = 0;
    uint32_t remoteSwitchB = 0;
    ParentLink parent;
    uint32_t wordC = 0;
    uint32_t style = 0;
    BehaviorList motions;
    Table<MotionParameter> parameters;
    Table<Effect> effects;
    std::array<uint16_t, 4> stamps{};
    uint16_t instanceStamp = 0;
    uint16_t messageSequence = 0;

    // When reading, members that the bytes lack stay as they are, but controls are 0 then. A place or movement that is
    // no number is refused.
    bool Serialize(PackCursor& cursor) override;

    template <class Each>
    static void Members(Each each);

private:
    bool IsFinite() const;
};

template <class T>
bool PhysicsDesc::Table<T>::Serialize(PackCursor& cursor) {
    if (!PackField(cursor, entries)) return false;
    const auto disorder = std::ranges::adjacent_find(entries, std::ranges::greater_equal(), &value_type::first);
    if (disorder == entries.end()) return true;
    std::ranges::stable_sort(entries, {}, &value_type::first);
    const auto repeated = std::ranges::unique(entries, {}, &value_type::first);
    entries.erase(repeated.begin(), repeated.end());
    return true;
}

template <class Each>
void PhysicsDesc::Members(Each each) {
    const auto hasCell = [](const Position& value, const Position&) { return value.cellId != 0; };
    const auto hasParent = [](const ParentLink& value, const ParentLink&) { return value.id != InstanceID::Null; };
    each("instance_stamp", Always, &PhysicsDesc::instanceStamp);
    each("message_sequence", Always, &PhysicsDesc::messageSequence);
    each("style", 0x80, &PhysicsDesc::style);
    each("motions", 0x1, &PhysicsDesc::motions);
    each("parameters", 0x2, &PhysicsDesc::parameters);
    each("word_a", 0x20000, &PhysicsDesc::wordA);
    each("position", 0x8000, &PhysicsDesc::position, hasCell);
    each("parent", 0x20, &PhysicsDesc::parent, hasParent);
    each("word_c", 0x100, &PhysicsDesc::wordC);
    each("velocity", 0x4, &PhysicsDesc::velocity);
    each("impulse", 0x400000, &PhysicsDesc::impulse);
    each("motion_scale", 0x800000, &PhysicsDesc::motionScale);
    each("jump_scale", 0x1000000, &PhysicsDesc::jumpScale);
    each("vector_2", 0x8, &PhysicsDesc::vector2);
    each("omega", 0x10, &PhysicsDesc::omega);
    each("target", 0x2000000, &PhysicsDesc::target);
    each("gaze_pitch", 0x4000000, &PhysicsDesc::gazePitch);
    each("gaze_heading", 0x8000000, &PhysicsDesc::gazeHeading);
    each("goal_object", 0x400, &PhysicsDesc::goalObject);
    each("goal_place", 0x800, &PhysicsDesc::goalPlace, hasCell);
    each("goal_velocity", 0x1000, &PhysicsDesc::goalVelocity);
    each("effects", 0x200, &PhysicsDesc::effects);
    each("stamps", Always, &PhysicsDesc::stamps);
}
