#pragma once

// What an object is told to notice: where, whom, and what it needs to see for that; and one thing that it noticed.

#include <array>

#include "client/physics/EtherealTypes.h"
#include "client/qualities/motion/DetectionVolume.h"

struct DetectionReportType : PackObj {
    uint64_t mask = 0;

    uint32_t Low() const { return static_cast<uint32_t>(mask); }
    uint32_t High() const { return static_cast<uint32_t>(mask >> 32); }
    void SetLow(uint32_t bits) { mask = (mask & ~uint64_t{UINT32_MAX}) | bits; }
    void SetHigh(uint32_t bits) { mask = uint64_t{bits} << 32 | Low(); }

    bool Serialize(PackCursor& cursor) override { return PackUInt64(cursor, mask); }
};

class DetectionProfile : public PackObj {
public:
    DetectionReportType reportKinds;
    Position position;
    InstanceID object = InstanceID::Null;
    uint32_t wordA = 0;  // nobody sets it
    float level = 0;
    float distance = 0;  // from the origin

    // By places from 0 to 3. Others hold nothing and take nothing.
    uint32_t GetInt(uint32_t place) const { return place < integers.size() ? integers[place] : 0; }
    float GetFloat(uint32_t place) const { return place < floats.size() ? floats[place] : 0; }
    bool SetInt(uint32_t place, uint32_t value) { return SetAt(integers, place, value); }
    bool SetFloat(uint32_t place, float value) { return SetAt(floats, place, value); }

    bool Serialize(PackCursor& cursor) override;

private:
    template <class T>
    static bool SetAt(std::array<T, 4>& block, uint32_t place, T value) {
        if (place >= block.size()) return false;
        block[place] = value;
        return true;
    }

    std::array<uint32_t, 4> integers{};
    std::array<float, 4> floats{};
};

class DetectionParameters : public PackObj {
public:
    uint32_t options = 0;
    // Where it looks from: the origin, or else a place on the looker, whose height is told as a part of his own.
    Position origin;
    uint32_t isFromLooker = 1;
    float eyeHeight = 0.5f;
    uint32_t isEyeOffsetScaled = 0;
    Vector eyeOffset;
    Vector way;                     // that it looks, without a target
    uint32_t acceptFailedLine = 0;  // look on from where the line of sight ended
    uint32_t wordB = 0;             // nothing heeds it
    // What it looks at, and where on it.
    InstanceID target = InstanceID::Null;
    float targetHeight = 0;
    uint32_t isTargetOffsetScaled = 0;
    Vector targetOffset;
    float aimDistanceLimit = 0;
    EtherealPhysicsType physicsFilter;
    EtherealWeenieType weenieFilter;
    uint32_t enabled = 1;  // not packed
    DetectionVolume volume;
    DetectionReportType reportKinds;
    EtherealWeenieType::List includeList;
    EtherealWeenieType::List excludeList;
    EtherealPhysicsType secondPhysicsFilter;
    EtherealWeenieType secondWeenieFilter;

    void SetOrigin(const Position& position);
    void SetLooker(float height, uint32_t isOffsetScaled, const Vector& newWay);
    bool Includes(InstanceID id) const { return Has(includeList, id); }
    bool Excludes(InstanceID id) const { return Has(excludeList, id); }
    // Without a list of those who may be noticed, everybody may.
    bool Accepts(InstanceID id) const { return !Excludes(id) && (includeList.IsEmpty() || Includes(id)); }
    bool Include(InstanceID id) { return Includes(id) || includeList.Add(id); }
    bool Exclude(InstanceID id) { return Excludes(id) || excludeList.Add(id); }
    // The target is all that is looked for.
    bool IsSingleTarget() const {
        return target != InstanceID::Null && includeList.Count() == 1 && includeList[0] == target;
    }

    bool Serialize(PackCursor& cursor) override;

private:
    static bool Has(const EtherealWeenieType::List& list, InstanceID id) {
        return std::find(list.begin(), list.end(), id) != list.end();
    }
};
