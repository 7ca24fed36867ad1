/*
 * Draws a picture into the window as one textured rectangle and passes each color through a gamma
 * table on the way. The constructor builds what the calls of Show share, and the table starts as a
 * straight line until SetGammaRamp replaces its texels. Show works out the source part and the
 * target place, sets the OpenGL state it depends on, draws four vertices and swaps. The context
 * must be current throughout, the destructor included.
 */
#include "platform/graphics/Presenter.h"

#include <cstring>

#include "platform/graphics/GlContext.h"
#include "platform/graphics/GlImage.h"

namespace platform {

namespace {

// A window has row 0 at its bottom, so the picture is turned over.
constexpr char VertexText[] = R"(#version 450 core
layout(location = 0) uniform vec4 part;  // of the picture: left, top, right, bottom
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    place = mix(part.xy, part.zw, corner);
    gl_Position = vec4(corner * 2.0 - 1.0, 0, 1);
}
)";
// texelFetch reads the table by whole index, so no filter blends two entries: a value of 0.5 gives
// 127.5 + 0.5 and reads texel 128.
constexpr char PixelText[] = R"(#version 450 core
layout(binding = 0) uniform sampler2D picture;
layout(binding = 1) uniform sampler2D gamma;
in vec2 place;
out vec4 result;
float Bright(float value, int channel) { return texelFetch(gamma, ivec2(int(value * 255.0 + 0.5), 0), 0)[channel]; }
void main() {
    vec3 color = texture(picture, place).rgb;
    result = vec4(Bright(color.r, 0), Bright(color.g, 1), Bright(color.b, 2), 1);
}
)";

GLuint CompileStage(GLuint program, GLenum kind, const char* text) {
    const GLuint shader = gl.CreateShader(kind);
    gl.ShaderSource(shader, 1, &text, nullptr);
    gl.CompileShader(shader);
    gl.AttachShader(program, shader);
    return shader;
}

}  // namespace

Presenter::Presenter() {
    program = gl.CreateProgram();
    // The list is complete before the loop body runs, so both stages are attached at the first
    // link. A shader deleted while attached is only marked and lives as long as the program holds
    // it.
    for (const GLuint shader :
         {CompileStage(program, GL_VERTEX_SHADER, VertexText), CompileStage(program, GL_FRAGMENT_SHADER, PixelText)}) {
        gl.LinkProgram(program);
        gl.DeleteShader(shader);
    }
    // It gets no attributes, as the corners come from gl_VertexID, but a core profile does not
    // draw without a vertex array.
    gl.CreateVertexArrays(1, &input);
    gl.CreateSamplers(1, &sampler);
    gl.SamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.SamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // The default filter for minifying reads mip levels, which a picture with a single level does
    // not have.
    gl.SamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    gl.CreateTextures(GL_TEXTURE_2D, 1, &gamma);
    gl.TextureStorage2D(gamma, 1, GL_RGB16, 256, 1);
    GammaRamp straight;
    // The factor 257 spreads 8 bits over 16: 255 * 257 is 65535, full brightness.
    for (uint32_t i = 0; i < 256; i++)
        straight.red[i] = straight.green[i] = straight.blue[i] = static_cast<uint16_t>(i * 257);
    SetGammaRamp(straight);
}

Presenter::~Presenter() {
    gl.DeleteTextures(1, &gamma);
    gl.DeleteSamplers(1, &sampler);
    gl.DeleteVertexArrays(1, &input);
    gl.DeleteProgram(program);
}

void Presenter::SetGammaRamp(const GammaRamp& ramp) {
    uint16_t texels[256][3];
    for (int i = 0; i < 256; i++) {
        texels[i][0] = ramp.red[i];
        texels[i][1] = ramp.green[i];
        texels[i][2] = ramp.blue[i];
    }
    gl.PixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    gl.TextureSubImage2D(gamma, 0, 0, 0, 256, 1, GL_RGB, GL_UNSIGNED_SHORT, texels);
}

void Presenter::Show(GlContext& context, const GlImage& picture, const PixelRect* from, const PixelRect* to) {
    int width, height;
    context.Size(width, height);
    const Size shown = from ? from->Extent()
                            : Size{static_cast<int32_t>(picture.Description().width),
                                   static_cast<int32_t>(picture.Description().height)};
    const PixelRect target = to ? *to : LargestWithin(shown, {width, height});
    const auto pictureWidth = static_cast<float>(picture.Description().width);
    const auto pictureHeight = static_cast<float>(picture.Description().height);
    float part[4] = {0, 0, 1, 1};
    if (from) {
        part[0] = static_cast<float>(from->left) / pictureWidth;
        part[1] = static_cast<float>(from->top) / pictureHeight;
        part[2] = static_cast<float>(from->right) / pictureWidth;
        part[3] = static_cast<float>(from->bottom) / pictureHeight;
    }
    for (const GLenum test : {GL_DEPTH_TEST, GL_STENCIL_TEST, GL_BLEND, GL_CULL_FACE})
        gl.Disable(test);
    // Must come before the clear to black, which obeys the color mask too.
    gl.ColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    gl.BindFramebuffer(GL_FRAMEBUFFER, 0);
    gl.Clear(0);  // nothing: but now the driver has asked how large the window is
    if (!context.IsShown()) return;
    constexpr float black[4] = {0, 0, 0, 1};
    if (target != PixelRect{0, 0, width, height}) gl.ClearNamedFramebufferfv(0, GL_COLOR, 0, black);
    gl.PolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    gl.ClipControl(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    // OpenGL counts the viewport from the window's bottom: a target whose bottom is 440 in a
    // window 480 high starts at 40.
    gl.Viewport(target.left, height - target.bottom, target.Width(), target.Height());
    gl.BindTextureUnit(0, picture.Name());
    gl.BindTextureUnit(1, gamma);
    gl.BindSampler(0, sampler);
    gl.BindSampler(1, sampler);
    gl.UseProgram(program);
    // Top and bottom change places here. For the whole picture the shader gets 0, 1, 1, 0, so the
    // window's lowest row shows the picture's last.
    gl.Uniform4f(0, part[0], part[3], part[2], part[1]);
    gl.BindVertexArray(input);
    gl.DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    gl.ClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    context.Swap();
}

}  // namespace platform
