/*
 * Checks the translation of vertex shaders by running them on a real OpenGL context. Run assembles
 * the lines, unpacks the words, turns them into shader text, compiles and links that, and draws a
 * single point whose outputs transform feedback writes to a buffer. The buffer is copied into a
 * struct of floats, which the tests compare with numbers worked out by hand. Constants go in
 * through a member block that a test fills before it calls Run.
 */
#include <EGL/egl.h>
#include <array>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <optional>

#include "platform/graphics/GlContext.h"
#include "platform/graphics/ProgramCache.h"
#include "platform/graphics/ShaderBlocks.h"
#include "platform/graphics/UniformBuffers.h"

namespace platform {

namespace {

using Quad = std::array<float, 4>;

// Runs assembled vertex shaders and catches what they yield as floats.
class VertexShader : public testing::Test {
protected:
    // The context must be there first: the uniform buffers and everything below need a current
    // one, which is why the buffers sit in an optional and are made here.
    void SetUp() override {
        ASSERT_TRUE(context.Create(nullptr));
        uniforms.emplace();
        Find(chooseOutputs, "glTransformFeedbackVaryings");
        Find(begin, "glBeginTransformFeedback");
        Find(end, "glEndTransformFeedback");
        Find(setInput, "glVertexAttrib4fv");
        GLuint input;
        // A core profile draws nothing without a bound vertex array. No array in it is enabled, so
        // each attribute takes the current value that setInput gives it.
        gl.CreateVertexArrays(1, &input);
        gl.BindVertexArray(input);
        // With rasterization discarded the vertex stage is the last one, so Run can link programs
        // that have no fragment shader.
        gl.Enable(GL_RASTERIZER_DISCARD);
        GLuint framebuffer, texture;  // without a window there is none to draw in
        // Drawing with an incomplete framebuffer raises an error even if no pixel is written, so a
        // texture of one pixel completes it.
        gl.CreateTextures(GL_TEXTURE_2D, 1, &texture);
        gl.TextureStorage2D(texture, 1, GL_RGBA8, 1, 1);
        gl.CreateFramebuffers(1, &framebuffer);
        gl.NamedFramebufferTexture(framebuffer, GL_COLOR_ATTACHMENT0, texture, 0);
        gl.BindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    }
    // The pointer type is deduced from the member that is passed, so the cast always fits its
    // declaration.
    template <class Call>
    static void Find(Call& call, const char* name) {
        call = reinterpret_cast<Call>(eglGetProcAddress(name));
    }

    // What oT0 to oT3, the colours, fog and position are after the lines ran with these inputs.
    struct Outputs {
        // The layout must follow the captured names in Run: 16 floats of coordinates, 8 of
        // colours, 4 of position and 1 of fog, 29 floats or 116 bytes without gaps.
        Quad coordinates[4], colors[2], position;
        float fog;
    };
    // Inputs are set by index, the first for attribute 0. An attribute that gets no input keeps
    // its value from an earlier Run in the same test, as it belongs to the context.
    Outputs Run(const std::string& lines, const std::vector<Quad>& inputs) {
        Outputs outputs{};
        std::vector<uint32_t> words;
        std::string error;
        ShaderProgram shader;
        // EXPECT is used because the ASSERT macros return without a value, which a function with a
        // result cannot do.
        EXPECT_TRUE(AssembleShader(ShaderKind::Vertex, "vs.1.1\n" + lines, words, error)) << error;
        EXPECT_TRUE(UnpackShader(words, shader));
        const std::string text = VertexShaderText(shader);
        const char* start = text.c_str();
        const GLuint half = gl.CreateShader(GL_VERTEX_SHADER), program = gl.CreateProgram();
        gl.ShaderSource(half, 1, &start, nullptr);
        gl.CompileShader(half);
        gl.AttachShader(program, half);
        const char* names[] = {"coordinate", "color0", "color1", "gl_Position", "fogShare"};
        // The choice of outputs takes effect at the next link, so it must come before LinkProgram.
        // The name of an array captures all its elements, here the four coordinates.
        chooseOutputs(program, 5, names, GL_INTERLEAVED_ATTRIBS);
        gl.LinkProgram(program);
        gl.UseProgram(program);
        for (GLuint i = 0; i < inputs.size(); i++)
            setInput(i, inputs[i].data());

        uniforms->Write(constants);
        uniforms->Write(PixelBlock{});
        GLuint buffer;
        gl.CreateBuffers(1, &buffer);
        gl.NamedBufferData(buffer, sizeof outputs, nullptr, GL_DYNAMIC_READ);
        gl.BindBufferBase(GL_TRANSFORM_FEEDBACK_BUFFER, 0, buffer);
        // The mode must agree with that of the draw call. One point makes one vertex, hence one
        // record that fills the buffer exactly.
        begin(GL_POINTS);
        gl.DrawArrays(GL_POINTS, 0, 1);
        end();
        // Mapping without the unsynchronized flag waits until the draw has written its results.
        // Deleting the buffer unmaps it.
        const void* caught = gl.MapNamedBufferRange(buffer, 0, sizeof outputs, GL_MAP_READ_BIT);
        std::memcpy(&outputs, caught, sizeof outputs);
        gl.DeleteBuffers(1, &buffer);
        gl.DeleteProgram(program);
        gl.DeleteShader(half);
        // A failed compilation raises no error itself, but the program then does not link and
        // UseProgram raises one. This check at the end therefore catches it too, and prints the
        // shader text.
        EXPECT_EQ(gl.GetError(), static_cast<GLenum>(GL_NO_ERROR)) << text;
        return outputs;
    }

