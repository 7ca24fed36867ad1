/*
 * Measures between positions, moves them to other cells and turns them into text and back. An
 * origin means something only together with its cell, so offsets between positions go through
 * GetOffset or LocalToLocal, and a change of cell also rewrites the origin or keeps it in the same
 * block's terms. The readers of map and global coordinates all end in SetToCellCenter, which knows
 * outdoor cells alone.
 */
#include "core/math/Position.h"

#include "core/math/CellOrigin.h"

float Position::PitchTo(const Position& to) const {
    const Vector offset = GetOffset(to);
    const float length = offset.Length();
    // The arcsine of the rise over the whole length, so a place higher up has a positive pitch: an
    // offset of (0, 3, 3) gives 45 degrees.
    return length < Tolerance ? 0 : static_cast<float>(ArcSine(offset.z / length) * 57.29577951308232);
}

float Position::CylinderDistanceSquared(float radius1, float height1, const Position& position1, float radius2,
                                        float height2, const Position& position2) {
    const float z1 = position1.frame.origin.z, z2 = position2.frame.origin.z;
    // Overlap in either direction counts as 0. With radii of 1 and centres 5 apart, aside is 3;
    // with z1 = 10, z2 = 2 and height2 = 4, above is 4, and the answer is 25. Heights are compared
    // directly, without a block offset.
    const float aside = std::max(0.0f, position1.HorizontalDistance(position2) - (radius1 + radius2));
    const float above = std::max(0.0f, z1 > z2 ? z1 - (z2 + height2) : z2 - (z1 + height1));
    return aside * aside + above * above;
}

uint32_t Position::RelativeSector(float height, const Position& other) const {
    const Vector place = LocalToLocal(other, Vector::Zero);
    // Below the feet still counts as the lower third and above the head as the upper. For a height
    // of 1.8, a place at (-1, 2, 1.5) gives 1 | 8 | 32 = 41.
    const uint32_t third = place.z < height * 0.333333333f ? 4 : place.z < height * 0.66666667f ? 2 : 1;
    return third | (place.x < 0 ? 8 : 16) | (place.y < 0 ? 64 : 32);
}

void Position::SetCellAndOrigin(const CellOrigin& place) {
    // Cell and origin change together; the rotation stays.
    cellId = place.cellId;
    frame.origin = place.origin;
}

void Position::SetCellAndOrigin(const Position& other) {
    SetCellAndOrigin(CellOrigin{other.cellId, other.frame.origin});
}

void Position::InterpolateOrigin(const Position& a, const Position& b, float t) {
    // Worked out before anything is written, so that a or b may be this very position.
    const Vector place = a.frame.origin + a.GetOffset(b) * t;
    cellId = a.cellId;
    frame.origin = place;
}

void Position::Interpolate(const Position& a, const Position& b, float t) {
    InterpolateOrigin(a, b, t);
    frame.InterpolateRotation(a.frame, b.frame, t);
}

bool Position::AdjustToOutside(uint32_t& cellId, Vector& origin) {
    Vector place = origin;
    // Keeps a tiny rounding error at the block's edge from deciding which cell is found.
    if (IsNearZero(place.x)) place.x = 0;
    if (IsNearZero(place.y)) place.y = 0;
    int32_t x, y;
    const uint32_t outside = LandDefs::GetOutdoorCellXY(cellId, place, x, y) ? LandDefs::CellIdFromGlobalXY(x, y) : 0;
    // The offset needs the old cell, so cellId is replaced only afterwards. When no cell is found,
    // the origin stays and the cell becomes 0.
    if (outside) origin = place + LandDefs::BlockOffset(outside, cellId);
    cellId = outside;
    return outside != 0;
}

wpstring Position::ToString() const {
    const Vector& place = frame.origin;
    const Quaternion& turn = frame.GetRotation();
    wpstring text;
    text.Format(u"0x%08X [%f %f %f] %f %f %f %f", cellId, place.x, place.y, place.z, turn.w, turn.x, turn.y, turn.z);
    return text;
}

