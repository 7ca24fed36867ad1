#pragma once

// The ways on a land block and through its rooms. A node is a place within which one walks straight from any side to
// any other; links lead to the nodes beside it, also to those of neighbouring blocks.
//
// A map knows its own nodes by their ids, whose upper half names the block. Which node a place belongs to is told by
// the grounds of the cell that holds it (PathGrounds.h).

#include <string_view>
#include <vector>

#include "client/data/DataObject.h"
#include "client/physics/paths/PathGrounds.h"
#include "core/HashTable.h"
#include "core/math/CellOrigin.h"

struct PathMapNode;

struct PathNodeData : PackObj {
    static constexpr uint16_t HighestClass = 15;
    static constexpr float NoLimit = -1;

    uint16_t nodeClass = 0;  // a finder takes those up to one of its own
    uint16_t flagA = 1;      // for scripts
    uint16_t isGuarded = 0;  // who is not there already does not go there
    uint16_t isNarrow = 0;   // the same for whoever minds his size
    float clearance = 0;     // above it
    float clearance2 = 0;    // nothing heeds it

    // Reading sets flags, and leaves those alone that are not set.
    bool Serialize(PackCursor& cursor) override;
};

struct PathLink {
    uint32_t targetId = 0;
    const PathMapNode* target = nullptr;  // null when it lies in another map
    float cost = 0;
    // How much room there is on the portal; -1 when that is not told.
    float widthStart = 0, widthMid = 0, widthEnd = 0;
    float widthMax = 0;
    float height = 0;
    // What one crosses on the way, as it is seen from the block of the link's own node.
    Vector portalBegin, portalEnd;

    // The part of the portal where somebody of that width has room; -1 for who has none.
    Ray PortalRay(float width) const;

    bool Serialize(PackCursor& cursor);
};

struct PathMapNode {
    uint32_t id = 0;
    CellOrigin location;
    PathNodeData data;
    std::vector<PathLink> links;

    bool Serialize(PackCursor& cursor);
};

class PathMap : public DataObject {
public:
    static constexpr uint32_t Type = data_type::PathMap;
    using Polygon = std::vector<Vector>;

    static constexpr DataID IdForCell(uint32_t cellId) {
        return (cellId & LandDefs::BlockMask) | LandDefs::PathMapIndex;
    }

    uint32_t headerWord = 0;  // carried along

    // False when the id is taken.
    [[nodiscard]] bool AddNode(PathMapNode node);
    const PathMapNode* FindNode(uint32_t id) const { return nodes.Find(id); }
    const HashTable<uint32_t, PathMapNode>& Nodes() const { return nodes; }
    // Finds the targets that lie in this map. Whoever adds nodes or links calls it when he has done.
    void ResolveLinks();
    uint32_t GetLinkCount() const;

    // False when they are there already.
    [[nodiscard]] bool AddGrounds(PathGrounds grounds) { return cellGrounds.Insert(grounds.id, std::move(grounds)); }
    [[nodiscard]] bool SetGroundsOfCell(uint32_t cellId, uint32_t groundsId) {
        return groundsByCell.Insert(cellId, groundsId);
    }
    const PathGrounds* GroundsOfCell(uint32_t cellId) const {
        const uint32_t* const id = groundsByCell.Find(cellId);
        return id ? cellGrounds.Find(*id) : nullptr;
    }
    // Null where nobody walks.
    const PathMapNode* NodeAtPosition(const Position& place) const;

    // Outlines by ids of their owner's; they are not stored. False for id 0, and when there is one.
    [[nodiscard]] bool AddPolygon(uint32_t id, Polygon polygon);
    const Polygon* FindPolygon(uint32_t id) const { return polygons.Find(id); }
    // Whether the points are the polygon's, in its order, wherever they begin.
    bool PolygonMatches(uint32_t id, const Polygon& points) const;

    void Dump(PString& text) const;

    uint32_t GetType() const override { return Type; }
    bool Serialize(PackCursor& cursor) override;
    void Reset() override;

private:
    static constexpr uint32_t Requested = 1024, RequestedCells = 128;

    bool ReadContents(PackCursor& cursor, uint32_t nodeCount, uint32_t pairCount, uint32_t groundsCount);

    HashTable<uint32_t, PathMapNode> nodes{Requested};
    HashTable<uint32_t, PathGrounds> cellGrounds{RequestedCells};
    HashTable<uint32_t, uint32_t> groundsByCell{RequestedCells};
    HashTable<uint32_t, Polygon> polygons{Requested};
};
