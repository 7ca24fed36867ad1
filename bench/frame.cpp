// A frame of the client while nothing happens in it, beside a bare loop that pumps messages, clears and presents.
// Nobody sleeps: the clock says that the time is over. Then an interface of many pictures, of which some change in each
// frame, beside the same pictures straight in OpenGL.

#include <EGL/egl.h>
#include <cstdio>
#include <memory>
#include <vector>

#include "bench/Bench.h"
#include "bench/PlainGl.h"
#include "client/app/ClassFactory.h"
#include "client/app/GameClientApplication.h"
#include "client/app/MainWindow.h"
#include "client/render/D3DRenderDevice.h"
#include "client/render/RenderDriver.h"
#include "client/render/frame/RenderFrame.h"
#include "client/services/ReportFlags.h"
#include "platform/Clock.h"
#include "platform/File.h"
#include "platform/graphics/GlContext.h"
#include "platform/graphics/GlImage.h"
#include "platform/win/Display.h"
#include "platform/win/MessageLoop.h"

namespace {

constexpr int Frames = 2000;

// Tells the real time but never waits, so a frame that would sleep until its time comes goes on at
// once and only its work is measured.
class SleeplessTime : public platform::TimeSource {
public:
    // Milliseconds from the same counter, so both clocks agree. The cast keeps 32 bits, which wrap
    // around after about 49.7 days.
    uint32_t Ticks() override { return static_cast<uint32_t>(Counter() / 1'000'000); }
    uint64_t Counter() override {
        return static_cast<uint64_t>(std::chrono::steady_clock::now().time_since_epoch().count());
    }
    // Must match the unit of Counter, which counts nanoseconds where steady_clock does.
    uint64_t CounterFrequency() override { return 1'000'000'000; }
    void Sleep(uint32_t) override {}
    int64_t CalendarSeconds() override { return 0; }
};

class MeasuredApplication : public GameClientApplication {
public:
    using GameClientApplication::Frame;
    // While no function is set the client draws its own picture, as in the first frame that main
    // times.
    void DrawFrame() override { draw ? draw() : GameClientApplication::DrawFrame(); }
    void (*draw)() = nullptr;  // in place of its own picture
};

// The least that makes a picture: clear all three buffers, open and close an empty scene, present.
// Both sides of the idle comparison use it, so the difference is what the client does besides.
void ClearPresent() {
    RenderDevice& device = *RenderDevice::Get();
    device.Clear(RenderDevice::ClearTarget | RenderDevice::ClearDepth | RenderDevice::ClearStencil, {0, 0, 0, 0}, 1);
    device.BeginScene();
    device.EndScene();
    device.Present();
}

void PumpClearPresent() {
    platform::Message message;
    // Empties the queue before drawing, however many messages wait.
    while (platform::PeekMessage(message))
        platform::DispatchMessage(message);
    ClearPresent();
}

// --- an interface of pictures ---

constexpr uint32_t Width = 800, Height = 600, Pictures = 500, ChangedEach = 10;
// Places are 32 by 29 pixels apart, more than a picture measures, so none overlap. 25 columns take
// exactly 800 pixels and 20 rows take 580, which keeps all 500 pictures inside the window.
constexpr uint32_t PictureWidth = 30, PictureHeight = 20, InRow = 25;

struct Place {
    uint32_t x, y;
};
// Picture 499 is in column 24 and row 19, at (768, 551), and ends at (798, 571).
Place PlaceOf(uint32_t picture) {
    return {picture % InRow * 32, picture / InRow * 29};
}
// Depends only on picture and frame, so both sides paint alike. The remainder stays below 0xFFFFFF
// and leaves the alpha byte at 0xFF: picture 1 in frame 0 is 0xFF001EEF.
uint32_t ColorOf(uint32_t picture, uint32_t frame) {
    return 0xFF000000 | (picture * 7919 + frame * 104729) % 0xFFFFFF;
}

class OurPictures {
public:
    OurPictures() {
        if (!RenderDriver::Create({}) || !RenderDevice::Create({.width = Width, .height = Height}, {})) std::exit(1);
        // Remembered now, while the device's context is the current one; PeerPictures later brings
        // its own, and Draw has to find the way back.
        context = eglGetCurrentContext();
        frame = std::make_unique<RenderFrame>();
        if (!frame->Init()) std::exit(1);
        for (uint32_t i = 0; i < Pictures; i++) {
            if (!textures.emplace_back(std::make_unique<DynamicTexture>())->Create(PictureWidth, PictureHeight, true))
                std::exit(1);
            Paint(i, 0);
            // Quad i belongs to texture i and hangs on the frame's overlay, so the frame has to
            // exist first. It gets a bare pointer to the texture, which the list of textures owns.
            TexturedQuad& quad = *quads.emplace_back(std::make_unique<TexturedQuad>(frame->overlay, 1.0f));
            quad.SetTexture(textures[i].get());
            quad.SetPosition(static_cast<int32_t>(PlaceOf(i).x), static_cast<int32_t>(PlaceOf(i).y));
        }
    }
    // The order matters: quads refer to the textures and to the overlay of the frame, so they go
    // before both, and the frame goes before the resources of the device.
    ~OurPictures() {
        quads.clear();
        textures.clear();
        frame.reset();
        RenderDevice::ReleaseFrameResources();
    }
    void Draw(uint32_t number) {
        // Both sides draw on one thread, and OpenGL calls go to whichever context is current.
        // Without the switch they would land among the objects of the other side.
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
        // Takes the next ten pictures each time: frame 1 repaints 10 to 19, frame 50 repaints 0 to
        // 9. After 50 frames in a row each picture has been changed once.
        for (uint32_t i = 0; i < ChangedEach; i++)
            Paint((number * ChangedEach + i) % Pictures, number);
        frame->BeginFrame(RenderFrame::ClearAll);
        if (!frame->EndFrame()) std::exit(1);
        // As the peer reads it: without the copy that a lock makes.
        const platform::GraphicsSurface target = RenderDevice::Get()->AsD3DDevice()->Graphics()->BackBuffer();
        static_cast<const platform::GlImage*>(target.Image())
            ->Read(0, 0, {0, 0, Width, Height},
                   {target.Code(), Width, Height, Width * 4, reinterpret_cast<std::byte*>(picture.data())});
    }
    std::vector<uint32_t> picture = std::vector<uint32_t>(Width * Height);

private:
    void Paint(uint32_t which, uint32_t number) {
        RGBAColor color;
        color.FromARGB(ColorOf(which, number));
        (void)textures[which]->Rect().Fill(color);
    }

