#pragma once

// The land as it is seen: the window of blocks around the viewer (LandscapeGrid), drawn in the light and the fog of the
// place.

#include "client/render/effects/MarkedGround.h"
#include "client/scene/picture/LandShadows.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "client/scene/terrain/LightingEnvironment.h"
#include "client/scene/world/LandscapeGrid.h"

class LandscapeDrawObject final : public LandscapeGrid {
public:
    void Rebuild() override;
    void Shutdown() override;
    void Clear() override;
    void FlushBlocks() override;
    bool EditVertex(uint32_t cellId, int32_t x, int32_t y, LandEdit kind, uint32_t value) override;
    void ApplyPendingEdits(LandEdit kind) override;
    void SetDrawRadius(int32_t blocks) override;

    // Once a frame: where the eye is, and the light there.
    void SetViewer(const Position& eye);
    // Light is worked out anew when it has changed; true then.
    bool UpdateLighting();
    // What is drawn of the land lasts: with the next update it is lit anew.
    void Invalidate() { isDirty = true; }
    // How many blocks beyond the near ones the player wants to see in detail, and with what stands on them. The land
    // itself is always drawn to where it fades: one finds one's way by its mountains.
    int32_t FineRadius() const { return fineRadius; }
    // Once a frame, before anything is drawn: the player may want another land than before.
    void FollowOptions();
    // Goes on with the shadows of what stands here (LandShadows). True when they lie otherwise from now on.
    bool PrepareShadows(RenderFrame& frame);
    LightingEnvironment environment;
    // Of the light on level ground, what a shadow leaves. When the sun goes down, or under clouds, that is nearly all.
    RGBAColor LeftInShadow() const;

    // An eye that is nearer to its water than this is moved off, up or down.
    void KeepOffWater(Position& eye, float distance) const;
    bool IsViewerUnderwater() const;
    // Where there is some, in the viewer's cell.
    float WaterLevel() const { return -water.d; }
    // The levels of all waters that somebody in the viewer's place, but at this height, looks down on, first that of
    // which he sees the most. Under water there are none.
    std::vector<float> FindWatersBelow(float height) const;

    void UpdateVisibility(const ViewedFrom& view);
    void CollectDrawables(DrawList& list, const ViewedFrom& view);
    bool FindWater(RenderFrame& frame, float level, ClipPoint& least, ClipPoint& most) {
        return renderer.FindWater(frame, level, least, most);
    }
    void DrawTerrain(RenderFrame& frame, const LandPass& pass = {}) { renderer.DrawTerrain(frame, pass); }
    void DrawWater(RenderFrame& frame, const WaterLook& look, const LandPass& pass = {}) {
        renderer.DrawWater(frame, look, pass);
    }

    int32_t VertexStep(int32_t x, int32_t y) const { return renderer.StepAt(x, y); }

    // --- questions about the land as it is drawn (4 corners and 2 triangles; how much sun there is) ---
    bool GetTerrainQuad(const Position& place, LandBlockRenderer::Quad& out) const;
    float GetLightAt(const Position& place, bool withThings) const override;
    // For what is drawn on the ground and lies in its shadows.
    GroundVertex::Coordinates GetShadowPlace(const Position& place) const { return renderer.GetShadowPlace(place); }
    GroundVertex::Coordinates GetCloudPlace(const Position& place) const {
        return renderer.CloudPlace(place.frame.origin + LandDefs::BlockOffset(Center(), place.cellId));
    }
    const LandShade& Shade() const { return renderer.Shade(); }
    // Adds the triangles that reach into the sphere, measured from the block of the place.
    void CollectTriangles(const Position& place, float radius, std::vector<GroundTriangle>& out) const;

protected:
    void OnCenterChanged(uint32_t cellId) override;

private:
    void Restart();
    LandShade MakeShade();

    LandBlockRenderer renderer;
    LandShadows shadows;
    int32_t fineRadius = 0;
    bool hasShadows = false, hasCloudShadows = false;  // which the player wants
    size_t thingCount = 0;                             // whose shadows are known
    bool isReady = false;                              // the renderer, for the region's land
    bool isDirty = true;
    Position viewer;
    bool hasWater = false;
    Plane water;  // of the viewer's cell
};
