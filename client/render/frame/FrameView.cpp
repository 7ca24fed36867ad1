/*
 * Builds the world, view and projection matrices, keeps them in `current` and passes them to the
 * device when there is one. SetCamera stores the viewer, fills the view matrix and picks a
 * projection, which goes through SetProjection so that a tile or cut is applied last. World and
 * view are kept in the game's axes and turned only when sent or multiplied with the projection,
 * which is built in the device's axes. The projecting and visibility methods read the same
 * matrices, so they answer for the camera set last.
 */
#include "client/render/frame/FrameView.h"

#include <cfloat>
#include <cmath>
#include <numbers>
#include <utility>

#include "client/render/RenderDevice.h"

namespace {

// Times a whole angle in degrees, this gives half of it in radians: 90 becomes a quarter of pi,
// whose tangent is 1.
constexpr float HalfDegree = std::numbers::pi_v<float> / 360;

struct Float4Point {
    float x, y, z, w;
};
// Points are rows multiplied from the left, so a movement sits in m[12] to m[14] and the left
// matrix of a product acts first.
Float4Point Transformed(const Vector& p, const Matrix4& matrix) {
    const float* const m = matrix.m;
    return {p.x * m[0] + p.y * m[4] + p.z * m[8] + m[12], p.x * m[1] + p.y * m[5] + p.z * m[9] + m[13],
            p.x * m[2] + p.y * m[6] + p.z * m[10] + m[14], p.x * m[3] + p.y * m[7] + p.z * m[11] + m[15]};
}

Vector Exchanged(const Vector& v) {
    return {v.x, v.z, v.y};
}

}  // namespace

// Swaps the second and third column, then the second and third row, so m[5] ends up in m[10].
// Doing it twice gives the matrix back, and a product may be turned as a whole instead of factor
// by factor.
Matrix4 ExchangeAxes(const Matrix4& matrix) {
    Matrix4 out = matrix;
    for (int row = 0; row < 4; row++)
        std::swap(out.m[4 * row + 1], out.m[4 * row + 2]);
    for (int column = 0; column < 4; column++)
        std::swap(out.m[4 + column], out.m[8 + column]);
    return out;
}

// With a whole 800 wide and its left 400 seen, m[0] is 2 and m[12] is 1, so x from -1 to 0 fills
// -1 to 1. The vertical signs are opposite because pixels count downwards. The seen part must not
// be empty, as its sides are divisors.
Matrix4 CutOut(const platform::PixelRect& whole, const platform::PixelRect& seen) {
    const auto width = static_cast<float>(whole.Width()), height = static_cast<float>(whole.Height());
    const auto seenWidth = static_cast<float>(seen.Width()), seenHeight = static_cast<float>(seen.Height());
    Matrix4 out;
    out.m[0] = width / seenWidth;
    out.m[5] = height / seenHeight;
    out.m[12] = (width + 2 * static_cast<float>(whole.left - seen.left)) / seenWidth - 1;
    out.m[13] = 1 - (height + 2 * static_cast<float>(whole.top - seen.top)) / seenHeight;
    return out;
}

// Of two columns, column 1 gets a scale of 2 and a shift of -1, so x from 0 to 1 fills -1 to 1.
// Row 0 is the top one.
Matrix4 FrameTile::Enlarged() const {
    Matrix4 out;
    out.m[0] = static_cast<float>(across);
    out.m[5] = static_cast<float>(down);
    out.m[12] = static_cast<float>(across) - 1 - 2 * static_cast<float>(column);
    out.m[13] = 1 - static_cast<float>(down) + 2 * static_cast<float>(row);
    return out;
}

ClipPoint FrameTile::InWhole(const ClipPoint& place) const {
    const Matrix4 enlarged = Enlarged();
    return {(place.x - enlarged.m[12]) / enlarged.m[0], (place.y - enlarged.m[13]) / enlarged.m[5]};
}

// --- where things are -----------------------------------------------------------------------------------------------

void FrameView::SetWorldMatrix(const Matrix4& matrix) {
    Matrix4 moved = matrix;
    // Only the movement changes, by the offset between the viewer's block and the origin cell's.
    // It uses the viewer of this moment, so the camera has to be set before the world matrices.
    moved.SetRow(3, matrix.Row(3) + LandDefs::BlockOffset(viewer.cellId, originCell));
    SetWorldMatrixAsIs(moved);
}

