/*
 * Turns states, textures, shaders and buffers told one at a time into OpenGL draws. Setters write
 * into plain members and raise bits in `touched`; Draw and DrawIndexed go through Prepare, which
 * finds a program, writes the groups whose bits are up, and refuses while `level` is not Ok.
 * States and unpacked shaders are members of the device itself, while the context and the caches
 * built on it hang on the Session. Reset therefore has to succeed before anything can be drawn.
 */
#pragma once

// The graphics device on OpenGL. States are only kept when they are told; a draw then brings the hardware up to date
// with what changed since the last one, group by group (`touched`).
//
// All that belongs to the context lives in a Session; a reset makes a new one.

#include <memory>
#include <unordered_map>

#include "platform/graphics/FixedFunctions.h"
#include "platform/graphics/GlBuffer.h"
#include "platform/graphics/GlContext.h"
#include "platform/graphics/GlImage.h"
#include "platform/graphics/GraphicsDevice.h"
#include "platform/graphics/Presenter.h"
#include "platform/graphics/ProgramCache.h"
#include "platform/graphics/SamplerCache.h"
#include "platform/graphics/StateWriter.h"
#include "platform/graphics/UniformBuffers.h"
#include "platform/graphics/VertexInputs.h"
#include "platform/graphics/VideoMemory.h"

namespace platform {

class GlDevice final : public GraphicsDevice {
public:
    explicit GlDevice(size_t videoMemory);
    ~GlDevice() override;
    // Also the making of the device.
    GraphicsResult Reset(const PresentSettings& wanted) override;

    // Reports the stored level without asking the driver. Prepare returns the same value when it
    // refuses a draw.
    GraphicsResult TestLevel() const override { return level; }
    GraphicsResult Present(const PixelRect* from, const PixelRect* to) override;
    GraphicsResult ReadFrontBuffer(const GraphicsSurface& to) override;
    void SetGammaRamp(const GammaRamp& ramp) override;

    GraphicsResult CreateImage(const ImageDescription& what, std::shared_ptr<GraphicsImage>& out) override;
    GraphicsResult CreateBuffer(GraphicsBuffer::Kind kind, size_t bytes, std::unique_ptr<GraphicsBuffer>& out) override;
    // Without a session there is no video memory to count, so the answer is 0.
    size_t FreeVideoMemory() const override { return session ? session->memory.Free() : 0; }
    GraphicsResult CopyPixels(const GraphicsSurface& from, const PixelRect* rect, const GraphicsSurface& to,
                              Point at) override;
    GraphicsResult UpdateImage(const GraphicsImage& from, GraphicsImage& to) override;

    // Goes through CompleteBackBuffer first, so a caller who reads the surface finds what was
    // presented. DepthBuffer needs no such step.
    const GraphicsSurface& BackBuffer() const override {
        CompleteBackBuffer();
        return backBuffer;
    }
    const GraphicsSurface& DepthBuffer() const override { return depthBuffer; }
    GraphicsResult SetRenderTarget(const GraphicsSurface& color, const GraphicsSurface& depth) override;
    void SetViewport(const Viewport& wanted) override;
    GraphicsResult Clear(uint32_t flags, uint32_t color, float depth, uint32_t stencil) override;
    // Scenes need no work here: both calls only report the level.
    GraphicsResult BeginScene() override { return level; }
    GraphicsResult EndScene() override { return level; }

    using GraphicsDevice::SetRenderState;
    using GraphicsDevice::SetStageState;
    // The using lines above keep the base class's other overloads visible; without them these
    // overrides would hide them by name.
    void SetRenderState(RenderState state, uint32_t value) override;
    void SetStageState(uint32_t stage, StageState state, uint32_t value) override;
    void SetTexture(uint32_t stage, GraphicsImage* texture) override;
    void SetTransform(Transform which, const float (&matrix)[16]) override;
    void SetMaterial(const GraphicsMaterial& material) override;
    void SetLight(uint32_t index, const GraphicsLight& light) override;
    void EnableLight(uint32_t index, bool enable) override;

    uint32_t CreateVertexShader(const std::vector<VertexElement>& layout, const std::vector<uint32_t>& words) override;
    void DeleteVertexShader(uint32_t handle) override;
    void SetVertexShader(uint32_t handleOrFormat) override;
    uint32_t CreatePixelShader(const std::vector<uint32_t>& words) override;
    void DeletePixelShader(uint32_t handle) override;
    void SetPixelShader(uint32_t handle) override;
    GraphicsResult SetVertexConstants(uint32_t first, const void* data, uint32_t count) override;
    GraphicsResult SetPixelConstants(uint32_t first, const void* data, uint32_t count) override;

    void SetVertices(GraphicsBuffer* buffer, uint32_t stride) override;
    void SetIndices(GraphicsBuffer* buffer, uint32_t newBaseVertex) override;
    GraphicsResult Draw(Primitive type, uint32_t firstVertex, uint32_t primitives) override;
    GraphicsResult DrawIndexed(Primitive type, uint32_t firstIndex, uint32_t primitives) override;

