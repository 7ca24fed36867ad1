/*
 * Writes the GLSL source of vertex and pixel shaders that do the work of the fixed pipeline, as a
 * key describes it. FixedVertexText declares the inputs, then lights or passes on the colours,
 * makes a coordinate for each texture stage and ends with fog and point size. FixedPixelText
 * chains the stages: each one reads the colour `current` left by the one before and replaces it,
 * except bump stages, which only prepare a shift and a brightness for the next. The texts refer to
 * each other by variable names, so a name changed in one place has to change in all.
 */
#include "platform/graphics/ShaderBlocks.h"
#include "platform/graphics/ShaderTextParts.h"

namespace platform {

namespace {

// Lighting in view space, pasted into main after `eye`, `n` and the four material colours are
// declared. The type in direction.w adds distance and range from 1 on, and the cone above 1. With
// attenuation (0, 0.5, 0) a light 4 away has strength 0.5. With cone cosines 0.9 and 0.7, a point
// at 0.8 has share 0.5, which a falloff of 2 turns into 0.25. Highlights take the viewer in the
// fixed direction (0, 0, -1), not towards the eye from each vertex.
constexpr char LightText[] = R"(
    vec3 ambientSum = ambient.rgb, diffuseSum = vec3(0), specularSum = vec3(0);
    for (int i = 0; i < int(counts.x); i++) {
        vec3 toLight = -lights[i].direction.xyz;
        float strength = 1.0;
        if (lights[i].direction.w > 0.0) {
            vec3 way = lights[i].position.xyz - eye;
            float far = length(way);
            toLight = way / max(far, 1e-6);
            strength = 1.0 / max(dot(lights[i].attenuation.xyz, vec3(1.0, far, far * far)), 1e-6);
            if (far > lights[i].position.w) strength = 0.0;
            if (lights[i].direction.w > 1.0) {
                float inside = -dot(toLight, lights[i].direction.xyz);
                float share = (inside - lights[i].cone.y) / max(lights[i].cone.x - lights[i].cone.y, 1e-6);
                strength *= share <= 0.0 ? 0.0 : pow(min(share, 1.0), lights[i].attenuation.w);
            }
        }
        float facing = dot(n, toLight);
        ambientSum += strength * lights[i].ambient.rgb;
        diffuseSum += strength * max(facing, 0.0) * lights[i].diffuse.rgb;
        if (facing > 0.0) {
            float shine = max(dot(n, normalize(toLight + vec3(0, 0, -1))), 0.0);
            specularSum += strength * pow(shine, counts.y) * lights[i].specular.rgb;
        }
    }
    color0 = vec4(emissiveColor.rgb + ambientColor.rgb * ambientSum + diffuseColor.rgb * diffuseSum, diffuseColor.a);
    color1 = vec4(specularColor.rgb * specularSum, specularColor.a);
)";

// Where a material colour comes from; a vertex without the colour asked for gives way to the material.
std::string SourceText(const FixedVertexKey& key, int index, const char* material) {
    const auto source = static_cast<MaterialSource>(key.sources[index]);
    // The format has to be asked, since a missing diffuse is declared as constant white and would
    // hide the material.
    if (source == MaterialSource::Color1 && key.format & VertexDiffuse) return "diffuse";
    if (source == MaterialSource::Color2 && key.format & VertexSpecular) return "specular";
    return material;
}

std::string CoordinateText(const FixedVertexKey& key, uint32_t index) {
    const FixedVertexKey::Stage& stage = key.stages[index];
    const uint32_t sets = (key.format & VertexSetMask) >> VertexSetShift;
    std::string from;
    // The key keeps the source without its lower 16 bits, so it is shifted back before it is
    // compared.
    switch (static_cast<CoordinateSource>(stage.source << 16)) {
        case CoordinateSource::ViewNormal: from = "vec4(n, 1)"; break;
        case CoordinateSource::ViewPosition: from = "vec4(eye, 1)"; break;
        case CoordinateSource::ViewReflection: from = "vec4(reflect(normalize(eye), n), 1)"; break;
        default:  // two coordinates go through a matrix as (u, v, 1): its third row moves them
            // A set that the vertex lacks has no declaration, so naming it would keep the shader
            // from compiling.
            from = stage.set >= sets ? "vec4(0, 0, 0, 1)"
                                     : Fill(stage.count ? "vec4(set$1, 1, 0)" : "vec4(set$1, 0, 1)", Number(stage.set));
    }
    if (stage.count) from += Fill(" * textureMatrix[$1]", Number(index));
    std::string text = Fill("    coordinate[$1] = $2;\n", Number(index), from);
    // A projected stage with three coordinates has its last one in z; it is copied to w, where the
    // last of four stands already.
    if (stage.isProjected && stage.count == 3)
        text += Fill("    coordinate[$1].w = coordinate[$1].z;\n", Number(index));
    return text;
}

// By TextureOperation: a and b are the arguments, all are vec4. Operations that pass a stage by give the current
// colour.
constexpr std::string_view OperationText[] = {
    "current",
    "current",
    "a",
    "b",
    "a * b",
    "a * b * 2.0",
    "a * b * 4.0",
    "a + b",
    "a + b - 0.5",
    "(a + b - 0.5) * 2.0",
    "a - b",
    "a + b - a * b",
    "mix(b, a, color0.a)",
    "mix(b, a, texel.a)",
    "mix(b, a, factor.a)",
    "a + b * (1.0 - texel.a)",
    "mix(b, a, current.a)",
    "a * nextTexel",
    "a + a.a * b",
    "a * b + a.a",
    "a + (1.0 - a.a) * b",
    "(1.0 - a) * b + a.a",
    "current",
    "current",
    "vec4(4.0 * dot(a.rgb - 0.5, b.rgb - 0.5))",
    "current + a * b",
    "mix(b, a, current)",
};

std::string ArgumentText(uint8_t argument) {
    constexpr std::string_view names[] = {"color0", "current", "texel", "factor", "color1"};
    // The low four bits choose the name, and numbers past the table fall back to `current`.
    const uint32_t index = argument & 15;
    std::string text(index < std::size(names) ? names[index] : names[1]);
    // The order matters: alpha is spread first, then inverted. Index 2 with both flags gives (1.0
    // - vec4(texel.a)).
    if (argument & static_cast<uint8_t>(TextureArgument::AlphaReplicate)) text = "vec4(" + text + ".a)";
    if (argument & static_cast<uint8_t>(TextureArgument::Complement)) text = "(1.0 - " + text + ")";
    return text;
}

std::string OperationCall(uint8_t operation, const uint8_t (&arguments)[2], const char* name) {
    // An operation beyond the table passes the stage by, like the entry at 1.
    const size_t index = operation < std::size(OperationText) ? operation : 1;
    // The inner braces keep `a` and `b` local, because a stage pastes this text twice, for colour
    // and for alpha.
    return Fill("        vec4 $1;\n        {\n            vec4 a = $2, b = $3;\n            $1 = $4;\n        }\n",
                name, ArgumentText(arguments[0]), ArgumentText(arguments[1]), OperationText[index]);
}

bool IsBump(uint8_t operation) {
    return operation == static_cast<uint8_t>(TextureOperation::BumpEnvironment) ||
           operation == static_cast<uint8_t>(TextureOperation::BumpEnvironmentLuminance);
}

std::string StageText(const FixedPixelKey& key, uint32_t index) {
    const FixedPixelKey::Stage& stage = key.stages[index];
    std::string text = "    {\n";
    // Bump results come from the stage before, and the first stage has none.
    const uint8_t before = index ? key.stages[index - 1].colorOperation : 0;
    const std::string moved = IsBump(before) ? Fill("coordinate[$1] + vec4(bumpMove, 0, 0)", Number(index))
                                             : Fill("coordinate[$1]", Number(index));
    text += Fill("        vec4 texel = Sample$1($2);\n", Number(index), moved);
    if (before == static_cast<uint8_t>(TextureOperation::BumpEnvironmentLuminance)) {
        text += "        texel.rgb *= bumpLight;\n";
    }
    if (stage.colorOperation == static_cast<uint8_t>(TextureOperation::Premodulate)) {
        // The next texture is read at its own coordinate here; after the last stage there is none,
        // and white leaves the product unchanged.
        text += index + 1 < TextureStages
                    ? Fill("        vec4 nextTexel = Sample$1(coordinate[$1]);\n", Number(index + 1))
                    : "        vec4 nextTexel = vec4(1);\n";
    }
    // A bump stage leaves `current` alone and returns early, so its text has to close the brace
    // opened above.
    if (IsBump(stage.colorOperation)) {
        text += Fill(
            "        bumpMove = texel.x * bump[$1].xy + texel.y * bump[$1].zw;\n"
            "        bumpLight = clamp(texel.z * luminance[$1].x + luminance[$1].y, 0.0, 1.0);\n    }\n",
            Number(index));
        return text;
    }
    // The dot product fills all four channels, so its alpha wins over that of the alpha operation.
    const bool givesAlpha = stage.colorOperation == static_cast<uint8_t>(TextureOperation::DotProduct3);
    text += OperationCall(stage.colorOperation, stage.colorArguments, "colorResult");
    text += OperationCall(stage.alphaOperation, stage.alphaArguments, "alphaResult");
    // Only now is `current` replaced, so both operations above have read the colour of the stage
    // before.
    text += Fill("        current = clamp(vec4(colorResult.rgb, $1.a), 0.0, 1.0);\n    }\n",
                 givesAlpha ? "colorResult" : "alphaResult");
    return text;
}

}  // namespace