void FrameView::SetWorldMatrixAsIs(const Matrix4& matrix) {
    current.world = matrix;
    if (RenderDevice* device = RenderDevice::Get()) device->SetWorldMatrix(ExchangeAxes(matrix));
}

void FrameView::SendAll() const {
    RenderDevice* const device = RenderDevice::Get();
    if (!device) return;
    device->SetWorldMatrix(ExchangeAxes(current.world));
    device->SetViewMatrix(ExchangeAxes(current.view));
    // Not turned, since the projection is built in the device's axes already.
    device->SetProjectionMatrix(current.projection);
}

void FrameView::ResetTransforms() {
    current = {};
    SendAll();
}

void FrameView::RestoreTransforms() {
    platform::Require(!saved.empty(), "transforms are restored that nobody saved");
    // Only the three matrices come back; the viewer, the frustum and the angles stay those of the
    // last camera.
    current = saved.back();
    saved.pop_back();
    SendAll();
}

// --- the camera -----------------------------------------------------------------------------------------------------

void FrameView::SetCamera(const CameraView& camera) {
    viewer = camera.current;
    const Frame& frame = viewer.frame;
    // The axes become the columns for x, y and z, so after the view matrix y is the distance
    // ahead. The last row, made from the eye's place, moves the eye to zero.
    const Vector axes[] = {frame.GetRight(), frame.GetForward(), frame.GetUp()};
    for (int i = 0; i < 3; i++) {
        float* const column = current.view.m + i;
        column[0] = axes[i].x;
        column[4] = axes[i].y;
        column[8] = axes[i].z;
        column[12] = -axes[i].Dot(frame.origin);
    }
    RenderDevice* const device = RenderDevice::Get();
    if (device) device->SetViewMatrix(ExchangeAxes(current.view));

    float aspect = 1;
    if (device && device->Viewport().height)
        aspect = static_cast<float>(device->Viewport().width) / static_cast<float>(device->Viewport().height);
    if (otherAspect) aspect = *otherAspect;
    // All tiles together make a picture of their own shape.
    aspect *= static_cast<float>(tile.across) / static_cast<float>(tile.down);
    if (camera.isOrthographic) {
        SetOrthographic(camera.nearDistance, camera.farDistance, camera.orthographicHeight, aspect);
    } else {
        SetPerspective(camera.nearDistance, camera.farDistance, aspect, camera.fieldOfView);
    }
}

void FrameView::SetCameraPosition(const Position& position) {
    CameraView camera;
    camera.current = position;
    SetCamera(camera);
}

// Whatever the projection, a tile shows its part of the picture.
void FrameView::SetProjection(const Matrix4& projection) {
    // With more than one tile the cut is not used. The factor stands on the right because it acts
    // on the picture, and its shift is multiplied by w, so it holds after the division too.
    current.projection = projection * (tile.Count() > 1 ? tile.Enlarged() : cut);
    if (RenderDevice* device = RenderDevice::Get()) device->SetProjectionMatrix(current.projection);
}

void FrameView::SetPerspective(float newNear, float farDistance, float aspect, float newVerticalView) {
    const float half = std::tan(newVerticalView * HalfDegree);
    nearDistance = newNear;
    verticalView = newVerticalView;
    // The angle whose tangent is wider by the aspect, so that the corners of the picture are inside.
    horizontalView = std::atan(half * aspect) / HalfDegree;
    isOrthographic = false;
    Matrix4 projection;
    projection.m[0] = 1 / (aspect * half);
    projection.m[5] = 1 / half;
    // Depth runs from 0 at the near distance to 1 at the far one. For 1 and 5, m[10] is 1.25 and
    // m[14] is -1.25: distance 1 gives 0, and distance 5 gives 5 / 5.
    projection.m[10] = farDistance / (farDistance - newNear);
    projection.m[11] = 1;
    projection.m[14] = -newNear * farDistance / (farDistance - newNear);
    projection.m[15] = 0;
    SetProjection(projection);
    // Comes after the near distance and both angles are stored, as it reads them. The angles are
    // those of the whole picture, even when one tile is drawn.
    RebuildFrustum();
}

