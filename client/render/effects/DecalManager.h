#pragma once

// Marks on the ground: footprints, scorches, shadows under feet. Each is cut out of the ground once, when it is made,
// and fades in and out. Those with one material are drawn together.

#include <vector>

#include "client/render/effects/DecalBuilder.h"
#include "client/render/effects/DecalRequest.h"
#include "client/render/geometry/VertexBuffer.h"
#include "client/render/materials/MaterialInstance.h"

class RenderFrame;

class DecalManager {
public:
    static constexpr uint32_t MostVertices = 8190;  // drawn at once

    // Outlives the marks.
    void SetGround(const MarkedGround* newGround) { ground = newGround; }

    // At a place whose frame stands on the ground. False for a place in no cell, without a material, and where there is
    // nothing to mark.
    bool CreateDecal(const Position& position, const DecalRequest& request);
    // Once a frame, before they are drawn.
    void ExpireAll();
    void Draw(RenderFrame& frame);
    uint32_t Count() const;

    // How much is seen of a mark.
    static float AlphaAt(double age, double lifetime);

private:
    struct Decal {
        double birth;
        float lifetime;
        bool isForOnePicture;
        uint32_t cellId;
        RGBAColor color;
        std::vector<DecalVertex> vertices;  // measured from the cell's block
        float alpha = 1;
        bool wasDrawn = false;
    };
    struct DecalList {
        RefHandle<MaterialInstance> material;
        std::vector<Decal> decals;
    };
    static bool IsWanted(bool isForOnePicture);
    DecalList* ListFor(DataID materialId);
    void DrawList(RenderFrame& frame, DecalList& list);

    const MarkedGround* ground = nullptr;
    std::vector<DecalList> lists;
    std::vector<GroundTriangle> found;
    VertexBuffer vertices;
};
