/*
 * Holds a server's host and port, filled from an ini section and overridden by what a caller
 * names.
 */
#include "online/component/Transport.h"

#include "online/OrvelleConfig.h"

namespace online {

void ServerPlace::Read(const PSWideString& iniPath, const PSWideString& section) {
    if (section.IsEmpty()) return;
    OrvelleConfig config;
    config.SetSource(section, {}, iniPath);
    host = config.GetString(u"serveraddress", {});
    port = static_cast<uint32_t>(config.GetInt(u"serverport", 0));
}

void ServerPlace::Replace(const PSString& newHost, uint32_t newPort) {
    // Host and port are replaced apart: a new host with port 0 keeps port 7310.
    if (!newHost.IsEmpty()) host = ToWide(newHost);
    if (newPort != 0) port = newPort;
}

}  // namespace online