void FrameView::SetWindow(float left, float right, float top, float bottom, float newNear, float farDistance) {
    isOrthographic = false;
    Matrix4 projection;
    projection.m[0] = 2 * newNear / (right - left);
    projection.m[5] = 2 * newNear / (top - bottom);
    // Zero for a window centred on the line of sight. From 0 to 2 at near distance 1 it is -1,
    // which puts the left edge at -1 and the right one at 1.
    projection.m[8] = (right + left) / (left - right);
    projection.m[9] = (top + bottom) / (bottom - top);
    projection.m[10] = farDistance / (farDistance - newNear);
    projection.m[11] = 1;
    projection.m[14] = newNear * farDistance / (newNear - farDistance);
    projection.m[15] = 0;
    SetProjection(projection);
}

void FrameView::SetOrthographic(float newNear, float farDistance, float height, float aspect) {
    nearDistance = newNear;
    isOrthographic = true;
    Matrix4 projection;
    projection.m[0] = 2 / (height * aspect);
    projection.m[5] = 2 / height;
    projection.m[10] = 1 / (farDistance - newNear);
    projection.m[14] = -newNear / (farDistance - newNear);
    SetProjection(projection);
    RebuildFrustum();
}

void FrameView::SetOrthographicBox(const Vector& least, const Vector& most) {
    nearDistance = least.z;
    isOrthographic = true;
    const Vector size = most - least;
    Matrix4 projection;
    projection.m[0] = 2 / size.x;
    projection.m[5] = 2 / size.y;
    projection.m[10] = 1 / size.z;
    // Puts the greatest x at 1 and the least at -1: for 2 to 6, m[0] is 0.5 and this is -2. No
    // side of the box may be 0.
    projection.m[12] = 1 - 2 * most.x / size.x;
    projection.m[13] = 1 - 2 * most.y / size.y;
    projection.m[14] = 1 - most.z / size.z;
    SetProjection(projection);
    RebuildFrustum();
}

// The plane takes the place where depths begin. The farthest corner of the picture before it keeps its own.
void FrameView::CutBehind(const Plane& plane) {
    Matrix4& projection = current.projection;
    const Frame& eye = viewer.frame;
    const float right = plane.normal.Dot(eye.GetRight()), up = plane.normal.Dot(eye.GetUp());
    const float ahead = plane.normal.Dot(eye.GetForward()), beside = plane.Distance(eye.origin);
    // The plane's value at the far corner on the side its normal points to, divided by the far
    // distance. An eye 2 behind a plane straight ahead, with a far distance of 10, gives 1 - 2 /
    // 10 = 0.8; the new depth is then 0 at distance 2 and still 1 at 10.
    const float corner = right * (std::copysign(1.0f, right) - projection.m[8]) / projection.m[0] +
                         up * (std::copysign(1.0f, up) - projection.m[9]) / projection.m[5] + ahead +
                         beside * (1 - projection.m[10]) / projection.m[14];
    if (isOrthographic || beside >= 0 || corner < Tolerance) return;
    const float depths[] = {right, up, ahead, beside};
    for (int i = 0; i < 4; i++)
        projection.m[4 * i + 2] = depths[i] / corner;
    if (RenderDevice* device = RenderDevice::Get()) device->SetProjectionMatrix(projection);
}

void FrameView::RebuildFrustum() {
    // Without perspective the sides do not meet in the eye; what lies in front of it counts as seen.
    constexpr float everything = 180;
    frustum.BuildFromCamera(viewer.frame.ToMatrix(), isOrthographic ? everything : horizontalView,
                            isOrthographic ? everything : verticalView, nearDistance);
}

// A view of 90 degrees gives 1, and the same view in two rows of tiles gives 2.
float FrameView::Magnification() const {
    return static_cast<float>(tile.down) / std::tan(verticalView * HalfDegree);
}

// --- through it -----------------------------------------------------------------------------------------------------

Matrix4 FrameView::ToPicture() const {
    return ExchangeAxes(current.world * current.view) * current.projection;
}

bool FrameView::ProjectPoint(const Vector& point, Vector& out) const {
    const Float4Point seen = Transformed(Exchanged(point), ToPicture());
    const float w = seen.w != 0 ? seen.w : Tolerance;
    out = {seen.x / w, seen.y / w, seen.z / w};
    // Behind the eye w is negative, and the division could mirror such a point into the picture,
    // so the distance ahead is tested separately.
    const float distance = Transformed(point, current.world * current.view).y;
    return distance >= 0 && std::abs(out.x) <= 1 && std::abs(out.y) <= 1;
}

