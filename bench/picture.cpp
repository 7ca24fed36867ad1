// One scene through the graphics device, and the same scene written straight in OpenGL: textured balls with a matrix
// and a colour each, whose blending and texture change from one to the next. Then balls that are lit, through materials
// and the shaders that are linked for them; and what the first draw with a new material costs.

#include <EGL/egl.h>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "bench/Bench.h"
#include "bench/PlainGl.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/geometry/VertexBuffer.h"
#include "platform/graphics/Gl.h"
#include "platform/graphics/GlContext.h"
#include "platform/graphics/GraphicsDevice.h"
#include "platform/graphics/ShaderAssembler.h"

using namespace platform;

namespace {

constexpr uint32_t Width = 800, Height = 600, TextureSize = 64;

// 72 bytes, with the normal at 12, the colour at 24, the tangents at 28 and the set at 64.
// OurScene's layout and PeerScene's offsets repeat this order and have to change with it. The
// tangents stay zero, and the shaders here do not read them.
struct Vertex {
    float position[3], normal[3];
    uint32_t color;
    float tangents[3][3];
    float set[2];
};

// A sphere of `rings` x `rings` quads.
struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;

    // Lays (rings + 1) squared vertices in rows from pole to pole, and two triangles for each
    // quad: 3 rings give 16 vertices and 18 triangles. The indices have 16 bits, so more than 255
    // rings would not fit.
    explicit Mesh(int rings) {
        for (int i = 0; i <= rings; i++) {
            for (int j = 0; j <= rings; j++) {
                // Both run from 0 to 1 inclusive. The last column lies where the first one does
                // but has u = 1, so that the texture closes around the ball.
                const float u = static_cast<float>(j) / static_cast<float>(rings),
                            v = static_cast<float>(i) / static_cast<float>(rings);
                const float up = std::cos(v * 3.14159f), out = std::sin(v * 3.14159f);
                Vertex vertex{
                    {std::cos(u * 6.2832f) * out, up, std::sin(u * 6.2832f) * out}, {}, 0xFFFFFFFF, {}, {u, v}};
                // On a ball of radius 1 around the origin, the place is also the normal.
                std::memcpy(vertex.normal, vertex.position, 12);
                vertices.push_back(vertex);
                // The last row and the last column have vertices but begin no quad.
                if (i == rings || j == rings) continue;
                const int corner = i * (rings + 1) + j;
                // With 3 rings the first quad gives the triangles 0, 1, 4 and 4, 1, 5.
                for (const int step : {0, 1, rings + 1, rings + 1, 1, rings + 2}) {
                    indices.push_back(static_cast<uint16_t>(corner + step));
                }
            }
        }
    }
};

// Soft shades: a rounding that picks the neighbour does not show.
std::vector<uint32_t> Texels(uint32_t seed) {
    std::vector<uint32_t> texels(TextureSize * TextureSize);
    for (uint32_t i = 0; i < texels.size(); i++) {
        const uint32_t x = i % TextureSize, y = i / TextureSize;
        // Alpha, red, green and blue from the top byte down: red grows with x and green with y,
        // from 100 to 226, and the seed sets blue to 50 or 150. The second texel of seed 0 is
        // 0xFF666432. A seed above 2 would run over into green.
        texels[i] = 0xFF000000 | (x * 2 + 100) << 16 | (y * 2 + 100) << 8 | (seed * 100 + 50);
    }
    return texels;
}

// What changes from one object to the next.
struct Object {
    float matrix[4][4];  // a row for each output: what one dp4 takes
    float color[4];
    uint32_t texture;
    bool isBlended;
};

