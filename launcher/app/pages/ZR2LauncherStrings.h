#pragma once

// What the product is called by services, other programs and other starts of the launcher. Most of it can be changed in
// the settings.

#include <string>

#include "launcher/app/agent/LAgent.h"

namespace platform {
class Resources;
}

namespace launcher {

class ZR2LauncherStrings {
public:
    ZR2LauncherStrings(const platform::Resources& resources, const LAgent& agent)
        : resources(resources), agent(agent) {}

    std::u16string SornProduct() const;   // for the log-in service
    std::u16string PatchProduct() const;  // for the patch service
    std::u16string GetLanguageID() const;
    std::string UserAgent() const;
    std::string FallbackPatchServer() const;
    // One launcher holds the first; whoever changes the game's files holds the second.
    std::string LauncherMutexName() const;
    std::string PatcherMutexName() const;
    // The account and the servers, as options for another start.
    std::u16string ShortcutArguments() const;

private:
    const platform::Resources& resources;
    const LAgent& agent;
};

// "name value " for a command line, the value in quotes where it has a blank. Nothing when it is empty, or has a quote.
std::u16string OptionText(std::u16string_view name, const std::u16string& value);

}  // namespace launcher
