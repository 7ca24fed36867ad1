#pragma once

// What textures are made of: noise, and pieces in rows and heaps. Frequencies are whole numbers, so that all of it
// meets itself at the edges.

#include "tools/datamaker/kinds/render/Map.h"

struct Grain {
    uint32_t across = 4, down = 4;  // how often it changes from edge to edge
    uint32_t octaves = 5;
    float roughness = 0.5f;  // how much each octave has of the one before
    uint32_t seed = 0;
};
// From 0 to 1, mostly about 0.5.
Map MakeNoise(uint32_t width, uint32_t height, const Grain& grain);
// The same with sharp crests.
Map MakeRidges(uint32_t width, uint32_t height, const Grain& grain);

struct Heap {
    uint32_t across = 6, down = 6;
    float disorder = 1;    // 0: in rows
    float variety = 0.3f;  // of sizes
    float gap = 0.08f;     // in parts of a piece
    float roundness = 0.35f;
    uint32_t seed = 0;
};
// Pieces that fill the plane: field stones, cobbles, cracked mud.
Map MakeStones(uint32_t width, uint32_t height, const Heap& heap);

struct Courses {
    uint32_t across = 4, down = 8;  // pieces in a row, 0: one without an end; and rows
    float shift = 0.5f;             // of every second row
    float variety = 0;              // of the places where pieces meet
    float gap = 0.05f;              // in parts of a row
    float roundness = 0.2f;
    uint32_t seed = 0;
};
// Bricks, shingles, and planks, which lie across.
Map MakeCourses(uint32_t width, uint32_t height, const Courses& courses);

// One piece, in parts of the width and the height, whose edges sink over a part of the width: a strap, a frame, a pane.
struct Box {
    float left, top, right, bottom;
};
Map MakeBox(uint32_t width, uint32_t height, const Box& box, float roundness);

enum class Shape : uint8_t { Blade, Leaf, Needle, Pebble, Flower, Twig };
struct Litter {
    Shape shape = Shape::Blade;
    uint32_t count = 500;
    float length = 8;      // in hundredths of the width
    float slimness = 8;    // length by width
    float variety = 0.4f;  // of lengths
    float direction = 0;   // in degrees, 0 is up
    float spread = 180;    // to both sides of it
    float bend = 0.3f;
    bool isWhole = false;  // nothing crosses the edges
    uint32_t seed = 0;
    const Map* density = nullptr;  // more where it is 1, nothing where it is 0
};
// Pieces that lie over one another.
Map MakeLitter(uint32_t width, uint32_t height, const Litter& litter);

struct Growth {
    Shape shape = Shape::Blade;
    uint32_t count = 40;
    float length = 90;  // in hundredths of the height
    float slimness = 20;
    float variety = 0.4f;
    float spread = 25;
    float bend = 0.5f;
    uint32_t seed = 0;
};
// A tuft that grows from the lower edge.
Map MakeTuft(uint32_t width, uint32_t height, const Growth& growth);
// A twig that grows from the middle of the lower edge, with `count` pairs of leaves.
Map MakeBranch(uint32_t width, uint32_t height, const Growth& growth);

Map Blur(const Map& map, float radius);  // in pixels
