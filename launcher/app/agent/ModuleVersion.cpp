#include "launcher/app/agent/ModuleVersion.h"

#include "platform/File.h"
#include "platform/Format.h"
#include "platform/Process.h"

namespace launcher {

ModuleVersion ReadModuleVersion(const std::string& file) {
    ModuleVersion version{};
    std::string text;
    if (!platform::ReadVersionText(file, "FileVersion", text)) return version;
    platform::Scan(text.c_str(), "%hu.%hu.%hu.%hu", &version[0], &version[1], &version[2], &version[3]);
    return version;
}

ModuleVersion ReadLibraryVersion(const std::string& name) {
    const platform::Library library(name);
    return library.IsLoaded() ? ReadModuleVersion(library.Path()) : ModuleVersion{};
}

std::string MakeUserAgent() {
    const auto text = [](const ModuleVersion& version) {
        return platform::Format("%hu.%hu.%hu.%hu", version[0], version[1], version[2], version[3]);
    };
    return platform::Format("Brasken-Launcher/1.0 (ZR2 launcher=%s sorn=%s patch=%s)",
                            text(ReadModuleVersion(platform::ProgramPath())),
                            text(ReadLibraryVersion("SornClient.dll")), text(ReadLibraryVersion("MendClient.dll")));
}

}  // namespace launcher
