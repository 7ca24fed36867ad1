#pragma once

// Makes what bodies collide with, out of the surfaces of a mesh or a room. Data files are made with it; the game reads
// the results.
//
//     PolygonArray polygons;
//     BSPTree tree;
//     PString problem;
//     if (!MakePolygons(outlines, vertices, polygons, problem) || !MakeSurfaceTree(polygons, tree)) ...
//     polygons.Serialize(cursor, vertices) && tree.Serialize(cursor, BSPTree::Kind::Surface, polygons);

#include <span>

#include "client/physics/BSPTree.h"

// A surface by the ids of its vertices, counterclockwise as seen from the side where bodies are. It may be concave; one
// with a hole is cut open up to the hole.
using PolygonOutline = std::vector<uint16_t>;

// Cuts surfaces into convex, flat polygons, without new vertices, and numbers these. What has no area is left out.
// False for an outline that crosses itself or names no vertex, and for more polygons than can be numbered.
[[nodiscard]] bool MakePolygons(std::span<const PolygonOutline> outlines, const VertexArray& vertices,
                                PolygonArray& polygons, PString& problem);

// For any list of polygons. What they enclose is solid; behind a surface that encloses nothing, space is solid as far
// as rays need it. The polygons must stay where they are. Both answer false when there are too many polygons, when
// one lies 10 km away, and when the tree has too many levels to be read.
[[nodiscard]] bool MakeSurfaceTree(const PolygonArray& polygons, BSPTree& tree);

// For the polygons that part a room from what is outside, doorways among them, all facing inside.
[[nodiscard]] bool MakeCellTree(const PolygonArray& shell, BSPTree& tree);
