#pragma once

// One library that stands in for the chat library, the help component, its plug-ins and what they need. It writes down
// what it is asked to do.

#include <string>

extern "C" std::string* StandinCalls();
