/*
 * Keeps the launcher's properties in a map and runs one client of the log-in library. Command line
 * values reach the map through BindValue, under the key of the property whose letter matches.
 * BindSornClient must have made the client before a log-in or request can begin; these only start
 * the work, and Update has to be called repeatedly for the sinks to hear the results.
 * ShutdownSornClient disconnects, then releases the client before the library that holds its code.
 */
#include "launcher/app/agent/LAgent.h"

#include <algorithm>

#include "online/Debug.h"
#include "online/component/Transport.h"
#include "platform/Clock.h"
#include "platform/CodePage.h"
#include "platform/Text.h"

namespace launcher {

using namespace online;

uint32_t DebugFlagsToClear() {
    // NotStarted is left out of the result even when this program has it cleared.
    return ~OrvelleDebugFlags & ~uint32_t{Debug::NotStarted};
}

// Options and properties

bool LAgent::AddOption(const LProperty& option) {
    const bool isTaken = std::ranges::any_of(options, [&option](const LProperty& each) {
        // The letter must be unique because BindValue finds the property by it. Two options
        // without a letter, both 0, would clash as well.
        return each.letter == option.letter || platform::CompareNoCase(each.name, option.name) == 0;
    });
    if (!isTaken) options.push_back(option);
    return !isTaken;
}

std::vector<CommandLineArg> LAgent::Options() const {
    std::vector<CommandLineArg> arguments;
    for (const LProperty& each : options)
        arguments.push_back(each.Argument());
    return arguments;
}

// Arguments come as the system has them, in UTF-8.
bool LAgent::BindValue(const CommandLineArg& option, const std::string& value) {
    // The search finds an entry because Options built the argument from this same list.
    const auto found = std::ranges::find(options, option.letter, &LProperty::letter);
    const bool isSwitch = option.rule == CommandLineArg::Rule::Switch;
    SetProperty(*found, isSwitch ? LValue::OfBool(true) : LValue::OfText(platform::FromUtf8(value)));
    return true;
}

bool LAgent::SetProperty(const LProperty& wanted, const LValue& value) {
    // An existing value is left in place, so TakeForms works on the old one instead of a fresh
    // one.
    const auto [entry, isNew] = values.try_emplace(wanted.key);
    entry->second.TakeForms(value);
    return isNew;
}

const LValue* LAgent::GetProperty(const LProperty& wanted) const {
    const auto found = values.find(wanted.key);
    return found != values.end() ? &found->second : nullptr;
}

std::u16string LAgent::GetText(const LProperty& wanted) const {
    const LValue* const value = GetProperty(wanted);
    return value ? value->GetText() : std::u16string();
}

bool LAgent::IsSet(const LProperty& wanted) const {
    const LValue* const value = GetProperty(wanted);
    return value && value->GetBool();
}

// The log-in library

bool LAgent::BindSornClient(const std::string& name, ISornClientAsyncResultSink& results,
                            ISornClientEventSink& events) {
    if (client || !library.Load(name)) return false;
    const auto isCompatible = library.Find<IsVersionCompatibleFunction>("IsVersionCompatible");
    const auto create = library.Find<CreateSornClientFunction>("CreateSornClient");
    if (!isCompatible || !isCompatible(1, 0, 1, 22) || !create) return false;
    void* made = nullptr;
    if (create(&made, ISornClient::Id, DebugFlagsToClear()) != Ok) return false;
    client = static_cast<ISornClient*>(made);
    // The client is kept even if this fails; another attempt needs ShutdownSornClient first, since
    // a client that is set is refused at the top.
    return client->Initialize(&results, &events, nullptr, nullptr) == Ok;
}

// A server that does not answer must not keep the launcher for ever.
void LAgent::ShutdownSornClient() {
    constexpr uint32_t Pause = 10, Patience = 10'000;
    if (client) {
        const uint32_t begun = platform::Ticks();
        const auto isLeaving = [this] {
            const Result left = client->Disconnect();
            return left == component_result::Started || left == component_result::ClosePending;
        };
        // Disconnect is asked again each round to see whether it is done, and Update lets the
        // library get there. The unsigned difference stays right when the ticks wrap: from
        // 0xFFFFFFF0 to 0x10 gives 32.
        while (isLeaving() && platform::Ticks() - begun < Patience) {
            client->Update();
            platform::Sleep(Pause);
        }
        client->ClearCredentials();
        std::exchange(client, nullptr)->Release();
    }
    library.Free();
}

void LAgent::Update() {
    // The flag makes a call from within a sink return at once, so that client->Update is not
    // nested.
    if (!client || isUpdating) return;
    isUpdating = true;
    client->Update();
    isUpdating = false;
}

bool LAgent::Login(const std::u16string& userName, const std::u16string& password, const std::string& host,
                   uint32_t port) {
    if (!client || Failed(client->SetCredentials(userName.c_str(), password.c_str()))) return false;
    const Result result = client->Connect(host.c_str(), port);
    return result == Ok || result == component_result::Started;
}

bool LAgent::RequestPatchServerInfo(const std::u16string& product) {
    const std::string name = platform::Narrow(product);
    return client &&
           !Failed(client->RequestServerInfo(name.c_str(), server_kind::NoWorld, server_kind::Patch, PatchServer));
}

bool LAgent::RequestWorldList(const std::u16string& product) {
    // Worlds and GameServer are the same number, 4, so the number alone does not tell their
    // answers apart.
    return client && !Failed(client->RequestWorldList(platform::Narrow(product).c_str(), Worlds));
}

bool LAgent::RequestGameServer(const std::u16string& product, const std::u16string& world) {
    const std::string name = platform::Narrow(product);
    return client && !Failed(client->RequestServerInfo(name.c_str(), world.c_str(), server_kind::Game, GameServer));
}

bool LAgent::TakeWorlds(std::vector<LWorldCandidate> told) {
    if (told.empty() && !worlds.empty()) return false;
    worlds = std::move(told);
    return true;
}

}  // namespace launcher
