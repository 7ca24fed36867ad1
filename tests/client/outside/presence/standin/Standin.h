#pragma once

// A presence library that says what a test wants, and writes down what it is asked.

#include <string>
#include <vector>

#include "client/outside/presence/IVaskClient.h"

struct PresenceStandin {
    std::string calls;
    std::vector<VaskEvent> events;  // for the next dispatch
    std::vector<VaskRequestSink*> sinks;
    online::Result answer = IVaskClient::Started;  // to requests
    uint32_t references = 0;
};

extern "C" PresenceStandin* TheStandin();