    const GraphicsStatistics& Statistics() const override;
    void SimulateLoss(GraphicsResult newLevel) override { Lose(newLevel); }

private:
    // The order of the members matters. `context` is declared first, so it is made before the
    // caches and buffers and destroyed after them, while they may still need it to free their
    // OpenGL names.
    struct Session {
        Session(std::unique_ptr<GlContext> readyContext, size_t videoMemory, GlDevice& device);
        ~Session();

        std::unique_ptr<GlContext> context;
        // Asked once, after `context` is in place; OnDrawn reads it after each draw.
        const bool drawsOnProcessor = DrawsOnProcessor();
        ProgramCache programs;
        SamplerCache samplers;
        VertexInputs inputs;
        UniformBuffers uniforms;
        Presenter presenter;
        GLuint targetBuffer = 0;     // the framebuffer that is drawn into
        GLuint copyBuffers[2] = {};  // those that copies go from and to
        GLuint white = 0;            // what an empty stage samples
        VideoMemory memory;
    };
    // What a handle stands for: where the inputs come from, and the unpacked words, from which the
    // program cache builds a vertex half when a draw wants one.
    struct VertexShader {
        std::vector<VertexElement> layout;
        ShaderProgram program;
    };

    void ResetStates();
    GraphicsResult CreateTargets();
    void ForgetTextures();
    void Lose(GraphicsResult newLevel);
    void OnLeave(const VideoObject& object);
    void Attach(GLuint framebuffer, GLenum attachment, const GraphicsSurface& surface) const;
    void CopyInVideo(const GraphicsSurface& from, const PixelRect& rect, const GraphicsSurface& to, Point at) const;
    void CompleteBackBuffer() const;

    // Brings the hardware up to date.
    GraphicsResult Prepare(Primitive type, bool isIndexed);
    void OnDrawn(uint32_t primitives);
    void WriteTextures();
    GLuint FindProgram();
    GLuint FindVertexHalf();
    PixelTailKey TailKey() const;
    void WritePixelBlock();
    // States are kept as raw 32-bit words; whoever reads one gives it its meaning, as an enum, a
    // flag, a color or a number.
    uint32_t State(RenderState state) const { return renderStates[static_cast<size_t>(state)]; }
    uint32_t State(uint32_t stage, StageState state) const { return stageStates[stage][static_cast<size_t>(state)]; }

    size_t memoryBudget;
    PresentSettings settings;
    GraphicsResult level = GraphicsResult::NotReset;
    std::unique_ptr<Session> session;
    GraphicsSurface backBuffer, depthBuffer, frontBuffer;
    mutable bool isBackBufferOld = false;  // it lacks what was presented, which hardly anybody looks for there
    GraphicsSurface target, targetDepth;

    // Bits of the groups that changed since they were last written. It starts with all of them, so
    // the first draw writes everything it uses. Setters only add bits; Prepare takes away those it
    // has served.
    uint32_t touched = TouchedAll;
    uint32_t renderStates[static_cast<size_t>(RenderState::Count)];
    // One row per stage. Rows are handed over whole to the sampler cache, and WritePixelBlock
    // copies runs of neighbouring words out of them, so the order of StageState matters.
    uint32_t stageStates[TextureStages][static_cast<size_t>(StageState::Count)];
    Viewport viewport;
    FixedFunctions fixedFunctions;
    // Not owned. An image that goes away has to be taken out of here before the next draw, which
    // asks it for its name.
    GlImage* textures[TextureStages] = {};
    // Compared before binding, so these must agree with the context. A binding made elsewhere on
    // these units, or a new context, has to be reflected here, or WriteTextures will skip a bind
    // that is needed.
    GLuint boundTextures[TextureStages] = {};  // as the hardware knows them
    GLuint boundSamplers[TextureStages] = {};
    // Bit 0 tells the two apart: handles are odd, see `lastHandle`.
    uint32_t vertexShader = 0;  // or a VertexFormat
    uint32_t pixelShader = 0;
    GlBuffer* vertices = nullptr;
    GlBuffer* indices = nullptr;
    uint32_t vertexStride = 0;
    uint32_t baseVertex = 0;
    // Whether the last prepared draw was of lines; the pixel shift depends on it.
    bool drawsLines = false;

    std::unordered_map<uint32_t, VertexShader> vertexShaders;
    std::unordered_map<uint32_t, ShaderProgram> pixelShaders;
    // Both kinds of shader draw from this one counter. It goes up by 2 from 1, so the handles are
    // 3, 5, 7 and so on: odd, not 0, and not shared by a vertex and a pixel shader.
    uint32_t lastHandle = 1;

    // Copies of what the uniform buffers are to hold. A change is made here first, and the block
    // is then written whole.
    ConstantBlock constantBlock{};
    FixedBlock fixedBlock{};
    PixelBlock pixelBlock{};
    GLuint program = 0;  // in force; 0: what is wanted cannot be built
    // Mutable because Statistics fills in the number of programs only when it is asked.
    mutable GraphicsStatistics statistics;
};

}  // namespace platform
