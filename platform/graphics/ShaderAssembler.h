#pragma once

// Shaders as text, and as the words that devices and linkers take: the version, then one instruction after the other,
// then an end word. A word whose low half is 0xFFFE is a comment and tells its length in the high half.
//
// Vertex shaders are of version 1.1, pixel shaders of 1.1 to 1.3. A fragment is a piece of a vertex shader that a
// ShaderLinker joins with others; it has no version of its own.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

enum class ShaderKind : uint8_t { Vertex, Pixel, Fragment };

// False at the first line that is no instruction of the kind; `error` then names the line and what is wrong with it.
[[nodiscard]] bool AssembleShader(ShaderKind kind, std::string_view text, std::vector<uint32_t>& out,
                                  std::string& error);

}  // namespace platform
