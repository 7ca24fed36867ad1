#include "client/script/ScriptHost.h"

#include "platform/File.h"

namespace {

constexpr const char* PathVariable = "WLIBPATH";
constexpr const char* UsualPath = "weenie/orn/client.wlib";

// The ranges of data ids of entities, and of the descriptions that belong to them.
constexpr uint32_t EntityRange = 0x47;
constexpr uint32_t FirstEntityDescription = 0x81000000;

}  // namespace

ScriptHost::ScriptHost(bool fromDataFiles, ScriptServices& scriptServices, std::unique_ptr<ScriptCommands> ownCommands)
    : useDataFiles(fromDataFiles), services(scriptServices), commands(std::move(ownCommands)) {}

ScriptHost::~ScriptHost() = default;

bool ScriptHost::Start() {
    if (interpreter) return program->Load(*interpreter);
    program = std::make_unique<OrnProgram>(useDataFiles ? FindLibraryDataId() : 0);
    resolver = CreateNativeResolver();
    if (!resolver) return false;
    glue = CreateGlueModule();
    if (!glue) return false;
    interpreter = std::make_unique<OrnInterpreter>(*program, *resolver, *glue, services);
    LocateLibrary();
    return program->Load(*interpreter);
}

uint32_t ScriptHost::FindLibraryDataId() {
    if (diskLibraryPath) return 0;
    const uint32_t named = libraryName ? services.FindLibrary(*libraryName) : 0;
    return named ? named : services.DefaultLibrary();
}

void ScriptHost::LocateLibrary() const {
    std::string known;
    if (diskLibraryPath && !diskLibraryPath->IsEmpty()) {
        platform::WriteEnvironment(PathVariable, diskLibraryPath->Text());
    } else if (!platform::ReadEnvironment(PathVariable, known)) {
        platform::WriteEnvironment(PathVariable, UsualPath);
    }
}

int32_t ScriptHost::LoadEntityDescription(uint32_t entityDataId) {
    const bool isEntity = entityDataId >> 24 == EntityRange;
    return LoadDescription(isEntity ? FirstEntityDescription | (entityDataId & 0xFFFFFF) : 0);
}

bool ScriptHost::Install(std::unique_ptr<ScriptHost> host) {
    if (global) return false;
    global = std::move(host);
    return true;
}
