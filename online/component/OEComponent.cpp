#include "online/component/OEComponent.h"

#include <algorithm>

#include "online/FilePath.h"
#include "online/OrvelleConfig.h"
#include "online/OrvelleLog.h"
#include "online/component/StatelessConnection.h"
#include "online/component/UdpClientConnection.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/IniFile.h"

namespace online {

using namespace component_result;

// A sink may release the component that calls it, which must last until the call is over.
class ComponentBase::Holder {
public:
    explicit Holder(ComponentBase& heldComponent) : component(heldComponent) { component.ComponentBase::AddRef(); }
    Holder(const Holder&) = delete;
    Holder& operator=(const Holder&) = delete;
    ~Holder() { component.ComponentBase::Release(); }

private:
    ComponentBase& component;
};

ComponentBase::ComponentBase(Protocol protocol, ComponentSetup componentSetup) : setup(std::move(componentSetup)) {
    if (protocol == Protocol::Stateless) {
        transport.reset(new StatelessConnection(setup, *this, *this));
    } else {
        transport.reset(new UdpClientConnection(setup, *this, *this));
    }
}

ComponentBase::~ComponentBase() = default;

uint32_t ComponentBase::AddRef() {
    owners.Add();
    return static_cast<uint32_t>(owners.Owners());
}

// What still waits for an answer is told its end while the object is whole.
uint32_t ComponentBase::Release() {
    const int32_t left = owners.Release();
    if (left > 0) return static_cast<uint32_t>(left);
    owners.Add();
    transport->Close();
    delete this;
    return 0;
}

Result ComponentBase::DoInitialize(IOEComponentAsyncResultSink* results, IOEComponentEventSink* events,
                                   const char16_t* iniPath, const char16_t* iniSection) {
    if (!results || !events) return NullPointer;
    PSWideString path;
    if (const Result found = FindIniFile(iniPath, iniSection, path); found != Ok) return found;
    const Result result = transport->Initialize(path, iniSection ? PSWideString(iniSection) : setup.section);
    if (result != Ok) return result;
    resultSink = Ref<IOEComponentAsyncResultSink>::Share(results);
    eventSink = Ref<IOEComponentEventSink>::Share(events);
    return Ok;
}

Result ComponentBase::FindIniFile(const char16_t* iniPath, const char16_t* iniSection, PSWideString& path) const {
    constexpr size_t MostNames = 32768 - 2;  // characters of all sections' names, each with its end
    constexpr const char* Unreadable = "The specified INI file [%ls] could not be read";
    const auto report = [](const char* format, const auto&... arguments) {
        OrvelleLog::Report({1, DefaultChannel}, format, arguments...);
    };
    path = OrvelleConfig().ResolveFile();
    if (iniPath) {
        platform::File file;
        if (!file.Open(platform::ToUtf8(iniPath), {.sharing = platform::Sharing::All})) {
            report(Unreadable, iniPath);
            return BadIniFile;
        }
        path = FilePath(iniPath).FullPath();
    }
    if (!iniSection) return Ok;

    platform::IniFile file;
    const bool isRead = file.Load(platform::ToUtf8(path));
    const std::vector<std::string> names = file.Sections();
    size_t size = 0;
    for (const std::string& each : names)
        size += each.size() + 1;
    if (!isRead || names.empty()) {
        report(Unreadable, path);
        return BadIniFile;
    }
    if (size >= MostNames) return OutOfMemory;
    if (std::ranges::find(names, platform::Narrow(iniSection)) != names.end()) return Ok;
    report("The specified INI section [%ls] could not be found in the file [%ls]", iniSection, path);
    return NoIniSection;
}

Result ComponentBase::DoSetTicket(const char16_t* account, const char* ticket) {
    if (!account || !*account) return InvalidArgument;
    if (!ticket || !*ticket) return SetAuthenticator(OEAuthenticator::AccountOnly, account, {});
    PSString text = ticket;
    OrvelleArchive archive;
    archive.BeginWrite();
    archive.Fields(text);
    const SmartBuffer proof = archive.HasFailed() ? SmartBuffer() : archive.Written();
    return SetAuthenticator(OEAuthenticator::AccountWithTicket, account, proof);
}

Result ComponentBase::SetAuthenticator(uint32_t kind, const PSWideString& account, const SmartBuffer& proof) {
    authenticator = {};
    const Ref made(new OEAuthenticator);
    if (!made) return OutOfMemory;
    made->SetAccount(kind, account);
    if (kind != OEAuthenticator::AccountOnly && !made->SetBlock(proof)) return OutOfMemory;
    authenticator = made;
    return Ok;
}

Result ComponentBase::DoConnect(const char* host, uint32_t port) {
    if (!authenticator) return NoAuthenticator;
    const Holder holder(*this);
    return transport->Connect(host, port, authenticator);
}

Result ComponentBase::DoUpdate() {
    const Holder holder(*this);
    return OnUpdate();
}

Result ComponentBase::DoDisconnect() {
    const Holder holder(*this);
    isConnected = false;
    return transport->Disconnect();
}

Result ComponentBase::DoClearCredentials() {
    const Holder holder(*this);
    transport->DropPendingWork();
    authenticator = {};
    return Ok;
}

// Sinks may be replaced while they are called.
void ComponentBase::OnConnected(Result result) {
    isConnected = !Failed(result);
    if (const Ref sink = resultSink) sink->OnConnectResult(result);
}

void ComponentBase::OnDisconnected() {
    if (const Ref sink = resultSink) sink->OnDisconnectResult();
}

void ComponentBase::OnConnectionLost() {
    isConnected = false;
    if (const Ref sink = eventSink) sink->OnConnectionLost();
}

}  // namespace online
