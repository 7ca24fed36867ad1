#pragma once

// What the script machine asks of the floors above it. Without them nothing is stored, messages go to the error output,
// and the debugger is spoken to where the program was started.

#include <cstdint>
#include <cstdio>
#include <memory>
#include <vector>

#include "core/PString.h"

class OrnContext;
class OrnLibraryLoader;

class ScriptServices {
public:
    virtual ~ScriptServices() = default;

    // One line: why a script was stopped, what is wrong with a library.
    virtual void Log(const PString& line) { std::fprintf(stderr, "%s\n", line.Text()); }

    // What a script prints, with its ends of lines.
    virtual void Print(const PString& text) { std::fputs(text.Text(), stdout); }

    // The packed object graph of a stored script object. False when there is none, which is asked often.
    [[nodiscard]] virtual bool ReadClassData(uint32_t /*dataId*/, std::vector<uint8_t>& /*bytes*/) { return false; }

    // The compiled libraries among the data files: the one with this name, and the one that is used without a name. 0
    // when there is none.
    virtual uint32_t FindLibrary(const PString& /*name*/) { return 0; }
    virtual uint32_t DefaultLibrary() { return 0; }
    // Null when it is missing or damaged.
    virtual std::shared_ptr<const OrnLibraryLoader> ReadLibrary(uint32_t /*dataId*/) { return nullptr; }

    // An integer property of a stored object description; 0 when the description is missing.
    virtual int32_t DescriptionInt(uint32_t /*dataId*/, uint32_t /*property*/, int32_t /*ifUnset*/) { return 0; }

    // The debugger's console: what a developer typed, and what he is answered. False when nobody types any more; the
    // script then goes on.
    [[nodiscard]] virtual bool ReadCommand(PString& line);
    virtual void Reply(const PString& text);
    // A condition that a script relies on does not hold. Whoever asks about it leaves it in the log, too.
    enum class AssertionChoice : uint8_t { NotAsked, GoOn, IgnorePlace, IgnoreAll, Debug, EndProgram };
    virtual AssertionChoice AskAboutAssertion(const PString& /*report*/) { return AssertionChoice::NotAsked; }
    virtual void EndProgram() {}

    // Measured times that run only while a certain context does.
    virtual void StartTimer(uint32_t /*id*/) {}
    virtual void StopTimer(uint32_t /*id*/) {}
};
