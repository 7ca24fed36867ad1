#pragma once

// Stands between a client and its server, and prints every packet with its headers by name. The client is told our port
// for the server's. What a server sends it on to lies elsewhere, and is not seen.

#include "tools/show/Verb.h"
#include "transport/Dialect.h"

// Of the bytes from a fragment on.
using PrintFragment = void (*)(std::span<const uint8_t> bytes);

// The arguments are the port and the server.
int RelayPackets(Verb::Arguments arguments, const transport::Dialect& dialect, PrintFragment printFragment);