bool Position::FromString(const wpstring& text) {
    Vector& place = frame.origin;
    Quaternion turn;
    // The fields are read straight into this position, so a text that fails midway may leave the
    // cell and origin changed.
    const int fields = platform::Scan(text.Text(), u"0x%08X [%f %f %f] %f %f %f %f", &cellId, &place.x, &place.y,
                                      &place.z, &turn.w, &turn.x, &turn.y, &turn.z);
    if (fields == 8) {
        frame.SetRotation(turn);
    } else if (fields == 5) {
        // With five fields, the number read into turn.w is the heading: "0x12340001 [1 2 3] 90"
        // faces 90 degrees.
        SetHeading(Heading(turn.w));
    }
    return fields == 8 || fields == 5;
}

wpstring Position::ToMapText() const {
    float northSouth, eastWest;
    if (!LandDefs::CellIdToMapCoordinates(cellId, northSouth, eastWest)) return u"<error>";
    const auto letter = [](float value, const char16_t* below, const char16_t* above) {
        // The sign is taken before rounding, so -0.04 becomes "0.0" with its letter, while an
        // exact 0 has none.
        return value < 0 ? below : value > 0 ? above : u"";
    };
    wpstring text;
    text.Format(u"%.1f%s, %.1f%s", std::fabs(northSouth), letter(northSouth, u"S", u"N"), std::fabs(eastWest),
                letter(eastWest, u"W", u"E"));
    return text;
}

bool Position::FromMapText(const wpstring& text) {
    float northSouth, eastWest;
    char first, second = 0;
    const auto matches = [&](const char16_t* format) {
        // Three fields are enough, because the last letter may be missing; second then keeps its
        // 0.
        return platform::Scan(text.Text(), format, &northSouth, &first, &eastWest, &second) >= 3;
    };
    if (!matches(u"%f%hC %f%hC") && !matches(u"%f%hC, %f%hC")) return false;
    // Whether the letter is one of the two; the second one negates the number. A zero has none: in the place of its
    // letter stand the comma and the end.
    const auto apply = [](char letter, char positive, char negative, float& number) {
        if (letter == ',' || letter == 0) return number == 0;
        // Clearing this bit turns a small ASCII letter into its capital, so "s" is read like "S".
        const char upper = static_cast<char>(letter & ~0x20);
        if (upper == negative) number = -number;
        return upper == negative || upper == positive;
    };
    // The text names north-south first, the setter east-west. The position is not touched until
    // both letters are accepted.
    return apply(first, 'N', 'S', northSouth) && apply(second, 'E', 'W', eastWest) &&
           SetFromMapCoordinates(eastWest, northSouth);
}

bool Position::SetFromMapCoordinates(float eastWest, float northSouth) {
    uint32_t cell;
    LandDefs::MapCoordinatesToCellId(eastWest, northSouth, cell);
    return SetToCellCenter(cell);
}

wpstring Position::ToGlobalXYText() const {
    int32_t x, y;
    if (!LandDefs::GetGlobalCellXY(cellId, x, y)) return u"<error>";
    wpstring text;
    text.Format(u"%d %d", x, y);
    return text;
}

bool Position::FromGlobalXYText(const wpstring& text) {
    int32_t x, y;
    return platform::Scan(text.Text(), u"%d %d", &x, &y) == 2 && SetFromGlobalXY(x, y);
}

int32_t Position::GetGlobalCellX() const {
    int32_t x, y;
    return LandDefs::GetGlobalCellXY(cellId, x, y) ? x : -1;
}

int32_t Position::GetGlobalCellY() const {
    int32_t x, y;
    return LandDefs::GetGlobalCellXY(cellId, x, y) ? y : -1;
}

bool Position::SetToCellCenter(uint32_t outdoorCell) {
    cellId = outdoorCell;
    if (cellId == 0) return false;
    // The index counts cells within the block: its upper bits are the column along x, its lower
    // bits the row along y. Index 0 gives half a cell length for both. Height and rotation stay as
    // they were.
    const auto index = static_cast<int32_t>((cellId & LandDefs::CellMask) - LandDefs::FirstOutdoorCell);
    const auto middle = [](int32_t cell) {
        return static_cast<float>(cell) * LandDefs::CellLength() + LandDefs::HalfCellLength();
    };
    frame.origin.x = middle(index >> LandDefs::CellShift());
    frame.origin.y = middle(index & LandDefs::CellIndexMask());
    return true;
}