Vector FrameView::UnprojectDirection(const ClipPoint& point) const {
    const Matrix4& p = current.projection;
    // Undoes the projection at distance 1, where w is 1. The picture's y goes into the third
    // place, as up is z in the game's axes.
    const Vector seen =
        isOrthographic ? Vector{0, 1, 0} : Vector{(point.x - p.m[8]) / p.m[0], 1, (point.y - p.m[9]) / p.m[5]};
    return viewer.frame.LocalToGlobalVec(seen).Normalized();
}

// At the eye's own distance; so without perspective each point has its own place.
Vector FrameView::UnprojectPoint(const ClipPoint& point) const {
    if (!isOrthographic) return viewer.frame.origin;
    const Matrix4& p = current.projection;
    return viewer.frame.LocalToGlobal({(point.x - p.m[12]) / p.m[0], 0, (point.y - p.m[13]) / p.m[5]});
}

bool FrameView::IsShapeVisible(std::span<const Vector> corners, ClipPoint& least, ClipPoint& most) const {
    constexpr float Nearest = 0.01f;
    const Matrix4 toPicture = ToPicture();
    least = {FLT_MAX, FLT_MAX};
    most = {-FLT_MAX, -FLT_MAX};
    const auto add = [&](float x, float y, float w) {
        least = {std::min(least.x, x / w), std::min(least.y, y / w)};
        most = {std::max(most.x, x / w), std::max(most.y, y / w)};
    };
    // Starting with the last corner includes the edge that closes the shape. There must be at
    // least one corner.
    Float4Point last = Transformed(Exchanged(corners.back()), toPicture);
    for (const Vector& corner : corners) {
        const Float4Point next = Transformed(Exchanged(corner), toPicture);
        if ((last.w < Nearest) != (next.w < Nearest)) {
            // The edge is cut where w reaches Nearest: from 1.01 to -0.99 the share is 0.5. The
            // two ends lie on different sides, so the divisor is not 0.
            const float share = (Nearest - last.w) / (next.w - last.w);
            add(std::lerp(last.x, next.x, share), std::lerp(last.y, next.y, share), Nearest);
        }
        if (next.w >= Nearest) add(next.x, next.y, next.w);
        last = next;
    }
    least = {std::max(least.x, -1.0f), std::max(least.y, -1.0f)};
    most = {std::min(most.x, 1.0f), std::min(most.y, 1.0f)};
    // If nothing was added, least is still larger than most, and the answer is false.
    return least.x < most.x && least.y < most.y;
}

bool FrameView::IsBoxVisible(const BBox& box, ClipPoint& least, ClipPoint& most) const {
    if (box.IsEmpty()) return false;
    const Matrix4 toPicture = ToPicture();
    least = {FLT_MAX, FLT_MAX};
    most = {-FLT_MAX, -FLT_MAX};
    bool isLeft = true, isRight = true, isAbove = true, isBelow = true, isBehind = true, isInFront = true;  // wholly
    for (int i = 0; i < 8; i++) {
        const Float4Point seen = Transformed(Exchanged(box.GetCorner(i)), toPicture);
        // Comparing with w before dividing works for corners behind the eye too. A flag survives
        // only if all eight corners are beyond the same side, so a box that passes a corner of the
        // picture outside may still count as visible.
        isLeft &= seen.x < -seen.w;
        isRight &= seen.x > seen.w;
        isBelow &= seen.y < -seen.w;
        isAbove &= seen.y > seen.w;
        isBehind &= seen.w <= 0;
        isInFront &= seen.w > 0;
        if (seen.w <= 0) continue;
        least = {std::min(least.x, seen.x / seen.w), std::min(least.y, seen.y / seen.w)};
        most = {std::max(most.x, seen.x / seen.w), std::max(most.y, seen.y / seen.w)};
    }
    if (isLeft || isRight || isAbove || isBelow || isBehind) return false;
    // Corners behind the eye were left out above, so the rectangle would be too small; the whole
    // picture is given instead.
    if (!isInFront) {
        least = {-1, -1};
        most = {1, 1};
    }
    return true;
}
