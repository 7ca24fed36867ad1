#pragma once

// The dynamic vertex buffers that all streamed geometry shares, one for each vertex format. A buffer that was too small
// for a frame is made larger behind that frame.

#include <memory>
#include <vector>

#include "client/render/DeviceVertexBuffer.h"

class SharedVertexBuffers {
public:
    // Null when it cannot be made.
    DeviceVertexBuffer* Find(uint32_t vertexFormat, uint32_t vertices);
    void EndFrame();
    void Clear() { buffers.clear(); }

private:
    struct Entry {
        uint32_t format;
        std::unique_ptr<DeviceVertexBuffer> buffer;
    };
    std::vector<Entry> buffers;
};
