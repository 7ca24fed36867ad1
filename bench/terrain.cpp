// The land around the first view through the land-block renderer, and the same vertices, indices and textures drawn by
// OpenGL calls alone, with the same blending, into a picture of the same size.

#include <EGL/egl.h>
#include <cstdlib>
#include <cstring>
#include <map>
#include <vector>

#include "bench/Bench.h"
#include "bench/PlainGl.h"
#include "client/data/ClientDatabase.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/scene/land/RgnData.h"
#include "client/scene/terrain/LandBlockRenderer.h"
#include "platform/File.h"
#include "platform/graphics/GlImage.h"

using namespace platform;

namespace {

constexpr uint32_t Width = 1024, Height = 768, Cell = 0x120F0001;

template <class Call>
Call Find(const char* name) {
    return reinterpret_cast<Call>(eglGetProcAddress(name));
}

// The constructor turns the renderer's terrain into a list of passes and Draw() replays that list.
// Both work in a context of their own, which shares textures and buffers with the renderer's, so
// that neither side disturbs the other's OpenGL state.
class PlainLand {
public:
    // Needs the renderer's context to be current and the frame's camera and matrices to be set,
    // since the matrix and the terrain are taken here once and don't follow later changes.
    PlainLand(LandBlockRenderer& land, RenderFrame& frame) : matrix(frame.ToPicture()) {
        const EGLDisplay display = eglGetCurrentDisplay();
        const EGLContext shared = eglGetCurrentContext();
        EGLint configId = 0, found = 0;
        eglQueryContext(display, shared, EGL_CONFIG_ID, &configId);
        // The new context gets the very configuration of the current one, as contexts that share
        // objects must be compatible.
        const EGLint wanted[] = {EGL_CONFIG_ID, configId, EGL_NONE};
        EGLConfig config = nullptr;
        eglChooseConfig(display, wanted, &config, 1, &found);
        const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 4, EGL_CONTEXT_MINOR_VERSION, 5, EGL_NONE};
        own = eglCreateContext(display, config, shared, version);
        if (!eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, own)) std::exit(1);

        // Runs with the new context current: buffers are shared between the two contexts, but
        // vertex arrays and framebuffers belong to the one in which they are made.
        land.VisitTerrain(frame, {}, [this](VertexBuffer& vertices, IndexBuffer& indices, Material& material) {
            AddDraw(vertices, indices, material);
        });
        target = bench::MakeTarget(Width, Height);
        // Culling, the program and the sampler bindings are state of this context. They last from
        // one Draw() to the next and are set only here.
        gl.Enable(GL_CULL_FACE);
        MakeProgram();
        MakeSamplers();
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, shared);
    }

    void Draw() {
        const EGLContext before = eglGetCurrentContext();
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, own);
        const float background[4] = {};
        // A clear obeys the depth mask, and a masked pass at the end of the last picture leaves it
        // off. Without this line the old depths would stay.
        gl.DepthMask(GL_TRUE);
        gl.ClearNamedFramebufferfv(target.framebuffer, GL_COLOR, 0, background);
        gl.ClearNamedFramebufferfi(target.framebuffer, GL_DEPTH_STENCIL, 0, 1, 0);
        for (const Pass& each : passes) {
            each.mask ? gl.Enable(GL_BLEND) : gl.Disable(GL_BLEND);
            // A masked pass lies over ground that is already drawn, so it blends and leaves the
            // depth as it was.
            gl.DepthMask(!each.mask);
            gl.BindVertexArray(each.input);
            // The index buffer is part of the vertex array's state. Draws with the same vertices
            // share a vertex array but not their indices, so it is set anew for each pass.
            gl.VertexArrayElementBuffer(each.input, each.indices);
            gl.BindTextureUnit(0, each.paint);
            gl.BindTextureUnit(1, each.mask);
            setNumbers(1, each.brightness, each.mask ? 1.0f : 0.0f);
            drawElements(GL_TRIANGLES, each.count, GL_UNSIGNED_INT, nullptr);
        }
        // Reading into plain memory waits until the drawing is done, so the time of Draw()
        // includes the GPU's work, just as the renderer's side pays for its copy of the back
        // buffer.
        gl.GetTextureSubImage(target.color, 0, 0, 0, 0, Width, Height, 1, GL_BGRA, GL_UNSIGNED_BYTE,
                              static_cast<GLsizei>(picture.size()), picture.data());
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, before);
    }

    // From 0 to 255, on the average.
    double DifferenceTo(const std::vector<std::byte>& other) const {
        double sum = 0;
        // Every fourth byte is alpha and doesn't count. The other picture must be at least as long
        // as this one.
        for (size_t i = 0; i < picture.size(); i++)
            sum += i % 4 == 3 ? 0 : std::abs(std::to_integer<int>(picture[i]) - std::to_integer<int>(other[i]));
        // Only three of four bytes were added up, hence 4 / 3. If each colour byte is off by 6, a
        // pixel adds 18; 18 / 4 * 4 / 3 gives 6 again.
        return sum / static_cast<double>(picture.size()) * 4 / 3;
    }

