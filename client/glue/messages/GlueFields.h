#pragma once

// What game messages are made of. Whoever wants to see the fields of any message, or to fill them, visits them as they
// pass (GlueMessageTable.h); a field of a new type gets a row here, and then no visitor can forget it:
//
//     class Printer final : public GlueFieldVisitor {
//     #define FIELD(Type) void Visit(Type& field) override { Print(field); }
//         GLUE_FIELDS(FIELD)
//     #undef FIELD
//     };

#include <cstdint>
#include <vector>

#include "core/InstanceID.h"
#include "core/PString.h"

class BehaviorParams;
class CharacterEntry;
class CharacterSet;
class MovementParameters;
class NameIdListRecord;
class PackBuffer;
class PhysicsDesc;
class PhysicsStory;
class Position;
class PositionUpdate;
class Qualities;
class StringInfo;
class VisualDesc;
class gmWeenieDesc;
struct GlueMessageHeader;
struct MissileTarget;
struct Vector;

// clang-format off
#define GLUE_FIELDS(FIELD)                                                                                             \
    FIELD(GlueMessageHeader) FIELD(InstanceID)                                                                         \
    FIELD(bool) FIELD(uint16_t) FIELD(uint32_t) FIELD(int32_t) FIELD(int64_t) FIELD(float) FIELD(double)               \
    FIELD(PString) FIELD(wpstring) FIELD(StringInfo) FIELD(std::vector<uint32_t>) FIELD(Vector) FIELD(Position)        \
    FIELD(CharacterEntry) FIELD(CharacterSet) FIELD(NameIdListRecord) FIELD(Qualities) FIELD(PackBuffer)               \
    FIELD(VisualDesc) FIELD(PhysicsDesc) FIELD(gmWeenieDesc) FIELD(BehaviorParams) FIELD(PhysicsStory)                 \
    FIELD(MovementParameters) FIELD(PositionUpdate) FIELD(MissileTarget)
// clang-format on

class GlueFieldVisitor {
public:
#define FIELD(Type) virtual void Visit(Type& field) = 0;
    GLUE_FIELDS(FIELD)
#undef FIELD

protected:
    ~GlueFieldVisitor() = default;
};
