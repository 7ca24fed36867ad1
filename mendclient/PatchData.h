/*
 * Wraps a buffer in a reference-counted object, so that another library can read or copy the bytes
 * and release them without knowing how they are held.
 */
#pragma once

// Bytes that go from one library to another.

#include <algorithm>
#include <cstring>

#include "mendclient/IPatchingManager.h"
#include "online/Counted.h"
#include "online/SmartBuffer.h"

namespace online {

class PatchData final : public IPatchData, public SharedHeapObject {
public:
    explicit PatchData(SmartBuffer contents) : buffer(std::move(contents)) {}

    Result QueryInterface(const InterfaceId& id, void** out) override {
        if (!out) return NullPointer;
        if (id != Id && id != IObject::Id) return NoInterface;
        AddRef();
        *out = static_cast<IPatchData*>(this);
        return Ok;
    }
    uint32_t AddRef() override {
        owners.Add();
        return static_cast<uint32_t>(owners.Owners());
    }
    uint32_t Release() override {
        const int32_t left = owners.Release();
        if (left == 0) delete this;
        return static_cast<uint32_t>(left);
    }

    uint32_t GetSize() override { return buffer.Size(); }
    const void* GetData() override { return buffer.Data(); }
    // Copies what fits and still returns Ok: of 10 bytes, a capacity of 4 gives the first 4 and a
    // length of 4. Whoever needs all must compare with GetSize.
    Result CopyTo(void* destination, uint32_t* length, uint32_t capacity) override {
        if (!destination || !length) return NullPointer;
        *length = std::min(capacity, buffer.Size());
        if (*length > 0) std::memcpy(destination, buffer.Data(), *length);
        return Ok;
    }

private:
    // Private, so that the object ends only through Release.
    ~PatchData() = default;

    // The creator holds the first reference and must release it.
    platform::SharedCount owners{1};
    const SmartBuffer buffer;
};

}  // namespace online
