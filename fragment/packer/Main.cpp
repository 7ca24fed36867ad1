// Packs the texts of shader fragments into the source file that the library is built with.
//
// A line that ends in ":" begins a fragment; the instructions follow. A name like f_CopyVertexTex[0-7]ToTex[0-3] stands
// for a fragment with each of the digits, and $1 and $2 for these digits behind the brackets.

#include <algorithm>
#include <cstdio>

#include "fragment/FragmentLibrary.h"
#include "platform/File.h"
#include "platform/graphics/ShaderLinker.h"

using namespace platform;

namespace {

// A name in the text and the register that replaces it, with channels where the name means a
// single number or a fixed vector.
struct KnownRegister {
    std::string name, text;
};

// Constant(7, ".x") gives "c7.x", and without channels "c7".
std::string Constant(uint32_t number, const char* channels = "") {
    return "c" + std::to_string(number) + channels;
}

// Registers of the vertices, and constants that everybody fills in the same way.
const KnownRegister KnownRegisters[] = {
    {"v_Position", "v0"},
    {"v_Normal", "v1"},
    {"v_Diffuse", "v2"},
    {"v_TangentS", "v3"},
    {"v_TangentT", "v4"},
    {"v_Set0", "v6"},
    {"v_Set1", "v7"},
    {"v_Set2", "v8"},
    {"v_Set3", "v9"},
    {"v_Set4", "v10"},
    {"v_Set5", "v11"},
    {"v_Set6", "v12"},
    {"v_Set7", "v13"},
    {"c_One", Constant(shader_register::Numbers, ".x")},
    {"c_Zero", Constant(shader_register::Numbers, ".y")},
    {"c_Half", Constant(shader_register::Numbers, ".z")},
    {"c_ZeroZeroZeroOne", Constant(shader_register::Numbers, ".yyyx")},
    {"c_ZeroZeroOne", Constant(shader_register::Numbers, ".yyxy")},
    {"c_ZeroOneZero", Constant(shader_register::Numbers, ".yxyy")},
    {"c_Fog", Constant(shader_register::Fog)},
    {"c_SecondFog", Constant(shader_register::SecondFog)},
    {"c_ClipMatrix", Constant(shader_register::ClipMatrix)},
    {"c_ViewMatrix", Constant(shader_register::ViewMatrix)},
    {"c_MaterialDiffuse", Constant(shader_register::MaterialDiffuse)},
    {"c_MaterialSpecular", Constant(shader_register::MaterialSpecular)},
    {"c_PointSize", Constant(shader_register::PointSize)},
};

// A dot is no part of a name, so channels written behind a register are left as they are when its
// name is replaced.
bool IsNamePart(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

// Starts from the front after each replacement. It comes to an end because two characters become
// one, so the text shrinks each time.
std::string Replace(std::string text, const std::string& what, char with) {
    for (size_t at; (at = text.find(what)) != text.npos;)
        text.replace(at, what.size(), 1, with);
    return text;
}

// Collects fragments and register names in one block, which Write turns into source text. After a
// problem the block may hold half the work, so it should not be written.
class Packer {
public:
    // Answers what is wrong, or nothing.
    std::string AddAll(std::string_view text) {
        std::string name, code;
        while (!text.empty()) {
            std::string line(text.substr(0, text.find('\n')));
            // The last line may lack a line break, hence the limit: size + 1 would reach beyond
            // the text.
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            // A semicolon begins a remark. It goes before the spaces do, so that "f_A: ; remark"
            // still ends in a colon.
            line.erase(std::min(line.find(';'), line.size()));
            // For a line of nothing but spaces the search gives npos, and npos + 1 is 0, which
            // erases the line.
            line.erase(line.find_last_not_of(" \r") + 1);
            if (!line.ends_with(':')) {
                code += line + '\n';
                continue;
            }
            // A new name completes the fragment before it. At the first one `name` is still empty,
            // and AddFamily drops whatever stood in front.
            const std::string problem = AddFamily(name, code);
            if (!problem.empty()) return problem;
            name = line.substr(0, line.size() - 1);
            code.clear();
        }
        // No further name follows the last fragment, so it is added here.
        return AddFamily(name, code);
    }

    std::string Write(const std::string& path) const {
        std::vector<uint32_t> words;
        if (!block.Pack(words)) return "the fragments do not fit";
        // In C++ a const at namespace scope is private to its source file unless it was declared
        // extern before, so the declarations must come first.
        std::string text =
            "#include <cstdint>\n\nextern const int32_t FragmentObjectBytes;\n"
            "extern const uint32_t FragmentObject[];\n\n";
        text += "const int32_t FragmentObjectBytes = " + std::to_string(words.size() * 4) + ";\n";
        text += "const uint32_t FragmentObject[] = {";
        // Twelve numbers to a line: words 0, 12 and 24 begin new ones.
        for (size_t i = 0; i < words.size(); i++)
            text += (i % 12 ? " " : "\n    ") + std::to_string(words[i]) + "u,";
        text += "\n};\n";
        return WriteWholeFile(path, text) ? std::string() : path + " cannot be written";
    }

private:
    // Replaces the first range of digits by each of them, then the next one.
    std::string AddFamily(const std::string& name, const std::string& code, char place = '1') {
        if (name.empty()) return {};
        const size_t open = name.find('[');
        if (open == name.npos) return Add(name, code);
        const std::string mark{'$', place};
        // Counts on the exact form [a-b] with one digit on each side: the last digit is 3 behind
        // the bracket, the rest of the name 5.
        for (char digit = name[open + 1]; digit <= name[open + 3]; digit++) {
            const std::string own = name.substr(0, open) + digit + name.substr(open + 5);
            const std::string problem =
                AddFamily(Replace(own, mark, digit), Replace(code, mark, digit), static_cast<char>(place + 1));
            if (!problem.empty()) return problem;
        }
        return {};
    }

    // Cuts the code into names and single other characters, replaces the known registers and
    // passes the rest on unchanged.
    std::string Add(const std::string& name, const std::string& code) {
        std::string plain;
        for (size_t at = 0; at < code.size();) {
            size_t end = at;
            while (end < code.size() && IsNamePart(code[end]))
                end++;
            // At a character outside names the run is empty, and taking at least one keeps the
            // loop moving.
            std::string word = code.substr(at, std::max(end - at, size_t{1}));
            at += word.size();
            const auto known = std::ranges::find(KnownRegisters, word, &KnownRegister::name);
            if (known != std::end(KnownRegisters)) {
                // Other r_ and c_ names enter the block's list once, so fragments that use the
                // same name share one entry. All must be listed before AssembleFragment gets the
                // list.
                word = known->text;
            } else if ((word.starts_with("r_") || word.starts_with("c_")) &&
                       std::ranges::find(block.registers, word) == block.registers.end()) {
                block.registers.push_back(word);
            }
            plain += word;
        }
        std::string error;
        ShaderFragment& fragment = block.fragments.emplace_back(name);
        if (AssembleFragment(plain, block.registers, fragment.instructions, error)) return {};
        // The name has its digits filled in by now, so the message tells which member of a family
        // failed.
        return name + ": " + error;
    }

    FragmentBlock block;
};

}  // namespace

// Writes after everything was added without a problem, so a faulty text leaves an existing source
// file as it was.
int main(int count, char** arguments) {
    std::string text, problem = "usage: fragment_packer TEXT SOURCE";
    if (count == 3) {
        Packer packer;
        problem = ReadWholeFile(arguments[1], text) ? packer.AddAll(text) : "the text cannot be read";
        if (problem.empty()) problem = packer.Write(arguments[2]);
    }
    if (!problem.empty()) std::fprintf(stderr, "%s\n", problem.c_str());
    return problem.empty() ? 0 : 1;
}
