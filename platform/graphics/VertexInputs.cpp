/*
 * Turns vertex layouts into OpenGL vertex array objects and binds them for drawing. Bind builds
 * the object on the first use of a handle, from the element list or else from the bits of the
 * handle itself. Later calls skip the GL calls whose arguments have not changed, so Unbind, Forget
 * and ForgetBuffer have to report changes made elsewhere.
 */
#include "platform/graphics/VertexInputs.h"

#include "platform/graphics/ShaderText.h"

namespace platform {

namespace {

struct TypeShape {
    GLint channels;
    GLenum type;
    GLboolean isScaled;
    uint32_t bytes;
};

// Apart from Color, a type's number is one less than its count of floats: 2 gives 3 channels and
// 12 bytes. OpenGL takes GL_BGRA as a count only for normalized data, hence GL_TRUE.
TypeShape TypeShapeOf(VertexType type) {
    if (type == VertexType::Color) return {GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, 4};
    const GLint channels = static_cast<GLint>(type) + 1;
    return {channels, GL_FLOAT, GL_FALSE, static_cast<uint32_t>(channels) * 4};
}

// Adds the elements one behind the other.
class Writer {
public:
    explicit Writer(GLuint name) : input(name) {}
    void Add(uint32_t place, VertexType type) {
        const TypeShape shape = TypeShapeOf(type);
        gl.EnableVertexArrayAttrib(input, place);
        gl.VertexArrayAttribFormat(input, place, shape.channels, shape.type, shape.isScaled, offset);
        gl.VertexArrayAttribBinding(input, place, 0);
        offset += shape.bytes;
    }
    void Skip(uint32_t bytes) { offset += bytes; }

private:
    GLuint input;
    uint32_t offset = 0;
};

void WriteFormat(GLuint name, uint32_t format) {
    const auto place = [](VertexPlace which) { return static_cast<uint32_t>(which); };
    Writer writer(name);
    writer.Add(place(VertexPlace::Position), VertexType::Float3);
    const uint32_t position = format & VertexPositionMask;
    // Weights get no input, but their bytes push back all that follows: a position value of 10
    // skips (10 - 4) / 2 * 4 = 12 bytes.
    if (position > 4) writer.Skip((position - 4) / 2 * 4);  // weights
    if (format & VertexNormal) writer.Add(place(VertexPlace::Normal), VertexType::Float3);
    if (format & VertexPointSize) writer.Add(place(VertexPlace::PointSize), VertexType::Float1);
    if (format & VertexDiffuse) writer.Add(place(VertexPlace::Diffuse), VertexType::Color);
    if (format & VertexSpecular) writer.Add(place(VertexPlace::Specular), VertexType::Color);
    for (const uint32_t vector : VertexVectors) {
        if (format & vector) writer.Skip(12);
    }
    for (uint32_t i = 0; i < (format & VertexSetMask) >> VertexSetShift; i++) {
        writer.Add(place(VertexPlace::Coordinates) + i, VertexType::Float2);
    }
}

}  // namespace

VertexInputs::~VertexInputs() {
    for (const auto& [handle, input] : inputs)
        gl.DeleteVertexArrays(1, &input.name);
}

void VertexInputs::Bind(uint32_t handle, const std::vector<VertexElement>* elements, GLuint vertices, uint32_t stride,
                        GLuint indices) {
    if (!last || lastHandle != handle) {
        // Elements of an unordered_map keep their address when it grows, so `last` survives the
        // adding of other layouts.
        last = &inputs[handle];
        lastHandle = handle;
        if (!last->name) {
            gl.CreateVertexArrays(1, &last->name);
            if (elements) {
                Writer writer(last->name);
                for (const VertexElement& element : *elements)
                    writer.Add(element.input, element.type);
            } else {
                WriteFormat(last->name, handle);
            }
        }
        gl.BindVertexArray(last->name);
    }
    if (last->vertices != vertices || last->stride != stride) {
        gl.VertexArrayVertexBuffer(last->name, 0, vertices, 0, static_cast<GLsizei>(stride));
        last->vertices = vertices;
        last->stride = stride;
    }
    // A draw without indices passes 0 and leaves the old index buffer attached for the next
    // indexed one.
    if (last->indices != indices && indices) {
        gl.VertexArrayElementBuffer(last->name, indices);
        last->indices = indices;
    }
}

void VertexInputs::Forget(uint32_t handle) {
    const auto found = inputs.find(handle);
    if (found == inputs.end()) return;
    gl.DeleteVertexArrays(1, &found->second.name);
    inputs.erase(found);
    // It may point at the erased entry; the next Bind has to look up and bind anew.
    last = nullptr;
}

void VertexInputs::ForgetBuffer(GLuint buffer) {
    for (auto& [handle, input] : inputs) {
        if (input.vertices == buffer) input.vertices = 0;
        if (input.indices == buffer) input.indices = 0;
    }
}

}  // namespace platform