std::vector<Object> Objects(uint32_t count, float size) {
    std::vector<Object> objects(count);
    for (uint32_t i = 0; i < count; i++) {
        // A grid of 50 columns and 40 rows, with x from -0.98 to 0.98 and y from -0.975 to 0.975.
        // After 2,000 objects the places repeat.
        const float x = static_cast<float>(i % 50) / 25 - 0.98f, y = static_cast<float>(i / 50 % 40) / 20 - 0.975f;
        // The 0.75 is height by width, which keeps the balls round in the picture. Textures change
        // after every second object, and every third one is blended: object 3 stands at (-0.86,
        // -0.975), takes texture 1 and is blended.
        objects[i] = {{{size * 0.75f, 0, 0, x}, {0, size, 0, y}, {0, 0, 0.1f, 0.5f}, {0, 0, 0, 1}},
                      {1, static_cast<float>(i % 7) / 7, 0.5f, 0.5f},
                      i / 2 % 2,
                      i % 3 == 0};
    }
    return objects;
}

class OurScene {
public:
    // Sets up once what stays the same for all objects, the buffers, textures, shader and blend
    // factors, so that Draw sends just what changes.
    explicit OurScene(const Mesh& mesh) {
        if (CreateGraphicsDevice(0, VertexProcessing::Hardware, {.width = Width, .height = Height}, device) !=
            GraphicsResult::Ok) {
            std::exit(1);
        }
        vertices = Buffer(GraphicsBuffer::Kind::Vertices, mesh.vertices);
        indices = Buffer(GraphicsBuffer::Kind::Indices16, mesh.indices);
        triangles = static_cast<uint32_t>(mesh.indices.size() / 3);
        for (uint32_t i = 0; i < 2; i++) {
            (void)device->CreateImage({.width = TextureSize, .height = TextureSize}, textures[i]);
            const std::vector<uint32_t> texels = Texels(i);
            LockedPixels pixels;
            (void)GraphicsSurface(textures[i]).Lock(pixels, nullptr, LockDiscard);
            // Copied in one piece, which takes for granted that the rows follow one another
            // without a gap.
            std::memcpy(pixels.bits, texels.data(), texels.size() * 4);
            (void)GraphicsSurface(textures[i]).Unlock();
        }
        std::vector<uint32_t> words;
        std::string error;
        // The constants agree with Draw: m4x4 reads the matrix from c3 to c6, and c10 holds the
        // object's colour. v0, v2 and v6 are the position, the colour and the set in the layout
        // below.
        if (!AssembleShader(ShaderKind::Vertex, "vs.1.1\nm4x4 oPos, v0, c3\nmul oD0, v2, c10\nmov oT0, v6", words,
                            error)) {
            std::exit(1);
        }
        // The elements follow one another as in Vertex. The three tangents are named although the
        // shader does not use them, since v6 has to come out at byte 64.
        const std::vector<VertexElement> layout{
            {0, VertexType::Float3}, {1, VertexType::Float3}, {2, VertexType::Color}, {3, VertexType::Float3},
            {4, VertexType::Float3}, {5, VertexType::Float3}, {6, VertexType::Float2}};
        shader = device->CreateVertexShader(layout, words);
        device->SetRenderState(RenderState::CullMode, static_cast<uint32_t>(CullMode::None));
        device->SetRenderState(RenderState::SourceBlend, static_cast<uint32_t>(BlendFactor::SourceAlpha));
        device->SetRenderState(RenderState::DestinationBlend, static_cast<uint32_t>(BlendFactor::InverseSourceAlpha));
        // Alpha comes from the colour alone, as in the peer's pixel shader.
        device->SetStageState(0, StageState::AlphaArgument1, static_cast<uint32_t>(TextureArgument::Diffuse));
        // The peer makes a context of its own later, so Draw needs this one to switch back.
        context = eglGetCurrentContext();
    }

