/*
 * Finds compiled shaders and linked programs again, in two steps. A key or handle leads to a half
 * through its own map, and on a miss the text is generated and looked up in a map by text, so
 * different keys with the same text share one compiled shader. Program then joins two halves and
 * remembers the pair. Refusals go to stderr once and are kept as 0.
 */
#include "platform/graphics/ProgramCache.h"

#include <cstdio>

namespace platform {

namespace {

void Report(const char* what, const char* log, const char* text) {
    std::fprintf(stderr, "graphics: %s refused: %s\n%s\n", what, log, text);
}

GLuint Compile(GLenum kind, const std::string& text) {
    const GLuint shader = gl.CreateShader(kind);
    const char* start = text.c_str();
    gl.ShaderSource(shader, 1, &start, nullptr);
    gl.CompileShader(shader);
    GLint isGood = 0;
    gl.GetShaderiv(shader, GL_COMPILE_STATUS, &isGood);
    if (isGood) return shader;
    char log[1000] = "";
    gl.GetShaderInfoLog(shader, sizeof log, nullptr, log);
    Report("a shader", log, start);
    gl.DeleteShader(shader);
    return 0;
}

// A half of 0 was reported when it was compiled, so it gives program 0 without a second message.
GLuint Link(GLuint vertexHalf, GLuint pixelHalf) {
    if (!vertexHalf || !pixelHalf) return 0;
    const GLuint program = gl.CreateProgram();
    gl.AttachShader(program, vertexHalf);
    gl.AttachShader(program, pixelHalf);
    gl.LinkProgram(program);
    GLint isGood = 0;
    gl.GetProgramiv(program, GL_LINK_STATUS, &isGood);
    if (isGood) return program;
    char log[1000] = "";
    gl.GetProgramInfoLog(program, sizeof log, nullptr, log);
    Report("a program", log, "");
    gl.DeleteProgram(program);
    return 0;
}

// The value under a key; on the first time it is made.
template <class Map, class Make>
GLuint FindOrMake(Map& map, const typename Map::key_type& key, Make&& make) {
    // The maker runs before anything is inserted, and the makers that call Half add to another map
    // than the one searched here.
    const auto found = map.find(key);
    return found != map.end() ? found->second : map.emplace(key, make()).first->second;
}

}  // namespace

// The maps by key only repeat names that the map by text holds, so deleting from that one frees
// each shader once. OpenGL ignores the name 0.
ProgramCache::~ProgramCache() {
    for (const auto& [pair, program] : programs)
        gl.DeleteProgram(program);
    for (const auto& [text, half] : halves)
        gl.DeleteShader(half);
}

// The kind is not part of the key, so a vertex text and a pixel text must never be equal.
GLuint ProgramCache::Half(GLenum kind, std::string text) {
    return FindOrMake(halves, text, [&] { return Compile(kind, text); });
}

GLuint ProgramCache::VertexHalf(const FixedVertexKey& key) {
    return FindOrMake(fixedVertexHalves, key, [&] { return Half(GL_VERTEX_SHADER, FixedVertexText(key)); });
}

GLuint ProgramCache::PixelHalf(const FixedPixelKey& key) {
    return FindOrMake(fixedPixelHalves, key, [&] { return Half(GL_FRAGMENT_SHADER, FixedPixelText(key)); });
}

// The shader is read only when the handle is new to the map.
GLuint ProgramCache::VertexHalf(uint32_t handle, const ShaderProgram& shader) {
    return FindOrMake(vertexHalves, handle, [&] { return Half(GL_VERTEX_SHADER, VertexShaderText(shader)); });
}

GLuint ProgramCache::PixelHalf(uint32_t handle, const ShaderProgram& shader, const PixelTailKey& tail) {
    return FindOrMake(pixelHalves, {handle, tail},
                      [&] { return Half(GL_FRAGMENT_SHADER, PixelShaderText(shader, tail)); });
}

GLuint ProgramCache::Program(GLuint vertexHalf, GLuint pixelHalf) {
    // The vertex half fills the upper 32 bits: halves 3 and 5 give the key 12884901893. The count
    // rises once for each new pair, refused ones included.
    return FindOrMake(programs, uint64_t{vertexHalf} << 32 | pixelHalf, [&] {
        built++;
        return Link(vertexHalf, pixelHalf);
    });
}

void ProgramCache::ForgetPixelShader(uint32_t handle) {
    // One shader has an entry for each tail it was drawn with, so the whole map is searched. The
    // compiled halves stay in the map by text.
    std::erase_if(pixelHalves, [handle](const auto& entry) { return entry.first.handle == handle; });
}

}  // namespace platform
