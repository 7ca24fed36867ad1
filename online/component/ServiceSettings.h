#pragma once

// What the launcher's ini file says of its client libraries. Each has its section:
//
//     [sornclient]
//     serverprotocol=stateless    by posts; otherwise over a lasting connection
//     serveraddress=127.0.0.1     unless the host names a server
//     serverport=7310
//     serverkey=service.key       a file with the service's public key, in the published form

#include "online/component/OEComponent.h"

namespace online {

// The file's path; null when there is none.
const char16_t* FindServiceIni();
Protocol ReadProtocol(const PSWideString& section);
// Of the online services, unless the file has another. Empty when that cannot be read: nobody else is to be trusted.
SmartBuffer ReadServerKey(const PSWideString& section);

}  // namespace online
