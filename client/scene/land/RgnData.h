#pragma once

// A region: everything that its outdoor world is built from. One region is current at a time, and all that belongs to
// the land is found through it.

#include <array>
#include <functional>
#include <vector>

#include "client/data/DataObject.h"

enum class RegionList {
    AmbientSounds,
    Scenes,
    Terrains,
    Surfaces,
    Spare4,
    DetailMaps,
    SkySchedules,
    Waters,
    FogProfiles,
    PropertyRegions,
    Spare10,
    Count,
};

class RgnData : public DataObject {
public:
    static constexpr uint32_t Type = data_type::RgnData;

    struct Choice {
        uint32_t word = 0;
        DataID id = 0;
    };

    uint32_t number = 0;  // by which the server names it, and the cell file is known
    PString name;
    DataID mapPicture = 0;
    uint32_t wordA = 0;  // nothing heeds it, nor referenceB and wordC
    DataID referenceB = 0;
    uint32_t wordC = 0;
    DataID landscape = 0;  // 0: the default description
    int32_t blocksY = 0;
    int32_t blocksX = 0;
    std::array<std::vector<Choice>, static_cast<size_t>(RegionList::Count)> lists;

    std::vector<Choice>& List(RegionList list) { return lists[static_cast<size_t>(list)]; }
    // Of each list the first counts. 0 when it is empty.
    DataID Selected(RegionList list) const {
        const std::vector<Choice>& choices = lists[static_cast<size_t>(list)];
        return choices.empty() ? 0 : choices[0].id;
    }

    static const RefHandle<RgnData>& CurrentRegion() { return current; }
    // False when there is no such region, and the one before stays; or when something of the region cannot be had.
    [[nodiscard]] static bool SetCurrentByNumber(uint32_t number);
    [[nodiscard]] static bool SetCurrent(DataID id);
    static void ClearCurrent();

    // Called before the land of one region gives way to that of another: whoever keeps blocks or cells lets them go.
    static void SetLeaveHandler(std::function<void()> handler) { leaveHandler = std::move(handler); }

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void CollectDependencies(uint32_t requestKind, QualifiedDataIDSet& out) const override;
    void Reset() override;

private:
    [[nodiscard]] bool OpenLand() const;
    void ApplyLandscape() const;
    void ApplySky() const;

    static inline RefHandle<RgnData> current;
    static inline std::function<void()> leaveHandler;
};

// Of the current region; 0 when there is none, or it has none.
DataID GetRegionMapPictureId();
DataID GetRegionAmbientSoundId();
DataID GetRegionSceneId();
DataID GetRegionTerrainId();
DataID GetRegionSurfaceId();
DataID GetRegionDetailMapId();
DataID GetRegionSkyId();
DataID GetRegionWtdId();
DataID GetRegionFgdId();
DataID GetRegionPrdId();
