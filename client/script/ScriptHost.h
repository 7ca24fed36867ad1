#pragma once

// The client's own script machine: its program, what it works with, and where its library comes from. The game derives
// its host from this one and makes what only the game knows.
//
// The library is a data object unless the command line asks for a file. The file is the one that the environment
// variable WLIBPATH names, which the host sets where nobody did.

#include <cstdint>
#include <memory>
#include <optional>

#include "client/script/OrnInterpreter.h"
#include "core/InstanceID.h"
#include "core/PackObj.h"

// By which it is known which script and which properties are a new object's.
struct GameObjectDescription {
    InstanceID id = InstanceID::Null;
    int32_t weenieClass = -1;
    uint32_t entityDataId = 0;  // 0: it is like all of its class
};

// The commands that scripts register and players type.
class ScriptCommands {
public:
    virtual ~ScriptCommands() = default;
    // Forgets all commands and the lines that were typed.
    virtual void Reset() = 0;
};

class ScriptHost {
public:
    // Without data files the library is a file in any case.
    ScriptHost(bool useDataFiles, ScriptServices& services, std::unique_ptr<ScriptCommands> commands);
    ScriptHost(const ScriptHost&) = delete;
    ScriptHost& operator=(const ScriptHost&) = delete;
    virtual ~ScriptHost();

    // For options of the command line, before the start: a library from the disk, at a path if there is one; a library
    // of the data files by its name.
    void SetDiskLibraryPath(const PString& path) { diskLibraryPath = path; }
    void SetLibraryName(const PString& name) { libraryName = name; }

    // False when something cannot be made or the library not be loaded. What was made stays until the host goes.
    [[nodiscard]] bool Start();
    // Null until the start.
    OrnInterpreter* Interpreter() const { return interpreter.get(); }

    // A derived host makes these; null is a failure.
    virtual std::unique_ptr<ScriptedGameObject> CreateScriptObject(const GameObjectDescription& description) = 0;
    virtual std::unique_ptr<NativeResolver> CreateNativeResolver() = 0;
    virtual std::unique_ptr<GlueModule> CreateGlueModule() = 0;
    virtual std::unique_ptr<PackObj> CreateRecordFrom(const PackObj& source) = 0;
    virtual std::unique_ptr<PackObj> CreateRecord() = 0;
    virtual void ResetCommands() { commands->Reset(); }

    // Property 8 of an object's description, which is 1 where the description lacks it; 0 without a description.
    int32_t LoadDescription(uint32_t dataId) { return services.DescriptionInt(dataId, 8, 1); }
    int32_t LoadEntityDescription(uint32_t entityDataId);

    // The program's one host. False when there is one already.
    static bool Install(std::unique_ptr<ScriptHost> host);
    static ScriptHost* Global() { return global.get(); }
    static void Destroy() { global.reset(); }

    // Of that host; null or false without one.
    static OrnInterpreter* Machine() { return global ? global->Interpreter() : nullptr; }
    [[nodiscard]] static bool StartGlobal() { return global && global->Start(); }
    static std::unique_ptr<ScriptedGameObject> CreateObject(const GameObjectDescription& description) {
        return global ? global->CreateScriptObject(description) : nullptr;
    }
    static std::unique_ptr<PackObj> CreateRecordGlobal() { return global ? global->CreateRecord() : nullptr; }
    static std::unique_ptr<PackObj> CreateRecordFromGlobal(const PackObj& source) {
        return global ? global->CreateRecordFrom(source) : nullptr;
    }
    static void ResetCommandsGlobal() {
        if (global) global->ResetCommands();
    }

private:
    // 0: the library is a file.
    uint32_t FindLibraryDataId();
    void LocateLibrary() const;

    const bool useDataFiles;
    ScriptServices& services;
    std::optional<PString> diskLibraryPath;
    std::optional<PString> libraryName;

    std::unique_ptr<ScriptCommands> commands;
    std::unique_ptr<GlueModule> glue;
    std::unique_ptr<NativeResolver> resolver;
    std::unique_ptr<OrnProgram> program;
    std::unique_ptr<OrnInterpreter> interpreter;  // goes first: it uses the others

    static inline std::unique_ptr<ScriptHost> global;
};
