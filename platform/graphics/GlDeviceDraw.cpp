/*
 * Keeps the states a caller sets and turns them into draws. Setters compare or store, then raise a
 * bit in `touched`; shader setters only remember a handle. A draw looks up the shape of its
 * primitive, lets Prepare choose a program and write what changed, checks the range against the
 * buffer, and then calls OpenGL. The program is put together from a vertex half and a pixel half,
 * each either from a shader's words or from a key made of the fixed-function states. Within
 * Prepare the program comes first, since without one nothing else is written.
 */
#include <cstring>
#include <utility>

#include "platform/graphics/GlDevice.h"

namespace platform {

namespace {

// How OpenGL names a kind of primitive, and how many vertices so many of them take: count x each + more.
struct PrimitiveShape {
    // `each` is 0 only in an empty shape, which the draws take as a sign of an unknown type.
    GLenum name;
    uint32_t each, more;
};

// The table follows the order of Primitive, which counts from 1. A type of 0 wraps round to
// 0xFFFFFFFF and fails the range check like one that is too large. Ten triangles take 10 x 3 + 0 =
// 30 vertices, a strip of ten takes 10 x 1 + 2 = 12.
PrimitiveShape ShapeOf(Primitive type) {
    constexpr PrimitiveShape shapes[] = {{GL_POINTS, 1, 0},    {GL_LINES, 2, 0},          {GL_LINE_STRIP, 1, 1},
                                         {GL_TRIANGLES, 3, 0}, {GL_TRIANGLE_STRIP, 1, 2}, {GL_TRIANGLE_FAN, 1, 2}};
    const uint32_t index = static_cast<uint32_t>(type) - 1;
    return index < std::size(shapes) ? shapes[index] : PrimitiveShape{};
}

// Shader handles are given out odd, so a vertex format must leave bit 0 clear. 0 counts as a
// format, and is what remains after the current shader is deleted.
bool IsAssembled(uint32_t handleOrFormat) {
    return handleOrFormat & 1;
}

}  // namespace

// --- states, as they are told ---------------------------------------------------------------------------------------

void GlDevice::SetRenderState(RenderState state, uint32_t value) {
    uint32_t& word = renderStates[static_cast<size_t>(state)];
    // Setting the same value again leaves `touched` alone, so the next draw has nothing more to
    // write.
    if (word == value) return;
    word = value;
    touched |= TouchedBy(state);
}

void GlDevice::SetStageState(uint32_t stage, StageState state, uint32_t value) {
    if (stage >= TextureStages) return;
    uint32_t& word = stageStates[stage][static_cast<size_t>(state)];
    if (word == value) return;
    word = value;
    touched |= TouchedBy(state);
}

void GlDevice::SetTexture(uint32_t stage, GraphicsImage* texture) {
    // An image in system memory or one that is lost counts as no texture. The first test also
    // guards the cast, as only the others are taken for a GlImage.
    GlImage* image = texture && !texture->IsInMemory() && !texture->IsLost() ? static_cast<GlImage*>(texture) : nullptr;
    if (stage >= TextureStages || textures[stage] == image) return;
    const bool wasCube = textures[stage] && textures[stage]->Description().isCube;
    // The kind of sampler is part of the program's key (see TailKey), so going from flat to cube
    // or back needs another program, not just another binding. An empty stage counts as flat.
    if (wasCube != (image && image->Description().isCube)) touched |= TouchedProgram;
    textures[stage] = image;
    touched |= TouchedTextures;
}

void GlDevice::SetTransform(Transform which, const float (&matrix)[16]) {
    // Not compared with the old matrix. The block is worked out only in Prepare, so several
    // changes between two draws cost one writing.
    fixedFunctions.SetTransform(which, matrix);
    touched |= TouchedFixedBlock;
}

void GlDevice::SetMaterial(const GraphicsMaterial& material) {
    fixedFunctions.SetMaterial(material);
    touched |= TouchedFixedBlock;
}

void GlDevice::SetLight(uint32_t index, const GraphicsLight& light) {
    // An index out of range is dropped without a word, here and in EnableLight.
    if (index >= MaxLights) return;
    fixedFunctions.SetLight(index, light);
    touched |= TouchedFixedBlock;
}

void GlDevice::EnableLight(uint32_t index, bool enable) {
    if (index >= MaxLights) return;
    fixedFunctions.EnableLight(index, enable);
    touched |= TouchedFixedBlock;
}

// --- shaders --------------------------------------------------------------------------------------------------------

uint32_t GlDevice::CreateVertexShader(const std::vector<VertexElement>& layout, const std::vector<uint32_t>& words) {
    VertexShader shader{layout, {}};
    // Words that cannot be unpacked, or that hold a pixel shader, give 0, which is not a handle.
    if (!UnpackShader(words, shader.program) || shader.program.kind != ShaderKind::Vertex) return 0;
    for (const VertexElement& element : layout) {
        // An element may only feed an input register that a vertex shader has; one bad element
        // refuses the whole shader.
        if (element.input >= RegisterCount(ShaderKind::Vertex, RegisterFile::Input)) return 0;
    }
    lastHandle += 2;
    vertexShaders.emplace(lastHandle, std::move(shader));
    return lastHandle;
}

void GlDevice::DeleteVertexShader(uint32_t handle) {
    if (!vertexShaders.erase(handle)) return;
    // Both caches are keyed by the handle and have to drop what they made for it.
    session->programs.ForgetVertexShader(handle);
    session->inputs.Forget(handle);
    // Falling back to format 0 raises TouchedProgram, so the next draw looks for a program anew
    // instead of going on with the one in force.
    if (vertexShader == handle) SetVertexShader(0);
}

void GlDevice::SetVertexShader(uint32_t handleOrFormat) {
    if (vertexShader == handleOrFormat) return;
    vertexShader = handleOrFormat;
    touched |= TouchedProgram;
}

// Works like CreateVertexShader, but without a layout: 0 means failure, and the handle comes from
// the same counter.
uint32_t GlDevice::CreatePixelShader(const std::vector<uint32_t>& words) {
    ShaderProgram shader;
    if (!UnpackShader(words, shader) || shader.kind != ShaderKind::Pixel) return 0;
    lastHandle += 2;
    pixelShaders.emplace(lastHandle, std::move(shader));
    return lastHandle;
}

void GlDevice::DeletePixelShader(uint32_t handle) {
    if (!pixelShaders.erase(handle)) return;
    session->programs.ForgetPixelShader(handle);
    if (pixelShader == handle) SetPixelShader(0);
}

void GlDevice::SetPixelShader(uint32_t handle) {
    if (pixelShader == handle) return;
    pixelShader = handle;
    touched |= TouchedProgram;
}

GraphicsResult GlDevice::SetVertexConstants(uint32_t first, const void* data, uint32_t count) {
    // Subtracting instead of adding keeps the test from wrapping: with `first` 4 and `count`
    // 0xFFFFFFFE the 32-bit sum would be 2 and pass. The first half must come first, as it keeps
    // the subtraction from going below 0.
    if (first > VertexConstants || count > VertexConstants - first) return GraphicsResult::InvalidCall;
    // A constant is 16 bytes. Equal bytes are not written again, which spares the next draw from
    // sending the whole block.
    if (std::memcmp(constantBlock.c[first], data, size_t{count} * 16) == 0) return GraphicsResult::Ok;
    std::memcpy(constantBlock.c[first], data, size_t{count} * 16);
    touched |= TouchedConstants;
    return GraphicsResult::Ok;
}

GraphicsResult GlDevice::SetPixelConstants(uint32_t first, const void* data, uint32_t count) {
    if (first > PixelConstants || count > PixelConstants - first) return GraphicsResult::InvalidCall;
    if (std::memcmp(pixelBlock.p[first], data, size_t{count} * 16) == 0) return GraphicsResult::Ok;
    std::memcpy(pixelBlock.p[first], data, size_t{count} * 16);
    // Pixel constants share their block with the fog color, the pixel shift and the bump values,
    // so a change here sends those again as well.
    touched |= TouchedPixelBlock;
    return GraphicsResult::Ok;
}

// --- from states to a program ---------------------------------------------------------------------------------------

GLuint GlDevice::FindVertexHalf() {
    if (IsAssembled(vertexShader)) {
        const auto found = vertexShaders.find(vertexShader);
        return found == vertexShaders.end() ? 0 : session->programs.VertexHalf(vertexShader, found->second.program);
    }
    // Zeroed, so whatever is skipped below stays 0. States that have no effect then do not lead to
    // different keys and to programs that do the same.
    FixedVertexKey key{};
    key.format = vertexShader &
                 (VertexPositionMask | VertexNormal | VertexPointSize | VertexDiffuse | VertexSpecular | VertexSetMask);
    key.isLit = State(RenderState::Lighting) != 0;
    key.normalizes = State(RenderState::NormalizeNormals) != 0;
    if (State(RenderState::FogEnable)) {
        const bool isLinear = State(RenderState::FogVertexMode) == static_cast<uint32_t>(FogMode::Linear);
        // 0 is no fog, 1 linear, 2 linear by range, 3 any other vertex mode. FogByRange is looked
        // at only for linear fog.
        key.fog = isLinear ? (State(RenderState::FogByRange) ? 2 : 1) : 3;
    }
    // Without lighting or vertex colors the sources do not matter and stay 0.
    if (key.isLit && State(RenderState::ColorVertex)) {
        constexpr RenderState sources[] = {RenderState::DiffuseMaterialSource, RenderState::AmbientMaterialSource,
                                           RenderState::SpecularMaterialSource, RenderState::EmissiveMaterialSource};
        for (int i = 0; i < 4; i++)
            key.sources[i] = static_cast<uint8_t>(State(sources[i]));
    }
    for (uint32_t i = 0; i < TextureStages; i++) {
        const uint32_t coordinates = State(i, StageState::CoordinateIndex),
                       count = State(i, StageState::TransformCount);
        // The coordinate word holds two things: the low three bits and bits 16 and 17. 0x20001
        // gives 1 and 2. The projection test takes the whole count, because the mask keeps only
        // three bits of it.
        key.stages[i] = {static_cast<uint8_t>(coordinates & 7), static_cast<uint8_t>(coordinates >> 16 & 3),
                         static_cast<uint8_t>(count & 7), count >= ProjectedCoordinates};
    }
    return session->programs.VertexHalf(key);
}

// Gathers what the end of a pixel program depends on, whether it comes from a shader or from the
// fixed stages. Each state read here has to raise TouchedProgram when it changes, or a draw goes
// on with the old program.
PixelTailKey GlDevice::TailKey() const {
    PixelTailKey key{};
    for (uint32_t i = 0; i < TextureStages; i++) {
        key.samplers[i] = textures[i] && textures[i]->Description().isCube ? SamplerKind::Cube : SamplerKind::Flat;
        key.isProjected[i] = State(i, StageState::TransformCount) >= ProjectedCoordinates;
    }
    // A test that is off is the same as one that always passes, so both share one key.
    key.alphaCompare =
        static_cast<uint8_t>(State(RenderState::AlphaTestEnable) ? State(RenderState::AlphaCompare)
                                                                 : static_cast<uint32_t>(Compare::Always));
    key.hasFog = State(RenderState::FogEnable) != 0;
    key.isFlat = State(RenderState::ShadeMode) == static_cast<uint32_t>(ShadeMode::Flat);
    return key;
}

GLuint GlDevice::FindProgram() {
    const GLuint vertexHalf = FindVertexHalf();
    const PixelTailKey tail = TailKey();
    // 0 means the fixed stages. A handle that is not found gives no program, and Prepare then
    // refuses the draw.
    if (pixelShader) {
        const auto found = pixelShaders.find(pixelShader);
        if (found == pixelShaders.end()) return 0;
        return session->programs.Program(vertexHalf, session->programs.PixelHalf(pixelShader, found->second, tail));
    }
    FixedPixelKey key{{}, tail};
    // Set only for the fixed stages. With a pixel shader it keeps its default, so switching
    // SpecularEnable does not ask for another half.
    key.tail.addsSpecular = State(RenderState::SpecularEnable) != 0;
    for (uint32_t i = 0; i < TextureStages; i++) {
        const auto state = [&](StageState which) { return static_cast<uint8_t>(State(i, which)); };
        // The first stage that is disabled ends the chain. Later ones stay zero in the key
        // whatever their states say, so they do not cause further programs.
        if (state(StageState::ColorOperation) <= static_cast<uint8_t>(TextureOperation::Disable)) break;
        key.stages[i] = {state(StageState::ColorOperation),
                         {state(StageState::ColorArgument1), state(StageState::ColorArgument2)},
                         state(StageState::AlphaOperation),
                         {state(StageState::AlphaArgument1), state(StageState::AlphaArgument2)}};
    }
    return session->programs.Program(vertexHalf, session->programs.PixelHalf(key));
}

void GlDevice::WritePixelBlock() {
    UnpackColor(State(RenderState::TextureFactor), pixelBlock.factor);
    UnpackColor(State(RenderState::FogColor), pixelBlock.fogColor);
    // Callers name a pixel by its lower left corner, and there a line would run between two rows or columns of pixels.
    // So its ends go on into the pixel, not so far that a line between two middles leaves its own.
    const float inside = drawsLines ? 0.6f : 0.0f;
    // At 640 by 480 this is 1/640 and -1/480, each half a pixel in OpenGL's normalized
    // coordinates, where the viewport is 2 wide and high. For lines it becomes 1.6/640 and
    // -0.4/480, or 0.8 and -0.2 of a pixel.
    pixelBlock.pixelShift[0] = (1 + inside) / static_cast<float>(viewport.width);
    pixelBlock.pixelShift[1] = (inside - 1) / static_cast<float>(viewport.height);
    // Only the low byte counts, and it stays on the scale of 0 to 255.
    pixelBlock.pixelShift[2] = static_cast<float>(State(RenderState::AlphaReference) & 0xFF);
    for (uint32_t i = 0; i < TextureStages; i++) {
        const uint32_t* states = stageStates[i];
        // Takes four states in a row from BumpMatrix00 on, and below two from BumpLuminanceScale
        // on. The bits are copied as they are, without conversion, so these states must stay
        // neighbours in StageState.
        std::memcpy(pixelBlock.bump[i], states + static_cast<size_t>(StageState::BumpMatrix00), 16);
        std::memcpy(pixelBlock.luminance[i], states + static_cast<size_t>(StageState::BumpLuminanceScale), 8);
    }
    session->uniforms.Write(pixelBlock);
}

void GlDevice::WriteTextures() {
    for (uint32_t i = 0; i < TextureStages; i++) {
        // A stage without a texture still gets one bound, so that a program which samples it has
        // something defined to read.
        const GLuint texture = textures[i] ? textures[i]->Name() : session->white;
        const GLuint sampler = session->samplers.Find(stageStates[i]);
        // The assignment within the call records the new binding, so record and hardware change
        // together.
        if (boundTextures[i] != texture) gl.BindTextureUnit(i, boundTextures[i] = texture);
        if (boundSamplers[i] != sampler) gl.BindSampler(i, boundSamplers[i] = sampler);
    }
}

// --- drawing --------------------------------------------------------------------------------------------------------

void GlDevice::SetVertices(GraphicsBuffer* buffer, uint32_t stride) {
    // Raises no bit: Prepare passes buffers and stride to the vertex inputs at every draw. A lost
    // buffer counts as none, and draws are then refused.
    vertices = buffer && !buffer->IsLost() ? static_cast<GlBuffer*>(buffer) : nullptr;
    vertexStride = stride;
}

void GlDevice::SetIndices(GraphicsBuffer* buffer, uint32_t newBaseVertex) {
    indices = buffer && !buffer->IsLost() ? static_cast<GlBuffer*>(buffer) : nullptr;
    baseVertex = newBaseVertex;
}

// Leaves the context ready for one draw, or says why it cannot be. When it returns early `touched`
// is kept, so no change is lost and a later draw makes up for it.
GraphicsResult GlDevice::Prepare(Primitive type, bool isIndexed) {
    if (level != GraphicsResult::Ok) return level;
    if (!vertices || (isIndexed && !indices)) return GraphicsResult::InvalidCall;
    // Has to happen before the draw, which would otherwise go on top of a picture that is out of
    // date.
    if (isBackBufferOld && target == backBuffer) CompleteBackBuffer();
    const bool isLine = type == Primitive::LineList || type == Primitive::LineStrip;
    // The pixel shift differs for lines, so the block is written again when draws change between
    // lines and other kinds. This must come before `touched` is looked at below.
    if (std::exchange(drawsLines, isLine) != isLine) touched |= TouchedPixelBlock;
    if (touched & TouchedProgram) {
        // On failure TouchedProgram stays up, so each further draw tries again.
        program = FindProgram();
        if (program) gl.UseProgram(program);
    }
    if (!program) return GraphicsResult::InvalidCall;

    const bool isAssembled = IsAssembled(vertexShader);
    // Constants set while a vertex format is in force, for instance, keep their bit until the
    // first draw with a shader, and only then are sent. The fixed block waits the same way for a
    // draw without one.
    uint32_t left = 0;  // what this draw has no use for stays touched
    if (touched & TouchedConstants)
        isAssembled ? session->uniforms.Write(constantBlock) : void(left |= TouchedConstants);
    if (touched & TouchedFixedBlock) {
        if (isAssembled) {
            left |= TouchedFixedBlock;
        } else {
            fixedFunctions.Write(renderStates, fixedBlock);
            session->uniforms.Write(fixedBlock);
        }
    }
    if (touched & TouchedPixelBlock) WritePixelBlock();
    if (touched & TouchedTextures) WriteTextures();
    WriteStates(renderStates, touched);
    // Only now, after WriteStates has seen the full set of bits.
    touched = left;

    // A format describes its own layout, so no list goes with it.
    const VertexShader* shader = isAssembled ? &vertexShaders.find(vertexShader)->second : nullptr;
    session->inputs.Bind(vertexShader, shader ? &shader->layout : nullptr, vertices->Name(), vertexStride,
                         isIndexed ? indices->Name() : 0);
    return GraphicsResult::Ok;
}

GraphicsResult GlDevice::Draw(Primitive type, uint32_t firstVertex, uint32_t primitives) {
    const PrimitiveShape shape = ShapeOf(type);
    const GraphicsResult result = shape.each ? Prepare(type, false) : GraphicsResult::InvalidCall;
    // Drawing nothing is no error, but it comes after Prepare, so a lost device or a missing
    // buffer is still reported.
    if (result != GraphicsResult::Ok || primitives == 0) return result;
    // In 64 bits, since 0x60000000 triangles need 0x120000000 vertices, which 32 bits would cut to
    // 0x20000000.
    const uint64_t count = uint64_t{primitives} * shape.each + shape.more;
    // The end of the range must lie within the buffer: two triangles from vertex 10 at a stride of
    // 32 need (10 + 6) x 32 = 512 bytes.
    if ((firstVertex + count) * vertexStride > vertices->Bytes()) return GraphicsResult::InvalidCall;
    gl.DrawArrays(shape.name, static_cast<GLint>(firstVertex), static_cast<GLsizei>(count));
    OnDrawn(primitives);
    return result;
}

GraphicsResult GlDevice::DrawIndexed(Primitive type, uint32_t firstIndex, uint32_t primitives) {
    const PrimitiveShape shape = ShapeOf(type);
    const GraphicsResult result = shape.each ? Prepare(type, true) : GraphicsResult::InvalidCall;
    if (result != GraphicsResult::Ok || primitives == 0) return result;
    const bool isWide = indices->What() == GraphicsBuffer::Kind::Indices32;
    const uint64_t count = uint64_t{primitives} * shape.each + shape.more;
    // Measured in indices here: two triangles from index 6 need (6 + 6) x 2 = 24 bytes with 16-bit
    // indices, and 48 with 32-bit ones.
    if ((firstIndex + count) * (isWide ? 4 : 2) > indices->Bytes()) return GraphicsResult::InvalidCall;
    // With an index buffer bound, the pointer argument is an offset in bytes: index 6 of 16 bits
    // begins at 12. OpenGL adds `baseVertex` to each index it reads.
    gl.DrawElementsBaseVertex(shape.name, static_cast<GLsizei>(count), isWide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT,
                              reinterpret_cast<const void*>(uintptr_t{firstIndex} * (isWide ? 4 : 2)),
                              static_cast<GLint>(baseVertex));
    OnDrawn(primitives);
    return result;
}

// A driver that draws on the processor begins when somebody waits for the picture, or when it is told to. Meanwhile all
// processors but one would idle.
void GlDevice::OnDrawn(uint32_t primitives) {
    constexpr uint64_t DrawsAtOnce = 64;
    statistics.draws++;
    statistics.primitives += primitives;
    // Flushes at draws 64, 128 and so on. Only draws that reached OpenGL are counted, as refused
    // and empty ones return before this.
    if (session->drawsOnProcessor && statistics.draws % DrawsAtOnce == 0) gl.Flush();
}

const GraphicsStatistics& GlDevice::Statistics() const {
    // Without a session the number from the last time it was asked stays.
    if (session) statistics.programsBuilt = session->programs.ProgramsBuilt();
    return statistics;
}

}  // namespace platform
