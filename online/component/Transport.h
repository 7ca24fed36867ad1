#pragma once

// The way of a component to its server. There are two: posts that each stand alone, and a lasting connection.

#include "online/message/OEAuthenticator.h"
#include "online/message/RequestTracker.h"

namespace online {

// Results of connecting, as hosts know them.
namespace component_result {
constexpr Result Started = 0x00041101;  // the outcome follows
constexpr Result NothingConnected = 0x00041103;
constexpr Result NotConnected = 0x80041001, ConnectPending = 0x80041002, NoAnswer = 0x80041003,
                 AlreadyInitialized = 0x80041004, VersionMismatch = 0x80041006, ClosePending = 0x80041007,
                 NoServer = 0x80041008, AlreadyConnected = 0x80041009, NoAuthenticator = 0x8004100A,
                 BadIniFile = 0x8004100C, NoIniSection = 0x8004100D, WrongAccount = 0x8004100E,
                 GeneralError = 0x8004100F, CannotAuthenticate = 0x80041010, BadRegistration = 0x80041011,
                 TimedOut = 0x80041012, MissingTicket = 0x80041013, ServerFull = 0x80041016;
}  // namespace component_result

// What a component is to its server. The two ids are those of the component itself and of its service.
struct ComponentSetup {
    TargetId ownId;
    TargetId serviceId;
    uint32_t family = 0;    // of its messages, see RequestTracker
    PSString shortName;     // for logs
    PSWideString section;   // of the ini file, when the host names none
    SmartBuffer serverKey;  // public, in the published form
};

// Who owns a transport, and is told in its calls.
class TransportOwner {
public:
    virtual void OnConnected(Result result) = 0;
    virtual void OnDisconnected() = 0;
    virtual void OnConnectionLost() = 0;

protected:
    ~TransportOwner() = default;
};

class Transport {
public:
    virtual ~Transport() = default;

    virtual Result Initialize(const PSWideString& iniPath, const PSWideString& section) = 0;
    // Without host or port those of the ini file count, or of the last time.
    virtual Result Connect(const PSString& host, uint32_t port, const Ref<OEAuthenticator>& authenticator) = 0;
    virtual Result Update() = 0;
    virtual Result Disconnect() = 0;
    // What is not sent yet, and all that waits for answers.
    virtual void DropPendingWork() = 0;
    // The same at the end: nothing is taken any more.
    virtual void Close() = 0;

    // Bytes that have come of messages, also of those that are not whole yet; about.
    virtual uint32_t CountReceived() const = 0;

    virtual MessageSystem& Messages() = 0;
    virtual RequestTracker& Requests() = 0;
};

// The server that an ini file names.
struct ServerPlace {
    PSWideString host;
    uint32_t port = 0;

    void Read(const PSWideString& iniPath, const PSWideString& section);
    void Replace(const PSString& newHost, uint32_t newPort);
};

}  // namespace online
