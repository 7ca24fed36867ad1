#pragma once

// What lies over the world, from the one that is drawn first, which has the largest z, to the one in front of all.
//
// The list does not own what is in it. While it is drawn or walked through, whoever is drawn may add, move and destroy
// drawables: newcomers wait, and what is gone is not touched again.

#include <cstddef>
#include <cstdint>
#include <vector>

#include "client/render/ScreenRegion.h"

class OverlayList;
class RenderFrame;

class Drawable {
public:
    // Drawn by its owner.
    Drawable() = default;
    // Drawn with the list, until it is destroyed.
    Drawable(OverlayList& in, float depth);
    Drawable(const Drawable&) = delete;
    Drawable& operator=(const Drawable&) = delete;
    virtual ~Drawable();

    virtual void Draw(RenderFrame& frame) = 0;
    virtual bool HitTest(const ClipPoint& /*point*/) const { return false; }

    float Z() const { return z; }

private:
    friend class OverlayList;

    OverlayList* list = nullptr;
    float z = 0;
};

class OverlayList {
public:
    OverlayList() = default;
    OverlayList(const OverlayList&) = delete;
    OverlayList& operator=(const OverlayList&) = delete;
    ~OverlayList();

    // Of two with the same z, the newer one is drawn first.
    void Add(Drawable& drawable, float z);
    // All these answer false for a drawable that is not there.
    bool Remove(Drawable& drawable);
    bool Move(Drawable& drawable, float z);

    // From now on newcomers wait. False when they do already.
    bool BeginDeferred();
    void FlushDeferred();

    // One after the other; null behind the last.
    Drawable* First();
    Drawable* Next();

    void Draw(RenderFrame& frame);
    uint32_t DrawnCount() const { return drawnCount; }

private:
    void Insert(Drawable& drawable);

    std::vector<Drawable*> drawables;  // null: gone, and its place not yet closed
    std::vector<Drawable*> queue;
    bool isDeferring = false;
    size_t cursor = 0;
    uint32_t drawnCount = 0;
};
