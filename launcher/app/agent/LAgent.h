#pragma once

// Does the launcher's errands: keeps what its pages tell each other, and talks to the log-in service through the log-in
// library. All of it on the launcher's one thread.

#include <map>

#include "launcher/app/agent/LProperty.h"
#include "launcher/app/agent/LValue.h"
#include "launcher/app/agent/LWorldCandidate.h"
#include "platform/Process.h"
#include "sornclient/ISornClient.h"

namespace launcher {

// The flags that the client libraries are to clear are those that this program has cleared.
uint32_t DebugFlagsToClear();

class LAgent : public CommandLineParser {
public:
    // Which request an answer belongs to.
    enum Request : int32_t { PatchServer = 3, GameServer = 4, Worlds = 4 };

    ~LAgent() override { ShutdownSornClient(); }

    // An option whose letter or name another has already is refused.
    bool AddOption(const LProperty& option);
    // True when there was none. An earlier value keeps its kind.
    bool SetProperty(const LProperty& wanted, const LValue& value);
    void ClearProperty(const LProperty& wanted) { values.erase(wanted.key); }
    // Null when it is not set.
    const LValue* GetProperty(const LProperty& wanted) const;
    std::u16string GetText(const LProperty& wanted) const;
    bool IsSet(const LProperty& wanted) const;

    // The library must be there, and of this version.
    bool BindSornClient(const std::string& name, online::ISornClientAsyncResultSink& results,
                        online::ISornClientEventSink& events);
    void ShutdownSornClient();
    // Lets the library work; the sinks are called from here, and may call this again.
    void Update();
    // True when it has begun; the sink hears how it ended.
    bool Login(const std::u16string& userName, const std::u16string& password, const std::string& host, uint32_t port);
    bool RequestPatchServerInfo(const std::u16string& product);
    bool RequestWorldList(const std::u16string& product);
    bool RequestGameServer(const std::u16string& product, const std::u16string& world);
    // As the service tells them. False when it stays with those that are there: a service that suddenly knows of none
    // may just be beginning, and the player is choosing.
    bool TakeWorlds(std::vector<LWorldCandidate> told);

    std::vector<LWorldCandidate> worlds;          // as the service told them last
    std::vector<LCharacterCandidate> characters;  // the same; none where it tells of worlds alone

protected:
    std::vector<CommandLineArg> Options() const override;
    bool BindValue(const CommandLineArg& option, const std::string& value) override;

private:
    std::vector<LProperty> options;
    std::map<std::u16string, LValue> values;
    platform::Library library;
    online::ISornClient* client = nullptr;
    bool isUpdating = false;
};

}  // namespace launcher