    void Draw(const std::vector<Object>& objects) {
        // No surface is needed, as the picture is read from the back buffer and not shown.
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
        (void)device->Clear(7, 0xFF204080, 1, 0);
        for (const Object& object : objects) {
            // All states are set for each object, whether they changed or not; PeerScene does the
            // same with its calls.
            device->SetRenderState(RenderState::BlendEnable, object.isBlended);
            // A blended ball leaves the depth as it was, so it does not hide what is drawn behind
            // it later.
            device->SetRenderState(RenderState::DepthWrite, !object.isBlended);
            device->SetTexture(0, textures[object.texture].get());
            device->SetVertexShader(shader);
            (void)device->SetVertexConstants(3, object.matrix, 4);
            (void)device->SetVertexConstants(10, object.color, 1);
            device->SetVertices(vertices.get(), sizeof(Vertex));
            device->SetIndices(indices.get(), 0);
            (void)device->DrawIndexed(Primitive::TriangleList, 0, triangles);
        }
        // The pixels are there only when the drawing is done, so the time covers the drawing and
        // not just the sending of commands.
        LockedPixels pixels;
        (void)device->BackBuffer().Lock(pixels, nullptr, LockReadOnly);
        std::memcpy(picture.data(), pixels.bits, picture.size());
        (void)device->BackBuffer().Unlock();
    }
    std::vector<std::byte> picture = std::vector<std::byte>(Width * Height * 4);

private:
    template <class Item>
    std::unique_ptr<GraphicsBuffer> Buffer(GraphicsBuffer::Kind kind, const std::vector<Item>& items) {
        // Makes a buffer of just the size of the items and copies them in while it is locked.
        std::unique_ptr<GraphicsBuffer> buffer;
        void* room;
        (void)device->CreateBuffer(kind, items.size() * sizeof(Item), buffer);
        (void)buffer->Lock(0, 0, LockDiscard, room);
        std::memcpy(room, items.data(), items.size() * sizeof(Item));
        (void)buffer->Unlock();
        return buffer;
    }

    std::unique_ptr<GraphicsDevice> device;
    std::unique_ptr<GraphicsBuffer> vertices, indices;
    std::shared_ptr<GraphicsImage> textures[2];
    uint32_t triangles = 0, shader = 0;
    EGLContext context;
};

// The same picture in plain OpenGL, in a context and a target of its own. Setup is done once here
// too; Build can be called again to change the program, which RunFirstDraws does in its timed
// part.
class PeerScene {
public:
    explicit PeerScene(const Mesh& mesh, const char* vertexText = PlainText)
        : triangles(static_cast<GLsizei>(mesh.indices.size())) {
        if (!context.Create(nullptr)) std::exit(1);
        own = eglGetCurrentContext();
        Find(setMatrix, "glUniformMatrix4fv");
        Find(setColor, "glUniform4fv");
        Find(drawElements, "glDrawElements");

        GLuint input, buffers[2];
        gl.CreateBuffers(2, buffers);
        gl.NamedBufferStorage(buffers[0], static_cast<GLsizeiptr>(mesh.vertices.size() * sizeof(Vertex)),
                              mesh.vertices.data(), 0);
        gl.NamedBufferStorage(buffers[1], static_cast<GLsizeiptr>(mesh.indices.size() * 2), mesh.indices.data(), 0);
        gl.CreateVertexArrays(1, &input);
        // In the order of the shaders' locations, not of the struct: position, colour, set and
        // normal, each with its offset in Vertex.
        const struct {
            GLint channels;
            GLenum type;
            GLuint offset;
        } fields[] = {{3, GL_FLOAT, 0}, {GL_BGRA, GL_UNSIGNED_BYTE, 24}, {2, GL_FLOAT, 64}, {3, GL_FLOAT, 12}};
        for (GLuint i = 0; i < std::size(fields); i++) {
            gl.EnableVertexArrayAttrib(input, i);
            // The colour is the one field that is not float, and its bytes are scaled to 0 to 1;
            // GL_BGRA is allowed only with that scaling.
            gl.VertexArrayAttribFormat(input, i, fields[i].channels, fields[i].type, fields[i].type != GL_FLOAT,
                                       fields[i].offset);
            gl.VertexArrayAttribBinding(input, i, 0);
        }
        gl.VertexArrayVertexBuffer(input, 0, buffers[0], 0, sizeof(Vertex));
        gl.VertexArrayElementBuffer(input, buffers[1]);
        gl.BindVertexArray(input);

        gl.CreateTextures(GL_TEXTURE_2D, 2, textures);
        for (uint32_t i = 0; i < 2; i++) {
            gl.TextureStorage2D(textures[i], 1, GL_RGBA8, TextureSize, TextureSize);
            // Blue first in memory is how the words of Texels lie on a machine that stores the low
            // byte first.
            gl.TextureSubImage2D(textures[i], 0, 0, 0, TextureSize, TextureSize, GL_BGRA, GL_UNSIGNED_BYTE,
                                 Texels(i).data());
            // Takes single texels without mixing, like the Point filter of the materials.
            const GLint nearest = GL_NEAREST;
            gl.TextureParameteriv(textures[i], GL_TEXTURE_MIN_FILTER, &nearest);
            gl.TextureParameteriv(textures[i], GL_TEXTURE_MAG_FILTER, &nearest);
        }

        target = bench::MakeTarget(Width, Height);

        Build(vertexText);
    }

