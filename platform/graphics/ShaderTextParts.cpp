/*
 * Writes the GLSL that surrounds a pixel program's body. The body goes between the two parts and
 * calls the Sample functions that PixelHead defines for each stage; PixelTail then applies alpha
 * test, specular and fog to `current` and closes main, whose opening is left to the caller.
 */
#include "platform/graphics/ShaderTextParts.h"

#include "platform/graphics/ShaderBlocks.h"

namespace platform {

std::string PixelHead(const PixelTailKey& tail) {
    std::string text = std::string(ShaderLanguage) + PixelBlock::Text;
    const std::string quality = tail.isFlat ? "flat " : "";
    text +=
        "layout(location = 0) " + quality + "in vec4 color0;\nlayout(location = 1) " + quality + "in vec4 color1;\n";
    text += "layout(location = 2) in vec4 coordinate[4];\nlayout(location = 6) in float fogShare;\n";
    text += "layout(location = 0) out vec4 result;\n";
    for (uint32_t i = 0; i < TextureStages; i++) {
        const bool isCube = tail.samplers[i] == SamplerKind::Cube;
        text +=
            Fill("layout(binding = $1) uniform $2 image$1;\nvec4 Sample$1(vec4 at) { return texture(image$1, $3); }\n",
                 Number(i), isCube ? "samplerCube" : "sampler2D",
                 isCube                ? "at.xyz"
                 : tail.isProjected[i] ? "at.xy / at.w"
                                       : "at.xy");
    }
    return text;
}

std::string PixelTail(const PixelTailKey& tail) {
    // Indexed by the compare number less 1, so 2 gives "<". The first entry just holds its place,
    // as Never is handled apart.
    constexpr std::string_view compares[] = {"false", "<", "==", "<=", ">", "!=", ">="};
    std::string text;
    constexpr auto never = static_cast<uint8_t>(Compare::Never), always = static_cast<uint8_t>(Compare::Always);
    if (tail.alphaCompare == never) {
        text += "    discard;\n";
    } else if (tail.alphaCompare > never && tail.alphaCompare < always) {  // other numbers compare nothing
        // Alpha is rounded to a whole number of 255ths before the comparison: 0.5 becomes
        // floor(128.0) = 128.
        text += Fill("    if (!(floor(current.a * 255.0 + 0.5) $1 pixelShift.z)) discard;\n",
                     compares[tail.alphaCompare - 1]);
    }
    if (tail.addsSpecular) text += "    current.rgb = min(current.rgb + color1.rgb, 1.0);\n";
    // Comes after the specular colour, so that fog covers highlights too. A fogShare of 1 leaves
    // the colour as it is.
    if (tail.hasFog) text += "    current.rgb = mix(fogColor.rgb, current.rgb, fogShare);\n";
    return text + "    result = current;\n}\n";
}

}  // namespace platform
