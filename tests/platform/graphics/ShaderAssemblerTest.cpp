/*
 * Feeds faulty source texts to the shader assembler and damaged word lists to the unpacker, and
 * checks that both refuse them. One test walks a table of texts and compares just the beginning of
 * each error message. The other assembles a valid vertex shader, unpacks and repacks it, then
 * spoils the same words step by step. It works on memory alone and creates no graphics context.
 */
#include <gtest/gtest.h>

#include "platform/graphics/ShaderAssembler.h"
#include "platform/graphics/ShaderWords.h"

namespace platform {

namespace {

TEST(ShaderAssembler, RefusesWhatIsNoShader) {
    const struct {
        ShaderKind kind;
        const char* text;
        const char* error;  // begins with this
    } cases[] = {
        {ShaderKind::Vertex, "", "no version"},
        {ShaderKind::Vertex, "mov oPos, v0", "line 1"},
        {ShaderKind::Vertex, "ps.1.1", "line 1"},
        {ShaderKind::Vertex, "vs.2.0", "line 1"},
        {ShaderKind::Pixel, "ps.1.4", "line 1"},
        {ShaderKind::Vertex, "vs.1.1\n\nmov oPos, v0\nfly r0, v0", "line 4: unknown instruction \"fly\""},
        {ShaderKind::Vertex, "vs.1.1\nlrp r0, v0, v1, v2", "line 2: unknown instruction"},
        {ShaderKind::Vertex, "vs.1.1\nadd r0, v0", "line 2: \"add\" takes more"},
        {ShaderKind::Vertex, "vs.1.1\nmov r0, v0, v1", "line 2: more than"},
        {ShaderKind::Vertex, "vs.1.1\nmov r12, v0", "line 2: \"r12\""},
        {ShaderKind::Vertex, "vs.1.1\nmov v0, r0", "line 2: \"v0\""},
        {ShaderKind::Vertex, "vs.1.1\nmov r0, oPos", "line 2: \"opos\""},
        {ShaderKind::Vertex, "vs.1.1\nmov r0, c96", "line 2: \"c96\""},
        {ShaderKind::Vertex, "vs.1.1\nmov r0, c[96]", "line 2: no such constant"},
        {ShaderKind::Vertex, "vs.1.1\nmov r0.xq, v0", "line 2: not a set of channels"},
        {ShaderKind::Vertex, "vs.1.1\nmov r0, v0.xyzwx", "line 2: not a choice of channels"},
        {ShaderKind::Vertex, "vs.1.1\ndef c0, 1, 2, 3", "line 2: a constant has four"},
        {ShaderKind::Vertex, "vs.1.1\nmov_sat r0, v0", "line 2: unknown instruction"},
        {ShaderKind::Pixel, "ps.1.1\n+mov r0, v0", "line 2: nothing to pair"},
        {ShaderKind::Pixel, "ps.1.1\ntexm3x2tex t0, t1", "line 2"},
    };
    for (const auto& [kind, text, wanted] : cases) {
        std::vector<uint32_t> words;
        std::string error;
        EXPECT_FALSE(AssembleShader(kind, text, words, error)) << text;
        EXPECT_TRUE(error.starts_with(wanted)) << text << "\n" << error;
    }
}

TEST(ShaderAssembler, WordsAreCheckedWhenTheyAreRead) {
    std::vector<uint32_t> words;
    std::string error;
    ASSERT_TRUE(
        AssembleShader(ShaderKind::Vertex, "vs.1.1\nmov r0, v0\nmad oPos, r0, c[a0.x + 3], -v1.wzyx", words, error));
    // The first word carries kind and version; the two low bytes 01 01 stand for 1.1.
    EXPECT_EQ(words.front(), 0xFFFE0101);

    ShaderProgram program;
    ASSERT_TRUE(UnpackShader(words, program));
    ASSERT_EQ(program.instructions.size(), 2u);
    // The round trip has to be compared here, before the comment is inserted, because unpacking
    // drops comments.
    EXPECT_EQ(PackShader(program), words);
    // A comment is passed over.
    words.insert(words.begin() + 1, {0x0002FFFE, 0x12345678, 0xFFFFFFFF});
    EXPECT_TRUE(UnpackShader(words, program));
    EXPECT_EQ(program.instructions.size(), 2u);

    // Each proper prefix lacks the end of the shader, from the empty span to cuts inside the
    // comment or an instruction.
    for (size_t length = 0; length < words.size(); length++) {
        EXPECT_FALSE(UnpackShader(std::span(words).first(length), program)) << length;
    }
    // The upper half of a comment's first word is its length. It now claims far more words than
    // the vector holds, and the reader must not follow it past the end.
    words[1] = 0xFFFFFFFE;
    EXPECT_FALSE(UnpackShader(words, program));
}

}  // namespace

}  // namespace platform
