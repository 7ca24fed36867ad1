#pragma once

// Drawing handles that several owners share.
//
// A process-wide registry counts the wrappers of each handle. The handle is deleted with its last wrapper when one of
// them was its owner. Stock and system objects are never deleted, whoever claims to own them.

#include <cstdint>

#include "platform/win/MessageLoop.h"
#include "platform/win/Resources.h"

namespace launcher {

// What a registry entry is kept under besides the handle. Handles of different kinds may have the same number.
enum class THandleKind : uint8_t { Gdi = 0, Icon = 2, Cursor = 4, Accelerators = 5 };

void AddHandleRef(uintptr_t handle, THandleKind kind);
// Answers whether the caller has to delete the handle.
bool ReleaseHandleRef(uintptr_t handle, THandleKind kind, bool owned);

class TGdiObject {
public:
    TGdiObject() = default;
    explicit TGdiObject(platform::DrawHandle handle, bool owned = false)
        : TGdiObject(handle, owned, THandleKind::Gdi) {}
    // A copy is one more reference and owns nothing.
    TGdiObject(const TGdiObject& other) : TGdiObject(other.handle, false, other.kind) {}
    TGdiObject& operator=(const TGdiObject& other);
    virtual ~TGdiObject() { Release(); }

    platform::DrawHandle Handle() const { return handle; }
    explicit operator bool() const { return static_cast<bool>(handle); }

protected:
    TGdiObject(platform::DrawHandle handle, bool owned, THandleKind kind);

private:
    void Release();

    platform::DrawHandle handle;
    bool owned = false;
    THandleKind kind = THandleKind::Gdi;
};

class TBitmap : public TGdiObject {
public:
    using TGdiObject::TGdiObject;
    platform::Size Extent() const { return platform::BitmapSize(Handle()); }
};

class TIcon : public TGdiObject {
public:
    TIcon() = default;
    explicit TIcon(platform::DrawHandle handle, bool owned = false) : TGdiObject(handle, owned, THandleKind::Icon) {}
    TIcon(const platform::Resources& module, const platform::ResourceName& name) : TIcon(module.LoadIcon(name)) {}
};

class TCursor : public TGdiObject {
public:
    TCursor() = default;
    explicit TCursor(platform::DrawHandle handle, bool owned = false)
        : TGdiObject(handle, owned, THandleKind::Cursor) {}
};

// The table is the program's own and outlives its users.
class TAcceleratorTable {
public:
    TAcceleratorTable() = default;
    explicit TAcceleratorTable(std::span<const platform::Accelerator> table) : table(table) {}
    std::span<const platform::Accelerator> Table() const { return table; }
    explicit operator bool() const { return !table.empty(); }

private:
    std::span<const platform::Accelerator> table;
};

// Palettes for images. The screen needs none, so there is no palette of the system's.
platform::DrawHandle PaletteOfBitmap(platform::DrawHandle bitmap, size_t count = 0);  // 0: as many as its depth has
platform::DrawHandle HalftonePalette();

}  // namespace launcher
