#pragma once

// A script machine for tools and tests, with the native functions that the program was linked with. Stored objects are
// kept in memory.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/script/GlueTypes.h"
#include "client/script/NativeTable.h"
#include "client/script/OrnInterpreter.h"

class ScriptRunner : public ScriptServices {
public:
    // False when the library does not load; `log` says why.
    [[nodiscard]] bool Load(std::shared_ptr<const OrnLibraryLoader> library);

    // Calls "Class.Method" of a new object of the class. An argument is a slot, or two for 64 bits, the low word first.
    OrnResult Call(const std::string& method, const std::vector<OrnSlot>& arguments = {});
    // Calls a method of the process's object.
    OrnResult Call(OrnProcess& process, const std::string& method, const std::vector<OrnSlot>& arguments = {});

    // The arguments of a method of the class, as its library tells them. Null when it does not.
    const NamedRecord* ArgumentsOf(int32_t classIndex, const std::string& method) const;

    OrnInterpreter& Machine() { return machine; }

    std::string output;                               // what scripts printed
    std::vector<std::string> log;                     // what the machine reported
    OrnSlot result;                                   // of the last call
    int64_t result64 = 0;                             // the same, where it has 64 bits
    std::map<uint32_t, std::vector<uint8_t>> stored;  // objects by data id

    void Log(const PString& line) override { log.emplace_back(line.Text()); }
    void Print(const PString& text) override { output += text.Text(); }
    bool ReadClassData(uint32_t dataId, std::vector<uint8_t>& bytes) override;

private:
    // 0 when no class has such a method.
    uint32_t FunctionId(int32_t classIndex, const std::string& method) const;

    OrnProgram program;
    NativeTable natives;
    GlueTable glue;
    OrnInterpreter machine{program, natives, glue, *this};
};