    GlContext context;
    // Declared after the context so that it is destroyed before it, while its buffers can still be
    // released.
    std::optional<UniformBuffers> uniforms;
    ConstantBlock constants{};

private:
    PFNGLTRANSFORMFEEDBACKVARYINGSPROC chooseOutputs;
    PFNGLBEGINTRANSFORMFEEDBACKPROC begin;
    PFNGLENDTRANSFORMFEEDBACKPROC end;
    PFNGLVERTEXATTRIB4FVPROC setInput;
};

// The tolerance grows with the value: 0.0001 around 0, but 0.0065 around 64, since exponents and
// logarithms lose accuracy in proportion.
void ExpectNear(const Quad& found, const Quad& wanted, const std::string& what) {
    for (size_t i = 0; i < 4; i++)
        EXPECT_NEAR(found[i], wanted[i], 1e-4f * (1 + std::abs(wanted[i]))) << what << " " << i;
}

TEST_F(VertexShader, EveryInstructionYieldsItsNumbers) {
    const Quad a{1, -2, 3, 4}, b{0.5f, 8, -1, 2}, c{10, 20, 30, 40};
    // Each of c5 to c8 is one row of the matrix. For m4x4 the first result is 1*1 - 2*2 + 3*3 +
    // 4*4 = 22 and the last is v0.w = 4; m3x3 leaves out the fourth product, so its first result
    // is 6.
    for (int i = 0; i < 4; i++)
        constants.c[5][i] = static_cast<float>(i + 1);  // 1 2 3 4
    for (int i = 0; i < 4; i++)
        constants.c[6][i] = static_cast<float>(2 * i);  // 0 2 4 6
    for (int i = 0; i < 4; i++)
        constants.c[7][i] = 1;  // 1 1 1 1
    constants.c[8][3] = 1;      // 0 0 0 1
    // Short choices of channels repeat their last one, so zx reads as zxxx. rsq and log take the
    // size of a negative number: -4 gives 0.5 and -8 gives 3. lit raises y to the power w, 8 * 8 =
    // 64, unless x is negative. logp splits 10 into exponent 3 and mantissa 1.25. An address of
    // -0.5 becomes -1, so c[a0.x + 7] reads c6.
    const struct {
        const char* line;
        Quad wanted;
    } cases[] = {
        {"mov oT0, v0", a},
        {"mov oT0, -v0.wzyx", {-4, -3, 2, -1}},
        {"mov oT0, v0.y", {-2, -2, -2, -2}},
        {"mov oT0, v0.zx", {3, 1, 1, 1}},
        {"mov oT0.xz, v0", {1, 0, 3, 0}},
        {"add oT0, v0, v1", {1.5f, 6, 2, 6}},
        {"sub oT0, v0, v1", {0.5f, -10, 4, 2}},
        {"mul oT0, v0, v1", {0.5f, -16, -3, 8}},
        {"mad oT0, v0, v1, v2", {10.5f, 4, 27, 48}},
        {"dp3 oT0, v0, v1", {-18.5f, -18.5f, -18.5f, -18.5f}},
        {"dp4 oT0, v0, v1", {-10.5f, -10.5f, -10.5f, -10.5f}},
        {"rcp oT0, v0.w", {0.25f, 0.25f, 0.25f, 0.25f}},
        {"rsq oT0, -v0.w", {0.5f, 0.5f, 0.5f, 0.5f}},
        {"min oT0, v0, v1", {0.5f, -2, -1, 2}},
        {"max oT0, v0, v1", {1, 8, 3, 4}},
        {"slt oT0, v0, v1", {0, 1, 0, 0}},
        {"sge oT0, v0, v1", {1, 0, 1, 1}},
        {"lit oT0, v1.xyzw", {1, 0.5f, 64, 1}},
        {"lit oT0, v0.yxzw", {1, 0, 0, 1}},
        {"dst oT0, v0, v1", {1, -16, 3, 2}},
        {"expp oT0, v1.x", {1, 0.5f, std::sqrt(2.0f), 1}},
        {"exp oT0, v0.z", {8, 8, 8, 8}},
        {"logp oT0, v2.x", {3, 1.25f, std::log2(10.0f), 1}},
        {"log oT0, -v1.y", {3, 3, 3, 3}},
        {"frc oT0, -v1.x", {0.5f, 0.5f, 0.5f, 0.5f}},
        {"m4x4 oT0, v0, c5", {22, 32, 6, 4}},
        {"m4x3 oT0, v0, c5", {22, 32, 6, 0}},
        {"m3x4 oT0, v0, c5", {6, 8, 2, 0}},
        {"m3x3 oT0, v0, c5", {6, 8, 2, 0}},
        {"m3x2 oT0, v0, c5", {6, 8, 0, 0}},
        {"def c9, 1.5, -2, 3e1, 0.25\nmov oT0, c9", {1.5f, -2, 30, 0.25f}},
        {"mov a0.x, v0.x\nmov oT0, c[a0.x + 4]", {1, 2, 3, 4}},
        {"mov a0.x, -v1.x\nmov oT0, c[a0.x + 7]", {0, 2, 4, 6}},  // rounds down
        {"mov a0.x, -v0.w\nmov oT0, c[a0.x]", {0, 0, 0, 0}},      // before the first constant
        {"def c95, 7, 7, 7, 7\nmov a0.x, v0.w\nmov oT0, c[a0.x + 91]", {7, 7, 7, 7}},
        {"rcp r0, c6.x\nmul oT0, r0, c6.x", {0, 0, 0, 0}},  // a vector without length stays one
        {"nop\nmov r11, v0 ; a remark\n\nMOV oT0, R11 // another", a},
    };
    for (const auto& [line, wanted] : cases)
        ExpectNear(Run(line, {a, b, c}).coordinates[0], wanted, line);
}

// Colours and fog are held between 0 and 1, coordinates are not: from 2, -1, 0.5, 3 the first
// colour becomes 1, 0, 0.5, 1, while oT3 keeps the numbers. Outputs that no line writes are white
// for the first colour, zero for the second and the coordinates, and 1 for fog.
TEST_F(VertexShader, OutputsAreClampedAndHaveDefaults) {
    const Outputs bare = Run("mov oPos, v0", {{0, 0, 0.5f, 1}});
    ExpectNear(bare.colors[0], {1, 1, 1, 1}, "first colour");
    ExpectNear(bare.colors[1], {0, 0, 0, 0}, "second colour");
    ExpectNear(bare.coordinates[3], {0, 0, 0, 0}, "coordinates");
    EXPECT_EQ(bare.fog, 1);

    const Outputs wild = Run("mov oD0, v0\nmov oD1, -v0\nmov oFog.x, v0.w\nmov oT3, v0", {{2, -1, 0.5f, 3}});
    ExpectNear(wild.colors[0], {1, 0, 0.5f, 1}, "first colour");
    ExpectNear(wild.colors[1], {0, 1, 0, 0}, "second colour");
    ExpectNear(wild.coordinates[3], {2, -1, 0.5f, 3}, "coordinates");
    EXPECT_EQ(wild.fog, 1);
}

}  // namespace

}  // namespace platform
