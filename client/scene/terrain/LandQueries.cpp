// What others ask of the near land, and change in it, while it is drawn.

#include <algorithm>
#include <cmath>

#include "client/data/FetchData.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "core/math/Scalar.h"

// Blocks in columns from the west, each from the south, and the squares of a block in the same way.
size_t LandBlockRenderer::PlaceOfQuad(const LandBlock& block, int32_t x, int32_t y) const {
    // With a radius of 1 and, say, 8 squares to a side, the middle block has number 1 * 3 + 1 = 4,
    // and its square (2, 5) the place (4 * 8 + 2) * 8 + 5 = 277. Nothing is checked here: the
    // block has to be one of the near land.
    const int32_t blockX = static_cast<int32_t>(block.GetID() >> 24) - CentreX() + nearRadius;
    const int32_t blockY = static_cast<int32_t>(block.GetID() >> 16 & 0xFF) - CentreY() + nearRadius;
    const int32_t squares = LandDefs::BlockVertexIntervals(), side = 2 * nearRadius + 1;
    return static_cast<size_t>(((blockX * side + blockY) * squares + x) * squares + y);
}

// Reckons as PlaceOfQuad does, and the two have to stay alike. A centre of 0, a block beyond the
// radius or a negative square gives NoVertex.
uint32_t LandBlockRenderer::FindQuad(uint32_t cellId, int32_t x, int32_t y) const {
    const int32_t blockX = static_cast<int32_t>(cellId >> 24) - CentreX();
    const int32_t blockY = static_cast<int32_t>(cellId >> 16 & 0xFF) - CentreY();
    if (!centre || std::max(std::abs(blockX), std::abs(blockY)) > nearRadius || x < 0 || y < 0) return NoVertex;
    const int32_t squares = LandDefs::BlockVertexIntervals(), side = 2 * nearRadius + 1;
    x = std::min(x, squares - 1);
    y = std::min(y, squares - 1);
    const int32_t block = (blockX + nearRadius) * side + blockY + nearRadius;
    const auto place = static_cast<size_t>((block * squares + x) * squares + y);
    return place < quads.size() ? quads[place] : NoVertex;
}

int32_t LandBlockRenderer::SquareOf(float metres) const {
    const int32_t farthest = (2 * nearRadius + 1) * LandDefs::BlockVertexIntervals();
    // Rounded down and not towards zero: half a square west of the corner becomes -1, which
    // FindQuad refuses, and not 0, which it would find.
    return WholePart(std::floor(metres / LandDefs::VertexSpacing()), -farthest - 1, farthest);
}

bool LandBlockRenderer::GetQuad(uint32_t cellId, int32_t x, int32_t y, Quad& out) const {
    const uint32_t first = FindQuad(cellId, x, y);
    const auto block =
        first == NoVertex ? RefHandle<LandBlock>() : FetchData<LandBlock>(cellId | LandDefs::LandBlockIndex);
    if (!block) return false;
    std::memcpy(out.corners, groundVertices.Vertex(first), sizeof out.corners);
    // FindQuad clamps only its own copies of the coordinates. Without clamping them again, the
    // split flag would be that of a square beyond the block.
    const int32_t last = LandDefs::BlockVertexIntervals() - 1;
    std::ranges::copy(CutsOf(block->SplitFlagAt(std::min(x, last), std::min(y, last))), out.indices);
    return true;
}

bool LandBlockRenderer::GetLightAt(const Position& place, float& out) const {
    const auto& [x, y, z] = place.frame.origin;
    const int32_t column = SquareOf(x), row = SquareOf(y);
    const uint32_t first = FindQuad(place.cellId, column, row);
    if (first == NoVertex) return false;
    constexpr size_t Alpha = 3;
    const auto at = [&](uint32_t corner) {
        return static_cast<float>(groundVertices.Vertex(first + corner)[groundVertices.Layout().specular + Alpha]) /
               255;
    };
    const auto within = [](float metres, int32_t square) {
        return std::clamp(metres / LandDefs::VertexSpacing() - static_cast<float>(square), 0.0f, 1.0f);
    };
    // Corners 0 and 1 are the southern ones, 2 and 3 the northern, and the odd ones lie east. With
    // 255 and 0 in the south, 51 in both northern ones, and u and v of one half, the south gives
    // 0.5, the north 0.2 and the place 0.35.
    const float u = within(x, column), v = within(y, row);
    out = std::lerp(std::lerp(at(0), at(1), u), std::lerp(at(2), at(3), u), v);
    return true;
}

