/*
 * Keeps pointers to drawables sorted by falling z and draws them in that order. While deferring,
 * the sorted vector keeps its length: newcomers go to the queue, and removals leave a null.
 * FlushDeferred then closes the gaps and sorts the queue in.
 */
#include "client/render/frame/OverlayList.h"

#include <algorithm>
#include <utility>

Drawable::Drawable(OverlayList& in, float depth) {
    in.Add(*this, depth);
}

Drawable::~Drawable() {
    if (list) list->Remove(*this);
}

OverlayList::~OverlayList() {
    for (const std::vector<Drawable*>* each : {&drawables, &queue}) {
        for (Drawable* drawable : *each) {
            if (drawable) drawable->list = nullptr;
        }
    }
}

// Goes before the first entry whose z is not larger: 3 into 5, 3, 1 gives 5, new 3, 3, 1. It reads
// through each pointer, so nulls must be erased before.
void OverlayList::Insert(Drawable& drawable) {
    const auto place = std::ranges::find_if(drawables, [&](const Drawable* each) { return each->z <= drawable.z; });
    drawables.insert(place, &drawable);
}

void OverlayList::Add(Drawable& drawable, float z) {
    if (drawable.list) drawable.list->Remove(drawable);
    drawable.list = this;
    drawable.z = z;
    if (isDeferring) {
        queue.push_back(&drawable);
    } else {
        Insert(drawable);
    }
}

bool OverlayList::Remove(Drawable& drawable) {
    if (drawable.list != this) return false;
    drawable.list = nullptr;
    std::erase(queue, &drawable);
    if (isDeferring) {
        // A null keeps the indices of a running Draw valid; erasing would make it skip a drawable.
        std::ranges::replace(drawables, &drawable, nullptr);
    } else {
        std::erase(drawables, &drawable);
    }
    return true;
}

bool OverlayList::Move(Drawable& drawable, float z) {
    if (!Remove(drawable)) return false;
    Add(drawable, z);
    return true;
}

bool OverlayList::BeginDeferred() {
    return !std::exchange(isDeferring, true);
}

void OverlayList::FlushDeferred() {
    if (!std::exchange(isDeferring, false)) return;
    std::erase(drawables, nullptr);
    for (Drawable* each : std::exchange(queue, {}))
        Insert(*each);
}

Drawable* OverlayList::First() {
    cursor = 0;
    return Next();
}

Drawable* OverlayList::Next() {
    while (cursor < drawables.size()) {
        if (Drawable* each = drawables[cursor++]) return each;
    }
    return nullptr;
}

void OverlayList::Draw(RenderFrame& frame) {
    // Within someone else's deferral, the flush is left to them.
    const bool isOurs = BeginDeferred();
    drawnCount = 0;
    for (size_t i = 0; i < drawables.size(); i++) {
        if (!drawables[i]) continue;
        drawables[i]->Draw(frame);
        drawnCount++;
    }
    if (isOurs) FlushDeferred();
}
