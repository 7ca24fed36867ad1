#pragma once

// How vertices lie in their buffer: one vertex array object for each layout that was ever needed. Each remembers the
// buffers that were last bound to it.

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "platform/graphics/Gl.h"
#include "platform/graphics/GraphicsDevice.h"

namespace platform {

class VertexInputs {
public:
    VertexInputs() = default;
    VertexInputs(const VertexInputs&) = delete;
    VertexInputs& operator=(const VertexInputs&) = delete;
    ~VertexInputs();

    // `handle` names the layout. Fixed functions have the VertexFormat itself for a handle and need no elements.
    void Bind(uint32_t handle, const std::vector<VertexElement>* elements, GLuint vertices, uint32_t stride,
              GLuint indices);
    // Something else was bound since.
    void Unbind() { last = nullptr; }
    void Forget(uint32_t handle);
    // The buffer dies; its name may come back with another.
    void ForgetBuffer(GLuint buffer);

private:
    struct Input {
        GLuint name = 0;
        GLuint vertices = 0;
        GLuint indices = 0;
        uint32_t stride = 0;
    };

    std::unordered_map<uint32_t, Input> inputs;
    uint32_t lastHandle = 0;
    Input* last = nullptr;
};

}  // namespace platform
