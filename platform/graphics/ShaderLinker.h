#pragma once

// Joins fragments of vertex shaders into whole ones.
//
// Fragments work on registers that have names, and so find what those in front of them left there. The linker gives
// each named temporary a number for as long as it is needed. Named constants are arrays: a fragment that comes again
// reads their next elements, and so one that adds a light adds the next light. Matrices take an element for each row,
// and no two fragments share one. Where the elements came to lie is told with the shader; the host fills them.
//
// A block of fragments, in words:
//
//     0          "NVFO"
//     1          where the fragments begin, in bytes: 20
//     2          0
//     3          the version word of a vertex shader
//     4          where the registers' names begin
//     fragments  each a comment whose words are "NVFN" and the name, then its instructions
//     names      ended by an empty one
//
// Names end with a zero and fill whole words. Words between the two parts are 0.

#include "platform/graphics/ShaderWords.h"

namespace platform {

struct ShaderFragment {
    std::string name;
    std::vector<ShaderInstruction> instructions;
};

struct FragmentBlock {
    static constexpr size_t Words = 3537;
    static constexpr size_t NamesPlace = 0x0C95;

    std::vector<ShaderFragment> fragments;
    std::vector<std::string> registers;

    // False when a part does not fit.
    [[nodiscard]] bool Pack(std::vector<uint32_t>& out) const;
    [[nodiscard]] bool UnPack(std::span<const uint32_t> words);
};

struct LinkedShader {
    struct Constant {
        uint32_t name;  // its place among the names
        uint32_t element;
        uint32_t number;  // of the register
    };
    std::vector<uint32_t> words;
    std::vector<Constant> constants;
};

class ShaderLinker {
public:
    static constexpr uint32_t None = 0xFFFFFFFF;

    // The constants below the first one are known to the fragments by their numbers.
    explicit ShaderLinker(uint32_t firstNamedConstant) : firstConstant(firstNamedConstant) {}

    [[nodiscard]] bool SetFragments(std::span<const uint32_t> words) { return block.UnPack(words); }
    // Its place, or None.
    uint32_t FindFragment(std::string_view name) const;
    const std::vector<std::string>& RegisterNames() const { return block.registers; }

    // False when there are too few registers, or a temporary is read that nothing has written; `error` tells which.
    [[nodiscard]] bool Link(std::span<const uint32_t> fragments, LinkedShader& out, std::string& error) const;

private:
    const uint32_t firstConstant;
    FragmentBlock block;
};

}  // namespace platform
