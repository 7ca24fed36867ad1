#pragma once

// A place in the world: a cell, and a frame that is measured from the south-west corner of the cell's block. So two
// positions are compared through the offset between their blocks, never by their origins alone.

#include "core/ids/StringTables.h"
#include "core/math/Frame.h"
#include "core/math/Heading.h"
#include "core/math/LandDefs.h"
#include "core/math/Ray.h"

struct CellOrigin;

class Position {
public:
    Position() = default;
    Position(uint32_t cell, const Frame& placement) : cellId(cell), frame(placement) {}

    uint32_t cellId = 0;
    Frame frame;

    // An origin may lie outside of its block, but not farther away than the world is wide.
    bool IsValid() const {
        return LandDefs::IsValidCellId(cellId) && frame.IsValid() && LandDefs::IsWithinReach(frame.origin);
    }
    bool IsEqual(const Position& other) const { return cellId == other.cellId && frame.IsEqual(other.frame); }

    // `other` is the position in whose axes the point is given. The first answer is in the coordinates of this
    // position's block, the second in this position's own axes.
    Vector LocalToGlobal(const Position& other, const Vector& point) const {
        return other.frame.LocalToGlobal(point) + LandDefs::BlockOffset(cellId, other.cellId);
    }
    Vector LocalToLocal(const Position& other, const Vector& point) const {
        return frame.GlobalToLocal(LocalToGlobal(other, point));
    }
    Vector LocalToGlobalVec(const Vector& v) const { return frame.LocalToGlobalVec(v); }
    Vector GlobalToLocalVec(const Vector& v) const { return frame.GlobalToLocalVec(v); }
    // From here to a point given in the other's axes, in the coordinates of this position's block.
    Ray RayTo(const Position& other, const Vector& point) const {
        return Ray::Between(frame.origin, LocalToGlobal(other, point));
    }

    Vector GetOffset(const Position& to) const {
        return to.frame.origin + LandDefs::BlockOffset(cellId, to.cellId) - frame.origin;
    }
    float Distance(const Position& to) const { return GetOffset(to).Length(); }
    float DistanceSquared(const Position& to) const { return GetOffset(to).LengthSquared(); }
    float HorizontalDistance(const Position& to) const { return GetOffset(to).HorizontalLength(); }
    float HorizontalDistanceSquared(const Position& to) const { return GetOffset(to).HorizontalLengthSquared(); }
    // 0 for what is too near to lie in any direction.
    Heading HeadingTo(const Position& to) const { return Heading::FromOffset(GetOffset(to)); }
    // The same, seen along this position's own way ahead.
    Heading RelativeHeading(const Position& to) const { return Heading::FromOffset(GlobalToLocalVec(GetOffset(to))); }
    float PitchTo(const Position& to) const;  // degrees
    // The gap between two upright cylinders that stand on the positions; 0 when they touch.
    static float CylinderDistance(float radius1, float height1, const Position& position1, float radius2, float height2,
                                  const Position& position2) {
        return std::sqrt(CylinderDistanceSquared(radius1, height1, position1, radius2, height2, position2));
    }
    static float CylinderDistanceSquared(float radius1, float height1, const Position& position1, float radius2,
                                         float height2, const Position& position2);
    // Where the other stands around a body of this height, one bit of each group: 1, 2, 4 its upper, middle and lower
    // third; 8 left, 16 right; 32 in front, 64 behind.
    uint32_t RelativeSector(float height, const Position& other) const;

    void SetHeading(const Heading& heading) { frame.SetHeading(heading); }
    void SetCellAndOrigin(const CellOrigin& place);
    void SetCellAndOrigin(const Position& other);
    void TranslateLocal(const Vector& v) { frame.origin += LocalToGlobalVec(v); }
    // Both blend from a to b and stay in a's cell.
    void InterpolateOrigin(const Position& a, const Position& b, float t);
    void Interpolate(const Position& a, const Position& b, float t);
    // Finds the outdoor cell that holds the origin, and measures from its block. Cell 0 outside of the world.
    bool AdjustToOutside() { return AdjustToOutside(cellId, frame.origin); }
    static bool AdjustToOutside(uint32_t& cellId, Vector& origin);

    // "0x12340001 [x y z] w x y z". Read, the four last numbers may be one, a heading in degrees.
    wpstring ToString() const;
    [[nodiscard]] bool FromString(const wpstring& text);

    // Places on the map: "49.8S, 0.4E". A map knows outdoor cells alone, and nothing within them; whoever comes from
    // one stands in the middle of the cell, or in cell 0 when there is none.
    wpstring ToMapText() const;
    [[nodiscard]] bool FromMapText(const wpstring& text);
    bool SetFromMapCoordinates(float eastWest, float northSouth);
    // The same as a text of the string tables. `StringInfo` is the reference to one.
    template <class StringInfo>
    void ToMapCoordinates(StringInfo& text) const;

    // Global cell coordinates: "1023 511".
    wpstring ToGlobalXYText() const;
    [[nodiscard]] bool FromGlobalXYText(const wpstring& text);
    bool SetFromGlobalXY(int32_t x, int32_t y) { return SetToCellCenter(LandDefs::CellIdFromGlobalXY(x, y)); }
    int32_t GetGlobalCellX() const;  // -1 indoors
    int32_t GetGlobalCellY() const;

    // False when the position's frame is not valid; it is kept all the same.
    bool Serialize(PackCursor& cursor) { return PackUInt32(cursor, cellId) && frame.Serialize(cursor); }

private:
    bool SetToCellCenter(uint32_t outdoorCell);
};

template <class StringInfo>
void Position::ToMapCoordinates(StringInfo& text) const {
    float northSouth, eastWest;
    if (!LandDefs::CellIdToMapCoordinates(cellId, northSouth, eastWest)) {
        text.Set(StringHash("Inside"), string_table::Map);
        return;
    }
    text.Set(StringHash("RealMapCoords"), string_table::Map);
    text.SetVariableFloat(StringHash("NUM1"), std::fabs(northSouth), 1);
    text.SetVariableToken(StringHash("DIR1"), StringHash(northSouth < 0 ? "South" : "North"));
    text.SetVariableFloat(StringHash("NUM2"), std::fabs(eastWest), 1);
    text.SetVariableToken(StringHash("DIR2"), StringHash(eastWest < 0 ? "West" : "East"));
}
