#pragma once

// What the writers of both kinds of programs have in common.

#include <string>
#include <string_view>

#include "platform/graphics/ShaderText.h"

namespace platform {

inline constexpr char ShaderLanguage[] = "#version 450 core\n";

// What every vertex program yields.
inline constexpr char VertexOutputs[] = R"(
layout(location = 0) out vec4 color0;
layout(location = 1) out vec4 color1;
layout(location = 2) out vec4 coordinate[4];
layout(location = 6) out float fogShare;
invariant gl_Position;
)";

// A text with each "$1", "$2", ... replaced by an argument.
template <class... Arguments>
std::string Fill(std::string_view pattern, const Arguments&... arguments) {
    const std::string texts[] = {std::string(arguments)...};
    std::string result;
    for (size_t i = 0; i < pattern.size(); i++) {
        if (pattern[i] == '$' && i + 1 < pattern.size()) {
            result += texts[pattern[++i] - '1'];
        } else {
            result += pattern[i];
        }
    }
    return result;
}

inline std::string Number(uint32_t value) {
    return std::to_string(value);
}

// Everything in front of a pixel program's main function, and the end of that function, which finds the colour in
// `current`.
std::string PixelHead(const PixelTailKey& tail);
std::string PixelTail(const PixelTailKey& tail);

}  // namespace platform