    EGLContext context;
    std::unique_ptr<RenderFrame> frame;
    std::vector<std::unique_ptr<DynamicTexture>> textures;
    std::vector<std::unique_ptr<TexturedQuad>> quads;
};

// Textures and quads of their own, drawn one by one, and the picture copied as it is when it is shown.
class PeerPictures {
public:
    PeerPictures() {
        if (!context.Create(nullptr)) std::exit(1);
        // Read straight after Create, which is expected to leave the new context current. Draw
        // returns to this one.
        own = eglGetCurrentContext();
        setPlace = reinterpret_cast<PFNGLUNIFORM4FVPROC>(eglGetProcAddress("glUniform4fv"));
        const auto& gl = platform::gl;
        bench::UseNewProgram(VertexText, PixelText);
        GLuint input;
        // Holds no attributes, as the shader makes its corners from gl_VertexID, but the core
        // profile refuses to draw without a bound vertex array.
        gl.CreateVertexArrays(1, &input);
        gl.BindVertexArray(input);
        gl.CreateTextures(GL_TEXTURE_2D, Pictures, textures);
        for (uint32_t i = 0; i < Pictures; i++) {
            gl.TextureStorage2D(textures[i], 1, GL_RGBA8, PictureWidth, PictureHeight);
            // Each picture is shown at its own size, and nearest filtering passes its texels on
            // unchanged, so the result can be compared pixel by pixel.
            const GLint nearest = GL_NEAREST;
            gl.TextureParameteriv(textures[i], GL_TEXTURE_MIN_FILTER, &nearest);
            gl.TextureParameteriv(textures[i], GL_TEXTURE_MAG_FILTER, &nearest);
            Paint(i, 0);
        }
        gl.CreateTextures(GL_TEXTURE_2D, 2, targets);
        gl.CreateFramebuffers(2, framebuffers);
        // The first target is drawn into and read back. The second only receives the finished
        // picture, in place of a window.
        for (int i = 0; i < 2; i++) {
            gl.TextureStorage2D(targets[i], 1, GL_RGBA8, Width, Height);
            gl.NamedFramebufferTexture(framebuffers[i], GL_COLOR_ATTACHMENT0, targets[i], 0);
        }
        gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffers[0]);
        gl.Viewport(0, 0, Width, Height);
        // Puts the top of the picture in the first row of the texture, so that the rows come back
        // from the top down.
        gl.ClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
        // Pictures are opaque, so blending changes no color here, but its cost is part of the
        // measurement.
        gl.Enable(GL_BLEND);
        gl.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    }
    void Draw(uint32_t number) {
        const auto& gl = platform::gl;
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, own);
        for (uint32_t i = 0; i < ChangedEach; i++)
            Paint((number * ChangedEach + i) % Pictures, number);
        const float black[4] = {};
        gl.ClearNamedFramebufferfv(framebuffers[0], GL_COLOR, 0, black);
        for (uint32_t i = 0; i < Pictures; i++) {
            // Position and size travel in one vector to uniform location 0, and the texture to
            // unit 0, the numbers that the shaders declare.
            const float place[4] = {static_cast<float>(PlaceOf(i).x), static_cast<float>(PlaceOf(i).y), PictureWidth,
                                    PictureHeight};
            gl.BindTextureUnit(0, textures[i]);
            setPlace(0, 1, place);
            gl.DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        }
        gl.BlitNamedFramebuffer(framebuffers[0], framebuffers[1], 0, 0, Width, Height, 0, 0, Width, Height,
                                GL_COLOR_BUFFER_BIT, GL_NEAREST);
        // Blue, green, red and alpha in bytes are 0xAARRGGBB when read as a little-endian
        // uint32_t, the same layout as in ColorOf.
        gl.GetTextureSubImage(targets[0], 0, 0, 0, 0, Width, Height, 1, GL_BGRA, GL_UNSIGNED_BYTE,
                              static_cast<GLsizei>(picture.size() * 4), picture.data());
    }
    std::vector<uint32_t> picture = std::vector<uint32_t>(Width * Height);

private:
    // The vertex numbers 0 to 3 become the corners (0, 0), (1, 0), (0, 1) and (1, 1) of a strip.
    // The divisors 400 and 300 are half of Width and Height and must change with them.
    static constexpr const char* VertexText = R"(#version 450 core
layout(location = 0) uniform vec4 quad;
out vec2 place;
void main() {
    place = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 pixel = quad.xy + place * quad.zw;
    gl_Position = vec4(pixel.x / 400.0 - 1.0, 1.0 - pixel.y / 300.0, 0, 1);
}
)";
    static constexpr const char* PixelText = R"(#version 450 core
