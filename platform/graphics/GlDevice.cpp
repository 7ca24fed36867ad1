/*
 * Carries out a graphics device on OpenGL: it makes images and buffers, copies between them, sets
 * and clears targets and presents. All that belongs to a context lives in the session, which Reset
 * replaces as a whole, and `level` tells whether there is a usable one. State that goes to OpenGL
 * later is marked in `touched`, so code that changes OpenGL's state on its own has to mark what it
 * disturbed. After a present the back buffer may hold an older picture, and isBackBufferOld puts
 * off the copy until the picture is needed.
 */
#include "platform/graphics/GlDevice.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "platform/graphics/MemoryImage.h"
#include "platform/win/Script.h"

namespace platform {

namespace {

// The cast relies on IsInMemory to tell the two image classes apart, which are the ones
// CreateImage makes. Empty surfaces and those in memory give null.
GlImage* VideoImage(const GraphicsSurface& surface) {
    return surface && !surface.Image()->IsInMemory() ? static_cast<GlImage*>(surface.Image()) : nullptr;
}

MemoryImage* PlainImage(const GraphicsSurface& surface) {
    return surface && surface.Image()->IsInMemory() ? static_cast<MemoryImage*>(surface.Image()) : nullptr;
}

PixelRect WholeOf(const GraphicsSurface& surface) {
    return {0, 0, static_cast<int32_t>(surface.Width()), static_cast<int32_t>(surface.Height())};
}

// Whether a rectangle is a part of a surface that can be copied: it lies inside, and does not cut through blocks.
bool HasPart(const GraphicsSurface& surface, const PixelRect& rect) {
    const PixelRect whole = WholeOf(surface);
    // A rectangle that reaches outside is refused, not trimmed.
    if (rect.IsEmpty() || Intersect(whole, rect) != rect) return false;
    if (!FindPixelLayout(surface.Code())->IsCompressed()) return true;
    // The right and bottom edges may cut a block only at the picture's own edge: in a width of 10
    // a part may end at 8 or 10, but not at 9.
    return rect.left % 4 == 0 && rect.top % 4 == 0 && (rect.right % 4 == 0 || rect.right == whole.right) &&
           (rect.bottom % 4 == 0 || rect.bottom == whole.bottom);
}

// The view of such a part of a picture in memory.
PixelView PartOf(const MemoryImage& image, const GraphicsSurface& surface, const PixelRect& rect) {
    PixelView view = image.View(surface.Level(), surface.Face());
    const PixelLayout& layout = *FindPixelLayout(view.code);
    const uint32_t rowsInOne = layout.IsCompressed() ? 4 : 1;
    // In compressed pictures a pitch spans a row of blocks, four pixels high, so top 8 lies two
    // pitches down.
    view.bits += static_cast<size_t>(rect.top) / rowsInOne * view.pitch;
    if (rect.left > 0) view.bits += PixelRowBytes(layout, static_cast<uint32_t>(rect.left));
    view.width = static_cast<uint32_t>(rect.Width());
    view.height = static_cast<uint32_t>(rect.Height());
    return view;
}

}  // namespace

// --- making, losing, showing ----------------------------------------------------------------------------------------

GlDevice::GlDevice(size_t videoMemory) : memoryBudget(videoMemory) {
    // The callback holds `this`, so the destructor has to take it back.
    SetScriptLoss([this] { Lose(GraphicsResult::NotReset); });
}

GlDevice::~GlDevice() {
    // First the callback goes, so that no loss can reach a device that is half destroyed.
    SetScriptLoss(nullptr);
    Lose(GraphicsResult::DeviceLost);
}

// Needs the new context to be current, as GlContext::Create leaves it. The callback keeps a
// reference to the device, which therefore has to outlive the session.
GlDevice::Session::Session(std::unique_ptr<GlContext> readyContext, size_t videoMemory, GlDevice& device)
    : context(std::move(readyContext)),
      memory(videoMemory, [&device](const VideoObject& object) { device.OnLeave(object); }) {
    gl.CreateFramebuffers(1, &targetBuffer);
    gl.CreateFramebuffers(2, copyBuffers);
    // One white pixel, fully opaque.
    constexpr uint32_t texel = 0xFFFFFFFF;
    gl.CreateTextures(GL_TEXTURE_2D, 1, &white);
    gl.TextureStorage2D(white, 1, GL_RGBA8, 1, 1);
    gl.TextureSubImage2D(white, 0, 0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &texel);
    // Rows are taken without padding: three pixels of 16 bits are 6 bytes, where OpenGL's default
    // of 4 would step 8.
    gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
    gl.PixelStorei(GL_PACK_ALIGNMENT, 1);
    // Puts the origin at the top left and depth from 0 to 1, where OpenGL by itself has the bottom
    // left and -1 to 1.
    gl.ClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    gl.ProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    // Without this OpenGL ignores the gl_PointSize that the vertex shaders write.
    gl.Enable(GL_PROGRAM_POINT_SIZE);
    gl.Enable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    gl.Disable(GL_DITHER);
}

GlDevice::Session::~Session() {
    // The objects need the context to delete their names, so they go while it still exists.
    memory.Drop();
    gl.DeleteTextures(1, &white);
    gl.DeleteFramebuffers(2, copyBuffers);
    gl.DeleteFramebuffers(1, &targetBuffer);
}

GraphicsResult GlDevice::Reset(const PresentSettings& wanted) {
    // Has to come before the session ends: reset() empties the pointer before it destroys the
    // session, and OnLeave would then reach through null for any object still leaving.
    Lose(GraphicsResult::NotReset);
    session.reset();
    ResetStates();
    settings = wanted;
    auto context = std::make_unique<GlContext>();
    // On failure the level stays NotReset and there is no session, so another Reset can be tried.
    if (!context->Create(settings.window)) return GraphicsResult::InvalidCall;
    context->SetInterval(settings.interval);
    session = std::make_unique<Session>(std::move(context), memoryBudget, *this);
    // CreateImage refuses to work at any other level, so this precedes the targets; if they fail,
    // Lose takes it back.
    level = GraphicsResult::Ok;
    const GraphicsResult result = CreateTargets();
    if (result != GraphicsResult::Ok) Lose(GraphicsResult::NotReset);
    return result;
}

void GlDevice::ResetStates() {
    WriteDefaults(renderStates, stageStates);
    fixedFunctions = {};
    std::fill(std::begin(textures), std::end(textures), nullptr);
    // The names on record belong to the former context and mean nothing in the next.
    ForgetTextures();
    vertexShader = pixelShader = 0;
    vertices = indices = nullptr;
    vertexShaders.clear();
    pixelShaders.clear();
    constantBlock = {};
    pixelBlock = {};
    // A new context has none of the device's states, so all of them have to be sent.
    touched = TouchedAll;
}

// Clears the record of what is bound to the texture units, for use after something has bound
// textures without keeping it, or names have changed hands.
void GlDevice::ForgetTextures() {
    std::fill(std::begin(boundTextures), std::end(boundTextures), 0);
    std::fill(std::begin(boundSamplers), std::end(boundSamplers), 0);
}

GraphicsResult GlDevice::CreateTargets() {
    ImageDescription what{.code = settings.backBuffer,
                          .width = settings.width,
                          .height = settings.height,
                          .use = ImageDescription::Use::RenderTarget,
                          .samples = settings.samples};
    std::shared_ptr<GraphicsImage> color, depth, front;
    const GraphicsResult colorResult = CreateImage(what, color);
    if (colorResult != GraphicsResult::Ok) return colorResult;
    // The front buffer has one sample in any case, so that it can be shown and read. Only when the
    // back buffer has one too can Present exchange them.
    what.samples = 1;
    const GraphicsResult frontResult = CreateImage(what, front);
    if (frontResult != GraphicsResult::Ok) return frontResult;
    backBuffer = GraphicsSurface(color);
    frontBuffer = GraphicsSurface(front);
    if (settings.depth != PixelCode::Unknown) {
        // Depth needs as many samples as the colour it is attached with, or the framebuffer is
        // incomplete.
        what.samples = settings.samples;
        what.code = settings.depth;
        what.use = ImageDescription::Use::Depth;
        const GraphicsResult depthResult = CreateImage(what, depth);
        if (depthResult != GraphicsResult::Ok) return depthResult;
        depthBuffer = GraphicsSurface(depth);
    }
    return SetRenderTarget(backBuffer, depthBuffer);
}

// Gives up all video objects but keeps the session with its context, which only Reset or
// destruction ends.
void GlDevice::Lose(GraphicsResult newLevel) {
    level = newLevel;
    if (session) session->memory.Drop();
    // With the pictures gone there is nothing left to copy.
    isBackBufferOld = false;
    target = targetDepth = backBuffer = depthBuffer = frontBuffer = {};
}

// Called by the video memory for an object that goes, to remove every trace of it from the device.
void GlDevice::OnLeave(const VideoObject& object) {
    // One texture can be set in several stages, so the loop does not stop at the first.
    for (GlImage*& texture : textures) {
        if (texture != &object) continue;
        texture = nullptr;
        touched |= TouchedTextures | TouchedProgram;
    }
    if (vertices == &object) vertices = nullptr;
    if (indices == &object) indices = nullptr;
    // OpenGL hands out freed names again, and a new texture with the same one would seem to be
    // bound already.
    std::replace(std::begin(boundTextures), std::end(boundTextures), object.Name(), 0u);
    session->inputs.ForgetBuffer(object.Name());
}

GraphicsResult GlDevice::Present(const PixelRect* from, const PixelRect* to) {
    if (level != GraphicsResult::Ok) return GraphicsResult::DeviceLost;
    // The driver reports here that the context was reset, after which its objects cannot be relied
    // on.
    if (gl.GetGraphicsResetStatus() != GL_NO_ERROR) {
        Lose(GraphicsResult::NotReset);
        return GraphicsResult::DeviceLost;
    }
    // Both exist at level Ok, since Reset keeps that level only when CreateTargets succeeds.
    GlImage &drawn = *VideoImage(backBuffer), &front = *VideoImage(frontBuffer);
    if (drawn.Description().samples == 1) {
        // Swapping saves a copy in each frame. The finished picture is in the front buffer
        // afterwards, and the back buffer holds an earlier one.
        drawn.Exchange(front);
        isBackBufferOld = true;
        // The framebuffer still refers to the texture that has just become the front buffer.
        if (target == backBuffer) Attach(session->targetBuffer, GL_COLOR_ATTACHMENT0, target);
        ForgetTextures();
        touched |= TouchedTextures;
        gl.Flush();
    } else {
        // With several samples the picture is brought down to one, and the back buffer keeps its
        // own.
        CopyInVideo(backBuffer, WholeOf(backBuffer), frontBuffer, {});
    }
    if (session->context->IsShown()) {
        session->presenter.Show(*session->context, front, from, to);
        // The presenter draws with its own state, so bindings, framebuffer and viewport are put
        // back and all else is marked to be sent again.
        session->inputs.Unbind();
        ForgetTextures();
        gl.BindFramebuffer(GL_FRAMEBUFFER, session->targetBuffer);
        SetViewport(Viewport(viewport));
        touched = TouchedAll;
    }
    return GraphicsResult::Ok;
}

GraphicsResult GlDevice::ReadFrontBuffer(const GraphicsSurface& to) {
    if (level != GraphicsResult::Ok) return level;
    if (!PlainImage(to)) return GraphicsResult::InvalidCall;
    LockedPixels source, destination;
    if (to.Lock(destination) != GraphicsResult::Ok) return GraphicsResult::InvalidCall;
    // The front buffer holds the picture last presented, even while the copy to the back buffer is
    // put off.
    GraphicsResult result = frontBuffer.Lock(source, nullptr, LockReadOnly);
    if (result == GraphicsResult::Ok) {
        const PixelView from{frontBuffer.Code(), frontBuffer.Width(), frontBuffer.Height(), source.pitch, source.bits};
        if (!ConvertPixels(from, {to.Code(), to.Width(), to.Height(), destination.pitch, destination.bits})) {
            result = GraphicsResult::InvalidCall;
        }
        (void)frontBuffer.Unlock();
    }
    (void)to.Unlock();
    // Whatever failed in between, each lock that was gained has been released by now.
    return result;
}

void GlDevice::SetGammaRamp(const GammaRamp& ramp) {
    // Without a session the ramp is dropped, and Reset passes none on to the new presenter, so it
    // has to be set again after one.
    if (session) session->presenter.SetGammaRamp(ramp);
}

// --- pictures and buffers -------------------------------------------------------------------------------------------

GraphicsResult GlDevice::CreateImage(const ImageDescription& what, std::shared_ptr<GraphicsImage>& out) {
    constexpr uint32_t mostPixels = 16384;
    const PixelLayout* layout = FindPixelLayout(what.code);
    ImageDescription full = what;
    const uint32_t longest = std::max(what.width, what.height);
    // The length of a full chain down to 1 x 1: 256 has 9 levels, and so has 300. Zero levels ask
    // for all of them.
    const auto chain = static_cast<uint32_t>(std::bit_width(longest));
    if (full.levels == 0) full.levels = chain;
    // Cube faces must be square, and a picture with several samples cannot have smaller levels.
    const bool isPossible = layout && what.width && what.height && longest <= mostPixels && full.levels <= chain &&
                            (!what.isCube || what.width == what.height) && (what.samples == 1 || full.levels == 1);
    if (!isPossible) return GraphicsResult::InvalidCall;
    // Images in memory need no session, so they can be made even while the device is lost.
    if (what.place == ImageDescription::Place::Memory) {
        if (what.use != ImageDescription::Use::Texture) return GraphicsResult::InvalidCall;
        out = std::make_shared<MemoryImage>(full);
        return GraphicsResult::Ok;
    }
    if (level != GraphicsResult::Ok) return GraphicsResult::DeviceLost;
    const bool isDepth = what.use == ImageDescription::Use::Depth;
    // A depth format must be asked for as depth, and any other must not.
    if (!FindGlFormat(what.code) || layout->IsDepth() != isDepth) return GraphicsResult::InvalidCall;
    out = GlImage::Create(full, session->memory);
    return out ? GraphicsResult::Ok : GraphicsResult::OutOfVideoMemory;
}

GraphicsResult GlDevice::CreateBuffer(GraphicsBuffer::Kind kind, size_t bytes, std::unique_ptr<GraphicsBuffer>& out) {
    if (level != GraphicsResult::Ok) return GraphicsResult::DeviceLost;
    if (bytes == 0) return GraphicsResult::InvalidCall;
    out = GlBuffer::Create(kind, bytes, session->memory);
    return out ? GraphicsResult::Ok : GraphicsResult::OutOfVideoMemory;
}

void GlDevice::Attach(GLuint framebuffer, GLenum attachment, const GraphicsSurface& surface) const {
    const GlImage* image = VideoImage(surface);
    // Name 0 detaches, so an empty surface clears the attachment.
    const GLuint name = image ? image->Name() : 0;
    const auto at = static_cast<GLint>(surface.Level());
    if (image && image->Description().isCube) {
        // A cube's face counts as a layer; attaching the whole texture would attach all six.
        gl.NamedFramebufferTextureLayer(framebuffer, attachment, name, at, static_cast<GLint>(surface.Face()));
    } else {
        gl.NamedFramebufferTexture(framebuffer, attachment, name, at);
    }
}

// A copy has to wait until all is drawn. So it is made only when somebody wants more of the picture than to clear it.
void GlDevice::CompleteBackBuffer() const {
    // The flag is cleared together with the test, so the copy is made once for each exchange.
    if (std::exchange(isBackBufferOld, false)) CopyInVideo(frontBuffer, WholeOf(frontBuffer), backBuffer, {});
}

void GlDevice::CopyInVideo(const GraphicsSurface& from, const PixelRect& rect, const GraphicsSurface& to,
                           Point at) const {
    const GlImage &source = *VideoImage(from), &destination = *VideoImage(to);
    // With equal samples the data is copied as it is, without framebuffers, and this also serves
    // compressed pictures.
    if (source.Description().samples == destination.Description().samples) {
        gl.CopyImageSubData(source.Name(), source.Target(), static_cast<GLint>(from.Level()), rect.left, rect.top,
                            static_cast<GLint>(from.Face()), destination.Name(), destination.Target(),
                            static_cast<GLint>(to.Level()), at.x, at.y, static_cast<GLint>(to.Face()), rect.Width(),
                            rect.Height(), 1);
        return;
    }
    // Only a framebuffer brings several samples down to one, or one up to several.
    const GLuint* buffers = session->copyBuffers;
    Attach(buffers[0], GL_COLOR_ATTACHMENT0, from);
    Attach(buffers[1], GL_COLOR_ATTACHMENT0, to);
    gl.BlitNamedFramebuffer(buffers[0], buffers[1], rect.left, rect.top, rect.right, rect.bottom, at.x, at.y,
                            at.x + rect.Width(), at.y + rect.Height(), GL_COLOR_BUFFER_BIT, GL_NEAREST);
    // Detached at once, because a deleted texture lives on while a framebuffer that is not bound
    // still holds it.
    Attach(buffers[0], GL_COLOR_ATTACHMENT0, {});
    Attach(buffers[1], GL_COLOR_ATTACHMENT0, {});
}

GraphicsResult GlDevice::CopyPixels(const GraphicsSurface& from, const PixelRect* rect, const GraphicsSurface& to,
                                    Point at) {
    // Formats must be equal, since the copies on the card do not convert.
    if (!from || !to || from == to || from.Code() != to.Code() || FindPixelLayout(from.Code())->IsDepth()) {
        return GraphicsResult::InvalidCall;
    }
    if (from.Image()->IsLost() || to.Image()->IsLost()) return GraphicsResult::DeviceLost;
    // An exchanged back buffer has to get the current picture before it is read or partly
    // overwritten.
    if (from == backBuffer || to == backBuffer) CompleteBackBuffer();
    const PixelRect source = rect ? *rect : WholeOf(from);
    // The copy keeps its size, so the destination follows from the point and the extent of the
    // source.
    const PixelRect destination = PixelRect::Of(at, source.Extent());
    if (!HasPart(from, source) || !HasPart(to, destination)) return GraphicsResult::InvalidCall;

    const MemoryImage *fromMemory = PlainImage(from), *toMemory = PlainImage(to);
    GlImage *fromVideo = VideoImage(from), *toVideo = VideoImage(to);
    // Pixels pass between memory and the card only for pictures with one sample.
    if ((fromVideo && toMemory && fromVideo->Description().samples > 1) ||
        (fromMemory && toVideo && toVideo->Description().samples > 1)) {
        return GraphicsResult::InvalidCall;
    }
    if (fromVideo && toVideo) {
        CopyInVideo(from, source, to, at);
    } else if (fromVideo) {
        fromVideo->Read(from.Level(), from.Face(), source, PartOf(*toMemory, to, destination));
    } else if (toVideo) {
        toVideo->Write(to.Level(), to.Face(), destination, PartOf(*fromMemory, from, source));
    } else if (!ConvertPixels(PartOf(*fromMemory, from, source), PartOf(*toMemory, to, destination))) {
        return GraphicsResult::InvalidCall;
    }
    return GraphicsResult::Ok;
}

// Sends a whole picture from memory to the card, each level of each face. Both must agree in
// format, size, levels and kind, so no level needs scaling or converting.
GraphicsResult GlDevice::UpdateImage(const GraphicsImage& from, GraphicsImage& to) {
    const ImageDescription &source = from.Description(), &destination = to.Description();
    if (!from.IsInMemory() || to.IsInMemory() || source.code != destination.code ||
        source.isCube != destination.isCube || source.width != destination.width ||
        source.height != destination.height || source.levels != destination.levels) {
        return GraphicsResult::InvalidCall;
    }
    if (to.IsLost()) return GraphicsResult::DeviceLost;
    const auto& plain = static_cast<const MemoryImage&>(from);
    auto& video = static_cast<GlImage&>(to);
    for (uint32_t face = 0; face < source.Faces(); face++) {
        for (uint32_t at = 0; at < source.levels; at++) {
            // The view brings the size of its own level, which halves from one to the next.
            const PixelView view = plain.View(at, face);
            video.Write(at, face, {0, 0, static_cast<int32_t>(view.width), static_cast<int32_t>(view.height)}, view);
        }
    }
    return GraphicsResult::Ok;
}

// --- targets --------------------------------------------------------------------------------------------------------

GraphicsResult GlDevice::SetRenderTarget(const GraphicsSurface& color, const GraphicsSurface& depth) {
    const GlImage *image = VideoImage(color), *depthImage = VideoImage(depth);
    // Depth may be left out, but if given it has to be in video memory, as the colour does.
    if (!image || (depth && !depthImage)) return GraphicsResult::InvalidCall;
    if (image->IsLost() || (depthImage && depthImage->IsLost())) return GraphicsResult::DeviceLost;
    const GLuint framebuffer = session->targetBuffer;
    const auto attach = [&](const GraphicsSurface& colorSurface, const GraphicsSurface& depthSurface) {
        Attach(framebuffer, GL_COLOR_ATTACHMENT0, colorSurface);
        // D16 has no stencil and can only be attached as depth.
        const bool hasStencil = depthSurface && depthSurface.Code() != PixelCode::D16;
        // Clears both attachments first; otherwise a change from D24S8 to D16 would leave the old
        // stencil attached.
        Attach(framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, {});
        Attach(framebuffer, hasStencil ? GL_DEPTH_STENCIL_ATTACHMENT : GL_DEPTH_ATTACHMENT, depthSurface);
    };
    attach(color, depth);
    if (gl.CheckNamedFramebufferStatus(framebuffer, GL_DRAW_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        // The attempt has already changed the framebuffer, so the former target is attached again
        // and the call has no effect.
        if (target) attach(target, targetDepth);
        return GraphicsResult::InvalidCall;
    }
    target = color;
    targetDepth = depth;
    gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    // A new target starts with a viewport over all of it, so a caller's own viewport has to be set
    // afterwards.
    SetViewport({0, 0, color.Width(), color.Height()});
    return GraphicsResult::Ok;
}

void GlDevice::SetViewport(const Viewport& wanted) {
    // An empty viewport is ignored and the former one stays.
    if (!target || wanted.width == 0 || wanted.height == 0) return;
    viewport = wanted;
    gl.Viewport(static_cast<GLint>(viewport.x), static_cast<GLint>(viewport.y), static_cast<GLsizei>(viewport.width),
                static_cast<GLsizei>(viewport.height));
    gl.DepthRange(viewport.nearDepth, viewport.farDepth);
    touched |= TouchedPixelBlock;
}

GraphicsResult GlDevice::Clear(uint32_t flags, uint32_t color, float depth, uint32_t stencil) {
    if (level != GraphicsResult::Ok) return level;
    if (isBackBufferOld && target == backBuffer) {
        const bool isWhole = viewport.x == 0 && viewport.y == 0 && viewport.width == target.Width() &&
                             viewport.height == target.Height();
        // Clearing the colour of the whole picture makes the copy needless, so the flag is dropped
        // first. Clearing only depth, or 320 x 240 of 640 x 480, leaves it set, and the next line
        // copies.
        isBackBufferOld = !(flags & ClearColor && isWhole);
        CompleteBackBuffer();
    }
    const GLuint framebuffer = session->targetBuffer;
    // OpenGL's clears ignore the viewport, so the scissor confines them to it.
    gl.Enable(GL_SCISSOR_TEST);
    gl.Scissor(static_cast<GLint>(viewport.x), static_cast<GLint>(viewport.y), static_cast<GLsizei>(viewport.width),
               static_cast<GLsizei>(viewport.height));
    if (flags & ClearColor) {
        float channels[4];
        UnpackColor(color, channels);
        // Clears obey the write masks, so these are opened here and marked for the next draw to
        // restore. The same holds for depth and stencil below.
        gl.ColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        gl.ClearNamedFramebufferfv(framebuffer, GL_COLOR, 0, channels);
        touched |= TouchedColorWrite;
    }
    const bool clearsStencil = flags & ClearStencil && targetDepth && targetDepth.Code() == PixelCode::D24S8;
    gl.DepthMask(GL_TRUE);
    gl.StencilMask(0xFFFFFFFF);
    const auto stencilValue = static_cast<GLint>(stencil);
    // Depth and stencil share one attachment, and one call clears both together.
    if (flags & ClearDepth && targetDepth && clearsStencil) {
        gl.ClearNamedFramebufferfi(framebuffer, GL_DEPTH_STENCIL, 0, depth, stencilValue);
    } else if (flags & ClearDepth && targetDepth) {
        gl.ClearNamedFramebufferfv(framebuffer, GL_DEPTH, 0, &depth);
    } else if (clearsStencil) {
        gl.ClearNamedFramebufferiv(framebuffer, GL_STENCIL, 0, &stencilValue);
    }
    // Left on, it would also cut later draws and the blits in CopyInVideo.
    gl.Disable(GL_SCISSOR_TEST);
    touched |= TouchedDepth | TouchedStencil;
    return GraphicsResult::Ok;
}

}  // namespace platform
