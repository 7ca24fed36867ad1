#pragma once

// From the world to the picture, and back.
//
// Everybody outside works in the game's axes: x leads east, y north, z up. The device has the height second; matrices
// are turned on their way there, and nowhere else. Places are measured from the corner of the viewer's own block, so
// they stay exact however far that lies from the world's corner.

#include <optional>
#include <span>

#include "client/render/ScreenRegion.h"
#include "client/render/frame/CameraView.h"
#include "client/render/frame/ViewFrustum.h"
#include "platform/win/Geometry.h"

// The same movement in the device's axes, and the other way round.
Matrix4 ExchangeAxes(const Matrix4& matrix);

// From a whole picture to what of it a smaller viewport shows (FrameView::SetCut).
Matrix4 CutOut(const platform::PixelRect& whole, const platform::PixelRect& seen);

// A part of the picture that is drawn for itself, one of a grid.
struct FrameTile {
    uint32_t across = 1, down = 1;
    uint32_t column = 0, row = 0;

    uint32_t Count() const { return across * down; }
    // From the whole picture to this part of it.
    Matrix4 Enlarged() const;
    // The other way round.
    ClipPoint InWhole(const ClipPoint& place) const;
    // What this part shows when the whole picture is turned upside down.
    FrameTile UpsideDown() const { return {across, down, column, down - 1 - row}; }
};

class FrameView {
public:
    // --- where things are ---
    // From now on, world matrices are told as seen from this cell's block.
    void SetOriginCell(uint32_t cell) { originCell = cell; }
    void SetWorldMatrix(const Matrix4& matrix);
    // Which is in the axes of the viewer's block, whatever the origin.
    void SetWorldMatrixAsIs(const Matrix4& matrix);
    void ResetTransforms();
    // Each save is followed by one restore.
    void SaveTransforms() { saved.push_back(current); }
    void RestoreTransforms();
    const Matrix4& WorldMatrix() const { return current.world; }

    // --- the camera ---
    void SetCamera(const CameraView& camera);
    void SetCameraPosition(const Position& position);
    void SetPerspective(float nearDistance, float farDistance, float aspect, float verticalView);
    // The window into the world, given at the near distance.
    void SetWindow(float left, float right, float top, float bottom, float nearDistance, float farDistance);
    void SetOrthographic(float nearDistance, float farDistance, float height, float aspect);
    // Sees the box, whose y is the height and z the distance.
    void SetOrthographicBox(const Vector& least, const Vector& most);
    // Until another camera is set, only what lies in front of the plane is drawn. An eye that does sees everything.
    void CutBehind(const Plane& plane);
    // The width of the picture over its height, where it is not that of the viewport.
    void SetAspect(std::optional<float> aspect) { otherAspect = aspect; }
    std::optional<float> Aspect() const { return otherAspect; }
    // From the whole picture to what of it the viewport shows, for the cameras from now on.
    void SetCut(const Matrix4& newCut) { cut = newCut; }
    void SetTile(const FrameTile& newTile) { tile = newTile; }
    const FrameTile& Tile() const { return tile; }

    const Position& Viewer() const { return viewer; }
    const ViewFrustum& Frustum() const { return frustum; }
    bool IsOrthographic() const { return isOrthographic; }
    // The height of something, in halves of the viewport's, when it is as high as it is far away.
    float Magnification() const;

    // --- through it ---
    // Where a place, given in the axes of the world matrix, appears: x and y from -1 to 1, z its depth. False for what
    // lies outside of the picture.
    bool ProjectPoint(const Vector& point, Vector& out) const;
    // From the eye through a point of the picture.
    Vector UnprojectDirection(const ClipPoint& point) const;
    Vector UnprojectPoint(const ClipPoint& point) const;
    // The rectangle in which a box appears. Whoever stands in it sees it everywhere.
    bool IsBoxVisible(const BBox& box, ClipPoint& least, ClipPoint& most) const;
    // The same for a flat shape, as far as it lies in front of the eye and within the picture.
    bool IsShapeVisible(std::span<const Vector> corners, ClipPoint& least, ClipPoint& most) const;
    // From the axes of the world matrix into the picture, before the division by w.
    Matrix4 ToPicture() const;

private:
    struct Transforms {
        Matrix4 world, view;  // in the game's axes
        Matrix4 projection;   // from the device's axes into the picture
    };
    void SetProjection(const Matrix4& projection);
    void SendAll() const;
    void RebuildFrustum();

    Transforms current;
    std::vector<Transforms> saved;
    uint32_t originCell = 0;
    Position viewer;
    ViewFrustum frustum;
    float nearDistance = 0.1f;
    float horizontalView = 65, verticalView = 65;  // in degrees
    bool isOrthographic = false;
    std::optional<float> otherAspect;
    FrameTile tile;
    Matrix4 cut;
};