    // A program that the driver has not seen.
    void Build(const char* vertexText) {
        // A program belongs to the context that is current when it is made, and the other scene
        // may have drawn last.
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, own);
        bench::UseNewProgram(vertexText, PixelText);
    }

    void Draw(const std::vector<Object>& objects) {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, own);
        // The same blue as 0xFF204080 in OurScene.
        const float background[4] = {0x20 / 255.0f, 0x40 / 255.0f, 0x80 / 255.0f, 1};
        // The mask also holds for clearing. If the last object of the picture before was blended,
        // it is still off, and the old depths would stay.
        gl.DepthMask(GL_TRUE);
        gl.ClearNamedFramebufferfv(target.framebuffer, GL_COLOR, 0, background);
        gl.ClearNamedFramebufferfi(target.framebuffer, GL_DEPTH_STENCIL, 0, 1, 0);
        for (const Object& object : objects) {
            object.isBlended ? gl.Enable(GL_BLEND) : gl.Disable(GL_BLEND);
            gl.DepthMask(!object.isBlended);
            gl.BindTextureUnit(0, textures[object.texture]);
            // The matrix is stored by rows and OpenGL expects columns, so GL_TRUE has it turned on
            // the way.
            setMatrix(0, 1, GL_TRUE, object.matrix[0]);
            setColor(1, 1, object.color);
            // The null is an offset: the indices come from the buffer that the vertex array holds.
            drawElements(GL_TRIANGLES, triangles, GL_UNSIGNED_SHORT, nullptr);
        }
        // Reads the picture back in the byte order that CompareParts expects of both sides, and
        // waits for the drawing, as OurScene does with its lock.
        gl.GetTextureSubImage(target.color, 0, 0, 0, 0, Width, Height, 1, GL_BGRA, GL_UNSIGNED_BYTE,
                              static_cast<GLsizei>(picture.size()), picture.data());
    }
    std::vector<std::byte> picture = std::vector<std::byte>(Width * Height * 4);

    // The shift moves the picture by half a pixel, to land on the same pixels as the device: the
    // range from -1 to 1 is 800 pixels wide, so one pixel is 2 / 800. Multiplying by w keeps the
    // shift the same after the division by w. The numbers have to follow Width and Height.
    static constexpr const char* PlainText = R"(#version 450 core
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 shade;
layout(location = 2) in vec2 set;
layout(location = 0) uniform mat4 matrix;
layout(location = 1) uniform vec4 color;
out vec4 tint;
out vec2 place;
void main() {
    gl_Position = matrix * vec4(position, 1);
    gl_Position.xy += vec2(1.0 / 800.0, -1.0 / 600.0) * gl_Position.w;
    tint = shade * color;
    place = set;
}
)";
    // Lights each vertex with the values that MaterialScene::Begin sets: the light's colour, the
    // ambient colour and the direction, which is negated here because it points towards the light.
    // A change on one side has to be made on the other, or CompareParts reports it. Sums are
    // capped at 1: a normal straight at the light gives red 0.9 + 0.2 = 1.1, which becomes 1.
    static constexpr const char* LitText = R"(#version 450 core