// A vertex at the edge is also one of the blocks beyond it.
bool LandBlockRenderer::UpdateVertex(uint32_t cellId, int32_t x, int32_t y) {
    const auto block = FetchData<LandBlock>(cellId | LandDefs::LandBlockIndex);
    const int32_t last = LandDefs::BlockVertexIntervals();
    if (!block || x < 0 || y < 0 || x > last || y > last) return false;
    // Taken from this block alone and given to each copy of the vertex, so that no crack opens
    // between two blocks.
    const float height = LandDefs::LandHeightTable()[block->HeightIndex(x, y)];
    bool isFound = false;
    for (uint32_t corner = 0; corner < 4; corner++) {
        // Each of the four squares around the vertex has its own copy of it. For vertex (0, 0) and
        // corner 3 the square is (-1, -1): both steps are -1, and it becomes the last square of
        // the block to the south-west.
        int32_t squareX = x - static_cast<int32_t>(corner & 1), squareY = y - static_cast<int32_t>(corner >> 1);
        const int32_t stepX = squareX < 0 ? -1 : squareX == last ? 1 : 0;
        const int32_t stepY = squareY < 0 ? -1 : squareY == last ? 1 : 0;
        const uint32_t there = LandDefs::LandBlockIdAtOffset(cellId, stepX, stepY);
        squareX -= stepX * last;
        squareY -= stepY * last;
        const uint32_t first = there ? FindQuad(there, squareX, squareY) : NoVertex;
        if (first == NoVertex) continue;
        auto* const vertex = reinterpret_cast<GroundVertex*>(groundVertices.LockVertices(first + corner, 1));
        // The grounds' vertices follow one another, so the first ground whose vertexEnd is greater
        // than `first` owns the square: with ends of 40 and 100, vertex 40 belongs to the second.
        // Its bounds have to take in the new height.
        vertex->position.z = height;
        (*std::ranges::upper_bound(grounds, first, {}, [](const auto& ground) {
            return ground->vertexEnd;
        }))->bounds.AddPoint(vertex->position);
        groundVertices.UnlockVertices(true);
        isFound = true;
    }
    return isFound;
}

// --- shadows --------------------------------------------------------------------------------------------------------

BBox LandBlockRenderer::BoundsFrom(const Frame& sun) const {
    BBox bounds;
    for (uint32_t i = 0; i < groundVertices.Count(); i++)
        bounds.AddPoint(sun.GlobalToLocal(groundVertices.Position(i)));
    return bounds;
}

GroundVertex::Coordinates LandBlockRenderer::ShadowPlace(const Vector& place) const {
    if (shadowBounds.IsEmpty()) return {};
    const Vector seen = shadowSun.GlobalToLocal(place), size = shadowBounds.max - shadowBounds.min;
    // The depth along the rays does not count, and the highest point is at the top of the picture.
    // With x from -20 to 60 and z from 0 to 40, a place seen at x 0 and z 30 lies at (0.25, 0.25).
    return {(seen.x - shadowBounds.min.x) / size.x, (shadowBounds.max.z - seen.z) / size.z};
}

void LandBlockRenderer::PlaceShadows(const Frame& sun, const BBox& bounds) {
    // Both are kept before the vertices are written, for ShadowPlace reads them, and later
    // GetShadowPlace does too.
    shadowSun = sun;
    shadowBounds = bounds;
    if (groundVertices.Count() == 0) return;
    auto* vertex = reinterpret_cast<GroundVertex*>(groundVertices.LockVertices(0, groundVertices.Count()));
    for (uint32_t i = 0; i < groundVertices.Count(); i++, vertex++)
        vertex->sets[LandShade::ShadowSet] = ShadowPlace(vertex->position);
    groundVertices.UnlockVertices(false);
}
