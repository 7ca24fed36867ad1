#pragma once

// The blocks of data that programs read, one small buffer each, bound for good. A block is written whole: the driver
// then keeps the old contents for draws that still need them, if any do. (To ask for new memory each time costs more
// than a small draw. One large buffer with a place for every draw serves worse, too: drivers that copy what a pixel
// program reads copy far too much of it.)

#include "platform/graphics/Gl.h"
#include "platform/graphics/ShaderBlocks.h"

namespace platform {

class UniformBuffers {
public:
    UniformBuffers() {
        gl.CreateBuffers(Count, names);
        Create(ConstantBlock{});
        Create(FixedBlock{});
        Create(PixelBlock{});
        for (GLuint i = 0; i < Count; i++)
            gl.BindBufferBase(GL_UNIFORM_BUFFER, i, names[i]);
    }
    UniformBuffers(const UniformBuffers&) = delete;
    UniformBuffers& operator=(const UniformBuffers&) = delete;
    ~UniformBuffers() { gl.DeleteBuffers(Count, names); }

    template <class Block>
    void Write(const Block& block) {
        gl.NamedBufferSubData(names[Block::Binding], 0, sizeof(Block), &block);
    }

private:
    template <class Block>
    void Create(const Block& block) {
        static_assert(Block::Binding < Count);
        gl.NamedBufferData(names[Block::Binding], sizeof(Block), &block, GL_STREAM_DRAW);
    }

    static constexpr GLsizei Count = 3;
    GLuint names[Count] = {};
};

}  // namespace platform
