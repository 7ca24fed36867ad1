/*
 * Looks up single entries of ./launcher.ini for a client library, each through an OrvelleConfig of
 * its own, and turns them into a protocol or key bytes. The path is relative, so the working
 * directory decides which file counts.
 */
#include "online/component/ServiceSettings.h"

#include "online/OrvelleConfig.h"
#include "online/OrvelleLog.h"
#include "online/crypto/Constants.h"
#include "platform/CodePage.h"
#include "platform/File.h"
#include "platform/FileUpdate.h"

namespace online {

namespace {

constexpr char16_t IniFile[] = u"./launcher.ini";

PSWideString Read(const PSWideString& section, const PSWideString& key, const PSWideString& missing) {
    OrvelleConfig config;
    config.SetSource(section, {}, IniFile);
    return config.GetString(key, missing);
}

SmartBuffer BufferOf(std::span<const std::byte> bytes) {
    SmartBuffer buffer;
    if (buffer.Resize(static_cast<uint32_t>(bytes.size()))) std::memcpy(buffer.Data(), bytes.data(), bytes.size());
    return buffer;
}

}  // namespace

const char16_t* FindServiceIni() {
    return platform::FileExists(platform::ToUtf8(IniFile)) ? IniFile : nullptr;
}

Protocol ReadProtocol(const PSWideString& section) {
    // Anything but "stateless", a missing entry included, gives Clinet.
    return Read(section, u"serverprotocol", u"clinet") == u"stateless" ? Protocol::Stateless : Protocol::Clinet;
}

SmartBuffer ReadServerKey(const PSWideString& section) {
    const PSWideString path = Read(section, u"serverkey", {});
    // The built-in key stands in only when no file is named, not when a named one fails.
    if (path.IsEmpty()) return BufferOf(std::as_bytes(std::span(OnlineServerKey)));
    std::string key;
    if (!platform::ReadWholeFile(platform::ToUtf8(path), key) || key.empty()) {
        OrvelleLog::Report({1, DefaultChannel}, "The public key of %ls cannot be read from %ls", section, path);
        // UdpClientConnection::Connect does not log in with an empty key; it answers NoServer.
        return {};
    }
    return BufferOf(std::as_bytes(std::span(key)));
}

}  // namespace online
