/*
 * Records what is changed on a canvas and undoes it at the end. Set and SelectObject remember only
 * the first earlier value or object, Restore puts back the values, and RestoreAll the objects too.
 * A selected object holds a handle count for as long as it is selected. Memory canvases come new
 * or from a small cache shared between threads under a mutex.
 */
#include "launcher/winlib/TDC.h"

#include <algorithm>
#include <iterator>
#include <mutex>
#include <utility>

#include "platform/win/Display.h"

namespace launcher {

using platform::CanvasValue;
using platform::DrawHandle;

namespace {

// The mutex guards inUse. A canvas itself is used without the lock by the one holder whose place
// is marked.
struct CanvasCache {
    std::mutex mutex;
    std::unique_ptr<platform::Canvas> canvases[2] = {std::make_unique<platform::Canvas>(),
                                                     std::make_unique<platform::Canvas>()};
    bool inUse[2] = {};
};

CanvasCache& Cache() {
    static CanvasCache cache;
    return cache;
}

void LetGo(DrawHandle handle) {
    if (ReleaseHandleRef(handle.number, THandleKind::Gdi, false)) platform::DeleteObject(handle);
}

}  // namespace

DrawHandle TDC::SelectObject(const TGdiObject& object) {
    const auto kind = static_cast<size_t>(platform::KindOf(object.Handle()));
    if (kind >= earlierObjects.size()) return {};
    const DrawHandle before = canvas->Select(object.Handle());
    if (!before) return {};
    AddHandleRef(object.Handle().number, THandleKind::Gdi);
    // The first object replaced came with the canvas and holds no count from here, so it is only
    // remembered. Later ones were counted here: with P0 on the canvas, selecting P1 and then P2
    // keeps P0 and lets P1 go.
    if (!earlierObjects[kind]) {
        earlierObjects[kind] = before;
    } else {
        LetGo(before);
    }
    return before;
}

uint32_t TDC::Set(CanvasValue which, uint32_t value) {
    const uint32_t before = canvas->SetValue(which, value);
    auto& earlier = earlierValues[static_cast<size_t>(which)];
    if (!earlier) earlier = before;
    return before;
}

void TDC::Restore() {
    for (size_t i = 0; i < earlierValues.size(); ++i) {
        if (earlierValues[i]) canvas->SetValue(static_cast<CanvasValue>(i), *earlierValues[i]);
        earlierValues[i].reset();
    }
}

void TDC::RestoreAll() {
    if (!canvas) return;
    Restore();
    for (DrawHandle& earlier : earlierObjects) {
        // The slot is emptied as its object goes back, so the second call, from the base
        // destructor, finds nothing to do.
        if (earlier) LetGo(canvas->Select(std::exchange(earlier, DrawHandle{})));
    }
}

TScreenDC::TScreenDC() {
    Own(std::make_unique<platform::Canvas>(), platform::GetDisplayMetrics().screen);
}

TMemoryDC::TMemoryDC(const TDC* like) {
    Own(std::make_unique<platform::Canvas>());
    if (!like) return;
    for (const CanvasValue value : {CanvasValue::MapMode, CanvasValue::BackMode}) {
        // Written past Set, so Restore returns to these copied modes and not to those of a new
        // canvas.
        Canvas().SetValue(value, like->Canvas().Value(value));
    }
}

TCachedMemoryDC::TCachedMemoryDC() {
    CanvasCache& cache = Cache();
    const std::lock_guard lock(cache.mutex);
    place =
        static_cast<size_t>(std::find(std::begin(cache.inUse), std::end(cache.inUse), false) - std::begin(cache.inUse));
    // With both canvases taken, find stops at the end and place is 2, which the destructor reads
    // as nothing to give back.
    if (place < std::size(cache.inUse)) {
        cache.inUse[place] = true;
        Use(*cache.canvases[place]);
    } else {
        Own(std::make_unique<platform::Canvas>());
    }
    Canvas().SetValue(CanvasValue::BackMode, platform::Transparent);
}

TCachedMemoryDC::~TCachedMemoryDC() {
    // This must come before the place is marked free, or another thread could take the canvas with
    // objects still selected.
    RestoreAll();
    CanvasCache& cache = Cache();
    const std::lock_guard lock(cache.mutex);
    if (place < std::size(cache.inUse)) cache.inUse[place] = false;
}

}  // namespace launcher