private:
    struct Pass {
        // Names of OpenGL objects. A mask of 0 marks an opaque pass, as OpenGL gives no texture
        // that name.
        GLuint input, indices, paint, mask;
        GLsizei count;
        float brightness;
    };

    static GLuint NameOf(const TextureRef& stage) {
        // A stage without a texture or an image gives 0, which unbinds the unit when it is bound.
        GraphicsImage* const image = stage.texture ? stage.texture->GetImage() : nullptr;
        return image ? static_cast<GlImage*>(image)->Name() : 0;
    }
    template <class Item>
    static GLuint MakeBuffer(const Item* items, size_t bytes) {
        GLuint buffer;
        gl.CreateBuffers(1, &buffer);
        // The contents are copied at once, so the caller may drop the items. Flags of 0 mean that
        // they can't be rewritten from here afterwards.
        gl.NamedBufferStorage(buffer, static_cast<GLsizeiptr>(bytes), items, 0);
        return buffer;
    }

    // Each pair of texture sets has an input of its own.
    GLuint InputFor(const VertexBuffer& vertices, uint32_t paintSet, uint32_t maskSet) {
        const VertexLayout& layout = vertices.Layout();
        GLuint& buffer = buffers[&vertices];
        // The map makes a missing entry 0, which stands for "not made yet", so the vertices are
        // uploaded once however many draws use them.
        if (!buffer) buffer = MakeBuffer(vertices.Vertex(0), size_t{vertices.Count()} * layout.stride);
        // Both set numbers go into one key and must stay below 256: paint set 2 with mask set 1
        // gives 0x201.
        GLuint& input = inputs[{&vertices, paintSet << 8 | maskSet}];
        if (input) return input;
        gl.CreateVertexArrays(1, &input);
        constexpr GLuint Pair = 8;
        // The texture sets follow the four bytes of the specular colour. Each is two floats, 8
        // bytes, so set 2 begins 16 bytes after set 0.
        const GLuint sets = layout.specular + 4;
        const struct {
            GLint channels;
            GLenum type;
            GLuint offset;
        } fields[] = {{3, GL_FLOAT, 0},
                      {GL_BGRA, GL_UNSIGNED_BYTE, layout.diffuse},
                      {2, GL_FLOAT, sets + Pair * paintSet},
                      {2, GL_FLOAT, sets + Pair * maskSet}};
        for (GLuint i = 0; i < std::size(fields); i++) {
            gl.EnableVertexArrayAttrib(input, i);
            // Colours are normalized from 0..255 to 0..1, and floats pass as they are. GL_BGRA in
            // place of a channel count puts blue, green and red in the shader's order, and OpenGL
            // takes it only with normalized values.
            gl.VertexArrayAttribFormat(input, i, fields[i].channels, fields[i].type, fields[i].type != GL_FLOAT,
                                       fields[i].offset);
            gl.VertexArrayAttribBinding(input, i, 0);
        }
        gl.VertexArrayVertexBuffer(input, 0, buffer, 0, static_cast<GLsizei>(layout.stride));
        return input;
    }

    void AddDraw(VertexBuffer& vertices, IndexBuffer& from, Material& material) {
        // Widened to 32 bits, so that Draw() can use one index type for every pass. All passes of
        // this draw share the one buffer.
        std::vector<uint32_t> corners;
        for (uint32_t i = 0; i < from.Count(); i++)
            corners.push_back(from.Index(i));
        const GLuint indices = MakeBuffer(corners.data(), corners.size() * sizeof(uint32_t));
        const auto addPass = [&](const TextureRef& paint, const TextureRef* mask) {
            // Without a mask, set 0 merely fills the fourth input; the shader then ignores it.
            passes.push_back({InputFor(vertices, paint.coordinates, mask ? mask->coordinates : 0), indices,
                              NameOf(paint), mask ? NameOf(*mask) : 0, static_cast<GLsizei>(corners.size()),
                              paint.colorOperation == TextureOperation::Modulate4X ? 4.0f : 2.0f});
        };
        for (const MaterialLayer& layer : material.layers) {
            const std::vector<TextureRef>& stages = layer.stages;
            // The lowest two paints share a layer, with the mask between them.
            const bool isPair = stages.size() == 3;
            // One stage is a bare paint, two are a paint and its mask. Three become two passes:
            // stage 0 opaque, then stage 2 through the mask in stage 1. The order counts, as the
            // second blends over the first.
            addPass(stages[0], stages.size() == 2 ? &stages[1] : nullptr);
            if (isPair) addPass(stages[2], &stages[1]);
        }
    }

    void MakeProgram() {
        // The y and z of each position change places before the matrix is applied.
        constexpr const char* VertexText = R"(#version 450 core
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 shade;
layout(location = 2) in vec2 paintSet;
layout(location = 3) in vec2 maskSet;
layout(location = 0) uniform mat4 matrix;
out vec4 tint;
out vec2 paintPlace, maskPlace;
void main() {
    gl_Position = matrix * vec4(position.xzy, 1);
    tint = shade;
    paintPlace = paintSet;
    maskPlace = maskSet;
}
)";
        // Brightness is numbers.x: a paint of 0.5 under a tint of 0.5 at 4 gives 1. Alpha comes
        // from the mask when numbers.y is above 0, and blending uses it.
        constexpr const char* PixelText = R"(#version 450 core