layout(location = 0) in vec3 position;
layout(location = 2) in vec2 set;
layout(location = 3) in vec3 normal;
layout(location = 0) uniform mat4 matrix;
layout(location = 1) uniform vec4 color;
out vec4 tint;
out vec2 place;
void main() {
    gl_Position = matrix * vec4(position, 1);
    gl_Position.xy += vec2(1.0 / 800.0, -1.0 / 600.0) * gl_Position.w;
    vec3 upright = normalize(mat3(matrix) * normal);
    vec3 light = max(dot(upright, normalize(vec3(0.5, 0.7, -0.5))), 0.0) * vec3(0.9, 0.8, 0.7);
    tint = vec4(min((light + vec3(0.2, 0.25, 0.3)) * color.rgb, 1.0), color.a);
    place = set;
}
)";

private:
    // The texture changes the colour and leaves alpha to the tint.
    static constexpr const char* PixelText = R"(#version 450 core
layout(binding = 0) uniform sampler2D picture;
in vec4 tint;
in vec2 place;
out vec4 result;
void main() { result = vec4(texture(picture, place).rgb * tint.rgb, tint.a); }
)";

    // The type of the function comes from the member that is to hold it.
    template <class Call>
    static void Find(Call& call, const char* name) {
        call = reinterpret_cast<Call>(eglGetProcAddress(name));
    }

    GlContext context;
    EGLContext own;
    // Counts indices, three for each triangle, as glDrawElements takes them.
    GLsizei triangles;
    GLuint textures[2];
    bench::PlainTarget target;
    PFNGLUNIFORMMATRIX4FVPROC setMatrix;
    PFNGLUNIFORM4FVPROC setColor;
    PFNGLDRAWELEMENTSPROC drawElements;
};

// The same through materials.
class MaterialScene {
public:
    explicit MaterialScene(const Mesh& mesh) {
        const WindowSettings window{.width = Width, .height = Height};
        // The driver has to exist before the device; after that the device's context is current
        // and can be kept.
        if (!RenderDriver::Create({}) || !RenderDevice::Create(window, {})) std::exit(1);
        context = eglGetCurrentContext();
        // The format has to describe the struct that is copied below, field by field, or the
        // vertices are read at the wrong places.
        constexpr uint32_t format = VertexPosition | VertexNormal | VertexDiffuse | 0x100;
        const auto count = static_cast<uint32_t>(mesh.vertices.size());
        if (!vertices.Init(count, format)) std::exit(1);
        uint8_t* to = vertices.LockVertices(0, count);
        for (const Vertex& from : mesh.vertices) {
            // 36 bytes without gaps: the vertex without its tangents. The last two coordinates
            // change places in position and normal alike, so the normal still points out of the
            // ball.
            const struct {
                float position[3], normal[3];
                uint32_t color;
                float set[2];
            } own{{from.position[0], from.position[2], from.position[1]},
                  {from.normal[0], from.normal[2], from.normal[1]},
                  from.color,
                  {from.set[0], from.set[1]}};
            std::memcpy(to, &own, sizeof own);
            to += sizeof own;
        }
        vertices.UnlockVertices(true);
        indices.Init(static_cast<uint32_t>(mesh.indices.size()));
        std::memcpy(indices.LockIndices<uint16_t>(), mesh.indices.data(), mesh.indices.size() * 2);
        indices.UnlockIndices();
        // One material for each pairing of texture and blending. Draw finds it as texture + 2 *
        // isBlended, so number 3 has texture 1 and is blended.
        for (uint32_t i = 0; i < std::size(materials); i++)
            Fill(materials[i], i % 2, i / 2 != 0);
    }
    // The scene lets go of its own materials and buffers first, and then the device's resources
    // are released.
    ~MaterialScene() {
        for (Material& each : materials)
            each.Reset();
        vertices.Clear();
        indices.Clear();
        RenderDevice::ReleaseFrameResources();
    }

