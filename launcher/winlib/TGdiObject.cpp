#include "launcher/winlib/TGdiObject.h"

#include <map>
#include <mutex>
#include <utility>

namespace launcher {

namespace {

struct HandleEntry {
    uint32_t count = 0;
    bool ownerWantsDeletion = false;
};

struct HandleRegistry {
    std::mutex mutex;
    std::map<std::pair<uintptr_t, THandleKind>, HandleEntry> entries;
};

HandleRegistry& Registry() {
    static HandleRegistry* const registry = new HandleRegistry;  // static wrappers end after it would
    return *registry;
}

}  // namespace

void AddHandleRef(uintptr_t handle, THandleKind kind) {
    if (handle == 0) return;
    const std::lock_guard lock(Registry().mutex);
    ++Registry().entries[{handle, kind}].count;
}

bool ReleaseHandleRef(uintptr_t handle, THandleKind kind, bool owned) {
    if (handle == 0) return false;
    const std::lock_guard lock(Registry().mutex);
    const auto found = Registry().entries.find({handle, kind});
    if (found == Registry().entries.end()) return owned;
    HandleEntry& entry = found->second;
    entry.ownerWantsDeletion |= owned;
    if (--entry.count > 0) return false;
    const bool deletes = entry.ownerWantsDeletion;
    Registry().entries.erase(found);
    return deletes;
}

TGdiObject::TGdiObject(platform::DrawHandle handle, bool owned, THandleKind kind)
    : handle(handle), owned(owned), kind(kind) {
    AddHandleRef(handle.number, kind);
}

TGdiObject& TGdiObject::operator=(const TGdiObject& other) {
    if (handle == other.handle) return *this;
    Release();
    handle = other.handle;
    owned = false;
    kind = other.kind;
    AddHandleRef(handle.number, kind);
    return *this;
}

void TGdiObject::Release() {
    if (ReleaseHandleRef(handle.number, kind, owned)) platform::DeleteObject(handle);
}

platform::DrawHandle PaletteOfBitmap(platform::DrawHandle bitmap, size_t count) {
    std::vector<platform::Color> colors = platform::BitmapColors(bitmap);
    if (count != 0) colors.resize(count);
    return colors.empty() ? platform::DrawHandle{} : platform::CreatePalette(colors);
}

// Six steps of each colour.
platform::DrawHandle HalftonePalette() {
    constexpr uint32_t Steps = 6;
    std::vector<platform::Color> colors;
    for (uint32_t i = 0; i < Steps * Steps * Steps; ++i) {
        colors.push_back(platform::Rgb(i % Steps * 51, i / Steps % Steps * 51, i / Steps / Steps * 51));
    }
    return platform::CreatePalette(colors);
}

}  // namespace launcher
