/*
 * Keeps a picture in an OpenGL texture and moves rectangles of pixels between it and memory. Write
 * and Read each choose one of three ways: plain pixels go straight through, compressed blocks go
 * as they are, and compressed pictures that are stored unpacked go through a temporary A8R8G8B8
 * copy. Lock fills a copy of its own by way of Read, and Unlock hands that copy to Write. The row
 * length is state of the whole context, so every plain transfer sets it anew.
 */
#include "platform/graphics/GlImage.h"

#include <algorithm>
#include <memory>

#include "platform/graphics/GlContext.h"
#include "platform/graphics/MemoryImage.h"

namespace platform {

namespace {

// Tells OpenGL how rows of our pixels lie in memory.
void SetRowLength(GLenum name, const PixelLayout& layout, size_t pitch) {
    // OpenGL counts row length in pixels while the pitch is in bytes: 2560 bytes at 32 bits a
    // pixel give 640. The pitch has to be a whole number of pixels, since the division cuts off
    // the rest.
    gl.PixelStorei(name, static_cast<GLint>(pitch * 8 / layout.bits));
}

// Dxt1 on a driver that draws on the processor gets the row of A8R8G8B8. The row's code then
// differs from the description's, and that difference is what IsUnpacked looks for. The code needs
// both a layout and a row in the table, because neither lookup is checked for null.
const GlFormat& FormatFor(PixelCode code) {
    const bool isUnpacked = FindPixelLayout(code)->IsCompressed() && DrawsOnProcessor();
    return *FindGlFormat(isUnpacked ? PixelCode::A8R8G8B8 : code);
}

// An A8R8G8B8 buffer for one rectangle, with no room between rows. A rectangle of 256 by 128 has a
// pitch of 1024 and takes 131072 bytes. The view points into `bits`, so it is good only as long as
// this object lives.
struct PlainCopy {
    std::unique_ptr<std::byte[]> bits;  // not cleared first, for large pictures go through it
    PixelView view;
    explicit PlainCopy(const PixelRect& rect) {
        const auto width = static_cast<uint32_t>(rect.Width()), height = static_cast<uint32_t>(rect.Height());
        const size_t pitch = size_t{width} * 4;
        bits = std::make_unique_for_overwrite<std::byte[]>(pitch * height);
        view = {PixelCode::A8R8G8B8, width, height, pitch, bits.get()};
    }
};

}  // namespace

// Null means that the budget is too small or that OpenGL refused the storage. Size is counted in
// the format really stored: a Dxt1 level of 256 by 256 costs 32768 bytes as blocks, but 262144
// when it is kept unpacked.
std::shared_ptr<GlImage> GlImage::Create(const ImageDescription& what, VideoMemory& memory) {
    const GlFormat& format = FormatFor(what.code);
    const PixelLayout& layout = *FindPixelLayout(format.code);
    size_t bytes = 0;
    for (uint32_t level = 0; level < what.levels; level++) {
        bytes += PixelBytes(layout, what.LevelWidth(level), what.LevelHeight(level)) * what.Faces() * what.samples;
    }
    if (bytes > memory.Free()) return nullptr;

    std::shared_ptr<GlImage> image(new GlImage(what, format));
    const auto width = static_cast<GLsizei>(what.width), height = static_cast<GLsizei>(what.height);
    GLuint name;
    // OpenGL keeps an error until it is asked for. Old ones are emptied out here, or the check
    // after the allocation would blame this texture for them.
    while (gl.GetError() != GL_NO_ERROR) {
    }
    gl.CreateTextures(image->Target(), 1, &name);
    if (what.samples > 1) {
        // Multisampled storage has a single level, so no level count is passed. GL_TRUE asks for
        // the same sample positions in every pixel.
        gl.TextureStorage2DMultisample(name, static_cast<GLsizei>(what.samples), image->format.stored, width, height,
                                       GL_TRUE);
    } else {
        gl.TextureStorage2D(name, static_cast<GLsizei>(what.levels), image->format.stored, width, height);
        gl.TextureParameteriv(name, GL_TEXTURE_SWIZZLE_RGBA, image->format.swizzle);
    }
    // The name has not been handed to Enter yet, so it is deleted here by hand.
    if (gl.GetError() != GL_NO_ERROR) {
        gl.DeleteTextures(1, &name);
        return nullptr;
    }
    image->Enter(memory, name, bytes);
    return image;
}

GLenum GlImage::Target() const {
    if (description.samples > 1) return GL_TEXTURE_2D_MULTISAMPLE;
    return description.isCube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D;
}

// After Exchange this is the texture that was made for the other picture.
void GlImage::DeleteName() {
    gl.DeleteTextures(1, &name);
}

// The layout comes from the view's code and not from the description's, because an unpacked
// picture arrives here as A8R8G8B8. A cube's face is addressed as a layer, through the 3D call
// with a depth of 1.
void GlImage::WritePlain(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& from) {
    const GLint at = static_cast<GLint>(level), x = rect.left, y = rect.top, z = static_cast<GLint>(face);
    SetRowLength(GL_UNPACK_ROW_LENGTH, *FindPixelLayout(from.code), from.pitch);
    if (description.isCube) {
        gl.TextureSubImage3D(name, at, x, y, z, rect.Width(), rect.Height(), 1, format.order, format.type, from.bits);
    } else {
        gl.TextureSubImage2D(name, at, x, y, rect.Width(), rect.Height(), format.order, format.type, from.bits);
    }
}

void GlImage::Write(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& from) {
    const PixelLayout& layout = *FindPixelLayout(description.code);
    if (!layout.IsCompressed()) return WritePlain(level, face, rect, from);
    if (IsUnpacked()) {
        const PlainCopy plain(rect);
        // If the conversion fails, nothing goes up and the texture keeps its old pixels.
        if (ConvertPixels(from, plain.view)) WritePlain(level, face, rect, plain.view);
        return;
    }
    const GLint at = static_cast<GLint>(level), x = rect.left, y = rect.top, z = static_cast<GLint>(face);
    // Blocks go up row by row when the caller keeps room between their rows; that is rare, and only then.
    const size_t row = PixelRowBytes(layout, from.width), rows = PixelRowCount(layout, from.height);
    std::vector<std::byte> packed;
    const std::byte* bits = from.bits;
    // OpenGL is given the blocks without gaps. A Dxt1 view of 16 by 16 has 4 rows of 32 bytes;
    // with a pitch of 64 the loop takes bytes 0 to 31, 64 to 95 and so on, 128 in all.
    if (from.pitch != row) {
        for (size_t i = 0; i < rows; i++)
            packed.insert(packed.end(), bits + i * from.pitch, bits + i * from.pitch + row);
        bits = packed.data();
    }
    // The size comes from the view but the area from the rectangle, so both must measure the same:
    // OpenGL refuses a size that does not fit the area.
    const auto size = static_cast<GLsizei>(row * rows);
    if (description.isCube) {
        gl.CompressedTextureSubImage3D(name, at, x, y, z, rect.Width(), rect.Height(), 1, format.stored, size, bits);
    } else {
        gl.CompressedTextureSubImage2D(name, at, x, y, rect.Width(), rect.Height(), format.stored, size, bits);
    }
}

void GlImage::ReadPlain(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& to) const {
    SetRowLength(GL_PACK_ROW_LENGTH, *FindPixelLayout(to.code), to.pitch);
    // This call takes the face as a layer for cubes and flat textures alike, so there is no second
    // branch as in WritePlain.
    gl.GetTextureSubImage(name, static_cast<GLint>(level), rect.left, rect.top, static_cast<GLint>(face), rect.Width(),
                          rect.Height(), 1, format.order, format.type,
                          static_cast<GLsizei>(to.pitch * static_cast<size_t>(rect.Height())), to.bits);
}

void GlImage::Read(uint32_t level, uint32_t face, const PixelRect& rect, const PixelView& to) const {
    const PixelLayout& layout = *FindPixelLayout(description.code);
    if (!layout.IsCompressed()) return ReadPlain(level, face, rect, to);
    if (IsUnpacked()) {
        const PlainCopy plain(rect);
        ReadPlain(level, face, rect, plain.view);
        (void)ConvertPixels(plain.view, to);
        return;
    }
    // Rows here are rows of blocks: a height of 16 in a Dxt format counts as 4.
    const auto room = static_cast<GLsizei>(to.pitch * PixelRowCount(layout, static_cast<uint32_t>(rect.Height())));
    gl.GetCompressedTextureSubImage(name, static_cast<GLint>(level), rect.left, rect.top, static_cast<GLint>(face),
                                    rect.Width(), rect.Height(), 1, room, to.bits);
}

// Gives the end of the list when there is none. There is at most one match, since Lock refuses a
// face and level that is already locked.
std::vector<GlImage::OpenLock>::iterator GlImage::FindLock(uint32_t level, uint32_t face) {
    return std::find_if(locks.begin(), locks.end(),
                        [=](const OpenLock& lock) { return lock.level == level && lock.face == face; });
}

// Called twice for each lock that is written back. In Lock the vector is empty and resize fills it
// with zeros; in Unlock the area is the same, so resize changes nothing and the caller's pixels
// remain. Compressed rows lie without gaps, so Write can send them without repacking.
PixelView GlImage::View(OpenLock& lock) const {
    const auto width = static_cast<uint32_t>(lock.area.Width()), height = static_cast<uint32_t>(lock.area.Height());
    const PixelLayout& layout = *FindPixelLayout(description.code);
    const size_t pitch = layout.IsCompressed() ? PixelRowBytes(layout, width) : MemoryPitch(layout, width);
    lock.bits.resize(pitch * PixelRowCount(layout, height));
    return {description.code, width, height, pitch, lock.bits.data()};
}

GraphicsResult GlImage::Lock(uint32_t level, uint32_t face, const PixelRect* rect, uint32_t flags, LockedPixels& out) {
    if (IsLost()) return GraphicsResult::DeviceLost;
    const bool isLockable = description.samples == 1 && description.use != ImageDescription::Use::Depth;
    // The level is checked before CanLock and LevelArea are asked about it.
    if (!isLockable || level >= description.levels || face >= description.Faces() ||
        FindLock(level, face) != locks.end() || (rect && !CanLock(description, level, *rect))) {
        return GraphicsResult::InvalidCall;
    }
    OpenLock lock{level, face, rect ? *rect : description.LevelArea(level), (flags & LockReadOnly) != 0, {}};
    const PixelView view = View(lock);
    // A discarding lock starts from zeros, and Unlock writes the whole area: pixels the caller
    // leaves alone become zero in the texture.
    if (!(flags & LockDiscard)) Read(level, face, lock.area, view);
    out = {view.bits, view.pitch};
    // Moving a vector keeps its heap block, so the pointer already in `out` stays good here and
    // when other locks come or go.
    locks.push_back(std::move(lock));
    return GraphicsResult::Ok;
}

GraphicsResult GlImage::Unlock(uint32_t level, uint32_t face) {
    const auto lock = FindLock(level, face);
    if (lock == locks.end()) return GraphicsResult::InvalidCall;
    if (!lock->isReadOnly && !IsLost()) Write(level, face, lock->area, View(*lock));
    // The lock ends even when the picture was lost and nothing could be written, so a second
    // Unlock is an InvalidCall.
    locks.erase(lock);
    return IsLost() ? GraphicsResult::DeviceLost : GraphicsResult::Ok;
}

}  // namespace platform