    // Adds one lit layer with one texture stage, with the same blending, depth and culling as the
    // other scenes. Static and public, so that RunFirstDraws can fill materials of its own.
    static void Fill(Material& material, uint32_t texture, bool isBlended) {
        MaterialLayer& layer = material.layers.emplace_back();
        layer.features = shader_feature::Lit | shader_feature::NoFog;
        layer.cullMode = CullMode::None;
        if (isBlended) layer.SetBlend(BlendFactor::SourceAlpha, BlendFactor::InverseSourceAlpha);
        layer.writesDepth = !isBlended;
        TextureRef& stage = layer.stages.emplace_back();
        stage.SetColor(TextureOperation::Modulate, TextureArgument::Texture, TextureArgument::Diffuse);
        stage.SetFilter(TextureFilter::Point);
        RefHandle<Texture> picture = RenderDevice::Get()->CreateTexture();
        if (!picture->Create2D(TextureSize, TextureSize, 1, static_cast<uint32_t>(PixelCode::A8R8G8B8), 0))
            std::exit(1);
        const auto surface = picture->GetLevelSurface(0);
        SurfaceRect whole(*surface);
        const std::vector<uint32_t> texels = Texels(texture);
        if (!whole.Lock(false)) std::exit(1);
        // Goes row by row, as the surface's rows may lie further apart than the texture is wide.
        for (uint32_t y = 0; y < TextureSize; y++)
            std::memcpy(whole.Row(y), &texels[y * TextureSize], TextureSize * 4);
        stage.SetTexture(picture);
    }

    // Split into three so that RunFirstDraws can leave Begin outside the clock and time DrawOne
    // with Finish.
    void Draw(const std::vector<Object>& objects) {
        Begin();
        for (const Object& object : objects)
            DrawOne(object, materials[object.texture + 2 * object.isBlended]);
        Finish();
    }
    // Ends the scene and reads the picture, so the time again covers the finished drawing.
    void Finish() {
        device->EndScene();
        LockedPixels pixels;
        (void)device->Graphics()->BackBuffer().Lock(pixels, nullptr, LockReadOnly);
        std::memcpy(picture.data(), pixels.bits, picture.size());
        (void)device->Graphics()->BackBuffer().Unlock();
    }
    // Has to come before DrawOne and Finish, which use the device that is fetched here.
    void Begin() {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
        device = RenderDevice::Get()->AsD3DDevice();
        device->Clear(7, {0x20 / 255.0f, 0x40 / 255.0f, 0x80 / 255.0f, 1}, 1);
        device->BeginScene();
        // View and projection keep their default values, because the object's matrix already leads
        // all the way to the screen.
        device->SetViewMatrix({});
        device->SetProjectionMatrix({});
        device->SetAmbientColor({0.2f, 0.25f, 0.3f, 1});
        device->AddLight(
            {.type = LightType::Directional, .diffuse = {0.9f, 0.8f, 0.7f, 1}, .direction = {-0.5f, -0.7f, 0.5f}});
    }
    void DrawOne(const Object& object, Material& material) {
        // Objects keep a row for each output, with the shift in the last column. The device wants
        // the shift in the last row, hence the transposing.
        Matrix4 columns, world;
        std::memcpy(columns.m, object.matrix, sizeof columns.m);
        world.Transpose(columns);
        device->SetWorldMatrix(world);
        const float* const color = object.color;
        vertices.DrawIndexed(indices, {.material = material, .color = {color[0], color[1], color[2], color[3]}});
    }
    std::vector<std::byte> picture = std::vector<std::byte>(Width * Height * 4);
    VertexBuffer vertices;

private:
    D3DRenderDevice* device = nullptr;
    IndexBuffer indices;
    Material materials[4];
    EGLContext context;
};

// Where two balls meet, a rounding decides which one is seen.
void CompareParts(const std::vector<std::byte>& ours, const std::vector<std::byte>& peer) {
    // Counts bytes that differ by more than 2, leaving out alpha, the fourth of each pixel. Up to
    // a thousandth is accepted: of 800 * 600 * 4 = 1,920,000 bytes, that is 1,920. Beyond it a
    // line is printed, and the benchmark goes on.
    size_t differing = 0;
    for (size_t i = 0; i < ours.size(); i++)
        differing += i % 4 != 3 && std::abs(std::to_integer<int>(ours[i]) - std::to_integer<int>(peer[i])) > 2;
    if (differing > ours.size() / 1000) std::printf("the pictures differ in %zu places\n", differing);
}

