/*
 * Declares the table of OpenGL functions through which the classes in this folder call the driver.
 * One list, GL_CALLS, names every function once, and is expanded with different macros: here into
 * the members of GlCalls, and in GlContext.cpp into the lookups that fill them. A context is
 * created and made current first, then Find fills the shared `gl`, and only after that may a
 * member be called, because until then each is a null pointer.
 */
#pragma once

// The calls of OpenGL 4.5 that this folder uses, found when the first context is made.

#include <GL/glcorearb.h>

// CALL is the name of a macro that the user of the list passes in, and it is applied to each pair.
// The first word is the function without its `gl`, which becomes both the member and, with the
// prefix put back, the string that is looked up. The second is the same name in capitals, from
// which the pointer type of glcorearb.h is built: Clear and CLEAR give the member gl.Clear, the
// string "glClear" and the type PFNGLCLEARPROC. To use another function, add its pair here; a
// wrong spelling in capitals fails to compile, while one that exists in the header but that the
// driver lacks makes Find return false.
#define GL_CALLS(CALL)                                               \
    CALL(AttachShader, ATTACHSHADER)                                 \
    CALL(BindBufferBase, BINDBUFFERBASE)                             \
    CALL(BindFramebuffer, BINDFRAMEBUFFER)                           \
    CALL(BindSampler, BINDSAMPLER)                                   \
    CALL(BindTextureUnit, BINDTEXTUREUNIT)                           \
    CALL(BindVertexArray, BINDVERTEXARRAY)                           \
    CALL(BlendFunc, BLENDFUNC)                                       \
    CALL(BlitNamedFramebuffer, BLITNAMEDFRAMEBUFFER)                 \
    CALL(CheckNamedFramebufferStatus, CHECKNAMEDFRAMEBUFFERSTATUS)   \
    CALL(Clear, CLEAR)                                               \
    CALL(ClearNamedFramebufferfi, CLEARNAMEDFRAMEBUFFERFI)           \
    CALL(ClearNamedFramebufferfv, CLEARNAMEDFRAMEBUFFERFV)           \
    CALL(ClearNamedFramebufferiv, CLEARNAMEDFRAMEBUFFERIV)           \
    CALL(ClipControl, CLIPCONTROL)                                   \
    CALL(ColorMask, COLORMASK)                                       \
    CALL(CompileShader, COMPILESHADER)                               \
    CALL(CompressedTextureSubImage2D, COMPRESSEDTEXTURESUBIMAGE2D)   \
    CALL(CompressedTextureSubImage3D, COMPRESSEDTEXTURESUBIMAGE3D)   \
    CALL(CopyImageSubData, COPYIMAGESUBDATA)                         \
    CALL(CreateBuffers, CREATEBUFFERS)                               \
    CALL(CreateFramebuffers, CREATEFRAMEBUFFERS)                     \
    CALL(CreateProgram, CREATEPROGRAM)                               \
    CALL(CreateSamplers, CREATESAMPLERS)                             \
    CALL(CreateShader, CREATESHADER)                                 \
    CALL(CreateTextures, CREATETEXTURES)                             \
    CALL(CreateVertexArrays, CREATEVERTEXARRAYS)                     \
    CALL(CullFace, CULLFACE)                                         \
    CALL(DeleteBuffers, DELETEBUFFERS)                               \
    CALL(DeleteFramebuffers, DELETEFRAMEBUFFERS)                     \
    CALL(DeleteProgram, DELETEPROGRAM)                               \
    CALL(DeleteSamplers, DELETESAMPLERS)                             \
    CALL(DeleteShader, DELETESHADER)                                 \
    CALL(DeleteTextures, DELETETEXTURES)                             \
    CALL(DeleteVertexArrays, DELETEVERTEXARRAYS)                     \
    CALL(DepthFunc, DEPTHFUNC)                                       \
    CALL(DepthMask, DEPTHMASK)                                       \
    CALL(DepthRange, DEPTHRANGE)                                     \
    CALL(Disable, DISABLE)                                           \
    CALL(DrawArrays, DRAWARRAYS)                                     \
    CALL(DrawElementsBaseVertex, DRAWELEMENTSBASEVERTEX)             \
    CALL(Enable, ENABLE)                                             \
    CALL(EnableVertexArrayAttrib, ENABLEVERTEXARRAYATTRIB)           \
    CALL(Flush, FLUSH)                                               \
    CALL(GetCompressedTextureSubImage, GETCOMPRESSEDTEXTURESUBIMAGE) \
    CALL(GetError, GETERROR)                                         \
    CALL(GetFloatv, GETFLOATV)                                       \
    CALL(GetGraphicsResetStatus, GETGRAPHICSRESETSTATUS)             \
    CALL(GetIntegerv, GETINTEGERV)                                   \
    CALL(GetInternalformativ, GETINTERNALFORMATIV)                   \
    CALL(GetProgramInfoLog, GETPROGRAMINFOLOG)                       \
    CALL(GetProgramiv, GETPROGRAMIV)                                 \
    CALL(GetShaderInfoLog, GETSHADERINFOLOG)                         \
    CALL(GetShaderiv, GETSHADERIV)                                   \
    CALL(GetString, GETSTRING)                                       \
    CALL(GetTextureSubImage, GETTEXTURESUBIMAGE)                     \
    CALL(LinkProgram, LINKPROGRAM)                                   \
    CALL(MapNamedBufferRange, MAPNAMEDBUFFERRANGE)                   \
    CALL(NamedBufferData, NAMEDBUFFERDATA)                           \
    CALL(NamedBufferStorage, NAMEDBUFFERSTORAGE)                     \
    CALL(NamedBufferSubData, NAMEDBUFFERSUBDATA)                     \
    CALL(NamedFramebufferTexture, NAMEDFRAMEBUFFERTEXTURE)           \
    CALL(NamedFramebufferTextureLayer, NAMEDFRAMEBUFFERTEXTURELAYER) \
    CALL(PixelStorei, PIXELSTOREI)                                   \
    CALL(PolygonMode, POLYGONMODE)                                   \
    CALL(PolygonOffset, POLYGONOFFSET)                               \
    CALL(ProvokingVertex, PROVOKINGVERTEX)                           \
    CALL(SamplerParameterf, SAMPLERPARAMETERF)                       \
    CALL(SamplerParameteri, SAMPLERPARAMETERI)                       \
    CALL(Scissor, SCISSOR)                                           \
    CALL(ShaderSource, SHADERSOURCE)                                 \
    CALL(StencilFunc, STENCILFUNC)                                   \
    CALL(StencilMask, STENCILMASK)                                   \
    CALL(StencilOp, STENCILOP)                                       \
    CALL(TextureParameteriv, TEXTUREPARAMETERIV)                     \
    CALL(TextureStorage2D, TEXTURESTORAGE2D)                         \
    CALL(TextureStorage2DMultisample, TEXTURESTORAGE2DMULTISAMPLE)   \
    CALL(TextureSubImage2D, TEXTURESUBIMAGE2D)                       \
    CALL(TextureSubImage3D, TEXTURESUBIMAGE3D)                       \
    CALL(Uniform4f, UNIFORM4F)                                       \
    CALL(UnmapNamedBuffer, UNMAPNAMEDBUFFER)                         \
    CALL(UseProgram, USEPROGRAM)                                     \
    CALL(VertexArrayAttribBinding, VERTEXARRAYATTRIBBINDING)         \
    CALL(VertexArrayAttribFormat, VERTEXARRAYATTRIBFORMAT)           \
    CALL(VertexArrayElementBuffer, VERTEXARRAYELEMENTBUFFER)         \
    CALL(VertexArrayVertexBuffer, VERTEXARRAYVERTEXBUFFER)           \
    CALL(Viewport, VIEWPORT)

namespace platform {

// One pointer for each entry of the list, with the signature from the header, so that calls are
// checked by the compiler like ordinary functions. Find tries the whole list even after a miss, so
// on false the other members may be set, but contexts count as failed then. It overwrites what an
// earlier context found, which matters because the device makes a new context at each Reset.
struct GlCalls {
// The paste of `type` needs the capitals, as the preprocessor cannot change case. Every pointer
// starts as null, so a call before Find fails at once instead of jumping to a random address.
#define GL_DECLARE(name, type) PFNGL##type##PROC name = nullptr;
    // The helper macro is removed right after its use, and the list stays defined for Find to
    // expand again.
    GL_CALLS(GL_DECLARE)
#undef GL_DECLARE

    // With a context current. False when the driver lacks one.
    bool Find(void* (*find)(const char*));
};

// The single table for the whole program, defined in GlContext.cpp. All contexts share it, so it
// serves the one whose creation filled it last.
extern GlCalls gl;

}  // namespace platform
