/*
 * Sets up a scene by direct calls: a colour and depth target, and a linked program put in use.
 * Both functions change the state of the current context and leave it so, which means that the
 * caller makes its context current first.
 */
#pragma once

// What every scene needs that is drawn by OpenGL calls alone, in the context that is current.

#include <utility>

#include "platform/graphics/Gl.h"

namespace bench {

struct PlainTarget {
    GLuint framebuffer = 0, color = 0;
};

// Bound and ready, with the depth test and blending by alpha.
inline PlainTarget MakeTarget(GLsizei width, GLsizei height) {
    using platform::gl;
    PlainTarget target;
    GLuint depth;
    gl.CreateTextures(GL_TEXTURE_2D, 1, &target.color);
    gl.TextureStorage2D(target.color, 1, GL_RGBA8, width, height);
    gl.CreateTextures(GL_TEXTURE_2D, 1, &depth);
    gl.TextureStorage2D(depth, 1, GL_DEPTH24_STENCIL8, width, height);
    gl.CreateFramebuffers(1, &target.framebuffer);
    gl.NamedFramebufferTexture(target.framebuffer, GL_COLOR_ATTACHMENT0, target.color, 0);
    gl.NamedFramebufferTexture(target.framebuffer, GL_DEPTH_STENCIL_ATTACHMENT, depth, 0);
    gl.BindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    gl.Viewport(0, 0, width, height);
    // Replaces OpenGL's lower left origin and depth from -1 to 1, so that a matrix made for depth
    // from 0 to 1 fits.
    gl.ClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    gl.Enable(GL_DEPTH_TEST);
    gl.DepthFunc(GL_LEQUAL);
    gl.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    return target;
}

inline void UseNewProgram(const char* vertexText, const char* pixelText) {
    using platform::gl;
    const GLuint program = gl.CreateProgram();
    // The first entry names its type so that the list has one, and the braces of the second follow
    // it.
    for (const auto& [kind, text] : {std::pair{GL_VERTEX_SHADER, vertexText}, {GL_FRAGMENT_SHADER, pixelText}}) {
        const GLuint shader = gl.CreateShader(static_cast<GLenum>(kind));
        gl.ShaderSource(shader, 1, &text, nullptr);
        gl.CompileShader(shader);
        gl.AttachShader(program, shader);
    }
    gl.LinkProgram(program);
    gl.UseProgram(program);
}

}  // namespace bench