layout(binding = 0) uniform sampler2D picture;
in vec2 place;
out vec4 result;
void main() { result = texture(picture, place); }
)";

    void Paint(uint32_t which, uint32_t number) {
        // The vector keeps its memory between calls, so after the first picture painting allocates
        // nothing.
        texels.assign(PictureWidth * PictureHeight, ColorOf(which, number));
        platform::gl.TextureSubImage2D(textures[which], 0, 0, 0, PictureWidth, PictureHeight, GL_BGRA, GL_UNSIGNED_BYTE,
                                       texels.data());
    }

    platform::GlContext context;
    EGLContext own;
    PFNGLUNIFORM4FVPROC setPlace;
    GLuint textures[Pictures], targets[2], framebuffers[2];
    std::vector<uint32_t> texels;
};

void ComparePictures() {
    OurPictures ours;
    PeerPictures peer;
    // Each side counts its own frames. The comparison below has a meaning only if both have drawn
    // equally many, because the number decides the colors.
    uint32_t ourFrame = 0, peerFrame = 0;
    bench::Compare(
        "500 pictures over the world, 10 changing", [&] { ours.Draw(++ourFrame); }, [&] { peer.Draw(++peerFrame); },
        101);
    size_t differing = 0;
    for (size_t i = 0; i < ours.picture.size(); i++)
        differing += ((ours.picture[i] ^ peer.picture[i]) & 0xFFFFFF) != 0;
    if (differing) std::printf("the pictures differ in %zu places\n", differing);
}

}  // namespace

int main() {
    SleeplessTime time;
    // Set before the client exists, so that no part of it starts on another clock. The object is
    // declared first in main and outlives all that reads it.
    platform::SetTimeSource(&time);
    platform::UsePictureDisplay();
    platform::WriteEnvironment("PROJECT_DAT", SAMPLE_DATA);
    ReportFlags::Replace(0);
    ClassFactory::Create();
    {
        // The inner block destroys the client before the class factory goes and before
        // ComparePictures creates a device.
        MeasuredApplication client;
        const char* const arguments[] = {"client", "-a", "Ann", "-h", "localhost"};
        const double start = bench::Seconds([&] {
            if (!client.Init(arguments, true) || !client.StartUp("Tovar 2", 0, 0)) std::exit(1);
            client.Frame();
        });
        std::printf("%-44s %12.2f ms\n", "start to first frame", start * 1e3);

        const auto run = [](auto&& frame) {
            for (int i = 0; i < Frames; i++)
                frame();
        };
        client.draw = ClearPresent;  // the land that it shows would hide all else, and has a bench of its own
        bench::Compare(
            "2,000 frames of the idle client", [&] { run([&] { client.Frame(); }); }, [&] { run(PumpClearPresent); },
            5);
        // An empty picture leaves only the client's other work. The time is divided among the
        // frames and printed in microseconds: 0.02 s for 2,000 frames would be 10 us.
        client.draw = [] {};
        const double rest = bench::Seconds([&] { run([&] { client.Frame(); }); });
        std::printf("    beside drawing a frame costs %.1f us\n", rest / Frames * 1e6);
    }
    ClassFactory::Destroy();
    ComparePictures();
}
