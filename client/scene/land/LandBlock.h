#pragma once

// The ground of a land block: a height and a word for every vertex of its terrain. Everything else follows from them,
// from the neighbours and from the region, and is worked out when it is first asked for: PrepareSurfaces makes normals,
// water and surfaces, PrepareScenes also the roads' surfaces and what grows where.
//
// Vertices are counted in rows that go north, the rows from west to east. The first and the last of each are also those
// of the neighbours. Of a neighbour that is not there everything is 0.

#include "client/data/DataObject.h"
#include "client/scene/land/SfdData.h"
#include "core/math/LandDefs.h"
#include "core/math/Plane.h"

class TrdData;
class WtdData;

class LandBlock : public DataObject {
public:
    static constexpr uint32_t Type = data_type::LandBlock;

    // Its tables are as large as the landscape description says that is current now.
    LandBlock();

    DataID blockInfoId = 0;
    DataID pathMapId = 0;

    // --- as stored; coordinates within the block ---

    uint32_t VertexIndex(int32_t x, int32_t y) const { return static_cast<uint32_t>(x * side + y); }
    uint8_t HeightIndex(int32_t x, int32_t y) const { return heights[VertexIndex(x, y)]; }
    uint32_t GetField(TerrainField field, int32_t x, int32_t y) const {
        return LandDefs::Field(field).Get(words[VertexIndex(x, y)]);
    }
    uint32_t GetTerrainType(int32_t x, int32_t y) const { return GetField(TerrainField::Terrain, x, y); }
    uint32_t GetSceneType(int32_t x, int32_t y) const { return GetField(TerrainField::Scene, x, y); }
    uint32_t GetLayerBits(int32_t x, int32_t y) const { return GetField(TerrainField::Layers, x, y); }
    uint32_t GetRoad(int32_t x, int32_t y) const { return GetField(TerrainField::Road, x, y); }
    // There is no ground in the square north-east of the vertex, which has the way into a mine or a cellar.
    bool IsHole(int32_t x, int32_t y) const {
        constexpr uint32_t NoGround = 30;  // a terrain type
        return GetTerrainType(x, y) == NoGround || GetTerrainType(x + 1, y) == NoGround ||
               GetTerrainType(x, y + 1) == NoGround || GetTerrainType(x + 1, y + 1) == NoGround;
    }
    // What was worked out is forgotten. A value that does not fit changes nothing else.
    void SetHeightIndex(int32_t x, int32_t y, uint8_t index);
    void SetField(TerrainField field, int32_t x, int32_t y, uint32_t value);
    void ForgetPrepared() { surfacesPrepared = scenesPrepared = false; }

    // --- across the edges: up to one vertex and two squares beyond them ---

    // 1: the square is cut from south-west to north-east; 0: from south-east to north-west. It follows from where the
    // square lies among all of the region, so that neighbours agree.
    static uint8_t SplitFlagOf(uint32_t x, uint32_t y) {
        return static_cast<uint8_t>(((y * x * x * 961904591u - 1248134875u) * y - x * 1799118609u - 1373475605u) >> 31);
    }
    int32_t SplitFlagAt(int32_t x, int32_t y) const;
    float HeightAt(int32_t x, int32_t y) const;
    struct Corner {
        int32_t x, y;
    };
    // Corners against the clock, as seen from above.
    Vector TriangleNormal(Corner p, Corner q, Corner r) const;

    // --- places on it, measured from its south-west corner ---

    // The plane of the triangle below or above the point. False where there is no ground.
    bool FindGround(const Vector& point, Plane& out) const;
    bool IsOnRoad(const Vector& point) const;

    // --- worked out ---

    // Both do nothing when it is done already. What the region lacks is tried again at the next call.
    void PrepareSurfaces();
    void PrepareScenes();
    bool SurfacesPrepared() const { return surfacesPrepared; }
    bool ScenesPrepared() const { return scenesPrepared; }

    float maxHeight = 0;
    float minHeight = 0;
    bool hasWater = false;
    uint8_t waterType = 0;
    RGBAColor waterColor;
    DataID waterMaterial = 0;
    DataID shoreMaterial = 0;
    float waterTextureLength = 0;
    Plane waterPlane;
    float WaterLevel() const { return -waterPlane.d; }

    int32_t mayBeEntered = 1;

    // By VertexIndex.
    std::vector<Vector> normals;
    std::vector<SurfaceRecord> terrainSurfaces;
    std::vector<SurfaceRecord> roadSurfaces;
    std::vector<DataID> scenes;
    std::vector<DataID> terrainSurfaceIds;
    std::vector<DataID> roadSurfaceIds;

    void CollectSceneDependencies(QualifiedDataIDSet& out) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    bool FinishLoad() override;
    void Reset() override;

private:
    // Its last vertex in a row is the neighbour's first.
    RefHandle<LandBlock> Neighbour(int32_t stepX, int32_t stepY) const;
    // False when the region has no maps of its water.
    bool FindWater(const WtdData& waters);
    void MakeNormals();
    void ChooseSurfaces(const TrdData& terrains, const SfdData& surfaces);
    void ChooseScenes(const TrdData& terrains, const SfdData& surfaces);

    int32_t side = 0;  // vertices
    bool surfacesPrepared = false;
    bool scenesPrepared = false;
    std::vector<uint8_t> heights;
    std::vector<uint32_t> words;
    std::vector<uint8_t> splitFlags;  // by x * (side - 1) + y
};