layout(binding = 0) uniform sampler2D paint;
layout(binding = 1) uniform sampler2D mask;
layout(location = 1) uniform vec2 numbers;
in vec4 tint;
in vec2 paintPlace, maskPlace;
out vec4 result;
void main() {
    result = vec4(texture(paint, paintPlace).rgb * tint.rgb * numbers.x, 1);
    if (numbers.y > 0) result.a = texture(mask, maskPlace).a;
}
)";
        bench::UseNewProgram(VertexText, PixelText);
        // Sets the program in use, so it must follow UseNewProgram(). The program keeps the value
        // for all later draws.
        Find<PFNGLUNIFORMMATRIX4FVPROC>("glUniformMatrix4fv")(0, 1, GL_FALSE, matrix.m);
    }

    // A sampler bound to a unit overrides the texture's own settings, so the textures shared with
    // the renderer needn't be changed.
    static void MakeSamplers() {
        GLuint samplers[2];
        Find<PFNGLCREATESAMPLERSPROC>("glCreateSamplers")(2, samplers);
        const auto set = Find<PFNGLSAMPLERPARAMETERIPROC>("glSamplerParameteri");
        for (GLuint i = 0; i < 2; i++) {
            set(samplers[i], GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
            set(samplers[i], GL_TEXTURE_MAG_FILTER, GL_LINEAR);
            // Unit 0, the paint, repeats across the ground; unit 1, the mask, stops at its edge.
            for (const GLenum way : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
                set(samplers[i], way, i ? GL_CLAMP_TO_EDGE : GL_REPEAT);
            Find<PFNGLBINDSAMPLERPROC>("glBindSampler")(i, samplers[i]);
        }
    }

    const Matrix4 matrix;
    EGLContext own;
    std::vector<Pass> passes;
    std::map<const VertexBuffer*, GLuint> buffers;
    std::map<std::pair<const VertexBuffer*, uint32_t>, GLuint> inputs;
    bench::PlainTarget target;
    std::vector<std::byte> picture = std::vector<std::byte>(size_t{Width} * Height * 4);
    PFNGLUNIFORM2FPROC setNumbers = Find<PFNGLUNIFORM2FPROC>("glUniform2f");
    PFNGLDRAWELEMENTSPROC drawElements = Find<PFNGLDRAWELEMENTSPROC>("glDrawElements");
};

}  // namespace

int main() {
    WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ClientDatabase database;
    if (!database.OpenDatFiles("vantor.dat", true) || !RgnData::SetCurrentByNumber(1) || !RenderDriver::Create({}) ||
        !RenderDevice::Create({.width = Width, .height = Height}, {}))
        return 1;
    {
        // The inner scope destroys the frame, the land and the peer before the region, the caches
        // and the device's frame resources are let go below.
        RenderFrame frame;
        LandBlockRenderer land;
        if (!frame.Init() || !land.Init(1, 8)) return 1;
        land.Rebuild(Cell);
        land.ApplyLighting({-0.5f, 0.1f, -0.5f}, {1, 0.8f, 0.6f, 1}, {0.4f, 0.4f, 0.5f, 1});
        D3DRenderDevice& device = *RenderDevice::Get()->AsD3DDevice();
        CameraView camera;
        camera.current = Position(Cell, Frame({107, 8, 70}, {}));
        camera.current.frame.SetFacing({-0.36f, 0.93f, -0.05f});
        camera.farDistance = 2600;
        std::vector<std::byte> picture(size_t{Width} * Height * 4);
        const auto draw = [&] {
            device.BeginScene();
            device.Clear(RenderFrame::ClearAll, {0, 0, 0, 0}, 1);
            frame.SetCamera(camera);
            land.DrawTerrain(frame);
            device.EndScene();
            LockedPixels pixels;
            (void)device.Graphics()->BackBuffer().Lock(pixels, nullptr, LockReadOnly);
            // Takes the rows to lie without gaps, 1024 * 4 = 4096 bytes each, in the same byte
            // order as PlainLand reads.
            std::memcpy(picture.data(), pixels.bits, picture.size());
            (void)device.Graphics()->BackBuffer().Unlock();
        };
        draw();
        // PlainLand takes its matrix and its draws from the frame while it is constructed, so all
        // three settings must come first.
        frame.SetCamera(camera);
        frame.SetOriginCell(Cell);
        frame.SetWorldMatrix({});
        PlainLand plain(land, frame);
        plain.Draw();
        constexpr double Alike = 2;
        // Timing means something only if both draw the same, so a mean difference above 2 of 255
        // levels ends the run before it.
        if (const double difference = plain.DifferenceTo(picture); difference > Alike) {
            std::fprintf(stderr, "the pictures differ by %.1f\n", difference);
            return 1;
        }
        bench::Compare(
            "land to the horizon, 1024 x 768", draw, [&] { plain.Draw(); }, 41);
    }
    RgnData::ClearCurrent();
    database.FlushCaches();
    RenderDevice::ReleaseFrameResources();
    return 0;
}