std::string FixedVertexText(const FixedVertexKey& key) {
    std::string text = std::string(ShaderLanguage) + FixedBlock::Text + PixelBlock::Text + VertexOutputs;
    // Each name is declared either as an input or as a constant, so that the text below can use it
    // without asking for the format.
    const auto input = [&](VertexPlace place, uint32_t more, const char* type, const std::string& name, bool has,
                           const char* missing) {
        text += has ? Fill("layout(location = $1) in $2 $3;\n", Number(static_cast<uint32_t>(place) + more), type, name)
                    : Fill("const $1 $2 = $3;\n", type, name, missing);
    };
    input(VertexPlace::Position, 0, "vec3", "position", true, "");
    input(VertexPlace::Normal, 0, "vec3", "normal", key.format & VertexNormal, "vec3(0)");
    input(VertexPlace::PointSize, 0, "float", "ownSize", key.format & VertexPointSize, "0.0");
    input(VertexPlace::Diffuse, 0, "vec4", "diffuse", key.format & VertexDiffuse, "vec4(1)");
    input(VertexPlace::Specular, 0, "vec4", "specular", key.format & VertexSpecular, "vec4(0)");
    for (uint32_t i = 0; i < (key.format & VertexSetMask) >> VertexSetShift; i++) {
        input(VertexPlace::Coordinates, i, "vec2", "set" + Number(i), true, "");
    }

    text += "void main() {\n    vec4 place = vec4(position, 1);\n    gl_Position = place * worldViewProjection;\n";
    text += "    vec3 eye = (place * worldView).xyz, n = (vec4(normal, 0) * normalMatrix).xyz;\n";
    // The lower bound keeps a zero normal, as from a flat matrix, from dividing by zero.
    if (key.normalizes) text += "    n = n / max(length(n), 1e-9);\n";
    if (key.isLit) {
        const char* names[] = {"diffuse", "ambient", "specular", "emissive"};
        const char* materials[] = {"materialDiffuse", "materialAmbient", "materialSpecular", "materialEmissive"};
        for (int i = 0; i < 4; i++)
            text += Fill("    vec4 $1Color = $2;\n", names[i], SourceText(key, i, materials[i]));
        text += LightText;
        text += "    color0 = clamp(color0, 0.0, 1.0);\n    color1 = clamp(color1, 0.0, 1.0);\n";
    } else {
        text += "    color0 = diffuse;\n    color1 = specular;\n";
    }
    for (uint32_t i = 0; i < TextureStages; i++)
        text += CoordinateText(key, i);

    // The share is 1 without fog and falls to 0 at the end distance. With start 10, end 50 and
    // fog.z 0.025, a depth of 30 gives (50 - 30) * 0.025 = 0.5. The key chooses between none,
    // depth, distance and the vertex's own value.
    constexpr std::string_view fogShares[] = {"1.0", "clamp((fog.y - eye.z) * fog.z, 0.0, 1.0)",
                                              "clamp((fog.y - length(eye)) * fog.z, 0.0, 1.0)", "specular.a"};
    // A missing specular is a constant with alpha 0, which would put the whole object in full fog.
    const bool lacksFog = key.fog == 3 && !(key.format & VertexSpecular);
    text += Fill("    fogShare = $1;\n", fogShares[lacksFog ? 0 : key.fog]);
    text += Fill("    gl_PointSize = clamp($1, pointSize.y, pointSize.z);\n",
                 key.format & VertexPointSize ? "ownSize" : "pointSize.x");
    // Multiplying by w cancels the later division by it, so the shift is the same on screen at any
    // depth.
    return text + "    gl_Position.xy += pixelShift.xy * gl_Position.w;\n}\n";
}

std::string FixedPixelText(const FixedPixelKey& key) {
    std::string text = PixelHead(key.tail);
    // The first stage finds the diffuse colour in `current`.
    text += "void main() {\n    vec4 current = color0;\n    vec2 bumpMove = vec2(0);\n    float bumpLight = 1.0;\n";
    for (uint32_t i = 0; i < TextureStages; i++) {
        // The first stage that is disabled ends the chain, even if later ones have operations.
        if (key.stages[i].colorOperation <= static_cast<uint8_t>(TextureOperation::Disable)) break;
        text += StageText(key, i);
    }
    return text + PixelTail(key.tail);
}

}  // namespace platform
