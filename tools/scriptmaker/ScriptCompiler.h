#pragma once

// Makes a compiled library from texts of the script language, which README.md beside this file tells.

#include "tools/scriptmaker/ScriptAssembler.h"
#include "tools/scriptmaker/ScriptDeclarations.h"

class ScriptCompiler {
public:
    void AddFile(const std::string& path) { declarations.AddFile(path); }
    void AddText(std::string_view text, const std::string& fileName) { declarations.AddText(text, fileName); }
    // What the library says of itself.
    void AddProperty(const std::string& key, const std::string& value) { properties.emplace_back(key, value); }

    // Null when something is wrong; `Errors` then tells what, and in which line.
    std::shared_ptr<OrnLibraryLoader> Finish();
    const std::vector<std::string>& Errors() const { return messages; }
    // What the assembler got.
    const std::string& Assembly() const { return assembly; }

private:
    void Translate();
    void Describe(const ScriptClass& type);

    SourceErrors errors;
    ScriptDeclarations declarations{errors};
    std::vector<std::pair<std::string, std::string>> properties;
    std::string assembly;
    std::vector<std::string> messages;
};