void RunMaterials() {
    const Mesh mesh(3);
    const std::vector<Object> objects = Objects(1000, 0.024f);
    MaterialScene ours(mesh);
    PeerScene peer(mesh, PeerScene::LitText);
    bench::Compare(
        "materials, 1,000 lit draws", [&] { ours.Draw(objects); }, [&] { peer.Draw(objects); }, 25);
    CompareParts(ours.picture, peer.picture);
}

// Each round has a material, or a program, that nobody has drawn with.
void RunFirstDraws() {
    const Mesh mesh(3);
    const std::vector<Object> objects = Objects(1, 0.024f);
    MaterialScene ours(mesh);
    PeerScene peer(mesh, PeerScene::LitText);
    // Each scene draws once beforehand, so that the timed rounds pay for the new material or
    // program and not for what any first picture costs.
    ours.Draw(objects);
    peer.Draw(objects);
    constexpr uint32_t rounds = 5;
    std::vector<double> first, ahead, plain;
    // Even rounds draw the material cold and odd rounds after DrawAhead, so there are five of
    // each; the peer is timed in all ten.
    for (uint32_t round = 0; round < 2 * rounds; round++) {
        Material material;
        MaterialScene::Fill(material, 0, false);
        material.layers[0].ambient.r = 0.5f;
        // A power of two that nobody else multiplies with makes the texts differ.
        material.layers[0].stages.resize(1 + round % 4, material.layers[0].stages[0]);
        // Together with the number of stages this gives each of the ten rounds a pairing of its
        // own: round 5 has two stages and VertexDiffuse, round 9 two stages and VertexAmbient. A
        // repeated pairing could find its shader already linked.
        material.layers[0].features |= round / 4 == 0   ? 0
                                       : round / 4 == 1 ? shader_feature::VertexDiffuse
                                                        : shader_feature::VertexAmbient;
        const bool isAhead = round % 2;
        ours.Begin();
        // Stands outside the clock, so that the time shows what is left for the draw itself.
        if (isAhead) ours.vertices.DrawAhead(material);
        (isAhead ? ahead : first).push_back(bench::Seconds([&] {
            ours.DrawOne(objects[0], material);
            ours.Finish();
        }));
        std::string text = PeerScene::LitText;
        // Makes the text new to the driver without changing the picture: round 0 inserts place =
        // set * 2.0, and the assignment that was there follows and replaces it.
        text.insert(text.find("place = set;"), "place = set * " + std::to_string(round + 2) + ".0;\n    ");
        plain.push_back(bench::Seconds([&] {
            peer.Build(text.c_str());
            peer.Draw(objects);
        }));
    }
    bench::Print("materials, first draw", bench::Median(first), bench::Median(plain));
    bench::Print("materials, first draw after loading", bench::Median(ahead), bench::Median(plain));
}

void Run(const char* name, int rings, uint32_t count, float size) {
    const Mesh mesh(rings);
    const std::vector<Object> objects = Objects(count, size);
    OurScene ours(mesh);
    PeerScene peer(mesh);
    bench::Compare(
        name, [&] { ours.Draw(objects); }, [&] { peer.Draw(objects); }, 15);
    // Compares the pictures that the last timed draws left behind, outside the clock.
    CompareParts(ours.picture, peer.picture);
}

}  // namespace

int main() {
    // Has to be set before the first context is made, or Mesa may already have its cache open.
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);  // a first draw is one that no earlier run has paid for
    Run("picture, 2,000 small draws", 3, 2000, 0.02f);
    // A ball of 71 rings has 71 * 71 * 2 = 10,082 triangles, so ten make about 100,000. Here the
    // triangles weigh most, in the run above the changes between draws.
    Run("picture, 100,000 triangles in 10 draws", 71, 10, 0.5f);
    RunMaterials();
    RunFirstDraws();
}
